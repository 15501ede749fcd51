#include "view/layout/sentence.h"

#include <algorithm>
#include <string_view>

#include "engine/terms/payload.h"
#include "engine/terms/special_names.h"
#include "notebook/plot_settings.h"
#include "portable/runtime/resources.h"
#include "view/layout/metrics.h"
#include "view/layout/statements.h"
#include "view/layout/term_layout.h"

namespace {

// An item with the words before it and the punctuation after it; the last one has all that is after
// it. Never broken.
struct Chunk {
  std::string_view before;
  const SentenceItem* item = nullptr;
  std::string_view after;
};

struct Template {
  const StatementIcon* icon = nullptr;
  std::vector<Chunk> chunks;
};

std::string_view LeadingRun(std::string_view text, std::string_view characters) {
  return text.substr(0, text.find_first_not_of(characters));
}

Template ReadTemplate(int id, std::span<const SentenceItem> items) {
  constexpr std::size_t kMarkLength = 3;
  const char* stored = oLoadResString(id);
  std::string_view text = stored ? stored : "";
  Template result;
  for (std::size_t mark;
       (mark = text.find('&')) != text.npos && mark + kMarkLength <= text.size();) {
    const std::size_t number = (text[mark + 1] - '0' + 9) % 10;
    const SentenceItem* item = number < items.size() ? &items[number] : nullptr;
    const std::string_view before = text.substr(0, mark);
    text.remove_prefix(mark + kMarkLength);
    if (const auto* icon = std::get_if<StatementIcon>(item)) {
      result.icon = icon;
      if (text.starts_with(' ')) text.remove_prefix(1);
    } else if (item) {
      // No line begins with punctuation: it stays with the item that it follows.
      const std::size_t kept = result.chunks.empty() ? 0 : LeadingRun(before, ",:;. ").size();
      if (kept > 0) result.chunks.back().after = before.substr(0, kept);
      result.chunks.push_back({before.substr(kept), item});
    }
  }
  if (result.chunks.empty()) result.chunks.emplace_back();
  result.chunks.back().after = text;
  return result;
}

Figure Words(std::string_view text) {
  return Figure::ofText(std::string(text), gTextFontId, gTextSize);
}

// Null for an empty slot.
BoxRect* BoxOfItem(const SentenceItem* item) {
  if (const auto* button = std::get_if<MenuButton*>(item)) return &(*button)->box;
  const Term* term = std::get_if<Term>(item);
  return term && *term ? &Node(*term).box : nullptr;
}

// Only the extent: the item is placed by its box.
Figure MeasureChunk(const Chunk& chunk) {
  if (const auto* button = std::get_if<MenuButton*>(chunk.item)) {
    SizeMenuButton(**button, *gDrawPort, gTextFontId);
    // Its text shares the baseline of the words around it.
    (*button)->box.ascent = (*button)->box.descent - BaselineDrop(gTextSize);
  } else if (const Term* term = std::get_if<Term>(chunk.item); term && *term) {
    LayoutTerm(*term, 0);
    SetFlag(*term, TermFlag::Hidden, false);
  }
  Figure extent = Row(Words(chunk.before), Words(chunk.after));
  if (const BoxRect* box = BoxOfItem(chunk.item)) {
    extent.width += box->width();
    extent.ascent = std::max(extent.ascent, box->ascent);
    extent.descent = std::max(extent.descent, box->height() - box->ascent);
  }
  return extent;
}

// ---- The sentences of statements

namespace Wording {
enum : int {
  Declaration = 270,
  Rule = 271,
  Independence = 272,
  GradientSurface = 273,
  Curve = 274,
  Scatter = 275,
  Surface = 276,
  Contours = 277,
  Field = 278,
  Axis = 279,
  Grid = 280
};
}

// What fills a gap in a sentence's wording: one of the statement's children or of its buttons.
struct Filling {
  enum { None, Formula, Button } kind = None;
  int index = 0;
};
constexpr Filling Formula(int child) { return {Filling::Formula, child}; }
constexpr Filling Button(int setting) { return {Filling::Button, setting}; }

struct SentenceForm {
  static constexpr int kMostGaps = 9;
  int templateId = 0;
  Filling fillings[kMostGaps];
};

constexpr SentenceForm kGradientSurface{Wording::GradientSurface,
                                        {Formula(1), Formula(2), Formula(3), Formula(4), Button(0),
                                         Button(1), Button(2), Button(3), Button(4)}};
constexpr auto kSentenceKindTable =
    KindTable<SentenceForm>({})
        .with(Kind::Declaration, {Wording::Declaration, {Button(0), Formula(0), Button(1)}})
        .with(Kind::Rule, {Wording::Rule, {Button(0), Formula(0), Formula(1)}})
        .with(Kind::Independence, {Wording::Independence, {Formula(0), Button(0)}})
        .with(Kind::CurvePlot, {Wording::Curve, {Formula(1), Formula(2), Button(0), Button(1)}})
        .with(Kind::ScatterPlot,
              {Wording::Scatter, {Formula(1), Formula(2), Formula(3), Button(0), Button(1)}})
        .with(Kind::SurfacePlot, {Wording::Surface,
                                  {Formula(1), Formula(2), Formula(3), Formula(4), Button(0),
                                   Button(1), Button(2), Button(3)}})
        .with(Kind::ContourPlot, {Wording::Contours,
                                  {Formula(4), Formula(1), Formula(2), Formula(3), Button(0),
                                   Button(1), Button(2), Button(4), Button(3)}})
        .with(Kind::VectorFieldPlot, {Wording::Field,
                                      {Formula(1), Formula(2), Formula(3), Button(0), Button(1),
                                       Button(2), Button(3), Button(4)}})
        .with(Kind::AxisPlot,
              {Wording::Axis, {Formula(1), Formula(2), Formula(3), Button(0), Button(1)}})
        .with(Kind::GridPlot,
              {Wording::Grid, {Formula(1), Formula(2), Formula(3), Formula(4), Button(0)}});

// The buttons of a surface, and the values of its colour mapping.
constexpr int kMappingButton = 2;
constexpr int kFirstColourButton = 3;
constexpr int kSecondColourButton = 4;
constexpr int kGradientMapping = 2;
constexpr int kCustomMapping = 3;
constexpr int kDirectMapping = 6;

PopupMenu MenuOfCode(int code) { return static_cast<PopupMenu>(code >> 8); }

void ReadButtons(Term statement, std::span<MenuButton> buttons) {
  const auto byValue = [&](int index, PopupMenu menu, auto value) {
    InitMenuButtonByValue(buttons[index], menu, static_cast<int>(value));
  };
  if (Is(statement, Kind::Declaration)) {
    byValue(0, PopupMenu::NameClass, ClassOfDeclaration(statement).nameClass);
    byValue(1, PopupMenu::Behaviour, NumberOfDeclaration(statement));
  } else if (Is(statement, Kind::Rule)) {
    byValue(0, PopupMenu::Rule, ChoiceOfRule(statement));
  } else if (Is(statement, Kind::Independence)) {
    byValue(0, PopupMenu::Independence, ScopeOfIndependence(statement));
  } else {
    for (std::size_t i = 0; i < buttons.size(); ++i)
      if (const int code = SettingsOfPlot(statement).buttonCodes[i])
        InitMenuButtonByCode(buttons[i], MenuOfCode(code), code);
  }
}

// The mapping decides from which menu a surface's first colour is chosen.
void FollowMapping(PlotSettings& settings, int mapping) {
  int& code = settings.buttonCodes[kFirstColourButton];
  const PopupMenu menu = mapping == kCustomMapping   ? PopupMenu::CustomMapping
                         : mapping == kDirectMapping ? PopupMenu::DirectMapping
                                                     : PopupMenu::Color;
  if (MenuOfCode(code) == menu) return;
  const int value = menu == PopupMenu::Color ? settings.colours[0] : MenuValuesOf(menu).front();
  code = oMenuCodeOfValue(menu, value);
  if (code == 0) code = oMenuCodeOfValue(menu, kMenuOtherValue);
}

}  // namespace

BoxRect LayoutSentence(int top, int templateId, int width, std::span<BoxPoint> places,
                       std::span<const SentenceItem> items) {
  const Template sentence = ReadTemplate(templateId, items);
  const int margin = sentence.icon ? ContentLeft() : 0;
  const int indent = Words(LeadingRun(sentence.chunks.front().before, " ")).width;
  const int limit = width > 0 ? width : PointsAsUnits(kDefaultWidthPoints);
  std::vector<Figure> extents;
  for (const Chunk& chunk : sentence.chunks) extents.push_back(MeasureChunk(chunk));

  BoxRect box{0, top, 0, top};
  for (std::size_t first = 0, end = 0; first < extents.size(); first = end) {
    const int left = first == 0 ? margin : margin + indent;
    Figure line = Space(left);
    if (first == 0 && sentence.icon) line.ascent = line.descent = gIconSize / 2;
    do line.add(extents[end++]);
    while (end < extents.size() && line.width + extents[end].width <= limit);

    const int axis = box.bottom + (first == 0 ? 0 : gTextSize / 4) + line.ascent;
    for (int x = left; first < end; x += extents[first++].width) {
      const Chunk& chunk = sentence.chunks[first];
      if (first < places.size()) places[first] = {x, axis};
      if (BoxRect* item = BoxOfItem(chunk.item))
        MoveBoxRectToBaseline(*item, x + Words(chunk.before).width, axis);
    }
    if (box.empty()) box.ascent = line.ascent;
    box.right = std::max(box.right, line.width);
    box.bottom = axis + line.descent;
  }
  box.descent = box.height() - box.ascent;
  gSentenceWidth = box.right;
  gSentenceHeight = box.height();
  return box;
}

void DrawSentenceItems(Term statement, int templateId, std::span<const BoxPoint> places,
                       std::span<const SentenceItem> items) {
  const Template sentence = ReadTemplate(templateId, items);
  for (std::size_t i = 0; i < sentence.chunks.size(); ++i) {
    const Chunk& chunk = sentence.chunks[i];
    const BoxRect* item = BoxOfItem(chunk.item);
    if (!item && i >= places.size()) continue;
    Figure words = Words(chunk.before);
    const BoxPoint place =
        i < places.size() ? places[i] : BoxPoint{item->left - words.width, item->baseline()};
    words.skip(item ? item->width() : 0).add(Words(chunk.after));
    words.drawMarks(gTermRect.left + place.x, gTermRect.top + place.y, gDrawPort->foreground);

    if (i == 0 && sentence.icon) DrawStatementIcon(statement, *sentence.icon, place.y);
    if (const auto* button = std::get_if<MenuButton*>(chunk.item))
      DrawMenuButton(**button, *gDrawPort, gTextFontId, gTermRect.left, gTermRect.top);
    else if (item)
      DrawTermNode(std::get<Term>(*chunk.item));
  }
}

void StorePlotButton(Term plot, int index, const MenuButton& button) {
  const bool isSurface = Is(plot, Kind::SurfacePlot);
  if (button.menu == PopupMenu::Color) {
    const int which = isSurface && index == kSecondColourButton;
    const int present = static_cast<int>(SettingsOfPlot(plot).colours[which]);
    const std::optional<int> chosen =
        button.value == kMenuOtherValue ? MixColour(present) : button.value;
    if (!chosen) return;
    SettingsOfPlot(plot).colours[which] = *chosen;
  }
  SettingsOfPlot(plot).buttonCodes[index] = button.code;
  if (isSurface && index == kMappingButton) FollowMapping(SettingsOfPlot(plot), button.value);
}

bool HasSentence(Term statement) { return kSentenceKindTable[KindOf(statement)].templateId != 0; }

StatementSentence::StatementSentence(Term statement) : statement_(statement) {
  ReadButtons(statement, buttons_);
  const bool hasGradient =
      Is(statement, Kind::SurfacePlot) && buttons_[kMappingButton].value == kGradientMapping;
  const SentenceForm form = hasGradient ? kGradientSurface : kSentenceKindTable[KindOf(statement)];

  templateId_ = form.templateId;
  items_.emplace_back(IconOfStatement(statement));
  for (const auto [kind, index] : form.fillings) {
    if (kind == Filling::Button)
      items_.emplace_back(&buttons_[index]);
    else if (kind == Filling::Formula)
      items_.emplace_back(index < ChildCount(statement) ? Child(statement, index) : nullptr);
  }
  box_ = LayoutSentence(0, templateId_, 0, {}, items_);
}

void StatementSentence::draw() const { DrawSentenceItems(statement_, templateId_, {}, items_); }

MenuButton* StatementSentence::buttonAt(BoxPoint point) {
  for (MenuButton& button : buttons_)
    if (BoxRectContainsPoint(button.box, point)) return &button;
  return nullptr;
}

void StatementSentence::store(const MenuButton& button) {
  switch (button.menu) {
    case PopupMenu::NameClass:
      // A predefined meaning has its one class; with another the name is the user's own.
      NumberOfDeclaration(statement_) = Predefined::None;
      ClassOfDeclaration(statement_) = static_cast<NameClass>(button.value);
      break;
    case PopupMenu::Behaviour:
      SetDeclarationBehaviour(statement_, static_cast<Predefined>(button.value));
      break;
    case PopupMenu::Rule: ChoiceOfRule(statement_) = static_cast<RuleChoice>(button.value); break;
    case PopupMenu::Independence:
      ScopeOfIndependence(statement_) = static_cast<IndependenceScope>(button.value);
      break;
    default: StorePlotButton(statement_, static_cast<int>(&button - buttons_.data()), button);
  }
}

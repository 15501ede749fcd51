#include "graphs/making/graph_dialogs.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "graphs/graph_strings.h"
#include "graphs/making/graph_roles.h"
#include "notebook/declaring.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/ports/pixmap.h"
#include "view/cells.h"

namespace {

constexpr int kTagTextControl = 11625;
constexpr std::size_t kLongestTagText = 243;
constexpr int kGraphPicture = 13968;
constexpr int kTagPicture = 14064;

// Each row has three controls with consecutive ids.
struct VariablesDialogIds {
  int label(int row) const { return firstLabel + 3 * row; }
  int list(int row) const { return label(row) + 1; }
  int box(int row) const { return label(row) + 2; }

  DialogId dialog;
  int statement;
  int firstLabel;
};
constexpr int kFewestRows = 2;
constexpr VariablesDialogIds kVariablesDialogs[] = {
    {.dialog = DialogId::GraphVariables2, .statement = 11879, .firstLabel = 11882},
    {.dialog = DialogId::GraphVariables3, .statement = 12135, .firstLabel = 12138},
    {.dialog = DialogId::GraphVariables4, .statement = 12392, .firstLabel = 12394},
    {.dialog = DialogId::GraphVariables5, .statement = 12648, .firstLabel = 12650},
};

void Frame(oGraphPort& port) { port.frameRect(port.bounds, 1, kPortBlack); }

class VariablesDialog {
 public:
  VariablesDialog(Term statement, GraphRoles& roles)
      : statement_(statement),
        roles_(roles),
        rowCount_(roles.rowCount()),
        ids_(kVariablesDialogs[rowCount_ - kFewestRows]) {}

  bool run() {
    const DialogProcedure procedure{[this] { init(); }, [this](int id, Notify) { command(id); },
                                    [this](int) { accept(); }};
    if (oRunModalDialog(ids_.dialog, procedure) != kDialogAccepted) return false;
    roles_.clearLists();
    for (int row = 0; row < rowCount_; ++row)
      if (rows_[row].choice >= 0)
        roles_.assignRow(row, chosenVariable(row), rows_[row].isDependent);
    return true;
  }

 private:
  struct Row {
    OwnedTerm leadingEntry;
    oListBox* list = nullptr;
    int choice = -1;
    bool isDependent = false;
  };

  bool isComplexPart(int row) const { return roles_.type.type == GraphType::Complex && row < 2; }

  OwnedTerm leadingEntry(int row) const {
    return OwnedTerm(NewNameTerm(isComplexPart(row)
                                     ? roles_.type.usualName(row)
                                     : oLoadResString(GraphString::ArbitraryVariable)));
  }

  OwnedTerm chosenVariable(int row) const {
    if (const Term name = UserNameAt(rows_[row].choice)) return OwnedTerm(name);
    return isComplexPart(row) ? leadingEntry(row)
                              : OwnedTerm(NewArbitraryName(ArbitraryKind::Variable));
  }

  bool startsDependent(int row) const {
    const Term variable = roles_.variableOfRow(row);
    if (!variable) return roles_.isDependentByDefault(row);
    return roles_.isDependent(variable).value_or(row == rowCount_ - 1);
  }

  std::string labelOfRow(int row) const {
    constexpr std::string_view kMark = "%c";
    constexpr char kContourLetter = 'A';
    const char letter = roles_.letterOfRow(row);
    std::string text = oLoadResString(row < roles_.coordinates.wanted ? GraphString::AxisRow
                                      : letter == kContourLetter      ? GraphString::ContourRow
                                                                      : GraphString::ParameterRow);
    const std::size_t mark = text.find(kMark);
    return mark == text.npos ? text + ' ' + letter : text.replace(mark, kMark.size(), 1, letter);
  }

  static void drawLabel(oGraphPort& port, const std::string& text) {
    constexpr int kLabelPoints = 12;
    const DrawScope scope = UsePaletteStyles(port, kLabelPoints);
    BoxRect box = port.bounds;
    box.left += std::max(0, box.width() - MeasureStyledText(NotebookStyle::Main, text)) / 2;
    box.ascent = box.height() / 2;
    DrawStyledText(NotebookStyle::Main, text, box);
    Frame(port);
  }

  void init() {
    NewDlgWidget(ids_.statement, [this](oDlgWidget& port) {
      if (statement_) DrawTermCenteredInBox(port, StatementBody(statement_), port.bounds);
      Frame(port);
    });
    for (int row = 0; row < rowCount_; ++row) {
      NewDlgWidget(ids_.label(row),
                   [text = labelOfRow(row)](oDlgWidget& port) { drawLabel(port, text); });
      Row& shown = rows_.emplace_back(Row{leadingEntry(row)});
      const Term current = isComplexPart(row) ? nullptr : roles_.variableOfRow(row);
      shown.list = ShowUserNameList(ids_.list(row), current, shown.leadingEntry);
      oSetDlgCheck(ids_.box(row), startsDependent(row));
      oEnableDlgItem(ids_.box(row), roles_.type.offersFreeChoice());
    }
    keepDependentCount(0);
  }

  void command(int id) {
    for (int row = 0; row < rowCount_; ++row) {
      if (id == ids_.list(row)) bringRole(row);
      if (id != ids_.box(row)) continue;
      // A disabled box hears of the click, but does not follow it by itself.
      if (!roles_.type.offersFreeChoice()) oToggleDlgCheck(id);
      keepDependentCount(row);
    }
  }

  // A name keeps its role in whatever row it is chosen.
  void bringRole(int row) {
    const OwnedTerm name(UserNameAt(rows_[row].list->selectedItem()));
    const std::optional<bool> isDependent = name ? roles_.isDependent(name) : std::nullopt;
    if (!isDependent || oGetDlgCheck(ids_.box(row)) == *isDependent) return;
    oToggleDlgCheck(ids_.box(row));
    keepDependentCount(row);
  }

  // The rows after the one that has changed make up for it.
  void keepDependentCount(int changedRow) {
    int surplus = -roles_.dependents.wanted;
    for (int row = 0; row < rowCount_; ++row) surplus += oGetDlgCheck(ids_.box(row));
    for (int step = 1; step <= rowCount_ && surplus != 0; ++step) {
      const int box = ids_.box((changedRow + step) % rowCount_);
      if (oGetDlgCheck(box) != (surplus > 0)) continue;
      oToggleDlgCheck(box);
      surplus += surplus > 0 ? -1 : 1;
    }
  }

  void accept() {
    for (int row = 0; row < rowCount_; ++row) {
      rows_[row].choice = rows_[row].list->selectedItem();
      rows_[row].isDependent = oGetDlgCheck(ids_.box(row));
    }
  }

  const Term statement_;
  GraphRoles& roles_;
  const int rowCount_;
  const VariablesDialogIds& ids_;
  std::vector<Row> rows_;
};

// ---- Pictures

constexpr platform::Size kPictureSize{32, 32};

void DrawSmallGraph(oGraphPort& port, double top) {
  constexpr double kLeft = 3.5, kRight = 30, kBottom = 28.5;
  constexpr int kSegments = 24;
  const FinePoint axes[] = {{kLeft, top}, {kLeft, kBottom}, {kRight, kBottom}};
  port.strokeSmooth(axes, {kPortBlack, 1});
  std::vector<FinePoint> wave;
  for (int i = 0; i <= kSegments; ++i) {
    const double share = static_cast<double>(i) / kSegments;
    const double height = 0.5 + 0.35 * std::sin(2 * std::numbers::pi * share);
    wave.push_back({std::lerp(kLeft + 3, kRight - 1, share), std::lerp(kBottom, top, height)});
  }
  port.strokeSmooth(wave, {kProgramBlue, 2});
}

void DrawTitledGraph(oGraphPort& port) {
  constexpr int kTitleBaseline = 10;
  DrawSmallGraph(port, kTitleBaseline + 2);
  port.drawStringColored("Abc", FindFontForSpec({"Arial", 8}), 8, kTitleBaseline, kPortBlack);
}

}  // namespace

bool AskGraphVariables(Term statement, GraphRoles& roles) {
  const int rows = roles.rowCount();
  // A subscripted name is offered only when it has a record.
  for (int row = 0; row < rows; ++row)
    if (const Term variable = roles.variableOfRow(row)) FindVarRecord(variable);
  CollectUserDefinedNames(
      {.subscripted = true, .constants = true, .matrices = true, .leadingEntry = true});
  const ScopeExit forget(ForgetUserDefinedNames);
  if (rows < kFewestRows || rows >= kFewestRows + std::ssize(kVariablesDialogs)) return false;
  return VariablesDialog(statement, roles).run();
}

std::optional<std::string> OpenTagTextDialog() {
  constexpr std::string_view kProposal = "abcd";
  std::optional<std::string> text;
  const auto init = [&] {
    oSetDlgText(kTagTextControl, kProposal);
    oSetDlgEditSel(kTagTextControl, 0, kProposal.size());
  };
  const auto limit = [](int, Notify) {
    if (const std::string typed = oGetDlgText(kTagTextControl); typed.size() > kLongestTagText)
      oSetDlgText(kTagTextControl, typed.substr(0, kLongestTagText));
  };
  oRunModalDialog(DialogId::TagText,
                  {init, limit, [&](int) { text = oGetDlgUtf8(kTagTextControl); }});
  return text;
}

void InstallGraphDialogs() {
  RegisterResourceImage(kGraphPicture,
                        {kPictureSize, [](oGraphPort& port) { DrawSmallGraph(port, 2); }});
  RegisterResourceImage(kTagPicture, {kPictureSize, DrawTitledGraph});
}

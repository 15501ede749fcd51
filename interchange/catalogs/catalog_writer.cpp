/*
 * Writes a tree of boxes as text whose spelling comes from the strings of gCatalog.
 * WriteCatalogText sets a Writer to work, and the string for the whole text decides which forms of
 * the expression appear and in what order. For the text form, writeBox picks a template by box
 * class, and the letters in that template's string call back into writeBox for the slots, so the
 * strings and not the tree set the order of the output. The current style, the saved styles and
 * the last byte written are shared along the whole walk, so everything must be emitted in the
 * order in which it is to be read.
 */
#include "interchange/catalogs/catalog_writer.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <functional>
#include <vector>

#include "boxes/code/code.h"
#include "boxes/editor/editor.h"
#include "boxes/layout/draw.h"
#include "boxes/layout/layout.h"
#include "interchange/catalogs/catalog.h"
#include "interchange/catalogs/template_codes.h"
#include "interchange/html.h"
#include "platform/desktop/system.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"
#include "portable/ui/postscript/postscript_port.h"

namespace {

// "?{" saves the current style and "?}" goes back to it; neither writes anything.
constexpr char kEscape = '?', kPushStyle = '{', kPopStyle = '}';
constexpr std::string_view kLabelEnd = "::";
// Three digits are enough for any byte, and a fourth is text again: "?0651" is the byte 65 and
// then the character 1.
constexpr std::size_t kMostDigits = 3;
constexpr std::size_t kMostDecodedBytes = 255;

// What the letters of the string for the whole text stand for.
enum class Mode { Text, Code, Drawing, CodeInAttribute, TagParameters };

// The whole variant is compared, not single bits, and a variant without a row here writes nothing.
constexpr std::pair<int, int> kFractionCodes[] = {
    {FractionVariant::kBar, TemplateCode::BarFraction},
    {FractionVariant::kOneLine, TemplateCode::OneLineFraction},
    {FractionVariant::kSmall, TemplateCode::SmallFraction},
    {FractionVariant::kNoBar, TemplateCode::FractionWithoutBar},
    {FractionVariant::kSlanted, TemplateCode::SlantedFraction}};

constexpr std::pair<PseudoKind, int> kPseudoCodes[] = {
    {PseudoKind::ThinSpace, TemplateCode::ThinSpace},
    {PseudoKind::DotsRising, TemplateCode::DotsRising},
    {PseudoKind::DotsFalling, TemplateCode::DotsFalling},
    {PseudoKind::DotsAcross, TemplateCode::DotsAcross},
    {PseudoKind::DotsDown, TemplateCode::DotsDown},
    {PseudoKind::ScriptEll, TemplateCode::ScriptEll},
    {PseudoKind::HBar, TemplateCode::HBar}};

// A byte for the output, or what follows a question mark in an escape that stands for no byte.
struct Piece {
  char character;
  bool isEscape = false;
};

Piece TakePiece(std::string_view& text) {
  const char first = text.front();
  text.remove_prefix(1);
  if (first != kEscape || text.empty()) return {first};

  const std::string_view digits = text.substr(0, kMostDigits);
  unsigned byte = 0;
  // Without a digit the parse stops where it began, so the count is 0 and the character after the
  // question mark decides.
  const auto digitCount = std::from_chars(digits.begin(), digits.end(), byte).ptr - digits.begin();
  const char second = text.front();
  // At least one character goes, so an escape without digits loses its letter or sign here and the
  // caller's loop always moves on.
  text.remove_prefix(std::max<std::ptrdiff_t>(digitCount, 1));
  // Only the low eight bits are kept: "?300" gives the byte 44.
  if (digitCount > 0) return {static_cast<char>(byte)};
  switch (second) {
    case kEscape: return {kEscape};
    case '.': return {'\n'};
    case ',': return {'\t'};
    default: return {second, true};
  }
}

// 0 for a and A; negative for what is no letter.
int NumberOfLetter(char c) {
  return c >= 'a' && c <= 'z' ? c - 'a' : c >= 'A' && c <= 'Z' ? c - 'A' : -1;
}

bool IsEmptySlot(const eExpr* slot) { return !slot || slot->childCount() == 0; }

// The codes for marks form two runs, above and below, each in the order of MarkKind, so that the
// kind can be added to the start of its run.
int MarkCode(int variant) {
  return (variant & MarkVariant::kBelow ? TemplateCode::MarkBelow : TemplateCode::MarkAbove) +
         static_cast<int>(MarkVariant::KindOf(variant));
}

// The tests go from the strongest flag to the weakest. A lower limit alone hides all else, missing
// limits hide the circle and the number of signs, and stacked limits hide the number of signs.
// What remains has two codes for each number of signs: a closed double integral has one further
// sign and gives Integral + 2 * 1 + 1.
int IntegralCode(int variant) {
  using V = IntegralVariant;
  const bool stacked = variant & V::kStackedLimits;
  const int closed = variant & V::kClosed ? 1 : 0;
  if (variant & V::kLowerOnly) return TemplateCode::IntegralWithLowerLimit;
  if (variant & V::kNoLimits)
    return stacked ? TemplateCode::StackedIntegralWithoutLimits
                   : TemplateCode::IntegralWithoutLimits;
  if (stacked) return TemplateCode::StackedIntegral + closed;
  return TemplateCode::Integral + 2 * std::min(variant & V::kFurtherSigns, 2) + closed;
}

// The first that names the font, or their count.
int FontEntryOf(std::string_view font) {
  // A font without an entry gives 40, the number of entries. takeOnStyle turns that into table 42,
  // beyond the last, and so falls back on kCharacters.
  const auto& entries = gCatalog->fontEntries;
  return int(std::ranges::find(entries, font, &ExprStyle::font) - entries.begin());
}

void LayOutInPoints(eExpr& box, bool forPostScript) {
  RelayoutExpr(box, *NewMeasurePort(kPointScale, forPostScript));
}

// The layout has to come first, because its rectangle is both the frame of the port and the area
// filled with the background.
void WriteEps(oOStream& out, eExpr& box, const PortColor& background) {
  LayOutInPoints(box, true);
  PSFreeUsedFonts();
  ForEachBox(box, [](const eExpr& each) {
    // A word may draw from two fonts, one for letters and one for the rest, and both are recorded.
    if (const auto* word = BoxAs<eChar>(&each); word && word->fonts)
      for (const int font : {word->fonts->letters, word->fonts->others}) PSRecordUsedFont(font);
  });
  ReleaseExprResources(box);
  oPostScriptPort port(out, {.box = box.box, .flip = true, .document = true});
  port.setColors(nullptr, background.set ? &background : nullptr);
  if (background.set) port.eraseRect(box.box);
  const ScopedSet exporting(gDrawingForExport, true);
  DrawExprAt(box, port, false, 0, 0);
  port.finish();
}

// One Writer serves one text, since its style, stack and last byte start from their defaults and
// are not reset.
class Writer {
 public:
  explicit Writer(oOStream& out) : out_(out) {}

  void writeWholeText(eExpr& box, const PortColor& background) {
    // The expression code needs the line break as plain bytes, so this template is decoded and not
    // emitted.
    const std::string lineBreak =
        DecodeCatalogString(TranslationCatalog::kTemplates, TemplateCode::CodeLineBreak);
    ExprCodeOptions options{.lineBreak = lineBreak, .background = background};
    // "?a" to "?e" are the five modes in the order of the enum, so a new mode belongs at its end.
    // Later letters are written back as they stand.
    emitTemplate(TemplateCode::WholeText, [&](int letter) {
      // Set anew for each letter because all letters share these options: in "?d?b" the plain code
      // must not inherit the setting of the attribute.
      options.resolveStyles = Mode(letter) == Mode::CodeInAttribute;
      switch (Mode(letter)) {
        case Mode::Text: return writeBox(&box);
        case Mode::Code: return WriteExprCode(&out_, box, options);
        case Mode::Drawing: return WriteEps(out_, box, background);
        case Mode::CodeInAttribute:
          return void(out_.write(HtmlEscapeText(ExprCodeText(box, options))));
        case Mode::TagParameters: return WriteEquationTagParameters(out_, box);
        default: return writeReferenceItself(letter);
      }
    });
  }

 private:
  // Writes what a letter in a string stands for; 0 is "?a".
  using References = std::function<void(int letter)>;
  using Part = std::function<void()>;

  // Without references, or for a sign that is no letter, an escape is written back with its
  // question mark. The view points into gCatalog during the whole loop, callbacks included, so
  // nothing called from here may change the catalog.
  void emitCatalogString(int table, int index, const References& references = {}) {
    std::string_view text = gCatalog->tables[table][index];
    // Only the words table has labels: there "sin::\sin" writes "\sin", while "::" in any other
    // table is ordinary text.
    if (const std::size_t label = text.find(kLabelEnd);
        table == TranslationCatalog::kWords && label != text.npos)
      text.remove_prefix(label + kLabelEnd.size());
    while (!text.empty()) {
      const auto [character, isEscape] = TakePiece(text);
      // This is the one place that sets last_. Numbers, Asian text and escapes written back go
      // straight to the output and leave it alone.
      if (!isEscape)
        out_.writeChar(last_ = character);
      else if (character == kPushStyle)
        styleStack_.push_back(style_);
      else if (character == kPopStyle)
        popStyle();
      else if (references && NumberOfLetter(character) >= 0)
        references(NumberOfLetter(character));
      else
        out_.writeChar(kEscape).writeChar(character);
    }
  }

  void emitTemplate(int code, const References& references = {}) {
    emitCatalogString(TranslationCatalog::kTemplates, code, references);
  }

  // A string may use the slots in any order, repeat them or leave them out. A letter beyond the
  // last slot is no reference: for a box with two slots "?c" comes out as "?c".
  void emitWithSlots(int code, const eExpr& box) {
    emitTemplate(code, [&](int slot) {
      slot < box.childCount() ? writeBox(box.child(slot)) : writeReferenceItself(slot);
    });
  }

  void writeReferenceItself(int letter) { out_.writeChar(kEscape).writeChar(char('a' + letter)); }

  // Nothing is written for the return itself. The next character is compared with the restored
  // style, so only what differs from that is announced again.
  void popStyle() {
    // Must come before back(), which an empty vector does not allow.
    if (styleStack_.empty()) oRaiseError(Message::UnbalancedCatalogStyles);
    style_ = styleStack_.back();
    styleStack_.pop_back();
  }

  template <class Attribute>
  void writeChange(Attribute from, Attribute to, int codeForMore) {
    // The code for less of an attribute must directly follow the code for more of it.
    if (to != from) emitTemplate(to > from ? codeForMore : codeForMore + 1);
  }

  // Answers the table that spells characters in the box's font.
  int takeOnStyle(const eChar& box) {
    const ExprStyle style = ResolveStyle(UnpackStyle(box.style), StyleOf(StandardStyle::Default));
    const int entry = FontEntryOf(style.font);
    // Only font, bold, italic and underline reach the text. Every font after the second entry
    // shares one template, which is emitted again on a change from one such font to another.
    if (style.font != style_.font)
      emitTemplate(entry == 0   ? TemplateCode::FirstFont
                   : entry == 1 ? TemplateCode::SecondFont
                                : TemplateCode::OtherFont);
    writeChange(style_.bold, style.bold, TemplateCode::MoreBold);
    writeChange(style_.italic, style.italic, TemplateCode::MoreItalic);
    writeChange(style_.underline, style.underline, TemplateCode::MoreUnderline);
    style_ = style;
    const int table = TranslationCatalog::kFirstFont + entry;
    return table < std::ssize(gCatalog->tables) ? table : TranslationCatalog::kCharacters;
  }

  // Tells whether a letter written now would seem to belong to the name before it.
  bool endsInName() const {
    constexpr int kFirstNonAscii = 0x80;
    return last_ >= kFirstNonAscii || last_ == '\'' || std::isalpha(last_);
  }

  void writeWord(const eWord& word) {
    // Comes before any spelling, so that the change of style stands in front of the characters it
    // applies to.
    const int table = takeOnStyle(word);
    const bool holdsNames = UnpackStyle(word.style).ink == kNameInk;
    const auto spell = [&](int) {
      for (const unsigned char byte : word.text) {
        // In the ink for names each byte is a name of its own: "ab" becomes a, a thin space and b
        // if the spelling of a ends in a letter. After a bracket or a digit no space is needed.
        if (holdsNames && endsInName()) emitTemplate(TemplateCode::ThinSpace);
        emitCatalogString(table, byte);
      }
    };
    // Until a file has given the words, their table holds the spellings of control characters.
    const int known = KnownFunctionIndex(word.text);
    if (known < 0 || holdsNames ||
        gCatalog->tables[TranslationCatalog::kWords][known] == DefaultCatalogString(known))
      return spell(0);
    // A letter in the string stands for the word spelled byte by byte, so "sin::<b>?a</b>" writes
    // "sin" between the two tags.
    emitCatalogString(TranslationCatalog::kWords, known, spell);
  }

  void writePseudo(const ePseudo& pseudo) {
    const int table = takeOnStyle(pseudo);
    // Spaces and tabs are spelled like characters, by the table of the font; the kinds in
    // kPseudoCodes have templates.
    if (pseudo.kind == PseudoKind::Space) emitCatalogString(table, ' ');
    if (pseudo.kind == PseudoKind::Tab) emitCatalogString(table, '\t');
    for (const auto& [kind, code] : kPseudoCodes)
      if (kind == pseudo.kind) emitTemplate(code);
  }

  void writeRow(const eExpr& row, int startCode, int endCode) {
    emitTemplate(startCode);
    for (int i = 0; i < row.childCount(); ++i) writeBox(row.child(i));
    emitTemplate(endCode);
  }

  void writeMatrix(const eMatrix& matrix) {
    // The first cell decides for the whole column, which is then written as bare lines without the
    // matrix templates.
    const bool isText = matrix.columns == 1 && matrix.child(0) && matrix.child(0)->isDxString();
    if (!isText)
      emitTemplate(TemplateCode::MatrixStart,
                   [&](int letter) { out_.printf("%d", letter ? matrix.columns : matrix.rows()); });
    for (int i = 0; i < matrix.childCount(); ++i) {
      if (i > 0 && isText)
        out_.writeChar('\n');
      else if (i > 0)
        emitTemplate(i % matrix.columns ? TemplateCode::BetweenCells : TemplateCode::BetweenRows);
      writeBox(matrix.child(i));
    }
    if (!isText) emitTemplate(TemplateCode::MatrixEnd);
  }

  // The two delimiters nest: "?a" in the left string is the whole right string, and "?a" in that
  // is the content. "(?a" and "?a)" around x thus give "(x)".
  void writeFence(const eExpr& fence) {
    const int offset =
        fence.variant & FenceVariant::kFixedHeight ? TemplateCode::FixedHeightOffset : 0;
    const int left = TemplateCode::LeftDelimiter + int(FenceVariant::Left(fence.variant));
    const int right = TemplateCode::RightDelimiter + int(FenceVariant::Right(fence.variant));
    emitTemplate(left + offset, [&](int letter) {
      letter == 0 ? emitWithSlots(right + offset, fence) : writeReferenceItself(letter);
    });
  }

  // From the base outward each group of scripts wraps what there is so far, which is its "?a".
  void writeScripts(const eExpr& box) {
    const ScriptSlots at(box.variant, box.childCount());
    Part whole = [&] { writeBox(box.child(at.base)); };
    const auto wrap = [&](int code, int firstSlot, bool isPair) {
      // The new closure takes over the previous one by move before whole is overwritten, so the
      // inner layers live on inside the outer ones. Holding box by reference is fine because whole
      // runs before this method returns.
      whole = [=, this, &box, inner = std::move(whole)] {
        emitTemplate(code, [&](int letter) {
          letter == 0 ? inner() : writeBox(box.child(firstSlot + (isPair ? letter - 1 : 0)));
        });
      };
    };
    // The order of these steps is the nesting: limits lie closest to the base, then the right
    // scripts, then the left ones, and the operand is outermost.
    if (at.lower >= 0) wrap(TemplateCode::UnderAndOver, at.lower, true);
    if (at.subscript >= 0) {
      // If both scripts are empty, the superscript form is used.
      if (IsEmptySlot(box.child(at.subscript)))
        wrap(TemplateCode::Superscript, at.superscript, false);
      else if (IsEmptySlot(box.child(at.superscript)))
        wrap(TemplateCode::Subscript, at.subscript, false);
      else
        wrap(TemplateCode::BothScripts, at.subscript, true);
    }
    if (at.leftSuperscript >= 0)
      wrap(TemplateCode::LeftScripts, at.leftSubscript >= 0 ? at.leftSubscript : at.leftSuperscript,
           true);
    if (at.operand >= 0) wrap(TemplateCode::WithOperand, at.operand, false);
    whole();
  }

  void writeBox(const eExpr* box) {
    // Callers hand over slots unchecked, so a null one must be harmless here.
    if (!box) return;
    switch (box->boxClass) {
      case BoxClass::Word: return writeWord(*BoxAs<eWord>(box));
      case BoxClass::Asian:
        // Only the change of style matters here; the bytes bypass the tables, so the answer is
        // dropped.
        takeOnStyle(*BoxAs<eAsian>(box));
        return void(out_.write(BoxAs<eAsian>(box)->text));
      case BoxClass::Pseudo: return writePseudo(*BoxAs<ePseudo>(box));
      case BoxClass::Row: return writeRow(*box, TemplateCode::RowStart, TemplateCode::RowEnd);
      case BoxClass::Paragraph:
        return writeRow(*box, TemplateCode::ParagraphStart, TemplateCode::ParagraphEnd);
      case BoxClass::Document:
      case BoxClass::Matrix: return writeMatrix(*BoxAs<eMatrix>(box));
      case BoxClass::Fence: return writeFence(*box);
      case BoxClass::Fraction:
        for (const auto& [variant, code] : kFractionCodes)
          if (variant == box->variant) emitWithSlots(code, *box);
        return;
      case BoxClass::Root:
        return emitWithSlots(
            IsEmptySlot(box->child(1)) ? TemplateCode::SquareRoot : TemplateCode::Root, *box);
      case BoxClass::Mark: return emitWithSlots(MarkCode(box->variant), *box);
      case BoxClass::Integral: return emitWithSlots(IntegralCode(box->variant), *box);
      case BoxClass::Scripts: return writeScripts(*box);
      case BoxClass::Picture:
      case BoxClass::Header: return;
    }
  }

  oOStream& out_;
  ExprStyle style_ = StyleOf(StandardStyle::Default);  // of the last character
  std::vector<ExprStyle> styleStack_;
  // Unsigned, so that bytes from 0x80 compare as such and std::isalpha gets a valid argument. The
  // space keeps a name at the very start from getting a thin space before it.
  unsigned char last_ = ' ';
};

}  // namespace

std::string WriteCatalogText(eExpr& box, const PortColor& background) {
  oOMemoryStream out;
  Writer(out).writeWholeText(box, background);
  return out.takeBuffer();
}

std::string DecodeCatalogString(int table, int index) {
  std::string decoded;
  for (std::string_view text = gCatalog->tables[table][index]; !text.empty();) {
    const Piece piece = TakePiece(text);
    if (piece.isEscape) decoded += kEscape;
    decoded += piece.character;
  }
  return decoded.substr(0, kMostDecodedBytes);
}

std::string MadeWithParameter() {
  const std::string host = platform::ReadSetting("Web/FormixHost").value_or("www.formix.invalid");
  // The host comes from a setting and goes into a quoted attribute, hence the escaping.
  return "MadeWith=\"Formix " + HtmlEscapeText(host) + '"';
}

void WriteEquationTagParameters(oOStream& out, eExpr& box) {
  LayOutInPoints(box, false);
  // The tag is centred on the line, so the baseline must lie in its middle.
  const int half = std::max(box.up(), box.down());
  const PortColor ground =
      gExprEditor && !gExprEditor->noBackground ? gExprEditor->background : kNoBackground;
  out.write('\n' + MadeWithParameter());
  // A box reaching 12 up and 5 down gets the height 24, with the baseline 12 from the top.
  out.printf("\nwidth=%d height=%d align=center ", box.width(), 2 * half);
  if (ground.set)
    out.printf("bgcolor=#%02x%02x%02x ", ground.red, ground.green, ground.blue);
  else
    out.write("bgcolor=#FFFFFF ");
}

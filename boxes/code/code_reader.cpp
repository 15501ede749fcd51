// The code comes from outside: nothing in it is trusted, and nothing is allocated from its numbers.
#include <algorithm>
#include <vector>

#include "boxes/box_calls.h"
#include "boxes/code/code.h"
#include "boxes/code/code_letters.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"

namespace code {
namespace {

constexpr int kMaxColour = 0xFFFFFF;
// Capitals only: an escape written with small letters is refused.
constexpr std::string_view kHexDigits = "0123456789ABCDEF";

void Require(bool holds) {
  if (!holds) RaiseDamaged();
}

// Takes control characters but nothing above '~', so the end of the stream raises here too.
char ReadAscii(oIStream& in) {
  const int c = in.readChar();
  Require(c >= 0 && c <= '~');
  return static_cast<char>(c);
}

// The end of a memory stream looks like the byte 255, which may well stand before a code.
bool IsAtEnd(oIStream& in, int c, int placeBefore) {
  return c == oIStream::kEnd && in.tell() == placeBefore;
}

// Reads raw bytes, as anything may stand before the code. After a mismatch the byte may itself
// begin the opening: in "]]|Expr|[" the second bracket sets the count back to 1, not 0. That is
// enough because "]" occurs only once in the opening.
void SkipToCode(oIStream& in) {
  for (std::size_t matched = 0; matched < kOpening.size();) {
    const int place = in.tell();
    const int c = in.readChar();
    Require(!IsAtEnd(in, c, place));
    matched = c == kOpening[matched] ? matched + 1 : c == kOpening[0];
  }
}

class Reader {
 public:
  explicit Reader(oIStream& in) : in_(in) {}

  ExprPtr readCode() {
    SkipToCode(in_);
    ExprPtr root = NewRowBox();
    char letter = next();
    if (letter == kBackground) {
      SetPortColorRGB(root->background, number(0, kMaxColour));
      letter = next();
    }
    // Set before the items are read, because headers and documents are checked against it.
    root_ = root.get();
    readItems(*root, letter, kRowEnd);
    // The "]" that ended the root row was the first character of the closing, so only "|[" is
    // left. It is read raw, since ReadCharacter would take the bar for the start of a line break.
    for (const char c : kClosing.substr(1)) Require(ReadAscii(in_) == c);
    return root;
  }

 private:
  char next() { return ReadCharacter(in_); }

  int number(int least, int most) {
    const int value = ReadNumber(in_);
    Require(value >= least && value <= most);
    return value;
  }

  int hexDigit() {
    const std::size_t value = kHexDigits.find(ReadAscii(in_));
    Require(value != std::string_view::npos);
    return static_cast<int>(value);
  }

  // An escaped ";" does not end the text, because only the character as read is compared with the
  // end mark. A bare space is refused; it has to come as \20.
  std::string readText() {
    std::string text;
    for (char c = next(); c != kTextEnd; c = next()) {
      Require((c == kEscape || IsPlain(c)) && text.size() < kMaxWordLength);
      if (c == kEscape) {
        // The high digit is read in a statement of its own to fix the order: \41 gives 4, then 1,
        // which is the byte 0x41.
        const int high = hexDigit();
        c = static_cast<char>(high << 4 | hexDigit());
      }
      text += c;
    }
    return text;
  }

  // Counts rows as well as boxes over the whole code, and checks before the box joins its holder.
  void add(eExpr& holder, ExprPtr box) {
    Require(++boxes_ <= kMaxBoxes);
    holder.append(std::move(box));
  }

  // The caller has already read the first letter. The style is not put back at the end of a row:
  // one chosen inside a slot goes on after it, just as the writer assumes.
  void readItems(eExpr& row, char letter, char end) {
    for (; letter != end; letter = next()) {
      if (letter == kNewStyle)
        readStyle();
      else if (letter == kOldStyle)
        style_ = number(0, static_cast<int>(styles_.size()) - 1);
      else
        add(row, readBox(MeaningOf(kClassLetters, letter), row));
    }
  }

  void readStyle() {
    // Style 0 is there from the start, so this lets the numbers 1 to 1000 be given out.
    Require(styles_.size() <= kMaxStyles);
    StyleNumbers numbers;
    for (int& each : numbers) each = ReadNumber(in_);
    style_ = static_cast<int>(styles_.size());
    styles_.push_back(StyleFromNumbers(numbers, readText()));
  }

  ExprPtr readBox(BoxClass boxClass, const eExpr& row) {
    switch (boxClass) {
      case BoxClass::Word:
      case BoxClass::Asian: return readWord(boxClass);
      case BoxClass::Pseudo:
        return NewPseudoBox(MeaningOf(kPseudoLetters, next()), styles_[style_]);
      case BoxClass::Picture: {
        ExprPtr box = NewPictureBox(gBoxCalls.readPictureRecords(in_));
        Require(next() == kSlotsEnd);
        return box;
      }
      case BoxClass::Header:
        // Within a paragraph a header must come first; in the root it may stand anywhere.
        Require(&row == root_ || (row.isDxString() && row.childCount() == 0));
        return readHeader();
      case BoxClass::Document:
        // The exchange returns the old flag, so a second document fails.
        Require(&row == root_ && !std::exchange(hasDocument_, true));
        return readDocument();
      default: {
        // Holds while the box and its slots are read and is then undone. This bounds the recursion
        // of nested templates and matrices.
        const ScopedSet nested(depth_, depth_ + 1);
        Require(depth_ <= kMaxTemplateDepth);
        return boxClass == BoxClass::Matrix ? readMatrix() : readTemplate(boxClass);
      }
    }
  }

  ExprPtr readWord(BoxClass boxClass) {
    const std::string text = readText();
    Require(!text.empty());
    if (boxClass == BoxClass::Word) return NewWordBox(text, styles_[style_]);
    // Each character takes two bytes, so an odd length is damage.
    Require(text.size() % 2 == 0);
    return NewAsianBox(text, styles_[style_]);
  }

  ExprPtr readHeader() {
    using Align = ParagraphSettings::Align;
    ParagraphSettings settings;
    settings.align = Align(number(0, static_cast<int>(Align::Centre)));
    // Tabs must rise strictly: after a tab at 36 the next may be 37 at the least.
    for (int count = number(0, kMaxTabStops), least = 0; count > 0; --count) {
      settings.tabs.push_back(number(least, kMaxTabPlace));
      least = settings.tabs.back() + 1;
    }
    return NewHeaderBox(settings);
  }

  template <class Row>
  void readSlots(eExpr& box, char start, char end) {
    // Each row is read in full before it is added, up to the mark that ends the slots. The type of
    // the row tells readBox whether a header may stand in it.
    for (char letter = next(); letter != kSlotsEnd; letter = next()) {
      Require(letter == start);
      ExprPtr row = std::make_unique<Row>();
      readItems(*row, next(), end);
      add(box, std::move(row));
    }
  }

  ExprPtr readTemplate(BoxClass boxClass) {
    ExprPtr box = NewTemplateBox(boxClass, ReadNumber(in_), 0);
    readSlots<eSimpString>(*box, kRowStart, kRowEnd);
    // Can only be checked now, because it depends on how many slots were found.
    Require(IsValidTemplate(boxClass, box->variant, box->childCount()));
    return box;
  }

  ExprPtr readMatrix() {
    const int rows = number(0, kMaxBoxMatrixSide);
    auto matrix = NewMatrixBox(0, number(1, kMaxBoxMatrixSide));
    readSlots<eSimpString>(*matrix, kRowStart, kRowEnd);
    // The stated rows serve only for this check: 2 rows of 3 columns need exactly 6 cells. The
    // matrix itself grows cell by cell.
    Require(matrix->childCount() == rows * matrix->columns);
    return matrix;
  }

  ExprPtr readDocument() {
    const int paragraphs = number(1, kMaxBoxMatrixSide);
    auto document = std::make_unique<eMatrix>();
    document->columns = number(1, 1);
    readSlots<eDxString>(*document, kParagraphStart, kParagraphEnd);
    Require(document->childCount() == paragraphs);
    return document;
  }

  oIStream& in_;
  const eExpr* root_ = nullptr;
  // Entry 0 lets boxes stand before any style has been given.
  std::vector<ExprStyle> styles_{kInheritStyle};
  int style_ = 0;
  int depth_ = 0;
  int boxes_ = 0;
  bool hasDocument_ = false;
};

}  // namespace

void RaiseDamaged() { oRaiseError(Message::DamagedExpressionText); }

// Drops control characters as well as what stands between bars, but hands back a space, since that
// can be a digit of a number.
char ReadCharacter(oIStream& in) {
  for (;;) {
    const char c = ReadAscii(in);
    if (c == kSeparator) {
      while (ReadAscii(in) != kSeparator) continue;
    } else if (c >= ' ') {
      return c;
    }
  }
}

// The stream's own reading lets any byte pass for a digit, so the characters are checked first.
int ReadNumber(oIStream& in) {
  // The 64 characters from the space to "_" are digits.
  const auto isDigit = [](char c) { return c >= ' ' && c <= '_'; };
  std::string text(1, ReadCharacter(in));
  const char lead = text[0];
  Require(isDigit(lead) || (lead >= 'b' && lead <= 'f'));
  // A lead from 'b' to 'f' calls for 2 to 6 more digits; a lead that is itself a digit is below
  // 'a' and calls for none. They are read raw, so no line break may fall inside a number.
  for (char group = 'a'; group <= lead; ++group) {
    text += ReadAscii(in);
    Require(isDigit(text.back()));
  }
  return oIMemoryStream(text).readCompactInt();
}

}  // namespace code

ExprPtr ReadExprCode(oIStream& in) { return code::Reader(in).readCode(); }

ExprPtr ReadExprCodeFromBytes(std::string_view bytes) {
  oIMemoryStream in(bytes.substr(0, bytes.find('\0')));
  ExprPtr expression;
  // When reading raises, the assignment is not reached and the result stays null.
  if (oCatchError([&] { expression = ReadExprCode(in); }) != Message::None) ClearErrorDetail();
  return expression;
}

// Looks for the opening alone, so a damaged code counts too.
bool HasExprCode(std::string_view text) {
  return text.find(code::kOpening) != std::string_view::npos;
}

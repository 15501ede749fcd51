/*
 * Builds boxes from the binary records of an equation by recursive descent. MtefReader eats its
 * data from the front: readSlot opens a row and fills it until the end record, readObject picks a
 * reader by tag, and templates call readSlot again for their parts. Finished boxes go to the end
 * of the current row, from which a script can take its base back. Each reader must consume exactly
 * the bytes of its record, since the next one starts where it stopped. What cannot be followed
 * throws NotUnderstood, which ReadMtefEquation turns into a message and an empty row.
 */
#include "interchange/catalogs/mtef_reader.h"

#include <utility>

#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/ports/font_list.h"

namespace {

// A record's first byte is its tag, with options in the high four bits.
namespace Tag {
enum : int {
  End,
  Line,
  Char,
  Template,
  Pile,
  Matrix,
  Font = 8,
  Size,
  FirstNamedSize,
  LastNamedSize = 14,
  NullLine = 17
};
}
// Option bits are masked off for characters only. Other tags are compared as whole bytes, so
// NullLine, 17, is this bit together with Line.
constexpr int kAutomatic = 0x10;
constexpr int kEmbellished = 0x20;

namespace Typeface {
enum : int { Text = 129, LowerGreek = 132, Symbol = 134, Extra = 139, Tab = 151, Space = 152 };
}

namespace Selector {
enum : int {
  LastFence = 12,
  Radical,
  Fraction,
  Scripts,
  UnderBar,
  OverBar,
  Integral = 21,
  DoubleIntegral,
  TripleIntegral,
  ContourIntegral,
  SurfaceIntegral,
  VolumeIntegral,
  FirstBigOperator = 29,
  LastBigOperator = 38,
  Limit,
  SmallFraction = 41,
  OperatorWithSideLimits,
  OperatorWithStackedLimits,
  LeftScripts,
  LongDivision
};
}

// Made by casts from remainders of a template's variation, so the values 0, 1 and 2 must stay in
// this order.
enum class Limits { None, Lower, Both };

// A delimiter's place in these is its `Delimiter`.
constexpr std::string_view kLeftDelimiters = "?({ea\xEB\xE9[?]c";
// Partners share a place in both strings: round brackets have 1, braces 2 and square brackets 7.
constexpr std::string_view kRightDelimiters = "?)}fb\xFB\xF9]?[d";

// A mark above the character, or a text after it.
struct Embellishment {
  // An entry with a text has no mark; readEmbellishments looks at the text to tell the two sorts
  // apart.
  MarkKind mark = MarkKind::None;
  std::string_view after;
};
constexpr char kPrime = '\xA2';
// The code in the data is the index, so entries can't be moved or left out.
constexpr Embellishment kEmbellishments[] = {
    {},
    {},
    {MarkKind::Dot},
    {MarkKind::TwoDots},
    {MarkKind::ThreeDots},
    {.after = "\xA2"},
    {.after = "\xA2\xA2"},
    {.after = "\xA2"},
    {MarkKind::Tilde},
    {MarkKind::Hat},
    {.after = "/"},
    {MarkKind::ArrowRight},
    {MarkKind::ArrowLeft},
    {MarkKind::ArrowBoth},
    {MarkKind::ArrowRight},
    {MarkKind::ArrowLeft},
    {.after = "-"},
    {MarkKind::Bar},
    {.after = "\xA2\xA2\xA2"},
    {MarkKind::Arc},
    {MarkKind::Arc},
};

ExprPtr NewSymbolWord(std::string_view text) {
  return NewWordBox(
      text, {.font = gUseOwnSymbolFont ? "Glyfon" : "Symbol", .italic = StyleSlant::Upright});
}

ExprPtr NewSpaces(PseudoKind kind, int count) {
  ExprPtr row = NewRowBox();
  while (count-- > 0) row->append(NewPseudoBox(kind));
  return row;
}

// An unknown character becomes a visible question mark and does not end the reading.
ExprPtr NewExtraSymbol(char character) {
  switch (character) {
    case 'C': return NewSymbolWord("P");
    case 'I': return NewSymbolWord("\xC7");
    case 'U': return NewSymbolWord("\xC8");
    case 'K': return NewWordBox("...");
    case 'L': return NewPseudoBox(PseudoKind::DotsAcross);
    case 'M': return NewPseudoBox(PseudoKind::DotsDown);
    case 'N': return NewPseudoBox(PseudoKind::DotsRising);
    case 'O': return NewPseudoBox(PseudoKind::DotsFalling);
    case 'h': return NewPseudoBox(PseudoKind::HBar);
    case 'l': return NewPseudoBox(PseudoKind::ScriptEll);
    default: return NewWordBox("?");
  }
}

struct Character {
  int options = 0;
  int typeface = 0;
  char code = '?';
};

ExprPtr NewCharacterBox(const Character& character) {
  const std::string_view text(&character.code, 1);
  if (character.typeface == Typeface::Extra) return NewExtraSymbol(character.code);
  // The typefaces 132 to 134 are set in the symbol font, and others that come here become plain
  // words.
  const bool isSymbol =
      character.typeface >= Typeface::LowerGreek && character.typeface <= Typeface::Symbol;
  return isSymbol ? NewSymbolWord(text) : NewWordBox(text);
}

// Null for what has no translation.
ExprPtr NewSpaceBox(char code) {
  switch (code) {
    // An empty row and not null, because null would end the reading.
    case 1: return NewRowBox();
    case 2: return NewSpaces(PseudoKind::ThinSpace, 2);
    case 4: return NewSpaces(PseudoKind::Space, 1);
    case 5: return NewSpaces(PseudoKind::Space, 4);
    case 8: return NewSpaces(PseudoKind::ThinSpace, 1);
    default: return nullptr;
  }
}

bool IsBlank(int typeface) { return typeface == Typeface::Tab || typeface == Typeface::Space; }

template <class... Slots>
ExprPtr NewScripts(int variant, Slots... slots) {
  ExprPtr box = NewTemplateBox(BoxClass::Scripts, variant, sizeof...(slots));
  // The fold over the comma runs from left to right, so the slots land in the order of the
  // arguments.
  int place = 0;
  (box->setChild(place++, std::move(slots)), ...);
  return box;
}

// Nothing of an equation is kept unless all of it was understood, so the first doubt ends the
// reading.
struct NotUnderstood {};

// Only views the data, which must outlive the reader.
class MtefReader {
 public:
  explicit MtefReader(std::string_view data) : rest_(data) {}

  ExprPtr readEquation() {
    // The data must begin right with the line or pile; here a font or size record in front is not
    // skipped.
    require(peek() == Tag::Line || peek() == Tag::Pile);
    return readSlot();
  }

 private:
  static void require(bool condition) {
    if (!condition) throw NotUnderstood();
  }

  // Bytes are read as unsigned, since typefaces start at 129 and would be negative in a signed
  // char. Running out of data counts as not understood.
  int peek(std::size_t ahead = 0) const {
    require(ahead < rest_.size());
    return static_cast<unsigned char>(rest_[ahead]);
  }

  void skip(std::size_t count) {
    // The check has to come first, as remove_prefix may not go beyond the end.
    require(count <= rest_.size());
    rest_.remove_prefix(count);
  }

  int take() {
    const int byte = peek();
    skip(1);
    return byte;
  }

  // The first byte of the next record that is neither a font nor a size.
  int nextObject() {
    constexpr int kLargeStep = 100, kExplicitSize = 101;
    for (;;) {
      // The tag that is returned stays unread, so calling this twice in a row does no harm.
      const int tag = peek();
      if (tag == Tag::Font) {
        // The tag and one byte, then a name up to and including its zero byte.
        skip(2);
        while (take() != 0) continue;
      } else if (tag == Tag::Size) {
        // The byte after the tag tells the length of the whole record: 5 bytes for 100, 4 for 101
        // and 3 for any other value.
        skip(peek(1) == kLargeStep ? 5 : peek(1) == kExplicitSize ? 4 : 3);
      } else if ((tag >= Tag::FirstNamedSize && tag <= Tag::LastNamedSize) ||
                 tag == Tag::NullLine) {
        skip(1);
      } else {
        return tag;
      }
    }
  }

  void readEnd() {
    require(nextObject() == Tag::End);
    skip(1);
  }

  // Only a word that ends the row can grow.
  void append(ExprPtr box) {
    // depth_ counts the equation's own slot too, hence the 1 taken off: in the outermost row
    // depth_ is 1, and a box may use the full depth.
    require(box && depth_ - 1 + TemplateDepth(*box) <= kMaxTemplateDepth);
    // Has to be read before the move empties box. It becomes null for a box that is no word, so
    // the next character starts a new one.
    lastWord_ = BoxAs<eWord>(box.get());
    AppendToRow(*currentRow_, std::move(box));
  }

  ExprPtr readSlot() {
    // Checked before going deeper, so that endlessly nested data can't exhaust the stack.
    require(depth_ <= kMaxTemplateDepth);
    ExprPtr row = NewRowBox();
    // Both values return to those of the outer slot when this one ends, by an exception as well.
    const ScopedSet inner(currentRow_, row.get());
    const ScopedSet deeper(depth_, depth_ + 1);
    // Otherwise the first character could join a word of the outer row. It need not be restored,
    // because the outer row appends the finished box next and sets it again.
    lastWord_ = nullptr;
    // A pile may stand where a line is expected. It brings its own end record, so none is read for
    // the slot.
    if (nextObject() == Tag::Pile) {
      append(readPile());
    } else {
      require(take() == Tag::Line);
      while (nextObject() != Tag::End) readObject();
      readEnd();
    }
    return row;
  }

  // An absent slot takes no bytes in the data, but the box still needs something in that place.
  ExprPtr readSlotIf(bool present) { return present ? readSlot() : NewRowBox(); }

  void readObject() {
    // What is no template, pile or matrix has to be a character, and readCharacter refuses
    // everything else.
    switch (peek()) {
      case Tag::Template: return append(readTemplate());
      case Tag::Pile: return append(readPile());
      case Tag::Matrix: return append(readMatrix());
      default: return appendCharacter(readCharacter());
    }
  }

  Character readCharacter() {
    constexpr int kOptions = kAutomatic | kEmbellished;
    require((nextObject() & ~kOptions) == Tag::Char);
    // Braces fix the order of the three reads from left to right; as arguments of a function call
    // they could run in any order.
    return {take() & kOptions, take(), static_cast<char>(take())};
  }

  // Signs that a box draws by itself still stand in the data and must be consumed, or the end
  // record would not be found.
  void dropCharacters(int count) {
    while (count-- > 0) readCharacter();
  }

  void appendCharacter(const Character& character) {
    const auto [options, typeface, code] = character;
    const int previous = std::exchange(lastTypeface_, typeface);
    // A run of one typeface grows into a single word. Embellished characters stay apart because
    // their marks belong to them alone, and those of Extra because each is translated by itself.
    if (lastWord_ && typeface == previous && typeface != Typeface::Extra &&
        !(options & kEmbellished) && lastWord_->characterCount() < kMaxWordLength)
      return lastWord_->replaceText(kMaxWordLength, kMaxWordLength, {&code, 1});

    ExprPtr box;
    if (typeface == Typeface::Space) box = NewSpaceBox(code);
    if (typeface == Typeface::Tab && code == '\t') box = NewPseudoBox(PseudoKind::Tab);
    if (typeface >= Typeface::Text && typeface <= Typeface::Extra) box = NewCharacterBox(character);
    // Still null for a typeface outside the known range, an unknown space, or a tab with another
    // code.
    require(box != nullptr);
    if (options & kEmbellished) box = readEmbellishments(std::move(box));
    // A space is added only between two different typefaces, neither of them blank, and never at
    // the start of a row.
    if (typeface != previous && !IsBlank(typeface) && !IsBlank(previous) &&
        currentRow_->childCount() > 0 && options & kAutomatic)
      append(NewPseudoBox(PseudoKind::Space));
    append(std::move(box));
  }

  ExprPtr readEmbellishments(ExprPtr box) {
    // Each embellishment is a byte other than End and then its code; a lone End closes the list.
    for (int count = 0; take() != Tag::End; ++count) {
      // Every mark wraps the box once more, so their number is limited like any nesting.
      require(count < kMaxTemplateDepth);
      const std::size_t code = take();
      // A text has to be appended to something that holds a sequence. A letter with a dot and then
      // a prime becomes a row of the marked letter and the prime.
      if (!box->isString()) box = WrapInRow(std::move(box));
      // An unknown embellishment is dropped and the character kept.
      if (code >= std::size(kEmbellishments)) continue;
      const auto [mark, after] = kEmbellishments[code];
      if (after.empty())
        box = NewMarkBox(std::move(box), MarkVariant::Of(mark));
      else
        box->append(after[0] == kPrime ? NewSymbolWord(after) : NewWordBox(after));
    }
    return box;
  }

  ExprPtr readTemplate() {
    const int selector = peek(1);
    const int variation = peek(2);
    // Tag, selector, variation and one more byte, which is not used.
    skip(4);
    ExprPtr box = readSlotsOf(selector, variation);
    // Also a check: if the slots read did not match the record, something other than an end stands
    // here.
    readEnd();
    return box;
  }

  ExprPtr readSlotsOf(int selector, int v) {
    constexpr int kStacked = IntegralVariant::kStackedLimits, kClosed = IntegralVariant::kClosed;
    if (selector <= Selector::LastFence) return readFence(v);
    // Odd selectors have their limits stacked, even ones beside the sign.
    if (selector >= Selector::FirstBigOperator && selector <= Selector::LastBigOperator)
      return readBigOperator(selector % 2 != 0, v);
    switch (selector) {
      case Selector::Radical: {
        // Read in a statement of its own, as are the parts in the methods below: C++ leaves the
        // order of evaluating function arguments open, but the bytes have a fixed one.
        ExprPtr radicand = readSlot();
        return NewRootBox(std::move(radicand), readSlotIf(v != 0));
      }
      case Selector::Fraction: return readFraction(FractionVariant::kBar);
      case Selector::SmallFraction:
        return readFraction(v == 1 ? FractionVariant::kSlanted : FractionVariant::kSmall);
      case Selector::UnderBar: return readBar(MarkVariant::kBelow, v);
      case Selector::OverBar: return readBar(0, v);
      // The remainder gives the limits and the upper half stacks them: variation 4 is a lower
      // limit, stacked.
      case Selector::Integral: return readIntegral(1, Limits(v % 3), v >= 3 ? kStacked : 0);
      case Selector::DoubleIntegral: return readIntegral(2, Limits(v % 2), v >= 2 ? kStacked : 0);
      case Selector::TripleIntegral: return readIntegral(3, Limits(v % 2), v >= 2 ? kStacked : 0);
      case Selector::ContourIntegral:
        return readIntegral(1, v ? Limits::Lower : Limits::Both, kClosed | (v == 2 ? kStacked : 0));
      case Selector::SurfaceIntegral:
        return readIntegral(2, Limits::Lower, kClosed | (v != 1 ? kStacked : 0));
      case Selector::VolumeIntegral:
        return readIntegral(3, Limits::Lower, kClosed | (v != 1 ? kStacked : 0));
      case Selector::Scripts: return readScripts(0, takeLastBox(), v);
      case Selector::Limit: return readScripts(ScriptVariant::kOperator, readSlot(), v);
      case Selector::OperatorWithSideLimits:
        return readScripts(ScriptVariant::kOperand, readSlot(), v);
      case Selector::OperatorWithStackedLimits:
        return readScripts(ScriptVariant::kOperatorWithOperand, readSlot(), v);
      case Selector::LeftScripts:
        return readScripts(ScriptVariant::kLeft | ScriptVariant::kNoRight, NewRowBox(), v);
      case Selector::LongDivision: return readLongDivision(v);
      default: throw NotUnderstood();
    }
  }

  Delimiter readDelimiterIf(bool present, std::string_view delimiters) {
    // An unknown delimiter becomes None but its character is still consumed. One that is not
    // present must not be read at all.
    const std::size_t place = present ? delimiters.find(readCharacter().code) : delimiters.npos;
    return place == delimiters.npos ? Delimiter::None : Delimiter(place);
  }

  ExprPtr readFence(int variation) {
    ExprPtr content = readSlot();
    // The content comes first in the data, then the left delimiter unless the variation is 2, then
    // the right one unless it is 1.
    const Delimiter left = readDelimiterIf(variation != 2, kLeftDelimiters);
    const Delimiter right = readDelimiterIf(variation != 1, kRightDelimiters);
    return NewFenceBox(std::move(content), FenceVariant::Of(left, right));
  }

  ExprPtr readFraction(int variant) {
    ExprPtr numerator = readSlot();
    ExprPtr box = NewFractionBox(std::move(numerator), readSlot());
    box->variant = variant;
    return box;
  }

  ExprPtr readBar(int side, int variation) {
    return NewMarkBox(readSlot(),
                      side + MarkVariant::Of(variation ? MarkKind::DoubleBar : MarkKind::Bar));
  }

  ExprPtr readIntegral(int signs, Limits limits, int flags) {
    ExprPtr integrand = readSlot();
    ExprPtr lower = readSlotIf(limits != Limits::None);
    ExprPtr upper = readSlotIf(limits == Limits::Both);
    dropCharacters(signs);
    ExprPtr box = NewIntegralBox(3, std::move(integrand), std::move(lower), std::move(upper));
    // The low part of the variant counts the signs after the first, so a triple integral starts
    // from 2.
    box->variant = signs - 1 + flags;
    return box;
  }

  // Scripts follow their base in the data, so the base is already in the row and moves from there
  // into the new box. If it is a word, all of it moves. In an empty row the base is empty.
  ExprPtr takeLastBox() {
    const int count = currentRow_->childCount();
    return count > 0 ? currentRow_->detachChild(count - 1) : NewRowBox();
  }

  ExprPtr readScripts(int variant, ExprPtr base, int variation) {
    // Variation 0 has only the upper script, 1 only the lower, and any other both.
    ExprPtr below = readSlotIf(variation != 0);
    ExprPtr above = readSlotIf(variation != 1);
    // The operand takes the first slot. The data hold none for this template, so it stays empty
    // and the operator comes second.
    if (variant & ScriptVariant::kOperand)
      return NewScripts(variant, NewRowBox(), std::move(base), std::move(below), std::move(above));
    return NewScripts(variant, std::move(base), std::move(below), std::move(above));
  }

  ExprPtr readBigOperator(bool stacked, int variation) {
    ExprPtr operand = readSlot();
    // Limits beside the sign always include a lower one; stacked ones lack it for variation 2.
    // Only variation 1 has an upper limit.
    ExprPtr lower = readSlotIf(!stacked || variation != 2);
    ExprPtr upper = readSlotIf(variation == 1);
    // The operator's character follows the slots. It is the only argument that reads data, so the
    // open order of evaluation does no harm.
    return NewScripts(stacked ? ScriptVariant::kOperatorWithOperand : ScriptVariant::kOperand,
                      std::move(operand), NewCharacterBox(readCharacter()), std::move(lower),
                      std::move(upper));
  }

  ExprPtr readLongDivision(int variation) {
    using enum Delimiter;
    ExprPtr first = readSlot();
    ExprPtr second = readSlotIf(variation == 0);
    dropCharacters(variation == 0 ? 3 : 2);
    if (variation > 1) return NewFenceBox(std::move(first), FenceVariant::Of(DoubleBar, Bar));
    ExprPtr fence = NewFenceBox(std::move(first), FenceVariant::Of(Bar, DoubleBar));
    if (variation == 1) return fence;
    // Variation 0 makes two boxes from one template: this one joins the row here, the second when
    // the caller appends the result.
    append(std::move(fence));
    return NewFenceBox(std::move(second), FenceVariant::Of(None, Bar));
  }

  ExprPtr readPile() {
    auto pile = NewMatrixBox(0, 1);
    skip(3);
    while (nextObject() != Tag::End) {
      // Checked before each row is read, so a pile never exceeds the limit.
      require(pile->rows() < kMaxBoxMatrixSide);
      pile->append(readSlot());
    }
    readEnd();
    return pile;
  }

  ExprPtr readMatrix() {
    // The sizes are looked up before the header is skipped, because the length of its last part
    // depends on them.
    const int rows = peek(4);
    const int columns = peek(5);
    // Two bits for each line around and between them.
    const auto partitionBytes = [](int count) { return count / 4 + 1; };
    // 3 rows have 4 lines, 8 bits, and take 3 / 4 + 1 = 1 byte; 4 rows have 5 lines, 10 bits, and
    // take 2.
    skip(6 + partitionBytes(rows) + partitionBytes(columns));
    auto matrix = NewMatrixBox(0, columns);
    for (int cell = 0; cell < rows * columns; ++cell) matrix->append(readSlot());
    readEnd();
    return matrix;
  }

  std::string_view rest_;
  // Not owned: the row belongs to the readSlot that is running, and outside of one this is null.
  eExpr* currentRow_ = nullptr;
  eWord* lastWord_ = nullptr;
  // Kept across slots. The 0 at the start is none of the known typefaces.
  int lastTypeface_ = 0;
  int depth_ = 0;  // of slots, the equation's own included
};

}  // namespace

ExprPtr ReadMtefEquation(std::string_view data) {
  oShowInfoMessage(Message::ForeignExpression);
  try {
    return MtefReader(data).readEquation();
  } catch (const NotUnderstood&) {
    oShowErrorMessage(Message::ExpressionNotUnderstood);
    // An empty row and not null, so a failed reading still gives the caller a box.
    return NewRowBox();
  }
}

ExprPtr ReadMtefData(std::string_view) {
  oShowInfoMessage(Message::NotYetImplemented);
  return nullptr;
}

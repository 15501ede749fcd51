/*
 * Turns a tree of boxes into typed text. Text chooses a form by box class and comes back to itself
 * through the helpers for the boxes inside. It gives nothing for a null box, so a slot that is
 * absent needs no check before the call. PlainTextOfExpr works on a document made from a clone and
 * leaves the caller's expression alone.
 */
#include "boxes/plain_text.h"

#include <algorithm>

#include "boxes/document.h"
#include "platform/text_encoding.h"

namespace {

// The letters of the symbol font, from a to z; its capitals have the same names.
constexpr std::string_view kGreekNames[] = {
    "alpha", "beta",  "chi",     "delta", "epsilon", "phi",     "gamma", "eta",   "iota",
    "phi",   "kappa", "lambda",  "mu",    "nu",      "omicron", "pi",    "theta", "rho",
    "sigma", "tau",   "upsilon", "pi",    "omega",   "xi",      "psi",   "zeta"};

struct Spelling {
  SymbolChar symbol;
  std::string_view text;
};

constexpr Spelling kSpellings[] = {{SymbolChar::Minus, "-"},
                                   {SymbolChar::LessOrEqual, "<="},
                                   {SymbolChar::GreaterOrEqual, ">="},
                                   {SymbolChar::NotEqual, "!="},
                                   {SymbolChar::Arrow, "->"},
                                   {SymbolChar::Infinity, "infinity"},
                                   {SymbolChar::Dot, "*"},
                                   {SymbolChar::RoundD, "d"},
                                   {SymbolChar::Sum, "sum"},
                                   {SymbolChar::Product, "product"}};

std::string Text(const eExpr* box);

// Tries letters first, then the spellings, then a plain character with the same Unicode value, and
// gives a question mark when all fail. The byte is unsigned so that codes above 127 compare as
// positive numbers.
std::string SpellSymbol(unsigned char byte) {
  if (byte >= 'a' && byte <= 'z') return std::string(kGreekNames[byte - 'a']);
  if (byte >= 'A' && byte <= 'Z') {
    std::string name(kGreekNames[byte - 'A']);
    // Shifts the first letter to its capital: 'G' finds "gamma" at index 6 and gives "Gamma".
    name.front() += 'A' - 'a';
    return name;
  }
  const auto* row = std::ranges::find(kSpellings, SymbolChar(byte), &Spelling::symbol);
  if (row != std::end(kSpellings)) return std::string(row->text);
  // Starts at the space, so a control character is never the answer, and the lowest match wins.
  for (int plain = ' '; plain <= UINT8_MAX; ++plain)
    if (platform::UnicodeOf(plain) == platform::UnicodeOfSymbol(byte)) return {char(plain)};
  return "?";
}

std::string WordText(const eWord& word) {
  if (!UnpackStyle(word.style).hasSymbolFont()) return word.text;
  std::string text;
  for (const char byte : word.text) text += SpellSymbol(byte);
  return text;
}

std::string PseudoText(PseudoKind kind) {
  switch (kind) {
    case PseudoKind::Space:
    case PseudoKind::ThinSpace: return " ";
    case PseudoKind::Tab: return "\t";
    case PseudoKind::ScriptEll: return "l";
    case PseudoKind::HBar: return "hbar";
    default: return "...";
  }
}

// Brackets keep together all but one word or number.
std::string Grouped(const eExpr* slot) {
  const std::string text = Text(slot);
  // "x2" stays as it is and "x+1" becomes "(x+1)". Empty text gets no brackets, since all_of holds
  // for no characters.
  return std::ranges::all_of(text, platform::IsLetterOrDigit) ? text : '(' + text + ')';
}

// A slot that is null or has no children drops the sign too, so no lone '_' or '^' is left behind.
std::string After(char sign, const eExpr* slot) {
  return slot && slot->childCount() > 0 ? sign + Grouped(slot) : "";
}

std::string Limits(const eExpr& box, int lower, int upper) {
  return After('_', box.child(lower)) + After('^', box.child(upper));
}

std::string ScriptsText(const eExpr& box) {
  // ScriptSlots tells which child plays which part for this variant and child count. The parts
  // come out in reading order: a sum from i=1 to n over x gives "sum_(i=1)^n x".
  const ScriptSlots at(box.variant, box.childCount());
  return Limits(box, at.leftSubscript, at.leftSuperscript) + Text(box.child(at.base)) +
         Limits(box, at.subscript, at.superscript) + Limits(box, at.lower, at.upper) +
         After(' ', box.child(at.operand));
}

std::string DelimiterText(Delimiter kind, bool left) {
  switch (kind) {
    case Delimiter::None: return "";
    case Delimiter::Round: return left ? "(" : ")";
    case Delimiter::Curly: return left ? "{" : "}";
    case Delimiter::Bar: return "|";
    case Delimiter::DoubleBar: return "||";
    case Delimiter::ReversedSquare: return left ? "]" : "[";
    default: return left ? "[" : "]";
  }
}

// A separator goes before each child but the first. With two columns, children a, b, c and d give
// "a, b; c, d", as i = 2 begins a new row. Boxes that are no eMatrix use only inRow, and a matrix
// must have at least one column.
std::string Joined(const eExpr& box, std::string_view inRow, std::string_view betweenRows) {
  const auto* matrix = BoxAs<eMatrix>(&box);
  std::string text;
  for (int i = 0; i < box.childCount(); ++i) {
    if (i > 0) text += matrix && i % matrix->columns == 0 ? betweenRows : inRow;
    text += Text(box.child(i));
  }
  return text;
}

std::string Text(const eExpr* box) {
  if (!box) return "";
  const eExpr* const first = box->child(0);
  switch (box->boxClass) {
    case BoxClass::Word: return WordText(*BoxAs<eWord>(box));
    // One question mark for each character, not for each byte.
    case BoxClass::Asian: return std::string(BoxAs<eAsian>(box)->characterCount(), '?');
    case BoxClass::Pseudo: return PseudoText(BoxAs<ePseudo>(box)->kind);
    case BoxClass::Fraction: return Grouped(first) + '/' + Grouped(box->child(1));
    case BoxClass::Scripts: return ScriptsText(*box);
    // Child 0 is the body, 1 the lower and 2 the upper limit, as in "integral_0^1 x".
    case BoxClass::Integral: return "integral" + Limits(*box, 1, 2) + ' ' + Text(first);
    case BoxClass::Matrix: return Joined(*box, ", ", "; ");
    case BoxClass::Root: {
      // The index decides the name: without one the text is "sqrt(x)", with a 3 it is "root_3(x)".
      const std::string index = After('_', box->child(1));
      return (index.empty() ? "sqrt" : "root" + index) + '(' + Text(first) + ')';
    }
    case BoxClass::Fence:
      // Each side has its own delimiter in the variant, so an unequal pair such as "(0,1]" comes
      // out right.
      return DelimiterText(FenceVariant::Left(box->variant), true) + Text(first) +
             DelimiterText(FenceVariant::Right(box->variant), false);
    default: return Joined(*box, "", "\n");
  }
}

}  // namespace

std::string PlainTextOfExpr(const eExpr& expression) {
  return Text(DocumentFromExpr(expression.clone()).get());
}

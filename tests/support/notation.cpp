/*
 * Turns text into terms and terms back into text. Reader is a recursive descent parser: term()
 * looks at the next characters and goes on to a number, a name, a matrix or a node, whose
 * children() call term() again; a failed require() throws. CaseText goes the other way, with
 * HeadText for what stands before the children. An @ sets a flag on the term that follows, and
 * TakeMarkedParts later collects these flags and clears them.
 */
#include "tests/support/notation.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <stdexcept>
#include <vector>

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/special_names.h"

namespace {

// Nothing in the engine reads this flag.
constexpr std::uint8_t kMarkFlag = TermFlag::Locked;

// Words for the names that are symbols.
constexpr std::pair<std::string_view, Predefined> kSymbolWords[] = {{"pi", Predefined::Pi},
                                                                    {"inf", Predefined::Infinity},
                                                                    {"deg", Predefined::Degree},
                                                                    {"Gamma", Predefined::Gamma}};

// Sums, products and lists take any count, even 0; a kind not listed needs exactly its
// KindOperandCount.
bool CanHaveChildren(Kind kind, int count) {
  switch (kind) {
    case Kind::Sum:
    case Kind::Product:
    case Kind::List: return true;
    case Kind::Root: return count == 2;
    case Kind::Independence: return count == 1;
    case Kind::Derivative: return count == 1 || count == 2;
    case Kind::EvaluateAt: return count == 2 || count == 3;
    case Kind::Integral:
    case Kind::Summation: return count >= 1 && count <= 3;
    case Kind::IteratedProduct: return count >= 2 && count <= 4;
    default: return count == KindOperandCount(kind);
  }
}

class Reader {
 public:
  // Space goes before parsing, so no method has to skip it, but "x y" is read as the name xy.
  explicit Reader(std::string_view text) : text_(text) { std::erase_if(text_, ::isspace); }

  OwnedTerm whole() {
    OwnedTerm result = term();
    require(position_ == text_.size(), "text after the term");
    return result;
  }

 private:
  void require(bool condition, const std::string& complaint) const {
    if (!condition)
      throw std::invalid_argument(complaint + " at \"" + text_.substr(position_, 20) + '"');
  }
  // At the end this gives the string's terminating null, which matches no test in term(), so that
  // next() is reached and throws.
  char peek() const { return text_[position_]; }
  char next() {
    require(position_ < text_.size(), "the term ends early");
    return text_[position_++];
  }
  bool takes(std::string_view token) {
    if (text_.compare(position_, token.size(), token) != 0) return false;
    position_ += token.size();
    return true;
  }

  OwnedTerm term() {
    if (std::isdigit(peek()) || peek() == '.') return number();
    if (takes("@")) {
      OwnedTerm marked = term();
      SetFlag(marked, kMarkFlag);
      return marked;
    }
    if (takes("?")) return OwnedTerm(NewPlaceholderTerm());
    if (takes("`")) return OwnedTerm(NewWildcardTerm(next()));
    for (LimitDirection side : {LimitDirection::FromAbove, LimitDirection::FromBelow}) {
      // This must come before words are read, or the l would be taken for the start of one. node()
      // is given the l because takes() has already passed it.
      if (!takes(std::string{'l', char(side)})) continue;
      OwnedTerm limit = node('l');
      SetLimitDirection(limit, side);
      return limit;
    }
    if (!std::isalpha(peek())) return node(next());

    std::string word;
    while (std::isalnum(peek())) word += next();
    // Without a bracket a word is a name; with one it has to be a matrix such as m2x3 or a kind of
    // one letter.
    if (peek() != '(') return name(word);
    if (int rows = 0, columns = 0; std::sscanf(word.c_str(), "m%dx%d", &rows, &columns) == 2)
      return matrix(rows, columns);
    require(word.size() == 1, word + " is no kind");
    return node(word.front());
  }

  OwnedTerm number() {
    const char* first = text_.data() + position_;
    const char* last = text_.data() + text_.size();
    double real = 0;
    std::int32_t integer = 0;
    const auto asReal = std::from_chars(first, last, real);
    const auto asInteger = std::from_chars(first, last, integer);
    require(asReal.ec == std::errc{}, "bad number");
    position_ += asReal.ptr - first;
    // 4 is an integer, as both readings end at the same place. 4.0 and 1e3 are reals because the
    // integer ends earlier, and 3000000000 because it overflows 32 bits.
    const bool whole = asInteger.ec == std::errc{} && asInteger.ptr == asReal.ptr;
    return OwnedTerm(whole ? NewIntegerTerm(integer) : NewRealLeaf(real));
  }

  static OwnedTerm name(std::string_view word) {
    for (const auto& [symbolWord, number] : kSymbolWords)
      if (word == symbolWord) word = PredefinedNameText(number);
    OwnedTerm result(NewNameTerm(word));
    BindNameToDeclaration(result);
    return result;
  }

  std::vector<OwnedTerm> children() {
    std::vector<OwnedTerm> result;
    require(takes("("), "( expected");
    // A ) right before a ( is read as the kind character of a first child, not as the end of an
    // empty list.
    if (text_.compare(position_, 2, ")(") != 0 && takes(")")) return result;
    do result.push_back(term());
    while (takes(","));
    require(takes(")"), ") expected");
    return result;
  }

  static OwnedTerm filled(Term node, std::vector<OwnedTerm> children) {
    // Each release() hands the child over to the node.
    for (int i = 0; OwnedTerm & child : children) SetChild(node, i++, child.release());
    return OwnedTerm(node);
  }

  OwnedTerm matrix(int rows, int columns) {
    std::vector<OwnedTerm> elements = children();
    require(std::ssize(elements) == rows * columns, "wrong number of elements");
    return filled(NewMatrixTerm(rows, columns), std::move(elements));
  }

  OwnedTerm node(char character) {
    require(IsKindCharacter(character), std::string{character} + " is no kind");
    const Kind kind{character};
    // The children are read and counted before the node is made, so when a complaint is thrown
    // they still belong to the vector.
    std::vector<OwnedTerm> operands = children();
    const int count = static_cast<int>(operands.size());
    require(CanHaveChildren(kind, count), "wrong number of children of " + std::string{character});
    Term empty =
        kind == Kind::Independence ? NewIndependenceStatement(nullptr) : NewNaryTerm(kind, count);
    // The notation has no sign for the style, so it is fixed here.
    if (kind == Kind::Derivative) SetDerivativeStyle(empty, DerivativeStyle::Total);
    return filled(empty, std::move(operands));
  }

  std::string text_;
  std::size_t position_ = 0;
};

std::string RealCaseText(double x) {
  char buffer[32];
  std::string text(buffer, std::to_chars(buffer, std::end(buffer), x).ptr);
  // 4 becomes 4.0 and 1e+30 becomes 1.0e+30; a bare 4 would be read back as an integer.
  if (text.find('.') == text.npos) text.insert(std::min(text.find('e'), text.size()), ".0");
  return text;
}

std::string HeadText(Term term) {
  switch (KindOf(term)) {
    case Kind::Integer: return std::to_string(IntegerValue(term));
    case Kind::Real: return RealCaseText(RealValue(term));
    case Kind::Numeral: return '#' + std::string(LeafText(term));
    case Kind::Wildcard: return {'`', WildcardLetter(term)};
    case Kind::Name:
    case Kind::DeclaredName:
      for (const auto& [word, number] : kSymbolWords)
        if (NameText(term) == PredefinedNameText(number)) return std::string(word);
      return std::string(NameText(term));
    case Kind::Matrix: {
      const MatrixDims dims = GetMatrixDims(term);
      return 'm' + std::to_string(dims.rows) + 'x' + std::to_string(dims.columns);
    }
    case Kind::Limit:
      // A two-sided limit is written as its kind alone; the others add the character that term()
      // looks for after the l.
      if (DirectionOfLimit(term) != LimitDirection::TwoSided)
        return {'l', char(DirectionOfLimit(term))};
      [[fallthrough]];
    default: return {char(KindOf(term))};
  }
}

}  // namespace

OwnedTerm ReadCaseTerm(std::string_view text) { return Reader(text).whole(); }

std::string CaseText(Term term) {
  if (!term) return "null";
  std::string text = HeadText(term);
  if (IsAtomTerm(term)) return text;
  text += '(';
  for (const char* separator = ""; Term child : Children(term))
    text += std::exchange(separator, ",") + CaseText(child);
  return text + ')';
}

std::vector<SelectedPart> TakeMarkedParts(Term term) {
  std::vector<SelectedPart> parts;
  WalkTermTree(term, [&](Term part) {
    if (!HasFlag(part, kMarkFlag)) return;
    Term row = Parent(part);
    const int first = IndexInParent(part);
    int end = first + 1;
    // In +(a,@b,@c,d) the walk meets b at index 1 and the loop stops at 3, so the part is the
    // range from 1 up to but not including 3. Clearing the flags of the neighbours keeps the walk
    // from reporting them again. Under a parent that is not n-ary, marked neighbours stay separate
    // parts.
    for (; row && IsNaryTerm(row) && end < ChildCount(row); ++end) {
      if (!HasFlag(Child(row, end), kMarkFlag)) break;
      SetFlag(Child(row, end), kMarkFlag, false);
    }
    SetFlag(part, kMarkFlag, false);
    parts.push_back(end - first > 1 ? SelectedPart{row, RangeCode(first, end)}
                                    : SelectedPart{part});
  });
  return parts;
}

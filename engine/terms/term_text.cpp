#include "engine/terms/term_text.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <vector>

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/numbers.h"
#include "engine/terms/owned.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"

namespace {

// ---- The notation

struct Infix {
  Kind kind;
  std::string_view written;

  std::string_view token() const {
    return written.starts_with(' ') ? written.substr(1, written.size() - 2) : written;
  }
};

// A token comes before those with which it begins.
constexpr Infix kInfixes[] = {
    {Kind::LessOrEqual, " <= "}, {Kind::GreaterOrEqual, " >= "},
    {Kind::NotEqual, " != "},    {Kind::Equal, " = "},
    {Kind::Less, " < "},         {Kind::Greater, " > "},
    {Kind::Range, " ... "},      {Kind::Sum, " + "},
    {Kind::Product, "*"},        {Kind::Quotient, "/"},
    {Kind::Power, "^"},          {Kind::Subscript, "_"},
};

// Written as Word[child, child].
struct Word {
  std::string_view text;
  Kind kind;
  int fewest;
  int most;
  char variant = 0;  // the direction of a limit, the style of a derivative
};

constexpr Word kWords[] = {
    {"Sqrt", Kind::SquareRoot, 1, 1},
    {"Root", Kind::Root, 2, 2},
    {"Abs", Kind::AbsoluteValue, 1, 1},
    {"Adjoint", Kind::Adjoint, 1, 1},
    {"Group", Kind::Parentheses, 1, 1},
    {"List", Kind::List, 0, kMaxChildren},
    {"Cases", Kind::Conditional, 1, 1},
    {"At", Kind::EvaluateAt, 2, 3},
    {"Cross", Kind::CrossProduct, 2, 2},
    {"Dot", Kind::DotProduct, 2, 2},
    {"Integral", Kind::Integral, 1, 3},
    {"Summation", Kind::Summation, 1, 3},
    {"Product", Kind::IteratedProduct, 2, 4},
    {"Limit", Kind::Limit, 3, 3, char(LimitDirection::TwoSided)},
    {"LimitP", Kind::Limit, 3, 3, char(LimitDirection::FromAbove)},
    {"LimitN", Kind::Limit, 3, 3, char(LimitDirection::FromBelow)},
    {"Diff", Kind::Derivative, 1, 2, char(DerivativeStyle::Partial)},
    {"Derivative", Kind::Derivative, 1, 2, char(DerivativeStyle::Total)},
    {"DOverDx", Kind::Derivative, 1, 2, char(DerivativeStyle::DOverDx)},
    {"POverPx", Kind::Derivative, 1, 2, char(DerivativeStyle::POverPx)},
    {"Plus", Kind::Sum, 0, kMaxChildren},
    {"Times", Kind::Product, 0, kMaxChildren},
};

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

bool IsNameOrWildcard(Term term) {
  return Is(term, Kind::Name) || Is(term, Kind::DeclaredName) || Is(term, Kind::Wildcard);
}

bool ReadsAsInteger(Term term) {
  return IsNumberTerm(term) && std::ranges::all_of(TermText(term), IsDigit);
}

// What needs no brackets before an argument: f, f_1, f^2.
bool IsPlainFunction(Term term) {
  if (Is(term, Kind::Power))
    return IsNameOrWildcard(Child(term, 0)) && ReadsAsInteger(Child(term, 1));
  return IsNameOrWildcard(Is(term, Kind::Subscript) ? Child(term, 0) : term);
}

// ---- Writing

const Infix* InfixOf(Term term) {
  const Infix* infix = std::ranges::find(kInfixes, KindOf(term), &Infix::kind);
  return infix != std::end(kInfixes) && ChildCount(term) >= 2 ? infix : nullptr;
}

const Word* WordOf(Term term) {
  const char variant = Is(term, Kind::Limit)        ? char(DirectionOfLimit(term))
                       : Is(term, Kind::Derivative) ? char(StyleOfDerivative(term))
                                                    : 0;
  const Word* word = std::ranges::find_if(
      kWords, [&](const Word& w) { return w.kind == KindOf(term) && w.variant == variant; });
  return word != std::end(kWords) ? word : nullptr;
}

int StrengthOf(Term term) {
  if (Is(term, Kind::Application) && Is(Child(term, 0), Kind::Power))
    return KindPrecedence(Kind::Power);
  const bool isOperator = Is(term, Kind::Negation) || Is(term, Kind::Factorial) || InfixOf(term);
  return isOperator ? KindPrecedence(KindOf(term)) : kLeafPrecedence;
}

class Writer {
 public:
  explicit Writer(RealText reals = RealText::Exact, bool asTyped = false)
      : reals_(reals), asTyped_(asTyped) {}

  void write(Term term, int strength) {
    if (term && (StrengthOf(term) <= strength || (asTyped_ && keepsBrackets(term))))
      writeBracketed(term);
    else
      writeBare(term);
  }

  std::string text;

 private:
  // An exponent in brackets would take the argument of f^(2)(x).
  static bool keepsBrackets(Term term) {
    const bool isExponent = Is(Parent(term), Kind::Power) && IndexInParent(term) == 1;
    return HasFlag(term, TermFlag::TypedInBrackets) && !isExponent;
  }

  void writeBracketed(Term term) {
    text += '(';
    writeBare(term);
    text += ')';
  }

  void writeBare(Term term) {
    if (!term) {
      text += '?';
      return;
    }
    const int strength = KindPrecedence(KindOf(term));
    switch (KindOf(term)) {
      case Kind::Integer:
      case Kind::Real: return writeNumber(term);
      case Kind::Numeral: return writeNumeral(term);
      case Kind::Name:
      case Kind::DeclaredName: return writeName(NameText(term));
      case Kind::Wildcard: text += '?'; return writeEscaped({&WildcardLetter(term), 1});
      case Kind::Negation: text += '-'; return write(Child(term, 0), strength);
      case Kind::Factorial:
        write(Child(term, 0), strength);
        text += '!';
        return;
      case Kind::Application: return writeApplication(Child(term, 0), Child(term, 1));
      case Kind::Matrix: return writeList('[', term, GetMatrixDims(term).columns, ']');
      default: break;
    }
    if (const Infix* infix = InfixOf(term)) return writeInfix(term, *infix);
    const Word* word = WordOf(term);
    text += word ? word->text : "?";
    if (word) writeList('[', term, ChildCount(term), ']');
  }

  void writeInfix(Term term, const Infix& infix) {
    write(Child(term, 0), KindPrecedence(infix.kind));
    for (Term child : Children(term).subspan(1)) {
      if (infix.kind == Kind::Sum && Is(child, Kind::Negation)) {
        text += " - ";
        write(Child(child, 0), KindPrecedence(Kind::Negation));
        continue;
      }
      text += infix.written;
      // x_f(y) would read as the application of x_f.
      const bool appliedIndex = infix.kind == Kind::Subscript && Is(child, Kind::Application);
      write(child, appliedIndex ? kLeafPrecedence : KindPrecedence(infix.kind));
    }
  }

  void writeApplication(Term function, Term argument) {
    if (IsPlainFunction(function))
      writeBare(function);
    else
      writeBracketed(function);
    if (Is(argument, Kind::Matrix) && GetMatrixDims(argument).rows == 1 && ChildCount(argument) > 1)
      writeList('(', argument, ChildCount(argument), ')');
    else
      writeBracketed(argument);
  }

  void writeList(char open, Term term, int columns, char close) {
    text += open;
    for (int i = 0; i < ChildCount(term); ++i) {
      if (i > 0) text += i % columns == 0 ? "; " : ", ";
      write(Child(term, i), 0);
    }
    text += close;
  }

  void writeNumber(Term number) {
    if (const std::string_view typed = TypedText(number); !typed.empty())
      writeTyped(typed);
    else if (Is(number, Kind::Integer))
      text += FormatIntegerText(IntegerValue(number));
    else
      writeReal(RealValue(number));
  }

  void writeTyped(std::string_view digits) {
    text += '#';
    writeEscaped(digits);
  }

  void writeReal(double x) {
    if (reals_ == RealText::Rounded) {
      text += FormatRealText(x, RealDigits::Display, ExponentStyle::LetterE);
      return;
    }
    char buffer[32];
    const std::string_view digits(buffer, std::to_chars(buffer, std::end(buffer), x).ptr);
    text += digits;
    if (digits.find_first_of(".e") == digits.npos) text += ".0";
  }

  // A numeral is written as a number only if that would look the same again.
  void writeNumeral(Term numeral) {
    const OwnedTerm number(CopyTerm(numeral));
    if (ResolveNumeralTerm(number) != Kind::Numeral && ShownNumberText(number) == LeafText(numeral))
      return writeNumber(number);
    writeTyped(LeafText(numeral));
  }

  void writeName(std::string_view name) {
    if (name.empty()) return writeHex(0);
    if (IsDigit(name.front())) {
      writeHex(name.front());
      name.remove_prefix(1);
    }
    writeEscaped(name);
  }

  void writeEscaped(std::string_view characters) {
    for (char c : characters) {
      if (IsLetter(c) || IsDigit(c))
        text += c;
      else
        writeHex(c);
    }
  }

  void writeHex(unsigned char byte) {
    constexpr std::string_view kHex = "0123456789ABCDEF";
    text += {'\\', kHex[byte / 16], kHex[byte % 16]};
  }

  RealText reals_;
  bool asTyped_;
};

// ---- Reading

// f, f_1, f^2, f^-1 and (f + g)
bool MayBeCalled(Term term) {
  return IsPlainFunction(term) || HasFlag(term, TermFlag::TypedInBrackets) ||
         (Is(term, Kind::Power) && IsNameOrWildcard(Child(term, 0)) &&
          Is(Child(term, 1), Kind::Negation) && ReadsAsInteger(Child(Child(term, 1), 0)));
}

struct SyntaxError {};

struct Parsed {
  OwnedTerm term;
  int height = 1;
};

class Parser {
 public:
  Parser(std::string_view text, std::function<bool(Term name)> isFactor)
      : text_(text), isFactor_(std::move(isFactor)) {}

  Term whole() {
    Parsed result = operand(0);
    skipBlanks();
    require(position_ == text_.size());
    return result.term.release();
  }

  std::size_t position() const { return position_; }

 private:
  static void require(bool condition) {
    if (!condition) throw SyntaxError{};
  }

  char at(std::size_t offset = 0) const {
    return position_ + offset < text_.size() ? text_[position_ + offset] : 0;
  }
  void skipBlanks() {
    position_ = std::min(text_.find_first_not_of(" \t\r\n", position_), text_.size());
  }
  bool sees(std::string_view token) {
    skipBlanks();
    return text_.substr(position_).starts_with(token);
  }
  bool takes(std::string_view token) {
    if (!sees(token)) return false;
    position_ += token.size();
    return true;
  }
  bool seesNumber() const { return IsDigit(at()) || (at() == '.' && IsDigit(at(1))); }
  bool seesName() const { return IsLetter(at()) || at() == '\\'; }
  bool seesOperand() {
    return sees("(") || sees("[") || sees("?") || sees("#") || seesNumber() || seesName();
  }

  static void adopt(Parsed& parent, int index, Parsed child) {
    parent.height = std::max(parent.height, child.height + 1);
    require(parent.height <= kDeepestTermText);
    SetChild(parent.term, index, child.term.release());
  }
  static void append(Parsed& parent, Parsed child) {
    require(ChildCount(parent.term) < kMaxChildren);
    AppendChild(parent.term, nullptr);
    adopt(parent, ChildCount(parent.term) - 1, std::move(child));
  }
  template <class... Children>
  static Parsed node(Kind kind, Children... children) {
    Parsed result{OwnedTerm(NewNaryTerm(kind, 0))};
    (append(result, std::move(children)), ...);
    return result;
  }
  static Parsed matrixOf(std::vector<Parsed> elements, std::size_t columns) {
    require(columns > 0 && elements.size() <= kMaxChildren);
    Parsed matrix{OwnedTerm(NewMatrixTerm(elements.size() / columns, columns))};
    for (int i = 0; Parsed & element : elements) adopt(matrix, i++, std::move(element));
    return matrix;
  }

  // An operand with all the operators after it that are stronger than `strength`.
  Parsed operand(int strength) {
    // A level of the tree may take a second one here for its brackets.
    const ScopedSet deeper(nesting_, nesting_ + 1);
    require(nesting_ <= 2 * kDeepestTermText + 1);
    // a^b^c is a^(b^c), and a^-b^c is a^(-(b^c)).
    const auto binds = [&](Kind kind) {
      return KindPrecedence(kind) > strength - (kind == Kind::Power);
    };

    Parsed left = takes("-") ? node(Kind::Negation,
                                    operand(std::max(strength, KindPrecedence(Kind::Negation))))
                             : primary();
    // The kind of the operator that has made `left` in this loop.
    for (Kind made{};;) {
      const Infix* infix =
          std::ranges::find_if(kInfixes, [&](const Infix& i) { return sees(i.token()); });
      Kind kind = infix != std::end(kInfixes) ? infix->kind
                  : sees("-")                 ? Kind::Sum
                  : sees("!")                 ? Kind::Factorial
                                              : Kind::Product;
      const bool juxtaposed = infix == std::end(kInfixes) && kind == Kind::Product;
      if (juxtaposed && MayBeCalled(left.term) && seesArguments(left.term, strength))
        kind = Kind::Application;
      else if (!binds(kind) || (juxtaposed && !seesOperand()))
        return left;
      require(made == Kind{} || !IsRelationTerm(left.term));

      const bool subtracts = kind == Kind::Sum && takes("-");
      if (infix != std::end(kInfixes)) takes(infix->token());
      left = extend(std::move(left), kind, made == kind, subtracts);
      made = kind;
    }
  }

  Parsed extend(Parsed left, Kind kind, bool repeated, bool subtracts) {
    if (kind == Kind::Application) return node(kind, std::move(left), arguments());
    if (kind == Kind::Factorial && takes("!")) return node(kind, std::move(left));
    Parsed right = operand(KindPrecedence(kind));
    if (subtracts) right = node(Kind::Negation, std::move(right));
    if (!repeated || !IsNaryTerm(left.term)) return node(kind, std::move(left), std::move(right));
    append(left, std::move(right));
    return left;
  }

  // An index is never applied: log_2(x) is the logarithm to base 2.
  bool seesArguments(Term function, int strength) {
    const bool isInSlot = strength >= KindPrecedence(Kind::Quotient);
    return sees("(") && strength < KindPrecedence(Kind::Subscript) &&
           !(isInSlot && isFactor_ && isFactor_(BaseName(function)));
  }

  Parsed primary() {
    const bool bracketed = takes("(");
    Parsed result = bracketed ? operand(0) : takes("[") ? matrix() : leaf();
    require(!bracketed || takes(")"));
    if (bracketed) SetFlag(result.term, TermFlag::TypedInBrackets);
    return result;
  }

  void readList(std::vector<Parsed>& items) {
    do items.push_back(operand(0));
    while (takes(","));
  }

  Parsed arguments() {
    std::vector<Parsed> items;
    require(takes("("));
    readList(items);
    require(takes(")"));
    const std::size_t count = items.size();
    return count == 1 ? std::move(items.front()) : matrixOf(std::move(items), count);
  }

  Parsed matrix() {
    std::vector<Parsed> elements;
    readList(elements);
    const std::size_t columns = elements.size();
    for (std::size_t rows = 2; takes(";"); ++rows) {
      readList(elements);
      require(elements.size() == rows * columns);
    }
    require(takes("]"));
    return matrixOf(std::move(elements), columns);
  }

  Parsed word(std::string_view name) {
    const Word* word = std::ranges::find(kWords, name, &Word::text);
    require(word != std::end(kWords) && takes("["));
    std::vector<Parsed> children;
    if (!sees("]")) readList(children);
    require(std::ssize(children) >= word->fewest && std::ssize(children) <= word->most &&
            takes("]"));

    Parsed result = node(word->kind);
    for (Parsed& child : children) append(result, std::move(child));
    if (word->kind == Kind::Limit) SetLimitDirection(result.term, LimitDirection{word->variant});
    if (word->kind == Kind::Derivative)
      SetDerivativeStyle(result.term, DerivativeStyle{word->variant});
    return result;
  }

  Parsed leaf() {
    if (seesNumber()) return {OwnedTerm(number())};
    if (takes("#")) return {OwnedTerm(NewNumeralTerm(characters()))};
    if (takes("?")) {
      const bool wildcard = seesName() || IsDigit(at());
      return {OwnedTerm(wildcard ? NewWildcardTerm(character()) : NewPlaceholderTerm())};
    }
    require(seesName());
    const std::string name = characters();
    return at() == '[' ? word(name) : Parsed{OwnedTerm(NewNameTerm(name))};
  }

  Term number() {
    const char* first = text_.data() + position_;
    std::size_t digits = 0;
    while (IsDigit(at(digits))) ++digits;
    // The point of "1...3" belongs to the range.
    const char* last = at(digits) == '.' && at(digits + 1) == '.' ? first + digits : text_.end();

    double x = 0;
    const auto [end, error] = std::from_chars(first, last, x);
    require(error == std::errc{});
    position_ += end - first;
    const bool whole = end == first + digits && x <= std::numeric_limits<std::int32_t>::max();
    return whole ? NewIntegerTerm(static_cast<std::int32_t>(x)) : NewRealLeaf(x);
  }

  char character() {
    if (at() != '\\') return text_[position_++];
    const std::string_view hex = text_.substr(position_ + 1, 2);
    unsigned char byte = 0;
    require(hex.size() == 2 && std::from_chars(hex.begin(), hex.end(), byte, 16).ptr == hex.end());
    position_ += 1 + hex.size();
    return static_cast<char>(byte);
  }

  std::string characters() {
    std::string result;
    while (seesName() || IsDigit(at())) result += character();
    require(result.size() <= kMaxLeafText);
    return result;
  }

  std::string_view text_;
  std::function<bool(Term name)> isFactor_;
  std::size_t position_ = 0;
  int nesting_ = 0;
};

// Laying out a larger formula would take seconds in which Esc is not heard.
constexpr int kMostNodes = 1'000'000;

int HeightOf(Term term, int& nodes) {
  if (++nodes > kMostNodes) oRaiseError(Message::TooManyTerms);
  int height = 0;
  for (const Term child : Children(term))
    if (child) height = std::max(height, HeightOf(child, nodes));
  return height + 1;
}

}  // namespace

void RequireRoomToNest(Term place, Term part) {
  int nodes = 0;
  int depth = HeightOf(part, nodes);
  for (; place && !IsStatementTerm(place); place = Parent(place)) ++depth;
  if (depth > kDeepestTermText / 2) oRaiseError(Message::TooManyTerms);
}

std::string TermText(Term term, int strength) {
  Writer writer;
  writer.write(term, strength);
  return std::move(writer.text);
}

std::string TermTextAsTyped(Term term, RealText reals) {
  Writer writer(reals, true);
  writer.write(term, 0);
  return std::move(writer.text);
}

ParsedTerm ParseTermText(std::string_view text, std::function<bool(Term name)> isFactor) {
  Parser parser(text, std::move(isFactor));
  try {
    return {parser.whole()};
  } catch (const SyntaxError&) {
    return {nullptr, parser.position()};
  }
}

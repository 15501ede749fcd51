#include "engine/terms/kind.h"

namespace {

constexpr auto kPrecedences = KindTable<int>(kNeverBracketed)
                                  .with(Kind::Parentheses, 10)
                                  .with(kRelationKinds, 30)
                                  .with("):jlx{", 35)
                                  .with(Kind::Matrix, 40)
                                  .with(Kind::Sum, 50)
                                  .with(Kind::Negation, 52)
                                  .with({Kind::CrossProduct, Kind::DotProduct}, 54)
                                  .with(Kind::Product, 55)
                                  .with(Kind::Summation, 60)
                                  .with(Kind::Quotient, 65)
                                  .with(Kind::Application, 68)
                                  .with("!^ap", 80)
                                  .with(Kind::Subscript, 90)
                                  .with("$%|", kLeafPrecedence)
                                  .with(kLeafKinds, kLeafPrecedence);

constexpr auto kOldPrecedences = kPrecedences.with({Kind::CrossProduct, Kind::DotProduct}, 72);

// The kinds in the order of the strings that name them; a blank stands for an unused string.
constexpr int kFirstKindNameId = 302;
constexpr std::string_view kNamedKinds = "!%$')*+-/:;<=>?ACDGHILMNOQBR TVXZ[\\]^_`acdlijmnprsvx{|";

}  // namespace

bool IsKindCharacter(char character) {
  if (character <= ' ' || character > '~') return false;
  return kPrecedences[Kind{character}] != kNeverBracketed || Kind{character} == Kind::List ||
         kStatementKinds.find(character) != std::string_view::npos;
}

int KindOperandCount(Kind kind) {
  if (kind == Kind::IteratedProduct) return 4;
  switch (kKindClassTable[kind]) {
    case KindShape::Unary: return 1;
    case KindShape::Binary:
    case KindShape::Nary: return 2;
    case KindShape::ThreeOperand: return 3;
    default: return -1;
  }
}

int KindPrecedence(Kind kind) { return (gOldPrecedence ? kOldPrecedences : kPrecedences)[kind]; }

int KindNameId(Kind kind) {
  const std::size_t place = kNamedKinds.find(static_cast<char>(kind));
  return place == std::string_view::npos ? 0 : kFirstKindNameId + static_cast<int>(place);
}

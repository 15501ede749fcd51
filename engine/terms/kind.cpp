/*
 * Answers questions about a kind from tables built at compile time, with one place for each
 * printable character. A kind without an entry of its own gets a default that callers can tell
 * from a real answer: kNeverBracketed, 0 or -1. Only the precedence depends on state, the flag
 * gOldPrecedence, which selects between two tables.
 */
#include "engine/terms/kind.h"

namespace {

// A higher number binds more strongly, so a product (55) holds together inside a sum (50). List
// and the statements keep kNeverBracketed, which IsKindCharacter has to allow for.
constexpr auto kPrecedences =
    KindTable<int>(kNeverBracketed)
        .with(Kind::Parentheses, 10)
        .with(kRelationKinds, 30)
        .with({Kind::Range, Kind::Conditional, Kind::IteratedProduct, Kind::Integral, Kind::Limit,
               Kind::EvaluateAt},
              35)
        .with(Kind::Matrix, 40)
        .with(Kind::Sum, 50)
        .with(Kind::Negation, 52)
        .with({Kind::CrossProduct, Kind::DotProduct}, 54)
        .with(Kind::Product, 55)
        .with(Kind::Summation, 60)
        .with(Kind::Quotient, 65)
        .with(Kind::Application, 68)
        .with({Kind::Power, Kind::Factorial, Kind::Adjoint, Kind::Derivative}, 80)
        .with(Kind::Subscript, 90)
        .with({Kind::SquareRoot, Kind::Root, Kind::AbsoluteValue}, kLeafPrecedence)
        .with(kLeafKinds, kLeafPrecedence);

// Raises the two from 54, just below Product, to 72, above Quotient at 65 and Application at 68
// but still below Power at 80. All other entries stay the same.
constexpr auto kOldPrecedences = kPrecedences.with({Kind::CrossProduct, Kind::DotProduct}, 72);

// The string that names each kind to a person.
constexpr auto kKindNameIds = KindTable<int>(0)
                                  .with(Kind::Factorial, 302)
                                  .with(Kind::SquareRoot, 303)
                                  .with(Kind::Root, 304)
                                  .with(Kind::Name, 305)
                                  .with(Kind::EvaluateAt, 306)
                                  .with(Kind::Product, 307)
                                  .with(Kind::Sum, 308)
                                  .with(Kind::Negation, 309)
                                  .with(Kind::Quotient, 310)
                                  .with(Kind::Range, 311)
                                  .with(Kind::Application, 312)
                                  .with(Kind::Less, 313)
                                  .with(Kind::Equal, 314)
                                  .with(Kind::Greater, 315)
                                  .with(Kind::Placeholder, 316)
                                  .with(Kind::Assumption, 317)
                                  .with(Kind::Conclusion, 318)
                                  .with(Kind::SurfacePlot, 319)
                                  .with(Kind::Graph2D, 320)
                                  .with(Kind::Rule, 321)
                                  .with(Kind::Independence, 322)
                                  .with(Kind::CurvePlot, 323)
                                  .with(Kind::MainTheory, 324)
                                  .with(Kind::Table, 325)
                                  .with(Kind::ContourPlot, 326)
                                  .with(Kind::Comment, 327)
                                  .with(Kind::PageBreak, 328)
                                  .with(Kind::GridPlot, 329)
                                  .with(Kind::CaseTheory, 331)
                                  .with(Kind::Declaration, 332)
                                  .with(Kind::AxisPlot, 333)
                                  .with(Kind::Graph3D, 334)
                                  .with(Kind::LessOrEqual, 335)
                                  .with(Kind::NotEqual, 336)
                                  .with(Kind::GreaterOrEqual, 337)
                                  .with(Kind::Power, 338)
                                  .with(Kind::Subscript, 339)
                                  .with(Kind::Wildcard, 340)
                                  .with(Kind::Adjoint, 341)
                                  .with(Kind::CrossProduct, 342)
                                  .with(Kind::DotProduct, 343)
                                  .with(Kind::Limit, 344)
                                  .with(Kind::Integer, 345)
                                  .with(Kind::Integral, 346)
                                  .with(Kind::Matrix, 347)
                                  .with(Kind::Numeral, 348)
                                  .with(Kind::Derivative, 349)
                                  .with(Kind::Real, 350)
                                  .with(Kind::Summation, 351)
                                  .with(Kind::DeclaredName, 352)
                                  .with(Kind::IteratedProduct, 353)
                                  .with(Kind::Conditional, 354)
                                  .with(Kind::AbsoluteValue, 355);

}  // namespace

bool IsKindCharacter(char character) {
  // The range comes first, since the tables have no place for characters outside it and would be
  // read out of bounds. The space is refused although it has a place.
  if (character <= ' ' || character > '~') return false;
  // A precedence of its own proves a kind, as for '+'. List and the statements have none and are
  // tested separately; 'b' fails all three tests.
  return kPrecedences[Kind{character}] != kNeverBracketed || Kind{character} == Kind::List ||
         kStatementKinds.contains(Kind{character});
}

int KindOperandCount(Kind kind) {
  // Classed as ThreeOperand, but its body, variable and two limits make four.
  if (kind == Kind::IteratedProduct) return 4;
  switch (kKindClassTable[kind]) {
    case KindShape::Unary: return 1;
    case KindShape::Binary:
    // A sum or a product can hold more, but starts with two.
    case KindShape::Nary: return 2;
    case KindShape::ThreeOperand: return 3;
    // Leaves end here, and kinds without a shape, such as List and Matrix.
    default: return -1;
  }
}

// The answer changes with gOldPrecedence, so a result must not be kept across a change of the
// flag.
int KindPrecedence(Kind kind) { return (gOldPrecedence ? kOldPrecedences : kPrecedences)[kind]; }

// Parentheses and List, for example, have no string, so callers must expect 0.
int KindNameId(Kind kind) { return kKindNameIds[kind]; }

#include "engine/terms/memo.h"

#include <array>
#include <bit>

#include "engine/names/names.h"
#include "engine/terms/error_term.h"
#include "engine/terms/options.h"
#include "engine/terms/payload.h"

namespace {

using Hash = std::uint64_t;

constexpr Hash Mix(Hash seed, Hash value) {
  constexpr Hash kOddMultipliers[] = {0x9E3779B97F4A7C15, 0xD6E8FEB86659FD93};
  Hash mixed = (seed * kOddMultipliers[0]) ^ value;
  mixed = (mixed ^ (mixed >> 32)) * kOddMultipliers[1];
  return mixed ^ (mixed >> 29);
}

Hash PayloadHash(Term term) {
  switch (KindOf(term)) {
    case Kind::Integer: return IntegerValue(term);
    case Kind::Real: return std::bit_cast<Hash>(RealValue(term));
    case Kind::DeclaredName: return reinterpret_cast<Hash>(DeclarationOf(term));
    case Kind::Name:
    case Kind::Numeral:
    case Kind::Wildcard: return std::hash<std::string_view>{}(LeafText(term));
    case Kind::Matrix: return GetMatrixDims(term).columns;
    case Kind::Limit: return static_cast<Hash>(DirectionOfLimit(term));
    case Kind::Derivative: return static_cast<Hash>(StyleOfDerivative(term));
    default: return IsStatementTerm(term) ? reinterpret_cast<Hash>(term) : 0;
  }
}

Hash NodeHash(Term term) { return Mix(Mix(0, static_cast<Hash>(KindOf(term))), PayloadHash(term)); }

constexpr std::size_t kSettledSlots = 1 << 17;
std::array<Hash, kSettledSlots> gSettled;

// What a pass does to a term depends on Auto Simplify, which some steps switch on for a while.
Hash SettledKey(Hash fingerprint) {
  return Mix(fingerprint, Hash{gMemoSession} << 1 | gRepeatSimplify);
}

}  // namespace

std::uint64_t Fingerprint(Term term) {
  if (!term) return 0;
  if (HasMemo(term)) return Node(term).memo.fingerprint;
  if (HasTextPayload(term)) NormalizeNameOrNumeral(term);
  if (IsAtomTerm(term) || IsStatementTerm(term)) return NodeHash(term);

  if (oStackExhausted()) CheckRecursionDepth(term);
  Hash hash = NodeHash(term);
  for (int i = 0; i < ChildCount(term); ++i) hash = Mix(hash, Fingerprint(Child(term, i)));
  Node(term).memo = {.fingerprint = hash, .session = gMemoSession};
  return hash;
}

bool IsSettled(std::uint64_t fingerprint) {
  const Hash key = SettledKey(fingerprint);
  return gSettled[key % kSettledSlots] == key;
}

void NoteSettled(std::uint64_t fingerprint) {
  const Hash key = SettledKey(fingerprint);
  gSettled[key % kSettledSlots] = key;
}

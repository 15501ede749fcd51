#include "shell/testing/test_mode.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <string_view>

#include "commands/solving/apply_mode.h"
#include "commands/solving/drop_targets.h"
#include "engine/algebra/simplify.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "engine/terms/options.h"
#include "notebook/notebook_calls.h"
#include "platform/windows/keys.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "shell/testing/rerun.h"
#include "view/executor.h"
#include "view/refresh.h"
#include "view/typing/edit.h"

namespace {

constexpr std::string_view kCodeWord = QUORVANE_TEST_WORD;

struct TestMode {
  std::size_t lettersTyped = 0;
  bool armed = false;
  double seed = 0.234567374;
};
TestMode gTestMode;

// ---- Random terms

// From -32768 to 32767, the same in every run.
int NextTestRandom() {
  double& seed = gTestMode.seed;
  double whole = 0;
  seed = std::modf(seed * (seed * 987.6541 + 76.59876) + 3456.782145, &whole);
  return static_cast<int>(seed * 65535 - 32768);
}

int RandomBit() { return NextTestRandom() & 1; }
// True but for once in so many times, a power of two.
bool GoesOn(int times) { return NextTestRandom() & (times - 1); }

int RandomInteger() {
  constexpr int kRoomToDouble = 1 << 30;
  int n = RandomBit();
  while (GoesOn(4) && n < kRoomToDouble) n = 2 * n + RandomBit();
  return RandomBit() ? -n : n;
}

Term RandomIntegerTerm() { return NewIntegerTerm(RandomInteger()); }

Term RandomRealTerm() {
  const double first = NextTestRandom();
  double x = first / std::abs(NextTestRandom());
  while (GoesOn(8)) {
    const double numerator = NextTestRandom();
    x *= numerator / NextTestRandom();
  }
  return NewRealTerm(x);
}

Term RandomRationalTerm() {
  const int p = RandomInteger();
  if (!RandomBit()) return NewIntegerTerm(p);
  int q = RandomInteger();
  while (q == 0) q = RandomInteger();
  return SimplifyTermOnce(MakeQuotient(NewIntegerTerm(p), NewIntegerTerm(q)));
}

Term RandomPolynomialTerm() {
  OwnedTerm sum(RandomRationalTerm());
  for (int k = 1; GoesOn(4); ++k) {
    const Term coefficient = RandomRationalTerm();
    sum.reset(MakeSum(sum.release(),
                      MakeProduct(coefficient, MakePower(NewNameTerm("x"), NewIntegerTerm(k)))));
  }
  return SimplifyTermOnce(sum.release());
}

// A selected statement stands for its formula; one without a formula stays as it is.
template <Term (*generate)()>
void ReplaceSelectionByGenerated() {
  const ScopedSet context(gNameContextTheory, gCurrentNotebookRoot);
  Edit edit(false);
  const ScopeExit finish([&] { oCatchError([&] { edit.finish(); }); });
  for (const SelectionEntry& entry : CopySelectionList()) {
    Term term = IsAssumptionOrConclusion(entry.term) ? StatementBody(entry.term) : entry.term;
    if (IsAssumptionOrConclusion(EnclosingStatement(term))) term = edit.replace(term, generate());
    AddToSelection(term);
  }
}

// ---- The other actions

// Appending leaves a file that is there already as it is.
void CreateFileWithLongName() {
  std::ofstream("this file name is much longer than 32 chars", std::ios::app);
}

void ChooseFullPalette() {
  constexpr int kFullPalette = 1;
  gCurrentPrefs->paletteKind = kFullPalette;
  UpdateNotebookMenus();
  RelayoutNotebook(gCurrentNotebook);
  SetNotebookDirty();
}

// For trying out the tools that look for leaks.
void LoseMemory() {
  constexpr std::size_t kBytes = 100000;
  [[maybe_unused]] void* volatile lost = std::calloc(kBytes, 1);
}

struct TestAction {
  int number;
  void (*run)();
};

constexpr TestAction kTestActions[] = {
    {-5, CreateFileWithLongName},
    {-3, RunNotebookTest},
    {-1, ChooseFullPalette},
    {1, ReplaceSelectionByGenerated<RandomIntegerTerm>},
    {2, ReplaceSelectionByGenerated<RandomRealTerm>},
    {3, ReplaceSelectionByGenerated<RandomRationalTerm>},
    {4, ReplaceSelectionByGenerated<RandomPolynomialTerm>},
    {5, LoseMemory},
    {6, [] { gPlaceholderDropArmed = true; }},
    {7, RunNotebookTest},
    {12, RunNotebookTest},
};

// Two rows of keys count from a zero of their own: the second is that of the function keys. The
// first holds the keypad's digits and after them its operators, which arrive with other codes.
const TestAction* ActionOfKey(int keyCode) {
  using enum platform::Key;
  if (keyCode >= int(KeypadMultiply) && keyCode <= int(KeypadDivide))
    keyCode += int(Keypad9) + 1 - int(KeypadMultiply);
  constexpr int kFirstZero = 0x170;
  constexpr int kSecondZero = int(F1);
  const int number = keyCode - (keyCode < kSecondZero ? kFirstZero : kSecondZero);
  const TestAction* found = std::ranges::find(kTestActions, number, &TestAction::number);
  return found == std::end(kTestActions) ? nullptr : found;
}

void ListenForCodeWord(int keyCode) {
  if (kCodeWord.empty()) return;
  std::size_t& typed = gTestMode.lettersTyped;
  typed = keyCode == kCodeWord[typed] ? typed + 1 : 0;
  if (typed < kCodeWord.size()) return;
  typed = 0;
  gTestMode.armed = true;
  gNotebookCalls.beep();
  gNotebookCalls.beep();
}

}  // namespace

bool FeedTestModeKey(int keyCode) {
  const TestAction* action = gTestMode.armed && gCurrentNotebook ? ActionOfKey(keyCode) : nullptr;
  if (!action) {
    ListenForCodeWord(keyCode);
    return false;
  }
  const ScopedHiliteOff pause;
  EndApplyMode();
  EndTypingRun();
  action->run();
  return true;
}

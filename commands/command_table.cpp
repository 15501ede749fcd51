#include "commands/command_table.h"

#include <algorithm>

#include "commands/dialogs/choices.h"
#include "commands/dialogs/declare_name.h"
#include "commands/driver.h"
#include "engine/algebra/collect.h"
#include "engine/algebra/expand.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/matrix_ops.h"
#include "engine/algebra/simplify.h"
#include "engine/numeric/calculate.h"
#include "engine/steps/commute.h"
#include "engine/steps/macro_steps.h"
#include "engine/steps/taylor.h"
#include "engine/terms/options.h"
#include "notebook/notebook_calls.h"
#include "notebook/rules.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/message_box.h"
#include "view/executor.h"

namespace {

// What a derivation code stands for: the command that keys reach by it, if any, and the step that a
// recompute runs again. The notebook replays the rows without a step itself.
struct ComputeCommand {
  DerivationCode code;
  void (*run)();
  StepFunction step;
};

constexpr ComputeCommand kComputeCommands[] = {
    {DerivationCode::Calculate, DoCalculateCommand, CalculateStep},
    {DerivationCode::Simplify, DoSimplifyCommand, SimplifyForCommand},
    {DerivationCode::Expand, DoExpandCommand, ExpandTerm},
    {DerivationCode::MiniExpand, DoMiniExpandCommand, MiniExpandTerm},
    {DerivationCode::Collect, DoCollectCommand, CollectStep},
    {DerivationCode::UnCalculate, RunUnCalculateCommand, nullptr},
    {DerivationCode::Transform, RunTransformCommand, nullptr},
    {DerivationCode::Factor, DoFactorCommand, FactorTerm},
    {DerivationCode::FactorNice, DoFactorNiceCommand, FactorNiceTerm},
    {DerivationCode::FactorOverReals, DoFactorOverRealsCommand, FactorOverRealsTerm},
    {DerivationCode::MultiplyByOne, DoMultiplyByOneCommand, RationalizeDenominator},
    {DerivationCode::Commute, nullptr, CommuteStep},
    {DerivationCode::FactorRootBase, nullptr, FactorInsideRoots},
    {DerivationCode::RowEchelon, nullptr, RowReduceStep},
};

const ComputeCommand* FindCommand(DerivationCode code) {
  const ComputeCommand* found = std::ranges::find(kComputeCommands, code, &ComputeCommand::code);
  return found == std::end(kComputeCommands) ? nullptr : found;
}

void ApplyStepOf(DerivationCode code) { ApplyToSelection(FindCommand(code)->step, code); }

void RunComputeCommand(int code) {
  const ComputeCommand* command = FindCommand(static_cast<DerivationCode>(code));
  if (command && command->run) command->run();
}

Term RunStepOf(DerivationCode code, Term part, StepWords words, Term conclusion) {
  const ComputeCommand* command = FindCommand(code);
  if (command && command->step) return command->step(part);
  if (code == DerivationCode::TaylorSeries) return ReapplyTaylor(part, words, conclusion);
  return ReapplyMacroStep(code, part, words, nullptr);
}

}  // namespace

void DoCalculateCommand() { ApplyStepOf(DerivationCode::Calculate); }
void DoExpandCommand() { ApplyStepOf(DerivationCode::Expand); }
void DoMiniExpandCommand() { ApplyStepOf(DerivationCode::MiniExpand); }
void DoCollectCommand() { ApplyStepOf(DerivationCode::Collect); }
void DoFactorNiceCommand() { ApplyStepOf(DerivationCode::FactorNice); }
void DoFactorOverRealsCommand() { ApplyStepOf(DerivationCode::FactorOverReals); }

void DoSimplifyCommand() {
  const bool wasIntegral = Is(FirstSelectedTerm(), Kind::Integral);
  ApplyStepOf(DerivationCode::Simplify);
  if (wasIntegral && Is(FirstSelectedTerm(), Kind::Integral))
    oShowInfoMessage(Message::CannotIntegrate);
}

void DoFactorCommand() {
  // Simplify would multiply the factors of a number out again.
  const ScopedSet once(gRepeatSimplify, false);
  ApplyStepOf(DerivationCode::Factor);
}

void DoMultiplyByOneCommand() {
  ApplyStepOf(DerivationCode::MultiplyByOne);
  for (const int move :
       {Command::SelectExpression, Command::SelectFirst, Command::SelectNext, Command::SelectIn})
    ExecuteCommand(move);
  ApplyStepOf(DerivationCode::Expand);
  ApplyToSelection(SimplifyTermOnce, DerivationCode::Simplify);
}

void InstallCommands() {
  gViewCalls.runComputeCommand = RunComputeCommand;
  gNotebookCalls.applyToSelection = ApplyToSelection;
  gNotebookCalls.runStep = RunStepOf;
  InstallNameDialogs();
  InstallChoiceDialogs();
}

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
#include "engine/numeric/recognize.h"
#include "engine/steps/commute.h"
#include "engine/steps/macro_steps.h"
#include "engine/steps/taylor.h"
#include "engine/terms/options.h"
#include "notebook/declaring.h"
#include "notebook/notebook_calls.h"
#include "notebook/rules.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/message_box.h"
#include "view/executor.h"
#include "view/outline.h"

namespace {

void DoSimplifyCommand() {
  const bool wasIntegral = Is(FirstSelectedTerm(), Kind::Integral);
  ApplyToSelection(SimplifyForCommand, DerivationCode::Simplify);
  if (wasIntegral && Is(FirstSelectedTerm(), Kind::Integral))
    oShowInfoMessage(Message::CannotIntegrate);
}

void DoFactorCommand() {
  // Simplify would multiply the factors of a number out again.
  const ScopedSet once(gRepeatSimplify, false);
  ApplyToSelection(FactorTerm, DerivationCode::Factor);
}

void DoMultiplyByOneCommand() {
  ApplyToSelection(RationalizeDenominator, DerivationCode::MultiplyByOne);
  for (const int move :
       {Command::SelectExpression, Command::SelectFirst, Command::SelectNext, Command::SelectIn})
    ExecuteCommand(move);
  ApplyToSelection(ExpandTerm, DerivationCode::Expand);
  ApplyToSelection(SimplifyTermOnce, DerivationCode::Simplify);
}

struct ComputeCommand {
  int menuId;
  DerivationCode code;
  StepFunction step;
  void (*run)() = nullptr;  // for a command that does more than apply its step to the selection
};

constexpr int kNoMenuItem = 0;

constexpr ComputeCommand kComputeCommands[] = {
    {4097, DerivationCode::Calculate, CalculateStep},
    {4098, DerivationCode::Simplify, SimplifyForCommand, DoSimplifyCommand},
    {4099, DerivationCode::Expand, ExpandTerm},
    {4100, DerivationCode::Collect, CollectStep},
    {4101, DerivationCode::UnCalculate, UnCalculateTerm},
    {4355, DerivationCode::Transform, TransformStep},
    {4356, DerivationCode::MiniExpand, MiniExpandTerm},
    {4609, DerivationCode::Factor, FactorTerm, DoFactorCommand},
    {4610, DerivationCode::FactorNice, FactorNiceTerm},
    {4611, DerivationCode::FactorOverReals, FactorOverRealsTerm},
    {4872, DerivationCode::MultiplyByOne, RationalizeDenominator, DoMultiplyByOneCommand},
    {kNoMenuItem, DerivationCode::Commute, CommuteStep},
    {kNoMenuItem, DerivationCode::FactorRootBase, FactorInsideRoots},
    {kNoMenuItem, DerivationCode::RowEchelon, RowReduceStep},
};

MenuAction AlwaysRecomputeAction(int id) {
  MenuAction action = ToggleAction(id, &NotebookPrefs::alwaysRecompute);
  action.run = [toggle = action.run] {
    toggle();
    if (gCurrentPrefs->alwaysRecompute) QueueStaleConclusionsNow();
  };
  return action;
}

// The items that record no step of their own.
MenuActions OtherActions() {
  return {
      CodeAction(4865, Command::Round),
      CodeAction(4866, Command::RoundDown),
      CodeAction(4867, Command::RoundUp),
      CodeAction(4874, Command::RealPart),
      CodeAction(4875, Command::ImaginaryPart),
      CodeAction(4876, Command::Conjugate),
      CodeAction(6401, Command::RecomputeNow),
      AlwaysRecomputeAction(6402),
      {6403, BreakCascadeAbove},
      {6404, BreakCascadeBelow},
      {6405, DivertCascade},
      CodeAction(6657, Command::MakeWorking),
      {6658, [] { SetSelectionWorking(false); }},
      ToggleAction(6659, &NotebookPrefs::guessWorkingStatements),
      ToggleAction(6913, &NotebookPrefs::autoSimplify),
      ToggleAction(6914, &NotebookPrefs::autoCasing),
      ToggleAction(6915, &NotebookPrefs::autoCollapsar),
      PreferenceDialogAction(6917, PrefGroup::ArbitraryNames),
      PreferenceDialogAction(6918, PrefGroup::NumericIntegration),
  };
}

const ComputeCommand* FindCommand(DerivationCode code) {
  const ComputeCommand* found = std::ranges::find(kComputeCommands, code, &ComputeCommand::code);
  return found == std::end(kComputeCommands) ? nullptr : found;
}

void RunComputeCommand(int code) {
  const ComputeCommand* command = FindCommand(static_cast<DerivationCode>(code));
  if (!command || command->menuId == kNoMenuItem) return;
  if (command->run)
    command->run();
  else
    ApplyToSelection(command->step, command->code);
}

Term RunStepOf(DerivationCode code, Term part, StepWords words, Term conclusion) {
  const ComputeCommand* command = FindCommand(code);
  if (command && command->step) return command->step(part);
  if (code == DerivationCode::TaylorSeries) return ReapplyTaylor(part, words, conclusion);
  return ReapplyMacroStep(code, part, words, nullptr);
}

}  // namespace

MenuActions ComputeMenuActions() {
  MenuActions actions = OtherActions();
  for (const ComputeCommand& command : kComputeCommands)
    if (command.menuId != kNoMenuItem)
      actions.push_back(CodeAction(command.menuId, Command::Compute + int(command.code)));
  return actions;
}

void InstallCommands() {
  gViewCalls.runComputeCommand = RunComputeCommand;
  gNotebookCalls.runStep = RunStepOf;
  InstallNameDialogs();
  InstallChoiceDialogs();
}

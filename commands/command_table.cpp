#include "commands/command_table.h"

#include <algorithm>

#include "commands/dialogs/choices.h"
#include "commands/dialogs/declare_name.h"
#include "commands/dialogs/get_info.h"
#include "commands/dialogs/insert_index.h"
#include "commands/dialogs/taylor.h"
#include "commands/driver.h"
#include "commands/solving/apply_mode.h"
#include "commands/solving/drop_targets.h"
#include "commands/solving/integration.h"
#include "commands/solving/isolate.h"
#include "commands/solving/macros.h"
#include "commands/solving/substitute.h"
#include "commands/solving/term_drag.h"
#include "commands/tables/fourier_commands.h"
#include "commands/testing/test_mode.h"
#include "engine/algebra/collect.h"
#include "engine/algebra/expand.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/matrix_ops.h"
#include "engine/algebra/simplify.h"
#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/calculate.h"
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

struct ComputeCommand {
  int menuId;
  DerivationCode code;
  StepFunction step;
  void (*run)() = nullptr;  // for a command that does more than apply its step to the selection
  // For a step that is more than a function of one selected part.
  void (*reapply)(Term conclusion, StepWords words) = nullptr;
};

constexpr int kNoMenuItem = 0;
using Code = DerivationCode;

constexpr ComputeCommand kComputeCommands[] = {
    {4097, Code::Calculate, CalculateStep},
    {4098, Code::Simplify, SimplifyForCommand, DoSimplifyCommand},
    {4099, Code::Expand, ExpandTerm},
    {4100, Code::Collect, CollectStep},
    {4101, Code::UnCalculate, UnCalculateTerm},
    {4353, Code::Isolate, nullptr, DoIsolateCommand, ReapplyIsolate},
    {4354, Code::Apply, nullptr, DoApplyCommand, ReapplyApply},
    {4355, Code::Transform, TransformStep},
    {4356, Code::MiniExpand, MiniExpandTerm},
    {4358, Code::Substitute, nullptr, DoSubstituteCommand, ReapplySubstitute},
    {4359, Code::Commute, CommuteStep},
    {4360, Code::MoveOver, nullptr, DoMoveOverCommand, ReapplyMoveOver},
    {4362, Code::LimitViaSubstitution, LimitSubstituteStep},
    {4609, Code::Factor, FactorTerm, DoFactorCommand},
    {4610, Code::FactorNice, FactorNiceTerm},
    {4611, Code::FactorOverReals, FactorOverRealsTerm},
    {4869, Code::FactorPair, FactorPairStep, DoFactorPairsCommand},
    {4871, Code::FactorRootBase, FactorInsideRoots, DoReduceRootCommand},
    {4872, Code::MultiplyByOne, RationalizeDenominator, DoMultiplyByOneCommand},
    {4878, Code::UnionList, UnionListStep},
    {4879, Code::SortList, SortListStep},
    {4880, Code::TableToList, nullptr, DoConvertTableListCommand},
    {5121, Code::CompleteSquare, CompleteSquareStep, DoCompleteTheSquareCommand},
    {5377, Code::IsolateEachFactor, nullptr, DoSolveByFactoringCommand},
    {5378, Code::SolveByNewton, NewtonSolveStep, DoSolveByNewtonCommand},
    {5633, Code::TaylorSeries, nullptr, DoTaylorCommand},
    {5634, Code::IntegrateByParts, nullptr, DoIntegrateByPartsCommand, ReapplyIntegrateByParts},
    {5635, Code::IntegrateBySubstitution, nullptr, DoIntegrateByUSubCommand,
     ReapplyIntegrateByUSub},
    {5638, Code::LimitViaLHopital, LHopitalStep, DoLimitsViaLHopitalCommand},
    {kNoMenuItem, Code::Take, nullptr, nullptr, ReapplyDropDerivation},
    {kNoMenuItem, Dragged(Code::Commute), nullptr, nullptr, ReapplyDraggedCommute},
    {kNoMenuItem, Code::RowEchelon, RowReduceStep},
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
      {5637, DoLimitsViaFactoringCommand},
      {6148, DoFourierTransformCommand},
      {6149, DoInverseFourierTransformCommand},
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
  // Later steps were recorded on the series as the command left it.
  if (code == DerivationCode::TaylorSeries)
    return SimplifyUntilStable(ReapplyTaylor(part, words, conclusion));
  if (command && command->step) return command->step(part);
  return ReapplyMacroStep(code, part, words, nullptr);
}

bool ReapplySpecialStep(DerivationCode code, StepWords words, Term conclusion) {
  const ComputeCommand* command = FindCommand(code);
  if (!command) command = FindCommand(Undragged(code));
  if (!command || !command->reapply) return false;
  command->reapply(conclusion, words);
  return true;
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
  gNotebookCalls.reapplySpecialStep = ReapplySpecialStep;
  gNotebookCalls.endApplyMode = EndApplyMode;
  gNotebookCalls.isApplyModeArmed = IsApplyModeArmed;
  gViewCalls.applyModeKeyHook = ApplyModeKeyHook;
  gViewCalls.beginTermDrag = BeginTermDrag;
  gViewCalls.runInsertIndexDialog = RunInsertIndexDialog;
  gViewCalls.getInfo = DoGetInfoCommand;
  gViewCalls.feedTestModeKey = FeedTestModeKey;
  InstallNameDialogs();
  InstallChoiceDialogs();
}

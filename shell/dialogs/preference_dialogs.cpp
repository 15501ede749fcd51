/*
 * Runs the dialogs for a notebook's preferences and for its keystrokes. RunPreferenceDialog picks
 * one by group; the plain groups are a single Form tying controls to fields of the preferences.
 * Comments, names and graph creation have functions of their own, because their controls need a
 * working value or a list built beforehand. Those values are locals or objects that the form's
 * lambdas refer to, so they must live until the form has run. Steps added with `require` answer
 * with a message when a typed value is not acceptable.
 */
#include <algorithm>
#include <cmath>

#include "engine/terms/build.h"
#include "engine/terms/owned.h"
#include "notebook/declaring.h"
#include "notebook/plot_settings.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/dialogs/form.h"
#include "portable/ui/menus.h"
#include "shell/dialogs/dialogs.h"
#include "view/layout/notation.h"

namespace {

enum Control {
  AxisColour = 7529,
  CentreAxes = 7530,
  GraphSaving = 7788,
  AnimationBorder = 8040,
  AnimationFrameNumber = 8041,
  AnimationParameter = 8042,
  PicturesAsBitmaps = 8044,

  ShowRulers = 8293,
  CommentWidth = 8295,
  FirstUnit = 8297,
  LastUnit = 8300,
  BlackAndWhiteImage = 8302,
  WebImage = 8303,
  MetafileImage = 8304,

  RealNames = 8551,
  IntegerNames = 8552,
  VariableNames = 8553,
  SerialNumber = 8554,
  PageHeader = 8807,

  SingleTolerance = 9322,
  DoubleTolerance = 9324,
  TripleTolerance = 9326,
  Coarsest = 9328,
  Finest = 9330,

  ReturnKey = 9578,
  EnterKey = 9580,
  ShiftReturnKey = 9582,
  ShiftEnterKey = 9584,
  HyphenSubtracts = 9585,
};

// Inches, centimetres, points, picas.
constexpr double kPointsInUnit[] = {72, 72 / 2.54, 1, 12};

// Each box owns one bit, so several can share a field: with bits 5, clearing the box for bit 4
// leaves 1.
void AddBit(Form& form, int id, int& bits, int bit) {
  form.field([id, bit, &bits] { oSetDlgCheck(id, bits & bit); },
             [id, bit, &bits] { bits = oGetDlgCheck(id) ? bits | bit : bits & ~bit; });
}

bool RunCommentsDialog(NotebookPrefs& prefs) {
  // The unit in which the width is now displayed. It is kept apart from prefs.commentUnit, which
  // still has the old choice while the dialog is open.
  int unit = prefs.commentUnit;
  const auto showWidth = [&](double points) {
    // A width of 144 points shows as 2 in inches and as 12 in picas.
    oSetDlgReal(CommentWidth, points / kPointsInUnit[unit]);
  };
  const auto typedPoints = [&] {
    const double points = oGetDlgReal(CommentWidth) * kPointsInUnit[unit];
    // A width of zero or less falls back to the stored one, which matters when a unit is clicked
    // while the field is unfinished. Too great a width is cut to the limit.
    return points > 0 ? std::min<double>(points, kGreatestCommentWidth) : prefs.commentWidth;
  };
  const auto command = [&](int id, Notify) {
    if (id < FirstUnit || id > LastUnit) return;
    // Read before `unit` changes, since the typed number is still in the old unit. Going from
    // inches to picas, 2 is read as 144 points and shown as 12; read afterwards, it would count as
    // 24 points.
    const double points = typedPoints();
    // The buttons 8297 to 8300 stand in the order of kPointsInUnit, so 8299 gives 2, which is
    // points.
    unit = id - FirstUnit;
    showWidth(points);
  };
  Form form;
  AddBit(form, WebImage, prefs.commentImages, kCommentImageWeb);
  AddBit(form, MetafileImage, prefs.commentImages, kCommentImageMetafile);
  return form.check(ShowRulers, prefs.showRulers)
      .radio(FirstUnit, LastUnit, prefs.commentUnit)
      .require(CommentWidth, [] { return ObjectionToReal(CommentWidth); })
      .require(
          CommentWidth,
          [] { return oGetDlgReal(CommentWidth) > 0 ? Message::None : Message::NumberOutOfRange; })
      .field([&] { showWidth(prefs.commentWidth); },
             [&] { prefs.commentWidth = static_cast<int>(std::lround(typedPoints())); })
      .field([] {
        // This box is always ticked and greyed, and no preference is tied to it.
        oSetDlgCheck(BlackAndWhiteImage, true);
        oEnableDlgItem(BlackAndWhiteImage, false);
        oEnableDlgItem(MetafileImage, false);  // kept in the file, but no image is made for it
      })
      .onCommand(command)
      .run(DialogId::CommentPrefs);
}

// The base in use, which need not be declared, and then the notebook's own names.
class BaseNameList {
 public:
  // The lambdas hold `this` and `base`, so the object must stay where it is until the form has
  // run. That is why the caller keeps each list in a named local.
  BaseNameList(Form& form, int id, std::string& base) : inUse_(NewNameTerm(base)) {
    form.field([this, id] { list_ = ShowUserNameList(id, nullptr, inUse_); },
               [this, &base] {
                 // With no term for the selected row, the base stays as it was.
                 const OwnedTerm chosen(UserNameAt(list_->selectedItem()));
                 if (chosen) base = ShownText(chosen);
               });
  }

 private:
  OwnedTerm inUse_;
  oListBox* list_ = nullptr;
};

bool RunArbitraryNamesDialog(NotebookPrefs& prefs) {
  // The names are gathered once, before the dialog opens and its three lists are filled.
  CollectUserDefinedNames({.constants = true, .leadingEntry = true});
  Form form;
  const BaseNameList reals(form, RealNames, prefs.realName);
  const BaseNameList integers(form, IntegerNames, prefs.integerName);
  const BaseNameList variables(form, VariableNames, prefs.variableName);
  return form.integer(SerialNumber, prefs.subscriptCounter).run(DialogId::ArbitraryNames);
}

bool RunGraphCreationDialog(NotebookPrefs& prefs) {
  // A working copy, so that trying out colours leaves the preference alone until OK.
  int colour = prefs.axisColour;
  const auto show = [&] {
    // A negative result means that the menu has no entry for this colour, so the entry for other
    // colours is shown as chosen.
    if (oFillComboFromMenu(AxisColour, PopupMenu::Color, colour) < 0)
      oFillComboFromMenu(AxisColour, PopupMenu::Color, kMenuOtherValue);
  };
  const auto command = [&](int id, Notify) {
    if (id != AxisColour) return;
    const int chosen = oGetComboValue(AxisColour, PopupMenu::Color, colour);
    // Choosing the entry for other colours opens the mixer; if that gives no colour, the present
    // one stays. Showing the list again then selects the entry that fits the outcome.
    colour = chosen != kMenuOtherValue ? chosen : MixColour(colour).value_or(colour);
    show();
  };
  return Form()
      .field(show, [&] { prefs.axisColour = colour; })
      .check(CentreAxes, prefs.centreAxes)
      .onCommand(command)
      .run(DialogId::GraphCreationPrefs);
}

Message ObjectionToTolerance(int id) {
  const double tolerance = oGetDlgReal(id);
  // Both comparisons are false for a NaN, so that is refused along with zero, negatives and values
  // above 1.
  return tolerance > 0 && tolerance <= 1 ? Message::None : Message::NumberOutOfRange;
}

// Each further integral gets half the digits of the one before.
void LinkTolerances(int changed, Notify) {
  // Typing 1e-8 for the single integral puts 1e-4 in the double field and then 1e-2 in the triple
  // one. The absolute value keeps the root defined when a negative number is typed.
  if (changed == SingleTolerance)
    oSetDlgReal(DoubleTolerance, std::sqrt(std::abs(oGetDlgReal(SingleTolerance))));
  // Must follow the step above, because it reads the double field that step may just have set.
  if (changed == SingleTolerance || changed == DoubleTolerance)
    oSetDlgReal(TripleTolerance, std::sqrt(std::abs(oGetDlgReal(DoubleTolerance))));
}

}  // namespace

bool RunKeystrokePrefsDialog(KeystrokePrefsRecord& record) {
  return Form()
      .combo(ReturnKey, PopupMenu::Enter, record.returnCommand)
      .combo(EnterKey, PopupMenu::Enter, record.enterCommand)
      .combo(ShiftReturnKey, PopupMenu::Enter, record.shiftReturnCommand)
      .combo(ShiftEnterKey, PopupMenu::Enter, record.shiftEnterCommand)
      .check(HyphenSubtracts, record.hyphenSubtracts)
      .run(DialogId::KeystrokePrefs);
}

bool RunPreferenceDialog(PrefGroup group, NotebookPrefs& prefs) {
  switch (group) {
    case PrefGroup::Comments: return RunCommentsDialog(prefs);
    case PrefGroup::ArbitraryNames: return RunArbitraryNamesDialog(prefs);
    case PrefGroup::Printing:
      return Form().text(PageHeader, prefs.pageHeader).run(DialogId::PrintingPrefs);
    case PrefGroup::NumericIntegration:
      // A linked tolerance can still be typed over, so each of the three has its own check.
      return Form()
          .real(SingleTolerance, prefs.tolerance1)
          .require(SingleTolerance, [] { return ObjectionToTolerance(SingleTolerance); })
          .real(DoubleTolerance, prefs.tolerance2)
          .require(DoubleTolerance, [] { return ObjectionToTolerance(DoubleTolerance); })
          .real(TripleTolerance, prefs.tolerance3)
          .require(TripleTolerance, [] { return ObjectionToTolerance(TripleTolerance); })
          .combo(Coarsest, PopupMenu::Coarsest, prefs.minDepth)
          .combo(Finest, PopupMenu::Finest, prefs.maxDepth)
          .onCommand(LinkTolerances)
          .run(DialogId::NumericIntegration);
    case PrefGroup::GraphCreation: return RunGraphCreationDialog(prefs);
    case PrefGroup::GraphSaving:
      return Form()
          .combo(GraphSaving, PopupMenu::GraphSaving, prefs.graphSaving)
          .run(DialogId::GraphSavingPrefs);
    case PrefGroup::GraphDrawing:
      return Form()
          .check(AnimationBorder, prefs.animationBorder)
          .check(AnimationFrameNumber, prefs.animationFrameNumber)
          .check(AnimationParameter, prefs.animationParameter)
          .check(PicturesAsBitmaps, prefs.graphPicturesAsBitmaps)
          .run(DialogId::GraphDrawingPrefs);
  }
  // Reached only for a value that no case names; the caller sees it as a dialog that was not
  // accepted.
  return false;
}

/*
 * Keeps the preferences of the current notebook within their ranges and carries out the commands
 * that change them. One table describes each field by key, member and range, and both the check
 * and the group dialogs work through it. The commands pass a change to ChangePreferences, which
 * writes it and then calls ApplyNotebookPreferences to check the values, rebuild the styles, lay
 * out again and mark the notebook as changed. Dialogs edit a separate record or copy, so Cancel
 * leaves the preferences alone. Commands may therefore store raw input, as long as they go this
 * way.
 */
#include "notebook/prefs.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

#include "engine/terms/numbers.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"

namespace {

using P = NotebookPrefs;

// The value 1 is in none of these modes, so a notebook that has it gets the default, kIconsAlways.
constexpr int kIconModes[] = {kIconsNever, kIconsUnlessPrinting, kIconsAlways, kIconsInGraphsOnly};
constexpr int kKeyCommands[] = {Command::NewAssumption, Command::NewComment, Command::NewMatrixRow};
// Caches in copies are allowed only together with caches in files: 0, 1 and 3 pass, while 2 alone
// becomes the default 0.
constexpr int kGraphSavings[] = {0, kGraphCachesInFiles,
                                 kGraphCachesInFiles | kGraphCachesInCopies};
// The bits add up to 7, so the range from 0 to 7 admits each combination of them.
constexpr int kAllImages = kCommentImageBlackAndWhite | kCommentImageWeb | kCommentImageMetafile;
constexpr int kWhiteValue = 0xFFFFFF;
// The least positive normal number. As the lower bound of a tolerance it turns away zero and
// negative values.
constexpr double kTiniest = std::numeric_limits<double>::min();
constexpr std::string_view kUnknownFace = "???";

// The numbers after a member are its least and greatest value, or lengths for a text. Rows with
// `choices` are checked against that list and ignore the bounds. A flag needs neither, and a row
// without a greatest value would be limited to 1.
constexpr PrefField kFields[] = {
    {"face", &P::face, 1, 32},
    {"mainSize", &P::mainSize, kLeastFontSize, kGreatestFontSize},
    {"smallerSize", &P::smallerSize, kLeastFontSize, kGreatestFontSize},
    {"smallestSize", &P::smallestSize, kLeastFontSize, kGreatestFontSize},
    {"italics", &P::italics},
    {"useGlyfonFont", &P::useGlyfonFont},
    {"paletteKind", &P::paletteKind, 0, 2},
    {"displayDigits", &P::displayDigits, 1, gMaxPrecision},
    {.key = "showIcons", .member = &P::showIcons, .choices = kIconModes},
    {.key = "returnCommand", .member = &P::returnCommand, .choices = kKeyCommands},
    {.key = "enterCommand", .member = &P::enterCommand, .choices = kKeyCommands},
    {.key = "shiftReturnCommand", .member = &P::shiftReturnCommand, .choices = kKeyCommands},
    {.key = "shiftEnterCommand", .member = &P::shiftEnterCommand, .choices = kKeyCommands},
    {"hyphenSubtracts", &P::hyphenSubtracts},
    {"fortranish", &P::fortranish},
    {"rippleChangesImmediately", &P::rippleChangesImmediately},
    {"alwaysRecompute", &P::alwaysRecompute},
    {"guessWorkingStatements", &P::guessWorkingStatements},
    {"alwaysRedraw", &P::alwaysRedraw},
    {"autoSimplify", &P::autoSimplify},
    {"autoCasing", &P::autoCasing},
    {"autoCollapsar", &P::autoCollapsar},
    {"copyNumbersRounded", &P::copyNumbersRounded},
    {"blankSlots", &P::blankSlots},
    {.key = "axisColour", .member = &P::axisColour, .greatest = kWhiteValue, .isColour = true},
    {.key = "plotColour", .member = &P::plotColour, .greatest = kWhiteValue, .isColour = true},
    {"centreAxes", &P::centreAxes},
    {"graphPicturesAsBitmaps", &P::graphPicturesAsBitmaps},
    {"looseSpacing", &P::looseSpacing},
    {"animationBorder", &P::animationBorder},
    {"animationFrameNumber", &P::animationFrameNumber},
    {"animationParameter", &P::animationParameter},
    {.key = "graphSaving", .member = &P::graphSaving, .choices = kGraphSavings},
    {"maxDepth", &P::maxDepth, 10, 43},
    {"minDepth", &P::minDepth, 0, 16},
    {"tolerance1", &P::tolerance1, kTiniest, 1},
    {"tolerance2", &P::tolerance2, kTiniest, 1},
    {"tolerance3", &P::tolerance3, kTiniest, 1},
    {"realName", &P::realName, 1, kMaxLeafText},
    {"integerName", &P::integerName, 1, kMaxLeafText},
    {"variableName", &P::variableName, 1, kMaxLeafText},
    {"subscriptCounter", &P::subscriptCounter, 0, kGreatestSubscriptCounter},
    {"showRulers", &P::showRulers},
    {"commentWidth", &P::commentWidth, kLeastCommentWidth, kGreatestCommentWidth},
    {"commentUnit", &P::commentUnit, 0, 3},
    {"commentImages", &P::commentImages, 0, kAllImages},
    {"pageHeader", &P::pageHeader, 0, 239},
    {"autoSave", &P::autoSave},
};

struct GroupRow {
  PrefGroup group;
  std::array<std::string_view, 5> keys;
};

// Each key must be spelled as in kFields: EditPreferenceGroup finds fields by it, and a key
// without a match would drop the user's change silently. Unused places in the array are empty and
// match no field.
constexpr GroupRow kGroups[] = {
    {PrefGroup::Printing, {"pageHeader"}},
    {PrefGroup::Comments, {"showRulers", "commentWidth", "commentUnit", "commentImages"}},
    {PrefGroup::ArbitraryNames, {"realName", "integerName", "variableName", "subscriptCounter"}},
    {PrefGroup::NumericIntegration,
     {"tolerance1", "tolerance2", "tolerance3", "minDepth", "maxDepth"}},
    {PrefGroup::GraphCreation, {"axisColour", "centreAxes"}},
    {PrefGroup::GraphSaving, {"graphSaving"}},
    {PrefGroup::GraphDrawing,
     {"animationBorder", "animationFrameNumber", "animationParameter", "graphPicturesAsBitmaps"}},
};

bool InRange(const PrefField&, bool value, bool) { return value; }

// Without choices a number moves to the nearer bound, so a main size of 200 becomes 127. With
// choices there is no nearest one, and the default replaces it.
int InRange(const PrefField& field, int value, int standard) {
  if (field.choices.empty()) return std::clamp(value, int(field.least), int(field.greatest));
  return std::ranges::count(field.choices, value) ? value : standard;
}

// Too large a value is cut to the greatest, but one that is too small becomes the default: for a
// tolerance 5 gives 1, and 0 gives the default. NaN fails the comparison and ends as the default,
// too.
double InRange(const PrefField& field, double value, double standard) {
  return value >= field.least ? std::min(value, field.greatest) : standard;
}

// The text ends at its first NUL or at the greatest length, whichever comes first. Only then is
// its length tested, so a text that begins with NUL counts as empty and gives way to the default
// where one character is required.
std::string InRange(const PrefField& field, const std::string& value, const std::string& standard) {
  const std::string text = value.substr(0, std::min(value.find('\0'), std::size_t(field.greatest)));
  return text.size() < field.least ? standard : text;
}

// The way in for the commands. Without current preferences `change` is not called at all;
// otherwise it may write values out of range, since applying them brings the check.
template <class Change>
void ChangePreferences(Change change) {
  if (!gCurrentPrefs) return;
  change(*gCurrentPrefs);
  ApplyNotebookPreferences();
}

// from_chars does not skip blanks, hence the trimming, and leaves `old` alone when it finds no
// number or one that overflows. " 14 pt" gives 14, "abc" and an empty text give the old size.
int SizeFromText(std::string_view text, int old) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  std::from_chars(text.data(), text.data() + text.size(), old);
  return old;
}

}  // namespace

const std::span<const PrefField> kPrefFields = kFields;

void CheckNotebookPrefs(NotebookPrefs& prefs) {
  const NotebookPrefs standard;
  for (const PrefField& field : kFields) {
    // The type of the member selects the InRange overload, so a field of a new type needs an
    // overload as well as a place in the variant.
    std::visit(
        [&](auto member) { prefs.*member = InRange(field, prefs.*member, standard.*member); },
        field.member);
  }
  // The sizes must not grow from main to smallest. The middle one is limited first because it then
  // limits the last: 10, 14, 12 become 10, 10, 10.
  prefs.smallerSize = std::min(prefs.smallerSize, prefs.mainSize);
  prefs.smallestSize = std::min(prefs.smallestSize, prefs.smallerSize);
}

void ApplyNotebookPreferences() {
  if (!gCurrentNotebook) return;
  Notebook& notebook = *gCurrentNotebook;
  {
    const ScopedHiliteOff hiliteOff;
    // The check comes before the styles are built and the working preferences loaded, so that both
    // start from corrected values.
    CheckNotebookPrefs(notebook.prefs);
    notebook.styles = BuildNotebookStyles(notebook.prefs);
    LoadWorkingPreferences();
    gNotebookCalls.releaseGraphCaches(notebook.root);
    gNotebookCalls.relayoutNotebook(notebook);
  }
  gNotebookCalls.redrawPalettes();
  ShowSelection();
  // This happens on each call, even when the new values equal the old ones.
  SetNotebookDirty();
  UpdateNotebookMenus();
}

void UpdateNotebookMenus() { gNotebookCalls.updateMenus(); }

void TogglePreference(bool NotebookPrefs::*option) {
  ChangePreferences([&](NotebookPrefs& prefs) { prefs.*option = !(prefs.*option); });
}

void ToggleShowRulers() { TogglePreference(&NotebookPrefs::showRulers); }

void SetDisplayDigits(int digits) {
  ChangePreferences([&](NotebookPrefs& prefs) { prefs.displayDigits = digits; });
}

void SetShowIconsMode(int mode) {
  ChangePreferences([&](NotebookPrefs& prefs) { prefs.showIcons = mode; });
}

void EditMathsFont() {
  if (!gCurrentPrefs) return;
  const ScopedHiliteOff hiliteOff;
  const NotebookPrefs& old = *gCurrentPrefs;
  // The record holds copies, with the sizes as text because the user may leave a field empty or
  // half typed.
  NotebookFontDialogRecord record{old.face, std::to_string(old.mainSize),
                                  std::to_string(old.smallerSize), std::to_string(old.smallestSize),
                                  old.italics};
  if (!gNotebookCalls.runNotebookFontDialog(record)) return;
  ChangePreferences([&](NotebookPrefs& prefs) {
    // An empty name or the placeholder means that no single family was chosen, and the notebook
    // keeps its face.
    if (!record.face.empty() && record.face != kUnknownFace) prefs.face = record.face;
    prefs.mainSize = SizeFromText(record.mainSize, prefs.mainSize);
    prefs.smallerSize = SizeFromText(record.smallerSize, prefs.smallerSize);
    prefs.smallestSize = SizeFromText(record.smallestSize, prefs.smallestSize);
    prefs.italics = record.italics;
  });
}

void EditKeystrokePrefs() {
  if (!gCurrentPrefs) return;
  const NotebookPrefs& old = *gCurrentPrefs;
  KeystrokePrefsRecord record{old.returnCommand, old.enterCommand, old.shiftReturnCommand,
                              old.shiftEnterCommand, old.hyphenSubtracts};
  if (!gNotebookCalls.runKeystrokePrefsDialog(record)) return;
  ChangePreferences([&](NotebookPrefs& prefs) {
    prefs.returnCommand = record.returnCommand;
    prefs.enterCommand = record.enterCommand;
    prefs.shiftReturnCommand = record.shiftReturnCommand;
    prefs.shiftEnterCommand = record.shiftEnterCommand;
    prefs.hyphenSubtracts = record.hyphenSubtracts;
  });
}

// A group without a row in kGroups does nothing, just as when there is no current notebook.
void EditPreferenceGroup(PrefGroup group) {
  const GroupRow* row = std::ranges::find(kGroups, group, &GroupRow::group);
  if (!gCurrentPrefs || row == std::end(kGroups)) return;
  NotebookPrefs edited = *gCurrentPrefs;
  if (!gNotebookCalls.runPreferenceDialog(group, edited)) return;
  ChangePreferences([&](NotebookPrefs& prefs) {
    // Only the fields of this group are copied back, so whatever the dialog did to others in
    // `edited` is lost. The values are checked when they are applied.
    for (const PrefField& field : kFields) {
      if (std::ranges::count(row->keys, field.key))
        std::visit([&](auto member) { prefs.*member = edited.*member; }, field.member);
    }
  });
}

// `typed` is the function's own copy and `size` refers into it, so limiting `size` also changes
// what the last return hands back.
std::optional<FontSizes> LinkNotebookFontSizes(FontSizes typed, FontSizeField changed) {
  int& size = changed == FontSizeField::Main      ? typed.main
              : changed == FontSizeField::Smaller ? typed.smaller
                                                  : typed.smallest;
  // An empty field, or a first digit, is on its way to a size.
  if (size < kLeastFontSize) return std::nullopt;
  size = std::min(size, kGreatestFontSize);
  switch (changed) {
    case FontSizeField::Main:
      // Integer division rounds down: a main size of 12 gives 11 and 9. At 6 the formula for the
      // middle size would give 7, more than the main size, which is why it is limited.
      return FontSizes{size, std::min(2 * size / 3 + 3, size), 4 * size / 9 + 4};
    case FontSizeField::Smaller:
      size = std::min(size, typed.main);
      // The main size stays as typed and only the smallest follows: 9 under a main size of 12
      // gives 8.
      return FontSizes{typed.main, size, 2 * size / 3 + 2};
    // Nothing depends on the smallest size, so it is only limited: 11 beside a smaller size of 9
    // becomes 9.
    case FontSizeField::Smallest: size = std::min(size, typed.smaller);
  }
  return typed;
}

// The preferences that travel with a notebook, and the commands that change them.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "boxes/command_codes.h"
#include "engine/terms/options.h"

// Values of `showIcons`.
inline constexpr int kIconsNever = 0;
inline constexpr int kIconsUnlessPrinting = 2;
inline constexpr int kIconsAlways = 3;
inline constexpr int kIconsInGraphsOnly = 4;

// Bits of `graphSaving` and of `commentImages`.
inline constexpr int kGraphCachesInFiles = 1;
inline constexpr int kGraphCachesInCopies = 2;
inline constexpr int kCommentImageBlackAndWhite = 1;
inline constexpr int kCommentImageWeb = 2;
inline constexpr int kCommentImageMetafile = 4;

inline constexpr int kLeastFontSize = 6;
inline constexpr int kGreatestFontSize = 127;
inline constexpr int kLeastCommentWidth = 36;
inline constexpr int kGreatestCommentWidth = 2000;
inline constexpr int kGreatestSubscriptCounter = 30000;

// Besides those that the engine reads.
struct NotebookPrefs : EngineOptions {
  std::string face = "Times New Roman";
  int mainSize = 12;
  int smallerSize = 9;
  int smallestSize = 7;
  bool italics = true;
  bool useGlyfonFont = false;
  int showIcons = kIconsAlways;
  int paletteKind = 0;  // none, full, small

  int returnCommand = Command::NewAssumption;
  int enterCommand = Command::NewComment;
  int shiftReturnCommand = Command::NewMatrixRow;
  int shiftEnterCommand = Command::NewComment;
  bool hyphenSubtracts = false;
  bool fortranish = true;

  bool rippleChangesImmediately = true;
  bool alwaysRecompute = true;
  bool alwaysRedraw = true;
  bool autoSimplify = true;
  bool autoCollapsar = false;
  bool copyNumbersRounded = false;

  bool blankSlots = false;
  int axisColour = 0x555555;
  int plotColour = 0x000000;
  bool centreAxes = false;
  bool graphPicturesAsBitmaps = false;
  bool looseSpacing = false;
  bool animationBorder = true;
  bool animationFrameNumber = false;
  bool animationParameter = false;
  int graphSaving = 0;

  bool showRulers = false;
  int commentWidth = 432;
  int commentUnit = 0;  // inches, centimetres, points, picas
  int commentImages = kCommentImageBlackAndWhite;
  std::string pageHeader = "?n   ?p";
  bool autoSave = false;
};

// One preference as files and checks see it. Its default is that of a new `NotebookPrefs`.
struct PrefField {
  std::string_view key;
  std::variant<bool NotebookPrefs::*, int NotebookPrefs::*, double NotebookPrefs::*,
               std::string NotebookPrefs::*>
      member;
  double least = 0;  // for a text: its length
  double greatest = 1;
  std::span<const int> choices;  // when given, any other value becomes the default
  bool isColour = false;
};
extern const std::span<const PrefField> kPrefFields;

// Brings every field into its range.
void CheckNotebookPrefs(NotebookPrefs& prefs);

// All of these act on the current notebook and do nothing without one.
void ApplyNotebookPreferences();
void UpdateNotebookMenus();
void TogglePreference(bool NotebookPrefs::*option);
void ToggleShowRulers();
void SetDisplayDigits(int digits);
void SetShowIconsMode(int mode);
void EditMathsFont();
void EditKeystrokePrefs();

// The dialogs that edit a few related preferences, by their menu items.
enum class PrefGroup {
  Printing = 271,
  Comments = 3076,
  ArbitraryNames = 6917,
  NumericIntegration = 6918,
  GraphCreation = 8707,
  GraphSaving = 8708,
  GraphDrawing = 8709,
};
void EditPreferenceGroup(PrefGroup group);

struct NotebookFontDialogRecord {
  std::string face;      // comes back empty when no family is selected
  std::string mainSize;  // the sizes as typed: one that is no number keeps its old value
  std::string smallerSize;
  std::string smallestSize;
  bool italics = true;
};

struct KeystrokePrefsRecord {
  int returnCommand = 0;
  int enterCommand = 0;
  int shiftReturnCommand = 0;
  int shiftEnterCommand = 0;
  bool hyphenSubtracts = false;
};

struct FontSizes {
  int main = 0;
  int smaller = 0;
  int smallest = 0;
  bool operator==(const FontSizes&) const = default;
};
enum class FontSizeField { Main, Smaller, Smallest };

// What the three fields of the font dialog should read after one of them was typed in; nothing
// while that one may still be the first digit of a size.
std::optional<FontSizes> LinkNotebookFontSizes(FontSizes typed, FontSizeField changed);

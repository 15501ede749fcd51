// What the palettes know about a command code: its picture and its tip.
#pragma once

#include <span>

#include "boxes/command_codes.h"
#include "shell/palettes/grid.h"

// What a popup cell shows, where that is none of its items.
namespace Title {
enum : int {
  Comments = Command::PopupTitle + 0x01,
  Matrices = Command::PopupTitle + 0x02,
  Operators = Command::PopupTitle + 0x03,
  Sums = Command::PopupTitle + 0x04,
  Limits = Command::PopupTitle + 0x05,
  Roots = Command::PopupTitle + 0x06,
  Derivatives = Command::PopupTitle + 0x07,
  Constants = Command::PopupTitle + 0x08,
  Variables = Command::PopupTitle + 0x09,
  MatrixNames = Command::PopupTitle + 0x0A,
  LinearOperators = Command::PopupTitle + 0x0B,
  Functions = Command::PopupTitle + 0x0C,
  PlaneGraphs = Command::PopupTitle + 0x16,
  PointGraphs = Command::PopupTitle + 0x17,
  PolarGraphs = Command::PopupTitle + 0x19,
  SpaceGraphs = Command::PopupTitle + 0x1A,
  GraphParts = Command::PopupTitle + 0x1B,
  DefiniteIntegrals = Command::PopupTitle + 0x1C,
  Integrals = Command::PopupTitle + 0x1D,
  Computing = Command::PopupTitle + 0x1E,
  Selecting = Command::PopupTitle + 0x20,
  Statements = Command::PopupTitle + 0x21,
};
}

inline constexpr int kInfinityCell = Command::SymbolCharacter + 0xA5;
// The other keys of the keypad are named by the digit of their left half.
inline constexpr int kInfinityAndPointKey = Command::KeypadCell + 10;

constexpr int MatrixCell(int rows, int columns) { return Command::Matrix + 16 * rows + columns; }

PaletteCell CellOfCode(int code);
// The id of a string; 0 for none. A popup cell has the tip of its sub-palette.
int TipOfCode(int code);

struct PaletteToggle {
  int code;
  int offImage;
  int onImage;
  bool (*isOn)();
};
std::span<const PaletteToggle> PaletteToggles();
// Null when the code is no switch.
const PaletteToggle* FindToggle(int code);

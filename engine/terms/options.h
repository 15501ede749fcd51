// The options that the engine obeys, and the notebook that they come from.
#pragma once

#include <string>

#include "engine/terms/term.h"
#include "portable/runtime/transient.h"

// The part of a notebook's preferences that the engine reads; it writes only the counter.
struct EngineOptions {
  int displayDigits = 15;
  bool guessWorkingStatements = true;
  bool autoCasing = false;  // the preference itself; gAutoCasing is the value in force

  // Numeric integration: depths of subdivision; tolerances of single, double and deeper integrals.
  int maxDepth = 43;
  int minDepth = 1;
  double tolerance1 = 1e-8;
  double tolerance2 = 1e-4;
  double tolerance3 = 1e-2;

  // Generated names: their bases, and the last subscript given out.
  std::string realName = "C";
  std::string integerName = "k";
  std::string variableName = "n";
  int subscriptCounter = 0;
};
inline EngineOptions gDefaultEngineOptions;
// The current notebook's options, or the default ones; never null.
inline EngineOptions* gEngineOptions = &gDefaultEngineOptions;

inline Term gCurrentNotebookRoot = nullptr;
inline bool& gRepeatSimplify = Transient(true);  // "Auto Simplify"
inline bool& gAutoCasing = Transient(false);

// The text of a leaf as runs of one font each. Measuring, drawing, carets and hits all use them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "view/layout/figure.h"

struct LeafRun {
  std::string text;
  FontId font = kDefaultFont;
  int x = 0;
  int rise = 0;   // of the baseline
  int size = 0;   // of a raised run
  int first = 0;  // the characters of the leaf's text that it shows; it may show none
  int count = 0;
  bool barred = false;
};

struct LeafRunList {
  std::vector<LeafRun> runs;
  int width = 0;
  int correction = 0;  // how much of the width is ink that leans beyond the last advance
};

struct RunFonts {
  FontId text;
  FontId symbol;
  FontId italic;  // for the special characters that the symbol font lacks
};

LeafRunList TextRunsOf(std::string_view text, const RunFonts& fonts);
LeafRunList LeafRuns(Term leaf, int level);
Figure FigureOfRuns(const LeafRunList& list, int size);

// For a leaf that holds text and has been laid out; x counts from its left edge.
int CaretX(Term leaf, int position);
int CaretPositionAt(Term leaf, int x);

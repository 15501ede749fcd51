// The looks that new plots are given, where they are not those of the plot's kind.
#pragma once

#include "engine/terms/term.h"
#include "portable/ui/menu_ids.h"

// Colours of plots are 0xRRGGBB.
inline constexpr int kPlotRed = 0xFF0000;
inline constexpr int kPlotBlue = 0x0000FF;
inline constexpr int kPlotGrey = 0xA0A0A0;

// Sets the plot's button that has this menu.
void ChooseForPlot(Term plot, PopupMenu menu, int value);
// Only a surface has a second colour.
void SetColourOfPlot(Term plot, int colour, int which = 0);

// Curves, fields, surfaces and scatter plots differ by how many of their kind came before them.
void StyleAddedPlot(Term plot, int earlierPlots);
void StyleDroppedSurface(Term surface, int earlierSurfaces);

void PutLabelsOnOtherSide(Term axis);
void PutTextAbovePoint(Term tag);
void DrawAtTrueSize(Term field);
void ShowZeroContourOnly(Term contours);
bool ShowsZeroContourOnly(Term contours);
void MakeGreyDensity(Term surface);
void ColourByHeight(Term surface);
void ColourByComplexValue(Term surface);

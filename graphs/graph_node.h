// Graph statements: their ranges and attributes, how new ones are built, and which of a notebook's
// graphs a command means. The builders take their terms over.
#pragma once

#include <functional>

#include "engine/terms/payload.h"
#include "engine/terms/term.h"

// ---- The children before the statements

enum class GraphAxis { X, Y, Z };
inline int AxisCount(Term graph) { return Is(graph, Kind::Graph3D) ? 3 : 2; }
inline int RangeSlot(Term graph, GraphAxis axis) {
  return FirstBodyChild(graph) + static_cast<int>(axis);
}
// "a...b", or whatever has been typed in its place.
inline Term GraphRange(Term graph, GraphAxis axis) { return Child(graph, RangeSlot(graph, axis)); }

enum class AnimationSetting { Range, Step, Count };
inline int AnimationSlot(Term graph, AnimationSetting setting) {
  return FirstBodyChild(graph) + AxisCount(graph) + static_cast<int>(setting);
}
inline Term AnimationTerm(Term graph, AnimationSetting setting) {
  return Child(graph, AnimationSlot(graph, setting));
}

// ---- Attributes

inline bool HasGraphBit(Term graph, std::uint8_t bit) { return StateOfGraph(graph).bits & bit; }
inline void SetGraphBit(Term graph, std::uint8_t bit, bool on = true) {
  std::uint8_t& bits = StateOfGraph(graph).bits;
  bits = on ? bits | bit : bits & ~bit;
}

bool HasTrueProportions(Term graph);
void SetTrueProportions(Term graph, bool on);

// The exponent of the graph around the term; 8 outside any graph.
int GetGraphResolution(Term term);

// ---- New graphs

Term NewGraphTerm(Term xRange, Term yRange);
Term NewGraph3DTerm(Term xRange, Term yRange, Term zRange);
Term NewDefaultAnimationRange();
Term NewDefaultAnimationStep();

// What a type of graph needs besides the names of its bounds. The terms are only lent.
struct ComplexPlotNames {
  Term whole = nullptr;  // w = x + y i
  Term realPart = nullptr;
  Term imaginaryPart = nullptr;
};
struct GraphBlocks {
  bool polar = false;
  ComplexPlotNames complex;
  bool implicit = false;
  Term equation = nullptr;  // of an implicit plot, within its statement
};

// Unless the graph sees such a name already. One that the user has taken for something else, as
// "radius" may be, is not taken from them.
void DeclareGraphBound(Term graph, Predefined bound);
// The graph must stand in the current notebook. All three leave the name context as it was.
void AddGraphBuildingBlocks(Term graph, const GraphBlocks& blocks);
void AddComplexPlotBlocks(Term graph, const ComplexPlotNames& names);
// Defines ImplicitDifference_number as the difference of the equation's sides; raises for null.
void AddImplicitPlotBlocks(Term graph, Term equation, int number);

// ---- Finding graphs and plots. Null when there is none.

// The term itself or its nearest ancestor that is a graph.
Term EnclosingGraph(Term term);
Term FindFirstGraph(Term theory);
// One that is selected or holds what is; else, of those for which the test holds, the nearest.
using GraphTest = std::function<bool(Term graph)>;
Term FindSelectedGraph(const GraphTest& isMeant = IsGraphTerm);
// The same, else the notebook's first.
Term FindNearbyGraph();

// In notebook order and through case theories, each with its container as the name context.
void ForEachPlot(Term container, const std::function<void(Term plot)>& visit);

// A graph can have a curve or a table for its own, whatever the name stands for on the page: a
// working conclusion in it that follows the statement.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/terms/term.h"

bool IsReadByGraph(Term definition, Term graph);
// Whether a graph has the conclusion for its own, and it follows no table.
bool IsOwnCurve(Term conclusion);
// Gives the graph a working conclusion that follows the statement, under its own name or another
// one. So it draws that, whatever the name stands for on the page.
void DefineInGraph(Term graph, Term statement, Term name = nullptr);
// Where the graph shows another y already, y = x + 1 is added to it as a y_101, which `add` need
// not know: its plots of y are then of that.
void AddDefinedPlots(Term graph, std::span<const Term> statements,
                     const std::function<void()>& add);
// The statement with what belongs to it, among that its graphs. The one of y_1 and y_2, made of one
// equation, stands below y_2.
std::vector<Term> GroupOfCurve(Term definition);
// The graphs of a curve go on drawing it when its name is about to stand for something else.
void KeepForOwnGraphs(Term definition);
// When the part is the name of a curve, its graphs have that for their own from now on, and so
// follow it also by way of half-typed names.
void KeepWhileRenamed(Term part);
// After such a conclusion was made again. When y = x^2 has become y_1 = x^2, the graph draws y_1.
// It may be y_? for a moment, or the name of another curve, on the way to y_12. Then it stays y
// there.
void NoteNameInGraph(Term conclusion, Term before);

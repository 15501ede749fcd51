// A graph as a file for other programs: as a drawing, or its surfaces as a model.
#pragma once

#include "engine/terms/term.h"
#include "portable/ui/postscript/postscript_port.h"

class oOStream;

// The commands. They take the graph nearest to the selection and ask for a file, which stays as it
// was when anything fails.
void ExportGraphPicture(PSVariant variant);
void ExportGraphVrml();

void WriteGraphEps(Term graph, oOStream& out, PSVariant variant);
// The surfaces with the points that they have.
void WriteVrmlFile(Term graph, oOStream& out);

// The one nearest to the selection; raises when there is none.
Term GraphToExport();
// What DrawGraphForExport covers of `gDrawPort`.
BoxRect FrameForExport(Term graph);
// Draws into `gDrawPort` with the graph's frame at the origin, and shows no progress.
void DrawGraphForExport(Term graph);

// The points of a curve, surface or contour plot as a table, in the present view's coordinates.
void WritePlotDataText(Term plot, bool withXY, oOStream& out);  // not called yet

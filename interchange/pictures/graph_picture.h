// A graph as a picture, for the clipboard and for a file.
#pragma once

#include "engine/terms/term.h"
#include "interchange/pictures/picture.h"

// Null is the graph nearest to the selection. With the notebook's `graphPicturesAsBitmaps`, the
// metafile holds the screen's pixels instead of the drawing.
OwnedPicture RenderGraphToPicture(Term graph);

// Asks for a file, and writes the nearest graph there as an enhanced metafile.
void ExportGraphMetafile();

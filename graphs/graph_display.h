// A graph's picture in the notebook. Painting only copies the picture from the cache; when there is
// none, the graph waits in its notebook's queue and is drawn in idle time.
#pragma once

#include <memory>
#include <string_view>

#include "engine/terms/term.h"
#include "portable/runtime/message.h"
#include "portable/runtime/upcall.h"

class oPixMap;

// After every change to what a graph shows: its picture, its samples and its sources go. With
// `force` it is drawn again even in a notebook that redraws only on request.
void UpdateGraph(Term graph, bool force = false);
void UpdateGraphsIn(Term container);
// Only the picture goes.
void RebuildGraphDisplay(Term graph, bool force = false);
// Of a graph that is about to be freed, or of all in a theory.
void ReleaseGraphCaches(Term container);
// Asks for the pictures that the current notebook lacks.
void RefreshAllGraphs();
bool HasGraphPicture(Term graph);

// Makes the picture anew, at once; the next paint shows it.
void RedrawGraph(Term graph);
// The same picture for the caller to keep; null when the graph is not shown or too large, or is
// pending again.
std::unique_ptr<oPixMap> NewGraphPicture(Term graph);

// ---- For the graph at `gTermRect` of `gDrawPort`

// What a paint shows in the frame, the controls included.
void DrawGraphPicture(Term graph);
// Samples and draws the plots. An error is shown in the frame, and answered. As idle work it makes
// way for any key or click, without an alert, and the graph is pending again.
Message DrawGraph(Term graph);
// Hears of each such error, for a program that is driven without eyes.
inline Upcall<void(Message)> gGraphAlertListener;
void DrawGraphFrameControls(Term graph);

// In the frame of `gGraphView`.
enum class CaptionPlace { Bottom, Centre };
void DrawGraphCaption(std::string_view text, CaptionPlace place);

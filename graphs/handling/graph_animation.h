// A graph that is drawn once for each value of a variable, and played in its frame. One animation
// runs at a time; its pictures are kept after it has stopped, until the graph changes.
#pragma once

#include <optional>

#include "engine/terms/term.h"

void StartAnimatingCommand();
void StopAnimatingCommand();
// Only plays the animation: no format of a movie is written.
void SaveAnimation();

// Goes on from the frame at which it stopped.
void RunAnimation(Term graph);
bool IsAnimationRunning(Term graph);
bool HasAnimationFrame(Term graph);
// In the frame of `gGraphView`; false when the graph has none to show.
bool DrawAnimationFrame(Term graph);
// At the foot of that frame, while the next picture keeps the user waiting.
void DrawFrameProgressNote();

// When the graph's picture is no longer true.
void DiscardAnimationFrames(Term graph);
// Before the graph is freed.
void ForgetGraphMotion(Term graph);

// Until the next step of an animation or a spin; nothing while all graphs stand still.
std::optional<int> MillisecondsToGraphMotion();

// Fills the animation's rows of the notebook's and the view's calls.
void InstallGraphAnimation();

// The picture that greets at the start. It stands before a notebook that is ready for work, and
// takes neither the keyboard nor any event from it.
#pragma once

#include "platform/windows/queue.h"

inline bool gShowSplash = true;

// It stays until the user does anything, or until it has had its time.
void ShowSplash();
void CloseSplash();
bool SplashIsUp();  // for tests
// Dispatches the event; one that comes from the user ends the splash first.
void DispatchPastSplash(const platform::Event& event);

// What the program does while nobody asks anything of it.
#pragma once

class oWindow;

// Whenever the queue runs empty.
void RunIdleWork();

// The tick comes a tenth of a second after the end of the last one. Starts are counted.
void StartTickTimer();
void StopTickTimer();
// While nothing happens they slow down to the caret's blink; this ends that rest.
void QuickenTicks();
void TickAnimatedObjects();
// Whether the window had work to do.
bool TickPane(oWindow& window);

// Requests the quit, and says so, when the program has no reason to stay.
bool CloseAppWhenNoDocuments();

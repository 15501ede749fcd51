// The note that opens under a resting pointer. The pane under it says what it tells, through the
// `helpId` of its `describePoint`.
#pragma once

namespace platform {
class Window;
}

// Reads the settings "NotebookTips" (off unless given) and "PaletteTips" (on unless denied).
void InitHoverTips();
void FreeHoverTips();

// For idle time: shows the tip once the pointer has rested long enough.
void TrackHoverTip();
// The next one needs so many milliseconds of rest.
void HideHoverTip(int rest);
void DismissHoverTip();

// Null while none shows. Its title is its text.
platform::Window* HoverTipWindow();  // for tests

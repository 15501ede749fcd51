// The main frame.
#pragma once

void CreateMainFrame();
// Nothing closes unless all documents agree.
bool CloseMainFrame();

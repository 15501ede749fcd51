// The program as a server of notebooks that lie in another program's document.
#pragma once

#include <cstdint>

inline int gServerObjectCount = 0;
inline int gServerLockCount = 0;  // taken by containers that want the program to stay

// Fills the rows of `ShellCalls` that concern a window with an embedded object.
void InstallEmbedding();

// Puts the factory of notebooks into the class table; gives the registration, to be revoked.
uint32_t RegisterNotebookClass();

// Whether the program runs for containers, and one of them still needs it.
bool IsServingContainers();
// Asks each window that shows an embedded object to close.
void CloseEmbeddedWindows();
// An embedded object is going. The program ends with the last, if it runs only for them.
void ServerObjectDestroyed();

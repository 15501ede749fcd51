// The library's start and end, the main frame, and all that the library asks of the shell.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/windows/keys.h"
#include "portable/runtime/box_rect.h"
#include "portable/runtime/modifiers.h"
#include "portable/runtime/upcall.h"

namespace platform {
class Frame;
}
class CQVObj;
class oWindow;

// The defaults do what a program without a shell needs.
struct ShellCalls {
  // Each stroke for the active window while no dialog is up. Default: the character, or else the
  // special key's value, goes to keyChar.
  Upcall<void(const platform::KeyPress&)> keyDown;
  // Whether the stroke has a command, so that the menus must not take it. Only looks up.
  Upcall<bool(const platform::KeyPress&)> claimsKey;
  // A menu item was chosen. Default: oRunMenuCommandCallback.
  Upcall<void(int id)> menuCommand;
  // The user closes the frame. Default: when all documents agree, they and the frame go.
  Upcall<void()> closeFrame;
  // Opens a file that another instance handed over.
  Upcall<void(const std::string& path, char kind)> openFile;
  Upcall<void()> documentActivated;

  // Hover tips; times are the rest before the next tip, in milliseconds.
  Upcall<void(int rest)> hideTip;
  Upcall<void(int rest)> setTipRest;
  Upcall<void(oWindow&, bool begins)> paneClick;
  Upcall<void()> tipTrackStart;
  Upcall<void(BoxPoint client)> tipTrackMove;
  Upcall<void()> tipTrackEnd;
  // Draws the palette if it has a redraw pending.
  Upcall<void()> refreshPalette;

  // Asked only of windows with an embedded object.
  Upcall<bool(const oWindow&)> embeddedIsActive;
  Upcall<bool(const oWindow&)> embeddedIsShown;
  // Tells the container of a new content size; true when the view must return to its start.
  Upcall<bool(oWindow&)> embeddedResized;
  // Empty when the object lies in no document.
  Upcall<std::string(const oWindow&)> containerName;
  // Has the container save the object; false when that failed.
  Upcall<bool(const oWindow&)> updateContainer;
  // The window that showed this object is gone.
  Upcall<void(CQVObj&)> embeddedWindowClosed;

  ShellCalls();
};
extern ShellCalls gShellCalls;

struct ApplicationState {
  oWindow* activeDocument = nullptr;  // stays while the program is in the background
  bool embedding = false;             // started to serve another program's embedded object
};
inline ApplicationState gApplication;

inline bool gQuitRequested = false;
inline bool gAppActive = true;
inline bool gPainting = false;
inline bool gTicking = false;

// The modifiers as ReadModifierKeys last found them; the library calls it before each key, click,
// menu choice and dialog command.
inline bool gShiftDown = false;
inline bool gOptionDown = false;  // Alt
inline bool gCommandDown = false;
inline bool gControlDown = false;
inline bool gOptionShiftDown = false;
inline bool gShiftOptionCommandDown = false;
void ReadModifierKeys();

// Colours, display, fonts, root pane, cursor and the hooks of the user-break poll. A second call
// does nothing.
void oInitLibrary();
// Destroys the remaining windows and the frame too.
void oShutdownLibrary();

// Made on first use, hidden. It shows the help of the menu item under the pointer by itself.
platform::Frame& oMainFrame();
void SetStatusText(std::string_view text);
std::string ShownStatusText();
// The product's name and version.
void ShowDefaultStatusText();
// At each command. What the status bar has said of one is read by the time of the third after it.
// That Ctrl+Z takes something back is true until the next.
void LetStatusTextGo();

// Shows the error that ends the work, if one does.
void oRunShowingErrors(const std::function<void()>& work);
// The same for what a key, a click or a menu item sets off: it has a busy period of its own.
void oRunUserCommand(const std::function<void()>& work);

// Errors are message ids that travel as exceptions to the innermost frame that guards the work.
#pragma once

#include <new>
#include <string>
#include <string_view>

#include "portable/runtime/message.h"

class oGraphPort;
struct BoxRect;

struct oError {
  Message id;
};

[[noreturn]] void oRaiseError(Message id);
// The same with a detail text, such as a path.
[[noreturn]] void oRaiseError(Message id, std::string_view detail);
void RaiseIfError(Message id);
[[noreturn]] void RaiseUnimplementedError();

struct ErrorContext {
  static constexpr int kMaxFrames = 32;
  int depth = 0;
};
extern ErrorContext gErrorContext;

// Counts one guarded stretch; one too many raises RunawayRecursion. Code that may nest deeply,
// such as the engine, uses scope objects or a plain try/catch instead.
class ErrorFrame {
 public:
  ErrorFrame();
  ErrorFrame(const ErrorFrame&) = delete;
  ~ErrorFrame() { --gErrorContext.depth; }
};

// Runs the work under an error frame; answers the id that ended it, or Message::None.
template <class Work>
Message oCatchError(Work&& work) {
  const ErrorFrame frame;
  try {
    work();
  } catch (const oError& error) {
    return error.id;
  } catch (const std::bad_alloc&) {
    return Message::OutOfMemory;
  }
  return Message::None;
}

// The message's text, or null.
const char* oLoadMessageText(Message id);
// What an error box shows: the message (the crash text for an unknown id), a line feed, the detail.
std::string oBuildErrorText(Message id);

// Draws what belongs below a message that a view shows inside itself: the detail or the term.
using ErrorDisplayHook = void (*)(oGraphPort& port, const BoxRect& box);
extern ErrorDisplayHook gErrorDisplayHook;
// Installed by SetErrorDetail. It draws through gErrorDetailDrawer, which a higher room may fill.
void DrawErrorDetail(oGraphPort& port, const BoxRect& box);
extern ErrorDisplayHook gErrorDetailDrawer;

extern std::string gErrorDetail;
void SetErrorDetail(std::string_view text);
// Forgets the detail; whoever has shown or swallowed an error calls it.
void ClearErrorDetail();
// The detail, or null when there is none or an offending term was set after it.
const char* ErrorDetail();

// The detail of a UserBreak that needs no box: whoever has pressed Cancel knows it.
inline constexpr char kCancelledInDialog[] = "Cancel";

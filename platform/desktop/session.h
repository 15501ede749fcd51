// The ends of the program that the user does not ask it for. Both calls come from inside the
// toolkit, which waits for them, so they may come in the middle of a dialog or a computation.
#pragma once

#include <functional>

namespace platform {

struct SessionCalls {
  // The user logs out and may be asked questions; false keeps the session going.
  std::function<bool()> agreeToEnd;
  // Nobody can be asked: a signal ends the process, the display is gone, or the session ends
  // without questions.
  std::function<void()> rescue;
};

// Once in a process.
void WatchSession(SessionCalls calls);

}  // namespace platform

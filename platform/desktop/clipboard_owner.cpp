#include "platform/desktop/clipboard_owner.h"

#include <poll.h>
#include <xcb/xcb.h>

#include <QClipboard>
#include <QGuiApplication>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace platform {
namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr milliseconds kPatience{1000};

template <class Reply>
using Owned = std::unique_ptr<Reply, decltype(&std::free)>;

// A connection of its own, since the toolkit takes all events of the other. It stays, because a
// late answer to a window that is gone would be an error of the program that gives it.
class Asker {
 public:
  Asker() : connection_(xcb_connect(nullptr, nullptr)) {
    if (xcb_connection_has_error(connection_)) return;
    window_ = xcb_generate_id(connection_);
    const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(connection_)).data;
    xcb_create_window(connection_, 0, window_, screen->root, 0, 0, 1, 1, 0,
                      XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
  }
  ~Asker() { xcb_disconnect(connection_); }
  Asker(const Asker&) = delete;
  Asker& operator=(const Asker&) = delete;

  // Whether the clipboard's owner tells within the time which formats it has. Without an owner
  // nobody can be late.
  bool ownerAnswersBy(Clock::time_point end) {
    if (xcb_connection_has_error(connection_)) return true;
    const xcb_atom_t clipboard = atom("CLIPBOARD"), formats = atom("TARGETS");
    const Owned<xcb_get_selection_owner_reply_t> owner(
        xcb_get_selection_owner_reply(connection_, xcb_get_selection_owner(connection_, clipboard),
                                      nullptr),
        std::free);
    if (!owner || owner->owner == XCB_NONE) return true;
    xcb_convert_selection(connection_, window_, clipboard, formats, formats, XCB_CURRENT_TIME);
    xcb_flush(connection_);
    return hearsBy(end);
  }

 private:
  xcb_atom_t atom(const char* name) {
    const auto cookie = xcb_intern_atom(connection_, 0, std::strlen(name), name);
    const Owned<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(connection_, cookie, nullptr),
                                               std::free);
    return reply ? reply->atom : XCB_NONE;
  }

  bool hearsBy(Clock::time_point end) {
    for (;;) {
      while (const Owned<xcb_generic_event_t> event{xcb_poll_for_event(connection_), std::free})
        if ((event->response_type & 0x7F) == XCB_SELECTION_NOTIFY) return true;
      const auto left = std::chrono::ceil<milliseconds>(end - Clock::now());
      pollfd waiting{xcb_get_file_descriptor(connection_), POLLIN, 0};
      if (left.count() <= 0 || xcb_connection_has_error(connection_)) return false;
      poll(&waiting, 1, int(left.count()));
    }
  }

  xcb_connection_t* connection_;
  xcb_window_t window_ = XCB_NONE;
};

}  // namespace

bool ClipboardOwnerAnswers() {
  if (QGuiApplication::platformName() != "xcb" || QGuiApplication::clipboard()->ownsClipboard())
    return true;
  static Asker asker;
  static Clock::time_point givenUp;
  // One command asks for many formats in a row, and must not wait for each.
  if (Clock::now() < givenUp + kPatience) return false;
  if (asker.ownerAnswersBy(Clock::now() + kPatience)) return true;
  givenUp = Clock::now();
  return false;
}

}  // namespace platform

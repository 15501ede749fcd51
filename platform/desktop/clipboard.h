// What goes to and comes from other programs through the clipboard or a drag: plain text, an image,
// and data under the names of formats.
#pragma once

#include <any>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

namespace platform {

struct ClipboardData {
  std::string format;  // a MIME type, or any other name
  std::string bytes;
};

struct Offer {
  std::vector<ClipboardData> data;
  // A packed DIB, or nothing. Others get it in the image format that they like, PNG first.
  std::string dib;
  // Lives as long as the offer stands.
  std::any source;
};

// Both replace all that it holds, and say whether the system took the new contents.
bool OfferOnClipboard(const Offer& offer);
// The text is Windows-1252; its line ends may be CR LF or LF. For tests.
bool SetClipboard(std::optional<std::string_view> text, std::vector<ClipboardData> data = {});
// Of our own last offer; empty once somebody else has taken the clipboard.
std::any ClipboardSource();

// Windows-1252 with LF as line end; a character beyond that set comes as '?'.
std::optional<std::string> ClipboardText();
std::optional<std::string> ClipboardUtf8();  // with LF as line end
bool ClipboardHasText();
bool ClipboardHas(std::string_view format);
std::optional<std::string> ClipboardBytes(std::string_view format);

bool ClipboardHasImage();
// A packed DIB of 24 bits, white where the image is transparent. None when the image is damaged or
// absurdly large.
std::optional<std::string> ClipboardDib();

// Drags the offer while a mouse button is held; true when somebody took it. `goOn` hears from time
// to time whether a button is down, and cancels the drag by answering false.
bool DragOffer(const Offer& offer, const std::function<bool(bool buttonDown)>& goOn);
// On the screen. The queue, which tells it otherwise, hears nothing of the mouse in a drag.
Point PointerInDrag();

// Ends the process, after giving what was copied here to the desktop's clipboard manager.
[[noreturn]] void ExitKeepingClipboard(int status);

}  // namespace platform

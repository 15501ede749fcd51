// The system's clipboard: plain text, and data under the names of formats.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct ClipboardData {
  std::string format;  // a MIME type, or any other name
  std::string bytes;
};

// Replaces all that it holds. The text is Windows-1252; its line ends may be CR LF or LF.
void SetClipboard(std::optional<std::string_view> text,
                  const std::vector<ClipboardData>& data = {});

// Windows-1252 with LF as line end; a character beyond that set comes as '?'.
std::optional<std::string> ClipboardText();
std::optional<std::string> ClipboardUtf8();  // with LF as line end
bool ClipboardHas(std::string_view format);
std::optional<std::string> ClipboardBytes(std::string_view format);

// Ends the process, after giving what was copied here to the desktop's clipboard manager.
[[noreturn]] void ExitKeepingClipboard(int status);

}  // namespace platform

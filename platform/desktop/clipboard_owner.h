// The program that was copied from.
#pragma once

namespace platform {

// Whether it still answers. The toolkit would wait for it anew at each question for a format, so
// this is asked first; it takes a second at most.
bool ClipboardOwnerAnswers();

}  // namespace platform

// The statement records of a notebook text.
#pragma once

#include <string_view>

#include "engine/terms/owned.h"
#include "portable/runtime/message.h"

struct ReadSettings {
  int fileVersion = 0;
  int firstLine = 1;   // the number of the text's first line in its file
  bool force = false;  // damaged records become comments
};

// From the root's record to its end. Line ends are line feeds.
OwnedTerm ReadRecords(std::string_view text, const ReadSettings& settings);

// Raises the message with the line's number as its detail.
[[noreturn]] void RaiseAtLine(Message id, int line);

// Files of records that begin with a two-letter tag, and the Base64 variant that pictures use.
#pragma once

#include <string>
#include <string_view>

#include "portable/runtime/streams.h"

// Reads the rest of one record.
using RecordHandler = void (*)(oIStream&);

void oClearRecordHandlers();
// False when the table is full.
bool oAddRecordHandler(std::string_view tag, RecordHandler handler);
// Hands each record to the first handler of its tag; skips others with their indented lines.
void oReadTaggedRecords(oIStream& in);

// The standard alphabet, but with '@' for '/'.
inline constexpr std::string_view gBase64Alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+@";

// 0 for a character outside the alphabet.
int Base64Index(char c);
std::string DecodeBase64(std::string_view text);  // not called yet

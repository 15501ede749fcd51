// What a test calls by name instead of by number: as a person reads it on the screen, or as the
// source has it. Each function throws std::runtime_error, which lists near names, when there is
// no such thing, and when there are several.
#pragma once

#include <string>
#include <string_view>

// The item of the main menu whose path ends with these texts, such as "Compute > Isolate", without
// mnemonics, keys and final dots.
int MenuItemNamed(std::string_view path);

// A dialog by its title. Those that share theirs go by their files: "graph-variables-two".
int DialogNamed(std::string_view title);

// A button, check box or radio button by its text, any other control by the label before it in the
// dialog's file; a part that no other has is enough. What has neither, or shares it, goes by its
// kind and place: "list 2".
int ControlNamed(int dialog, std::string_view text);

// By the names in boxes/command_codes.h and portable/runtime/message.h.
int CommandNamed(std::string_view name);
int MessageNamed(std::string_view name);
// A message's number and name: "665 (BadRange)".
std::string MessageText(int id);

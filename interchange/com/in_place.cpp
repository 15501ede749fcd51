/*
 * Finds from running totals of the group widths whose popup a command came from, and posts the
 * object's commands to its window.
 */
#include "interchange/com/in_place.h"

bool OleMenuDescriptor::forward(const platform::Event& command,
                                platform::Window& objectWindow) const {
  int end = 0;
  for (size_t group = 0; group < widths.size(); ++group) {
    end += widths[group];
    // With widths 2, 3, 1 the ends are 2, 5 and 6: value 4 falls in group 1, an odd one and so the
    // object's. An empty group is passed over.
    if (command.value >= end) continue;
    if (group % 2 == 0) return false;
    platform::Post({.kind = platform::EventKind::Command,
                    .to = &objectWindow,
                    .id = command.id,
                    .modifiers = command.modifiers});
    return true;
  }
  return false;
}

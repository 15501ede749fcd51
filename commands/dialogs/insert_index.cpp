#include "commands/dialogs/insert_index.h"

#include "portable/ui/dialogs/form.h"

namespace {

enum Control { FirstPattern = 1895, LastPattern = 1899, Depth = 1901, Offset = 1903 };

}  // namespace

bool RunInsertIndexDialog(InsertIndexParams& params) {
  return Form()
      .radio(FirstPattern, LastPattern, params.pattern)
      .combo(Depth, PopupMenu::Depth, params.depth)
      .integerText(Offset, params.offsetText)
      .run(DialogId::InsertIndex);
}

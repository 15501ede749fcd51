#include "commands/dialogs/insert_index.h"

#include "notebook/selection.h"
#include "portable/ui/dialogs/form.h"
#include "view/refresh.h"
#include "view/typing/entry_commands.h"

namespace {

enum Control { FirstPattern = 1895, LastPattern = 1899, Depth = 1901, Offset = 1903 };

bool RunInsertIndexDialog(InsertIndexParams& params) {
  return Form()
      .radio(FirstPattern, LastPattern, params.pattern)
      .combo(Depth, PopupMenu::Depth, params.depth)
      .integerText(Offset, params.offsetText)
      .run(DialogId::InsertIndex);
}

}  // namespace

void DoInsertIndexCommand() {
  static InsertIndexParams lastParams;
  if (!FirstSelectedTerm()) return;
  if (RunInsertIndexDialog(lastParams)) InsertIndex(lastParams);
  ShowSelection();
}

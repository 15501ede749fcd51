// The toolkit's side of a dialog.
#pragma once

#include <QDialog>

#include "platform/dialogs/dialog.h"
#include "platform/windows/window.h"

namespace platform {

struct Dialog::Native {
  struct Control {
    int id;
    ControlKind kind;
    QWidget* widget;
    std::unique_ptr<Window> drawing;
  };

  const Control* control(int controlId) const {
    for (const Control& candidate : controls)
      if (candidate.id == controlId) return &candidate;
    return nullptr;
  }
  // Null unless the control is of that class.
  template <class Widget = QWidget>
  Widget* find(int controlId) const {
    const Control* found = control(controlId);
    return found ? qobject_cast<Widget*>(found->widget) : nullptr;
  }

  int id = 0;
  bool sudden = false;
  std::unique_ptr<QDialog> box;
  std::vector<Control> controls;
  std::optional<int> endCode;
};

// Makes the toolkit's dialog and its controls, which post what the user does.
void BuildDialog(Dialog& dialog, const DialogTemplate& layout);

}  // namespace platform

// One dialog from its making to its end. While it lives it is the current dialog.
#pragma once

#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/widget.h"

class DialogSession {
 public:
  DialogSession(const DialogResource& resource, DialogProcedure procedure);
  DialogSession(const DialogSession&) = delete;
  ~DialogSession();

  static inline DialogSession* current = nullptr;

  platform::Dialog& dialog() { return dialog_; }
  int result() const { return result_; }

  // A widget of one of the controls, which lives as long as the dialog.
  template <class Widget, class... Arguments>
  Widget& add(Arguments&&... arguments) {
    auto widget = std::make_unique<Widget>(dialog_, std::forward<Arguments>(arguments)...);
    Widget& added = *widget;
    widgets_.push_back(std::move(widget));
    return added;
  }

 private:
  void command(int id, Notify what);
  void endIfDecided();

  std::map<int, int> endCodes_;
  DialogProcedure procedure_;
  platform::Dialog dialog_;
  std::vector<std::unique_ptr<oWidget>> widgets_;
  ScopedSet<DialogSession*> asSession_{current, this};
  ScopedSet<platform::Dialog*> asDialog_{gCurrentDialog, &dialog_};
  ScopedSet<int> outerResult_{gDialogResult, kDialogRunning};
  int result_ = kDialogRunning;
};

// The painters of the controls that the templates fill by themselves.
void PaintPictureControl(oWidget& control, int picture);
void PaintArrowButton(oWidget& control);

// Dialogs, built from templates whose places are in dialog units.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"
#include "platform/windows/queue.h"

namespace platform {

class Bitmap;
class Window;

inline constexpr int kPixelsPerDialogUnit = 2;
inline constexpr int kOkButton = 1;
inline constexpr int kCancelButton = 2;

enum class ControlKind {
  Label,
  Group,
  Button,
  Check,
  Radio,  // those with consecutive ids exclude each other, up to the next Group
  Edit,
  Combo,
  List,
  Drawing,  // a Window of the program's
};

struct ControlTemplate {
  ControlKind kind = ControlKind::Label;
  int id = 0;
  Rect box;
  std::string text;
  bool isDefault = false;  // a button that Return presses
  bool password = false;
  bool multiline = false;
  bool readOnly = false;
  bool centred = false;
  bool rightAligned = false;
  bool bold = false;
  bool fixedPitch = false;
  bool insistent = false;  // a check box that reports clicks even while it is disabled
};

struct DialogTemplate {
  int id = 0;
  std::string caption;
  Size size;
  bool sudden = false;  // it interrupts someone who may be typing on
  std::vector<ControlTemplate> controls;
};

// What the user did to a control. The program's own changes send nothing.
enum class Notify { Clicked, SelectionChanged, DoubleClicked, TextChanged };

struct ItemState {
  bool selected = false;
  bool disabled = false;
};
using ItemPainter = std::function<void(int index, ItemState, Bitmap&)>;

// It receives a Command for each thing the user does; Esc and the close box count as a click on
// the Cancel button; without one, which only dialogs that tell something are, as a click on OK. An
// operation on an id that names no control of the right kind does nothing and answers nothing.
class Dialog : public Receiver {
 public:
  Dialog(const DialogTemplate& layout, Procedure procedure);
  ~Dialog() override;

  // Shows it and dispatches events until end() is called; all other windows wait meanwhile.
  int run();
  void end(int code);
  // Shows it and returns; serve() then dispatches what the user has done to it since.
  void show();
  void serve();
  // Without a frame, and leaving the keyboard and the other windows as they are.
  void showAsSplash();

  int id() const;
  Rect outerBox() const;  // on the screen
  void moveTo(Point corner);
  void setCaption(std::string_view caption);

  bool has(int id) const;
  Rect controlBox(int id) const;  // in pixels
  void enable(int id, bool on);
  bool enabled(int id) const;
  void setVisible(int id, bool on);  // not called yet
  void focus(int id);
  // The button that Return presses; it also gets the keyboard.
  void makeDefault(int id);
  int defaultButton() const;  // 0 for none; for tests

  // Windows-1252; but a password is UTF-8, so that no character of it is lost.
  std::string text(int id) const;
  std::string typedUtf8(int id) const;  // of an edit field
  void setText(int id, std::string_view text);
  void selectText(int id, int from, int to);
  bool checked(int id) const;
  void setChecked(int id, bool on);

  // Combo boxes and lists. A combo box grows to its widest entry as far as the dialog lets it.
  void setItems(int id, const std::vector<std::string>& texts);
  void setDrawnItems(int id, int count, int itemHeight, ItemPainter painter);
  int itemCount(int id) const;
  int selection(int id) const;  // -1 for none
  void setSelection(int id, int index);
  void repaint(int id);

  Window* drawing(int id) const;

  // The controls whose text does not fit their box.
  std::vector<int> clippedControls() const;  // for tests

  struct Native;
  Native& native() const { return *native_; }

 private:
  std::unique_ptr<Native> native_;
};

}  // namespace platform

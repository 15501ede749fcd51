// Controls of the current dialog that the program draws through a port. They belong to the dialog
// and go with it.
#pragma once

#include <functional>
#include <string_view>

#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/widget.h"

// A "drawing" control. A press on it is a command of the dialog, during which trackMouse works.
class oDlgWidget : public oWidget {
 public:
  using Painter = std::function<void(oDlgWidget&)>;

  oDlgWidget(platform::Dialog& dialog, int id, Painter painter);
  platform::Window* nativeWindow() const override { return window_; }
  void invalidate();

 private:
  void paint();

  platform::Window* window_;
  Painter painter_;
};

// The painter finds the control erased.
oDlgWidget& NewDlgWidget(int id, oDlgWidget::Painter painter);

// A "list" control. Its bounds are those of one item, whose top left corner is (0, 0).
class oListBox : public oWidget {
 public:
  // Finds the item erased, and the port's colours those of its state.
  using Painter = std::function<void(oListBox&, int index)>;

  oListBox(platform::Dialog& dialog, int id, int minimumItemHeight, Painter painter);
  platform::Window* nativeWindow() const override { return nullptr; }
  platform::Canvas* canvas() override { return item_ ? &item_->canvas() : nullptr; }

  void setItemCount(int count);
  int itemCount() const;  // not called yet
  int itemHeight() const { return itemHeight_; }
  void invalidate();  // not called yet
  // -1 before any was selected. A negative index clears the mark but keeps this answer.
  int selectedItem() const;
  void selectItem(int index);

 private:
  void drawItem(int index, platform::ItemState state, platform::Bitmap& bitmap);

  platform::Dialog& dialog_;
  int id_;
  int itemHeight_;
  int current_ = -1;
  Painter painter_;
  platform::Bitmap* item_ = nullptr;
};

oListBox& NewDlgListBox(int id, int count, int current, int minimumItemHeight,
                        oListBox::Painter painter);
// The installed families in the order of their names, each written in itself.
oListBox& NewFontListBox(int id, std::string_view selectedFace);

// The font of the texts that the program itself draws in dialogs and menus.
FontId oGuiFont();

struct PictureFlags {
  static constexpr int kOnBackground = 1;  // instead of white paper
  static constexpr int kFramed = 2;
};
// Draws the picture of that id with its top left corner at a point given in dialog units.
void DrawBitmapResource(oNativePort& port, int picture, platform::Point units, int flags = 0);
// Leaves the destination as it is where the source has the key colour; not called yet.
void oCopyTransparent(platform::Canvas& destination, const platform::Rect& to,
                      const platform::Bitmap& source, const platform::Rect& from,
                      platform::Rgb key);

// The main frame and the windows that the program draws in. Texts for the user are Windows-1252
// or, as file names are, UTF-8.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/types.h"
#include "platform/windows/menu.h"
#include "platform/windows/queue.h"

class QWidget;

namespace platform {

class Bitmap;
class Region;
class Window;

// Menu bar, document area and status bar. It receives Close, Command, MenuHover, ActivateApp and
// OpenFile. There is one at most.
class Frame : public Receiver {
 public:
  Frame(std::string_view title, Procedure procedure);
  ~Frame() override;

  void show();
  void hide();
  bool visible() const;
  void raise();
  void setTitle(std::string_view title);
  void setStatusText(std::string_view text);
  std::string statusText() const;
  // The titles of the bar are read now, everything under them whenever it opens.
  void setMenuBar(std::shared_ptr<Menu> bar);
  // A key that the claim wants comes as a KeyDown even when a menu or the document area has a use
  // for it (Alt+F, Ctrl+W). The claim is asked inside the toolkit: it only looks up.
  void claimKeys(std::function<bool(const KeyPress&)> claim);

  Rect documentArea() const;  // on the screen
  Window* activeDocument() const;
  // All bands, also those made later, dock in the host that holds this window; null: here again.
  void dockBandsAt(Window* window);

  struct Native;
  Native& native() const { return *native_; }

 private:
  std::unique_ptr<Native> native_;
};

enum class WindowKind {
  Document,       // inside the frame, with scroll bars
  Tool,           // floats above the frame and never takes the keyboard
  ResizableTool,  // the same with a sizing border
  Control,        // part of a dialog
  Band,           // a tool above the document area, from where the user may pull it out
  Strip,          // under the menu bar, as wide as the frame
  Tip,            // a bare note above all else; the mouse goes through it
  Host,           // a main window apart from the frame, which takes others in as its children
  Child,          // a bare area, to be placed in another window
};
enum class Axis { Horizontal, Vertical };
enum class Show { Normal, Maximised };

// A window owns its pixels: draw on them at any time, and the screen follows.
class Window : public Receiver {
 public:
  // Hidden at first. A document's box is its client area within the frame's document area, a
  // tool's or tip's on the screen; of a band's or strip's only the size counts.
  Window(Frame& frame, WindowKind kind, std::string_view title, std::optional<Rect> clientBox,
         Procedure procedure);
  ~Window() override;

  void deliver(const Event& event) override;

  WindowKind kind() const;
  void show(Show how);
  void hide();
  void activate();
  bool visible() const;
  bool minimised() const;
  bool maximised() const;
  void setTitle(std::string_view title);
  const std::string& title() const;
  // A disabled window gets no keys, clicks or close requests.
  void enable(bool on);
  bool enabled() const;  // not called yet

  // Whether it is a band or strip that takes room in the frame, and so covers nothing.
  bool docked() const;
  // For a band, and for a strip, which takes only the height.
  void setDockedSize(Size size);

  // Puts a document, a strip or a child, hidden and without caption, into another window's client
  // area, from where its boxes then count; a strip takes the top edge. Null brings it back into the
  // frame, and so does the parent's end.
  void setParent(Window* parent);
  Window* parent() const;
  // For a host. A choice comes to it as a Command whose value is the popup's place in the bar.
  void setMenuBar(std::shared_ptr<Menu> bar);  // not called yet

  // From the next box on, each pixel is shown this many times as wide and as high. The client size
  // and all places in it go on counting the window's own pixels, of which there are fewer.
  void setZoom(double across, double down);

  Size clientSize() const;
  Point toScreen(Point inClient) const;
  Point toClient(Point onScreen) const;
  // With caption and border, in the coordinates of the constructor's box.
  Rect outerBox() const;
  void setOuterBox(Rect box);
  // The client area with the scroll bars, in the same coordinates, when neither maximised nor
  // minimised.
  Rect innerBox() const;
  static Window* at(Point onScreen);  // not called yet

  Bitmap& pixels();

  // What is invalid brings one Paint event; the region is valid again when that is dispatched, and
  // is paintRegion() for as long as the procedure runs.
  void invalidate(Rect box);
  void invalidate();
  void validate(Rect box);  // not called yet
  bool isInvalid(Rect box) const;
  const Region* paintRegion() const;
  void updateNow();
  // Moves the pixels within the box, and what is invalid there; what is uncovered is invalid.
  void scroll(Rect box, int dx, int dy);

  // A bar whose page covers its total is hidden.
  void setScrollBar(Axis axis, int position, int page, int total);
  // Where an input method shows what is being composed.
  void setCaretPlace(Rect box);
  // Lets the desktop compose characters. While it does not, dead keys come as they are pressed.
  void setComposing(bool on);

  // For this layer only: a control of a dialog.
  Window(QWidget& dialog, Rect box);
  struct Native;
  Native& native() const { return *native_; }

 private:
  std::unique_ptr<Native> native_;
};

}  // namespace platform

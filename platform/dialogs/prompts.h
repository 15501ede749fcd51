// The system's own questions to the user. Each waits for its answer; windows repaint meanwhile.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

namespace platform {

class Bitmap;

// A warning asks before something is lost, so that Return presses its Cancel.
enum class BoxIcon { None, Error, Warning, Information, Question };
enum class BoxButtons { Ok, OkCancel, YesNo, YesNoCancel };
enum class Answer { None = 0, Ok = 1, Cancel = 2, Yes = 6, No = 7 };

struct MessageBox {
  std::string text;
  std::string caption;
  BoxIcon icon = BoxIcon::Information;
  BoxButtons buttons = BoxButtons::Ok;
  int id = 0;                             // of the message shown, by which tests know it
  std::shared_ptr<const Bitmap> picture;  // below the text
};
Answer ShowMessageBox(const MessageBox& box);

struct FileFilter {
  std::string name;     // "Notebook (.vdn)"
  std::string pattern;  // "*.vdn"

  friend bool operator==(const FileFilter&, const FileFilter&) = default;
};

struct FileQuestion {
  std::string title;
  std::string folder;
  std::string name;
  std::vector<FileFilter> filters;
  std::string defaultExtension;  // without its dot; added to a name that has none
};
std::optional<std::string> AskFileToOpen(const FileQuestion& question);
std::optional<std::string> AskFileToSave(const FileQuestion& question);

std::optional<Rgb> AskColor(std::string_view caption, Rgb preset);

class PrintSetup;
enum class PrintQuestion { PageSetup, Print };
// False, and the setup unchanged, when the user cancels.
bool AskPrintSetup(PrintSetup& setup, PrintQuestion which);

}  // namespace platform

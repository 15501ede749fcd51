#include "notebook/files/starters.h"

#include <algorithm>
#include <array>

#include "engine/terms/host.h"
#include "notebook/files/files.h"
#include "notebook/notebook_calls.h"
#include "platform/text_encoding.h"
#include "portable/runtime/error.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/ports/sketch.h"

namespace {

constexpr int kItemHeight = 16;
constexpr std::size_t kPrefixLength = 2;  // as in "a) Algebra"
constexpr std::string_view kHiddenExtensions[] = {".vdn", ".vdp", ".html", ".htm",
                                                  ".qt",  ".mov", ".ram",  ".rm"};

struct Level {
  std::vector<std::string> entries;
  std::string remembered;  // the name chosen last time
  oListBox* list = nullptr;
};

std::array<Level, kStarterLevels> gLevels;
std::string gChosenPath;

// Empty when there is none.
std::string StartersFolder() {
  const std::string path = oFindProgramFile("Starters");
  return oFileTypeOfPath(path) == FileKind::Folder ? path + '/' : "";
}

bool CanStart(const std::string& path) {
  const char kind = oFileTypeOfPath(path);
  return kind == FileKind::Notebook || kind == FileKind::PluginNotebook ||
         kind == FileKind::Stationery || kind == FileKind::Text ||
         (kind != FileKind::Folder && IsWebPage(path));
}

bool IsFolder(const std::string& path) { return oFileTypeOfPath(path) == FileKind::Folder; }

std::string SortKey(const std::string& path) {
  std::string key = CopyFileNamePart(path);
  for (char& c : key) c = c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
  return key;
}

int RememberedIndex(const Level& level) {
  const auto found =
      std::ranges::find(level.entries, level.remembered,
                        [](const std::string& path) { return CopyFileNamePart(path); });
  return found == level.entries.end() ? -1 : int(found - level.entries.begin());
}

// The dialog opens on the entries chosen last time.
void ListRememberedLevels(const std::string& folder) {
  ClearStarterLevels(0);
  gChosenPath.clear();
  ListStarterLevel(folder, 0);
  for (int level = 0; level < kStarterLevels; ++level) {
    const int index = RememberedIndex(gLevels[level]);
    if (index < 0) break;
    gChosenPath = gLevels[level].entries[index];
    if (level + 1 < kStarterLevels && IsFolder(gChosenPath))
      ListStarterLevel(gChosenPath + '/', level + 1);
  }
}

}  // namespace

bool IsWebPage(std::string_view path) {
  const std::string_view extension = FileExtensionOf(path);
  return oSameTextNoCase(extension, ".html") || oSameTextNoCase(extension, ".htm");
}

void StartFromStarter() {
  const std::string folder = StartersFolder();
  if (folder.empty() || oCatchError([&] { ListRememberedLevels(folder); }) != Message::None) {
    gEngineHost.showError(Message::NoStartersFolder);
    NewNotebookFromTemplate();
    return;
  }
  const int code = gNotebookCalls.runChooseStarterDialog();
  ClearStarterLevels(0);
  for (Level& level : gLevels) level.list = nullptr;

  if (code <= kStarterCancelled)
    UpdateNotebookMenus();
  else if (code == kStarterBlank)
    NewNotebookFromTemplate();
  else if (code == kStarterOpenOther)
    AskAndOpenNotebook();
  else
    OpenNotebookByName(std::string(gChosenPath), OpenMode::AsUntitledCopy);
}

void OpenStarterLibraryFolder() {
  const std::string folder = StartersFolder();
  if (folder.empty()) oRaiseError(Message::NoStartersFolder);
  gNotebookCalls.openInShell(folder);
}

void ListStarterLevel(const std::string& folder, int level) {
  std::vector<std::string>& entries = gLevels[level].entries;
  entries = oListFolderFiles(folder, FileKind::Folder);
  // The unknown kind matches every file.
  std::ranges::move(oListFolderFiles(folder, FileKind::Unknown), std::back_inserter(entries));
  std::ranges::stable_sort(entries, {}, SortKey);
}

void ClearStarterLevels(int firstLevel) {
  for (int level = firstLevel; level < kStarterLevels; ++level) gLevels[level].entries.clear();
}

const std::vector<std::string>& StarterEntries(int level) { return gLevels[level].entries; }

bool ChooseStarterEntry(int level, int index) {
  ClearStarterLevels(level + 1);
  for (int lower = level + 1; lower < kStarterLevels; ++lower) gLevels[lower].remembered.clear();
  gChosenPath.clear();
  if (index < 0 || index >= std::ssize(gLevels[level].entries)) return false;

  gChosenPath = gLevels[level].entries[index];
  gLevels[level].remembered = CopyFileNamePart(gChosenPath);
  if (!IsFolder(gChosenPath) && !CanStart(gChosenPath)) gNotebookCalls.beep();
  if (IsFolder(gChosenPath) && level + 1 < kStarterLevels)
    ListStarterLevel(gChosenPath + '/', level + 1);
  return CanStart(gChosenPath);
}

std::string StarterDisplayName(std::string_view path) {
  std::string name = CopyFileNamePart(path);
  if (name.size() >= kPrefixLength && name[1] == ')')
    name.erase(0, kPrefixLength + (name[kPrefixLength] == ' '));
  const std::string extension(FileExtensionOf(name));
  if (std::ranges::any_of(kHiddenExtensions, [&](std::string_view known) {
        return oSameTextNoCase(known, extension);
      }))
    name.resize(name.size() - extension.size());
  std::ranges::replace(name, '_', ' ');
  return name;
}

oListBox* MakeStarterTopicList(int control, int level) {
  Level& shown = gLevels[level];
  shown.list =
      &NewDlgListBox(control, int(shown.entries.size()), RememberedIndex(shown), kItemHeight,
                     [level](oListBox& list, int index) { DrawStarterItem(list, index, level); });
  EnableStartForChosenStarter();
  return shown.list;
}

void DrawStarterItem(oWidget& widget, int index, int level) {
  const std::vector<std::string>& entries = gLevels[level].entries;
  if (index < 0 || index >= std::ssize(entries)) return;
  const auto prefixOf = [&](int i) {
    return CopyFileNamePart(entries[i]).substr(0, kPrefixLength);
  };
  if (index > 0 && prefixOf(index).ends_with(')') && prefixOf(index) != prefixOf(index - 1))
    widget.fillRect({0, 0, widget.bounds.right, 1}, sketch::kHairline);
  const int height = widget.bounds.height();
  widget.drawString(platform::FromUtf8(StarterDisplayName(entries[index])), oGuiFont(), height / 4,
                    3 * height / 4);
}

void StarterTopicChanged(int level) {
  const bool startable = ChooseStarterEntry(level, gLevels[level].list->selectedItem());
  for (int lower = level + 1; lower < kStarterLevels; ++lower) {
    gLevels[lower].list->selectItem(-1);
    gLevels[lower].list->setItemCount(int(gLevels[lower].entries.size()));
  }
  EnableStartForChosenStarter();
  if (startable && gListBoxDoubleClicked) gDialogResult = kDialogAccepted;
}

void EnableStartForChosenStarter() { oEnableDlgItem(kOkButton, CanStart(gChosenPath)); }

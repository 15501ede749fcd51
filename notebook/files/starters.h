// The starter library: ready-made notebooks in up to three levels of folders, and what its dialog
// needs of them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class oListBox;
class oWidget;

inline constexpr int kStarterLevels = 3;
// Such an entry is shown in the browser.
bool IsWebPage(std::string_view path);

// How the dialog ends; any other code starts the chosen notebook.
inline constexpr int kStarterCancelled = 0;
inline constexpr int kStarterBlank = 2;
inline constexpr int kStarterOpenOther = 4;

void StartFromStarter();
void OpenStarterLibraryFolder();

void ListStarterLevel(const std::string& folder, int level);
void ClearStarterLevels(int firstLevel);
// Full paths, sorted by name.
const std::vector<std::string>& StarterEntries(int level);  // not called yet
// Remembers the entry, lists a folder into the next level and empties those below. Answers whether
// the entry can be started.
bool ChooseStarterEntry(int level, int index);
// The file's name without its ordering prefix and extension.
std::string StarterDisplayName(std::string_view path);

oListBox* MakeStarterTopicList(int control, int level);
void DrawStarterItem(oWidget& widget, int index, int level);
void StarterTopicChanged(int level);
void EnableStartForChosenStarter();

// The program: its start, its loop and its end.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

class CQVApp {
 public:
  CQVApp() = default;
  CQVApp(const CQVApp&) = delete;
  // A notebook that still refuses to close leaves a recovery copy.
  ~CQVApp();

  // Opens the frame and the first notebooks; false when the process must end at once.
  bool fInitApplication(std::span<const std::string> arguments);
  // Until a quit is requested.
  void Run();

  void ParseCommandLine(std::span<const std::string> arguments);
  void QueueFileToOpen(const std::string& name);
  // Whether another instance has taken the queued files over.
  bool FindRunningInstance();
  // A new notebook when none of them opens.
  void OpenPendingFiles();
  // An empty name is a new notebook. Shows what goes wrong.
  bool OpenDocumentFile(const std::string& name);

  std::vector<std::string> filesToOpen;
  bool wantsSetup = false;  // a place in the desktop's applications menu
  // Nothing carries calls between processes here, so only such a container can be served.
  bool containerInProcess = false;

 private:
  bool AgreeToEndSession() const;

  uint32_t classRegistration_ = 0;
  bool started_ = false;
  bool waiting_ = false;  // for events, with no command under way
};

// By the ids of their texts; there is no window yet to show them in.
enum class StartFailure { NoDisplay = 930, NoEmbedding = 931 };
void ReportOnTerminal(StartFailure failure);

// While set, the program does not end for lack of documents.
inline bool gStartingUp = true;

// Leaves a copy of each changed notebook, for when the process is about to end. A failure goes to
// the terminal, since nobody would close its box.
void RescueNotebooks();

// Asks every window to close, the floating ones last; when all agree, the main loop ends. With
// `saving` nobody is asked, and each notebook leaves a recovery copy.
bool RequestQuit(bool saving);
void SetQuitRequested();

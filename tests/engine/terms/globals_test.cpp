// A global that a command leaves changed can alter the next result, or a recompute. So each one in
// the engine and the commands is a Transient, a PerComputation, or is listed here with its excuse.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <set>
#include <string>

namespace {

// clang-format off
const std::set<std::string> kHarmlessGlobals = {
    // They describe the current notebook.
    "gCurrentNotebookRoot", "gDeclarationsChanged", "gDefaultEngineOptions", "gEngineHost",
    "gEngineOptions", "gNameContextTheory", "gNamesDirty",
    // Only a scope object changes them, inside one computation.
    "gAllowDefaultIncrement", "gDeclarationCheckOn", "gEvalLocals", "gEvalMode", "gExpandAllLevels",
    "gExpandStepCount", "gFullResolution", "gIntegrationLevel", "gMainVariable", "gMemoSession",
    "gNewtonActive", "gOldPrecedence", "gReplayingDerivation", "gResolvingQuietly",
    "gRoundingProbe", "gShaker", "gShapeProbe", "gTermInEvaluation", "gValuelessParts",
    "gValueStack",
    // Written before they are read, or no part of a result.
    "gCells", "gErrorTerm", "gFirstDifference", "gKeptErrorTerm", "gLastMatch", "gLastShownMessage",
    "gLiveHandles", "gHandleCeiling", "gLiveBytes", "gPeakBytes", "gSpareChunks",
    "gSettled", "gSourcesAppended",
    // Meant to last: the random numbers, and "Don't Ask Again", whose answers each step records.
    "gRandomSeed", "gCubicAnswer", "gExpandAnswer", "gPartialFractionAnswer", "gQuarticAnswer",
    // The developers' test mode, which lasts too.
    "gPlaceholderDropArmed",
};
// clang-format on

// The name of the changeable global that the line defines without a safeguard; else empty.
std::string UnguardedGlobal(const std::string& line) {
  static const std::regex definition(R"(^[a-zA-Z][^(=/]*[ *&](g[A-Z]\w*)(;| =|\[|\{))");
  static const std::regex guarded(R"(\b(const|constexpr|extern|Transient|PerComputation)\b)");
  std::smatch found;
  if (!std::regex_search(line, found, definition) || std::regex_search(line, guarded)) return {};
  return found[1];
}

TEST(Globals, NoneOutlivesItsCommandUnawares) {
  namespace fs = std::filesystem;
  int excused = 0;
  for (const char* room : {"engine", "commands"}) {
    for (const fs::path& file :
         fs::recursive_directory_iterator(fs::path(TESTS_FOLDER "/..") / room)) {
      if (!fs::is_regular_file(file)) continue;
      std::ifstream source(file);
      for (std::string line; std::getline(source, line);) {
        const std::string name = UnguardedGlobal(line);
        if (kHarmlessGlobals.contains(name))
          ++excused;
        else if (!name.empty())
          ADD_FAILURE() << file << ": pass " << name << " as an argument, or make it a Transient";
      }
    }
  }
  EXPECT_GT(excused, 0) << "the sources were not found";
}

}  // namespace

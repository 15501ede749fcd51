// A notebook in a real window without a screen, typed into by command codes.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/terms/payload.h"
#include "notebook/file_view.h"
#include "platform/testing/testing.h"
#include "portable/runtime/poll.h"
#include "portable/ui/ports/pixmap.h"
#include "view/executor.h"

class ViewTest : public testing::Test {
 protected:
  void SetUp() override;
  // Closes all notebooks, and fails when a term is left over.
  void TearDown() override;

  static void Open(const std::string& records, const std::string& preferences = "");
  static void OpenFile(const std::string& name);

  // Characters, and commands by name or in hexadecimal between angle quotes: "x^2«Left»«4304»".
  static void Keys(std::string_view keys);
  // Child numbers from the statement with that index down.
  static Term At(int index, const std::vector<int>& path = {});
  // In the linear notation, whose word Group stands for typed brackets.
  static std::string Formula(int index);
  // Each statement as its kind, level and first formula.
  static std::string Outline();
  // The selected terms: "x" whole, "x@1" a caret, "x@0:2" a range, "x@before", "x@after".
  static std::string Selection();

  static BoxRect BoxOf(Term term);
  static BoxPoint MiddleOf(Term term);
  void Click(BoxPoint point, platform::Modifiers modifiers = {});
  void Drag(BoxPoint from, BoxPoint to);
  void Mouse(platform::EventKind kind, BoxPoint point, platform::Modifiers modifiers = {});

  // The top left part of the window once it has been painted; and an area painted on its own.
  std::vector<std::uint8_t> WindowPixels();
  static std::unique_ptr<oPixMap> Picture(const BoxRect& area);

  std::optional<platform::testing::Driver> driver_;
  static inline std::vector<Message> shown_;
  static inline std::uint32_t now_ = 0;  // milliseconds, which only a test moves

 private:
  const ScopedSet<std::uint32_t (*)()> clock_{gTickSource, [] { return now_; }};
  std::size_t handlesBefore_ = 0;
};

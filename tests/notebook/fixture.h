// Notebooks without a window, written and compared as their records.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/terms/build.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/error.h"

class NotebookTest : public testing::Test {
 protected:
  void SetUp() override;
  // Closes all notebooks, and fails when a term is left over.
  void TearDown() override;

  // A file with these records. The names of `kNames` are declared at its end.
  static std::string FileOf(const std::string& records);
  static Notebook& Open(const std::string& records);
  // The current notebook's records without those declarations and without raw blocks.
  static std::string Records();
  static std::string FileText();

  // A statement of the root, from 0; then a child of it, a child of that, and so on.
  static Term At(int index, const std::vector<int>& path = {});
  static Term Parse(const std::string& text);
  static void Select(Term term, int code = kSelectWhole);
  // Replaces a statement's formula as the editor would.
  static void Edit(Term statement, const std::string& formula);
  // Makes a conclusion as the Compute commands do, of the formula or a part of it.
  static Term Compute(Term statement, DerivationCode code, const std::vector<int>& path = {});
  static void Idle();

  std::string PathOf(const std::string& name) const { return folder_ + name; }

  std::vector<Message> shown_;
  std::string clipboard_;
  int beeps_ = 0;
  int stepsRun_ = 0;
  std::string folder_;

 private:
  std::size_t handlesBefore_ = 0;
};

#define EXPECT_RAISES(statement, id) EXPECT_EQ(oCatchError([&] { statement; }), Message::id)

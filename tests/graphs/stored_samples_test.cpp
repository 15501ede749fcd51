// Notebooks and copies that keep the samples of their graphs.
#include <gmock/gmock.h>

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/options.h"
#include "engine/terms/term_text.h"
#include "graphs/graph_display.h"
#include "graphs/graph_node.h"
#include "graphs/making/graph_command.h"
#include "graphs/making/plot_terms.h"
#include "graphs/plots/sample_buffer.h"
#include "notebook/cascade/cascade.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/paste.h"
#include "notebook/tree.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/ports/pix_cache.h"
#include "tests/driver/program.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// Each test builds one graph with graphOf, then saves, reopens or copies it. graph(), formula()
// and dataPlot() look their terms up afresh at each call, because open() discards the notebook
// that held the earlier ones.
class StoredSamples : public testing::Test {
 protected:
  void graphOf(std::string_view text, GraphType type) {
    DiscardNotebook(gCurrentNotebook);
    program.code(Command::NewNotebook);
    gCurrentPrefs->graphSaving = kGraphCachesInFiles | kGraphCachesInCopies;
    const Term statement = NewAssumption(ParseTermText(text).term);
    InsertStatementIntoContainer(statement, gCurrentNotebookRoot);
    SelectOnly(statement);
    // The answer must be waiting before the graph command runs, since the dialog comes up inside
    // that command. A linear graph gets none.
    if (type != GraphType::Linear)
      program.driver.answerDialog(int(DialogId::GraphVariables3), kOkButton);
    GraphSelectedExpressions(GraphMode::NewGraph, type);
    // A file rounds the view, which moves a few pixels once.
    open(saved());
  }

  static Term graph() { return FindFirstGraph(gCurrentNotebookRoot); }
  // Relies on the graph standing directly after its formula among the children of the root.
  static Term formula() { return Child(gCurrentNotebookRoot, IndexInParent(graph()) - 1); }
  static Term dataPlot() { return LastChild(graph()); }

  static std::vector<std::uint8_t> drawnPixels() {
    RedrawGraph(graph());
    return PixCacheLookup(graph())->readPixels();
  }
  static std::string saved() {
    StringStream out;
    WriteNotebookText(out, nullptr, *gCurrentNotebook, "a.vdn");
    return out.text;
  }
  static void open(std::string_view text) {
    DiscardNotebook(gCurrentNotebook);
    InstallNotebook(ReadNotebook(text), "a.vdn");
  }

  Program program;
};

TEST_F(StoredSamples, GiveTheSamePictureAndStillFollowTheFormula) {
  for (const auto& [text, type] : {std::pair("y=x*sin(5*x)", GraphType::Linear),
                                   {"z=x*y", GraphType::Illuminated},
                                   {"z=x*y", GraphType::Contour}}) {
    SCOPED_TRACE(text);
    graphOf(text, type);
    const auto pixels = drawnPixels();
    open(saved());
    // Checked before the next drawing, so the buffer can only come from the text just read.
    ASSERT_TRUE(SampleBufferOf(dataPlot()));
    EXPECT_TRUE(drawnPixels() == pixels);
    EXPECT_THAT(saved(), HasSubstr("\n%s 0 "));

    // Turns x*y into x*y + x, and the sine curve likewise. Both operands are copies, since right
    // itself is what gets replaced.
    const Term right = Child(StatementBody(formula()), 1);
    ReplaceTermInParent(right, MakeSum(CopyTerm(right), CopyTerm(Child(right, 0))));
    NoteStatementEdited(formula());
    EXPECT_FALSE(drawnPixels() == pixels);

    gCurrentPrefs->graphSaving = 0;
    EXPECT_THAT(saved(), Not(HasSubstr("\n%s ")));
  }
}

TEST_F(StoredSamples, AreDroppedWhenDamaged) {
  graphOf("z=x*y", GraphType::Illuminated);
  const auto pixels = drawnPixels();
  const std::string good = saved();
  // The start of the sample record with its first eight digits. Each variant below spoils one
  // thing: the numbers in the first line, the leading digits, how many there are, or a z among
  // them.
  const std::string head = "%s 0 17448\n21000000";
  const std::size_t at = good.find(head);
  ASSERT_NE(at, good.npos);
  for (const char* damaged :
       {"%s 0 17449\n21000000", "%s 0 17448\n22000000", "%s 0 17448\n2100", "%s 0 17448\nFFFFFF7F",
        "%s 0 17448\n2100000z", "%s 7 17448\n21000000", "%s x\n21000000"}) {
    SCOPED_TRACE(damaged);
    open(std::string(good).replace(at, head.size(), damaged));
    // No buffer is left, yet the picture is unchanged, so the samples are computed again from the
    // formula.
    EXPECT_FALSE(SampleBufferOf(dataPlot()));
    EXPECT_TRUE(drawnPixels() == pixels);
  }
}

TEST_F(StoredSamples, AreCopiedOnlyWithWhatTheyWereMadeFrom) {
  graphOf("z=x*y", GraphType::Illuminated);
  drawnPixels();
  // Reads the copied text back and asks whether the first grid point is marked as computed, which
  // shows that the samples travelled along.
  const auto isCopiedWithPoints = [] {
    const OwnedTerm copies = ReadTheoryText(NotebookTextOfSelectedStatements());
    return SurfaceGrid(LastChild(LastChild(copies))).point(0, 0).has(PointBit::Computed);
  };
  SelectOnly(graph());
  EXPECT_FALSE(isCopiedWithPoints());
  SelectOnly(formula());  // with the graph that is indented under it
  EXPECT_TRUE(isCopiedWithPoints());
}

}  // namespace

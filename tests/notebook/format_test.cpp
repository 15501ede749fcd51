/*
 * Checks the text format in both directions, mostly by reading a file and comparing what is
 * written back. One sample with many kinds of records must return unchanged, and is then cut
 * short, altered and damaged at random. Plain reading refuses damage with DamagedNotebook and
 * leaves the line in gErrorDetail, whereas reading with `true` as second argument keeps what it
 * can and turns bad records into comments. Settings that are merely out of range are mended in
 * both ways of reading.
 */
#include <random>

#include "boxes/document.h"
#include "engine/numeric/tables/table.h"
#include "fixture.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"

namespace {

using Format = NotebookTest;

// The numbers in `<5 4>` count records from 1, so the conclusion rests on `x^2 + 1` and `x = 3`,
// which give 10. The `~` at the end of a line and the space that begins the next one mark a
// continuation, and they too must come back as they are.
const std::string kEverything = R"x(Quorvane ~v 300 200 "" "\C3\9Cber \22all\22"
~w 40 40 640 480 420 160 0 16
~f face="Liberation Serif" paletteKind=1 displayDigits=10 axisColour=#FF8000 tolerance1=1e-06
~M
~Qc (99 300)
%e
]|Expr|[P!!(wDeclarations;).]|[
~V1 (2 0) : x
~Vh (1 1) : \B9
~Aw : x = 3
~Ak : x^2 + 1
~C1 <5 4> : x^2 + 1 = 10
%d
b/^ !   }
$&!  c#T"!c"L"_c/__c/__ }
^ _
~H (3) : sin(2*?a) ; 2*sin(?a)*cos(?a)
~I (2) : x
~N (0.5 0.25 0 1) : ?
%t 1
1.5
~B
~T
~N (0 1 1 0) : ?
%t 2
1	2
?	-3
~Ag : [1, 2; 3, 4] = 100000 + 200000 + 300000~
 + 400000 + Zorb(2.5)
~@
~@
)x";

// `old` must occur in the text: otherwise find returns npos and replace throws, so a pattern that
// no longer fits cannot pass unnoticed.
std::string Replaced(std::string text, const std::string& old, const std::string& fresh) {
  return text.replace(text.find(old), old.size(), fresh);
}

TEST_F(Format, EveryKindOfRecordComesBackToTheByte) {
  Notebook& notebook = *InstallNotebook(ReadNotebook(kEverything), "");
  EXPECT_EQ(FileText(), kEverything);
  EXPECT_FALSE(notebook.dirty);
  // In the file, bytes stand as a backslash and two hex digits: `\C3\9C` is Ü in UTF-8 and `\22` a
  // quotation mark.
  EXPECT_EQ(notebook.title, "Über \"all\"");
  EXPECT_EQ(notebook.prefs.axisColour, 0xFF8000);
  // Statement 3 is `x = 3`. With 4 in its place the conclusion has to become 4^2 + 1 = 17.
  Edit(At(3), "x = 4");
  Idle();
  EXPECT_NE(Records().find("x^2 + 1 = 17"), std::string::npos);

  std::string withReturns;
  // Line ends of two characters and text behind the closing `~@` are accepted, and neither is
  // written back.
  for (char c : kEverything) withReturns += c == '\n' ? "\r\n" : std::string(1, c);
  InstallNotebook(ReadNotebook(withReturns + "trailing text"), "");
  EXPECT_EQ(FileText(), kEverything);
}

TEST_F(Format, ALargeTableLeavesTheNextRecordsAlone) {
  std::string values;
  for (int i = 0; i < 1000; ++i) values += std::to_string(i) + '\n';
  // The values have lines of their own without a `~`, so Records shows just the table's first
  // line.
  Open("~N (0 1 0 0) : ?\n%t 1000\n" + values + "~A : 1\n~A : 2\n");
  EXPECT_EQ(TableCells(At(0)).back(), 999);
  EXPECT_EQ(Records(), "~N (0 1 0 0) : ?\n~A : 1\n~A : 2\n");
}

TEST_F(Format, NoCutFileOpens) {
  EXPECT_RAISES(ReadNotebook(""), EmptyFile);
  // The longest cut still lacks `@` and the newline. A file without its last newline only is not
  // tried, as its `~@` would be complete.
  for (std::size_t size = 1; size < kEverything.size() - 1; ++size) {
    const std::string cut = kEverything.substr(0, size);
    EXPECT_RAISES(ReadNotebook(cut), DamagedNotebook) << size;
    // Forcing needs at least the `~v` of the first line; with a shorter start it may refuse as
    // well.
    if (size > kEverything.find("~v") + 1) {
      EXPECT_RAISES(ReadNotebook(cut, true), None) << size;
    }
  }
}

TEST_F(Format, DamageIsNamedByItsLine) {
  std::string deep;
  for (int i = 0; i <= kDeepestNesting; ++i) deep = "~T\n" + deep + "~@\n";
  // The lines are counted in the whole file, where the first record has number 5. An error in a
  // record's raw block is reported at the line of the record itself, as with the table that
  // announces two values and has one.
  const std::pair<std::string, int> cases[] = {
      {"~A : x = = 3\n", 5},
      {"~A : 1\n~E : 1\n", 6},
      {"~A : 1 ; 2\n", 5},
      {"~A (1) : 1\n", 5},
      {"~A300 : 1\n", 5},
      {"~A <1> : 1\n", 5},
      {"~A : 1\nstray\n", 5},
      {"~A : " + std::string(600, '-') + "1\n", 5},
      {"~V (2) : p\n", 5},
      {"~C <1> : 1\n%d\n^ _\n", 5},
      {"~C <0> : 1\n%d\n^ _\n", 5},
      {"~C <99> : 1\n%d\n^ _\n", 5},
      {"~A : 1\n~C <1> : 1\n", 6},
      {"~A : 1\n~C <1> : 1\n%d\n!f!_____ }\n", 6},
      {"~N (0 1 0 0) : ?\n%t 2000000000\n1\n", 5},
      {"~N (0 1 0 0) : ?\n%t 2\n1\n~A : 2\n", 5},
      {"~Q (99 432)\n%e\n]|Expr|[P!!(wcut\n", 5},
      {"~N (0 1 0 0) : ?\n%t 1\n1x5\n", 5},
      {"~M\n", 5},
      {"~@\n", 5},
      {deep, 5 + kDeepestNesting},
  };
  for (const auto& [records, line] : cases) {
    SCOPED_TRACE(records.substr(0, 60));
    const std::string file = FileOf(records);
    EXPECT_RAISES(ReadNotebook(file), DamagedNotebook);
    // Read before the forced reading below, which meets the same damage again.
    EXPECT_EQ(gErrorDetail, "Line " + std::to_string(line));
    EXPECT_RAISES(ReadNotebook(file, true), None);
  }
}

TEST_F(Format, SettingsOutOfRangeAreMended) {
  const std::string file = Replaced(
      FileOf("~V (9 12345) : p\n~H (nan) : 1 ; 2\n"), "~f",
      "~f mainSize=1e30 smallestSize=50 returnCommand=30053 tolerance1=-1 face=\"\" new=\"a b\" "
      "blankSlots=1 other=3");
  InstallNotebook(ReadNotebook(file), "");
  // The pattern holds the complete `~f` line: 1e30 has become 127 and 50 has become 9, and the
  // other settings, unusable or unknown, are not written.
  EXPECT_NE(FileText().find("\n~f mainSize=127 smallestSize=9\n"), std::string::npos);
  EXPECT_EQ(Records(), "~V (2 0) : p\n~H (1) : 1 ; 2\n");

  // Another number in the first line does not stop the reading. It only shows a message, which the
  // fixture collects in shown_.
  ReadNotebook(Replaced(file, "300 200", "400 400"));
  ReadNotebook(Replaced(file, "300 200", "150 150"));
  EXPECT_EQ(shown_, (std::vector{Message::NotebookTooNew, Message::NotebookTooOld}));
}

TEST_F(Format, AbsurdSettingsOfGraphsAndPlotsBecomeUsable) {
  const NotebookData data =
      ReadNotebook(FileOf("~G (0 0 1e99 -5 3 77 99 0 0) : ? ; ? ; ? ; ? ; ?\n"
                          "~L (1 21249 #123456) : ? ; ?\n%s 0 2\nABCD\n"
                          "~L (18178 #123456) : ? ; ?\n~@\n"));
  // The data are never installed, so Records, which writes the current notebook, cannot be used
  // here. In the result 1e99 has come down to 8000 and -5 has gone up to 16.
  StringStream out;
  WriteNotebookTerm(out, BodyStatements(data.root).front(), false, {});
  EXPECT_EQ(WithoutContinuations(out.text),
            "~G (0 0 8000 16 3 1 12 4 10) : ? ; ? ; ? ; ? ; ?\n"
            "~L (18177 21249 #123456) : ? ; ?\n~L (18178 21252 #123456) : ? ; ?\n~@\n");
  // Mending is for values. Records with the wrong number of values or formulas are still refused.
  for (const char* records : {"~G (0 0 99 99) : ? ; ? ; ? ; ? ; ?\n~@\n",
                              "~G (0 0 99 99 0 1 5) : ? ; ?\n~@\n", "~L (1 2 3 4) : ? ; ?\n"})
    EXPECT_RAISES(ReadNotebook(FileOf(records)), DamagedNotebook);
}

TEST_F(Format, ForcingKeepsDamagedRecordsAsComments) {
  // The file holds one `~@` too many in the middle, and the call below cuts off the last one, so
  // forcing has to cope with both.
  const std::string file =
      FileOf("~A : x = = 3\n~C <1> : 2\n%d\n^ _\n~T junk\n~A : 4\n~@\n~@\n~A : 5\n");
  Notebook& notebook =
      *InstallNotebook(ReadNotebook(file.substr(0, file.size() - 3), true), "a.vdn");
  // The first record becomes a comment, so the conclusion that names it as source becomes the
  // assumption `2`. `~T junk` still opens a theory, with a comment inside for the line that could
  // not be read.
  EXPECT_EQ(Records(), "~Q (99 432)\n~A : 2\n~T\n~Q (99 432)\n~A : 4\n~@\n~A : 5\n");
  EXPECT_EQ(TextRuns(*CommentRecordOf(At(0))->text),
            (std::vector<std::string>{"~A", ":", "x", "=", "=", "3"}));
  // Without a path, the forced notebook is no longer tied to the damaged file, and being dirty it
  // counts as unsaved.
  EXPECT_TRUE(notebook.dirty && notebook.path.empty());
  EXPECT_RAISES(ReadNotebook(FileText()), None);

  // The unreadable line becomes a comment in front of the other statements, so their numbers rise
  // by one and `<5 4>` is written as `<6 5>`.
  InstallNotebook(ReadNotebook(Replaced(kEverything, "~w", "~?"), true), "");
  EXPECT_NE(Records().find("~Ak : x^2 + 1\n~C1 <6 5> :"), std::string::npos);
}

// Whatever opens can be recomputed, saved and opened again.
TEST_F(Format, RandomDamageNeverCrashes) {
  // The fixed seed makes a failing round repeat in each run.
  std::mt19937 random(5);
  for (int round = 0; round < 1500; ++round) {
    std::string file = kEverything;
    // The first 30 bytes stay as they are, so that the damage falls behind the start of the first
    // line. Odd rounds write a random byte, and even rounds copy one from elsewhere in the file,
    // which more often gives text that still looks like a record.
    for (int hits = 1 + random() % 3; hits > 0; --hits)
      file[30 + random() % (file.size() - 30)] =
          round % 2 ? char(random()) : file[random() % file.size()];
    Notebook* notebook = nullptr;
    // A refused file is a good outcome too: the error is caught, `notebook` stays null and the
    // round ends.
    oCatchError([&] { notebook = InstallNotebook(ReadNotebook(file, round % 3 == 0), ""); });
    if (!notebook) continue;
    ForEachStatement(notebook->root, MarkConclusionStale);
    Idle();
    EXPECT_RAISES(ReadNotebook(FileText()), None) << file;
    DiscardNotebook(notebook);
  }
}

}  // namespace

/*
 * Checks tables of equally spaced numbers that serve as functions: reading between entries,
 * editing cells, taking in text, saving, Fourier transforms and the integration of differential
 * equations. The cells are one flat array of doubles in which a complex entry takes two
 * neighbours, real part first, and NaN marks a missing value. Text from elsewhere passes through
 * ReadableCells, which settles separators, decimal signs and gaps, and then through
 * NewTableFromText, which decides on columns and domain. Comparing the flat array shows at once
 * where a value went and what is missing.
 */
#include "engine/numeric/tables/table.h"
#include "engine/numeric/tables/decimal_signs.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>

#include "engine/numeric/evaluator.h"
#include "engine/numeric/tables/fourier.h"
#include "engine/numeric/tables/ode.h"
#include "engine/numeric/tables/table_text.h"
#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/runtime/poll.h"
#include "tests/support/test_root.h"

namespace {

using testing::DoubleNear, testing::ElementsAre, testing::IsNan, testing::Pointwise;
using Values = std::vector<double>;

// The cells are copied, so the result outlives a temporary table passed in as an OwnedTerm.
Values Cells(Term table) { return {TableCells(table).begin(), TableCells(table).end()}; }

class Tables : public testing::Test, protected TestRoot {
 protected:
  // The result arrives on the value stack, so the scope must stay open until PopReal has taken it.
  static double readAt(Term table, double x) {
    const EvalScope scope;
    EvaluateTableAt(OwnedTerm(NewRealTerm(x)), table);
    return PopReal();
  }
  // These calls depend on each other: the text goes to the cell selected before, and the commit
  // makes the entry count.
  static void enter(Term table, int cell, const char* text) {
    SelectTableCell(table, cell);
    SetTableCellText(table, text);
    CommitTableCellEdit(table);
  }
  static Message read(Term table, std::string_view text, std::optional<int> limit = {}) {
    oIMemoryStream in(text);
    return oCatchError([&] { ReadTableValues(table, in, limit); });
  }
  OdeSystem systemOf(std::initializer_list<const char*> equations) {
    std::vector<Term> statements;
    for (const char* text : equations) statements.push_back(assume(text));
    return CollectOdeEquations(statements);
  }
};

TEST_F(Tables, InterpolateWithTheNeighboursThatAreThere) {
  const OwnedTerm cubes(NewRealTable(0, 1, Values{0, 1, 8, 27, 64}));
  // Inside, four neighbours give a cubic, so 2.5 yields exactly 2.5^3. At either end only three
  // are left: the parabola through 0, 1 and 8 is 3x^2 - 2x, which is -0.25 at 0.5.
  const double cases[][2] = {{2.5, 15.625}, {0.5, -0.25}, {3.5, 43.25}, {4, 64}};
  for (const auto& [x, y] : cases) EXPECT_EQ(readAt(cubes, x), y) << x;
  for (const double outside : {4.001, -0.1, 1e300}) EXPECT_THAT(readAt(cubes, outside), IsNan());
  // With both outer neighbours missing, only 1 and 8 remain around 1.5, and a straight line
  // between them gives 4.5.
  TableCells(cubes)[0] = TableCells(cubes)[3] = gQuietNaN;
  EXPECT_EQ(readAt(cubes, 1.5), 4.5);

  // An entry has its own digits, whatever rounding makes of its place.
  const OwnedTerm tenths(NewTableFromText("0.1 1.25\n0.2 5.123456789012345\n0.3 6.75\n"));
  EXPECT_EQ(TableOf(tenths).step, 0.1);
  // For 0.3 the place works out as 1.9999999999999998 and not 2, so interpolating there would
  // spoil the last digits.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(readAt(tenths, (i + 1) / 10.), TableCells(tenths)[i]);

  EXPECT_EQ(readAt(OwnedTerm(NewRealTable(2, 1, Values{7})), 2), 7);
  // The step may be negative: the entries stand at 2, 1 and 0, so 0 reads the third.
  EXPECT_EQ(readAt(OwnedTerm(NewRealTable(2, -1, Values{7, 8, 9})), 0), 9);
  EXPECT_THAT(readAt(OwnedTerm(NewRealTable(0, 1, 0)), 0), IsNan());
}

TEST_F(Tables, DefineTheNameInTheirLabel) {
  Term table = NewComplexTable(0, 2, std::vector<Complex>{{0, 0}, {2, 4}});
  SetChild(table, 0, ReadCaseTerm(";(f,t)").release());
  AppendChild(root(), table);
  MakeWorkingStatement(table, true, true);
  // The entries lie at 0 and 2, so f(1) is halfway between them. The label names the parameter t,
  // which is why giving t a value works as well.
  EXPECT_EQ(EvaluateToComplex(ReadCaseTerm(";(f,1)")), Complex(1, 2));
  EXPECT_EQ(EvaluateToComplex(ReadCaseTerm(")(f,=(t,2))")), Complex(2, 4));
  EXPECT_EQ(oCatchError([] { EvaluateToReal(ReadCaseTerm(";(f,m1x2(1,2))")); }),
            Message::WrongArgumentCount);
}

TEST_F(Tables, FieldsTakeOnlySensibleValues) {
  const OwnedTerm table(NewRealTable(0, 1, Values{3, -1}));
  // The fraction is cut off, leaving 5 entries. An end of 2 then spans four steps of 0.5, and the
  // two entries after that, "?" and nothing, leave the count alone.
  enter(table, TableCell::Count, "5.7");
  enter(table, TableCell::End, "2");
  EXPECT_EQ(TableOf(table).step, 0.5);
  enter(table, TableCell::Count, "?");
  enter(table, TableCell::Count, "");
  EXPECT_EQ(oCatchError([&] { enter(table, TableCell::Count, "99999999999"); }),
            Message::NumberOutOfRange);
  EXPECT_THAT(Cells(table), ElementsAre(3, -1, IsNan(), IsNan(), IsNan()));
  // The smallest and largest value are taken from the entries that are there; a NaN must not get
  // into either.
  UpdateTableRange(table);
  EXPECT_EQ(std::pair(TableOf(table).smallest, TableOf(table).largest), std::pair(-1., 3.));

  // A single entry has no interval to stretch, so a new end cannot change the step.
  enter(table, TableCell::Count, "1");
  enter(table, TableCell::End, "9");
  EXPECT_EQ(TableOf(table).step, 0.5);
}

TEST_F(Tables, KeysAppendAndDeleteEntries) {
  const OwnedTerm table(NewComplexTable(0, 1, std::vector<Complex>{{1, 2}, {3, -4}}));
  // Cell 3 is the imaginary part of the second entry and holds -4. The typed sign turns it into
  // minus infinity, and Tab goes on to cell 4, which adds an empty entry.
  SelectTableCell(table, 3);
  TypeIntoTableCell(table, kInfinitySign);
  TypeIntoTableCell(table, '\t');
  EXPECT_EQ(TableOf(table).editedCell, 4);
  EXPECT_THAT(Cells(table), ElementsAre(1, 2, 3, gNegInfinity, IsNan(), IsNan()));

  // Cell 1 is only half of the first complex entry, but deleting it removes both halves, so that
  // real and imaginary parts stay paired.
  SelectTableCell(table, 1);
  DeleteTableCell(table);
  EXPECT_EQ(TableOf(table).editedCell, TableCell::Step);
  EXPECT_THAT(Cells(OwnedTerm(CopyTerm(table))), ElementsAre(3, gNegInfinity, IsNan(), IsNan()));
  // An entry that is gone does not come back.
  SelectTableCell(table, 0);
  DeleteTableCell(table);
  TableCells(table)[0] = 7;
  // Raising the count again makes a second entry. It must be NaN, not what stood in that place
  // before the deletions.
  enter(table, TableCell::Count, "2");
  EXPECT_THAT(Cells(table), ElementsAre(7, IsNan(), IsNan(), IsNan()));
}

TEST_F(Tables, TextKeepsEveryValue) {
  const OwnedTerm table(
      NewComplexTable(0, 1, std::vector<Complex>{{1. / 3, -2e-300}, {gQuietNaN, gNegInfinity}}));
  oOMemoryStream out;
  WriteTableValuesText(table, out);
  // The limit of 2 stops the reading after the two entries that were written, so the extra line is
  // not taken. The missing real part and the infinity beside it must both survive the trip.
  ASSERT_EQ(read(table, out.takeBuffer() + "5\t6\n", 2), Message::None);
  EXPECT_THAT(Cells(table), ElementsAre(1. / 3, -2e-300, IsNan(), gNegInfinity));
}

TEST_F(Tables, ALeadingColumnIsTheDomain) {
  // The first column rises evenly by 0.5, so it becomes start and step and the second column the
  // values. The empty line at the top is passed over.
  const OwnedTerm even(NewTableFromText("\n2,1\n2.5,4\n3,9"));
  EXPECT_THAT(Cells(even), ElementsAre(1, 4, 9));
  EXPECT_EQ(std::pair(TableOf(even).start, TableOf(even).step), std::pair(2., 0.5));
  EXPECT_EQ(gLastShownMessage, Message::None);

  // The steps 1 and 2 differ, so no single step fits. The column is still dropped as a domain, but
  // the table falls back to start 1 and step 1 and a message tells of it.
  const OwnedTerm uneven(NewTableFromText("0 1 2\n1 3 4\n3 5 6\n"));
  EXPECT_EQ(TableEntry(uneven, 2), Complex(5, 6));
  EXPECT_EQ(std::pair(TableOf(uneven).start, TableOf(uneven).step), std::pair(1., 1.));
  EXPECT_EQ(gLastShownMessage, Message::TableDataUneven);
}

TEST_F(Tables, EmptyCellsOfASpreadsheetKeepTheirColumn) {
  const auto cells = [](std::string_view text) {
    return Cells(OwnedTerm(NewTableFromText(ReadableCells(text))));
  };
  // The middle column is empty throughout and disappears, while the gap in the third stays as NaN,
  // so 30 keeps its place beside 3.
  EXPECT_THAT(cells("1\t\t10\r\n2\t\t\r\n3\t\t30\r\n"), ElementsAre(10, IsNan(), 30));
  EXPECT_THAT(cells("\t1\t2\n3\t4\t"), ElementsAre(1, 2, 4, IsNan()));
  EXPECT_THAT(cells("1,10\n2,\n"), ElementsAre(10, IsNan()));
  EXPECT_THAT(cells("1\t\t10\n2\t20\n"), ElementsAre(10, 20));
  // Empty lines between values count as missing entries; the one at the end does not.
  EXPECT_THAT(cells("U\n\n1\n\n3\n\n"), ElementsAre(1, IsNan(), 3));
  EXPECT_THAT(cells("\xB0\n\n3\n"), ElementsAre(INFINITY, IsNan(), 3));

  const OwnedTerm complex(NewComplexTable(0, 1, 0));
  // A single column is enough for a complex table; the imaginary parts become 0.
  EXPECT_EQ(read(complex, "1\n2\n"), Message::None);
  EXPECT_THAT(Cells(complex), ElementsAre(1, 0, 2, 0));
}

TEST_F(Tables, TheTextOfOtherProgramsIsReadWithoutGuessing) {
  const auto cells = [](std::string_view text) {
    return Cells(OwnedTerm(NewTableFromText(ReadableCells(text))));
  };
  // The first line is a heading despite its number. Text that merely begins like a number gives
  // NaN instead of 12 or 0.
  EXPECT_THAT(cells("Temp 2024\n20\n12abc\n0x10\n21\n"), ElementsAre(20, IsNan(), IsNan(), 21));
  EXPECT_THAT(cells("12 kg\n13 kg\n"), ElementsAre(12, 13));
  // Times are no numbers, so their column is left out, while the word in the second column keeps
  // its row as NaN.
  EXPECT_THAT(cells("12:30\t5\n12:40\tno\n"), ElementsAre(5, IsNan()));
  // A decimal comma, unless three digits behind it could be thousands.
  EXPECT_THAT(cells("t, s;U\n0,5;2,5\n1,5;3,125\n"), ElementsAre(2.5, 3.125));
  EXPECT_THAT(cells("1,5;\n2,5;\n"), ElementsAre(1.5, 2.5));
  // Alone in each line it could also part two numbers, unless another line tells.
  EXPECT_THAT(cells("1,5\n2\n2,75\n"), ElementsAre(1.5, 2, 2.75));
  EXPECT_THAT(cells("U\n1,05\n2,7\n"), ElementsAre(1.05, 2.7));
  // Nothing here tells a decimal comma from a separator, so the lines are taken as pairs: 1 and 2
  // form the domain, 5 and 7 the values. MayHaveDecimalCommas reports that the other reading was
  // possible.
  EXPECT_THAT(cells("1,5\n2,7\n"), ElementsAre(5, 7));
  EXPECT_TRUE(MayHaveDecimalCommas("1,5\n2,7\n"));
  for (const char* text : {"t,U\n1,5\n2,7\n", "0,0\n1,1\n2,4\n3,9\n4,16\n", "1,5\n2,\n", "1,5;\n"})
    EXPECT_FALSE(MayHaveDecimalCommas(text)) << text;
  EXPECT_EQ(oCatchError([&] { cells("1,234;5,678\n"); }), Message::TableDataTooWide);
}

TEST_F(Tables, ThousandsAreReadOrLeftOut) {
  // Another separator, a leading zero as in 050, or a number in a neighbouring line shows which
  // sign groups thousands. So 2.345 becomes 2345 because the line above it has 1.234,5.
  const std::pair<const char*, Values> cases[] = {
      {"1;1,234.5\n2;2,345.25\n", {1234.5, 2345.25}},
      {"1;1.234,5\n2;2.345\n3;7,25\n", {1234.5, 2345, 7.25}},
      {"1,234.5\n987.25\n12,345,678\n", {1234.5, 987.25, 12345678}},
      {"1,050.5\n2,100.5\n", {1050.5, 2100.5}},
      {"1,\"1,234.5\"\n2,\"2,345.25\"\n", {1234.5, 2345.25}},
      // Pairs, as another line or the heading tells.
      {"0,100.5\n1,101.5\n", {100.5, 101.5}},
      {"1.125,5\n1.25,6\n", {5, 6}},
      {"t,U\n1,101.5\n2,102.5\n", {101.5, 102.5}},
      {"1,101.5\n2,102\n3,103.5\n4,104.5\n5,105.5\n", {101.5, 102, 103.5, 104.5, 105.5}},
  };
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(Cells(OwnedTerm(NewTableFromText(ReadableCells(text)))), expected) << text;
  // Here 1,234.5 could be one number or two and nothing decides, so the text yields no numbers at
  // all instead of a guess.
  for (const char* text : {"1,234.5\n2,345.25\n", "1.234,5\n", "1,234.5, 2,345.25\n"})
    EXPECT_FALSE(HoldsNumber(ReadableCells(text))) << text;
}

TEST_F(Tables, OnlyNumbersAreReadAsNumbers) {
  const auto cells = [](std::string_view text) { return Cells(OwnedTerm(NewTableFromText(text))); };
  EXPECT_THAT(cells("No.\n5\n-\n6\n1.2.3\n"), ElementsAre(5, IsNan(), 6, IsNan()));
  EXPECT_THAT(cells("NaN\n5\nn/a\n"), ElementsAre(IsNan(), 5, IsNan()));
  // A number too large for a double is missing, not infinite, whereas one too small becomes 0.
  EXPECT_THAT(cells("1\n1e400\n-1e400\n1e-400\n"), ElementsAre(1, IsNan(), IsNan(), 0));
  // The literal is split because a hexadecimal escape would otherwise take in the C after it as
  // another digit.
  EXPECT_THAT(cells("T1\tT2 (\xB0"
                    "C)\n1\t20\xB0\n2\t21\n"),
              ElementsAre(20, 21));
}

TEST_F(Tables, BadTextIsRefused) {
  const OwnedTerm table(NewRealTable(0, 1, 0));
  EXPECT_EQ(read(table, "1 2 3\n"), Message::TableDataIsComplex);
  EXPECT_EQ(read(OwnedTerm(NewComplexTable(0, 1, 0)), "1 2 3 4\n"), Message::TableDataTooWide);
  EXPECT_EQ(oCatchError([] { NewTableFromText("1\n2 3\n"); }), Message::TableDataRagged);
  // With a count given, an empty line is no longer a missing entry but a sign of damage.
  EXPECT_EQ(read(table, "1\n\n2\n", 2), Message::DamagedNotebook);
  // The second line has two numbers and the first has one. The 5000 digits also test that the
  // error detail is shortened.
  EXPECT_EQ(read(table, "1\n2 0." + std::string(5000, '5') + "\n"), Message::TableDataRagged);
  EXPECT_EQ(gErrorDetail, "\"0.555555555...");
  // Values are stored as they are read, so the failed reading leaves those up to the error, the
  // long number included, but nothing from earlier attempts.
  EXPECT_THAT(Cells(table), ElementsAre(1, 2, DoubleNear(5. / 9, 1e-15)));
}

TEST_F(Tables, AnInterruptedSaveKeepsTheOldFile) {
  // The process number in the name keeps test runs at the same time from writing to one file.
  const std::string path = testing::TempDir() + "values-" + std::to_string(getpid()) + ".txt";
  SaveTableValues(OwnedTerm(NewRealTable(0, 1, Values{0.5})), path);
  {
    const ScopedSet escape(gPollCalls.takeEscape, [] { return WaitingKey::Escape; });
    // The table has to be large enough for saving to poll at least once, as Escape is noticed only
    // there.
    const OwnedTerm large(NewRealTable(0, 1, kMaxTableCount / 4));
    EXPECT_EQ(oCatchError([&] { SaveTableValues(large, path); }), Message::UserBreak);
  }
  EXPECT_EQ(oReadFile(path), "0.5\r\n");
  oDeleteFile(path);
}

TEST_F(Tables, FourierTransformPadsAndComesBack) {
  const OwnedTerm table(NewRealTable(5, 0.5, Values{1, 2, 3}));
  const OwnedTerm forward(NewFourierTransformTable(table, FourierDirection::Forward));
  // The three values are padded with a zero to four, and each sum is divided by 4: (1 + 2 + 3) / 4
  // = 1.5. The new step is 1 / (4 * 0.5) = 0.5, and the start of 5 has no part in it.
  EXPECT_THAT(Cells(forward),
              Pointwise(DoubleNear(1e-15), Values{1.5, 0, -.5, .5, .5, 0, -.5, -.5}));
  EXPECT_EQ(std::pair(TableOf(forward).start, TableOf(forward).step), std::pair(0., 0.5));

  Values wave(64);
  for (int j = 0; j < 64; ++j) wave[j] = std::cos(2 * M_PI * 5 * j / 64);
  const OwnedTerm lines(
      NewFourierTransformTable(OwnedTerm(NewRealTable(0, 1, wave)), FourierDirection::Forward));
  // The transform of this cosine is real, so cell 5 is also entry 5. Half the amplitude stands
  // there and the other half at 64 - 5 = 59.
  EXPECT_NEAR(TableCells(lines)[5], 0.5, 1e-14);
  EXPECT_THAT(Cells(OwnedTerm(NewFourierTransformTable(lines, FourierDirection::Inverse))),
              Pointwise(DoubleNear(1e-13), wave));
  EXPECT_EQ(oCatchError([&] { NewFourierTransformTable(assume("x"), FourierDirection::Forward); }),
            Message::FourierNeedsTable);
}

TEST_F(Tables, FourierTransformIsRealForSymmetricDataOfAnySize) {
  for (const double size : {1e-14, 1., 1e9}) {
    Values even(64), odd(64);
    for (int j = 0; j < 64; ++j) {
      even[j] = size * std::cos(2 * M_PI * 5 * j / 64);
      odd[j] = size * std::sin(2 * M_PI * 5 * j / 64);
    }
    // Rounding leaves tiny imaginary parts for the cosine as well. What counts as zero must go by
    // the size of the data, or the smallest or largest case would be judged wrongly.
    const auto isComplex = [](const Values& values) {
      return IsComplexTable(OwnedTerm(NewFourierTransformTable(
          OwnedTerm(NewRealTable(0, 1, values)), FourierDirection::Forward)));
    };
    EXPECT_FALSE(isComplex(even)) << size;
    EXPECT_TRUE(isComplex(odd)) << size;
  }
}

TEST_F(Tables, DifferentialEquationsBecomeTables) {
  OdeSettings settings{{.end = 1, .points = 11}};
  // The separation follows from the points: 11 of them from 0 to 1 lie 0.1 apart.
  ASSERT_TRUE(UpdateOdeSeparation(settings));
  OdeSystem circle = systemOf({"=(/(*(d,x),*(d,t)),y)", "=(*(p(t),y),-(x))"});
  circle.equations[1].initialValue = 1;
  const OdeSolution solution = IntegrateOde(circle, settings);
  // The solutions are sine and cosine, but sin(1) is 0.841470985. The expected numbers carry the
  // error of the method at this separation, so a change of either shows up here.
  EXPECT_NEAR(readAt(solution.tables[0], 1), 0.841470477800274, 1e-12);
  EXPECT_NEAR(readAt(solution.tables[1], 1), 0.540302967116884, 1e-12);
  EXPECT_EQ(CaseText(TableLabel(solution.tables[1])), ";(y,t)");

  settings = {{.end = 1, .separation = std::stod(FormatOdeField(1. / 3))}, OdeMethod::Euler};
  // The separation has been through text, and rounding must still give three intervals. Euler then
  // adds (0 + 1/3 + 2/3) / 3 = 1/3, where the exact integral is 1/2.
  ASSERT_TRUE(UpdateOdePointCount(settings));
  EXPECT_NEAR(readAt(IntegrateOde(systemOf({"=(*(p(t),z),t)"}), settings).tables[0], 1), 1. / 3,
              1e-12);
}

TEST_F(Tables, StepsAreShortEnoughAndEndAtAPole) {
  OdeSettings settings{{.end = 10, .points = 101, .separation = 0.1}};
  // A single classical Runge-Kutta step of 0.1 would multiply y by 1.375 instead of exp(-3), so y
  // would grow. Rows this far apart need shorter steps between them.
  OdeSystem decay = systemOf({"=(*(p(t),y),*(-(30),y))"});
  decay.equations[0].initialValue = 1;
  EXPECT_NEAR(readAt(IntegrateOde(decay, settings).tables[0], 10) * std::exp(300), 1, 1e-3);

  OdeSystem pole = systemOf({"=(*(p(t),y),^(y,2))"});
  pole.equations[0].initialValue = 1;
  settings = {{.end = 2, .points = 4, .separation = 0.5}};
  // The solution 1 / (1 - t) is 2 at 0.5 and has its pole at 1, so the rows from there on are
  // missing.
  EXPECT_THAT(Cells(IntegrateOde(pole, settings).tables[0]),
              ElementsAre(1, DoubleNear(2, 1e-5), IsNan(), IsNan()));
}

TEST_F(Tables, AFailingEquationKeepsTheRowsItReached) {
  OdeSettings settings{{.points = 4, .separation = 1}, OdeMethod::Euler};
  // The slope is 1 until t = 2 and then a, which has no value. The rows 0, 1 and 2 are reached
  // before that slope is needed.
  const OdeSystem system = systemOf({"=(*(p(t),y),{(m2x2(1,<(t,2),a,1)))"});
  const OdeSolution solution = IntegrateOde(system, settings);
  EXPECT_EQ(solution.error, Message::NoValue);
  EXPECT_THAT(Cells(solution.tables[0]), ElementsAre(0, 1, 2, IsNan()));

  settings.start = 2;
  // Starting at 2, the very first slope fails and there is nothing to keep, so the error is thrown
  // and not put into the solution.
  EXPECT_EQ(oCatchError([&] { IntegrateOde(system, settings); }), Message::NoValue);
  settings.points = 0;
  // The start is still 2, so getting this error shows that the count is checked before an equation
  // is evaluated.
  EXPECT_EQ(oCatchError([&] { IntegrateOde(system, settings); }), Message::NumberOutOfRange);
  EXPECT_EQ(oCatchError([&] { systemOf({"=(y,t)"}); }), Message::OdeNeedsDerivative);
  // Each equation is fine alone, but one differentiates by t and the other by x.
  EXPECT_EQ(oCatchError([&] {
              systemOf({"=(/(*(d,y),*(d,t)),1)", "=(/(*(d,z),*(d,x)),2)"});
            }),
            Message::OdeNeedsDerivative);
  EXPECT_EQ(oCatchError([&] { systemOf({"<(y,t)"}); }), Message::OdeNeedsEquations);
}

}  // namespace

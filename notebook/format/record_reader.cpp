/*
 * Builds the statement tree of a notebook from its text. RecordReader cuts the text at lines that
 * begin with the record mark, ParseHead takes the first line of a record apart, and a table
 * indexed by the record's kind picks the function that makes the statement. That function removes
 * from the record's block what it has used, and anything but blanks left there is damage. Level
 * and flags are applied next, then the statement is put into the innermost open container. Sources
 * are joined to their conclusions only after the last record, and damage either raises with a line
 * number or, when forced, is kept as comments.
 */
#include "notebook/format/record_reader.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "boxes/box_calls.h"
#include "boxes/code/code.h"
#include "engine/names/declarations.h"
#include "engine/numeric/tables/table.h"
#include "engine/numeric/tables/table_text.h"
#include "engine/terms/build.h"
#include "engine/terms/derivation.h"
#include "engine/terms/special_names.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/format/graph_records.h"
#include "notebook/format/record_text.h"
#include "notebook/format/sample_blocks.h"
#include "notebook/prefs.h"
#include "notebook/strings.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"

namespace {

// One record taken apart; what its kind makes of the parts comes later.
struct Record {
  Kind kind{};
  int level = 0;
  std::string flags;
  std::vector<int> sources;
  std::vector<double> attributes;
  // A reader releases these into the statement it builds; those not yet released when it raises go
  // with the record.
  std::vector<OwnedTerm> terms;
  std::string_view block;  // all lines after the first
  int fileVersion = 0;

  // Readers that index `attributes` or `terms` call this first, because the indexing itself has no
  // bounds check.
  void require(std::size_t attributeCount, std::size_t termCount) const {
    if (attributes.size() != attributeCount || terms.size() != termCount) RaiseDamaged();
  }
  // A setting outside its range becomes the default.
  template <class Setting>
  Setting setting(int index, Setting least, Setting greatest, Setting standard) const {
    // The value is compared as a double before it is converted, so NaN and huge numbers give
    // `standard`. A fraction is cut off: 1.7 becomes 1.
    const double value = attributes[index];
    return value >= int(least) && value <= int(greatest) ? Setting(int(value)) : standard;
  }
  // The rest of the block's first line; `block` keeps the raw lines.
  LineScanner openBlock(std::string_view mark) {
    const std::size_t end = block.find('\n');
    if (end == block.npos) RaiseDamaged();
    LineScanner head(block.substr(0, end));
    head.expect(mark);
    block.remove_prefix(end + 1);
    return head;
  }
};

bool IsBlank(std::string_view text) { return text.find_first_not_of(" \t\n") == text.npos; }

// Matrices have semicolons too, but only inside their brackets.
std::vector<OwnedTerm> ParseTerms(std::string_view text) {
  std::vector<OwnedTerm> terms;
  std::size_t start = 0;
  int depth = 0;
  for (std::size_t i = 0; i <= text.size(); ++i) {
    // The end of the text acts as one more semicolon, so "[1;2];x" gives the terms "[1;2]" and
    // "x". It ends a term even if a bracket is still open, and the parser then gets that piece as
    // it is.
    const char c = i < text.size() ? text[i] : ';';
    depth += (c == '[') - (c == ']');
    if (c != ';' || (depth > 0 && i < text.size())) continue;
    if (!terms.emplace_back(ParseTermText(text.substr(start, i - start)).term)) RaiseDamaged();
    start = i + 1;
  }
  return terms;
}

// `head` is the first line after its tag.
Record ParseHead(std::string_view head) {
  Record record;
  LineScanner line(head);
  // The level must stand directly after the kind's letter, and the flags directly after the level,
  // up to a blank. From "2cw <1 3> (0 5): x" come level 2, flags c and w, sources 1 and 3,
  // attributes 0 and 5, and one term.
  if (line.atDigit()) record.level = line.integer();
  record.flags = line.word();
  if (record.level > kHiddenLevel || record.flags.find_first_not_of("ckwgh") != std::string::npos)
    RaiseDamaged();
  // A list without its closing mark cannot loop for ever, because integer() and number() raise at
  // the end of the line.
  if (line.accept("<"))
    while (!line.accept(">")) record.sources.push_back(line.integer());
  if (line.accept("("))
    while (!line.accept(")")) record.attributes.push_back(line.number());
  if (line.accept(":")) record.terms = ParseTerms(line.takeRest());
  line.expectEnd();
  return record;
}

Term ReadAssumption(Record& record) {
  record.require(0, 1);
  return NewAssumption(record.terms[0].release());
}

Term ReadConclusion(Record& record) {
  // Made as an assumption first, since the record has the same single term, and owned here because
  // reading the steps may raise.
  OwnedTerm conclusion(ReadAssumption(record));
  SetKind(conclusion, Kind::Conclusion);
  record.openBlock("%d").expectEnd();
  oIMemoryStream steps(record.block);
  ReadDerivationSteps(conclusion, steps, record.fileVersion);
  // Only what the stream has consumed is removed, so that addStatement can tell whether something
  // unknown follows the steps.
  record.block.remove_prefix(steps.tell());
  return conclusion.release();
}

Term ReadDeclaration(Record& record) {
  record.require(2, 1);
  const Term declaration = NewDeclarationStatement(
      record.terms[0].release(),
      record.setting(0, NameClass::Constant, NameClass::Function, NameClass::Variable));
  const Predefined number =
      record.setting(1, Predefined::Pi, Predefined::Arccoth, Predefined::None);
  ClassOnPage& declared = ClassOfDeclaration(declaration);
  // A function starts open. ApplyLevelAndFlags runs later and closes it if the record has the
  // working flag.
  declared.isOpen = declared == NameClass::Function;
  if (FindSpecialName(number)) SetDeclarationBehaviour(declaration, number);
  return declaration;
}

Term ReadIndependence(Record& record) {
  using enum IndependenceScope;
  record.require(1, 1);
  const Term statement = NewIndependenceStatement(record.terms[0].release());
  ScopeOfIndependence(statement) = record.setting(0, EachOther, AllVariables, EachOther);
  return statement;
}

Term ReadRule(Record& record) {
  using enum RuleChoice;
  record.require(1, 2);
  const Term rule = NewRuleStatement(record.terms[0].release(), record.terms[1].release());
  ChoiceOfRule(rule) = record.setting(0, Simplify, Transform, Simplify);
  return rule;
}

Term ReadCaseTheory(Record& record) {
  record.require(0, 0);
  return NewCaseTheoryNode();
}

Term ReadPageBreak(Record& record) {
  record.require(0, 0);
  return NewPageBreak();
}

// A column too many would be taken for the table's domain.
int ColumnsIn(std::string_view line) {
  // Whatever cannot be part of a number separates, and each such character counts: "1.5 2" has two
  // columns, but with two blanks between the numbers it would have three.
  const auto isSeparator = [](char c) {
    return c != kInfinitySign && std::string_view("0123456789.+-eE?").find(c) == std::string::npos;
  };
  return 1 + int(std::ranges::count_if(line, isSeparator));
}

Term ReadTable(Record& record) {
  record.require(4, 1);
  LineScanner head = record.openBlock("%t");
  const int count = head.integer();
  head.expectEnd();
  // As the count is no greater than the number of line feeds, each search in the loop below finds
  // one and `end` stays inside the block.
  if (count < 0 || count > std::ranges::count(record.block, '\n')) RaiseDamaged();
  std::size_t end = 0;
  for (int i = 0; i < count; ++i) {
    const std::string_view line = record.block.substr(end, record.block.find('\n', end) - end);
    // A nonzero third attribute marks a complex table, which needs two columns in each line; a
    // real one needs one.
    if (ColumnsIn(line) != (record.attributes[2] ? 2 : 1)) RaiseDamaged();
    end += line.size() + 1;
  }

  const double start = record.attributes[0], step = record.attributes[1];
  OwnedTerm table(record.attributes[2] ? NewComplexTable(start, step, 0)
                                       : NewRealTable(start, step, 0));
  SetChild(table, 0, record.terms[0].release());
  if (record.attributes[3]) TableBits(table) |= TableBit::Expanded;
  // The stream sees just the counted lines. Further lines stay in the block and are refused later
  // unless they are blank.
  oIMemoryStream values(record.block.substr(0, end));
  ReadTableValues(table, values, count);
  // Checked before the range is worked out, as a value that could not be read leaves the table
  // with another count than its head announced.
  if (TableOf(table).count != count) RaiseDamaged();
  UpdateTableRange(table);
  record.block.remove_prefix(end);
  return table.release();
}

Term ReadComment(Record& record) {
  record.require(2, 0);
  record.openBlock("%e").expectEnd();
  oIMemoryStream code(record.block);
  const Term comment =
      NewCommentFromExpr(ReadExprCode(code), record.setting(0, 0, 255, kCommentStyle));
  // A width out of range becomes the preferred one and not a fixed default.
  CommentRecordOf(comment)->width =
      record.setting(1, kLeastCommentWidth, kGreatestCommentWidth, NotebookPrefs().commentWidth);
  record.block.remove_prefix(code.tell());
  return comment;
}

Term ReadPicture(Record& record) {
  record.require(0, 0);
  record.openBlock("%p").expectEnd();
  oIMemoryStream text(record.block);
  const Term statement = NewPictureStatement(gBoxCalls.readPictureRecords(text));
  record.block.remove_prefix(text.tell());
  return statement;
}

Term WithTerms(OwnedTerm statement, Record& record) {
  // The children before `first` do not come from the record's terms. With 4 children and `first`
  // at 1, the record must have exactly 3 terms.
  const int first = FirstBodyChild(statement);
  if (std::ssize(record.terms) != ChildCount(statement) - first) RaiseDamaged();
  for (int i = 0; i < std::ssize(record.terms); ++i)
    SetChild(statement, first + i, record.terms[i].release());
  return statement.release();
}

Term ReadGraph(Record& record) {
  return WithTerms(GraphOfAttributes(record.kind, record.attributes), record);
}

Term ReadPlot(Record& record) {
  OwnedTerm plot = PlotOfAttributes(record.kind, record.attributes);
  // The samples take the whole rest of the block. ReadSampleBlocks drops a block that it cannot
  // read instead of raising, so damaged samples do not cost the plot. The block is left empty for
  // the check in addStatement.
  if (record.block.starts_with(kSampleBlockMark))
    ReadSampleBlocks(plot, std::exchange(record.block, {}));
  return WithTerms(std::move(plot), record);
}

// The table's default, reached by a capital letter that has no reader of its own.
Term RefuseUnknown(Record&) { RaiseDamaged(); }

constexpr auto kReadRecordTable = KindTable<Term (*)(Record&)>(RefuseUnknown)
                                      .with(Kind::Assumption, ReadAssumption)
                                      .with(Kind::Conclusion, ReadConclusion)
                                      .with(Kind::Declaration, ReadDeclaration)
                                      .with(Kind::Independence, ReadIndependence)
                                      .with(Kind::Rule, ReadRule)
                                      .with(Kind::CaseTheory, ReadCaseTheory)
                                      .with(Kind::PageBreak, ReadPageBreak)
                                      .with(Kind::Table, ReadTable)
                                      .with(Kind::Comment, ReadComment)
                                      .with(Kind::Picture, ReadPicture)
                                      .with(kGraphKinds, ReadGraph)
                                      .with(kPlotKinds, ReadPlot);

void ApplyLevelAndFlags(Term statement, const Record& record) {
  const auto has = [&](char flag) { return record.flags.find(flag) != std::string::npos; };
  // The flag wins over a level given in digits.
  Node(statement).level = has(RecordFlag::NeverShown) ? kHiddenLevel : record.level;
  SetFlag(statement, TermFlag::Collapsed, has(RecordFlag::Collapsed));
  SetFlag(statement, TermFlag::Locked, has(RecordFlag::Locked));
  SetWorkingBit(statement, has(RecordFlag::Working));
  // Must come after ReadDeclaration, which opens functions without looking at the flags.
  if (Is(statement, Kind::Declaration) && has(RecordFlag::Working))
    ClassOfDeclaration(statement).isOpen = false;
  if (IsAssumptionOrConclusion(statement))
    SetStatementBit(statement, StatementBit::GraphGenerated, has(RecordFlag::GraphGenerated));
}

// Reads the text once from front to back. `open_` is the stack of containers, with the root at the
// bottom and the one that receives new statements on top; it becomes empty when the root is
// closed. `numbered_` turns the source numbers of the text into statements, and `links_` keeps
// those numbers until all statements exist.
class RecordReader {
 public:
  // The text is kept as a view and the settings as a reference, so both must outlive the reader.
  RecordReader(std::string_view text, const ReadSettings& settings)
      : rest_(text), settings_(settings), line_(settings.firstLine) {}

  OwnedTerm read() {
    // What is left of a damaged header must not be counted among the statements.
    const std::size_t junk = rest_.starts_with(kRootRecord) ? rest_.npos : rest_.find("\n~M\n");
    // Takes everything up to the line feed before the root's line, so that the rest begins with
    // the root's record.
    if (settings_.force && junk != rest_.npos) appendAsText(takeRecord(junk));
    const bool hasRoot = rest_.starts_with(kRootRecord);
    if (!hasRoot && !settings_.force) RaiseAtLine(Message::DamagedNotebook, line_);
    if (hasRoot) takeRecord(rest_.find('\n'));
    // Stops when the root has been closed or the text runs out. Containers still open after that
    // mean that the text was cut short.
    for (; !open_.empty() && !rest_.empty(); readRecord()) oPollUserBreak();
    if (!open_.empty() && !settings_.force) RaiseAtLine(Message::DamagedNotebook, line_);
    // Done last, so that a conclusion may name a source that comes later in the text.
    for (const Links& links : links_) link(links);
    return std::move(root_);
  }

 private:
  struct Links {
    Term conclusion;
    std::vector<int> sources;
    int line;
  };

  // Up to and including the line feed at `end`.
  std::string_view takeRecord(std::size_t end) {
    const std::string_view text = rest_.substr(0, end == rest_.npos ? end : end + 1);
    rest_.remove_prefix(text.size());
    line_ += int(std::ranges::count(text, '\n'));
    return text;
  }

  // No line of a raw block begins with the mark, so the next such line is the next record.
  void readRecord() {
    // Kept before takeRecord moves `line_` on, so that an error names the record's first line.
    const int line = line_;
    const std::string_view text = takeRecord(rest_.find("\n~"));
    if (IsBlank(text)) return;
    if (text.starts_with(kEndRecord)) return closeContainer(text, line);

    const Message error = oCatchError([&] { addStatement(text, line); });
    if (error == Message::None) return;
    // These two say nothing about the record itself, so they get through even when reading is
    // forced.
    if (error == Message::UserBreak || error == Message::OutOfMemory) oRaiseError(error);
    if (!settings_.force) RaiseAtLine(Message::DamagedNotebook, line);
    ClearErrorDetail();
    addDamaged(text);
  }

  // Text after the last end is ignored; but an end that comes too early must not lose the rest.
  void closeContainer(std::string_view text, int line) {
    const bool endsRoot = open_.size() == 1;
    const bool moreFollows = rest_.starts_with(kEndRecord) || rest_.find("\n~@") != rest_.npos;
    // Without force, the root is closed only by the last end in the text. With force, any text
    // left over keeps the root open, and its records are still added.
    if (endsRoot && !moreFollows && !(settings_.force && !rest_.empty())) return open_.clear();
    const std::string_view extra = text.substr(kEndRecord.size());
    if (!settings_.force && (endsRoot || !IsBlank(extra)))
      RaiseAtLine(Message::DamagedNotebook, line);
    if (!endsRoot) open_.pop_back();
    // The container is already popped, so the text goes into its parent.
    if (!IsBlank(extra)) appendAsText(extra);
  }

  void addStatement(std::string_view text, int line) {
    if (text.size() < 2 || text[0] != kRecordMark || text[1] < 'A' || text[1] > 'Z') RaiseDamaged();
    std::size_t end = text.find('\n');
    // A head goes on while its line ends with the mark and the next begins with a blank. `end - 1`
    // cannot run below zero, because the first two characters were checked above and are no line
    // feeds.
    while (end != text.npos && text.substr(end - 1).starts_with(kContinuation))
      end = text.find('\n', end + 1);
    if (end == text.npos) RaiseDamaged();

    Record record = ParseHead(WithoutContinuations(text.substr(2, end - 2)));
    record.block = text.substr(end + 1);
    record.fileVersion = settings_.fileVersion;
    record.kind = Kind(text[1]);
    OwnedTerm statement(kReadRecordTable[record.kind](record));
    const bool isContainer = IsTheoryTerm(statement);
    // All refusals come before the statement is numbered or placed, so addDamaged has nothing to
    // undo. `open_` counts the root as well.
    if (!IsBlank(record.block) || (isContainer && open_.size() > kDeepestNesting) ||
        (!record.sources.empty() && !HasSourceList(statement)))
      RaiseDamaged();

    ApplyLevelAndFlags(statement, record);
    if (HasSourceList(statement)) links_.push_back({statement, std::move(record.sources), line});
    numbered_.push_back(statement);
    // The tree takes the statement over here; `links_` and `numbered_` merely point to it.
    const Term placed = append(statement.release());
    if (isContainer) open_.push_back(placed);
  }

  // A damaged container becomes a case theory, so that its statements stay together.
  void addDamaged(std::string_view text) {
    const bool isRecord = text.size() >= 2 && text[0] == kRecordMark;
    // A damaged record still uses up its number, or the source numbers of all later records would
    // be off by one.
    if (isRecord) numbered_.push_back(nullptr);
    constexpr KindSet kContainers = kGraphKinds | KindSet{Kind::CaseTheory};
    if (isRecord && IsKindCharacter(text[1]) && kContainers.contains(Kind{text[1]})) {
      const bool fits = open_.size() <= kDeepestNesting;
      // When another theory would be too deep, the current container is pushed a second time. The
      // end that belongs to the damaged record then pops this entry and not the container itself.
      open_.push_back(fits ? append(NewCaseTheoryNode()) : open_.back());
    }
    if (text.ends_with('\n')) text.remove_suffix(1);
    appendAsText(text);
  }

  // In comments that are short enough to be saved again.
  void appendAsText(std::string_view text) {
    constexpr int kMostLines = 1000;
    // Runs at least once, so an empty text gives a comment too. A text of 2500 lines gives three
    // comments, with 1000, 1000 and 500 lines.
    do {
      std::size_t end = text.find('\n');
      for (int line = 1; line < kMostLines && end != text.npos; ++line)
        end = text.find('\n', end + 1);
      append(NewCommentFromText(text.substr(0, end)));
      text.remove_prefix(end == text.npos ? text.size() : end + 1);
    } while (!text.empty());
  }

  Term append(Term statement) {
    AppendChild(open_.back(), statement);
    return statement;
  }

  void link(const Links& links) {
    for (const int number : links.sources) {
      const Term source =
          number >= 0 && number < std::ssize(numbered_) ? numbered_[number] : nullptr;
      // A number out of range, the number of a damaged record and a conclusion that names itself
      // are all damage. When forced, the conclusion becomes an assumption and its remaining
      // sources are skipped.
      if (!source || source == links.conclusion) {
        if (!settings_.force) RaiseAtLine(Message::DamagedNotebook, links.line);
        return ConclusionToAssumption(links.conclusion);
      }
      AppendSource(links.conclusion, source);
    }
  }

  std::string_view rest_;
  const ReadSettings& settings_;
  int line_;
  // Must be declared before `open_`, which is initialised with its pointer.
  OwnedTerm root_{NewMainTheory(nullptr)};
  std::vector<Term> open_{root_.get()};
  // Slot 0 is filled from the start, so the first record after the root's has number 1.
  std::vector<Term> numbered_{nullptr};  // null for what can be no source
  std::vector<Links> links_;
};

}  // namespace

void RaiseAtLine(Message id, int line) {
  oRaiseError(id, oFormat(oLoadResString(NotebookString::Line), line));
}

OwnedTerm ReadRecords(std::string_view text, const ReadSettings& settings) {
  return RecordReader(text, settings).read();
}

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "boxes/code/code.h"
#include "engine/numeric/tables/table.h"
#include "engine/numeric/tables/table_text.h"
#include "engine/terms/derivation.h"
#include "engine/terms/payload.h"
#include "engine/terms/term_text.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/format/graph_records.h"
#include "notebook/format/record_text.h"
#include "notebook/format/sample_blocks.h"
#include "notebook/format/text_format.h"
#include "notebook/plot_settings.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scramble.h"
#include "portable/ui/file_kinds.h"

namespace {

constexpr std::size_t kBreakDistance = 45;
constexpr int kLatestFormat = 300;
constexpr std::string_view kRawLineBreak = "\n  ";

// A long line is continued at a blank, or after the sign of a product or quotient.
void WriteBroken(oOStream& out, std::string_view line) {
  for (std::size_t at;
       (at = line.find_first_of(" */", kBreakDistance)) < line.size() - 1 && !line.empty();) {
    out.write(line.substr(0, line[at] == ' ' ? at : at + 1)).write(kContinuation);
    line.remove_prefix(at + 1);
  }
  out.write(line);
}

std::string FormulaText(Term term, const WriteSettings& settings) {
  return TermTextAsTyped(term, settings.roundedNumbers ? RealText::Rounded : RealText::Exact);
}

// A function whatever the page makes of its name.
bool IsSettledFunction(Term declaration) {
  return Is(declaration, Kind::Declaration) &&
         NumberOfDeclaration(declaration) == Predefined::None &&
         ClassOfDeclaration(declaration) == NameClass::Function &&
         !ClassOfDeclaration(declaration).isOpen;
}

std::string FlagsText(Term statement) {
  std::string text;
  if (HasFlag(statement, TermFlag::Collapsed)) text += RecordFlag::Collapsed;
  if (HasFlag(statement, TermFlag::Locked)) text += RecordFlag::Locked;
  if (IsWorkingStatement(statement) || IsSettledFunction(statement)) text += RecordFlag::Working;
  if (IsAssumptionOrConclusion(statement) &&
      HasStatementBit(statement, StatementBit::GraphGenerated))
    text += RecordFlag::GraphGenerated;
  if (Node(statement).level == kHiddenLevel) text += RecordFlag::NeverShown;
  return text;
}

std::vector<double> AttributesOf(Term statement) {
  if (IsGraphTerm(statement)) return GraphAttributes(statement);
  if (IsPlotStatement(statement)) return PlotAttributes(statement);
  switch (KindOf(statement)) {
    case Kind::Declaration:
      return {double(ClassOfDeclaration(statement).written()),
              double(NumberOfDeclaration(statement))};
    case Kind::Independence: return {double(ScopeOfIndependence(statement))};
    case Kind::Rule: return {double(ChoiceOfRule(statement))};
    case Kind::Comment:
      return {double(CommentRecordOf(statement)->style), double(CommentRecordOf(statement)->width)};
    case Kind::Table: {
      const TableStatement& table = TableOf(statement);
      const auto has = [&](int bit) { return TableBits(statement) & bit ? 1.0 : 0.0; };
      return {table.start, table.step, has(TableBit::Complex), has(TableBit::Expanded)};
    }
    default: return {};
  }
}

std::vector<std::string> AttributeTexts(Term statement) {
  const std::vector<double> values = AttributesOf(statement);
  const std::size_t colours = FieldsOfPlot(KindOf(statement)).colours;
  std::vector<std::string> texts;
  for (const double value : values)
    texts.push_back(texts.size() + colours < values.size() ? NumberText(value)
                                                           : oFormat("#%06X", int(value)));
  return texts;
}

class RecordWriter {
 public:
  RecordWriter(oOStream& out, Term top, const WriteSettings& settings)
      : out_(out), settings_(settings) {
    ForEachStatement(top, [&](Term statement) { numbers_.emplace(statement, numbers_.size()); });
  }

  void write(Term statement) {
    WriteBroken(out_, headLine(statement));
    out_.writeChar('\n');
    writeBlock(statement);
    if (!IsTheoryTerm(statement)) return;
    for (Term inner : BodyStatements(statement)) write(inner);
    out_.writeLine(kEndRecord);
  }

 private:
  // Only a conclusion whose sources are all in the text can be read back as one.
  bool staysConclusion(Term statement) const {
    return Is(statement, Kind::Conclusion) && settings_.statementData && hasItsSources(statement);
  }

  // A graph that is drawn from stored samples evaluates nothing, so it could not learn its sources.
  bool keepsSamples(Term graph) const {
    return IsGraphTerm(graph) && settings_.graphCaches && hasItsSources(graph);
  }

  bool hasItsSources(Term statement) const {
    return std::ranges::all_of(Sources(statement), [&](Term s) { return numbers_.contains(s); });
  }

  std::string headLine(Term statement) const {
    const bool demoted = Is(statement, Kind::Conclusion) && !staysConclusion(statement);
    std::string line{kRecordMark, char(demoted ? Kind::Assumption : KindOf(statement))};
    if (Is(statement, Kind::MainTheory)) return line;

    const int level = Node(statement).level;
    if (level != 0 && level != kHiddenLevel) line += std::to_string(level);
    line += FlagsText(statement);

    const auto appendList = [&](const auto& items, std::string_view open, std::string_view between,
                                std::string_view close, auto textOf) {
      for (std::size_t i = 0; i < items.size(); ++i)
        (line += i ? between : open) += textOf(items[i]);
      if (!items.empty()) line += close;
    };
    if (staysConclusion(statement) || keepsSamples(statement)) {
      appendList(Sources(statement), " <", " ", ">",
                 [&](Term source) { return std::to_string(numbers_.at(source)); });
    }
    appendList(AttributeTexts(statement), " (", " ", ")", std::identity());
    appendList(FormulasOf(statement), " : ", " ; ", "",
               [&](Term term) { return FormulaText(term, settings_); });
    return line;
  }

  void writeBlock(Term statement) {
    if (staysConclusion(statement)) {
      out_.writeLine("%d");
      WriteDerivationSteps(out_, statement);
      out_.writeChar('\n');
    } else if (Is(statement, Kind::Comment)) {
      const eExpr& text = *CommentRecordOf(statement)->text;
      out_.writeLine("%e");
      WriteExprCode(&out_, text, {kRawLineBreak, text.background, {.png = settings_.webImages}});
      out_.writeChar('\n');
    } else if (Is(statement, Kind::Picture)) {
      out_.writeLine("%p");
      PictureOf(statement)->write(out_, kRawLineBreak, {.png = settings_.webImages});
      out_.writeChar('\n');
    } else if (Is(statement, Kind::Table)) {
      out_.printLine("%%t %d", TableOf(statement).count);
      WriteTableValuesText(statement, out_);
    } else if (IsPlotStatement(statement)) {
      Term graph = statement;
      while (Parent(graph) && !IsGraphTerm(graph)) graph = Parent(graph);
      if (numbers_.contains(graph) && keepsSamples(graph)) WriteSampleBlocks(out_, statement);
    }
  }

  oOStream& out_;
  const WriteSettings& settings_;
  std::unordered_map<Term, std::size_t> numbers_;
};

std::string ValueText(const PrefField&, const std::string& text) { return QuotedText(text); }
std::string ValueText(const PrefField&, double value) { return NumberText(value); }
std::string ValueText(const PrefField& field, int value) {
  return oFormat(field.isColour ? "#%06X" : "%d", value);
}

void WritePreferences(oOStream& out, const NotebookPrefs& prefs) {
  const NotebookPrefs standard;
  out.write("~f");
  for (const PrefField& field : kPrefFields) {
    std::visit(
        [&](auto member) {
          if (prefs.*member == standard.*member) return;
          out.writeChar(' ').write(field.key).writeChar('=').write(ValueText(field, prefs.*member));
        },
        field.member);
  }
  out.writeChar('\n');
}

bool NeedsLatestFormat(Term statement) {
  if (Is(statement, Kind::VectorFieldPlot) || Is(statement, Kind::TagPlot)) return true;
  if (!Is(statement, Kind::ScatterPlot)) return false;
  const Term range = SkipParentheses(Children(statement)[1]);
  return Is(range, Kind::Product) || Is(range, Kind::Matrix);
}

}  // namespace

int ProgramVersionNumber() {
  int number = 0;
  LineScanner version(oLoadResString(ProductString::Version));
  do {
    number = number * 10 + version.integer();
  } while (version.accept("."));
  return number;
}

int NotebookFormatNumber(const Notebook& notebook) {
  bool latest = notebook.isLocked();
  ForEachStatement(notebook.root, [&](Term statement) { latest |= NeedsLatestFormat(statement); });
  return latest ? kLatestFormat : kPlainFormat;
}

void WriteNotebookText(oOStream& out, const FileView* view, Notebook& notebook,
                       const std::string& path) {
  out.write(oLoadResString(ProductString::Name)).writeChar(' ').write(kVersionMark);
  out.printLine("%d %d %s %s", ProgramVersionNumber(), NotebookFormatNumber(notebook),
                QuotedText(CopyFileNamePart(path)).c_str(), QuotedText(notebook.title).c_str());
  const WindowLayout w = view ? view->windowLayout() : WindowLayout{};
  out.printLine("~w %d %d %d %d %d %d %d %d", w.corner.x, w.corner.y, w.size.width, w.size.height,
                w.content.width, w.content.height, w.scroll.x, w.scroll.y);
  WritePreferences(out, notebook.prefs);

  const WriteSettings settings{
      .webImages = bool(notebook.prefs.commentImages & kCommentImageWeb),
      .graphCaches = bool(notebook.prefs.graphSaving & kGraphCachesInFiles)};
  if (!notebook.isLocked()) return WriteNotebookTerm(out, notebook.root, false, settings);

  const NotebookLock& lock = notebook.lock;
  out.printLine("~k %d \"%s:%s\"", lock.key, HexText(lock.salt).c_str(),
                HexText(lock.digest).c_str());
  EnkryptStream scrambled(out, lock.key);
  WriteNotebookTerm(scrambled, notebook.root, false, settings);
}

void WriteNotebookTerm(oOStream& out, Term term, bool brackets, const WriteSettings& settings) {
  if (IsStatementTerm(term)) return RecordWriter(out, term, settings).write(term);
  const std::string text = FormulaText(term, settings);
  WriteBroken(out, brackets ? '(' + text + ')' : text);
}

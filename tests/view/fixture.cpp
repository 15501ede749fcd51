#include "fixture.h"

#include <fstream>
#include <map>
#include <sstream>

#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/term_text.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "portable/ui/application.h"
#include "view/highlight.h"
#include "view/notebook_view.h"
#include "view/refresh.h"
#include "view/typing/entries.h"

namespace {

const std::map<std::string, int, std::less<>> kCommandNames{
    {"In", Command::SelectIn},
    {"Out", Command::SelectOut},
    {"All", Command::SelectProposition},
    {"First", Command::SelectFirst},
    {"Tab", Command::SelectNext},
    {"Last", Command::SelectLast},
    {"Expression", Command::SelectExpression},
    {"Left", Command::CaretLeft},
    {"Right", Command::CaretRight},
    {"Up", Command::CaretUp},
    {"Down", Command::CaretDown},
    {"Back", Command::DeleteBack},
    {"Clear", Command::Clear},
    {"Undo", Command::Undo},
    {"Return", Command::NewAssumption}};

platform::Window& NativeWindow() { return *gCurrentFileView->nativeWindow(); }
platform::Point InWindow(BoxPoint point) { return gCurrentFileView->toDevice(point.x, point.y); }

std::string TextOfEntry(const SelectionEntry& entry) {
  const std::string term =
      IsStatementTerm(entry.term) ? std::string{char(KindOf(entry.term))} : TermText(entry.term);
  if (IsWholeCode(entry.code)) return term;
  if (IsCaretCode(entry.code)) return term + (entry.code == kCaretBefore ? "@before" : "@after");
  if (IsMatrixBlock(entry)) return std::to_string(CoveredChildren(entry).size()) + " elements";
  const int first = SelectionRangeStart(entry, 0);
  const int end = SelectionRangeEnd(entry, 0);
  return term + '@' + std::to_string(first) + (end == first ? "" : ':' + std::to_string(end));
}

}  // namespace

void ViewTest::SetUp() {
  oInitLibrary();
  driver_.emplace();
  handlesBefore_ = LiveHandleCount();
  ConnectNotebooksToEngine();
  ConnectNotebooksToDesktop();
  const auto clipboard = std::make_shared<std::string>();
  gNotebookCalls.clipboardText = [clipboard] { return *clipboard; };
  gNotebookCalls.setClipboardText = [clipboard](std::string_view text) {
    *clipboard = text;
    return true;
  };
  InstallStatementView();
  gViewCalls = {};
  shown_.clear();
  gEngineHost.showError = [](Message id) { shown_.push_back(id); };
}

void ViewTest::TearDown() {
  while (!OpenNotebooks().empty()) DiscardNotebook(OpenNotebooks().back());
  ClearErrorTerm();
  EXPECT_EQ(LiveHandleCount(), handlesBefore_);
}

void ViewTest::Open(const std::string& records, const std::string& preferences) {
  if (gCurrentNotebook) DiscardNotebook(gCurrentNotebook);
  InstallNotebook(ReadNotebook("Quorvane ~v 300 200 \"\" \"Test\"\n~w 0 0 0 0 0 0 0 0\n~f" +
                               preferences + "\n~M\n" + records + "~@\n"),
                  "");
}

void ViewTest::OpenFile(const std::string& name) {
  std::ostringstream text;
  text << std::ifstream(TESTS_FOLDER "/view/" + name).rdbuf();
  InstallNotebook(ReadNotebook(text.str()), "");
}

void ViewTest::Keys(std::string_view keys) {
  constexpr std::string_view kOpen = "«";
  constexpr std::string_view kClose = "»";
  while (!keys.empty()) {
    if (!keys.starts_with(kOpen)) {
      ExecuteCommand(Command::Key + keys.front());
      keys.remove_prefix(1);
      continue;
    }
    const std::size_t end = keys.find(kClose);
    const std::string name(keys.substr(kOpen.size(), end - kOpen.size()));
    ExecuteCommand(kCommandNames.contains(name) ? kCommandNames.at(name)
                                                : std::stoi(name, nullptr, 16));
    keys.remove_prefix(end + kClose.size());
  }
}

Term ViewTest::At(int index, const std::vector<int>& path) {
  Term term = BodyStatements(gCurrentNotebookRoot)[index];
  for (const int step : path) term = Child(term, step);
  return term;
}

std::string ViewTest::Formula(int index) { return TermText(At(index, {0})); }

std::string ViewTest::Outline() {
  std::string text;
  for (const Term statement : BodyStatements(gCurrentNotebookRoot)) {
    if (!text.empty()) text += ' ';
    text += char(KindOf(statement)) + std::to_string(Node(statement).level);
    if (IsAssumptionOrConclusion(statement)) text += ':' + TermText(Child(statement, 0));
  }
  return text;
}

std::string ViewTest::Selection() {
  std::string text;
  for (const SelectionEntry& entry : SelectedEntries())
    text += (text.empty() ? "" : " & ") + TextOfEntry(entry);
  return text;
}

BoxRect ViewTest::BoxOf(Term term) {
  EnsureNotebookLayout(gCurrentNotebook);
  return ComputeTermScreenRect(term);
}

BoxPoint ViewTest::MiddleOf(Term term) {
  const BoxRect box = BoxOf(term);
  return {(box.left + box.right) / 2, box.baseline()};
}

void ViewTest::Click(BoxPoint point, platform::Modifiers modifiers) {
  driver_->click(NativeWindow(), InWindow(point), modifiers);
  driver_->runUntilIdle();
}

void ViewTest::Drag(BoxPoint from, BoxPoint to) {
  driver_->drag(NativeWindow(), {InWindow(from), InWindow(to)});
  driver_->runUntilIdle();
}

void ViewTest::Mouse(platform::EventKind kind, BoxPoint point, platform::Modifiers modifiers) {
  driver_->mouse(NativeWindow(), kind, InWindow(point), modifiers);
}

std::vector<std::uint8_t> ViewTest::WindowPixels() {
  driver_->runUntilIdle();
  UpdateNotebookViews(gCurrentNotebook);
  const BoxRect area = gCurrentFileView->bounds;
  oPixMap copy({0, 0, 300, 300}, gCurrentFileView->scale, PixelKind::Screen);
  gCurrentFileView->copyPort(area.left, area.top, copy);
  return copy.readPixels();
}

std::unique_ptr<oPixMap> ViewTest::Picture(const BoxRect& area) {
  auto picture = NewPixMap(area, gCurrentFileView->scale, PixelKind::Screen);
  PaintNotebook(*gCurrentNotebook, *picture, area);
  return picture;
}

#include "view/print.h"

#include <ctime>
#include <optional>

#include "engine/terms/payload.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "platform/text_encoding.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/printing.h"
#include "view/layout/metrics.h"
#include "view/layout/term_layout.h"
#include "view/refresh.h"

namespace {

// Asking the printer is slow, and every paint needs this.
std::optional<int> gScreenPageHeight;

int ScreenPageHeight() {
  if (!gScreenPageHeight) {
    const PrinterPageInfo page = oPrinterPageInfo();
    gScreenPageHeight =
        page.printable.height() * gDisplayMetrics.physScale / ScaleOfResolution(page.resolution);
  }
  return *gScreenPageHeight;
}

int HeaderHeight(const Notebook& notebook, int scale) {
  constexpr int kLines = 3;
  return notebook.prefs.pageHeader.empty()
             ? 0
             : PointsToUnits(kLines * notebook.prefs.smallerSize, scale);
}

void DrawPageHeader(oGraphPort& port, const Notebook& notebook, int page) {
  port.relocate(0, 0);
  const DrawScope scope(port, &notebook);
  port.drawString(PageHeaderText(notebook, page), StyleFont(NotebookStyle::Caption), gLineUnit,
                  gLevel1TextSize);
}

std::string TextOfNow(const char* format) {
  const std::time_t now = std::time(nullptr);
  char text[32];
  return {text, std::strftime(text, sizeof text, format, std::localtime(&now))};
}

void ForgetPageHeight() {
  gScreenPageHeight.reset();
  for (Notebook* notebook : OpenNotebooks()) InvalidateNotebookViews(notebook);
}

// Such a page begins below the break's own line.
bool FollowsPageBreak(Term root, int top) {
  Term above = nullptr;
  for (const Term statement : BodyStatements(root))
    if (IsPlaced(statement) && Node(statement).box.top < top) above = statement;
  return Is(above, Kind::PageBreak);
}

}  // namespace

std::vector<int> PaginateNotebook(Term root, int pageHeight) {
  std::vector<int> tops{0};
  if (pageHeight <= 0) return tops;
  bool pageIsEmpty = true;
  bool breakPending = false;
  for (const Term statement : BodyStatements(root)) {
    if (!IsPlaced(statement)) continue;
    if (Is(statement, Kind::PageBreak)) {
      breakPending = !pageIsEmpty;
      continue;
    }
    const BoxRect& box = Node(statement).box;
    if (breakPending || (!pageIsEmpty && box.bottom > tops.back() + pageHeight))
      tops.push_back(box.top);
    while (box.bottom > tops.back() + pageHeight) tops.push_back(tops.back() + pageHeight);
    pageIsEmpty = breakPending = false;
  }
  return tops;
}

void DrawPageBreakLines(FileView& view) {
  if (!view.notebook || !IsPlaced(view.notebook->root) || gRootBeingPrinted) return;
  const int height = ScreenPageHeight() - HeaderHeight(*view.notebook, gDisplayMetrics.physScale);
  for (const int top : PaginateNotebook(view.notebook->root, height)) {
    const int y = top - 2;  // in the gap above the statement
    if (top == 0 || y < view.bounds.top || y >= view.bounds.bottom) continue;
    if (FollowsPageBreak(view.notebook->root, top)) continue;
    view.beginLine(1, kPortWhite, Dash::Dashed, DrawMode::Xor);
    view.moveTo(view.bounds.left, y);
    view.lineTo(view.bounds.right, y);
    view.endLine();
  }
}

PaperLayout::PaperLayout(Notebook& notebook, int scale, int pageHeight)
    : notebook_(notebook), pageHeight_(pageHeight), printing_(gRootBeingPrinted, notebook.root) {
  ScopeExit undo([this] { ClearTermLayouts(notebook_.root); });
  oGraphPort measuring(scale);
  const DrawScope scope(measuring, &notebook);
  ClearTermLayouts(notebook.root);
  LayoutTerm(notebook.root, 0);
  tops_ = PaginateNotebook(notebook.root, pageHeight);
  undo.dismiss();
}

PaperLayout::~PaperLayout() {
  ClearTermLayouts(notebook_.root);
  InvalidateNotebookViews(&notebook_);
}

void PaperLayout::drawPage(oGraphPort& port, int page, int margin) const {
  const int top = tops_[page - 1];
  port.relocate(0, top - margin);
  const int bottom = page < pageCount() ? tops_[page] : top + pageHeight_;
  const BoxRect area{0, top, port.bounds.right, bottom};
  const ScopedClip clip(port, area);
  const DrawScope scope(port, &notebook_);
  gTermClipBox = area;
  DrawTerm(notebook_.root);
}

std::string PageHeaderText(const Notebook& notebook, int page) {
  const std::string& header = notebook.prefs.pageHeader;
  std::string text;
  for (std::size_t i = 0; i < header.size(); ++i) {
    const bool isCode = header[i] == '?' && i + 1 < header.size();
    switch (isCode ? header[++i] : 0) {
      case 'n': text += platform::FromUtf8(notebook.displayName()); break;
      case 'd': text += TextOfNow("%F"); break;
      case 't': text += TextOfNow("%R"); break;
      case 'p': text += std::to_string(page); break;
      case 'a': text += '1'; break;  // pages never lie side by side
      default: text += header[i];
    }
  }
  return text;
}

void PrintNotebook() {
  Notebook* notebook = gCurrentNotebook;
  if (!notebook || !oPrintDialog()) return;
  ForgetPageHeight();
  const ScopedHiliteOff off;
  EndCommentEdit();
  const PrinterPageInfo page = oPrinterPageInfo();
  const int scale = ScaleOfResolution(page.resolution);
  const int header = HeaderHeight(*notebook, scale);
  const PaperLayout paper(*notebook, scale, page.printable.height() - header);
  oPrintJob(paper.pageCount(), [&](wPrinterPort& port, int number) {
    DrawPageHeader(port, *notebook, number);
    paper.drawPage(port, number, header);
  });
}

void RunPrinterSetup() {
  oPrintSetupDialog();
  ForgetPageHeight();
}

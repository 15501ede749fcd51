// Cutting a notebook into pages, and printing them.
#pragma once

#include <string>
#include <vector>

#include "engine/terms/term.h"
#include "platform/types.h"
#include "portable/runtime/scoped.h"

class FileView;
class Notebook;
class oGraphPort;

// A folded group of nothing but declarations.
bool IsLeftOffPaper(Term statement);
// The tops of the pages of a root that has been laid out; the first is 0.
std::vector<int> PaginateNotebook(Term root, int pageHeight);
// In exclusive-or mode: a second call takes them away.
void DrawPageBreakLines(FileView& view);

// Set while a notebook is laid out for paper, and so cannot be shown on the screen.
inline Term gRootBeingPrinted = nullptr;

// Both count from 1. What is too wide for a page goes on across further ones.
struct PagePlace {
  int down = 1;
  int across = 1;
};

// A notebook laid out for a printer while this lives; afterwards for the screen again. Its pages
// begin where the lines on the screen say.
class PaperLayout {
 public:
  PaperLayout(Notebook& notebook, int scale, platform::Size page);
  PaperLayout(const PaperLayout&) = delete;
  ~PaperLayout();

  int pageCount() const { return static_cast<int>(pages_.size()); }
  // Pages count from 1, in the order of printing.
  PagePlace placeOf(int page) const { return pages_[page - 1]; }
  // The margin is left free at the top.
  void drawPage(oGraphPort& port, int page, int margin = 0) const;

 private:
  // What one page shows of a statement's width.
  struct Strip {
    int left = 0;
    int right = 0;
  };

  void layOut();
  int endOf(int down) const;
  std::vector<Term> statementsOn(int down) const;
  int contentHeight(int down) const;
  // The first for the leftmost page.
  std::vector<Strip> stripsOf(Term statement) const;

  Notebook& notebook_;
  int scale_;
  platform::Size page_;
  ScopedSet<Term> printing_{gRootBeingPrinted};
  std::vector<int> tops_;
  std::vector<PagePlace> pages_;
};

// The notebook's page header with its codes filled in.
std::string PageHeaderText(const Notebook& notebook, PagePlace page);

void PrintNotebook();
void RunPrinterSetup();

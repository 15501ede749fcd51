// Cutting a notebook into pages, and printing them.
#pragma once

#include <string>
#include <vector>

#include "engine/terms/term.h"
#include "portable/runtime/scoped.h"

class FileView;
class Notebook;
class oGraphPort;

// The tops of the pages of a root that has been laid out; the first is 0.
std::vector<int> PaginateNotebook(Term root, int pageHeight);
// In exclusive-or mode: a second call takes them away.
void DrawPageBreakLines(FileView& view);

// Set while a notebook is laid out for paper, and so cannot be shown on the screen.
inline Term gRootBeingPrinted = nullptr;

// A notebook laid out for a printer while this lives; afterwards for the screen again.
class PaperLayout {
 public:
  PaperLayout(Notebook& notebook, int scale, int pageHeight);
  PaperLayout(const PaperLayout&) = delete;
  ~PaperLayout();

  int pageCount() const { return static_cast<int>(tops_.size()); }
  // Pages count from 1. The margin is left free at the top.
  void drawPage(oGraphPort& port, int page, int margin = 0) const;

 private:
  Notebook& notebook_;
  int pageHeight_;
  ScopedSet<Term> printing_;
  std::vector<int> tops_;
};

// The notebook's page header with its codes filled in.
std::string PageHeaderText(const Notebook& notebook, int page);

void PrintNotebook();
void RunPrinterSetup();

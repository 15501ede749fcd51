// Statements that read as sentences, with terms and popup buttons among their words.
#pragma once

#include <array>
#include <span>
#include <variant>
#include <vector>

#include "engine/terms/term.h"
#include "portable/ui/menus.h"
#include "view/layout/icons.h"

using SentenceItem = std::variant<Term, MenuButton*, StatementIcon>;

// The extent of the sentence that was laid out last.
inline int gSentenceWidth = 0;
inline int gSentenceHeight = 0;

// The template is a string with "&", a digit and a letter for each item. Terms and buttons get
// their boxes in the statement, and `places` the left end of the axis of each item's words. Width 0
// is a page's. Returns the sentence's box, whose ascent is that of the first line.
BoxRect LayoutSentence(int top, int templateId, int width, std::span<BoxPoint> places,
                       std::span<const SentenceItem> items);
// For the statement at `gTermRect`.
void DrawSentenceItems(Term statement, int templateId, std::span<const BoxPoint> places,
                       std::span<const SentenceItem> items);

// The sentence of a declaration, a rule or a plot, laid out. Its buttons are made from the
// statement's settings, so nothing about them is kept between uses.
class StatementSentence {
 public:
  explicit StatementSentence(Term statement);
  StatementSentence(const StatementSentence&) = delete;

  const BoxRect& box() const { return box_; }
  void draw() const;
  // Null when the point of the statement lies on no button.
  MenuButton* buttonAt(BoxPoint point);
  // Gives the statement the setting that one of the buttons now shows.
  void store(const MenuButton& button);

 private:
  Term statement_;
  int templateId_ = 0;
  std::array<MenuButton, 5> buttons_{};
  std::vector<SentenceItem> items_;
  BoxRect box_;
};

bool HasSentence(Term statement);
// Gives the plot what its button of that number now shows; "Other..." asks for the colour.
void StorePlotButton(Term plot, int index, const MenuButton& button);

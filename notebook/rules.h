// The notebook's transformation rules, and the choice among several results.
#pragma once

#include <string_view>
#include <vector>

#include "engine/terms/host.h"
#include "engine/terms/term.h"
#include "notebook/cascade/cascade.h"

// The result of the rules, or null when none applies. With a result the term is freed, unless it
// has a parent.
Term ApplyNotebookRules(Term term, RuleSet rules);

Term TransformStep(Term part);
Term ReapplyTransform(Term part, StepWords words);

// What the "Please Choose" dialogs show: four candidates from the page's offset on. Not owned.
inline constexpr int kChoicesOnPage = 4;
extern std::vector<Term> gChoiceCandidates;
extern int gChoicePage;

// How those dialogs end: cancelled, with a candidate 1 to 4 of the page, or to turn the page.
inline constexpr int kChoiceCancelled = 0;
inline constexpr int kChoiceMore = 5;
inline constexpr int kChoiceBack = 6;

// The index of the chosen candidate, or -1.
int ChooseTransformCandidate(Term term);
// 1 or 2, or the dialog's code for neither.
int ChooseResultOfTwo(Term first, Term second, std::string_view label);
bool ChoiceCandidateExists(int slot);

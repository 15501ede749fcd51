// The calls by which the engine reaches the rooms above it. The defaults work without a window.
#pragma once

#include <optional>
#include <string>

#include "engine/terms/payload.h"
#include "engine/terms/questions.h"
#include "engine/terms/term.h"
#include "portable/runtime/error.h"
#include "portable/runtime/upcall.h"

// Which notebook rules a computation asks for. Quietly: of several results the first, unasked.
enum class RuleSet { Simplify, Expand, ExpandQuietly };

// Where the headless defaults leave the message that a person would have seen.
inline Message gLastShownMessage = Message::None;

struct EngineHost {
  // Boxes after which the computation goes on. An error box also shows gErrorTerm.
  Upcall<void(Message id)> showError = [](Message id) { gLastShownMessage = id; };
  Upcall<void(Message id)> showInformation = [](Message id) { gLastShownMessage = id; };
  // Draws gErrorTerm below an error's text.
  ErrorDisplayHook drawErrorTerm = nullptr;

  // The result of the notebook's rules, or null when none applies. With a result the term is freed,
  // unless it has a parent.
  Upcall<Term(Term term, RuleSet rules)> applyNotebookRules;

  // Shows two terms to choose from, of which the second may be null, under a name.
  Upcall<int(Term first, Term second, std::string_view label)> chooseResultOfTwo;

  // Beeps and asks "Big Expand?".
  Upcall<BigExpandReply(Term term, bool allowsNumeric)> askBigExpand;
  // Asks under which name a predefined name is to be declared; nothing for Cancel. The proposal is
  // empty when the usual name is taken; `again` is set after a name was refused.
  Upcall<std::optional<std::string>(Predefined number, const std::string& proposal, bool again)>
      introduceName = [](Predefined, const std::string& proposal, bool again) {
        return proposal.empty() || again ? std::nullopt : std::optional(proposal);
      };
  Upcall<bool(char c)> isNameCharacter = [](char c) {
    return c < 0 || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  };
  // A full resolution has met a name without a declaration, or one that is defined as a function
  // and may not be declared so: the user may change that.
  Upcall<void(Term name, bool show)> offerDeclaration;
  // Takes over a declaration that the engine has made and puts it at the top of the container.
  // When null, the engine makes it the container's first statement.
  Upcall<void(Term declaration, Term container)> insertDeclaration;

  // The page is about to make something else of the declared name, and of what holds it: 2 f of
  // f(2), or v(t) of v t.
  Upcall<void(Term declaration)> readingChanges;

  // A resolution is about to free a term, or has changed its children (then both are the same):
  // what is selected in the old one is from now on the whole of the replacement.
  Upcall<void(Term old, Term replacement)> termReplaced;
  // The term is laid out anew later, when the resolution is over.
  Upcall<void(Term term)> deferLayout;
  Upcall<void(Term term)> invalidateTermDisplay;
  // Makes the statement visible and the only selection.
  Upcall<void(Term statement)> revealStatement;
  // What was computed from the statement goes stale.
  Upcall<void(Term container, Term changed)> notifyDependents;

  // A statement is about to be freed: queues, cached pictures and animations must forget it. These
  // and the freeing functions must not raise.
  Upcall<void(Term statement)> forgetStatement;
  Upcall<CommentRecord*(const CommentRecord* record)> copyComment;
  Upcall<void(CommentRecord* record)> freeComment;
  Upcall<ExprPicture*(const ExprPicture* picture)> copyPicture;
  Upcall<void(ExprPicture* picture)> freePicture;
};
inline EngineHost gEngineHost;

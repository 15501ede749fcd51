// The term that an error concerns, which its message shows.
#pragma once

#include "engine/terms/term.h"
#include "portable/runtime/error.h"
#include "portable/runtime/memory.h"
#include "portable/runtime/poll.h"

// Never dangles: freeing the term clears it, but a term freed by the unwinding of an error is kept
// until ClearErrorTerm, so that the message can show it.
inline Term gErrorTerm = nullptr;

void SetErrorTerm(Term term);
void ClearErrorTerm();
[[noreturn]] void RaiseErrorAtTerm(Message id, Term term);
// Shows the message and goes on.
void ReportErrorAtTerm(Message id, Term term);

// For every recursion over terms: raises when the stack is nearly used up, or Esc was pressed.
inline void CheckRecursionDepth(Term term) {
  if (oStackExhausted()) [[unlikely]]
    RaiseErrorAtTerm(Message::CircularDefinition, term);
  oPollUserBreak();
}

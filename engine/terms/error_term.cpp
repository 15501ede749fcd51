#include "engine/terms/error_term.h"

#include "engine/terms/host.h"
#include "portable/runtime/scoped.h"

void SetErrorTerm(Term term) {
  gErrorTerm = term;
  gErrorDisplayHook = gEngineHost.drawErrorTerm;
}

void RaiseErrorAtTerm(Message id, Term term) {
  SetErrorTerm(term);
  oRaiseError(id);
}

void ReportErrorAtTerm(Message id, Term term) {
  SetErrorTerm(term);
  const ScopeExit forget(ClearErrorTerm);
  gEngineHost.showError(id);
}

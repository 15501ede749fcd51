/*
 * Throws message ids as oError and keeps one global detail text beside them. A detail is stored
 * before the throw, so whoever catches the error can still build the full text from it. The
 * display hook also marks whether that detail is the current one.
 */
#include "portable/runtime/error.h"

#include "portable/runtime/resources.h"

ErrorContext gErrorContext;
ErrorDisplayHook gErrorDisplayHook = nullptr;
ErrorDisplayHook gErrorDetailDrawer = nullptr;
std::string gErrorDetail;

void oRaiseError(Message id) { throw oError{id}; }

void oRaiseError(Message id, std::string_view detail) {
  SetErrorDetail(detail);
  oRaiseError(id);
}

void RaiseIfError(Message id) {
  if (id != Message::None) oRaiseError(id);
}

void RaiseUnimplementedError() { oRaiseError(Message::Unimplemented); }

ErrorFrame::ErrorFrame() {
  // Raises before counting: a constructor that throws gets no destructor call, so nothing would
  // take the count back.
  if (gErrorContext.depth == ErrorContext::kMaxFrames) oRaiseError(Message::RunawayRecursion);
  ++gErrorContext.depth;
}

const char* oLoadMessageText(Message id) { return oLoadResString(id); }

std::string oBuildErrorText(Message id) {
  const char* known = oLoadMessageText(id);
  const std::string text = known ? known : oLoadMessageText(Message::Crash);
  return id == Message::None ? text : text + '\n' + gErrorDetail;
}

void DrawErrorDetail(oGraphPort& port, const BoxRect& box) {
  if (gErrorDetailDrawer) gErrorDetailDrawer(port, box);
}

void SetErrorDetail(std::string_view text) {
  constexpr std::size_t kLongestDetail = 255;
  gErrorDetail = text.substr(0, kLongestDetail);
  gErrorDisplayHook = DrawErrorDetail;
}

void ClearErrorDetail() {
  gErrorDetail.clear();
  gErrorDisplayHook = nullptr;
}

const char* ErrorDetail() {
  // Another hook may have replaced DrawErrorDetail while the string is still filled, so the hook
  // decides.
  return gErrorDisplayHook == DrawErrorDetail ? gErrorDetail.c_str() : nullptr;
}

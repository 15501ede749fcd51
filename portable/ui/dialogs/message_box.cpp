#include "portable/ui/dialogs/message_box.h"

#include <cerrno>
#include <cstring>

#include "platform/windows/queue.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/library_strings.h"
#include "portable/ui/ports/display.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"

namespace {

// The term that the error concerns, if there is one. It is mostly part of a computation's own copy,
// which no view could highlight.
std::shared_ptr<const platform::Bitmap> PictureOfError(Message id) {
  constexpr BoxRect kBox{0, 0, 400, 72};
  if (!gErrorDisplayHook || ErrorDetail() || id == Message::UserBreak) return nullptr;
  const ScopedSet uninterrupted(gPollingOff, true);
  std::shared_ptr<const platform::Bitmap> picture;
  oCatchError([&] {
    oPixMap port(kBox, gDisplayMetrics.physScale, PixelKind::Screen);
    const platform::Bitmap blank = port.bitmap();
    gErrorDisplayHook(port, kBox);
    if (port.bitmap() != blank) picture = std::make_shared<platform::Bitmap>(port.bitmap());
  });
  return picture;
}

Answer Show(const platform::MessageBox& box) {
  const ModalScope modal;
  return platform::ShowMessageBox(box);
}

}  // namespace

void oShowErrorMessage(Message id) {
  if (id == Message::UserBreak) {
    // The question about saving comes first, and may be answered with Cancel.
    const bool closes = platform::CloseWaiting();
    if (closes) SetStatusText(oLoadMessageText(id));
    if (closes || gErrorDetail == kCancelledInDialog) return ClearErrorDetail();
  }
  if (id == Message::SystemError) {
    const std::string text = std::strerror(errno);
    oMessageBox(text, oLoadResString(LibraryString::ErrorCaption), BoxIcon::Information,
                BoxButtons::Ok, id);
    return;
  }
  const platform::MessageBox box{oBuildErrorText(id),  oLoadResString(ProductString::Name),
                                 BoxIcon::Error,       BoxButtons::Ok,
                                 static_cast<int>(id), PictureOfError(id)};
  ClearErrorDetail();
  oBeep();
  Show(box);
}

Answer oShowInfoMessage(Message id) {
  const char* text = oLoadMessageText(id);
  if (!text) return Answer::None;
  return oMessageBox(text, oLoadResString(LibraryString::InformationCaption), BoxIcon::Information,
                     BoxButtons::Ok, id);
}

Answer oMessageBox(std::string_view text, std::string_view caption, BoxIcon icon,
                   BoxButtons buttons, Message id) {
  if (caption.empty()) caption = oLoadResString(ProductString::Name);
  return Show({std::string(text), std::string(caption), icon, buttons, static_cast<int>(id)});
}

SaveChanges oAskSaveChanges(std::string_view name) {
  LibraryString question = LibraryString::SaveFileQuestion;
  std::string subject(name);
  if (gApplication.embedding) {
    question = LibraryString::UpdateContainerQuestion;
    subject = gActiveWindow && gActiveWindow->embeddedObject
                  ? gShellCalls.containerName(*gActiveWindow)
                  : oLoadResString(LibraryString::UnknownContainer);
    // What is edited in place is part of the container's document, which has its own question.
    if (subject.empty()) return SaveChanges::Yes;
  }
  switch (oMessageBox(oFormat(oLoadResString(question), subject.c_str()), {}, BoxIcon::Information,
                      BoxButtons::YesNoCancel)) {
    case Answer::Yes: return SaveChanges::Yes;
    case Answer::No: return SaveChanges::No;
    default: return SaveChanges::Cancel;
  }
}

bool oReportCommonDialogError(CommonDialogError error) {
  switch (error) {
    case CommonDialogError::None: return false;
    case CommonDialogError::Internal: oShowErrorMessage(Message::Crash); break;
    case CommonDialogError::OutOfMemory: oShowErrorMessage(Message::OutOfMemory); break;
    case CommonDialogError::Printer: oShowErrorMessage(Message::PrinterError); break;
    case CommonDialogError::NoDefaultPrinter: oShowErrorMessage(Message::NoDefaultPrinter); break;
    case CommonDialogError::PrinterNotFound: oShowErrorMessage(Message::PrinterNotFound); break;
    case CommonDialogError::NoFonts: oShowErrorMessage(Message::FontsNotLoaded); break;
    case CommonDialogError::Other: break;
  }
  return true;
}

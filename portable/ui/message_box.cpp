/*
 * Puts errors, notices and questions on screen as modal boxes. Errors and notices arrive as
 * message ids whose text is fetched here, a question is formatted from a resource string and a
 * name, and all of them end in oMessageBox, which settles the caption and waits for the answer.
 * The callers above it then narrow that answer to what they need.
 */
#include "portable/ui/message_box.h"

#include <cerrno>
#include <cstring>

#include "portable/runtime/error.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialog.h"
#include "portable/ui/library_strings.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"

void oShowErrorMessage(Message id) {
  if (id == Message::SystemError) {
    // Copied before the caption is loaded, since any later call may change errno or the buffer
    // behind strerror.
    const std::string text = std::strerror(errno);
    oMessageBox(text, oLoadResString(LibraryString::ErrorCaption), BoxIcon::Information,
                BoxButtons::Ok, id);
    return;
  }
  const std::string text = oBuildErrorText(id);
  // Cleared only once the text is built, so that a detail meant for this error can't turn up in
  // the next.
  ClearErrorDetail();
  oBeep();
  oMessageBox(text, {}, BoxIcon::Error, BoxButtons::Ok, id);
}

Answer oShowInfoMessage(Message id) {
  const char* text = oLoadMessageText(id);
  // An id without a text shows no box, which the caller sees as Answer::None.
  if (!text) return Answer::None;
  return oMessageBox(text, oLoadResString(LibraryString::InformationCaption), BoxIcon::Information,
                     BoxButtons::Ok, id);
}

Answer oMessageBox(std::string_view text, std::string_view caption, BoxIcon icon,
                   BoxButtons buttons, Message id) {
  if (caption.empty()) caption = oLoadResString(ProductString::Name);
  // Lives until the box has returned, so the whole wait counts as modal.
  const ModalScope modal;
  return platform::ShowMessageBox(
      {std::string(text), std::string(caption), icon, buttons, static_cast<int>(id)});
}

SaveChanges oAskSaveChanges(std::string_view name) {
  LibraryString question = LibraryString::SaveFileQuestion;
  std::string subject(name);
  if (gApplication.embedding) {
    question = LibraryString::UpdateContainerQuestion;
    subject = gActiveWindow && gActiveWindow->embeddedObject
                  ? gShellCalls.containerName(*gActiveWindow)
                  : oLoadResString(LibraryString::UnknownContainer);
    // With no container name to put into the question, nothing is asked and the answer is No.
    if (subject.empty()) return SaveChanges::No;
  }
  switch (oMessageBox(oFormat(oLoadResString(question), subject.c_str()), {}, BoxIcon::Information,
                      BoxButtons::YesNoCancel)) {
    case Answer::Yes: return SaveChanges::Yes;
    case Answer::No: return SaveChanges::No;
    // Whatever is neither Yes nor No, Answer::None included, cancels instead of passing for No.
    default: return SaveChanges::Cancel;
  }
}

// Answers whether there was an error, not whether a box appeared: Other gives true in silence.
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

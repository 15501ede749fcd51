// Message boxes. While one is up, the windows refuse input and the user-break poll is quiet.
#pragma once

#include <string_view>

#include "platform/dialogs/prompts.h"
#include "portable/runtime/message.h"

using platform::Answer;
using platform::BoxButtons;
using platform::BoxIcon;

// The message with the error's detail, which is then forgotten.
void oShowErrorMessage(Message id);
// Answer::None, and no box, when the message has no text.
Answer oShowInfoMessage(Message id);
// An empty caption is the product's name. Tests know the box by its id.
Answer oMessageBox(std::string_view text, std::string_view caption = {},
                   BoxIcon icon = BoxIcon::Information, BoxButtons buttons = BoxButtons::Ok,
                   Message id = Message::None);

enum class SaveChanges { Cancel = 0, Yes = 1, No = 2 };
SaveChanges oAskSaveChanges(std::string_view name);

// Why one of the system's dialogs failed.
enum class CommonDialogError {
  None,
  Internal,
  OutOfMemory,
  Printer,
  NoDefaultPrinter,
  PrinterNotFound,
  NoFonts,
  Other,
};
// Shows the message that belongs to it, if any; answers whether there was an error.
bool oReportCommonDialogError(CommonDialogError error);

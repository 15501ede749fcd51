/*
 * Runs a dialog from a list of fields, each a pair of functions that show a variable and store it
 * back. The functions hold references, so the variables must outlive run(). Showing happens as the
 * dialog opens; storing happens at its end, and only after every requirement has been met, so a
 * refused or cancelled dialog leaves the variables alone.
 */
#include "portable/ui/dialogs/form.h"

#include "portable/ui/dialogs/message_box.h"

Message ObjectionToReal(int id) { return oGetDlgNumber(id) ? Message::None : Message::NotANumber; }

Message ObjectionToInteger(int id) {
  // Text that is no number is caught first, as oGetDlgInt would read it as 0. A number such as 2.5
  // equals no int and is refused too.
  const std::optional<double> number = oGetDlgNumber(id);
  return number && *number == oGetDlgInt(id) ? Message::None : Message::NotAnInteger;
}

Form& Form::text(int id, std::string& value) {
  return field([id, &value] { oSetDlgText(id, value); }, [id, &value] { value = oGetDlgText(id); });
}

Form& Form::real(int id, double& value) {
  return require(id, [id] { return ObjectionToReal(id); })
      .field([id, &value] { oSetDlgReal(id, value); }, [id, &value] { value = oGetDlgReal(id); });
}

Form& Form::integer(int id, int& value) {
  return require(id, [id] { return ObjectionToInteger(id); })
      .field([id, &value] { oSetDlgInt(id, value); }, [id, &value] { value = oGetDlgInt(id); });
}

Form& Form::integerText(int id, std::string& value) {
  // Spaces alone count as empty and are stored as an empty string.
  const auto isEmpty = [id] { return oGetDlgText(id).find_first_not_of(' ') == std::string::npos; };
  return require(id, [=] { return isEmpty() ? Message::None : ObjectionToInteger(id); })
      .field([id, &value] { oSetDlgText(id, value); },
             [=, &value] { value = isEmpty() ? "" : std::to_string(oGetDlgInt(id)); });
}

Form& Form::require(int id, std::function<Message()> objection) {
  requirements_.push_back({id, std::move(objection)});
  return *this;
}

Form& Form::check(int id, bool& value) {
  return field([id, &value] { oSetDlgCheck(id, value); },
               [id, &value] { value = oGetDlgCheck(id); });
}

Form& Form::field(std::function<void()> show, std::function<void()> store) {
  fields_.push_back({std::move(show), std::move(store)});
  return *this;
}

Form& Form::onCommand(std::function<void(int id, Notify)> command) {
  command_ = std::move(command);
  return *this;
}

void Form::store() const {
  for (const auto& [id, objection] : requirements_) {
    const Message why = objection();
    if (why == Message::None) continue;
    // Takes back the end code, so the dialog stays up. The first objection, in the order of the
    // require() calls, is the only one shown.
    gDialogResult = kDialogRunning;
    oShowErrorMessage(why);
    return oSetDlgEditSel(id, 0, static_cast<int>(oGetDlgText(id).size()));
  }
  for (const Field& field : fields_) field.store();
}

bool Form::run(DialogId id) {
  const auto show = [this] {
    for (const Field& field : fields_) field.show();
  };
  // Any positive code stores the fields, but only kDialogAccepted answers true: a button with
  // ends=3 stores and still gives false.
  return oRunModalDialog(id, {show, command_, [this](int) { store(); }}) == kDialogAccepted;
}

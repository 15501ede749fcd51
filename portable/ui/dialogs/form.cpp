#include "portable/ui/dialogs/form.h"

#include <charconv>

namespace {

template <class Number>
void StoreNumber(int id, Number& value) {
  const std::string text = oGetDlgText(id);
  const std::size_t start = std::min(text.find_first_not_of(' '), text.size());
  std::from_chars(text.data() + start, text.data() + text.size(), value);
}

}  // namespace

Form& Form::text(int id, std::string& value) {
  return field([id, &value] { oSetDlgText(id, value); }, [id, &value] { value = oGetDlgText(id); });
}

Form& Form::real(int id, double& value) {
  return field([id, &value] { oSetDlgReal(id, value); }, [id, &value] { StoreNumber(id, value); });
}

Form& Form::integer(int id, int& value) {
  return field([id, &value] { oSetDlgInt(id, value); }, [id, &value] { StoreNumber(id, value); });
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

bool Form::run(DialogId id) {
  const auto show = [this] {
    for (const Field& field : fields_) field.show();
  };
  const auto store = [this](int) {
    for (const Field& field : fields_) field.store();
  };
  return oRunModalDialog(id, {show, command_, store}) == kDialogAccepted;
}

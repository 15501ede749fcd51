// A dialog whose controls each show one variable, and store into it on OK.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "portable/runtime/message.h"
#include "portable/ui/dialogs/dialog.h"

// What there is to say against the text of a field that wants a number.
Message ObjectionToReal(int id);
Message ObjectionToInteger(int id);

class Form {
 public:
  Form& text(int id, std::string& value);
  // These take nothing but a number.
  Form& real(int id, double& value);
  Form& integer(int id, int& value);
  Form& integerText(int id, std::string& value);  // may be left empty
  // As long as it answers a message, OK shows that and puts the caret into the field.
  Form& require(int id, std::function<Message()> objection);
  Form& check(int id, bool& value);
  // The radio buttons from `first` to `last`; the value is the position of the checked one.
  template <class Value>
  Form& radio(int first, int last, Value& value) {
    return field([=, &value] { oSetDlgRadio(first, last, static_cast<int>(value)); },
                 [=, &value] { value = static_cast<Value>(oGetDlgRadio(first, last)); });
  }
  // A value that the menu lacks stays, unless the user chooses another.
  template <class Value>
  Form& combo(int id, PopupMenu menu, Value& value) {
    return field([=, &value] { oFillComboFromMenu(id, menu, static_cast<int>(value)); },
                 [=, &value] {
                   value = static_cast<Value>(oGetComboValue(id, menu, static_cast<int>(value)));
                 });
  }
  Form& field(
      std::function<void()> show, std::function<void()> store = [] {});
  Form& onCommand(std::function<void(int id, Notify)> command);

  // Whether it ended with OK.
  bool run(DialogId id);

 private:
  struct Field {
    std::function<void()> show;
    std::function<void()> store;
  };
  struct Requirement {
    int id;
    std::function<Message()> objection;
  };

  void store() const;

  std::vector<Field> fields_;
  std::vector<Requirement> requirements_;
  std::function<void(int id, Notify)> command_;
};

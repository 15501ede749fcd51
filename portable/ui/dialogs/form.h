// A dialog whose controls each show one variable, and store into it on OK.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "portable/ui/dialogs/dialog.h"

class Form {
 public:
  Form& text(int id, std::string& value);
  // A field that holds no number leaves its variable alone.
  Form& real(int id, double& value);
  Form& integer(int id, int& value);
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

  std::vector<Field> fields_;
  std::function<void(int id, Notify)> command_;
};

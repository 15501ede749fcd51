// The answers that a test has prepared, as the questions of this layer find them.
#pragma once

#include <deque>

#include "platform/testing/testing.h"

namespace platform::testing {

struct Driver::Script {
  struct DialogAnswer {
    int dialog;
    std::function<void(Dialog&)> act;
  };

  std::deque<Answer> buttons;
  std::deque<std::optional<std::string>> files;
  std::deque<std::optional<Rgb>> colors;
  std::deque<int> popups;
  std::deque<DialogAnswer> dialogs;
  Answerer* rest = nullptr;
  std::vector<MessageBox> messages;
  std::vector<std::string> opened;
};

// Null unless a driver lives.
Driver::Script* CurrentScript();
// The same, but throws where there is neither a driver nor a screen with a person before it.
Driver::Script* ScriptFor(const std::string& question);

template <class T, class Ask, class... Arguments>
T NextAnswer(std::deque<T>& answers, const std::string& question, Ask ask,
             const Arguments&... arguments) {
  if (Answerer* rest = CurrentScript()->rest; rest && answers.empty())
    return (rest->*ask)(arguments...);
  if (answers.empty()) throw Unanswered("no answer is prepared for " + question);
  T answer = std::move(answers.front());
  answers.pop_front();
  return answer;
}

}  // namespace platform::testing

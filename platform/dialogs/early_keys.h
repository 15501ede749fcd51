// Keeps a question that comes up suddenly from being answered by what someone types on.
#pragma once

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>

namespace platform {

// While it lives, keys are ignored that were pressed before anyone could read the question: within
// moments after it came up, or in one go with letters that were. Esc always counts, and who has
// just answered one question expects the next.
class EarlyKeysIgnored : public QObject {
 public:
  EarlyKeysIgnored() {
    const bool isExpected = sinceLastAnswer_.isValid() && !sinceLastAnswer_.hasExpired(kMoment);
    if (!isExpected) qApp->installEventFilter(this);
    sinceLetter_.start();
  }
  ~EarlyKeysIgnored() override { sinceLastAnswer_.start(); }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::KeyPress || sinceLetter_.hasExpired(kMoment)) return false;
    const int key = static_cast<const QKeyEvent&>(*event).key();
    if (key < Qt::Key_Escape) sinceLetter_.start();
    return key != Qt::Key_Escape;
  }

 private:
  static constexpr int kMoment = 500;  // milliseconds
  static inline QElapsedTimer sinceLastAnswer_;
  QElapsedTimer sinceLetter_;  // or since the question came up
};

}  // namespace platform

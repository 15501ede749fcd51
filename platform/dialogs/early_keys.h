// Keeps a question that comes up suddenly from being answered by what someone types on.
#pragma once

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>

namespace platform {

// While it lives, keys are ignored until nothing was typed for a moment: whoever types on without a
// look at the question means the page. The moment begins when the question gets the keyboard, which
// on a busy machine is long after it was made. Esc always counts, and who has just answered one
// question expects the next.
class EarlyKeysIgnored : public QObject {
 public:
  EarlyKeysIgnored() {
    const bool isExpected = sinceLastAnswer_.isValid() && !sinceLastAnswer_.hasExpired(kMoment);
    if (!isExpected) qApp->installEventFilter(this);
    sinceKey_.start();
  }
  ~EarlyKeysIgnored() override { sinceLastAnswer_.start(); }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::WindowActivate) sinceKey_.start();
    if (event->type() != QEvent::KeyPress || sinceKey_.hasExpired(kMoment)) return false;
    sinceKey_.start();
    return static_cast<const QKeyEvent&>(*event).key() != Qt::Key_Escape;
  }

 private:
  static constexpr int kMoment = 500;  // milliseconds
  static inline QElapsedTimer sinceLastAnswer_;
  QElapsedTimer sinceKey_;  // or since the question got the keyboard
};

}  // namespace platform

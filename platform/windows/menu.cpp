#include "platform/windows/menu.h"

#include <QAbstractButton>
#include <QGridLayout>
#include <QGuiApplication>
#include <QMenu>
#include <QMenuBar>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOptionMenuItem>
#include <QWidgetAction>
#include <algorithm>

#include "platform/drawing/bitmap.h"
#include "platform/testing/script.h"
#include "platform/windows/toolkit.h"
#include "platform/windows/window.h"

namespace platform {
namespace {

// Hands the items of one menu to its painter. The text of each action is the item's position.
class PainterStyle : public QProxyStyle {
 public:
  explicit PainterStyle(Menu menu) : menu_(std::move(menu)) {}

  // Room for the menu's outline, which the items would cover.
  int pixelMetric(PixelMetric metric, const QStyleOption* option,
                  const QWidget* widget) const override {
    const bool isMargin = metric == PM_MenuHMargin || metric == PM_MenuVMargin;
    return isMargin ? 1 : QProxyStyle::pixelMetric(metric, option, widget);
  }

  QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                         const QWidget* widget) const override {
    const MenuItem* item = type == CT_MenuItem ? itemOf(option) : nullptr;
    if (!item) return QProxyStyle::sizeFromContents(type, option, contents, widget);
    Size size;
    CallFromToolkit([&] { size = menu_.painter->measure(menu_, *item); });
    return {size.width, size.height};
  }

  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    const MenuItem* item = element == CE_MenuItem ? itemOf(option) : nullptr;
    if (!item) return QProxyStyle::drawControl(element, option, painter, widget);
    Bitmap bitmap(AsRect(option->rect).size());
    const bool selected = option->state.testFlag(State_Selected);
    CallFromToolkit([&] { menu_.painter->draw(menu_, *item, selected, bitmap); });
    PaintBitmap(*painter, option->rect.topLeft(), bitmap);
  }

 private:
  const MenuItem* itemOf(const QStyleOption* option) const {
    const auto* entry = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    bool isPosition = false;
    const size_t position = entry ? entry->text.toUInt(&isPosition) : 0;
    return isPosition && position < menu_.items.size() ? &menu_.items[position] : nullptr;
  }

  Menu menu_;
};

// An item of a menu in columns, which the toolkit's own menus cannot lay out.
class ColumnItem : public QAbstractButton {
 public:
  ColumnItem(const Menu& menu, const MenuItem& item, const MenuListener& listener)
      : menu_(menu), item_(item), listener_(listener) {
    const Size size = menu.painter->measure(menu, item);
    setFixedSize(size.width, size.height);
    setEnabled(item.enabled);
    setAttribute(Qt::WA_Hover);
    connect(this, &QAbstractButton::clicked, [this] {
      listener_.chosen(item_.id);
      window()->close();
    });
  }

 private:
  void enterEvent(QEnterEvent*) override { listener_.hovered(item_.id); }
  void paintEvent(QPaintEvent*) override {
    Bitmap bitmap({width(), height()});
    CallFromToolkit([&] { menu_.painter->draw(menu_, item_, underMouse() || hasFocus(), bitmap); });
    QPainter painter(this);
    PaintBitmap(painter, {}, bitmap);
  }

  const Menu& menu_;
  const MenuItem& item_;
  const MenuListener listener_;
};

void FillColumns(QMenu& native, const Menu& menu, const MenuListener& listener) {
  auto* sheet = new QWidget;
  auto* grid = new QGridLayout(sheet);
  grid->setSpacing(0);
  grid->setContentsMargins(1, 1, 1, 1);
  for (int i = 0; i < std::ssize(menu.items); ++i)
    grid->addWidget(new ColumnItem(menu, menu.items[i], listener), i % menu.itemsPerColumn,
                    i / menu.itemsPerColumn);
  auto* action = new QWidgetAction(&native);
  action->setDefaultWidget(sheet);
  native.addAction(action);
}

template <class Test>
Menu* FindMenu(Menu& menu, const Test& test) {
  if (test(menu)) return &menu;
  for (const MenuItem& item : menu.items)
    if (Menu* found = item.popup ? FindMenu(*item.popup, test) : nullptr) return found;
  return nullptr;
}

MenuItem* OwnItem(Menu& menu, int id) {
  for (MenuItem& item : menu.items)
    if (item.id == id && !item.popup) return &item;
  return nullptr;
}

}  // namespace

Menu* Menu::findMenu(int wanted) {
  return FindMenu(*this, [wanted](const Menu& menu) { return menu.number == wanted; });
}

Menu* Menu::findMenuHolding(int id) {
  return FindMenu(*this, [id](Menu& menu) { return OwnItem(menu, id) != nullptr; });
}

MenuItem* Menu::findItem(int id) {
  Menu* holder = findMenuHolding(id);
  return holder ? OwnItem(*holder, id) : nullptr;
}

void FillMenu(QMenu& native, const Menu& menu, const MenuListener& listener) {
  native.clear();
  qDeleteAll(native.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  qDeleteAll(native.findChildren<QStyle*>(Qt::FindDirectChildrenOnly));
  if (menu.painter && menu.itemsPerColumn > 0) return FillColumns(native, menu, listener);
  if (menu.painter) {
    auto* style = new PainterStyle(menu);
    style->setParent(&native);
    native.setStyle(style);
  }

  for (const MenuItem& item : menu.items) {
    if (item.isSeparator()) {
      native.addSeparator();
      continue;
    }
    const QString text =
        menu.painter ? QString::number(&item - menu.items.data()) : ShownText(item.text);
    QAction* action = nullptr;
    if (item.popup) {
      QMenu* nested = native.addMenu(text);
      FillMenu(*nested, *item.popup, listener);
      action = nested->menuAction();
    } else {
      action = native.addAction(text);
      action->setCheckable(item.checked);
      action->setChecked(item.checked);
      QObject::connect(action, &QAction::triggered,
                       [listener, id = item.id] { listener.chosen(id); });
    }
    action->setEnabled(item.enabled);
    QObject::connect(action, &QAction::hovered,
                     [listener, id = item.popup ? 0 : item.id] { listener.hovered(id); });
  }
}

void FillMenuBar(QMenuBar& native, const Menu* bar, Receiver& receiver) {
  qDeleteAll(native.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  for (int place = 0; bar && place < std::ssize(bar->items); ++place) {
    const MenuItem& title = bar->items[place];
    if (!title.popup) continue;
    const MenuListener listener{
        .chosen =
            [&receiver, place](int id) {
              Post({.kind = EventKind::Command,
                    .to = &receiver,
                    .id = id,
                    .value = place,
                    .modifiers = ModifiersOf(QGuiApplication::keyboardModifiers())});
            },
        .hovered =
            [&receiver](int id) {
              PostLatest({EventKind::MenuHover, &receiver, id});
            }};
    // Alt with a letter types Greek, so no letter of the bar is underlined.
    QMenu* menu = native.addMenu(ShownText(title.text).remove('&'));
    QObject::connect(menu, &QMenu::aboutToShow,
                     [menu, popup = title.popup, listener] { FillMenu(*menu, *popup, listener); });
    QObject::connect(menu, &QMenu::aboutToHide, [listener] { listener.hovered(0); });
  }
}

int RunPopupMenu(const Menu& menu, Point onScreen) {
  const std::string question = "popup menu " + std::to_string(menu.number);
  ForgetMouseButton();
  if (auto* script = testing::ScriptFor(question))
    return testing::NextAnswer(script->popups, question, &testing::Answerer::popup, menu);

  int choice = 0;
  QMenu native(QuestionParent());
  const auto hovered = [&menu](int id) {
    const auto item = std::ranges::find(menu.items, id, &MenuItem::id);
    if (CurrentFrame())
      PostLatest({.kind = EventKind::MenuHover,
                  .to = CurrentFrame(),
                  .id = id,
                  .text = item != menu.items.end() ? item->help : ""});
  };
  FillMenu(native, menu, {.chosen = [&choice](int id) { choice = id; }, .hovered = hovered});
  native.popup(AsQPoint(onScreen));
  RunModalLoop(nullptr, [&native] { return !native.isVisible(); });
  hovered(0);
  return choice;
}

}  // namespace platform

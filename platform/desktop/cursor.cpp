#include <QCursor>
#include <QPainter>
#include <QPixmap>
#include <utility>

#include "platform/desktop/application.h"
#include "platform/desktop/system.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

Cursor gCursor = Cursor::Arrow;

// A knife that points down and left; it cuts at its tip.
QCursor KnifeCursor(bool withPlus) {
  constexpr int kSide = 32;
  constexpr QPoint kTip(2, 28);
  constexpr QPoint kBlade[] = {kTip, {16, 13}, {20, 17}, {12, 25}};
  constexpr QPoint kHandle[] = {{16, 13}, {26, 3}, {29, 6}, {19, 16}};
  constexpr QPoint kPlus[] = {{6, 2},  {9, 2},  {9, 6}, {13, 6}, {13, 9}, {9, 9},
                              {9, 13}, {6, 13}, {6, 9}, {2, 9},  {2, 6},  {6, 6}};

  QPixmap picture(QSize(kSide, kSide) * PixelRatio());
  picture.setDevicePixelRatio(PixelRatio());
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::black);
  painter.setBrush(Qt::white);
  painter.drawPolygon(kBlade, std::size(kBlade));
  painter.setPen(Qt::white);
  painter.setBrush(Qt::black);
  painter.drawPolygon(kHandle, std::size(kHandle));
  if (withPlus) painter.drawPolygon(kPlus, std::size(kPlus));
  painter.end();
  return QCursor(picture, kTip.x(), kTip.y());
}

}  // namespace

QCursor NativeCursor(Cursor cursor) {
  switch (cursor) {
    case Cursor::IBeam: return Qt::IBeamCursor;
    case Cursor::PointingHand: return Qt::PointingHandCursor;
    case Cursor::Cross: return Qt::CrossCursor;
    case Cursor::Sizing: return Qt::SizeFDiagCursor;
    case Cursor::GrabbingHand: return Qt::ClosedHandCursor;
    case Cursor::MovingHand: return Qt::OpenHandCursor;
    case Cursor::Knife: return KnifeCursor(false);
    case Cursor::KnifePlus: return KnifeCursor(true);
    case Cursor::Wait: return Qt::WaitCursor;
    default: return Qt::ArrowCursor;
  }
}

void SetCursor(Cursor cursor) {
  if (std::exchange(gCursor, cursor) != cursor) ApplyCursorToWindows();
}

Cursor CurrentCursor() { return gCursor; }

}  // namespace platform

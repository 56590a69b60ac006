#include "foundation/ui/desktop.h"

#include <QCursor>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QScreen>

#include "foundation/ui/qt_text.h"

Qt::CursorShape SetAppCursor(Qt::CursorShape shape) {
  const QCursor* shown = QGuiApplication::overrideCursor();
  Qt::CursorShape before = shown ? shown->shape() : Qt::ArrowCursor;
  if (shown) QGuiApplication::restoreOverrideCursor();
  if (shape != Qt::ArrowCursor) QGuiApplication::setOverrideCursor(shape);
  return before;
}

bool FontExists(std::string_view family) {
  return QFontDatabase::hasFamily(ToQt(family));
}

std::string GetResolutionKey() {
  // The base units of dialogs are always the same: the name must not change from run to run.
  QSize size = QGuiApplication::primaryScreen()->size();
  return std::to_string(size.width()) + 'x' + std::to_string(size.height()) + " (8x16)";
}

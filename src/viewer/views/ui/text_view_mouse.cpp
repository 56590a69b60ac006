// The mouse in a TextView: selecting, and the links of a page.
#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMouseEvent>
#include <algorithm>

#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "platform/ascii.h"
#include "platform/unicode.h"
#include "viewer/formats/links.h"
#include "viewer/views/ui/text_view.h"

namespace viewer {
namespace {

void Download(const std::string& link) {
  if (!MainWindow() || DialogIsOpenOver(MainWindow())) return QApplication::beep();
  MainWindow()->activateWindow();
  PostToMainWindow({.id = UM_OPENDROPPEDURL, .a = ActivePanel(), .text = WebAddress(link)});
}

}  // namespace

Position TextView::PosFromPoint(const QPoint& point) const {
  const int row = std::clamp(point.y() / font_.height, 0, Rows());
  if (row >= std::ssize(page_)) return PageEnd();
  return Painted(page_[row]).BorderNearest(point.x() - Origin()).value_or(page_[row].start);
}

std::optional<Position> TextView::CharacterAt(const QPoint& point) const {
  const int row = point.y() / font_.height;
  if (point.y() < 0 || row >= std::ssize(page_)) return std::nullopt;
  const PaintedLine line = Painted(page_[row]);
  const Character* character = line.CharacterAt(point.x() - Origin());
  return character ? std::optional(character->at) : std::nullopt;
}

std::string TextView::TargetOf(const Link& link) const {
  return TextFromFile(link.target, text_.htmlCodePage);
}

std::string TextView::LinkAt(const QPoint& point) const {
  const std::optional<Position> at = text_.html ? CharacterAt(point) : std::nullopt;
  const Link* link = at ? LinkAtOffset(text_.html->links, *at) : nullptr;
  return link ? TargetOf(*link) : "";
}

void TextView::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  if (Searching()) return AbortSearch();
  dragAnchor_ = PosFromPoint(event->pos());
  selection_ = {};
  viewport()->update();
}

void TextView::mouseMoveEvent(QMouseEvent* event) {
  dragPoint_ = event->pos();
  if (dragAnchor_) {
    if (!dragTimer_.isActive()) Drag();
    return;
  }
  const std::string link = LinkAt(event->pos());
  if (link.empty() && tip_) tip_->hide();
  if (Searching()) return;
  const bool web = KindOfLink(link) == LinkKind::Web;
  viewport()->setCursor(link.empty() ? Qt::IBeamCursor : web ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

// Beyond the upper or lower edge the text scrolls for as long as the mouse stays there.
void TextView::Drag() {
  constexpr int kFar = 16, kSlow = 100, kFast = 10;
  dragTimer_.stop();
  if (!dragAnchor_) return;
  const int beyond =
      dragPoint_.y() < 0 ? dragPoint_.y() : std::max(dragPoint_.y() - viewport()->height() + 2, 0);
  if (beyond) {
    SetTop(Layout().Step(top_, beyond < 0 ? -2 : 2));
    dragTimer_.start(std::abs(beyond) < kFar ? kSlow : kFast);
  }
  const Position at = PosFromPoint(dragPoint_), anchor = dragAnchor_.value_or(at);
  selection_ = {std::min(at, anchor), std::max(at, anchor)};
  viewport()->update();
}

void TextView::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !std::exchange(dragAnchor_, std::nullopt)) return;
  if (const std::string link = LinkAt(event->pos()); !link.empty() && !HasSelection()) OnLink(link);
}

void TextView::mouseDoubleClickEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return mousePressEvent(event);
  if (const auto at = CharacterAt(event->pos())) selection_ = Layout().WordAt(*at);
  viewport()->update();
}

bool TextView::viewportEvent(QEvent* event) {
  constexpr int kBeside = 16;
  if (tip_ && (event->type() == QEvent::Leave || event->type() == QEvent::Hide ||
               event->type() == QEvent::MouseButtonPress))
    tip_->hide();
  if (event->type() != QEvent::ToolTip) return View::viewportEvent(event);
  const auto& help = *static_cast<QHelpEvent*>(event);
  const std::string link = dragAnchor_ ? "" : LinkAt(help.pos());
  if (link.empty()) return true;
  if (!tip_) tip_ = new ListTip(this);
  tip_->ShowText(DecodePercentEscapes(link), help.globalX() + kBeside, help.globalY() + kBeside);
  return true;
}

void TextView::AddToMenu(QMenu& menu, const QPoint& global) {
  if (!text_.html || text_.html->links.empty()) return;
  const auto add = [&](int text, auto run) {
    connect(menu.addAction(ToQt(LoadLangString(text))), &QAction::triggered, this, run);
  };
  const std::string link = LinkAt(viewport()->mapFromGlobal(global));
  if (!link.empty()) add(text::kCopyUrl, [link] { QApplication::clipboard()->setText(ToQt(link)); });
  add(text::kCopyAllUrls, [this] {
    std::string all;
    for (const Link& each : text_.html->links) all += TargetOf(each) + '\n';
    QApplication::clipboard()->setText(ToQt(all));
  });
  if (StartsWithNoCase(link, "http:")) add(text::kDownloadLinkTarget, [link] { Download(link); });
}

}  // namespace viewer

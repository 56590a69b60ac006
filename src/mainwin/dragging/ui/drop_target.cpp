#include "mainwin/dragging/ui/drop_target.h"

#include <QDropEvent>
#include <QGuiApplication>
#include <QMimeData>

#include "fileops/job/ui/command_steps.h"
#include "fileops/shell/ui/clipboard.h"
#include "fileops/shell/ui/transfers.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/message_box.h"
#include "mainwin/dragging/arriving_files.h"
#include "mainwin/dragging/ui/direct_save.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"

namespace {
constexpr int kLookMs = 50;
}

DropTarget::DropTarget(TZARVANE& window) : window_(window) {
  for (PanelWidget* panel : window.Panels) {
    panel->List->viewport()->setAcceptDrops(true);
    panel->List->viewport()->installEventFilter(this);
  }
  timer_.setSingleShot(true);
  timer_.setInterval(kLookMs);
  connect(&timer_, &QTimer::timeout, this, [this] { WorkOff(); });
}

bool DropTarget::eventFilter(QObject* object, QEvent* event) {
  const auto side = [&] { return object == window_.Panels[kLeft]->List->viewport() ? kLeft : kRight; };
  auto* drag = dynamic_cast<QDropEvent*>(event);
  switch (event->type()) {
    case QEvent::DragEnter:
      rightButton_ = drag->buttons() & Qt::RightButton;  // at the drop it is up
      event->setAccepted(
          (!drag->source() || drag->source() == &window_) &&
          (drag->mimeData()->hasFormat(shell::kUriListType) || OffersToSave(*drag->mimeData())));
      return true;
    case QEvent::DragMove:
      Follow(side(), *drag);
      return true;
    case QEvent::DragLeave:
      mark_.Clear();
      return true;
    case QEvent::Drop:
      Take(side(), *drag);
      return true;
    default:
      return false;
  }
}

// The held keys choose the operation. What the source proposes does not count.
DropTarget::Drop DropTarget::Aim(Side side, const QDropEvent& event) const {
  const QPoint at = event.position().toPoint();
  Modifiers held = HeldKeys(QGuiApplication::queryKeyboardModifiers());
  held.alt = false;
  // On Wayland a panel's own drag comes here when it has left the window.
  const std::optional<Side> source = event.source() ? std::optional(ActivePanel()) : std::nullopt;
  return {{},
          source,
          SpotInPanel(side, Panel(side).rows.RowAt(at.x(), at.y()), source),
          OperationByKeys(held),
          event.possibleActions().testFlag(Qt::MoveAction),
          rightButton_};
}

std::optional<DropAction> DropTarget::Decide(const Drop& drop, OperationKind operation) {
  // The panel's own rules count, too. Nothing can be moved out of an archive, for example.
  if (drop.source && !DecideDrop(*drop.source, drop.spot, operation)) return std::nullopt;
  return DecideForeignDrop(drop.spot, operation, drop.mayMove);
}

void DropTarget::Follow(Side side, QDropEvent& event) {
  const Drop drop = Aim(side, event);
  const std::optional<DropAction> action = Decide(drop, drop.operation);
  mark_.Show(drop.spot, action);
  if (!action) return event.ignore();
  // Never "move": some sources take the last answer before the drop as the order to delete their files.
  event.setDropAction(action->order.operation == OperationKind::Link ? Qt::LinkAction : Qt::CopyAction);
  event.accept();
}

void DropTarget::Take(Side side, QDropEvent& event) {
  Drop drop = Aim(side, event);
  const bool outdated = mark_.Outdated(drop.spot);
  mark_.Clear();
  event.ignore();
  if (outdated) return PanelHost().Beep(BeepKind::Default);
  drop.carried = shell::ReadUriList(event.mimeData()->data(shell::kUriListType).toStdString());
  const bool opensAddress = !drop.carried.url.empty() && drop.operation == OperationKind::Move;
  if (drop.carried.paths.empty() && !opensAddress && OffersToSave(*event.mimeData()))
    drop.arriving = SaveDropped(*event.mimeData());
  waiting_.push_back(std::move(drop));
  timer_.start();
  // Where the source does not offer a copy, the toolkit would answer with what it does offer.
  event.setDropAction(Qt::CopyAction);
  event.setAccepted(event.dropAction() == Qt::CopyAction);
}

void DropTarget::WorkOff() {
  if (!waiting_.empty() && !ForegroundOperationRuns() && !DialogIsOpenOver(&window_) && !Awaiting()) {
    Drop drop = std::move(waiting_.front());
    waiting_.pop_front();
    Run(std::move(drop));
  }
  if (!waiting_.empty()) timer_.start();
}

void DropTarget::Run(Drop drop) {
  window_.activateWindow();
  if (const std::string& folder = drop.arriving.Path(); !folder.empty()) {
    drop.carried = {
        .paths = Await(&window_, [&](Progress& progress) { return WaitForArriving(folder, progress); })};
    if (drop.carried.paths.empty()) return;
    drop.operation = OperationKind::Copy;
    drop.rightButton = false;
    arrived_.push_back(std::move(drop.arriving));
  }
  if (!drop.carried.url.empty())
    return PostToMainWindow({.id = UM_OPENDROPPEDURL, .a = drop.spot.side, .text = drop.carried.url});
  if (!shell::TellForeign(&window_, drop.carried)) return;
  if (drop.carried.paths.empty()) return Warn(&window_, LoadLangString(text::kFileListNotReceived));
  const std::optional<OperationKind> operation =
      drop.rightButton ? ShowDropMenu(&window_, drop.mayMove) : drop.operation;
  std::optional<DropAction> action = operation ? Decide(drop, *operation) : std::nullopt;
  if (!action) return;
  action->order.entries = shell::EntriesAt(&window_, drop.carried.paths);
  if (!action->order.entries.empty()) RunFileOrder(action->order);
}

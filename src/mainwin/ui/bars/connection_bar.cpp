#include "mainwin/ui/bars/connection_bar.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPainter>

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/connection_log.h"

namespace {

constexpr std::string_view kModeLetters = "XIA";  // in the order of the box

}  // namespace

ConnectionBar::ConnectionBar(QWidget* parent)
    : QWidget(parent),
      modeLabel_(MakeLabel("")),
      mode_(new QComboBox),
      disconnect_(new FlatButton),
      log_(new ListControl(nullptr, SelectMode::Extended)) {
  setObjectName("ConnectionBar");
  auto* row = new QHBoxLayout(this);
  constexpr int kMargin = 6, kAbove = 2;
  row->setContentsMargins(kMargin, kAbove, 1, kAbove);
  row->setSpacing(kMargin);
  row->addWidget(MakeLabel("FTP"));
  row->addWidget(modeLabel_);
  row->addWidget(mode_);
  row->addWidget(disconnect_);
  row->addWidget(log_, 1);
  log_->setFocusPolicy(Qt::ClickFocus);
  log_->PaintRow = [this](QPainter& painter, int line, const QRect& place, RowLook look) {
    log_->PaintRowBackground(painter, place, look);
    painter.drawText(place.adjusted(4, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                     ToQt(TheConnectionLog().Lines()[line]));
  };
  log_->OnDoubleClick = [this](int) {
    if (OnLeave) OnLeave();  // the panel has the keyboard when the log is closed
    if (OnOpenLog) OnOpenLog();
  };
  mode_->setFocusPolicy(Qt::ClickFocus);
  mode_->installEventFilter(this);
  connect(mode_, &QComboBox::activated, this, [this](int chosen) {
    if (OnLeave) OnLeave();
    if (OnMode) OnMode(kModeLetters[chosen]);
  });
  connect(disconnect_, &QToolButton::clicked, this, [this] {
    if (OnDisconnect) OnDisconnect();
  });
  TheConnectionLog().changed = [this] { ShowLog(); };
  SetCaptions();
  ShowLog();
}

ConnectionBar::~ConnectionBar() {
  TheConnectionLog().changed = nullptr;
}

void ConnectionBar::SetCaptions() {
  modeLabel_->setText(ToQt(LoadLangString(text::kTransferMode)));
  disconnect_->setText(ToQt(LoadLangString(text::kDisconnect)));
  const std::string modes = LoadLangString(text::kTransferModes);
  mode_->clear();
  for (const std::string_view mode : Split(modes, '\n')) mode_->addItem(ToQt(mode));
  mode_->setCurrentIndex(static_cast<int>(kModeLetters.find(CurrentSettings()->transferMode)));
  log_->setFixedHeight(mode_->sizeHint().height());  // which follows the font
  log_->List().SetRowHeight(log_->height() - 2 * log_->frameWidth());
}

void ConnectionBar::ShowLog() {
  const int lines = static_cast<int>(TheConnectionLog().Lines().size());
  log_->SetCount(lines);
  log_->List().SetTop(lines - 1);
}

// While the list is closed, the arrow keys change the mode and Enter goes back to the panel.
bool ConnectionBar::eventFilter(QObject*, QEvent* event) {
  if (event->type() != QEvent::KeyPress) return false;
  const auto* press = static_cast<QKeyEvent*>(event);
  const int key = press->key(), shown = std::max(mode_->currentIndex(), 0);
  const bool arrow = (key == Qt::Key_Up || key == Qt::Key_Down) && !(press->modifiers() & Qt::AltModifier);
  const bool enter = key == Qt::Key_Return || key == Qt::Key_Enter;
  if (!arrow && !enter) return false;
  const int chosen =
      arrow ? std::clamp(shown + (key == Qt::Key_Down ? 1 : -1), 0, mode_->count() - 1) : shown;
  mode_->setCurrentIndex(chosen);
  if (enter && OnLeave) OnLeave();
  // Last: the question about text files may outlive the bar.
  if (OnMode && CurrentSettings()->transferMode != kModeLetters.substr(chosen, 1))
    OnMode(kModeLetters[chosen]);
  return true;
}

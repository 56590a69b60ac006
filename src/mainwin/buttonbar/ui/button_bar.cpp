#include "mainwin/buttonbar/ui/button_bar.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QTimer>
#include <QToolTip>
#include <algorithm>
#include <cstring>

#include "commands/subsystem.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/shades.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/buttonbar/ui/bar_editor.h"
#include "mainwin/buttonbar/ui/button_icons.h"
#include "mainwin/menus/run_entry.h"
#include "panels/load.h"
#include "panels/write_errors.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {

constexpr int kTipsOfBar = 1;    // bit of Settings::tips
constexpr int kShortDelay = 50;  // milliseconds: from one tooltip to the next
constexpr int kLine = 1;         // below the bar

std::uint32_t Rgb(const QColor& color) {
  return color.red() | color.green() << 8 | color.blue() << 16;
}

void PaintCell(QPainter& painter, const Rect& cell, const QColor& fill, const QColor& edge) {
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(edge);
  painter.setBrush(fill);
  painter.drawRoundedRect(QRectF(ToQt(cell)).adjusted(1.5, 1.5, -1.5, -1.5), 3, 3);
}

FileTime ProgramTime() {
  Entry entry;
  return Stat(ProgramPath(FromQt(QCoreApplication::applicationFilePath())), entry) == 0 ? entry.modified : 0;
}

}  // namespace

TButtonBar::TButtonBar(QWidget* parent)
    : QWidget(parent), tipTimer_(new QTimer(this)), iconTimer_(new QTimer(this)) {
  setObjectName("ButtonBar");
  setMouseTracking(true);
  hide();
  for (QTimer* timer : {tipTimer_, iconTimer_}) timer->setSingleShot(true);
  connect(tipTimer_, &QTimer::timeout, this, &TButtonBar::ShowTooltip);
  connect(iconTimer_, &QTimer::timeout, this, &TButtonBar::RenderWithIconFiles);
}

void TButtonBar::Show(bool on) {
  if (std::exchange(on_, on) != on && on) LoadBar(DefaultBarFileName());
  setVisible(on_ && !entries_.empty());
}

void TButtonBar::LoadBar(std::string file) {
  file_ = std::move(file);
  entries_ = ReadBar(file_);
  style_ = LoadBarStyle();
  const CommandNames names = CommandNames::Load();
  commands_.clear();
  for (const UserEntry& entry : entries_) commands_.push_back(ButtonCommand(entry, names));
  layout_ = BarLayout({commands_.begin(), commands_.end()}, style_.size);
  hovered_ = pressed_ = -1;
  MakeStrip(true);
  setVisible(on_ && !entries_.empty());
  if (OnResized) OnResized();
}

void TButtonBar::Configure() {
  std::string file = on_ && !entries_.empty() ? file_ : DefaultBarFileName();
  if (ShowButtonBarEditor(window(), file)) LoadBar(file);
}

int TButtonBar::Height(int width) {
  layout_.SetWidth(width);
  return isHidden() ? 0 : layout_.Rows() * style_.size + kLine;
}

QRect TButtonBar::ButtonRect(int index) const {
  return ToQt(layout_.Cell(index));
}

// The picture

BarCache TButtonBar::Cache() const {
  const BarColors colors{Rgb(palette().window().color()), Rgb(palette().dark().color()),
                         Rgb(palette().light().color())};
  return {BarCacheFileName(file_), ComputeBarCacheKey(file_, style_, colors), strip_.width(),
          strip_.height()};
}

void TButtonBar::MakeStrip(bool useCache) {
  iconTimer_->stop();
  if (entries_.empty()) return;
  strip_ = QImage(QSize(layout_.StripWidth(), style_.size) * devicePixelRatio(), QImage::Format_BGR888);
  if (const auto pixels = useCache ? Cache().Load(ProgramTime()) : std::nullopt) {
    std::memcpy(strip_.bits(), pixels->data(), pixels->size());
    strip_.mirror();
    strip_.setDevicePixelRatio(devicePixelRatio());
    return update();
  }
  std::vector<QIcon> icons;
  for (const UserEntry& entry : entries_) icons.push_back(QuickButtonIcon(entry));
  RenderStrip(icons);
  iconTimer_->start(0);
}

void TButtonBar::RenderStrip(const std::vector<QIcon>& icons) {
  strip_.setDevicePixelRatio(devicePixelRatio());
  strip_.fill(palette().window().color());
  QPainter painter(&strip_);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  const QColor ink = palette().windowText().color();
  const int size = style_.IconSize(), margin = (style_.size - size) / 2;
  for (int i = 0; i < layout_.Count(); ++i) {
    const Rect cell = layout_.InStrip(i);
    if (commands_[i]) {
      if (!style_.flat) PaintCell(painter, cell, palette().button().color(), Faint(ink, 70));
      icons[i].paint(&painter, cell.x + margin, margin, size, size);
    } else if (style_.flat && (i + 1 == layout_.Count() || commands_[i + 1])) {
      painter.fillRect(cell.x + cell.width / 2, cell.height / 5, 1, cell.height - cell.height / 5 * 2,
                       Faint(ink, 45));
    }
  }
  update();
}

// After the window is up: an icon file may lie on a share that does not answer.
void TButtonBar::RenderWithIconFiles() {
  const auto icons = LoadButtonIcons(window(), entries_);
  if (!icons) return;
  RenderStrip(*icons);
  const QImage bottomUp = strip_.mirrored();
  Cache().Save(
      {reinterpret_cast<const char*>(bottomUp.bits()), static_cast<std::size_t>(bottomUp.sizeInBytes())});
}

void TButtonBar::paintEvent(QPaintEvent*) {
  if (strip_.devicePixelRatio() != devicePixelRatio()) MakeStrip(true);  // on another screen
  QPainter painter(this);
  const QColor ink = palette().windowText().color();
  painter.fillRect(0, height() - kLine, width(), kLine, Faint(ink, 30));
  if (layout_.Rows() > 1) painter.drawImage(-layout_.FirstRowWidth(), style_.size, strip_);
  painter.setClipRect(0, 0, layout_.FirstRowWidth(), style_.size);
  painter.drawImage(0, 0, strip_);
  painter.setClipping(false);
  if (hovered_ < 0) return;
  const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
  PaintCell(painter, layout_.Cell(hovered_), Faint(accent, hovered_ == pressed_ ? 90 : 35),
            Faint(accent, 150));
}

bool TButtonBar::event(QEvent* event) {
  const bool newLook = event->type() == QEvent::PaletteChange || event->type() == QEvent::ThemeChange;
  if (newLook && isVisible()) MakeStrip(event->type() == QEvent::PaletteChange);
  if (event->type() == QEvent::Leave) {
    SetHovered(-1);
    tipShown_ = false;
  }
  return QWidget::event(event);
}

// The mouse

int TButtonBar::ButtonAt(const QPoint& point) const {
  const int index = layout_.EntryAt(point.x(), point.y());
  return index >= 0 && commands_[index] ? index : -1;
}

void TButtonBar::SetHovered(int index) {
  if (std::exchange(hovered_, index) == index) return;
  update();
  if (index < 0) return QToolTip::hideText();
  tipTimer_->start(tipShown_ ? kShortDelay : std::max(CurrentSettings()->tooltipDelay, kShortDelay));
}

std::string TButtonBar::Tooltip(int index) const {
  const std::string text = TooltipText(entries_[index], commands_[index], MenuInUse());
  return text.substr(0, text.find('\t'));
}

void TButtonBar::ShowTooltip() {
  const bool wanted = (CurrentSettings()->tips & kTipsOfBar) && QApplication::mouseButtons() == Qt::NoButton;
  if (hovered_ < 0 || !wanted || !isActiveWindow()) return;
  const QRect cell = ButtonRect(hovered_);
  QToolTip::showText(mapToGlobal(cell.center()), ToQt(Tooltip(hovered_)), this, cell);
  tipShown_ = true;
}

void TButtonBar::mousePressEvent(QMouseEvent* event) {
  tipTimer_->stop();
  tipShown_ = false;
  if (event->button() == Qt::LeftButton) hovered_ = pressed_ = ButtonAt(event->pos());
  update();
  if (event->buttons() == Qt::RightButton && !(CurrentSettings()->restrictInterface & kNoButtonEditing))
    ShowMenu(event->pos());
}

void TButtonBar::mouseMoveEvent(QMouseEvent* event) {
  const int index = ButtonAt(event->pos());
  SetHovered(pressed_ < 0 || index == pressed_ ? index : -1);
}

void TButtonBar::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  const int index = std::exchange(pressed_, -1);
  update();
  if (index >= 0 && index == ButtonAt(event->pos())) Run(index, HeldKeys(event->modifiers()));
}

void TButtonBar::Run(int index, const Modifiers& held, bool dropped) {
  const UserEntry entry = entries_[index];
  const int command = commands_[index];
  OnUsed();
  if (command > 0)
    return PostToMainWindow(
        {.id = UM_RUNCOMMAND, .a = command, .b = dropped && command == cm_Delete, .modifiers = held});
  if (HasExt(RemoveQuotes(entry.cmd), "bar") && !ReadBar(BarFilePath(entry.cmd)).empty())
    return LoadBar(BarFilePath(entry.cmd));
  RunBarEntry(entry, {.dropped = dropped, .newTab = held.ctrl});
}

// Drops

DropSpot TButtonBar::DropTest(const QPoint& point) {
  const int index = ButtonAt(point);
  const bool takes = index >= 0 && TakesDroppedFiles(commands_[index]);
  SetHovered(takes ? index : -1);
  if (index < 0 && isVisible() && rect().contains(point)) return {.kind = DropSpot::NewButton};
  if (!takes) return {};
  // A button that changes the folder takes files as a drive button does.
  if (const auto target = PlaceOfCommand(entries_[index].cmd))
    return {.kind = DropSpot::Drive, .place = target->place};
  return {.kind = DropSpot::Button};
}

void TButtonBar::DropOnButton(const QPoint& point) {
  const bool takes = DropTest(point).kind == DropSpot::Button;
  SetHovered(-1);
  if (takes) Run(ButtonAt(point), {}, true);
}

void TButtonBar::AddDroppedButton(const QPoint& point) {
  SetHovered(-1);
  if (auto entry = ButtonForPanelEntry(Panel(ActivePanel())))
    Insert(layout_.InsertionIndex(point.x(), point.y()), std::move(*entry));
}

// The menu

void TButtonBar::ShowMenu(const QPoint& point) {
  if (ReadBar(file_) != entries_) LoadBar(file_);  // changed by somebody else
  const int index = layout_.EntryAt(point.x(), point.y());
  QMenu menu(this);
  std::vector<std::function<void()>> actions;
  const auto add = [&](const QString& text, std::function<void()> act) {
    QAction* item = menu.addAction(text);
    item->setData(static_cast<int>(actions.size()));
    actions.push_back(std::move(act));
    return item;
  };
  const auto text = [](int id) { return ToQt(LoadLangString(id)); };
  if (ButtonAt(point) >= 0) add(WithoutMnemonic(Tooltip(index)), [&] { Run(index, {}); });
  menu.addSeparator();
  add(text(text::kChangeButton), [&] { Change(index); });
  if (index >= 0) {
    add(text(text::kDeleteButton), [&] { Delete(index, true); })->setEnabled(entries_.size() > 1);
    if (const std::string folder = FolderOfButton(entries_[index]); !folder.empty())
      add(WithoutMnemonic("cd " + ShortPath(folder)),
          [folder] { OpenPlace(ActivePanel(), {.path = folder}); });
    menu.addSeparator();
    add(text(text::kCutButton), [&] {
      Copy(index);
      Delete(index, false);
    })->setEnabled(entries_.size() > 1);
    add(text(text::kCopyButton), [&] { Copy(index); });
  }
  if (const auto pasted = ButtonFromText(FromQt(QApplication::clipboard()->text()))) {
    if (index < 0) menu.addSeparator();
    add(text(text::kPasteButton),
        [&, entry = *pasted] { Insert(layout_.InsertionIndex(point.x(), point.y()), entry); });
  }
  const QAction* chosen =
      menu.exec(mapToGlobal(QPoint(point.x(), (point.y() / style_.size + 1) * style_.size)));
  SetHovered(-1);
  if (chosen && index < layout_.Count()) actions[chosen->data().toInt()]();
}

void TButtonBar::Change(int index) {
  if (index < 0) return PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_ButtonBarEditor});
  UserEntries entries = entries_;
  if (ShowSingleButtonEditor(window(), file_, entries[index])) Save(entries);
}

void TButtonBar::Copy(int index) const {
  QApplication::clipboard()->setText(ToQt(ButtonAsText(entries_[index], commands_[index])));
}

void TButtonBar::Delete(int index, bool ask) {
  UserEntries entries = entries_;
  if (ask && Box(window(), FormatText(text::kRemoveButton, Tooltip(index)),
                 LoadLangString(text::kDeleteAction), BoxButtons::YesNo, BoxIcon::Question) != kYes)
    return;
  entries.erase(entries.begin() + index);
  Save(entries);
}

void TButtonBar::Insert(int index, UserEntry entry) {
  UserEntries entries = entries_;
  if (entries.size() >= kMostButtons) return QApplication::beep();
  entries.insert(entries.begin() + index, std::move(entry));
  Save(entries);
}

void TButtonBar::Save(const UserEntries& entries) {
  TellIfUnwritten(WriteChanged(IniFile(file_), kButtonBar, entries_, entries), file_);
  LoadBar(file_);
}

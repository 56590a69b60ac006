#include "panels/ui/panel_view.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QEvent>
#include <QMenuBar>
#include <QPainter>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>

#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text/dos_time.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/shades.h"
#include "foundation/work/worker_thread.h"
#include "panels/drawing/color_filters.h"
#include "panels/drawing/entry_text.h"
#include "panels/drawing/icon_queue.h"
#include "panels/drawing/path_display.h"
#include "panels/tree/tree_panel.h"
#include "panels/ui/drawn_icons.h"
#include "panels/ui/panel_icons.h"
#include "panels/ui/row_paint.h"
#include "panels/ui/tree_lines.h"
#include "platform/drives/volumes.h"

namespace {

constexpr int kIconLeft = 3, kIconGap = 5;
constexpr int kVolumePoll = 20;  // milliseconds

}  // namespace

class PanelWidget::VolumeWorker : public TMiniThread {
 public:
  explicit VolumeWorker(std::string path) : path_(std::move(path)) {}
  bool known = false;
  Volume volume;

 protected:
  void Execute() override { known = VolumeOf(path_, volume) == 0; }

 private:
  const std::string path_;
};

PanelWidget::PanelWidget(PanelState& panel, Side side, QWidget* parent)
    : QWidget(parent), panel_(panel), side_(side), volumeTimer_(new QTimer(this)) {
  setObjectName(side == kLeft ? "LeftPanel" : "RightPanel");
  setLayoutDirection(Qt::LeftToRight);
  MakeParts();
  TreeRowAt = [side](int row) { return PanelTreeRow(side, row); };
  List->PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
    PaintEntry(painter, row, place, look);
  };
  List->OnUpdate = [this] { ListChanged(); };
  Size->OnPaint = [this](QPainter& painter, const QRect&) { return PaintStatus(painter); };
  Header->OnSizing = [this](int x) { List->SetGuide(x); };
  Header->OnSized = [this] {
    stops_ = StopsFromHeader(ShownStops(), panel_.commentsView, CharWidth(), Header->Widths());
    LayOut();
    if (OnStopsChanged) OnStopsChanged(stops_);
  };
  connect(volumeTimer_, &QTimer::timeout, this, [this] { TakeVolume(); });
  connect(&PanelIcons::Instance(), &PanelIcons::Changed, this, [this] { List->viewport()->update(); });
  panel_.placeChanged.Add([this] { PlaceChanged(); });

  SetListFont(font());
  stops_ = FittingStops();
  List->Show(panel_.rows, panel_);
  SettingsChanged();
  SetParts({});
  SetActive(false);
  made_ = true;
}

PanelWidget::~PanelWidget() {
  panel_.placeChanged.Clear();
}

void PanelWidget::MakeParts() {
  const QString side = side_ == kLeft ? "Left" : "Right";
  const auto make = [&](auto* part, const char* name) {
    part->setObjectName(side + name);
    return part;
  };
  Drives = make(new DriveBox, "Drives");
  Info = make(new PaintPanel, "Info");
  Root = make(new FlatButton, "Root");
  Parent = make(new FlatButton, "Parent");
  Path = make(new PaintPanel, "Path");
  Header = make(new HeaderControl, "Header");
  List = make(new ListControl(nullptr, SelectMode::Toggle), "List");
  Size = make(new PaintPanel, "Size");
  Root->setText("\\");
  Parent->setText("..");
  Drives->setFocusPolicy(Qt::ClickFocus);
  List->setFrameShape(QFrame::NoFrame);
  List->setMinimumSize(1, 1);  // the toolkit's minimum would push the status line out of a low window
  Path->setAutoFillBackground(true);
  Path->setContentsMargins(4, 2, 4, 2);
  Path->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Minimum);  // at least as high as its font

  auto* rows = new QVBoxLayout(this);
  rows->setContentsMargins(0, 0, 0, 0);
  rows->setSpacing(0);
  auto* drives = new QHBoxLayout;
  drives->setContentsMargins(1, 1, 1, 2);
  drives->setSpacing(2);
  drives->addWidget(Drives);
  drives->addWidget(Info, 1);
  drives->addWidget(Root);
  drives->addWidget(Parent);
  TabSlot = new QVBoxLayout;
  PathRow = new QHBoxLayout;
  PathRow->setSpacing(0);
  PathRow->addWidget(Path, 1);
  rows->addLayout(drives);
  rows->addLayout(TabSlot);
  rows->addLayout(PathRow);
  rows->addWidget(Header);
  rows->addWidget(List, 1);
  rows->addWidget(Size);
}

void PanelWidget::SetParts(const PanelParts& parts) {
  parts_ = parts;
  for (QWidget* part : std::initializer_list<QWidget*>{Drives, Info, Root, Parent})
    part->setVisible(parts.driveCombo);
  Path->setVisible(parts.curDir);
  Size->setVisible(parts.statusBar && !cover_);
  Root->SetFlat(parts.interfaceFlat);
  Parent->SetFlat(parts.interfaceFlat);
  Header->SetFlat(parts.interfaceFlat);
  PlaceChanged();
}

void PanelWidget::SetCover(QWidget* cover) {
  if (cover_) cover_->hide();
  cover_ = cover;
  List->setVisible(!cover);
  if (cover) static_cast<QBoxLayout*>(layout())->addWidget(cover, 1);
  if (cover) cover->show();
  SetParts(parts_);
  layout()->activate();
}

void PanelWidget::SetCoverCaption(std::string_view caption) {
  if (cover_) Path->SetText(caption);
}

void PanelWidget::SetActive(bool active) {
  active_ = active;
  QPalette colors = palette();
  const QColor window = colors.color(QPalette::Window), text = colors.color(QPalette::WindowText);
  colors.setColor(QPalette::Window,
                  active ? colors.color(QPalette::Active, QPalette::Highlight) : Mixed(window, text, 0.10));
  colors.setColor(QPalette::WindowText,
                  active ? colors.color(QPalette::Active, QPalette::HighlightedText) : text);
  Path->setPalette(colors);
}

void PanelWidget::SetListFont(const QFont& font, int iconSize) {
  iconSize_ = iconSize;
  widest_.reset();
  for (QWidget* part : std::initializer_list<QWidget*>{Header, List, Size}) part->setFont(font);
  panel_.rows.SetRowHeight(std::max(List->fontMetrics().height(), iconSize) + 4);
  LayOut();
}

int PanelWidget::CharWidth() const {
  const QString letters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
  return (List->fontMetrics().horizontalAdvance(letters) + 26) / 52;
}

int PanelWidget::DateWidth() const {
  const auto settings = CurrentSettings();
  const DosTime wide = PackDosTime({2000, 12, 28, 20, 38, 58});
  return TextWidthOf(FormatDosDate(wide, settings->showCentury) + " " +
                     FormatDosTime(wide, false, settings->showAmPm));
}

ColumnStops PanelWidget::FittingStops() const {
  constexpr std::int64_t kBigFile = 88'888'888'888;
  return DefaultStops(
      CharWidth(), TextWidthOf("webm" + FormatFileSize(kBigFile, CurrentSettings()->sizeStyle)), DateWidth());
}

// Stops that the user has set give way only in a narrow list.
ColumnStops PanelWidget::ShownStops() const {
  if (!widest_) return stops_;
  const ColumnStops stops = StopsForWidth(stops_, CharWidth(), panel_.rows.Width(), widest_->name);
  return usualStops_ && !panel_.commentsView
             ? StopsForNames(stops, CharWidth(), widest_->name, widest_->extAndSize)
             : stops;
}

void PanelWidget::SetStops(const ColumnStops& stops) {
  stops_ = stops;
  LayOut();
}

void PanelWidget::SettingsChanged() {
  colors_ = LoadPanelColors();
  QPalette colors = ListPalette(colors_, List->palette(), palette());
  List->setPalette(colors);
  // Some styles draw the open list like a menu. The box itself has the background of a button, which stays.
  colors.setColor(QPalette::Window, colors.color(QPalette::Base));
  for (const QPalette::ColorRole text : {QPalette::WindowText, QPalette::ButtonText})
    colors.setColor(text, colors.color(QPalette::Text));
  Drives->view()->setPalette(colors);
  ForgetColors(panel_);
  widest_.reset();
  PanelIcons::Instance().Forget();
  PlaceChanged();
}

void PanelWidget::SetCaptions() {
  const bool comments = panel_.commentsView && panel_.view == PanelView::Full;
  const std::string captions = LoadLangStringQuiet(text::kColumnHeaders);
  const std::vector<std::string_view> parts = Split(captions, '\n');
  std::vector<std::string> sections{"Name", "Ext", "Size", "Date", "Attr"};
  std::copy_n(parts.begin(), std::min(parts.size(), sections.size()),
              sections.begin());  // a translation may have fewer
  if (comments) sections[2] = LoadLangStringQuiet(text::kFileComment);
  Header->SetSections(sections);
  Header->SetAlignment(2, panel_.view == PanelView::Full && !comments ? Qt::AlignRight : Qt::AlignLeft);
}

void PanelWidget::PlaceChanged() {
  folder_ = panel_.GetPanelFullPath();
  iconPlace_.kind = panel_.location.Kind();
  if (!cover_) Path->SetText(GetPanelPathCaption(panel_));
  ShowDrive();
  SetCaptions();
  Header->setVisible(parts_.tabHeader && !cover_ && panel_.view != PanelView::Tree);
  const bool comments = panel_.commentsView && panel_.view == PanelView::Full;
  const bool hasSection = panel_.sortType < (comments ? kSortSize : kSortUnsorted);
  Header->SetSelected(hasSection ? panel_.sortType : -1, panel_.sortDescending ? -1 : 1);
  ListChanged();
  LayOut();
  UpdateInfo();
}

void PanelWidget::ShowDrive() {
  if (!folder_.empty()) Drives->SetLetter(folder_[0]);
}

const PanelWidget::Widest& PanelWidget::MeasureList() {
  if (widest_) return *widest_;
  const TextWidth width = [this](std::string_view text) { return TextWidthOf(text); };
  std::string_view ext;
  std::int64_t size = 0;
  for (const FileItemPtr& item : panel_.List()) {
    if (item->GetExt().size() > ext.size()) ext = item->GetExt();
    size = std::max(size, item->Size);
  }
  const std::string both = std::string(ext) + "  " + FormatFileSize(size, CurrentSettings()->sizeStyle);
  return widest_.emplace(Widest{BriefColumnWidth(panel_, Style(0), width), TextWidthOf(both)});
}

// As wide as the widest name needs, as far as the list allows, and so that whole columns fill it.
int PanelWidget::BriefColumn() {
  const int least = TextWidthOf("wwwwwwww.www") + iconSize_;
  const int needed = std::max(MeasureList().name, least);
  const int room = List->width();  // several columns need no vertical bar
  return std::max(room / std::max(room / needed, 1), least);
}

// Brief columns and header sections. Called for each new list, and when something about their widths changes.
void PanelWidget::LayOut() {
  const bool brief = panel_.view == PanelView::Brief;
  panel_.rows.SetColumnWidth(brief ? BriefColumn() : 0);
  MeasureList();
  usualStops_ = stops_ == AdjustStops(FittingStops(), CharWidth(), stops_.window);
  Header->SetResizable(!brief);
  const int quarter = Header->width() / 4;
  Header->SetWidths(brief ? std::vector<int>{quarter, quarter, quarter, Header->width() - 3 * quarter, 0}
                          : HeaderWidths(ShownStops(), panel_.commentsView, CharWidth(), Header->width()));
  List->viewport()->update();
}

void PanelWidget::resizeEvent(QResizeEvent* event) {
  QWidget::resizeEvent(event);
  layout()->activate();
  LayOut();
}

// The desktop changed to other colours.
void PanelWidget::changeEvent(QEvent* event) {
  QWidget::changeEvent(event);
  if (event->type() != QEvent::PaletteChange || !made_) return;
  SettingsChanged();
  SetActive(active_);
}

void PanelWidget::ListChanged() {
  if (shownList_ != panel_.listNumber || shownCount_ != panel_.List().Count()) {
    shownList_ = panel_.listNumber;
    shownCount_ = panel_.List().Count();
    widest_.reset();
    LayOut();
  }
  PanelIconQueue().ShowRows(side_, panel_.listNumber, panel_.rows.Top(), panel_.rows.LastVisible());
  Size->update();
  OnList.Notify();
}

// Label and free space

void PanelWidget::UpdateInfo() {
  if (!panel_.infoText.empty() || iconPlace_.kind != PlaceKind::Folder) {
    volume_.reset();
    iconPlace_.volume = VolumeKind::None;
    Info->SetText(panel_.infoText.empty() ? PanelInfoText(panel_, nullptr, 0) : panel_.infoText);
    if (OnInfo) OnInfo();
    return;
  }
  volume_ = std::make_shared<VolumeWorker>(folder_);
  volume_->Resume();
  volumeTimer_->start(kVolumePoll);
}

void PanelWidget::TakeVolume() {
  if (volume_ && !volume_->Finished()) return;
  volumeTimer_->stop();
  if (!volume_) return;
  const Volume* volume = volume_->known ? &volume_->volume : nullptr;
  iconPlace_.volume = volume ? volume->kind : VolumeKind::None;
  Info->SetText(PanelInfoText(panel_, volume, CurrentSettings()->sizeFooter));
  volume_.reset();
  if (OnInfo) OnInfo();
}

void PanelWidget::FillDrives(std::string_view others) {
  if (Drives->view()->isVisible()) return;  // the open list would lose its cursor; each opening fills it
  std::string letters;
  for (const Drive& drive : ::Drives())
    if (IsDriveAllowed(drive.letter)) letters += drive.letter;
  Drives->SetLetters(letters.append(others));
  ShowDrive();
}

// Rows

int PanelWidget::TextWidthOf(std::string_view text) const {
  return List->fontMetrics().horizontalAdvance(ToQt(text));
}

int PanelWidget::TextStart() const {
  return CurrentSettings()->showIcons ? kIconLeft + iconSize_ + kIconGap : kIconLeft;
}

RowStyle PanelWidget::Style(int width) const {
  const auto settings = CurrentSettings();
  RowStyle style = StyleOf(panel_, *settings);
  style.width = width;
  style.textStart = TextStart();
  style.stops = ShownStops();
  return style;
}

int PanelWidget::Indent(int row) const {
  if (panel_.view != PanelView::Tree || !TreeRowAt) return 0;
  return TreeIndent(TreeRowAt(row).depth, panel_.rows.RowHeight());
}

int PanelWidget::TextStart(int row) const {
  return Style(0).textStart + Indent(row);
}

RowLayout PanelWidget::LayoutOf(int row) const {
  if (!panel_.IsValidPanelItem(row)) return {};
  const TextWidth width = [this](std::string_view text) { return TextWidthOf(text); };
  return LayoutRow(panel_.List()[row], Style(panel_.rows.RowRect(row).width), width, Indent(row));
}

int PanelWidget::MeasureTruncatedItem(int row) const {
  return LayoutOf(row).nameNeeds;
}

int PanelWidget::NameEnd(int row) const {
  return LayoutOf(row).nameEnd;
}

void PanelWidget::PaintPieces(QPainter& painter, const RowLayout& layout, const QRect& place,
                              bool bold) const {
  for (const RowPiece& piece : layout.pieces) {
    const QRect box(place.left() + piece.x, place.top(), place.width() - piece.x, place.height());
    const QString text = ToQt(piece.text);
    painter.drawText(box, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine, text);
    if (bold)
      painter.drawText(box.translated(1, 0), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine, text);
    bold = false;  // only the name
  }
}

void PanelWidget::PaintIcon(QPainter& painter, int row, const QPoint& corner, int height) {
  tfileitem& item = panel_.List()[row];
  const QPixmap icon = PanelIcons::Instance().Picture(
      item, {side_, panel_.listNumber, row, folder_, iconPlace_}, iconSize_, devicePixelRatioF());
  const int side = std::min(iconSize_, height);  // the status line may be lower than a row
  const QRect cell(corner.x() + kIconLeft, corner.y() + (height - side) / 2, side, side);
  QRectF shown({}, icon.deviceIndependentSize() * side / iconSize_);
  shown.moveCenter(QRectF(cell).center());
  painter.setRenderHint(QPainter::SmoothPixmapTransform, side < iconSize_);
  painter.drawPixmap(shown, icon, icon.rect());
  if ((item.Flags & flag::kLink) && !item.IsDir()) PaintLinkMark(painter, cell);
}

void PanelWidget::PaintEntry(QPainter& painter, int row, const QRect& place, RowLook look) {
  if (!panel_.IsValidPanelItem(row)) return;
  tfileitem& item = panel_.List()[row];
  const QColor text = List->palette().color(QPalette::Text);
  if (item.Color == -1) item.Color = GetColorFilterColor(item);
  // A menu that was opened by its letter has the keyboard, and many of its commands take this entry.
  const bool inMenu = active_ && qobject_cast<QMenuBar*>(QApplication::focusWidget());
  const RowPaint paint =
      PaintOf(colors_, List->palette(), item.Color, look.selected, look.cursor && (look.focused || inMenu));
  if (paint.back != List->palette().color(QPalette::Base)) painter.fillRect(place, paint.back);
  painter.setPen(paint.ink);
  const TextWidth width = [this](std::string_view piece) { return TextWidthOf(piece); };
  const RowStyle style = Style(place.width());
  const int indent = Indent(row);
  const RowLayout layout = LayoutRow(item, style, width, indent);
  if (indent > 0) PaintTreeLines(painter, place, TreeRowAt(row), List->palette());
  if (CurrentSettings()->showIcons)
    PaintIcon(painter, row, place.topLeft() + QPoint(indent, 0), place.height());
  PaintPieces(painter, layout, place, paint.bold);

  if (layout.lineBelow) painter.fillRect(QRect(place.left(), place.bottom(), place.width(), 1), text);
  if (paint.frame.isValid()) PaintFrame(painter, place, paint.frame);
  if (item.Marks & mark::kDropTarget) PaintFrame(painter, place, text);
  if (item.Marks & mark::kQuickSearch) PaintFrame(painter, place, QBrush(text, Qt::Dense4Pattern));
}

// The entry under the cursor with all its columns, or what is selected. Search results show both, since equal
// names lie in different folders.
bool PanelWidget::PaintStatus(QPainter& painter) {
  const auto settings = CurrentSettings();
  QRect place = Size->rect();
  painter.setFont(Size->font());
  painter.setPen(palette().color(QPalette::WindowText));
  const bool showsTotals = !StatusShowsEntry(panel_, settings->longInStatus);
  if (showsTotals) {
    const std::string totals = SelectionText(panel_, settings->sizeFooter);
    place.setLeft(kIconLeft + 2);
    painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine, ToQt(totals));
    if (panel_.listKind == PanelListKind::Location) return true;
    place.setLeft(place.left() + TextWidthOf(totals) + 2 * CharWidth());
  }
  const tfileitem* item = panel_.CursorItem();
  if (!item) return true;
  RowStyle style = Style(place.width());
  if (panel_.view == PanelView::Brief && !showsTotals) {
    style.view = PanelView::Full;
  } else if (panel_.listKind != PanelListKind::Location) {
    style.view = PanelView::Brief;  // without columns, whose room is for the path
  }
  style.wholeNames |= panel_.listKind != PanelListKind::Location;
  style.folderBehind = false;
  const TextWidth width = [this](std::string_view text) { return TextWidthOf(text); };
  if (settings->showIcons) PaintIcon(painter, panel_.rows.Cursor(), place.topLeft(), place.height());
  PaintPieces(painter, LayoutRow(*item, style, width), place, false);
  return true;
}

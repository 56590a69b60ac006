#include "mainwin/ui/main_window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCloseEvent>
#include <QMenu>
#include <QScreen>
#include <QTimer>
#include <chrono>

#include "commands/closing.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/menu_bar.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "foundation/version.h"
#include "mainwin/actions/ui/command_line.h"
#include "mainwin/buttonbar/ui/button_bar.h"
#include "mainwin/open_connections.h"
#include "mainwin/ui/bars/connection_bar.h"
#include "mainwin/ui/bars/drive_bar_pair.h"
#include "mainwin/ui/bars/path_bars.h"
#include "mainwin/ui/end_program.h"
#include "mainwin/ui/fonts.h"
#include "mainwin/ui/message_handlers.h"
#include "mainwin/viewing/covered_panel.h"
#include "mainwin/viewing/ui/view_commands.h"
#include "panels/drawing/color_filters.h"
#include "panels/drawing/path_display.h"
#include "panels/folder_sizes.h"
#include "panels/load.h"
#include "panels/panel_settings.h"
#include "panels/tabs/saved_tabs.h"
#include "panels/tabs/ui/tab_strip.h"
#include "panels/ui/drawn_icons.h"
#include "platform/paths.h"
#include "platform/process/instances.h"
#include "platform/process/user.h"

namespace {

constexpr std::chrono::seconds kProveSound{10};  // what was opened at the start can still crash the program

std::vector<Rect> Screens() {
  std::vector<Rect> free;
  for (const QScreen* screen : QGuiApplication::screens()) {
    const QRect place = screen->availableGeometry();
    const Rect rect{place.x(), place.y(), place.width(), place.height()};
    free.insert(screen == QGuiApplication::primaryScreen() ? free.begin() : free.end(), rect);
  }
  return free;
}

QString Caption(int instanceNumber) {
  QString caption = ToQt("Zarvane " + ProgramVersionText());
  if (const std::string user = OtherUser(); !user.empty()) caption = ToQt(user) + " - " + caption;
  const bool numbered = instanceNumber > 1 && CurrentSettings()->showInstanceNr;
  return numbered ? QString("[%1] ").arg(instanceNumber) + caption : caption;
}

void ShowDividerMenu(TZARVANE& window, const QPoint& at) {
  QMenu menu(&window);
  for (int left = 20; left <= 80; left += 10)
    menu.addAction(QString("&%1/%2").arg(left).arg(100 - left))->setData(10 * left);
  if (const QAction* chosen = menu.exec(at)) window.SetDivider(chosen->data().toInt());
}

}  // namespace

TZARVANE::TZARVANE(int instanceNumber)
    : Panels{new PanelWidget(Panel(kRight), kRight), new PanelWidget(Panel(kLeft), kLeft)},
      TabStrips{new TabStrip(kRight), new TabStrip(kLeft)},
      ButtonBar(new TButtonBar),
      SplitPanel(new Divider(nullptr)),
      BottomPanel(new BottomRows),
      CmdLine(BottomPanel->CmdLine),
      DriveButtonBars(new DriveBars(*this)),
      title_(Caption(instanceNumber)),
      section_(GetResolutionKey()) {
  setObjectName("TZARVANE");
  setWindowTitle(title_);
  QApplication::setWindowIcon(ProgramIcon());  // of every window
  SetMainWindow(this);
  setMenuBar(new MenuBar([this] { FocusActivePanel(); }));
  auto* inside = new QWidget;
  setCentralWidget(inside);
  inside->installEventFilter(this);
  for (QWidget* part :
       std::initializer_list<QWidget*>{ButtonBar, Panels[kLeft], Panels[kRight], BottomPanel, SplitPanel})
    part->setParent(inside);
  DriveButtonBars->SetParent(inside);
  for (const Side side : kSides) MakePanel(side);
  BottomPanel->OnTyping = [this] { CmdLineChange(); };
  MakeDivider();
  MakeButtonBar();
  Paths = std::make_unique<PathBars>(*this);
  placement_ = LoadPlacement(section_, Screens(), QFontMetrics(LoadFonts(section_).list).averageCharWidth());
  divider_ = placement_.dividers.files;
  UseFonts();
  UseMenu();
  connect(qApp, &QGuiApplication::applicationStateChanged, this, &TZARVANE::ActivationChanged);
}

TZARVANE::~TZARVANE() {
  SetMainWindow(nullptr);
}

void TZARVANE::Start(const StartOptions& options) {
  Location places[2];
  for (const Side side : kSides) places[side] = LoadPanelSettings(side);
  SetSavedViews();
  for (const Side side : kSides) LoadDirTabs(side, places[side]);
  if (CurrentSettings()->activeRight) SetActivePanel(kRight);

  setGeometry(ToQt(placement_.normal));
  if (placement_.maximized)
    showMaximized();
  else
    show();
  FocusActivePanel();
  QTimer::singleShot(0, this, [=, this] {
    std::string skipped;
    const auto saved = std::make_shared<SavedPlaces>();
    for (const Side side : kSides)
      if ((side == kLeft ? options.left : options.right).empty() && !saved->Open(side, places[side]))
        skipped += '\r' + DisplayName(places[side].path);
    OpenPaths(*this, options.left, options.right);
    ShowActive();
    QTimer::singleShot(kProveSound, this, [saved] {});
    if (!skipped.empty())
      PanelHost().Box({.text = FormatText(text::kLastStartEndedHere, skipped), .icon = BoxIcon::Information});
  });
}

// Parts

void TZARVANE::MakePanel(Side side) {
  PanelWidget& panel = *Panels[side];
  panel.FillDrives(ConnectionDigits());
  panel.TabSlot->addWidget(TabStrips[side]);
  Panel(side).placeChanged.Add([this, side] {
    if (side == ActivePanel()) ShowPrompt();
    if (Use() != use_) LayOut();
  });
  panel.List->OnFocus = [this, side](bool on) {
    if (!on) return;
    SetActivePanel(side);
    ShowActive();
  };
  panel.OnList.Add([this, side] {
    StopCountingFormerList(side);
    if (side == ActivePanel() && Panel(side).view == PanelView::Tree) ShowPrompt();
  });
  panel.OnStopsChanged = [this, side](const ColumnStops& stops) {
    stops_.stops = StopsToSave(stops, width(), CurrentSettings()->panelsVertical);
    Panels[Other(side)]->SetStops(stops);
  };
}

void TZARVANE::MakeButtonBar() {
  ButtonBar->MenuInUse = [this]() -> const ::Menu& { return Menu->Items; };
  ButtonBar->OnResized = [this] { LayOut(); };
  ButtonBar->OnUsed = [this] { FocusActivePanel(); };
}

void TZARVANE::MakeDivider() {
  SplitPanel->OnDrag = [this](const QPoint& pointer, bool snap) {
    const FrameParts parts = Parts();
    const auto value = DividerAt(parts, parts.vertical ? pointer.y() : pointer.x(), snap);
    if (!value) return -1;
    divider_ = *value;
    SplitPanel->Place(ToQt(ArrangeFrame(Parts()).divider), parts.vertical);
    return divider_;
  };
  SplitPanel->OnMenu = [this](const QPoint& at) { ShowDividerMenu(*this, at); };
  SplitPanel->OnDragged = [this] { LayOut(); };
}

// Places

FrameParts TZARVANE::Parts() const {
  const int width = centralWidget()->width();
  const bool vertical = CurrentSettings()->panelsVertical;
  return {.width = width,
          .height = centralWidget()->height(),
          .perMille = divider_,
          .vertical = vertical,
          .buttonBar = ButtonBar->Height(width),
          .connectionBar = connectionBar_ ? connectionBar_->sizeHint().height() : 0,
          .driveBar = DriveButtonBars->Height(0, width, vertical),
          .secondDriveBar = DriveButtonBars->Height(1, width, vertical),
          .rowHeight = BottomPanel->RowHeight(),
          .commandLine = (switches_.cmdLine || BottomPanel->Typing()) && !CommandLineForbidden(),
          .keyButtons = switches_.keyButtons};
}

void TZARVANE::ArrangeBars() {
  switches_ = LoadLayoutSettings();
  const PanelParts parts{.driveCombo = switches_.driveCombo,
                         .curDir = switches_.curDir,
                         .tabHeader = switches_.tabHeader,
                         .statusBar = switches_.statusBar,
                         .interfaceFlat = switches_.interfaceFlat};
  for (PanelWidget* panel : Panels) panel->SetParts(parts);
  Paths->ShowButtons(switches_.historyHotlistButtons);
  DriveButtonBars->Show(switches_);
  BottomPanel->Show(switches_);
  for (TabStrip* strip : TabStrips) strip->Refresh();
  ButtonBar->Show(switches_.buttonBar);
  LayOut();
  ShowActive();
}

DividerUse TZARVANE::Use() const {
  DividerUse use{.vertical = CurrentSettings()->panelsVertical};
  for (const Side side : kSides)
    use.comments[side] = Panel(side).commentsView && Panel(side).view == PanelView::Full;
  if (const auto covered = CoveredSide()) use.quickViewOf = Other(*covered);
  return use;
}

void TZARVANE::LayOut() {
  if (const DividerUse use = Use(); use != use_) {
    RememberDivider(placement_.dividers, use_, divider_);
    use_ = use;
    divider_ = SelectDivider(placement_.dividers, use);
  }
  const FrameParts parts = Parts();
  const Frame frame = ArrangeFrame(parts);
  for (const Side side : kSides) Panels[side]->setGeometry(ToQt(frame.panels[side]));
  SplitPanel->Place(ToQt(frame.divider), parts.vertical);
  ButtonBar->setGeometry(ToQt(frame.buttonBar));
  DriveButtonBars->Place(frame);
  if (connectionBar_) connectionBar_->setGeometry(ToQt(frame.connectionBar));
  BottomPanel->Place(frame, parts.commandLine);
  ShowStops();
}

void TZARVANE::ShowStops() {
  const ColumnStops stops =
      StopsInForce(stops_, Panels[kLeft]->CharWidth(), width(), CurrentSettings()->panelsVertical);
  for (PanelWidget* panel : Panels)
    if (panel->Stops() != stops) panel->SetStops(stops);
}

void TZARVANE::ShowStops(const SavedStops& stops) {
  stops_ = stops;
  ShowStops();
}

void TZARVANE::SaveStops(const SavedStops& stops) {
  ShowStops(stops);
  SaveTabstops(section_, Panels[kLeft]->CharWidth(), stops_);
}

void TZARVANE::SetDivider(int perMille) {
  divider_ = std::clamp(perMille, 0, 1000);
  LayOut();
}

void TZARVANE::SavePosition() {
  const QRect normal = NormalPlace(*this);
  placement_.normal = {normal.x(), normal.y(), normal.width(), normal.height()};
  placement_.positionKnown = !OnWayland();
  placement_.maximized = isMaximized();
  RememberDivider(placement_.dividers, use_, divider_);
  SavePlacement(section_, placement_);
  stops_.stops = StopsToSave(Panels[kLeft]->Stops(), width(), CurrentSettings()->panelsVertical);
  SaveTabstops(section_, Panels[kLeft]->CharWidth(), stops_);
}

// Settings

void TZARVANE::UseFonts() {
  const WindowFonts fonts = LoadFonts(section_);
  for (PanelWidget* panel : Panels) {
    panel->setFont(fonts.window);
    panel->SetListFont(fonts.list, fonts.iconSize);
  }
  centralWidget()->setFont(fonts.window);  // for all bars, also those that come later
  const int screen = QGuiApplication::primaryScreen()->size().width();
  const auto saved = LoadTabstops(section_, Panels[kLeft]->CharWidth(), width(), screen);
  stops_ = saved.value_or(SavedStops{.stops = Panels[kLeft]->FittingStops()});
  ArrangeBars();
}

void TZARVANE::UseColors() {
  LoadColorFilters();
  for (PanelWidget* panel : Panels) panel->SettingsChanged();
}

void TZARVANE::UseMenu() {
  const auto tell = [this](const std::string& message) {
    const std::string text = DisplayName(MenuScriptPath()) + "\r" + message;
    return Box(this, text, "Zarvane", BoxButtons::OkCancel, BoxIcon::Warning) == kOk;
  };
  Menu = std::make_unique<MainMenu>(*menuBar(), LoadMenuScript(tell).value_or(BuiltInMenu()));
  if (OnMenuMade) OnMenuMade();
}

void TZARVANE::UseLanguage() {
  ShowDrives();
  Paths->SetCaptions();
  BottomPanel->SetCaptions();
  if (connectionBar_) connectionBar_->SetCaptions();
  for (PanelWidget* panel : Panels) panel->PlaceChanged();
}

void TZARVANE::ShowDrives() {
  for (PanelWidget* panel : Panels) panel->FillDrives(ConnectionDigits());
  DriveButtonBars->ShowDrives();
  LayOut();
}

ConnectionBar* TZARVANE::ShowConnectionBar() {
  if (!connectionBar_) {
    connectionBar_ = new ConnectionBar(centralWidget());
    connectionBar_->OnOpenLog = DumpConnectionLog;
    connectionBar_->show();
  }
  connectionBar_->SetCaptions();
  ShowDrives();
  return connectionBar_;
}

void TZARVANE::HideConnectionBar() {
  delete std::exchange(connectionBar_, nullptr);
  ShowDrives();
}

// Focus

void TZARVANE::CmdLineChange() {
  if (Parts().commandLine != CmdLine->isVisibleTo(BottomPanel)) LayOut();
}

// A panel under the quick view is never the active one: commands would work on files that nobody sees.
void TZARVANE::FocusPanel(Side side) {
  QWidget* cover = Panels[side]->Cover();
  if (!cover) return Panels[side]->List->setFocus();
  SetActivePanel(Other(side));
  cover->setFocus();
}

void TZARVANE::ShowPrompt() {
  BottomPanel->CurDir->SetText(CommandLinePrompt(Panel(ActivePanel())));
}

void TZARVANE::ShowInTitle(std::string_view text) {
  setWindowTitle(text.empty() ? title_ : ToQt(text));
}

void TZARVANE::ShowActive() {
  const Side focused = Panels[Other(ActivePanel())]->CoverHasFocus() ? Other(ActivePanel()) : ActivePanel();
  for (const Side side : kSides) Panels[side]->SetActive(side == focused);
  ShowPrompt();
  DriveButtonBars->ShowPlaces();
}

// Coming back from another program, which may have changed the folders. A press that brought the window
// forward comes first: the list must not change under it.
void TZARVANE::ActivationChanged(Qt::ApplicationState state) {
  if (state != Qt::ApplicationActive) {
    wasAway_ = true;
    return;
  }
  NoteActivated();
  constexpr int kUntilReleased = 50;
  if (!wasAway_) return;
  if (QGuiApplication::mouseButtons() != Qt::NoButton) {
    QTimer::singleShot(kUntilReleased, this,
                       [this] { ActivationChanged(QGuiApplication::applicationState()); });
    return;
  }
  wasAway_ = false;
  RereadAfterReturn(*this);
}

bool TZARVANE::eventFilter(QObject* object, QEvent* event) {
  if (object == centralWidget() && event->type() == QEvent::Resize) LayOut();
  return false;
}

void TZARVANE::closeEvent(QCloseEvent* event) {
  event->ignore();
  if (MayClose(LookAtOpenWork(), PanelHost())) EndProgram();
}

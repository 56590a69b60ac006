#include "mainwin/ui/main_window.h"

#include <QApplication>
#include <QEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>

#include "foundation/drives.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/commands.h"
#include "mainwin/ui/main_menu.h"
#include "panels/load.h"
#include "panels/model/panel_helpers.h"

namespace {

constexpr int kViewKeyText = 1072, kViewCommand = 903, kExitCommand = 24340;
constexpr const char* kKeyNames[] = {"idbList",  "idbEdit",   "idbCopy", "idbRenmov",
                                     "idbMkdir", "idbDelete", "idbExit"};
constexpr int kCommandLineRows = 5;

}  // namespace

TZARVANE::TZARVANE()
    : Panels{new PanelWidget(Panel(0), 0), new PanelWidget(Panel(1), 1)},
      SplitPanel(new Divider(nullptr)),
      BottomPanel(new QWidget),
      CurDir(new PaintPanel(BottomPanel)),
      CmdLine(new ComboBox(BottomPanel)) {
  setObjectName("TZARVANE");
  setWindowTitle("Zarvane");
  auto* inside = new QWidget;
  setCentralWidget(inside);
  inside->installEventFilter(this);
  for (QWidget* part : std::initializer_list<QWidget*>{Panels[1], Panels[0], BottomPanel, SplitPanel})
    part->setParent(inside);
  for (const int side : {1, 0}) MakePanel(side);
  MakeBottom();
  SplitPanel->OnDrag = [this](const QPoint& pointer, bool snap) {
    const auto value = DividerAt(Parts(), Parts().vertical ? pointer.y() : pointer.x(), snap);
    if (!value) return -1;
    divider_ = *value;
    SplitPanel->setGeometry(ToQt(ArrangeFrame(Parts()).divider));
    return divider_;
  };
  SplitPanel->OnDragged = [this] { LayOut(); };
  Menu = std::make_unique<MainMenu>(*menuBar(), BuiltInMenu());

  SetMainWindow(this);
  SetPanelWaiting({.run = [this](std::function<void(Progress&)> job,
                                 bool mayLeave) { return RunAwaited(this, std::move(job), {}, mayLeave); },
                   .host = std::make_shared<GuiHost>(this)});
  ArrangeBars();
  ShowActive();
}

TZARVANE::~TZARVANE() {
  SetMainWindow(nullptr);
}

void TZARVANE::Start(const std::string& left, const std::string& right) {
  resize(800, 600);
  show();
  FocusActivePanel();
  LoadPanelPath(1, {.path = left.empty() ? DefaultRoot : left});
  LoadPanelPath(0, {.path = right.empty() ? DefaultRoot : right});
}

void TZARVANE::MakePanel(int side) {
  PanelWidget& panel = *Panels[side];
  panel.FillDrives();
  panel.List->OnKey = [side](QKeyEvent& event) {
    const tfileitem* item = Panel(side).CursorItem();
    if ((event.key() != Qt::Key_Return && event.key() != Qt::Key_Enter) || !item || !item->IsDir())
      return false;
    LoadPanelPath(side, {.path = Panel(side).GetPanelFullPath() + item->Name});
    return true;
  };
  panel.List->OnFocus = [this, side](bool on) {
    if (!on) return;
    SetActivePanel(side);
    ShowActive();
  };
}

void TZARVANE::MakeBottom() {
  BottomPanel->setObjectName("BottomPanel");
  CurDir->setObjectName("CurDir");
  CurDir->SetAlignment(Qt::AlignRight);
  CmdLine->setObjectName("CmdLine");
  CmdLine->setEditable(true);
  CmdLine->setInsertPolicy(QComboBox::NoInsert);
  CmdLine->setMaxVisibleItems(kCommandLineRows);
  CmdLine->lineEdit()->installEventFilter(this);
  connect(CmdLine, &QComboBox::editTextChanged, this, [this] { CmdLineChange(); });
  for (int i = 0; i < kKeyButtons; ++i) {
    auto* button = FKeyButtons[i] = new FlatButton(BottomPanel);
    button->setObjectName(kKeyNames[i]);
    button->setText(ToQt(LoadLangString(kViewKeyText + i)));
    const int command = i == kKeyButtons - 1 ? kExitCommand : kViewCommand + i;
    connect(button, &QToolButton::clicked, this, [command] { ExecuteCommand({.number = command}); });
  }
}

FrameParts TZARVANE::Parts() const {
  const bool typing = CmdLine->lineEdit()->hasFocus() || !CmdLine->currentText().isEmpty();
  return {.width = centralWidget()->width(),
          .height = centralWidget()->height(),
          .perMille = divider_,
          .vertical = CurrentSettings()->panelsVertical,
          .rowHeight = CmdLine->sizeHint().height(),
          .commandLine = switches_.cmdLine || typing,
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
  for (FlatButton* button : FKeyButtons) {
    button->SetFlat(switches_.interfaceFlat);
    button->setVisible(switches_.keyButtons);
  }
  LayOut();
}

void TZARVANE::LayOut() {
  const FrameParts parts = Parts();
  const Frame frame = ArrangeFrame(parts);
  for (const int side : {0, 1}) Panels[side]->setGeometry(ToQt(frame.panels[side]));
  SplitPanel->SetVertical(parts.vertical);
  SplitPanel->setGeometry(ToQt(frame.divider));
  BottomPanel->setGeometry(ToQt(frame.bottom));
  CurDir->setGeometry(ToQt(frame.curDir));
  CmdLine->setGeometry(ToQt(frame.commandLine));
  CurDir->setVisible(parts.commandLine);
  CmdLine->setVisible(parts.commandLine);
  for (int i = 0; i < kKeyButtons; ++i) FKeyButtons[i]->setGeometry(ToQt(frame.keys[i]));
}

void TZARVANE::SetDivider(int perMille) {
  divider_ = std::clamp(perMille, 0, 1000);
  LayOut();
}

void TZARVANE::CmdLineChange() {
  if (Parts().commandLine != CmdLine->isVisibleTo(BottomPanel)) LayOut();
}

void TZARVANE::FocusPanel(int side) {
  Panels[side]->List->setFocus();
}

void TZARVANE::ShowActive() {
  for (const int side : {0, 1}) Panels[side]->SetActive(side == ActivePanel());
  CurDir->SetText(CommandLinePrompt(Panel(ActivePanel())));
}

bool TZARVANE::eventFilter(QObject* object, QEvent* event) {
  if (object == centralWidget() && event->type() == QEvent::Resize) LayOut();
  if (object == CmdLine->lineEdit() &&
      (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut))
    QMetaObject::invokeMethod(
        this, [this] { CmdLineChange(); }, Qt::QueuedConnection);
  return QMainWindow::eventFilter(object, event);
}

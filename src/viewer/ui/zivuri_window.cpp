#include "viewer/ui/zivuri_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <QScreen>
#include <algorithm>
#include <span>

#include "foundation/settings.h"
#include "foundation/text/text_direction.h"
#include "foundation/text_ids.h"
#include "foundation/ui/controls/menu_bar.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "platform/paths.h"
#include "viewer/ui/config_dialogs.h"
#include "viewer/ui/fonts_and_colors.h"
#include "viewer/ui/zivuri.h"

namespace viewer {
namespace {

constexpr int kZivuriForm = 5900, kNotSet = -32000;

struct Item {
  const char* name;
  int tag;
  Action action;
  const char* key = nullptr;  // only shown
  bool lineAbove = false;
  const char* caption = "";  // where the built-in texts have none, or another
};
constexpr Item kFile[] = {{"FileOpen", 11, Action::Open},
                          {"Saveas1", 17, Action::SaveAs},
                          {"FileNextFile", 12, Action::NextFile, "N"},
                          {"FilePrevious", 13, Action::PreviousFile, "P"},
                          {"Print1", 15, Action::Print, "Ctrl+P"},
                          {"Printsetup1", 16, Action::PrintSetup},
                          {"FileClose", 14, Action::Close, "Esc", true}};
constexpr Item kEdit[] = {{"EditCopyastext", 21, Action::Copy, "Ctrl+C"},
                          {"Selectall1", 24, Action::SelectAll, "Ctrl+A"},
                          {"EditFind", 22, Action::Find, "F7", true},
                          {"EditFindnext", 23, Action::FindNext, "F5"}};
constexpr Item kOptions[] = {{"OptionsText", 31, Action::Text, "1"},
                             {"OptionsBinary", 32, Action::Binary, "2"},
                             {"OptionsHex", 33, Action::Hex, "3"},
                             {"OptionsPicture", 41, Action::Picture, "4"},
                             {"OptionsHTML", 43, Action::Html, "5"},
                             {"OptionsUnicode", 44, Action::Unicode, "6"},
                             {"OptionsUnicodeUTF8", 0, Action::Utf8, "7", false, "&7  UTF-8"},
                             {"OptionsANSI", 34, Action::Ansi, "A", true},
                             {"OptionsASCII", 35, Action::Ascii, "S"},
                             {"OptionsVariable", 36, Action::Variable, "V"},
                             {"Wraponoff", 39, Action::Wrap, "W", true},
                             {"ShrinkBitmapiftoolarge1", 42, Action::Fit, "F"},
                             {"OptionsConfigure", 37, Action::Configure, nullptr, true},
                             {"OptionsSaveposition", 38, Action::SavePosition, nullptr, true}};
constexpr Item kHelp[] = {{"Help2", text::kHelp, Action::Help, "F1", false, "&Help"}};

constexpr struct {
  const char* name;
  int tag;
  std::span<const Item> items;
  const char* caption = "";
} kMenus[] = {{"pFile", 10, kFile},
              {"Edit", 20, kEdit},
              {"Options", 30, kOptions},
              {"Help1", text::kHelp, kHelp, "&Help"}};

class ZivuriWindow : public QMainWindow {
 public:
  ZivuriWindow() {
    setObjectName("ZivuriWindow");
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_QuitOnClose, false);
    setCentralWidget(&pane);
    MakeMenus();
    pane.OnChange = [this] { ShowState(); };
    pane.OnOwnerAction = [this](Action action) { Run(action); };
    pane.OnFilm = [this](const QSize& size) { FitFilm(size); };
    Place();
  }

  TZivuri pane{false};
  std::string copyFolder, origin;  // the title names the second for the first

 protected:
  void closeEvent(QCloseEvent* event) override {
    if (DialogIsOpenOver(this) || !pane.MayClose()) return event->ignore();
    pane.Shut();
  }

 private:
  void MakeMenus() {
    setMenuBar(new MenuBar([this] { pane.setFocus(); }));
    for (const auto& each : kMenus) {
      QMenu* menu = menuBar()->addMenu(each.caption);
      menu->setObjectName(each.name);
      SetTag(menu, each.tag);
      for (const Item& item : each.items) AddItem(*menu, item);
    }
    percent_ = menuBar()->addAction("");
    percent_->setObjectName("MenuPercent");
    connect(
        percent_, &QAction::triggered, this, [this] { pane.Run(Action::GoToPercent); }, Qt::QueuedConnection);
    Translate(menuBar(), kZivuriForm);
    for (const auto& each : kMenus)
      for (const Item& item : each.items)
        if (auto* action = findChild<QAction*>(item.name); item.key)
          action->setText(action->text() + '\t' + item.key);
  }

  void AddItem(QMenu& menu, const Item& item) {
    if (item.lineAbove) menu.addSeparator();
    QAction* entry = menu.addAction(item.caption);
    entry->setObjectName(item.name);
    SetTag(entry, item.tag);
    entry->setCheckable(pane.Checked(item.action).has_value());
    connect(entry, &QAction::triggered, this, [this, &item] { pane.Run(item.action); });
    connect(&menu, &QMenu::aboutToShow, this, [this, entry, &item] {
      entry->setEnabled(pane.Enabled(item.action));
      entry->setChecked(pane.Checked(item.action).value_or(false));
    });
  }

  std::string ShownPath() const {
    const std::string path = pane.Path();
    const bool isCopy = !origin.empty() && path.starts_with(copyFolder);
    return PathInOrder(isCopy ? origin + DisplayName(path.substr(copyFolder.size())) : DisplayName(path));
  }

  void ShowState() {
    const std::string plugin = pane.PluginName(), length = pane.Length();
    const std::string caption = "Zivuri" + (plugin.empty() ? "" : " (" + plugin + ")") + " - [" +
                                ShownPath() + "]" + (length.empty() ? "" : " - " + length);
    setWindowTitle(ToQt(caption).replace("[*]", "[*][*]"));  // the toolkit's mark for a changed document
    percent_->setText(pane.Percent() < 0 ? "-" : QString::number(pane.Percent()) + " &%");
  }

  void Run(Action action) {
    if (action == Action::Close) close();
    if (action == Action::SavePosition) SavePosition();
    if (action == Action::FullScreen) SetFullScreen(!isFullScreen());
  }

  void Place() {
    const auto stored = [](const char* key) { return MainSettings().GetInt(kSection, key, kNotSet); };
    constexpr int kColumns = 87;  // a line of text with its margins and the scroll bar
    const int wide = QFontMetrics(MakeZivuriFont(FontKind::Ansi)).horizontalAdvance(QString(kColumns, 'x'));
    const QSize room = screen()->availableSize() - QSize(0, 2 * fontMetrics().height());  // less the caption
    resize(QSize(std::max(677, wide), 452).boundedTo(room));
    if (stored("dx") > 0 && stored("dy") > 0)
      RestorePlace(*this, {stored("x"), stored("y"), stored("dx"), stored("dy")});
    if (stored("Maximized") == 1) setWindowState(Qt::WindowMaximized);
  }

  void SavePosition() {
    IniFile settings = MainSettings();
    IniFile::Batch batch(settings);
    IoError error = settings.Set(kSection, "Maximized", std::to_string(isMaximized()));
    if (!error) error = SaveNormalPlace(*this, settings, kSection);
    SettingsSaved(this, error ? error : batch.Write());
  }

  void SetFullScreen(bool on) {
    menuBar()->setVisible(!on);
    setWindowState(windowState().setFlag(Qt::WindowFullScreen, on));
  }

  // The window takes the size of a film, and its own again afterwards.
  void FitFilm(const QSize& film) {
    constexpr int kNarrowest = 300;
    if (!film.isValid()) {
      SetFullScreen(false);
      if (beforeFilm_) setGeometry(*std::exchange(beforeFilm_, std::nullopt));
    } else if (!isMaximized() && !isFullScreen()) {
      beforeFilm_ = geometry();
      const QRect room = screen()->availableGeometry();
      const QSize wanted = (film.expandedTo({kNarrowest, 0}) + size() - pane.size()).boundedTo(room.size());
      setGeometry({QPoint(std::min(geometry().x(), room.right() + 1 - wanted.width()),
                          std::min(geometry().y(), room.bottom() + 1 - wanted.height())),
                   wanted});
    }
  }

  QAction* percent_ = nullptr;
  std::optional<QRect> beforeFilm_;
};

}  // namespace

QWidget* OpenZivuri(std::vector<std::string> files, WorkFolder copies, std::string origin,
                    const std::vector<std::string>& neighbours) {
  if (files.empty()) {
    QApplication::beep();
    return nullptr;
  }
  auto window = std::make_unique<ZivuriWindow>();
  window->copyFolder = copies.Path() + '\\';
  window->origin = std::move(origin);
  window->layout()->activate();  // a picture is decoded for the size of the pane
  if (!window->pane.LoadFile(std::move(files), std::move(copies), neighbours)) return nullptr;
  window->show();
  window->activateWindow();
  return window.release();
}

// They are not deleted: a dialog of theirs may be on the stack.
void CloseAllZivuris() {
  for (QWidget* each : QApplication::topLevelWidgets())
    if (auto* window = dynamic_cast<ZivuriWindow*>(each)) {
      window->pane.Shut();
      window->hide();
    }
}

}  // namespace viewer

// Shows every dialog and control of the foundation, for whoever changes how they look.
//
//   zarvane-gallery                                   a window with a button for each
//   zarvane-gallery FOLDER [--size N] [--rtl] [--dark]  pictures of all of them
#include <QDir>
#include <QGridLayout>
#include <QGroupBox>
#include <QPainter>
#include <QPushButton>
#include <QStyleFactory>
#include <QTimer>
#include <functional>
#include <vector>

#include "fileops/ui/comment_dialog.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/application.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/header_control.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/dialogs/progress_log_window.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/ui/tree_chooser.h"
#include "remote/ui/connect_dialogs.h"
#include "remote/ui/server_type_dialog.h"

namespace {

constexpr char kLongPath[] =
    "c:\\home\\somebody\\documents\\pictures and films\\2024\\a journey to the mountains\\day one, "
    "morning.jpeg";

struct Exhibit {
  const char* name;
  std::function<void(QWidget*)> show;
};

std::shared_ptr<Progress> RunningCopy() {
  auto progress = std::make_shared<Progress>();
  progress->Action(LoadLangString(text::kCopyAction));
  progress->Names(kLongPath, "d:\\backup\\pictures\\day one, morning.jpeg");
  progress->Total(1000);
  progress->BeginFile(400, 200);
  progress->Percent(50);
  return progress;
}

void ShowControls(QWidget* window) {
  Dialog dialog("Controls", "controls");
  auto* boxes = new QGroupBox("Check boxes");
  auto* row = new QHBoxLayout(boxes);
  for (auto state : {Qt::Unchecked, Qt::Checked, Qt::PartiallyChecked}) {
    auto* box = new CheckBox("&Archive");
    box->setTristate();
    box->setCheckState(state);
    row->addWidget(box);
  }
  auto* bar = new QHBoxLayout;
  for (bool flat : {true, true, false, false}) {
    auto* button = new FlatButton(nullptr, flat);
    button->setText(flat ? "F5 Copy" : "\\");
    bar->addWidget(button);
  }
  bar->addStretch(1);
  auto* header = new HeaderControl;
  header->SetSections({"Name", "Size", "Date"});
  header->SetWidths({180, 80, 120});
  header->SetSelected(0, 1);
  auto* list = new TextListControl;
  list->SetTexts({"one", "two", "three", "four"});
  list->setMinimumHeight(100);
  auto* combo = new ComboBox;
  combo->addItems({"[-c-] system", "[-d-] stick"});
  auto* panel = new PaintPanel;
  panel->SetText("c:\\home\\somebody\\*.*");
  auto* percent = new PercentBar;
  percent->SetPercent(45);
  for (QWidget* widget : std::initializer_list<QWidget*>{header, list, combo, panel, percent})
    dialog.Body()->addWidget(widget);
  dialog.Body()->addLayout(bar);
  dialog.Body()->addWidget(boxes);
  auto* edit = new InEdit(list->viewport());
  QTimer::singleShot(0, edit, [=] { edit->Open({0, 40, 200, 24}, "two.txt"); });
  auto* tip = new ListTip(list);
  QTimer::singleShot(100, tip, [=] {
    QPoint place = list->mapToGlobal(QPoint(0, 80));
    tip->ShowText("a name that is longer than its column.txt", place.x(), place.y());
  });
  dialog.AddOkCancel();
  Translate(&dialog, 0);
  ShowFormModal(dialog, window);
}

std::vector<Exhibit> Exhibits() {
  auto box = [](BoxButtons buttons, BoxIcon icon, std::string text) {
    return [=](QWidget* window) { Box(window, text, "Zarvane", buttons, icon); };
  };
  auto progress = [](ProgressLayout layout, bool background) {
    return [=](QWidget* window) {
      OpenProgress(RunningCopy(), window, {.layout = layout, .background = background});
    };
  };
  return {
      {"box-ok", box(BoxButtons::Ok, BoxIcon::Error, "Function not supported!")},
      {"box-yesnocancel", box(BoxButtons::YesNoCancel, BoxIcon::Question,
                              std::string("Do you really want to delete the file\n") + kLongPath)},
      {"box-retry", box(BoxButtons::AbortRetryIgnore, BoxIcon::Warning, "The drive is not ready.")},
      {"question-overwrite",
       [](QWidget* window) {
         GuiHost(window).Ask(
             {.text = std::string("Overwrite: ") + kLongPath +
                      "\n1 234 567 bytes, 24.12.2024 18:00:00\nWith file:\nd:\\day one, morning.jpeg\n"
                      "1 234 999 bytes, 25.12.2024 09:30:00",
              .buttons = LoadLangString(text::kOverwriteButtons)});
       }},
      {"question-two",
       [](QWidget* window) { GuiHost(window).Ask({.text = "Go on?", .buttons = "&Yes;&No"}); }},
      {"question-eight",
       [](QWidget* window) {
         GuiHost(window).Ask(
             {.text = "All of them", .buttons = "&One;&Two;T&hree\t&Four;F&ive\t&Six;&Seven;&Eight"});
       }},
      {"firewall", [](QWidget* window) { remote::ShowFirewallDialog(window, 1, remote::FirewallFor::Ftp); }},
      {"quick-connect",
       [](QWidget* window) {
         remote::QuickConnect question{"ftp.example.org"};
         remote::ShowQuickConnectDialog(window, question);
       }},
      {"server-type",
       [](QWidget* window) {
         remote::DefinedServerType type = remote::SampleServerTypes().front();
         remote::ShowServerTypeDialog(
             window, type, {"-rw-r--r--   1 user     group        1234 Dec 13 12:34 a letter.txt"});
       }},
      {"progress-one", progress(ProgressLayout::OneBarMinimizable, false)},
      {"progress-two", progress(ProgressLayout::TwoBars, true)},
      {"progress-none", progress(ProgressLayout::NoBar, false)},
      {"progress-wait",
       [](QWidget* window) {
         OpenProgress(std::make_shared<Progress>(), window,
                      {.layout = ProgressLayout::Wait, .text = "Connecting to ftp.example.org ..."});
       }},
      {"transfer", [](QWidget*) { OpenTransferWindow(RunningCopy()); }},
      {"input",
       [](QWidget* window) {
         TextQuestion question{
             .caption = "Zarvane", .prompt = "New directory (directories)", .text = "holidays"};
         InputDialog(window, question);
       }},
      {"input-tree",
       [](QWidget* window) {
         TextQuestion question{.caption = "Unpack files",
                               .prompt = "Unpack specified files from archive to the directory:",
                               .text = "d:\\backup\\",
                               .tree = true,
                               .browse = true};
         InputDialog(window, question);
       }},
      {"input-type",
       [](QWidget* window) {
         TypeQuestion question{.caption = "Expand selection",
                               .prompt = "Specify &file type:",
                               .text = "*.txt",
                               .listLabel = "Or select &predefined selection type:",
                               .defineCaption = "&Define..."};
         RunComboInputDialog(window, question);
       }},
      {"input-checks",
       [](QWidget* window) {
         ChecksQuestion question{.caption = "Create checksum file(s)",
                                 .info = "Create checksum file(s) for the selected files:",
                                 .line = "c:\\home\\somebody\\pictures.sfv",
                                 .checks = {{"Create separate checksum &files"}, {"&MD5", true}},
                                 .tree = true};
         EditChecksDialog(window, question);
       }},
      {"input-onecheck",
       [](QWidget* window) {
         ChecksQuestion question{.caption = "Zarvane",
                                 .info = "The file was changed. Pack it again?",
                                 .checks = {{"&Do not ask again"}}};
         EditChecksDialog(window, question);
       }},
      {"target",
       [](QWidget* window) {
         TargetQuestion question{.caption = "Zarvane",
                                 .prompt = "Copy 12 file(s) to:",
                                 .target = "d:\\backup\\*.*",
                                 .typeLabel = "&Only files of this type:",
                                 .copyFlags = 0,
                                 .queue = true,
                                 .askPermissions = true};
         CopyTargetDialog(window, question);
       }},
      {"comment",
       [](QWidget* window) {
         EditComment(window, {.name = "holidays.txt", .text = "Where to go next year", .oem = false},
                     [](const std::string&) { return ""; });
       }},
      {"tree-chooser", [](QWidget* window) { ShowTreeDialog(window, "c:\\usr\\share\\doc"); }},
      {"progress-log",
       [](QWidget* window) {
         auto log = std::make_shared<ProgressLog>();
         for (int i = 1; i < 40; ++i) log->AddProgressLogLine("picture " + std::to_string(i) + ".jpeg: OK");
         log->AddProgressLogLine("day one, morning.jpeg: cannot be read");
         OpenProgressLog(window, RunningCopy(), log, {.title = "Verify checksums"});
       }},
      {"controls", ShowControls},
  };
}

// Shows one after the other and keeps what the window system would show.
void TakePictures(QWidget& window, const QDir& folder, bool rightToLeft) {
  for (const auto& exhibit : Exhibits()) {
    QTimer::singleShot(200, qApp, [&] {
      for (QWidget* top : QApplication::topLevelWidgets()) {
        if (!top->isVisible() || top == &window || top->windowType() == Qt::ToolTip) continue;
        if (rightToLeft) top->setLayoutDirection(Qt::RightToLeft);
        top->grab().save(folder.filePath(QString(exhibit.name) + ".png"));
        if (auto* dialog = dynamic_cast<Dialog*>(top); dialog && !IsProgressWindow(top)) dialog->End(2);
        if (IsProgressWindow(top)) top->deleteLater();
      }
    });
    exhibit.show(&window);
    QEventLoop loop;
    QTimer::singleShot(250, &loop, &QEventLoop::quit);
    loop.exec();
  }
}

void UseDarkColours() {
  QPalette dark(QColor(0x35, 0x35, 0x35));
  dark.setColor(QPalette::Base, QColor(0x23, 0x23, 0x23));
  dark.setColor(QPalette::Highlight, QColor(0x2a, 0x82, 0xda));
  QApplication::setPalette(dark);
}

}  // namespace

int main(int argc, char** argv) {
  Application application(argc, argv);
  application.setQuitOnLastWindowClosed(true);
  QStringList arguments = application.arguments().mid(1);
  if (int size = arguments.indexOf("--size"); size >= 0)
    SetDialogFont({.used = true, .size = arguments.value(size + 1).toInt()});
  if (arguments.contains("--dark")) UseDarkColours();
  bool rightToLeft = arguments.contains("--rtl");
  if (rightToLeft) SetLanguage({}, true);
  Inputs().chooseFolder = [](QWidget*, std::string_view) { return std::optional<std::string>("c:\\chosen"); };
  Inputs().defineSearch = [](QWidget*, std::string_view) { return std::nullopt; };

  QWidget window;
  window.setWindowTitle("Gallery");
  SetMainWindow(&window);
  auto* grid = new QGridLayout(&window);
  auto exhibits = Exhibits();
  for (int i = 0; i < static_cast<int>(exhibits.size()); ++i) {
    auto* button = new QPushButton(exhibits[i].name);
    QObject::connect(button, &QPushButton::clicked, &window, [&, i] { exhibits[i].show(&window); });
    grid->addWidget(button, i / 3, i % 3);
  }
  window.show();
  if (arguments.isEmpty() || arguments[0].startsWith("--")) return application.exec();
  QDir folder(arguments[0]);
  folder.mkpath(".");
  TakePictures(window, folder, rightToLeft);
}

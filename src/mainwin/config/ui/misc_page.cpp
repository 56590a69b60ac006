#include "foundation/text_ids.h"

#include "platform/files/contents.h"

#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/event_sound.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/config/hotkeys.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/input/ui/user_input.h"
#include "platform/unicode.h"

namespace config {
namespace {

// Unlike all else in the dialog, an assignment is written at once.
class Hotkeys : public QObject {
 public:
  Hotkeys(Page& page, QBoxLayout* in) : QObject(&page), page_(page) {
    keys_->setObjectName("HOT_Keys");
    for (const std::string& name : HotkeyNames()) keys_->addItem(ToQt(name));
    keys_->setCurrentIndex(-1);
    FillCommands();
    QFormLayout* form = Form(in);
    AddRow(form, text::kHotkeyLabel, {ctrl_, alt_, shift_, keys_})->setBuddy(keys_);
    AddRow(form, text::kHotkeyCommand, {commands_, assign_});
    for (QCheckBox* box : {ctrl_, alt_, shift_}) connect(box, &QCheckBox::toggled, this, &Hotkeys::ShowKey);
    connect(keys_, &QComboBox::currentIndexChanged, this, &Hotkeys::ShowKey);
    connect(commands_, &QComboBox::activated, this, [this] {
      assign_->setEnabled(true);
      page_.Touched();
    });
    page.OnLanguage.Add([this] { commands_->setItemText(0, ToQt(LoadLangString(text::kDefaultCommand))); });
    page.Bind<bool>({[this] { return assign_->isEnabled(); }, [this](bool) { ShowKey(); }},
                    {[] { return false; }, [](Changes&, bool) {}});
    page.BeforeSave.Add([this] {
      if (assign_->isEnabled()) Assign();
    });
  }

 private:
  void FillCommands() {
    commands_->setObjectName("HOT_Commands");
    commands_->setMaxVisibleItems(20);
    commands_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    commands_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    commands_->addItem({});
    std::string file;
    if (ReadContents(CommandNameFilePath(), file) == 0)
      for (const std::string& line : CommandNameLines(TextFromFile(file)))
        commands_->addItem(ToQt(line), ToQt(line.substr(0, line.find(' '))));
    listed_ = commands_->count();
  }

  std::string CommandAt(int item) const { return FromQt(commands_->itemData(item).toString()); }
  std::string Key() const {
    const Modifiers held{.shift = shift_->isChecked(), .ctrl = ctrl_->isChecked(), .alt = alt_->isChecked()};
    return HotkeyText(held, FromQt(keys_->currentText()));
  }

  // A command that the list does not know gets an item at its end.
  int ItemOf(const std::string& stored) {
    if (stored.empty()) return 0;
    const int number = names_.NumberOf(stored);
    for (int item = 1; number > 0 && item < listed_; ++item)
      if (names_.NumberOf(CommandAt(item)) == number) return item;
    commands_->addItem(ToQt(stored), ToQt(stored));
    return listed_;
  }

  void ShowKey() {
    const bool chosen = keys_->currentIndex() >= 0;
    assign_->setEnabled(false);
    commands_->setEnabled(chosen);
    commands_->removeItem(listed_);
    commands_->setCurrentIndex(chosen ? ItemOf(AssignedCommand(Key(), names_)) : 0);
  }

  void Assign() {
    TellIfUnsaved(AssignCommand(Key(), CommandAt(commands_->currentIndex())));
    page_.Input.ReadUserMenu();
    if (assign_->hasFocus()) keys_->setFocus();
    ShowKey();
  }

  Page& page_;
  const CommandNames names_ = CommandNames::Load();
  QCheckBox* const ctrl_ = CheckBox("HOT_Control", text::kHotkeyControl);
  QCheckBox* const alt_ = CheckBox("HOT_Alt", text::kHotkeyAlt);
  QCheckBox* const shift_ = CheckBox("HOT_Shift", text::kHotkeyShift);
  QComboBox *const keys_ = new QComboBox, *const commands_ = new QComboBox;
  QPushButton* const assign_ = Button("HOT_OKBTN", text::kAssignHotkey, [this] { Assign(); });
  int listed_ = 0;
};

void EditSounds(QWidget* window) {
  constexpr int kFirstEventText = 1500, kHelp = 220;
  constexpr const char* kEvents[] = {kTransferComplete, kConnected,      kCopyComplete,  kDeleteComplete,
                                     kPackComplete,     kUnpackComplete, kSearchComplete};
  Dialog dialog(LoadLangString(text::kCustomSounds), "TDlgSounds");
  QFormLayout* form = Form(dialog.Body());
  std::vector<QLineEdit*> files;
  for (int text = kFirstEventText; const char* event : kEvents) {
    auto* file = files.emplace_back(new QLineEdit);
    file->setObjectName(event);
    SetLineText(*file, MainSettings().Get("Sounds", event));
    QLabel* label = AddRow(form, 0, {file, MoreButton("", [=] { BrowseFileIntoEdit(*file, "*.*"); })});
    label->setText(ToQt(LoadLangString(text++)));
  }
  dialog.AddOkCancel();
  dialog.SetHelp(kHelp);
  dialog.SetWidth(70);
  Translate(&dialog, 0);
  if (ShowFormModal(dialog, window) != kOk) return;
  Changes changes;
  for (std::size_t i = 0; i < files.size(); ++i) changes.Set({"Sounds", kEvents[i]}, LineText(*files[i]));
  TellIfUnsaved(changes.Write().error);
}

// The setting is below 0 while every operation has its sound.
void AddSounds(Page& page, QBoxLayout* in) {
  QCheckBox* onlyLong = CheckBox("SND_onlylong", text::kOnlyForLongOperations);
  QSpinBox* delay = SpinBox("SND_Delay", 99999);
  delay->setMinimum(1);
  QBoxLayout* line = Line(in, {onlyLong, delay, Label(text::kSeconds)});
  line->addWidget(Button("SND_Configure", text::kConfigureSounds, [&] { EditSounds(page.window()); }));
  page.EnableWhile({delay}, [=] { return onlyLong->isChecked(); });
  QObject::connect(onlyLong, &QCheckBox::clicked, delay, [=] { delay->setFocus(); });
  page.Bind<int>({[=] { return onlyLong->isChecked() ? delay->value() : -delay->value(); },
                  [=](int seconds) {
                    onlyLong->setChecked(seconds > 0);
                    delay->setValue(std::abs(seconds));
                  }},
                 Member(&Settings::soundDelay));
}

}  // namespace

void MiscPage(Page& page) {
  QBoxLayout* ask = Group(page.Body, text::kConfirmBefore);
  page.Check(ask, "confirm_overwrite", text::kConfirmOverwriting, Member(&Settings::confirmOverwrite));
  page.Check(ask, "confirm_readonly", text::kConfirmReadOnly, Member(&Settings::confirmReadOnly));
  page.Check(ask, "confirm_hidsys", text::kConfirmHidden, Member(&Settings::confirmHidSys));
  page.Check(ask, "confirm_mouse", text::kConfirmDragging, Member(&Settings::confirmMouse));
  page.Check(ask, "confirm_dirs", text::kConfirmFullFolders, Member(&Settings::confirmDeleteDirs));
  new Hotkeys(page, Group(page.Body, text::kRedefineHotkeys));
  AddSounds(page, Group(page.Body, text::kCustomSounds));
}

}  // namespace config

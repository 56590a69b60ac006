#include "archives/ui/pack_dialog.h"

#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <algorithm>

#include "archives/packers/plugin_packing.h"
#include "commands/commands.h"
#include "fileops/job/typed_names.h"
#include "fileops/job/ui/command_steps.h"
#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/access_letters.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"

namespace archives {
namespace {

constexpr int kPackForm = 5480, kPackHelp = 150;

constexpr struct {
  const char *name, *caption;
  int packer;
} kPackers[] = {{"zip_ZIP", "&ZIP", kZip},  {"zip_TAR", "&TAR", kTar},  {"zip_TGZ", "TGZ", kTgz},
                {"zip_GZ", "&GZ", kGz},     {"zip_ARJ", "&ARJ*", kArj}, {"zip_LHA", "&LHA*", kLha},
                {"zip_RAR", "&RAR*", kRar}, {"zip_UC2", "&UC2*", kUc2}, {"zip_ACE", "AC&E*", kAce}};
constexpr int kOwnPackers = 4;  // the first column

class PackDialog : public Dialog {
 public:
  explicit PackDialog(PackQuestion& question) : Dialog({}, "TDLGZIP"), form_(question.form) {
    SetTag(this, 1);
    line_ = MakeControl<QLineEdit>("ZipText");
    prompt_ = Named(MakeLabel("", line_), "Prompt");
    Body()->addWidget(prompt_);
    Body()->addWidget(line_);
    auto* columns = new QHBoxLayout;
    columns->addLayout(MakeBoxes(question), 1);
    columns->addWidget(MakePackers());
    Body()->addLayout(columns);
    ok_ = AddButton("Ok", text::kOk, kOk);
    if (Inputs().chooseFolder)
      OpensTree(AddButton("id_calltree", LoadLangString(text::kPackerTree), 0, true),
                [this] { ChooseFolder(); });
    AddButton("Cancel", text::kCancel, kCancel);
    AddHelpButton(kPackHelp);
    Translate(this, kPackForm);
    SetWidth(72);
    connect(line_, &QLineEdit::textChanged, [this] { Change([&] { form_.Type(LineText(*line_)); }); });
    Change([&] { form_.Begin(question.archive); });
    line_->setFocus();
    // A name typed over the proposed one keeps the packer in front.
    const auto prefix = line_->text().indexOf(':') + 1;
    line_->setSelection(prefix, line_->text().size() - prefix);
  }

  PackAnswer Answer() const {
    if (IsPluginType(form_.packer))
      (void)MainSettings().Set("Packer", "DefPlugin", FromQt(plugins_->currentText()));
    return {.packer = form_.TypedPacker(),
            .typed = form_.TypedTarget(),
            .move = move_->isChecked(),
            .separate = form_.separate,
            .recurse = recurse_->isChecked(),
            .withPaths = withPaths_->isChecked()};
  }

  bool CanClose(int result) override {
    const bool named = !form_.TypedPacker() || !NameOf(RemoveQuotes(form_.TypedTarget())).empty();
    if (result == kOk && !named) QApplication::beep();
    return result != kOk || named;
  }

 private:
  QLayout* MakeBoxes(const PackQuestion& question) {
    auto* column = new QVBoxLayout;
    const auto add = [&](const char* name, int tag, void (PackForm::*set)(bool) = nullptr) {
      auto* box = MakeControl<QCheckBox>(name, tag);
      column->addWidget(box);
      connect(box, &QCheckBox::toggled,
              [this, set](bool on) { Change([&] { set ? (form_.*set)(on) : void(); }); });
      return box;
    };
    withPaths_ = add("Storedir", 3);
    recurse_ = add("Recurse", 4);
    multiVolume_ = add("Multivolume", 5, &PackForm::SetMultiVolume);
    move_ = add("MoveToArchive", 9);
    selfExtracting_ = add("CreateSFX", 10, &PackForm::SetSelfExtracting);
    separate_ = add("CreateSeparateArchives", 12, &PackForm::SetSeparate);
    encrypt_ = add("DoEncrypt", 11, &PackForm::SetEncrypt);
    column->addStretch();
    changing_ = true;
    withPaths_->setChecked(question.withPaths);
    recurse_->setChecked(question.recurse);
    move_->setChecked(question.move);
    changing_ = false;
    move_->setEnabled(question.mayMove);
    return column;
  }

  QWidget* MakePackers() {
    packers_ = Named(new QGroupBox(ToQt(LoadLangString(text::kPackerTitle)).trimmed()), "Packer1");
    auto* grid = new QGridLayout(packers_);
    for (int i = 0; const auto& each : kPackers) {
      const bool outside = i >= kOwnPackers;
      grid->addWidget(MakeRadio(each.name, each.caption, each.packer), outside ? i - kOwnPackers : i,
                      outside);
      ++i;
    }
    AddPlugins(*grid);
    grid->addWidget(Named(MakeLabel(""), "NeedsExternalLabel", 13), grid->rowCount(), 0, 1, 2);
    auto* configure = MakeControl<QPushButton>("ConfigNow", 6);
    configure->setAutoDefault(false);
    connect(configure, &QPushButton::clicked, [this] { Configure(); });
    grid->addWidget(configure, grid->rowCount(), 0, 1, 2);
    connect(&radios_, &QButtonGroup::idClicked, [this](int id) {
      Change([&] { form_.ChoosePacker(id == kFirstPlugin ? plugins_->currentData().toInt() : id); });
    });
    return packers_;
  }

  QRadioButton* MakeRadio(const char* name, const char* caption, int id) {
    auto* radio = Named(new QRadioButton(caption), name);
    radio->setEnabled(!form_.fixed || id == RadioOf(form_.packer));
    radios_.addButton(radio, id);
    return radio;
  }

  static int RadioOf(int packer) { return IsPluginType(packer) ? kFirstPlugin : packer; }

  void AddPlugins(QGridLayout& grid) {
    if (form_.plugins.empty()) return;
    plugins_ = MakeControl<QComboBox>("plugin_list");
    for (const PluginChoice& plugin : form_.plugins) plugins_->addItem(ToQt(plugin.extension), plugin.type);
    plugins_->setCurrentText(ToQt(MainSettings().Get("Packer", "DefPlugin")));
    plugins_->setEnabled(!form_.fixed);
    const int row = grid.rowCount();
    grid.addWidget(MakeRadio("zip_plugin", "&->", kFirstPlugin), row, 0);
    grid.addWidget(plugins_, row, 1);
    connect(plugins_, &QComboBox::currentIndexChanged,
            [this] { Change([&] { form_.ChoosePacker(plugins_->currentData().toInt()); }); });
  }

  // The form decides, and the controls show what came of it.
  void Change(const std::function<void()>& change) {
    if (std::exchange(changing_, true)) return;
    change();
    if (LineText(*line_) != form_.text) SetLineText(*line_, form_.text);
    if (QAbstractButton* radio = radios_.button(RadioOf(form_.packer))) radio->setChecked(true);
    if (plugins_ && plugins_->findData(form_.packer) >= 0)
      plugins_->setCurrentIndex(plugins_->findData(form_.packer));
    multiVolume_->setChecked(form_.multiVolume);
    selfExtracting_->setChecked(form_.selfExtracting);
    separate_->setChecked(form_.separate);
    encrypt_->setChecked(form_.encrypt);
    ShowWhatOkDoes(form_.TypedPacker() != 0, move_->isChecked());
    if (isVisible()) GiveAccessLetters(*this);
    changing_ = false;
  }

  // While the line names no packer, the files are copied or moved, and what is about archives is grey.
  void ShowWhatOkDoes(bool packs, bool moves) {
    const int prompt = packs ? (moves ? text::kMoveSeveralToArchive : text::kPackSeveralTo)
                             : (moves ? text::kMoveSeveralTo : text::kCopySeveralTo);
    prompt_->setText(WithoutMnemonic(FormatText(prompt, form_.files)));
    ok_->setText(ToQt(LoadLangString(packs ? text::kOk : moves ? text::kMoveButton : text::kShellCopy)));
    packers_->setEnabled(packs);
    for (QCheckBox* box : {withPaths_, recurse_, multiVolume_, selfExtracting_}) box->setEnabled(packs);
    separate_->setEnabled(packs && form_.maySeparate);
    encrypt_->setEnabled(packs && form_.MayEncrypt());
  }

  void ChooseFolder() {
    if (const auto folder = Inputs().chooseFolder(this, TypedPath(form_.TypedFolder())))
      Change([&] { form_.SetFolder(*folder); });
    line_->setFocus();
  }

  void Configure() {
    const int packer = form_.packer;
    const bool deflates = packer == kZip || packer == kGz || packer == kTgz;
    if (!IsPluginType(packer))
      return ExecuteCommand({.number = deflates ? cm_ConfigZipPacker : cm_ConfigPacker});
    if (!Await(this, [&](Progress&) { return ConfigurePackerPlugin(packer); })) QApplication::beep();
  }

  PackForm& form_;
  QLabel* prompt_;
  QLineEdit* line_;
  QPushButton* ok_;
  QGroupBox* packers_;
  QCheckBox *withPaths_, *recurse_, *multiVolume_, *move_, *selfExtracting_, *separate_, *encrypt_;
  QButtonGroup radios_;
  QComboBox* plugins_ = nullptr;
  bool changing_ = false;
};

void AddOption(PackTarget& target, const std::string& option) {
  target.options += (target.options.empty() ? "" : " ") + option;
}

// On removable disks the packer sizes the volumes itself.
bool AskVolumes(QWidget* window, PackAnswer& answer, bool removable) {
  const int packer = answer.packer;
  if (packer == kZip || packer == kBuiltInZip || packer == kOutsideZip) {
    if (!removable) return Warn(window, LoadLangString(text::kVolumesOnlyToRemovable)), false;
    return AddOption(answer.target, "-&v"), true;
  }
  if (packer != kArj && packer != kRar && packer != kAce) return true;
  if (removable) return AddOption(answer.target, packer == kArj ? "-vva" : "-v"), true;
  TextQuestion size{.caption = "Zarvane", .prompt = LoadLangString(text::kEnterVolumeSize), .text = "1440"};
  if (InputDialog(window, size) != kOk) return false;
  const bool floppy = size.text == "1440" || size.text == "1200" || size.text == "720" || size.text == "360";
  AddOption(answer.target, (packer == kArj ? "-vv" : "-v") + size.text +
                               (packer != kRar ? ""
                                : floppy       ? "f"
                                               : "k"));
  return true;
}

bool AskPassword(QWidget* window, std::string& password) {
  const auto ask = [&](int caption, std::string& typed, const std::string& hint = "") {
    TextQuestion question{.caption = LoadLangString(caption),
                          .prompt = hint + LoadLangString(text::kArchivePassword),
                          .password = true};
    return InputDialog(window, question) == kOk && (typed = question.text, true);
  };
  std::string again;
  for (std::string hint;; hint = LoadLangString(text::kPasswordsDiffer) + "\r") {  // either may be mistyped
    do
      if (!ask(text::kPasswordRequired, password, hint)) return false;
    while (password.empty());  // which would not encrypt
    if (!ask(text::kPasswordAgain, again, LoadLangString(text::kPasswordAgain) + "\r")) return false;
    if (again == password) return true;
  }
}

}  // namespace

std::optional<PackAnswer> ShowPackDialog(QWidget* window, PackQuestion question) {
  const PackForm& form = question.form;
  PackDialog dialog(question);
  if (ShowFormModal(dialog, window) != kOk) return std::nullopt;
  PackAnswer answer = dialog.Answer();
  const bool removable = Await(window, [&](Progress&) {
    answer.target = ParsePackTarget(answer.typed, question.folder);
    const std::string& folder = answer.target.folder.empty() ? question.folder : answer.target.folder;
    std::string& name = answer.target.name;
    const bool bare = !form.fixed && name.find_first_of(".*?") == name.npos;
    if (bare && GetPathKind(AddBackslash(folder) + SpellTypedNames(name)) != PathKind::File)
      name += "." + InCaseOf(name, GetPackerExtension(answer.packer));
    return form.multiVolume && GetPathDriveType(folder) == VolumeKind::Removable;
  });
  answer.typed = RemoveQuotes(answer.typed);
  if (answer.packer == 0) return answer;
  if (form.selfExtracting && answer.packer == kArj) AddOption(answer.target, "-je");
  if (form.selfExtracting && answer.packer == kRar) AddOption(answer.target, "-sfx");
  if (form.multiVolume && !AskVolumes(window, answer, removable)) return std::nullopt;
  if (form.encrypt && !AskPassword(window, answer.password)) return std::nullopt;
  return answer;
}

}  // namespace archives

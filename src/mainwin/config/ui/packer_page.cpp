#include "archives/archive_entry.h"
#include "archives/packers/plugin_registry.h"
#include "fileops/shell/ui/associate_dialog.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/qt_text.h"
#include "foundation/work/messages.h"
#include "mainwin/config/ui/pages.h"

namespace config {
namespace {

constexpr int kUseInternalArj = text::kUseInternalUnArj;

QCheckBox* AddInternal(Page& page, QFormLayout* form, const char* name, int text, const char* key) {
  QCheckBox* box = CheckBox(name, text);
  form->addRow("", box);
  page.Bind(ValueOf(box), FlagKey({kPacker, key}, true));
  return box;
}

// These boxes have no text of their own.
void NameAfterArj(Page& page, QCheckBox* box, const char* packer) {
  page.OnLanguage.Add([=] {
    QString text = ToQt(LoadLangString(kUseInternalArj)).remove('&');
    if (const auto at = text.indexOf("ARJ"); at >= 0) text.replace(at, 3, packer);
    box->setText(text);
  });
}

void ConfigurePlugins(QWidget* window) {
  if (!shell::ShowAssociateDlg(
          window, {.kind = shell::AssociationKind::PackerPlugins, .isPlugin = archives::IsPackerPlugin}))
    return;
  archives::UnloadPackerPlugins();
  PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadLeft | kRereadRight});
}

}  // namespace

QLineEdit* AddPacker(Page& page, QFormLayout* form, const PackerRow& row, Action chosen) {
  QLineEdit* line = page.Edit(row.name, row.command);
  QLabel* missing = Label(text::kNotInstalled);
  QSizePolicy keepsItsPlace = missing->sizePolicy();
  keepsItsPlace.setRetainSizeWhenHidden(true);
  missing->setSizePolicy(keepsItsPlace);
  // Not with every key: half a path may lead to a network drive.
  const auto look = [=] { missing->setVisible(InstalledProgram(LineText(*line)).empty()); };
  QObject::connect(line, &QLineEdit::editingFinished, missing, look);
  QObject::connect(line, &QLineEdit::textChanged, missing, [=] {
    if (!line->hasFocus()) look();
  });
  QPushButton* browse = MoreButton("id_zip_find", [=] {
    if (!BrowseProgram(*line)) return;
    look();
    if (chosen) chosen();
  });
  AddRow(form, row.text, {line, browse, missing});
  return line;
}

void PackerPage(Page& page) {
  using namespace archives;
  page.Check(page.Body, "zip_likedirs", text::kArchivesLikeFolders,
             Renewing(kRenewLists, Member(&Settings::zipLikeDirectory)));
  page.Body->addWidget(Remark(text::kNoPackerNeeded));
  QFormLayout* form = Form(Group(page.Body, text::kOutsidePackers));
  AddPacker(page, form, {"arj_packer", text::kArjPacker, PackerOption("ARJ", "arj.exe", kArj)});
  AddInternal(page, form, "arj_useinternal", kUseInternalArj, "InternalUnarj");
  AddPacker(page, form, {"lha_packer", text::kLhaPacker, PackerOption("LHA", "lha.exe", kLha)});
  AddInternal(page, form, "lzh_useinternal", text::kUseInternalUnLzh, "InternalUnlzh");
  AddPacker(page, form, {"rar_packer", text::kRarPacker, PackerOption("RAR", "rar.exe", kRar)});
  NameAfterArj(page, AddInternal(page, form, "rar_useinternal", 0, "InternalUnrar"), "RAR");
  AddPacker(page, form, {"uc2_packer", text::kUc2Packer, PackerOption("UC2", "uc.exe", kUc2)});
  AddPacker(page, form, {"ace_packer", text::kAcePacker, PackerOption("ACE", "ace32.exe", kAce)});
  NameAfterArj(page, AddInternal(page, form, "ace_useinternal", 0, "InternalUnace"), "ACE");
  page.Check(Group(page.Body, text::kTar), "tar_linuxcompatible", text::kTarForLinux,
             FlagKey({kPacker, "LinuxCompatible"}, true));
  Line(Group(page.Body, text::kAdditionalPackers),
       {Label(text::kPackerPlugins),
        Button("ConfigurePlugins", text::kConfigurePackerPlugins, [&] { ConfigurePlugins(page.window()); })});
  // Who has seen this page is not led to it at the first use of an archive. A failure shows in the next
  // write.
  page.BeforeSave.Add([] { (void)MainSettings().Set(kConfiguration, "FirstTimeZIP", "0"); });
}

}  // namespace config

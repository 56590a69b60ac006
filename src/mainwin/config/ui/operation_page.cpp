#include <QApplication>
#include <QSystemTrayIcon>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/ui/main_window.h"
#include "remote/plugins/plugin_host.h"
#include "remote/plugins/ui/plugin_commands.h"
#include "viewer/plugins/ui/plugin_list_dialog.h"

namespace config {
namespace {

void AddMainProgram(Page& page, QBoxLayout* in) {
  page.Check(in, "IdConf_oneinstanceonly", text::kOnlyOneInstance, Member(&Settings::onlyOnce));
  QCheckBox* tray = page.Check(in, "Id_ConfMoveToTray", text::kIconToTray, Member(&Settings::trayIcon));
  page.Grey(tray, text::kNoSystemTray, [] { return !QSystemTrayIcon::isSystemTrayAvailable(); });
  const auto warn = [&page](bool on) {
    if (on && QSystemTrayIcon::isSystemTrayAvailable())
      Box(page.window(), LoadLangString(text::kTrayWarning), FromQt(page.Window.windowTitle()),
          BoxButtons::Ok, BoxIcon::Warning);
  };
  QObject::connect(tray, &QCheckBox::toggled, &page, warn, Qt::QueuedConnection);  // when the page is shown
}

void AddComments(Page& page, QBoxLayout* in) {
  constexpr int kFilesBbs = 1, kDescription = 2, kReadBoth = 4, kCopyAlong = 8, kDosCharset = 16;
  QBoxLayout* types = Line(in);
  QButtonGroup* type = Radios(types, {{"IdConf_comments_description", text::kDescriptIon, kDescription},
                                      {"IdConf_comments_filesbbs", text::kFilesBbs, kFilesBbs}});
  types->insertWidget(0, Label(text::kPreferredCommentType, type->button(kDescription)));
  types->addStretch();
  page.Bind(ValueOf(type), Renewing(kRenewLists, CommentTypeOption()));
  const auto bit = [](int mask) { return Renewing(kRenewLists, Bit(kComments, mask)); };
  QBoxLayout* boxes = Line(in);
  page.Check(boxes, "IdConf_comments_bothformats", text::kReadBothCommentTypes, bit(kReadBoth));
  page.Check(boxes, "IdConf_comments_copy", text::kCopyCommentsWithFiles, bit(kCopyAlong));
  page.Check(boxes, "IdConf_comments_doscharset", text::kDosCharset, bit(kDosCharset));
  boxes->addStretch();
}

void AddKeysAndMouse(Page& page, QBoxLayout* in) {
  page.Bind(ValueOf(Radios(Group(in, text::kMouseSelectionMode),
                           {{"IdConfrightbutton", text::kRightMouseButton, true},
                            {"IdConfleftbutton", text::kLeftMouseButton, false}})),
            AsNumber(Member(&Settings::useRightButton)));
  page.Bind(ValueOf(Radios(Group(in, text::kSelectionWithPlus),
                           {{"IdConfFilesOnly", text::kSelectFilesOnly, false},
                            {"IdConfAlsoDirs", text::kAlsoSelectFolders, true}})),
            AsNumber(Member(&Settings::markDirectories)));
  page.Bind(ValueOf(Radios(Group(in, text::kQuickSearch),
                           {{"IdConfSearchCtrlAlt", text::kSearchByCtrlAltLetters, kSearchByCtrlAlt},
                            {"IdConfSearchAlt", text::kSearchByAltLetters, kSearchByAlt},
                            {"IdConfSearchLetters", text::kSearchByLetters, kSearchByLetters},
                            {"IdConfSearchDialog", text::kSearchByLettersInDialog, kSearchByLettersInWindow},
                            {"IdConfSearchOff", text::kSearchDisabled, kSearchByNoKeys}})),
            Member(&Settings::altSearch));
}

std::string TestFsPlugin(const std::string& path, std::string& name) {
  const auto tested = AwaitOrLeave(QApplication::activeWindow(), [path](Progress& progress) {
    std::string proposed;
    const std::string refusal = fsplugin::GetFsPluginRootName(path, progress, proposed);
    return std::pair(refusal, proposed);
  });
  if (!tested) return LoadLangString(text::kAbortedByUser);
  name = tested->second;
  return tested->first;
}

void ReloadFsPlugins() {
  fsplugin::UnloadFsPlugins();
  PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadLeft | kRereadRight | kRereadDriveBars});
}

}  // namespace

void OperationPage(Page& page) {
  AddMainProgram(page, Group(page.Body, text::kMainProgram));
  QBoxLayout* both = Line(page.Body);
  AddKeysAndMouse(page, Column(both));
  QBoxLayout* right = Column(both);

  QBoxLayout* exit = Group(right, text::kSaveOnExit);
  page.Check(exit, "IdConfsavedirs", text::kSaveFolders, Member(&Settings::savePath));
  page.Check(exit, "IdConfsavepanels", text::kSavePanels, Member(&Settings::savePanels));
  page.Check(exit, "IdConfCommandLines", text::kSaveCommandLines, SaveCommandsOption());

  QBoxLayout* space = Group(right, text::kCountSpaceOfFolders);
  page.Check(space, "IdConf_Countfiles", text::kCountWhenSelecting, CountSpaceOption());
  page.Check(space, "IdConf_CountfilesCopy", text::kCountBeforeCopying, CountMarkedOption());

  page.Check(Group(right, text::kDaylightSaving), "Idconf_1hourdif", text::kIgnoreOneHour,
             Member(&Settings::oneHourDif));
  if (!(CurrentSettings()->restrictInterface & kNoFsPlugins))
    Line(right, {Button("FsPluginButton", text::kFsPlugins, [&] {
           viewer::FsPluginListDialog(page.window(), {TestFsPlugin, ReloadFsPlugins});
         })});
  AddComments(page, Group(page.Body, text::kFileComments));
}

}  // namespace config

#include <QApplication>
#include <QSystemTrayIcon>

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
  constexpr int kTrayWarning = 1306;
  page.Check(in, "IdConf_oneinstanceonly", 5193 /* Allow only 1 copy of Zarvane at a time */,
             Member(&Settings::onlyOnce));
  QCheckBox* tray = page.Check(in, "Id_ConfMoveToTray", 5194 /* Move icon to system tray when ... */,
                               Member(&Settings::trayIcon));
  page.Grey(tray, 5195 /* This desktop has no system tray. */,
            [] { return !QSystemTrayIcon::isSystemTrayAvailable(); });
  const auto warn = [&page](bool on) {
    if (on && QSystemTrayIcon::isSystemTrayAvailable())
      Box(page.window(), LoadLangString(kTrayWarning), FromQt(page.Window.windowTitle()), BoxButtons::Ok,
          BoxIcon::Warning);
  };
  QObject::connect(tray, &QCheckBox::toggled, &page, warn, Qt::QueuedConnection);  // when the page is shown
}

void AddComments(Page& page, QBoxLayout* in) {
  constexpr int kFilesBbs = 1, kDescription = 2, kReadBoth = 4, kCopyAlong = 8, kDosCharset = 16;
  QBoxLayout* types = Line(in);
  QButtonGroup* type = Radios(types, {{"IdConf_comments_description", 5196 /* descript.ion */, kDescription},
                                      {"IdConf_comments_filesbbs", 5197 /* files.bbs */, kFilesBbs}});
  types->insertWidget(0, Label(5198 /* Preferred type: */, type->button(kDescription)));
  types->addStretch();
  page.Bind(ValueOf(type), Renewing(kRenewLists, CommentTypeOption()));
  const auto bit = [](int mask) { return Renewing(kRenewLists, Bit(kComments, mask)); };
  QBoxLayout* boxes = Line(in);
  page.Check(boxes, "IdConf_comments_bothformats", 5199 /* Read from both */, bit(kReadBoth));
  page.Check(boxes, "IdConf_comments_copy", 5200 /* Copy comments with files */, bit(kCopyAlong));
  page.Check(boxes, "IdConf_comments_doscharset", 5201 /* DOS charset */, bit(kDosCharset));
  boxes->addStretch();
}

void AddKeysAndMouse(Page& page, QBoxLayout* in) {
  page.Bind(ValueOf(Radios(Group(in, 5202 /* Mouse selection mode */),
                           {{"IdConfrightbutton", 5203 /* Right mouse button */, true},
                            {"IdConfleftbutton", 5204 /* Left mouse button */, false}})),
            AsNumber(Member(&Settings::useRightButton)));
  page.Bind(ValueOf(Radios(Group(in, 5205 /* Selection (with Gray + ) */),
                           {{"IdConfFilesOnly", 5206 /* Select files only */, false},
                            {"IdConfAlsoDirs", 5207 /* Also select directories */, true}})),
            AsNumber(Member(&Settings::markDirectories)));
  page.Bind(ValueOf(Radios(
                Group(in, 5208 /* Quick search (current dir) */),
                {{"IdConfSearchCtrlAlt", 5209 /* Ctrl+Alt+Letters */, kSearchByCtrlAlt},
                 {"IdConfSearchAlt", 5210 /* Alt+Letters */, kSearchByAlt},
                 {"IdConfSearchLetters", 5211 /* Letter only */, kSearchByLetters},
                 {"IdConfSearchDialog", 5212 /* Letters - with search dialog */, kSearchByLettersInWindow},
                 {"IdConfSearchOff", 5213 /* Disabled */, kSearchByNoKeys}})),
            Member(&Settings::altSearch));
}

viewer::PluginTest TestFsPlugin(const std::string& path, std::string& name) {
  const auto tested = AwaitOrLeave(QApplication::activeWindow(), [path](Progress& progress) {
    std::string proposed;
    const fsplugin::LoadResult result = fsplugin::GetFsPluginRootName(path, progress, proposed);
    return std::pair(result, proposed);
  });
  if (!tested || tested->first == fsplugin::LoadResult::NotLoadable) return viewer::PluginTest::NotLoadable;
  name = tested->second;
  return tested->first == fsplugin::LoadResult::Loaded ? viewer::PluginTest::Usable
                                                       : viewer::PluginTest::NoPlugin;
}

void ReloadFsPlugins() {
  fsplugin::UnloadFsPlugins();
  PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadLeft | kRereadRight | kRereadDriveBars});
}

}  // namespace

void OperationPage(Page& page) {
  AddMainProgram(page, Group(page.Body, 5214 /* Main program */));
  QBoxLayout* both = Line(page.Body);
  AddKeysAndMouse(page, Column(both));
  QBoxLayout* right = Column(both);

  QBoxLayout* exit = Group(right, 5215 /* Save on exit */);
  page.Check(exit, "IdConfsavedirs", 5216 /* Directories */, Member(&Settings::savePath));
  page.Check(exit, "IdConfsavepanels", 5217 /* Panels (brief/full, etc.) */, Member(&Settings::savePanels));
  page.Check(exit, "IdConfCommandLines", 5218 /* Old command lines */, SaveCommandsOption());

  QBoxLayout* space = Group(right, 5219 /* Calculate space occupied by ... */);
  page.Check(space, "IdConf_Countfiles", 5220 /* when selecting with the space bar */, CountSpaceOption());
  page.Check(space, "IdConf_CountfilesCopy", 5221 /* before copying/deleting */, CountMarkedOption());

  page.Check(Group(right, 5222 /* Daylight saving correction */), "Idconf_1hourdif",
             5223 /* Ignore 1 hour time delay */, Member(&Settings::oneHourDif));
  if (!(CurrentSettings()->restrictInterface & kNoFsPlugins))
    Line(right, {Button("FsPluginButton", 31401 /* FS-Plugins */, [&] {
           viewer::FsPluginListDialog(page.window(), {TestFsPlugin, ReloadFsPlugins});
         })});
  AddComments(page, Group(page.Body, 5224 /* File comments */));
}

}  // namespace config

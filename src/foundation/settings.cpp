#include "foundation/settings.h"

#include <algorithm>
#include <mutex>
#include <variant>
#include <vector>

#include "platform/unicode.h"

namespace {
enum class Store { Main, Ftp };
enum class Kind { Plain, One, Upper };  // One: only the value 1 is "on"; Upper: kept in capitals

struct Row {
  const char* section;
  const char* key;
  std::variant<bool Settings::*, int Settings::*, std::string Settings::*> member;
  Kind kind = Kind::Plain;
  int lowest = 0, highest = 0;        // outside them the default counts; equal: no limits
  bool Settings::*follows = nullptr;  // a missing key takes this member's value
  Store store = Store::Main;
};

constexpr char kConf[] = "Configuration";
using S = Settings;

const std::vector<Row>& Catalogue() {
  static const std::vector<Row> rows = {
      {kConf, "ShowCentury", &S::showCentury},
      {kConf, "ShowAMPM", &S::showAmPm},
      {kConf, "Small83Names", &S::small83Names},
      {kConf, "DirBrackets", &S::dirBrackets},
      {kConf, "SortDirsByName", &S::sortDirsByName},
      {kConf, "SortUpper", &S::sortUpper, Kind::Plain, 0, 2},
      {kConf, "SizeStyle", &S::sizeStyle, Kind::Plain, 0, 3},
      {kConf, "SizeFooter", &S::sizeFooter, Kind::Plain, 0, 3},
      {kConf, "LongInStatus", &S::longInStatus},
      {kConf, "ColorFilters", &S::colorFilters},
      {kConf, "1hourdif", &S::oneHourDif},
      {kConf, "AccessTime", &S::accessTime},
      {kConf, "ShowHiddenSystem", &S::showHiddenSystem, Kind::One},
      {kConf, "ShowParentDirInRoot", &S::showParentDirInRoot},
      {kConf, "AlwaysToRoot", &S::alwaysToRoot},
      {kConf, "OldStyleTree", &S::oldStyleTree},
      {kConf, "autotreechange", &S::autoTreeChange},
      {kConf, "ZipMagic", &S::zipMagic},
      {kConf, "noreread", &S::noReread, Kind::Upper},
      {kConf, "driveisCD", &S::driveIsCd, Kind::Upper},
      {kConf, "DeviceChange", &S::deviceChange},
      {kConf, "Allowed", &S::allowed, Kind::Upper},
      {kConf, "RestrictInterface", &S::restrictInterface},

      {kConf, "Showicons", &S::showIcons, Kind::Plain, 0, 2},
      {kConf, "ShowEXEandLNKicons", &S::showExeAndLnkIcons, Kind::Plain, 0, 2},
      {kConf, "IconsOnNet", &S::iconsOnNet},
      {kConf, "IconsSpecialFolders", &S::iconsSpecialFolders},
      {kConf, "IconsInThread", &S::iconsInThread},
      {kConf, "IconLib", &S::iconLib},

      {kConf, "Tips", &S::tips},
      {kConf, "TooltipDelay", &S::tooltipDelay},
      {kConf, "DrivetipDelay", &S::drivetipDelay},
      {kConf, "FileTipWindows", &S::fileTipWindows},
      {kConf, "Win32TipWindows", &S::win32TipWindows, Kind::Plain, 0, 0, &S::fileTipWindows},
      {kConf, "OleComments", &S::oleComments},
      {kConf, "InplaceRename", &S::inplaceRename},
      {kConf, "InplaceRenamePath", &S::inplaceRenamePath, Kind::Plain, 0, 0, &S::inplaceRename},
      {kConf, "RenameSelOnlyName", &S::renameSelOnlyName},
      {kConf, "CmdUpDown", &S::cmdUpDown},
      {kConf, "spacemovesdown", &S::spaceMovesDown},
      {kConf, "UseRightButton", &S::useRightButton, Kind::One},
      {kConf, "SingleClickStart", &S::singleClickStart},
      {kConf, "IgnoreWheel", &S::ignoreWheel},
      {kConf, "AltSearch", &S::altSearch, Kind::Plain, 0, 4},
      {kConf, "MarkDirectories", &S::markDirectories},
      {kConf, "HistoryAppend", &S::historyAppend},
      {kConf, "ReverseHistory", &S::reverseHistory},
      {kConf, "ActiveRight", &S::activeRight},
      {kConf, "PanelsVertical", &S::panelsVertical},
      {kConf, "ShowInstanceNr", &S::showInstanceNr},
      {kConf, "onlyonce", &S::onlyOnce},
      {kConf, "TrayIcon", &S::trayIcon},
      {kConf, "SoundDelay", &S::soundDelay},
      {kConf, "Mainmenu", &S::mainMenu},
      {kConf, "LanguageIni", &S::languageIni},
      {kConf, "Savepath", &S::savePath},
      {kConf, "Savepanels", &S::savePanels},
      {kConf, "SaveCommands", &S::saveCommands},

      {kConf, "SetArchiveBitOnRename", &S::setArchiveBitOnRename},
      {kConf, "AlwaysCopyInBackground", &S::alwaysCopyInBackground},
      {kConf, "CopyBlockSize", &S::copyBlockSize},
      {kConf, "CopyBlockSizeOther", &S::copyBlockSizeOther},
      {kConf, "CopyComments", &S::copyComments},
      {kConf, "CopyStreams", &S::copyStreams},
      {kConf, "CopyDirTimeStamp", &S::copyDirTimeStamp},
      {kConf, "AppendWarning", &S::appendWarning},
      {kConf, "UseTrash", &S::useTrash},
      {kConf, "CountMarked", &S::countMarked},
      {kConf, "CountSpace", &S::countSpace},
      {kConf, "CDCloseDoor", &S::cdCloseDoor},
      {"Confirmation", "OverwriteFiles", &S::confirmOverwrite},
      {"Confirmation", "OverwriteReadonly", &S::confirmReadOnly},
      {"Confirmation", "OverwriteHidSys", &S::confirmHidSys},
      {"Confirmation", "MouseActions", &S::confirmMouse},
      {"Confirmation", "deleteDirs", &S::confirmDeleteDirs},

      {kConf, "LockedTabChange", &S::lockedTabChange},
      {kConf, "TabEnterDirChange", &S::tabEnterDirChange},
      {kConf, "DirTabOptions", &S::dirTabOptions},
      {kConf, "DirTabLimit", &S::dirTabLimit},

      {"Packer", "nodelete", &S::noDelete},
      {"Packer", "OpenPartial", &S::openPartial},
      {"Packer", "ExpertMode", &S::expertMode},
      {"Packer", "ZIPlikeDirectory", &S::zipLikeDirectory, Kind::One},
      {kConf, "Viewer", &S::viewer},
      {kConf, "Editor", &S::editor},
      {kConf, "Viewertype", &S::viewerType, Kind::Plain, 0, 2},

      {"General", "FtpInBackground", &S::ftpInBackground, Kind::Plain, 0, 0, nullptr, Store::Ftp},
      {"General", "FtpShowHidden", &S::ftpShowHidden, Kind::Plain, 0, 0, nullptr, Store::Ftp},
      {"General", "WarnWrongMode", &S::warnWrongMode, Kind::Plain, 0, 0, nullptr, Store::Ftp},
      {"General", "transfermode", &S::transferMode, Kind::Upper, 0, 0, nullptr, Store::Ftp},
      {"General", "ASCII", &S::ascii, Kind::Plain, 0, 0, nullptr, Store::Ftp},
  };
  return rows;
}

std::mutex mutex, changing;
std::shared_ptr<const Settings> current = std::make_shared<const Settings>();
std::string mainFile = "QUIVAN.INI", ftpFile = "qvx_ftp.ini";

IniFile FileOf(const Row& row) {
  return row.store == Store::Main ? MainSettings() : FtpSettings();
}

void Read(const Row& row, const IniFile& file, Settings& settings) {
  if (auto flag = std::get_if<bool Settings::*>(&row.member)) {
    bool& value = settings.**flag;
    int number = file.GetInt(row.section, row.key, row.follows ? settings.*row.follows : value);
    value = row.kind == Kind::One ? number == 1 : number != 0;
  } else if (auto number = std::get_if<int Settings::*>(&row.member)) {
    int& value = settings.**number;
    int read = file.GetInt(row.section, row.key, value);
    if (row.lowest == row.highest || (read >= row.lowest && read <= row.highest)) value = read;
  } else {
    std::string& value = settings.*std::get<std::string Settings::*>(row.member);
    value = file.Get(row.section, row.key, value);
    if (row.kind == Kind::Upper) value = Upper(value);
  }
}

std::string TextOf(const Row& row, const Settings& settings) {
  if (auto flag = std::get_if<bool Settings::*>(&row.member)) return settings.**flag ? "1" : "0";
  if (auto number = std::get_if<int Settings::*>(&row.member)) return std::to_string(settings.**number);
  return settings.*std::get<std::string Settings::*>(row.member);
}

// The size in bytes of a block for copying, from 32 KB to 64 MB.
int BlockBytes(int kilobytes) {
  return std::clamp(kilobytes, 32, 64 * 1024) * 1024;
}

void Derive(Settings& s) {
  s.copyBlockBytes = BlockBytes(s.copyBlockSize);
  s.copyBlockBytesOther =
      BlockBytes(s.copyBlockSizeOther == -1 ? s.copyBlockBytes / 8192 : s.copyBlockSizeOther);
  if ((s.copyComments & 3) == 3) s.copyComments &= ~1;
  s.countOnSpace = s.countSpace == 2 ? s.countMarked : s.countSpace != 0;
  if (s.viewer.empty()) s.viewer = "none";
  if (s.editor.empty()) s.editor = "none";

  auto bit = [&](int n) { return (s.dirTabOptions >> n & 1) != 0; };
  s.tabs = {bit(0), bit(1) && !bit(2), bit(2), bit(3), bit(4), bit(5), bit(6), bit(7), bit(8), bit(9)};

  char mode = s.transferMode.empty() ? 'I' : s.transferMode[0];
  s.transferMode = std::string(1, mode == 'A' || mode == 'X' ? mode : 'I');
  s.transferModeText = s.transferMode + (mode == 'X' ? s.ascii : "");
}

void Publish(Settings settings) {
  auto next = std::make_shared<const Settings>(std::move(settings));
  std::lock_guard lock(mutex);
  current = std::move(next);
}
}  // namespace

std::shared_ptr<const Settings> CurrentSettings() {
  std::lock_guard lock(mutex);
  return current;
}

void LoadSettings() {
  Settings settings;
  for (const Row& row : Catalogue()) Read(row, FileOf(row), settings);
  Derive(settings);
  Publish(std::move(settings));
}

void ChangeSettingsUnsaved(const std::function<void(Settings&)>& change) {
  std::lock_guard lock(changing);
  Settings next = *CurrentSettings();
  change(next);
  Derive(next);
  Publish(std::move(next));
}

IoError ChangeSettings(const std::function<void(Settings&)>& change) {
  std::lock_guard lock(changing);
  std::shared_ptr<const Settings> old = CurrentSettings();
  Settings next = *old;
  change(next);
  Derive(next);
  Publish(next);

  IniFile::Batch main(MainSettings()), ftp(FtpSettings());
  IoError error = 0;
  for (const Row& row : Catalogue()) {
    std::string value = TextOf(row, next);
    if (value == TextOf(row, *old)) continue;
    if (IoError failed = FileOf(row).Set(row.section, row.key, value); failed && !error) error = failed;
  }
  for (IniFile::Batch* batch : {&main, &ftp})
    if (IoError failed = batch->Write(); failed && !error) error = failed;
  return error;
}

void SetSettingsForTests(Settings settings) {
  Derive(settings);
  Publish(std::move(settings));
}

void SetSettingsFiles(std::string_view main, std::string_view ftp) {
  mainFile = main;
  ftpFile = ftp;
}

IniFile MainSettings() {
  return IniFile(mainFile);
}
IniFile FtpSettings() {
  return IniFile(ftpFile);
}

#include "fileops/shell/shell_folders.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>

#include "fileops/shell/shares.h"
#include "foundation/files/drives.h"
#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/drawing/entry_text.h"
#include "panels/model/fs_plugin_list.h"
#include "panels/model/shell_place.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"
#include "panels/tabs/folder_tabs.h"
#include "platform/ascii.h"
#include "platform/desktop/desktop_folders.h"
#include "platform/desktop/trash.h"
#include "platform/escapes.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace shell {
namespace {

using namespace shell_folder;

// Higher ones stand first.
enum Group : std::uint16_t { kShareGroup = 1, kVirtualGroup = 2, kDiskGroup = 7, kPluginGroup = 10001 };

std::mutex loginsMutex;
std::map<std::string, Login> logins;  // by server, in lower case

FileData DataOf(const Entry& entry, std::string name) {
  return {.Name = std::move(name),
          .Size = static_cast<std::int64_t>(entry.size),
          .DateTime = FileTimeToPacked(entry.modified),
          .Flags = entry.link ? flag::kLink : 0,
          .Attr = entry.attr};
}

struct Lister {
  std::string name;  // of the folder
  Progress& progress;
  PanelListing listing = {};
  std::string failure = {};  // why a server has told nothing

  void Add(FileData data, std::string idList, std::string comment = {}) {
    data.Seq = static_cast<std::int64_t>(listing.items.size());
    auto item = std::make_unique<tIdListFileItem>(std::move(data));
    item->IdList = std::move(idList);
    if (!comment.empty()) item->Comment = std::make_unique<std::string>(std::move(comment));
    item->Place = static_cast<std::uint32_t>(listing.items.size());
    listing.items.push_back(std::move(item));
  }
  void AddFolder(std::string shown, std::string_view idList, Group group, std::string comment = {}) {
    Add({.Name = std::move(shown), .Source = group, .Attr = attr::kFolder}, std::string(idList),
        std::move(comment));
  }
  void AddVirtual(std::string_view folder) { AddFolder(ShellCaption(folder), folder, kVirtualGroup); }
  void AddReal(FileData data, std::string path) {
    data.Flags |= flag::kHasPath;
    data.Source = kDiskGroup;
    Add(std::move(data), std::move(path));
  }
};

void ListDesktop(Lister& list) {
  const std::string folder = AddBackslash(KnownDir(Known::Desktop));
  const bool all = CurrentSettings()->showHiddenSystem;
  DirReader reader;
  IoError error = IsDirectory(folder) ? reader.Open(folder) : io::kNoMoreFiles;
  for (Entry entry; !error && !(error = reader.Next(entry));)
    if (!IsDotDir(entry.name) && (all || !(entry.attr & attr::kHidden)))
      list.AddReal(DataOf(entry, entry.name), folder + entry.name);
  list.listing.error = error == io::kNoMoreFiles ? 0 : error;
  for (const std::string_view each : {kComputer, kNetwork, kTrash}) list.AddVirtual(each);
}

void ListComputer(Lister& list) {
  for (const Drive& drive : Drives()) {
    if (!IsDriveAllowed(drive.letter)) continue;
    const std::string name{drive.letter, ':'}, root = name + "\\";
    std::string comment;
    if (DiskSpace space; drive.kind == VolumeKind::Fixed && GetDiskSpace(root, space) == 0)
      comment = " " + FormatFileSize(space.free, kSizeInUnitsWithDigit) + " / " +
                FormatFileSize(space.total, kSizeInUnitsWithDigit) + " ";
    list.AddFolder(name, root, kDiskGroup, comment);
  }
  for (const std::string_view each : {kControlPanel, kPrinters}) list.AddVirtual(each);
}

void ListControlPanel(Lister& list) {
  for (const SettingsProgram& program : SettingsPrograms())
    list.AddReal({.Name = NameFromHost(ReplaceChar(program.name, '/', "-")), .Size = kNoSize}, program.file);
}

void ListFonts(Lister& list) {
  for (const std::string& folder : FontFolders())
    for (TreeWalk walk(folder, {.stop = list.progress.StopToken()}); const TreeStep* step = walk.Next();)
      if (step->kind == TreeStep::File && !step->entry.IsFolder() && !step->entry.name.starts_with('.'))
        list.AddReal(DataOf(step->entry, step->entry.name), step->Held().Path());
}

void ListPrinters(Lister& list) {
  const ToolResult printers = RunTool(Tool("lpstat", {"-e"}), {.stop = list.progress.StopToken()});
  if (!printers.Done()) return;
  for (const std::string_view name : Split(printers.output, '\n'))
    if (!name.empty() && name.find(' ') == name.npos)
      list.Add({.Name = NameFromHost(name), .Size = kNoSize}, {});
}

void ListTrashEntries(Lister& list) {
  for (const TrashEntry& each : ListTrash(list.progress.StopToken())) {
    FileData data = DataOf(each.entry, each.name);
    data.DateTime = each.deleted ? FileTimeToPacked(each.deleted) : kNoDate;
    list.AddReal(std::move(data), each.path);
  }
}

std::string ServerOf(const KnownShare& share) {
  return share.name.substr(0, share.name.find('\\', kNetwork.size()));
}

void ListNetwork(Lister& list) {
  for (const FsPluginLine& plugin : ListedFsPlugins())
    list.AddFolder(plugin.name, "\\\\\\" + plugin.name + "\\", kPluginGroup);
  if (!IsDriveAllowed('\\')) return;
  std::set<std::string> seen;
  for (const KnownShare& share : KnownShares())
    if (const std::string server = ServerOf(share); seen.insert(LowerAscii(server)).second)
      list.AddVirtual(server);
}

void ListServer(Lister& list) {
  if (!IsDriveAllowed('\\')) return;
  std::unique_lock lock(loginsMutex);
  const bool adminShares = !logins.empty();
  const auto known = logins.find(LowerAscii(list.name));
  const Login login = known == logins.end() ? Login() : known->second;
  lock.unlock();

  std::vector<ServerShare> shares;
  list.progress.Text(LoadLangString(text::kConnect) + " " + list.name);
  const ToolResult asked = ListShares(NameOf(list.name), login, shares, list.progress.StopToken());
  std::erase_if(shares, [&](const ServerShare& each) {
    return each.name.ends_with('$') && !(adminShares && each.name.size() == 2);
  });
  for (const KnownShare& share : KnownShares())
    if (SameNoCase(ServerOf(share), list.name)) shares.push_back({std::string(NameOf(share.name)), {}});
  if (shares.empty() && !asked.Done() && list.progress.GoOn()) list.failure = FailureOf(asked);
  std::set<std::string> seen;
  for (const ServerShare& share : shares)
    if (seen.insert(LowerAscii(share.name)).second)
      list.AddFolder(share.name, list.name + "\\" + share.name + "\\", kShareGroup, share.comment);
}

struct FolderRow {
  std::string_view name;
  void (*list)(Lister&);
  bool showsParent;
};
constexpr FolderRow kFolders[] = {
    {kDesktop, ListDesktop, false}, {kComputer, ListComputer, false}, {kControlPanel, ListControlPanel, true},
    {kFonts, ListFonts, true},      {kPrinters, ListPrinters, true},  {kTrash, ListTrashEntries, true},
    {kNetwork, ListNetwork, false},
};
constexpr FolderRow kServer = {{}, ListServer, true};

const FolderRow* RowFor(std::string_view name) {
  const auto* row = std::ranges::find(kFolders, name, &FolderRow::name);
  return row != std::end(kFolders) ? row : IsUncServer(name) ? &kServer : nullptr;
}

}  // namespace

bool ShellFolders::Load(Side side, const Location& place, const LoadOptions& options) {
  const std::string name = ShellNameOf(place);
  const FolderRow* row = RowFor(name);
  if (!row) return false;
  const bool tells = !options.keepPosition;  // once, not at each re-read
  auto listing = AwaitForPanel([=](Progress& progress, OperationHost& host) {
    Lister lister{name, progress, {.place = ShellPlace(name)}};
    if (row->showsParent)
      lister.listing.items.push_back(
          std::make_unique<tfileitem>(FileData{.Name = "..", .Attr = attr::kFolder}));
    row->list(lister);
    if (!progress.GoOn()) lister.listing.error = io::kAborted;
    const bool fails = tells && !lister.failure.empty();
    if (fails) Warn(host, lister.failure);
    return fails ? std::nullopt : std::optional(std::move(lister.listing));
  });
  if (!listing) return !options.quiet;
  if (!*listing) return false;
  if (Panel(side).view == PanelView::Tree) BackToFiles(Panel(side));
  InstallListing(side, std::move(**listing), options);
  return true;
}

// Of the entries without a path only printers are no folders.
bool ShellFolders::OpenEntry(Side, const FileData& entry, const EntryOpening&) {
  const IoError error = OpenUrl("http://localhost:631/printers/" + PercentEncoded(NameToHost(entry.Name)));
  ShowExecError(PanelHost(), error);
  return true;
}

std::optional<PlaceOrigin> ShellFolders::OriginOf(const Location& place) {
  return PlaceOrigin{place.Parent(), ShellCaption(ShellNameOf(place))};
}

bool ShellFolders::Connect(OperationHost& host, std::string_view path) {
  return ConnectNetworkPath(host, path) == Connected::Done;
}

LocalContents ShellFolders::Contents(const Location&, std::span<const FileData> entries, Progress&,
                                     OperationHost*) {
  LocalContents contents;
  for (const FileData& entry : entries)
    if (entry.Flags & flag::kHasPath) contents.files.push_back({entry.Name});
  contents.supported = !contents.files.empty();
  return contents;
}

void OpenSpecialFolder(Side side, std::string_view name) {
  if (!MayLeavePlace(side)) return;
  BackToFiles(Panel(side));
  const std::string drive = Panel(side).GetLocalDir().substr(0, 2);
  LoadPanelPath(side, ShellPlace(name), {.cursorName = name == kComputer ? drive : ""});
}

void ShowAdminShares(std::string_view server, Login login) {
  const std::lock_guard lock(loginsMutex);
  logins[LowerAscii(server)] = std::move(login);
}

FileData EntryAt(const std::string& path) {
  Entry entry;
  return Stat(path, entry) == 0 ? DataOf(entry, path) : FileData{.Name = path};
}

}  // namespace shell

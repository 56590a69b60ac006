#include "remote/queue/ui/queue_commands.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "panels/load.h"
#include "panels/local_folder_of.h"
#include "panels/result_list.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/transfer_prompts.h"
#include "remote/connections/ui/transfer_places.h"
#include "remote/connections/url_download.h"
#include "remote/queue/ui/queue_window.h"

namespace remote {
namespace {

constexpr char kCaption[] = "Zarvane";

// The panel's folder, when a queue can reach it with a connection of its own.
std::optional<ServerFolder> ServerShownIn(Side side) {
  const ConnectionPtr connection = ConnectionOf(Panel(side).location);
  if (!connection || !connection->Abilities().CanConnectTwice()) return std::nullopt;
  return ServerFolderOf(*connection, FolderOnServer(Panel(side).location));
}

std::vector<QueueEntry> CopyEntries(OperationHost& host, QueueEntry::Kind kind, const PanelEntries& taken,
                                    const FolderLook& seen, const std::string& typed) {
  const auto folders = std::make_shared<SeenFolders>();
  const CopyDestination target = Await(MainWindow(), [&](Progress&) {
    *folders = seen.get();
    CopyDestination found = FindDestination(typed, taken);
    if (!found.folder.empty()) folders->NoteIfNew(found.folder);
    return found;
  });
  std::vector<QueueEntry> entries;
  if (!target.refusal.empty()) {
    Warn(host, target.refusal, kCaption);
    return entries;
  }
  for (std::size_t i = 0; i < taken.entries.size(); ++i) {
    const std::string source = taken.PathOf(i);
    const std::string folder = AddBackslash(target.folder.empty() ? FolderOf(source) : target.folder);
    entries.push_back({kind, source, folder + TargetName(target.mask, NameOf(source)), taken.entries[i]});
    entries.back().seen = folders;
  }
  return entries;
}

bool Ask(OperationHost& host, RequestKind kind, std::string& text) {
  TransferFlags none;
  return RequestFtpString(host, kind, text, none) == Choice::Go && !text.empty();
}

std::string FullListPath(const std::string& typed) {
  const std::string path = TypedPath(typed);
  return FullPath(IsAbsolutePath(path) ? path : DefaultLocalFolder() + path);
}

// The folder of the first line, when that names an FTP server.
std::string FirstServerOf(const std::vector<QueueEntry>& entries) {
  const auto first = std::ranges::find_if(
      entries, [](const QueueEntry& entry) { return entry.kind != QueueEntry::Firewall; });
  if (first == entries.end()) return "";
  const std::string& url = first->kind == QueueEntry::Upload ? first->target : first->source;
  if (!StartsWithNoCase(url, "ftp://")) return "";
  return url.substr(0, url.size() - StrAfterLast(SplitUrl(url).path, '/').size());
}

}  // namespace

QueueDefaults DefaultsForQueue(std::string localFolder) {
  return {.local = {.folder = std::move(localFolder)},
          .firewall = DefaultFirewall(),
          .options = {.mode = CurrentTransferMode(), .preserveDates = DefaultChoice(kPreserveDatesKey)}};
}

std::vector<QueueEntry> ServerEntries(QueueEntry::Kind kind, ServerFolder server, const PanelEntries& taken,
                                      const std::optional<CopyDestination>& target) {
  const auto shared = std::make_shared<const ServerFolder>(std::move(server));
  const auto folders = std::make_shared<SeenFolders>();
  if (target) folders->NoteIfNew(target->folder);
  const auto all = std::make_shared<const std::vector<FileData>>(taken.entries);
  std::vector<QueueEntry> entries;
  for (const FileData& entry : taken.entries)
    entries.push_back({kind, entry.Name, target ? LocalPathFor(*target, entry.Name).value_or("") : "", entry,
                       shared, folders, all});
  return entries;
}

std::vector<QueueEntry> UploadEntries(ServerFolder server, const PanelEntries& taken, std::string_view mask) {
  const auto shared = std::make_shared<const ServerFolder>(std::move(server));
  std::vector<QueueEntry> entries;
  for (std::size_t i = 0; i < taken.entries.size(); ++i)
    entries.push_back({QueueEntry::Upload, taken.PathOf(i), RemoteNameFor(mask, taken.entries[i].LastPart()),
                       taken.entries[i], shared});
  return entries;
}

std::vector<QueueEntry::Kind> KindsOfActivePanel() {
  const Side side = ActivePanel();
  const tfileitem* cursor = Panel(side).CursorItem();
  if (Panel(side).SelectedCount() == 0 && (!cursor || cursor->IsParent())) return {};
  if (ServerShownIn(side)) return {QueueEntry::Download};
  if (!ListsLocalFiles(Panel(side))) return {};
  if (ServerShownIn(Other(side))) return {QueueEntry::Upload};
  return {QueueEntry::Copy, QueueEntry::Move};
}

std::vector<QueueEntry> AskForPanelEntries(OperationHost& host, QueueEntry::Kind kind,
                                           const std::string& queueFolder) {
  // Taken before the question: the panels go on meanwhile.
  const Side side = ActivePanel(), other = Other(side);
  const PanelEntries taken = TakeEntries(Panel(side));
  const std::optional<ServerFolder> server = ServerShownIn(kind == QueueEntry::Upload ? other : side);
  const std::string shown = ShownLocalFolder(Panel(other)),
                    folder = shown.empty() ? AddBackslash(queueFolder) : shown;
  std::string typed = kind == QueueEntry::Upload ? "*.*" : folder + "*.*";
  const bool local = kind == QueueEntry::Copy || kind == QueueEntry::Move;
  const FolderLook seen = local ? LookAtFolders(taken) : FolderLook();
  if (taken.entries.empty() || !Ask(host, RequestKind::TargetPath, typed)) return {};
  if (local) return CopyEntries(host, kind, taken, seen, typed);
  if (!server) return {};
  if (kind == QueueEntry::Upload) return UploadEntries(*server, taken, typed);
  const auto target = AwaitLocalTarget(host, typed, folder, taken.entries.size());
  return target ? ServerEntries(kind, *server, taken, target) : std::vector<QueueEntry>();
}

std::vector<QueueEntry> AskForUrlEntry(OperationHost& host, const std::string& queueFolder) {
  std::string url, typed = DefaultLocalFolder() + "*.*";
  if (!Ask(host, RequestKind::Url, url) || !Ask(host, RequestKind::TargetPath, typed)) return {};
  const auto target = AwaitLocalTarget(host, typed, queueFolder, 1);
  if (!target) return {};
  if (url.find("://") == url.npos) url.insert(0, "ftp://");
  QueueEntry entry{.source = url};
  if (!IsHttpUrl(url) && url.ends_with('/')) entry.listed.Attr = attr::kFolder;
  const std::optional<std::string> name =
      LocalNameOfUrl(entry.listed.IsDir() ? DelPathDelim(url) : std::string_view(url));
  if (const auto local = name ? LocalPathFor(*target, *name) : std::nullopt) {
    entry.target = *local;
    return {entry};
  }
  Warn(host, text::kLocalNameInvalid, kFtpCaption);
  return {};
}

void AddToDownloadList(const ServerFolder& server, const PanelEntries& taken,
                       const std::optional<std::string>& typed) {
  static bool savesTarget = false;
  ChecksQuestion question{
      .caption = kCaption, .info = LoadLangString(text::kNameOfDownloadList), .line = ListFileName()};
  if (typed) question.checks[0] = {LoadLangString(text::kSaveTargetInList), savesTarget};
  if (EditChecksDialog(MainWindow(), question) != kOk) return;
  std::optional<CopyDestination> target;
  if (typed) savesTarget = question.checks[0].on;
  if (typed && savesTarget &&
      !(target = AwaitLocalTarget(PanelHost(), *typed, DefaultLocalFolder(), taken.entries.size())))
    return;

  const std::string path = FullListPath(*question.line);
  const std::vector<QueueEntry> entries = ServerEntries(QueueEntry::Download, server, taken, target);
  const IoError error = Await(
      MainWindow(), [&](Progress&) { return AppendToList(path, server.settings.firewall.number, entries); });
  if (error == 0) return SetListFileName(path);
  Warn(PanelHost(),
       error == io::kNoPath ? FormatText(text::kNamedFileNotFound, DisplayName(path))
                            : UnwrittenText(error, path),
       kCaption);
}

void DownloadFromList() {
  OperationHost& host = PanelHost();
  TextQuestion name{.caption = kCaption,
                    .prompt = LoadLangString(text::kNameOfDownloadList),
                    .text = ListFileName(),
                    .browse = true};
  if (host.AskText(name) != kOk) return;
  ListFile list(FullListPath(name.text));
  std::vector<QueueEntry> entries;
  if (Await(MainWindow(), [&](Progress&) { return list.TakeNew(entries); }))
    return Warn(host, FormatText(text::kNamedFileNotFound, DisplayName(list.Path())), kCaption);
  if (std::ranges::all_of(entries, &QueueEntry::IsDirective))
    return Warn(host, text::kNoFilesFound, kCaption);

  QueueDefaults defaults = DefaultsForQueue(DefaultLocalFolder());
  if (std::ranges::any_of(entries, &QueueEntry::NeedsTargetFolder)) {
    TextQuestion folder{.caption = kCaption,
                        .prompt = LoadLangString(text::kTargetPath),
                        .text = defaults.local.folder,
                        .tree = true};
    if (host.AskText(folder) != kOk) return;
    const auto target = AwaitLocalTarget(host, folder.text, defaults.local.folder, 2);
    if (!target) return;
    defaults.local = *target;
  }
  defaults.firstServer = FirstServerOf(entries);
  defaults.unattended = true;
  SetListFileName(list.Path());
  StartQueue(std::move(defaults), std::move(entries), std::move(list));
}

void QueueCopies(OperationKind kind, const PanelEntries& taken, const FolderLook& seen,
                 const std::string& target, std::uint32_t flags) {
  std::vector<QueueEntry> entries = CopyEntries(
      PanelHost(), kind == OperationKind::Move ? QueueEntry::Move : QueueEntry::Copy, taken, seen, target);
  if (entries.empty()) return;
  entries.insert(entries.begin(), {QueueEntry::CopyFlags, std::to_string(flags)});
  entries.push_back({QueueEntry::CopyFlags, "0"});
  if (!AddToFirstQueue(entries)) StartQueue(DefaultsForQueue(DefaultLocalFolder()), std::move(entries));
}

}  // namespace remote

#include "remote/connections/ui/connection_place.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/refresh.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/left_out.h"
#include "remote/connections/server_renames.h"
#include "remote/connections/ui/entry_commands.h"
#include "remote/connections/ui/opening.h"
#include "remote/connections/ui/panel_loading.h"
#include "remote/connections/ui/server_job.h"

namespace remote {
namespace {

// The way back of a copy that went to an editor, through any slot of its host and user.
struct SaveBack {
  ConnectionSettings account;
  std::string folder;
  std::shared_ptr<TakenFile> taken;

  bool operator()(const std::string& path) const {
    OperationHost& host = PanelHost();
    const std::string& name = taken->listed.Name;
    const std::string origin = UrlOfAccount(account) + AddSlash(folder) + name;
    CopyResult end = kFailed;
    host.Beep(BeepKind::Question);
    if (!FreeSlots().empty()) {
      const std::string question =
          FormatText(text::kUploadChangedFile, DisplayName(name), DisplayName(origin));
      end = AskYesNo(host, question, "Zarvane") == kYes ? Upload(path) : kSkipped;
    }
    if (end == kDone) return true;
    const int keep = end == kSkipped ? text::kKeepChangedCopy
                     : taken->isPart ? text::kKeepFileThatBrokeOff
                                     : text::kKeepChangedFile;
    return AskYesNo(host, FormatText(keep, DisplayName(path)), "Zarvane") == kNo;
  }

  std::vector<ConnectionPtr> FreeSlots() const {
    std::vector<ConnectionPtr> slots = OpenConnections();
    std::erase_if(slots, [&](const ConnectionPtr& each) {
      return !each->Settings().SameAccount(account) || each->Busy();
    });
    return slots;
  }

  CopyResult Upload(const std::string& path) const {
    std::vector<ConnectionPtr> slots = FreeSlots();
    if (slots.empty()) return kFailed;
    const auto probe = [&](Progress& progress, OperationHost& host) {  // servers hang up while the user edits
      for (const ConnectionPtr& each : slots)
        if (const ConnectionUse ftp(each, progress, host); ftp) ftp->StillConnected();
    };
    RunForPanel(probe, false);
    std::ranges::stable_partition(slots, &Connection::Connected);
    const ConnectionPtr connection = slots.front();
    if (!AskFtpReconnect(connection)) {
      for (const ConnectionPtr& each : slots) DropConnection(*each);  // the other panel would ask the same
      return kFailed;
    }
    CopyResult end = kStopped;
    AwaitOnServer(connection, [&](TProtoFtp& ftp) {
      end = RemoteFolder(ftp, folder, {.options = {.mode = CurrentTransferMode()}}).UploadBack(path, *taken);
    });
    PlacesChanged({connection->PlaceOf(folder)});
    return end;
  }
};

void AddUp(TProtoFtp& ftp, TreeCursor& cursor, std::int64_t cluster, FolderSum& sum) {
  const Listing listing = ftp.FreshListing();
  if (listing.end == kListingBrokenOff) return cursor.Fail();
  for (const ListEntry& entry : listing.entries) {
    if (cursor.Ended()) return;
    if (!entry.IsFolder() || entry.IsLink()) {
      sum.AddFile(Describe(entry).SizeForSum(), cluster);
    } else if (cursor.Enter(entry.name)) {
      AddUp(ftp, cursor, cluster, sum);
      cursor.Leave();
    }
  }
}

class ConnectionPlace : public PlaceProvider {
 public:
  PlaceKind Kind() const override { return PlaceKind::Connection; }
  bool Load(Side side, const Location& place, const LoadOptions& options) override {
    return LoadFtpPanel(side, place, options);
  }

  bool TakeTypedLine(Side side, std::string_view line) override {
    RunFtpCommandLine(side, line);
    return true;
  }
  bool RenameInRow(Side side, std::string_view typed) override {
    FtpRenameInPanel(side, typed);
    return true;
  }
  bool ChangeAttributes(Side side) override {
    FtpChmodCommand(side);
    return true;
  }

  LocalContents Contents(const Location& place, std::span<const FileData> entries, Progress& progress,
                         OperationHost* host) override {
    if (!host) return {.supported = false};
    const ConnectionPtr connection = ConnectionOf(place);
    if (connection && connection->Busy()) {
      Warn(*host, text::kCommandInProgress, kFtpCaption);
      return {};
    }
    const ConnectionUse ftp(connection, progress, *host);
    LocalContents contents{.copies = WorkFolder::Create()};
    if (!ftp || contents.copies.Path().empty()) return {};
    EventsOfTrees events(progress, *host);
    const TransportUse use(*ftp, events.Job());
    RemoteFolder folder(*ftp, FolderOnServer(place), {.options = {.mode = CurrentTransferMode()}});
    for (const FileData& entry : entries) {
      std::optional<std::string> local = LocalTargetOf(contents.copies.Path(), entry.Name);
      const TakenFile taken = folder.Stamped(entry);
      const CopyResult end = local ? folder.Download(entry, *local) : kFailed;
      if (end == kFailed) WarnAbout(*host, text::kDownloadError, DisplayName(entry.Name));
      if (end == kDone)
        contents.files.push_back(
            {.path = *local,
             .writeBack = SaveBack{ftp->Settings(), folder.Path(), std::make_shared<TakenFile>(taken)}});
      else if (Entry part; local && Stat(*local, part) == 0 && part.size > 0)
        contents.files.push_back({.path = *local, .complete = false});
      if (end == kStopped) break;
    }
    if (!ftp->Cancelled()) events.TellLeftOut(*host);
    return contents;
  }

  std::optional<FolderSum> SumOfFolder(const Location& place, std::string_view folder, std::int64_t cluster,
                                       const std::stop_token& stop) override {
    Progress progress;
    const std::stop_callback cancel(stop, [&] { progress.Cancel(); });
    const ConnectionUse ftp(ConnectionOf(place), progress, NobodyToAsk());
    if (!ftp || !ftp->BeInDirectory(FolderOnServer(place))) return std::nullopt;
    TreeCursor cursor(*ftp);
    if (!cursor.Enter(folder, TreeCursor::Into::Selected)) return std::nullopt;
    FolderSum sum;
    AddUp(*ftp, cursor, cluster, sum);
    cursor.Leave();
    return cursor.Result() == TransferResult::Done ? std::optional(sum) : std::nullopt;
  }

  IoError AllNames(const Location& place, std::vector<std::string>& names, Progress& progress,
                   OperationHost& host) override {
    const ConnectionUse ftp(ConnectionOf(place), progress, host);
    if (!ftp) return io::kAborted;
    const std::optional<FolderListing> listing = RemoteFolder(*ftp, FolderOnServer(place)).ListWhole();
    if (!listing || listing->end == kListingBrokenOff) return io::kNoPath;
    for (const FileData& entry : listing->entries) names.push_back(entry.Name);
    return 0;
  }

  std::unique_ptr<Renames> BeginRenames(const Location& place, Progress& progress,
                                        OperationHost& host) override {
    return BeginServerRenames(place, progress, host);
  }
};

}  // namespace

std::shared_ptr<PlaceProvider> MakeConnectionPlace() {
  return std::make_shared<ConnectionPlace>();
}

}  // namespace remote

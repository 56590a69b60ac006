#include "remote/connections/server_renames.h"

#include "foundation/text/path_text.h"
#include "remote/connections/slots.h"
#include "remote/remote_names.h"
#include "remote/tree_transfer.h"

namespace remote {
namespace {

// Servers replace in silence, so it keeps the folder's names.
class ServerRenames : public Renames {
 public:
  ServerRenames(Location place, OperationHost& host) : place_(std::move(place)), host_(host) {}

  bool Begin(Progress& progress) {
    const ConnectionUse ftp(ConnectionOf(place_), progress, host_);
    return ftp && ReadNames(*ftp);
  }

  IoError Rename(const FileData& entry, std::string_view newName) override {
    Progress uncancelled;
    const ConnectionUse ftp(ConnectionOf(place_), uncancelled, host_);
    const std::string_view name = NameOf(entry.Name);
    if (!ftp || !(known_.IsOld() ? ReadNames(*ftp) : Enter(*ftp))) return io::kNoPath;
    const bool itself = SameButForCase(name, newName);  // another spelling of its own name is free
    known_.Remove(name);
    const NameList::Match match = itself ? known_.Find(newName) : FindOrAsk(*ftp, known_, newName);
    const bool free = match == NameList::Match::None;
    const bool renamed = free && (ftp->RenameFile(name, newName) || RenamedAfterCut(*ftp, name, newName));
    known_.Remove(name);  // they may have been read again
    known_.Insert(renamed ? newName : name);
    if (!renamed) return free ? io::kDenied : io::kAlreadyExists;
    MarkStale(ftp->Settings(), FolderOnServer(place_), entry.IsDir());
    return 0;
  }

 private:
  // An entry may wait under a temporary name, so a lost connection is made again, as long as that works.
  bool Enter(TProtoFtp& ftp) {
    ftp.Job().events.offersToReconnect = true;  // without a box
    lost_ = lost_ || !ftp.StayConnected();
    return !lost_ && ftp.BeInDirectory(FolderOnServer(place_));
  }

  bool ReadNames(TProtoFtp& ftp) {
    if (!Enter(ftp)) return false;
    const Listing listing = ftp.FreshListing();
    if (listing.end == kListingBrokenOff) return false;
    AddNames(listing, known_ = {});
    return true;
  }

  // The server may have done it, and only its answer was lost.
  bool RenamedAfterCut(TProtoFtp& ftp, std::string_view name, std::string_view newName) {
    if (ftp.Connected() || !ReadNames(ftp)) return false;
    const NameList::Match match = known_.Find(newName);
    if (known_.Find(name) != NameList::Match::Exact) return match == NameList::Match::Exact;
    return match == NameList::Match::None && ftp.RenameFile(name, newName);
  }

  const Location place_;
  OperationHost& host_;
  NameList known_;
  bool lost_ = false;
};

}  // namespace

std::unique_ptr<Renames> BeginServerRenames(const Location& place, Progress& progress, OperationHost& host) {
  auto renames = std::make_unique<ServerRenames>(place, host);
  if (!renames->Begin(progress)) return nullptr;
  return renames;
}

}  // namespace remote

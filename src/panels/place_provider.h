// What each kind of place can do: folders, archives, connections, plug-ins, shell folders. Code that works on
// the place of a panel asks its provider and does not branch on the kind:
//
//   const auto sum = ProviderOf(place.Kind())->SumOfFolder(place, "src", 0, stop);
//
// Copying is not here: it depends on two kinds, and commands/file_keys.h chooses its engine.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/files/work_folder.h"
#include "panels/load.h"
#include "panels/model/inner_archives.h"

struct LocalFile {
  std::string path;
  bool complete = true;  // false: the transfer broke off, and only the beginning is there
  // For the EditedCopy of a copy that goes to another program (foundation/files/edited_copies.h).
  std::string question = {};
  std::function<bool(const std::string& path)> writeBack = {};
};

// Entries of a place as local files: themselves, or copies under their own names.
struct LocalContents {
  bool supported = true;              // false: this kind of place gives none, or none without a host
  std::vector<LocalFile> files = {};  // in the order of the entries, without those that failed
  WorkFolder copies = {};             // where the copies lie; none when the files are the entries themselves
};

// All that lies below a folder.
struct FolderSum {
  std::int64_t size = 0;
  std::int64_t inClusters = 0;  // each file rounded up
  int files = 0;
  void AddFile(std::int64_t bytes, std::int64_t cluster);
};

// What Enter asks for on a file that is no local one.
struct EntryOpening {
  bool asArchive = false;   // the panel enters it
  bool infoOnly = false;    // shows its properties, from which the user may open it
  bool inTerminal = false;  // a program starts in a terminal window
};

// Renames many entries of one place. It may hold a connection, so keep it no longer than the run.
class Renames {
 public:
  virtual ~Renames() = default;
  // Gives the entry, whose Name is its full path, exactly that name in its folder. Never replaces
  // (io::kAlreadyExists). Works after a cancel too: the run may have an entry waiting under a temporary name.
  [[nodiscard]] virtual IoError Rename(const FileData& entry, std::string_view newName) = 0;
};

class PlaceProvider {
 public:
  virtual ~PlaceProvider() = default;
  virtual PlaceKind Kind() const = 0;

  // In the window's thread: does its slow work through RunForPanel and ends with InstallListing. False: the
  // place cannot be listed.
  virtual bool Load(Side side, const Location& place, const LoadOptions& options) = 0;
  // Also in the window's thread. False: this kind of place opens no files.
  virtual bool OpenEntry(Side /*side*/, const FileData& /*entry*/, const EntryOpening& /*how*/) {
    return false;
  }
  // In any thread. Where ".." leads from the top of an archive that lies in another one; std::nullopt: to the
  // parent of its path.
  virtual std::optional<PlaceOrigin> OriginOf(const Location& /*place*/) { return std::nullopt; }
  // In the window's thread: commands that a kind of place carries out itself. False: the caller does it.
  virtual bool TakeTypedLine(Side /*side*/, std::string_view /*line*/) { return false; }
  virtual bool RenameInRow(Side /*side*/, std::string_view /*typed*/) { return false; }  // the cursor's entry
  virtual bool ChangeAttributes(Side /*side*/) { return false; }

  // The rest runs in workers, several at a time.

  // For a local file that can be entered, such as an archive: the place at its top. std::nullopt: it is none.
  virtual std::optional<Location> Recognise(std::string_view /*file*/) { return std::nullopt; }
  // Makes a path readable that is not yet, such as a share that needs a login. False: it cannot.
  virtual bool Connect(OperationHost& /*host*/, std::string_view /*path*/) { return false; }
  // The entries as local files. Failures are told through the host; with none (null) nobody is asked or told.
  virtual LocalContents Contents(const Location& /*place*/, std::span<const FileData> /*entries*/,
                                 Progress& /*progress*/, OperationHost* /*host*/) {
    return {.supported = false};
  }
  // `folder` is the name of an entry of the place. `cluster`: the unit for FolderSum::inClusters; 0: bytes.
  // std::nullopt: it was stopped or cannot be read.
  virtual std::optional<FolderSum> SumOfFolder(const Location& /*place*/, std::string_view /*folder*/,
                                               std::int64_t /*cluster*/, const std::stop_token& /*stop*/) {
    return std::nullopt;
  }

  // For renaming many entries. All names in the place, hidden ones too; an error: the list is not complete.
  [[nodiscard]] virtual IoError AllNames(const Location& /*place*/, std::vector<std::string>& /*names*/,
                                         Progress& /*progress*/, OperationHost& /*host*/) {
    return io::kNotSupported;
  }
  // Null: nothing can be renamed there.
  virtual std::unique_ptr<Renames> BeginRenames(const Location& /*place*/, Progress& /*progress*/,
                                                OperationHost& /*host*/) {
    return nullptr;
  }
};

// Installed with its subsystem (commands/subsystem.h). The provider of local folders is always there.
void AddPlaceProvider(std::shared_ptr<PlaceProvider> provider);
void ForgetPlaceProviders();  // for tests
// Never null: for a kind without a subsystem it is one that supports nothing.
std::shared_ptr<PlaceProvider> ProviderOf(PlaceKind kind);

// These ask all providers, one after the other.
std::optional<Location> RecognisePlace(std::string_view file);
bool ConnectPlace(OperationHost& host, std::string_view path);

LocalContents ContentsOf(const Location& place, std::span<const FileData> entries, Progress& progress,
                         OperationHost* host);

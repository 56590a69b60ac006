// Files and trees from, to and between plug-ins, each with its questions. The operation says whether they are
// moved, and keeps the answers "for all". After kFailed the user has not been told. For a worker.
#pragma once

#include <string>
#include <unordered_set>
#include <vector>

#include "fileops/job/operation.h"
#include "foundation/files/entry_target.h"
#include "platform/files/changing.h"
#include "remote/plugins/plugin_walk.h"
#include "remote/plugins/target_folders.h"

namespace fsplugin {

// What the three directions share.
class PluginTransfer {
 protected:
  explicit PluginTransfer(Operation& operation) : operation_(operation) {}

  struct OneFile {
    std::string source;
    FileFacts facts;
    std::function<FileResult(std::string& target, CopyFlags)> attempt;
    std::function<FileFacts(const std::string& target)> factsOf;
    std::function<bool(const std::string& target, const FileFacts& shown)> isStill;  // after a question
    std::function<CopyResult(const std::string& target)> mayReplace = {};            // a second question
  };
  // Tries, and asks for as long as the target exists.
  CopyResult Bring(const OneFile& file, std::string target);
  // Shows the plug-in's percentages, as one of `parts` equal parts of the file.
  void Follow(PluginUse& plugin, int part = 0, int parts = 1);
  bool Moves() const { return operation_.kind == OperationKind::Move; }

  Operation& operation_;

 private:
  CopyResult TryAndAsk(const OneFile& file, std::string& target);
  OverwriteAnswer Ask(const OneFile& file, std::string& target, bool resumable);

  // No answer "for all" replaces these targets: this operation has brought them, so they may be the only
  // copies by now, or others have changed them during the first question.
  std::unordered_set<std::string> spared_;
  std::int64_t size_ = 0;  // of the current file
};

class PluginDownload : PluginTransfer {
 public:
  PluginDownload(PluginUse& plugin, Operation& operation)
      : PluginTransfer(operation), plugin_(plugin), targets_(&operation.host) {}
  ~PluginDownload() { plugin_.caller.onPercent = {}; }
  // To `name`, which may hold folders, below the local `folder`.
  CopyResult Download(const std::string& path, const FileData& entry, std::string_view folder,
                      const std::string& name);

 private:
  CopyResult DownloadFile(const WalkStep& step, std::string local);
  FileResult Fetch(const WalkStep& step, const std::string& local, CopyFlags flags);
  bool MayResume(const WalkStep& step, const Entry& old);
  FileResult Replace(const WalkStep& step, const std::string& local, const Entry& old);

  PluginUse& plugin_;
  EntryTargets targets_;
  bool sourceLost_ = false;  // a move has brought a cut file
};

class PluginUpload : PluginTransfer {
 public:
  PluginUpload(PluginUse& plugin, Operation& operation) : PluginTransfer(operation), plugin_(plugin) {}
  ~PluginUpload() { plugin_.caller.onPercent = {}; }
  // Folders between `base` and the target are made.
  CopyResult Upload(const std::string& local, const std::string& target, std::string_view base);

 private:
  CopyResult UploadFile(const std::string& local, const std::string& target);

  PluginUse& plugin_;
  TargetFolders targets_{plugin_};
};

// Inside one plug-in, or from one to another through a temporary file.
class PluginCopy : PluginTransfer {
 public:
  PluginCopy(PluginUse& from, PluginUse& to, Operation& operation)
      : PluginTransfer(operation), from_(from), to_(to) {}
  ~PluginCopy() { from_.caller.onPercent = to_.caller.onPercent = {}; }
  static bool IsPossible(const PluginUse& from, const PluginUse& to);

  CopyResult Copy(const std::string& path, const FileData& entry, const std::string& target,
                  std::string_view base);
  // At the end of a move to another plug-in. Its sources go only when new listings show their copies, and
  // themselves unchanged: gives the first that stays, or "".
  std::string DeleteMoved();

 private:
  struct Moved {
    std::string source, target;
    FileData sent;     // with the size that was fetched
    FileFacts listed;  // of the source
    TargetState before;
    bool IsUnchanged(const TargetState& source) const;
    bool HasArrived(const TargetState& now) const;
  };
  CopyResult CopyFile(const WalkStep& step, const std::string& target);
  FileResult CopyViaTempFile(const WalkStep& step, std::string& target, CopyFlags flags, WorkFolder& fetched);
  std::string DeleteMovedFrom(std::string_view folder);

  PluginUse &from_, &to_;
  TargetFolders targets_{to_};
  std::vector<Moved> moved_;  // deeper folders last
};

// One file, as a copy to look at or to edit, with its status and its messages. Without a host nothing is
// told.
FileResult FsPluginGetFile(PluginUse& plugin, const std::string& path, const FileData& entry,
                           const std::string& local);
// Back again, as the user has agreed to. Asks when the file does not look like `taken` any more, which then
// describes the new one. Skipped: by his answer.
CopyResult FsPluginPutFile(PluginUse& plugin, OperationHost& host, const std::string& local,
                           const std::string& path, FileData& taken);

}  // namespace fsplugin

// The functions of one plug-in as an operation calls them, in its worker: with the program's paths and
// entries. A function that the plug-in lacks fails, as does a path that does not fit, an exception, and every
// call after a cancel.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "panels/model/file_item.h"
#include "remote/plugins/plugin_library.h"

namespace fsplugin {

enum class FileResult {
  Done,
  Exists,     // the target does, and nothing was done
  Resumable,  // the same, and the plug-in could go on behind what is there
  Failed,
  Cut,  // a download that the plug-in calls complete is shorter than it lists the file
  Aborted,
};

struct CopyFlags {
  bool overwrite = false, resume = false, move = false, existsSameCase = false, existsOtherCase = false;
};

struct PluginListing {
  std::vector<FileData> entries;  // without "." and ".."
  bool complete = true;           // false: names that would address other entries were left out
};

struct Executed {
  int result = FS_EXECUTE_ERROR;
  std::string path = {};  // after FS_EXECUTE_GO_TO: in the plug-in, or a local one
};

struct CustomIcon {
  std::string name;
  int width, height;
  std::vector<std::uint32_t> pixels;
};

// Whether a copy of `size` bytes lacks some of its source, as far as sizes and the transfer mode tell.
bool IsCut(std::int64_t size, const FileData& source);

class PluginUse {
 public:
  // Of the plug-in that the path names. False: there is none that can be used.
  PluginUse(std::string_view path, Progress& progress, OperationHost* host);
  explicit operator bool() const { return library_ != nullptr; }

  Caller caller;
  bool callsAfterCancel = false;  // for what must be finished; a call that hangs is still left
  const EntryPoints& Functions() const { return library_->functions; }
  bool SameAs(const PluginUse& other) const { return library_ == other.library_; }  // also under two names
  bool GoOn() const { return caller.progress.GoOn(); }
  bool CallWasLeft() const { return lastEnd_ == CallEnd::Left; }  // the last one may still be at work
  // The text, and below it the last error since it was told before: as the plug-in has logged it, or why the
  // plug-in has failed or does not load.
  std::string WithReason(std::string text);

  std::optional<PluginListing> List(std::string_view folder);  // nothing: it failed, or was cancelled
  std::optional<FileData> LookAt(std::string_view path);       // in a new listing of its folder
  FileResult Get(std::string_view path, const FileData& entry, std::string_view local, CopyFlags flags);
  FileResult Put(std::string_view local, std::string& path, CopyFlags flags);  // it may choose another path
  FileResult RenMov(std::string_view from, const FileData& entry, std::string_view to, CopyFlags flags);
  bool DeleteFile(std::string_view path);
  bool RemoveDir(std::string_view path);
  bool MakeDir(std::string_view path);
  bool SetAttributes(std::string_view path, std::uint8_t attributes);
  bool SetTime(std::string_view path, DosTime time);
  Executed Execute(std::string_view path, std::string_view verb);     // tells of an exception
  std::optional<CustomIcon> Icon(std::string_view path, bool small);  // a folder's ends in a backslash

 private:
  friend class StatusFrame;
  template <class Body>
  auto Call(Body body) -> std::optional<decltype(body(EntryPoints()))>;
  template <class Function, class... Rest>
  bool Change(Function EntryPoints::*function, std::string_view path, Rest... rest);
  FileResult ResultOf(std::optional<std::int32_t> answer) const;

  std::shared_ptr<PluginLibrary> library_;
  CallEnd lastEnd_ = CallEnd::Returned;
};

// Tells the plug-in that an operation (FS_OP_) begins in a folder, and in its destructor that it has ended.
class StatusFrame {
 public:
  StatusFrame(PluginUse& plugin, std::string_view folder, int operation);
  ~StatusFrame();
  StatusFrame(const StatusFrame&) = delete;

 private:
  void Tell(int startOrEnd);

  PluginUse& plugin_;
  std::optional<std::string> folder_;  // none: nothing is told
  const int operation_;
};

}  // namespace fsplugin

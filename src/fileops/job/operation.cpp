#include "fileops/job/operation.h"

#include "foundation/text_ids.h"
#include "foundation/work/warn.h"
#include "panels/tree/tree_cache.h"
#include "panels/write_errors.h"

namespace {
constexpr std::int64_t kMostUnflushed = 32 << 20;
}

bool Operation::GoOn() {
  if (progress->GoOn()) return true;
  if (!std::exchange(abortTold_, true)) Warn(host, text::kUserAbort);
  return false;
}

void Operation::FileBegins(std::int64_t size) {
  progress->BeginFile(doneBytes, size);
}

void Operation::FileGoesOn(std::int64_t size, std::int64_t done) {
  if (size > 0) progress->Percent(static_cast<int>(done < size ? 100.0 * done / size : 100));
  if (auto text = speed.Text(doneBytes, size, done)) progress->Action(*text);
  speed.Throttle(progress->SpeedLimit(), doneBytes + done, progress->StopToken());
}

void Operation::FileEnds(std::int64_t size, bool copied) {
  doneBytes += size;
  progress->BeginFile(doneBytes, 0);
  if (!copied) speed.Shift(size);
}

const Volume& Operation::VolumeFacts(std::uint64_t id, std::string_view path) {
  auto [found, isNew] = volumes_.try_emplace(id);
  // A volume that does not tell is an ordinary one.
  if (isNew && VolumeOf(path, found->second) != 0)
    found->second = {.kind = VolumeKind::Fixed, .keepsTimesAndRights = true};
  return found->second;
}

CopyResult Operation::FilesWritten(std::uint64_t volume, std::string_view path, std::int64_t bytes) {
  if (VolumeFacts(volume, path).kind != VolumeKind::Removable) return kDone;
  NotFlushed& unflushed = unflushed_[volume];
  unflushed.path = path;
  unflushed.bytes += bytes;
  return unflushed.bytes < kMostUnflushed ? kDone : FlushBeforeDelete(volume, path);
}

CopyResult Operation::FlushBeforeDelete(std::uint64_t volume, std::string_view path) {
  unflushed_.erase(volume);
  return Flush(std::string(path));
}

CopyResult Operation::Flush(const std::string& path) {
  const IoError error = FlushVolume(path);
  if (error == 0) return kDone;
  Warn(host, UnwrittenText(error, path));
  return kStopped;
}

void Operation::Finish() {
  comments.SaveAll();
  if (std::string text = comments.TakeFailure(); !text.empty()) Warn(host, std::move(text));
  for (const auto& [volume, unflushed] : unflushed_) (void)Flush(unflushed.path);
  unflushed_.clear();
  targetFolders = {};
  UpdateTreeCaches();
}

int AskUser(OperationHost& host, std::string text, std::string buttons, BeepKind beep) {
  host.Beep(beep);
  return host.Ask({.text = std::move(text), .buttons = std::move(buttons)});
}

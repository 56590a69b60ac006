#include "remote/connections/status_lines.h"

#include <mutex>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "platform/files/file.h"
#include "platform/paths.h"

namespace remote {
namespace {

struct Waiting {
  std::mutex mutex;
  std::vector<StatusLine> lines;
  std::size_t bytes = 0;
};
Waiting& WaitingLines() {
  static Waiting waiting;
  return waiting;
}

class LogFile {
 public:
  LogFile(const char* key, bool takesTraffic) : key_(key), takesTraffic_(takesTraffic) {}

  void Write(const std::vector<StatusLine>& lines) {
    if (std::string setting = FtpSettings().Get("General", key_); setting != setting_)
      Open(std::move(setting));
    if (!file_.IsOpen()) return;
    std::string block;
    for (const StatusLine& line : lines)
      if (takesTraffic_ || line.kind != StatusKind::Traffic) block.append(line.text).append("\n");
    // Another instance may have written meanwhile.
    if (file_.Seek(file_.Size()) || file_.Write(block.data(), block.size())) file_ = File();
  }

 private:
  void Open(std::string setting) {
    setting_ = std::move(setting);
    file_ = File();
    if (setting_.empty()) return;
    std::string path = TypedPath(ExpandPercentVars(setting_));
    if (FolderOf(path).empty()) path = TypedPath(ExpandPercentVars("%temp%")) + "\\" + path;
    if (file_.Open(path, Access::Write) == io::kNotFound)
      (void)file_.Open(path, Access::Write, How::CreateNew, 0600);  // else it stays closed
  }

  const char* key_;
  bool takesTraffic_;
  std::string setting_;
  File file_;
};

}  // namespace

void PostStatusLine(std::string text, StatusKind kind) {
  Waiting& waiting = WaitingLines();
  std::unique_lock lock(waiting.mutex);
  constexpr std::size_t kMostWaiting = 16 << 20;  // bytes: a server can talk faster than the window listens
  if (waiting.lines.empty()) waiting.bytes = 0;
  if (waiting.bytes > kMostWaiting && kind == StatusKind::Traffic) return;
  waiting.bytes += sizeof(StatusLine) + text.size();
  waiting.lines.push_back({std::move(text), kind});
  if (waiting.lines.size() > 1) return;
  lock.unlock();
  PostToMainWindow({.id = UM_LOGLINE});
}

std::vector<StatusLine> TakeStatusLines() {
  std::lock_guard lock(WaitingLines().mutex);
  return std::exchange(WaitingLines().lines, {});
}

void WriteFtpLog(const std::vector<StatusLine>& lines) {
  static LogFile files[] = {{"LogFile", true}, {"LogFile2", false}};
  for (LogFile& file : files) file.Write(lines);
}

}  // namespace remote

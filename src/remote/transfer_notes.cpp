#include "remote/transfer_notes.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <sstream>
#include <thread>

#include "foundation/settings.h"
#include "platform/clock.h"
#include "remote/download_file.h"

namespace remote {
namespace {

constexpr char kSection[] = "UnfinishedUploads", kDownloads[] = "UnfinishedDownloads";

std::string KeyOf(const ConnectionSettings& account, std::string_view path) {
  const std::string user = account.IsAnonymous() ? "" : account.username;
  return std::to_string(std::hash<std::string>()(user + '@' + account.hostname + std::string(path)));
}

std::string Describe(const Entry& local) {
  return std::to_string(local.size) + ' ' + std::to_string(local.modified) + ' ';
}

std::string Describe(const Entry& local, std::uint64_t sent) {
  return Describe(local) + std::to_string(FileTimeNow()) + ' ' + std::to_string(sent);
}

std::optional<UnfinishedUpload> Read(const std::string& note) {
  std::istringstream in(note);
  UnfinishedUpload upload;
  if (!(in >> upload.size >> upload.modified)) return std::nullopt;
  in >> upload.ended >> upload.sent;
  return upload;
}

std::string KeyOfDownload(TProtoFtp& transport, const std::string& local, const ListEntry& source) {
  return KeyOf(transport.Settings(), transport.RemotePathOf(source.name) + '\n' + local);
}

std::string Describe(const ListEntry& source) {
  return std::to_string(source.size) + ' ' + std::to_string(source.time);
}

// The files that this program is sending, and who does.
std::mutex sendingMutex;
std::map<std::string, std::thread::id>& sending = *new std::map<std::string, std::thread::id>;

}  // namespace

UploadNote::UploadNote(TProtoFtp& transport, const std::string& path, const Entry& local)
    : transport_(transport), path_(path), local_(local) {
  constexpr int kTurnMs = 100;
  for (;; Sleep(kTurnMs, transport.Job().progress.StopToken())) {
    std::lock_guard lock(sendingMutex);
    const auto [sender, isNew] =
        sending.try_emplace(KeyOf(transport.Settings(), path), std::this_thread::get_id());
    first_ = isNew;
    if (isNew || sender->second == std::this_thread::get_id() || transport.Cancelled()) break;
  }
  transport.BeginUpload();
  former_ = MainSettings().Get(kSection, KeyOf(transport.Settings(), path));
  if (transport.Cancelled()) return;
  constexpr std::uint64_t kLeavesAtOnce = 64 << 10;  // the system sends that much even after a crash
  if (local.size > kLeavesAtOnce)
    (void)MainSettings().Set(kSection, KeyOf(transport.Settings(), path), Describe(local, local.size));
}

UploadNote::~UploadNote() {
  if (std::lock_guard lock(sendingMutex); first_) sending.erase(KeyOf(transport_.Settings(), path_));
  const TProtoFtp::Sent sent = transport_.LastUpload();
  const bool ended = !transport_.Cancelled() && transport_.Connected();
  if (sent == TProtoFtp::Sent::Whole || (sent == TProtoFtp::Sent::Unknown && ended))
    ForgetUpload(transport_.Settings(), path_);
  else if (sent == TProtoFtp::Sent::Nothing)  // what lies there is still the earlier one's
    (void)MainSettings().Set(kSection, KeyOf(transport_.Settings(), path_), former_);
  else {
    // Without a reply to the command the part of an earlier try may still lie there.
    const std::int64_t earlier =
        transport_.BytesSent() == 0 ? Read(former_).value_or(UnfinishedUpload()).sent : 0;
    const std::uint64_t most = sent == TProtoFtp::Sent::Part
                                   ? std::max<std::uint64_t>(transport_.BytesSent(), earlier)
                                   : local_.size;
    (void)MainSettings().Set(kSection, KeyOf(transport_.Settings(), path_), Describe(local_, most));
  }
}

DownloadNote::DownloadNote(TProtoFtp& transport, const std::string& local, const ListEntry& source) {
  if (!transport.Job().unattended || source.size < DownloadFile::kSmallestResumed) return;
  key_ = KeyOfDownload(transport, local, source);
  (void)MainSettings().Set(kDownloads, key_, Describe(source));
}

DownloadNote::~DownloadNote() {
  if (!key_.empty()) (void)MainSettings().Set(kDownloads, key_, "");
}

bool DownloadNote::Exists(TProtoFtp& transport, const std::string& local, const ListEntry& source) {
  return MainSettings().Get(kDownloads, KeyOfDownload(transport, local, source)) == Describe(source);
}

void ForgetUpload(const ConnectionSettings& account, std::string_view path) {
  const std::string key = KeyOf(account, path);
  if (!MainSettings().Get(kSection, key).empty()) (void)MainSettings().Set(kSection, key, "");
}

bool AnyUploadNoted() {
  return !MainSettings().Section(kSection).empty();
}

bool MayBePart(const ConnectionSettings& account, std::string_view path, std::uint64_t size) {
  const std::string whole = MainSettings().Get(kSection, KeyOf(account, path));
  return !whole.empty() && std::to_string(size) != whole.substr(0, whole.find(' '));
}

std::optional<UnfinishedUpload> UploadTo(const ConnectionSettings& account, std::string_view path) {
  return Read(MainSettings().Get(kSection, KeyOf(account, path)));
}

bool IsPartOf(const ConnectionSettings& account, std::string_view path, std::uint64_t size,
              const Entry& local) {
  return size < local.size && MainSettings().Get(kSection, KeyOf(account, path)).starts_with(Describe(local));
}

}  // namespace remote

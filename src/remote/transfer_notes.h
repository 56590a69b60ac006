// Notes in the settings which files are on their way. After a crash, a cancel and a lost link the note of an
// upload stays: the part that lies on the server looks newer than the whole file.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/entry.h"
#include "remote/transport.h"

namespace remote {

// While another thread sends to the same file, it waits: two uploads at once would mix their bytes.
class UploadNote {
 public:
  UploadNote(TProtoFtp& transport, const std::string& path, const Entry& local);
  ~UploadNote();
  UploadNote(const UploadNote&) = delete;

 private:
  const TProtoFtp& transport_;
  const std::string path_;
  const Entry local_;
  bool first_ = false;  // of this thread
  std::string former_;  // what was noted of an earlier upload
};

// For a download that nobody watches, until it ends: then a part is known by its date. So only one that a
// crash has left still has a note.
class DownloadNote {
 public:
  DownloadNote(TProtoFtp& transport, const std::string& local, const ListEntry& source);
  ~DownloadNote();
  DownloadNote(const DownloadNote&) = delete;
  static bool Exists(TProtoFtp& transport, const std::string& local, const ListEntry& source);

 private:
  std::string key_;  // "": nobody needs one
};

void ForgetUpload(const ConnectionSettings& account, std::string_view path);
bool AnyUploadNoted();  // cheap, before a long listing is gone through
// Whether an upload of another size to that path has never ended.
bool MayBePart(const ConnectionSettings& account, std::string_view path, std::uint64_t size);
struct UnfinishedUpload {
  std::int64_t size = 0;  // this and the date are the local file's
  FileTime modified = 0, ended = 0;
  std::int64_t sent = 0;  // at most: the server has no more of it
};
std::optional<UnfinishedUpload> UploadTo(const ConnectionSettings& account, std::string_view path);
// Whether it is of that size because this very file, unchanged since, has not arrived whole.
bool IsPartOf(const ConnectionSettings& account, std::string_view path, std::uint64_t size,
              const Entry& local);

}  // namespace remote

#include "remote/upload_note.h"

#include "foundation/settings.h"

namespace remote {
namespace {

constexpr char kSection[] = "UnfinishedUploads";

std::string KeyOf(const ConnectionSettings& account, std::string_view path) {
  const std::string user = account.IsAnonymous() ? "" : account.username;
  return std::to_string(std::hash<std::string>()(user + '@' + account.hostname + std::string(path)));
}

}  // namespace

UploadNote::UploadNote(const ConnectionSettings& account, std::string_view path, std::uint64_t size)
    : key_(KeyOf(account, path)) {
  constexpr std::uint64_t kLeavesAtOnce = 64 << 10;  // the system sends that much even after a crash
  if (size > kLeavesAtOnce) (void)MainSettings().Set(kSection, key_, std::to_string(size));
}

UploadNote::~UploadNote() {
  if (!MainSettings().Get(kSection, key_).empty()) (void)MainSettings().Set(kSection, key_, "");
}

bool AnyUploadNoted() {
  return !MainSettings().Section(kSection).empty();
}

bool MayBePart(const ConnectionSettings& account, std::string_view path, std::uint64_t size) {
  const std::string whole = MainSettings().Get(kSection, KeyOf(account, path));
  return !whole.empty() && std::to_string(size) != whole;
}

}  // namespace remote

#include "platform/files/contents.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/changing.h"
#include "platform/files/flushing.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"
#include "platform/files/replacing.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

IoError OpenItself(File& file, std::string_view path, Entry& entry) {
  if (IoError error = StatItself(path, entry)) return error;
  return entry.IsPlainFile() ? file.OpenListed(path, entry) : io::kDenied;
}

}  // namespace

IoError ReadContents(std::string_view path, std::string& bytes) {
  bytes.clear();
  File file;
  if (IoError error = file.Open(path, Access::Read)) return error;
  // Asks for one byte more than the size, so that the first read also finds the end. Files in /proc and /sys
  // say 0 and have contents.
  std::size_t block = file.Size() + 1, done = 0;
  do {
    std::size_t before = bytes.size();
    bytes.resize(before + block);
    IoError error = file.Read(bytes.data() + before, block, done);
    bytes.resize(before + done);
    if (error) return error;
    if (done < block) return 0;
    block = 65536;
  } while (true);
}

IoError ReadContentsItself(std::string_view path, std::string& bytes, std::uint64_t most) {
  File file;
  Entry entry;
  if (IoError error = OpenItself(file, path, entry)) return error;
  return entry.size > most ? io::kNoMemory : ReadContents(file.Reach(path), bytes);
}

bool IsOwnFile(std::string_view path) {
  struct stat status;
  return lstat(HostPath(path).c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_uid == geteuid();
}

IoError ReplaceContentsItself(std::string_view path, std::string_view bytes, std::uint8_t attributesIfNew,
                              bool flush, std::uint32_t modeIfNew) {
  File file;
  Entry old;
  const IoError missing = OpenItself(file, path, old);
  if (missing && missing != io::kNotFound) return missing;
  if (!missing && (old.attr & attr::kReadOnly)) return io::kDenied;

  NewFile fresh;
  if (IoError error = fresh.Create(path.substr(0, path.rfind('\\') + 1), missing ? modeIfNew : 0600))
    return error;
  if (IoError error = fresh.Contents().Write(bytes.data(), bytes.size())) return error;
  if (missing)
    (void)SetAttributes(fresh.Path(), attributesIfNew);  // not every volume keeps them
  else
    TakeOverProperties(file.Reach(path), old, fresh);
  if (IoError error = flush ? fresh.Contents().Flush() : FlushForReplacing(fresh)) return error;
  if (IoError error = fresh.Replace(path); error || !flush) return error;
  Unflushed named;
  named.Add(path);
  return named.Flush();
}

IoError ReplaceContents(std::string_view path, std::string_view bytes, std::uint32_t modeIfNew) {
  std::string target = BehindLinks(path);
  Entry old;
  IoError missing = Stat(target, old);
  if (missing && missing != io::kNotFound) return missing;
  if (!missing && (!S_ISREG(old.mode) || (old.attr & attr::kReadOnly))) return io::kDenied;

  NewFile fresh;
  if (IoError error = fresh.Create(target.substr(0, target.rfind('\\') + 1), missing ? modeIfNew : 0600))
    return error;
  if (IoError error = fresh.Contents().Write(bytes.data(), bytes.size())) return error;
  if (!missing) TakeOverProperties(target, old, fresh);
  if (IoError error = FlushForReplacing(fresh)) return error;
  return fresh.Replace(target);
}

// Finding the other volumes of a set.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/operation_host.h"
#include "platform/files/file.h"

namespace archives {

// The path of a volume as it is spelled in its folder: other case counts as the same name. Nothing: it is
// missing.
std::optional<std::string> FindVolume(std::string_view path);
// Looks for the volume `question.text` and asks only when it is not there, until the answer names a file or a
// folder that holds it. `question.text` is then its path. False: refused, or nobody to ask.
bool OpenVolume(OperationHost* host, TextQuestion& question, File& file);
std::string WithExtension(std::string_view path, std::string_view extension);  // without its dot
std::string_view ExtensionOf(std::string_view path);

// The volumes that a reader has met, counted from the one that it began with. While the user is asked for the
// next one, no file of the set is open: the disk could not be unmounted otherwise.
class VolumeSet {
 public:
  VolumeSet(File& first, std::string path, OperationHost* host, std::string caption)
      : first_(first), host_(host), caption_(std::move(caption)), paths_{std::move(path)} {}

  bool Add(std::string path, std::string prompt);  // false: it is missing
  const File* At(std::size_t index);               // good until the next call. Null: it is missing
  std::size_t Last() const { return paths_.size() - 1; }
  const std::string& LastPath() const { return paths_.back(); }

 private:
  bool Open(std::string& path, std::string prompt, File& file);

  File& first_;
  OperationHost* const host_;
  const std::string caption_;
  std::vector<std::string> paths_;
  File other_;
  std::size_t otherIndex_ = 0;
};

}  // namespace archives

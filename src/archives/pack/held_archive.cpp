#include "archives/pack/held_archive.h"

#include "archives/pack/transaction.h"

namespace archives {

PackOutcome HeldArchive::Take(Operation& operation) {
  return ShowZipError(operation.host, LockArchive(path_, operation, lock_), path_, type_);
}

Contents HeldArchive::Read(Operation& operation) {
  read_.reset();
  if (Entry file; Stat(path_, file) == 0) read_ = std::move(file);
  return ContentsOfArchive(path_, {type_, &operation.host, operation.progress.get()});
}

bool HeldArchive::IsAsRead(const std::optional<Entry>& file) const {
  return read_ && file ? Unchanged(*read_, *file) : read_.has_value() == file.has_value();
}

}  // namespace archives

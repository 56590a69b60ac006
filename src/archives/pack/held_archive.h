// Holds the lock of an archive while it is compared with what the user saw, and then changed. No other
// operation changes it meanwhile; when another program does, PackFiles refuses.
//
//   HeldArchive archive(path, type);
//   if (archive.Take(operation) != PackOutcome::Done) return;
//   const Contents now = archive.Read(operation);  // compare, ask
//   PackFiles({..., .held = &archive}, operation);
#pragma once

#include <optional>
#include <string>

#include "archives/pack/pack_request.h"
#include "archives/table_of_contents.h"
#include "fileops/job/operation.h"
#include "platform/files/locks.h"

namespace archives {

class HeldArchive {
 public:
  HeldArchive(std::string path, int type) : path_(std::move(path)), type_(type) {}

  // Waits while another operation changes it.
  [[nodiscard]] PackOutcome Take(Operation& operation);
  // What it holds now. Null: it is not there, or cannot be read. Read it again after each question.
  Contents Read(Operation& operation);

  const std::string& Path() const { return path_; }
  bool IsAsRead(const std::optional<Entry>& file) const;

 private:
  const std::string path_;
  const int type_;
  FileLock lock_;
  std::optional<Entry> read_;  // the file, before it was read
};

}  // namespace archives

// The file that one entry is unpacked into. It has no name until it is complete.
#pragma once

#include <string_view>

#include "archives/sink.h"
#include "platform/files/file.h"
#include "platform/files/new_file.h"

namespace archives {

class EntryFile : public Sink {
 public:
  // `watcher` hears how far it is, and may cancel.
  explicit EntryFile(Sink& watcher) : watcher_(watcher) {}

  // With the entry's mode and attributes. `readable`: its owner may read it, whatever the mode says.
  Result Create(std::string_view folder, const ArchiveEntry& entry, bool readable = false);
  Result Finish(const ArchiveEntry& entry);  // gives it the entry's time
  NewFile& Unnamed() { return file_; }
  std::int64_t Written() const { return written_; }

  Result Write(std::string_view bytes) override;
  Result Copy(File& from, std::int64_t position, std::int64_t count) override;
  Result Reached(std::int64_t done, std::int64_t whole) override { return watcher_.Reached(done, whole); }
  Result Seeking() override { return watcher_.Seeking(); }
  bool StartAnew() override;

 private:
  Sink& watcher_;
  NewFile file_;
  std::int64_t written_ = 0;
};

constexpr std::size_t kLongestLinkText = 4096;
// What a file holds that stands in for a link, where that can be neither made nor copied.
std::string LinkLine(std::string_view text);
FileTime TimeOf(const ArchiveEntry& entry);  // now, for one without a date

}  // namespace archives

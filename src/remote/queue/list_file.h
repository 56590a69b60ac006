// The download list as a file that users edit while a queue works through it. Finished lines are marked in
// place, so an interrupted run goes on where it was.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/files/file.h"
#include "remote/queue/queue_entry.h"

namespace remote {

class ListFile {
 public:
  explicit ListFile(std::string path) : path_(std::move(path)) {}
  const std::string& Path() const { return path_; }

  // The entries that it has not given out yet; at first all. Costs one look when nothing has changed.
  [[nodiscard]] IoError TakeNew(std::vector<QueueEntry>& entries);
  // False: the user has taken that line out of the file, or changed it. New entries go to `added`.
  bool StillHolds(const std::string& line, std::vector<QueueEntry>& added);
  // Marks the first unmarked line that is equal. Entries that were added meanwhile go to `added`.
  void MarkListLineDone(const std::string& line, std::vector<QueueEntry>& added);

 private:
  struct Equal {                         // unmarked lines with one text
    std::vector<std::uint64_t> offsets;  // of their first characters, the last line first
    std::size_t givenOut = 0;
  };
  IoError Refresh(const File& file, std::vector<QueueEntry>& entries);

  std::string path_;
  Entry known_;
  std::unordered_map<std::string, Equal> lines_;
};

// All of them or none. A "firewall:" line goes first where the new lines would else get another entry.
[[nodiscard]] IoError AppendToList(const std::string& path, int firewall,
                                   const std::vector<QueueEntry>& entries);

std::string ListFileName();  // the one used last
void SetListFileName(const std::string& path);

}  // namespace remote

// Changes a ZIP or TAR archive: reads the old entries, edits their list, writes the new archive, verifies it
// and lets it replace the old one. The writers of the two formats derive from this and fill in what differs.
#pragma once

#include <optional>
#include <string_view>

#include "archives/pack/entry_list.h"
#include "archives/pack/pack_output.h"
#include "archives/pack/pack_request.h"
#include "archives/pack/transaction.h"

namespace archives {

class ArchiveWriter {
 public:
  ArchiveWriter(const PackRequest& request, Operation& operation);
  virtual ~ArchiveWriter() = default;

  // The whole change, under the archive's lock.
  [[nodiscard]] PackError Update();

 protected:
  virtual PackError ReadOld(File& old) = 0;  // into the list
  virtual bool Compresses() const = 0;
  virtual PackError Write() = 0;  // creates the new file; marks the sources that it holds
  virtual PackError Verify() { return 0; }
  virtual PackError Commit(std::optional<FileTime> time);
  virtual PlacedArchive Placed() const { return transaction_.Placed(); }

  // Before an item's source is written: shows it, and opens it unless it is a folder or link. When the user
  // skips it, the item has no source any more.
  PackError BeginSource(ListItem& item, File& file);
  void ShowSource(const Source& source);
  std::int64_t SizeOfSources();
  std::optional<FileTime> TimeForArchive() const;  // none: the time of writing

  const PackRequest& request_;
  Operation& operation_;
  ArchiveTransaction transaction_;
  EntryList list_;
  PackMeter meter_;

 private:
  PackError Edit();
  PackError AddSources();
  PackError CheckSizes();
  PackError WriteAndCommit();

  std::vector<Source> sources_;
};

bool DatesArchiveByNewest();

}  // namespace archives

// The bytes of x.z01 ... x.zip as one run. An archive of one file is the plain case of it, and may be read
// from several threads.
#pragma once

#include <cstdint>
#include <string>

#include "archives/archive_entry.h"
#include "foundation/work/operation_host.h"
#include "platform/files/file.h"

namespace archives {

struct ZipPosition {
  int disk = 0;
  std::int64_t offset = 0;
};

class ZipVolumes {
 public:
  // `last` holds the end record and must outlive this object. The host is asked for volumes that are missing.
  // On a removable drive `last` is closed meanwhile, so that the disk can be changed.
  explicit ZipVolumes(File& last, std::string path = {}, OperationHost* host = nullptr)
      : last_(last), lastPath_(path), path_(std::move(path)), host_(host) {}

  const File& Last() const { return last_; }
  int LastDisk() const { return lastDisk_; }
  void SetLastDisk(int disk) { lastDisk_ = disk; }
  bool MayChangeDisks() const;
  // Moves `at` on. Less than `count` only at the end of the last volume.
  Result Read(ZipPosition& at, char* to, std::size_t count, std::size_t& done);

 private:
  const File* Volume(int disk);
  std::string PathOf(int disk) const;
  bool ChangeDisk(int disk);

  File& last_;
  const std::string lastPath_;
  std::string path_;  // of the volume that was opened last
  OperationHost* host_;
  int lastDisk_ = 0, openDisk_ = -1;
  File open_;
};

}  // namespace archives

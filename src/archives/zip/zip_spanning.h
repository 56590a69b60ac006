// Spreads a finished ZIP archive over removable disks, under one name on each. No file is open on a disk
// while the next one is asked for.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "archives/pack/pack_output.h"
#include "archives/zip/zip_records.h"
#include "fileops/job/operation.h"

namespace archives {

class ZipSpanner {
 public:
  ZipSpanner(std::string archive, Operation& operation);
  ~ZipSpanner();  // a volume that was not finished goes

  // The members lie in `whole` one behind the other, up to `end`.
  [[nodiscard]] PackError Write(const File& whole, std::vector<ZipMember> members, std::uint64_t end);
  // Asks for each disk again and compares it with what was written.
  [[nodiscard]] PackError Verify();

 private:
  struct Written {
    std::uint64_t size = 0;
    std::uint32_t crc = 0;
  };
  PackError WriteMember(const File& whole, ZipMember& member, std::uint64_t end);
  PackError PutRecord(const std::function<std::string(ZipPosition)>& make);
  PackError PutData(std::string_view bytes);
  void Count(std::string_view bytes);
  PackError CloseVolume();
  PackError NextDisk();
  bool AskForDisk(std::size_t number);
  PackError VerifyVolume(const File& file, const Written& written);

  const std::string archive_;
  Operation& operation_;
  PackMeter meter_;
  File file_;
  Written current_;
  std::vector<Written> finished_;
};

}  // namespace archives

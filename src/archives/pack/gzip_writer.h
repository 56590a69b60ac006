// GZIP files with one member.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "archives/pack/deflate.h"
#include "archives/pack/pack_request.h"
#include "fileops/job/operation.h"

namespace archives {

// Finish also finishes `to`.
class GzipOutput : public PackOutput {
 public:
  GzipOutput(PackOutput& to, std::string_view hostName, FileTime time);
  PackError Write(std::string_view bytes) override;
  PackError Finish() override;

 private:
  const int level_ = PackLevel(1);
  PackOutput& to_;
  std::string header_;  // until it is written
  ThreadPool pool_{CoreCount()};
  DeflateStream stream_{level_, pool_, to_};
  std::uint32_t crc_ = 0, size_ = 0;
};

// Adds or moves the one file of the request; a link is followed. Under the archive's lock.
[[nodiscard]] PackError PackGzipFile(const PackRequest& request, Operation& operation);

}  // namespace archives

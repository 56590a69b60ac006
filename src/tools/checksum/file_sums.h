// The checksums of many files. All cores work ahead, while the worker takes the results in order and asks the
// user about failures.
//
//   FileSums sums(files, progress);
//   for (std::size_t i = 0; i < files.size(); ++i) Use(sums.Take(i));
#pragma once

#include <atomic>

#include "fileops/job/operation.h"
#include "foundation/work/thread_pool.h"
#include "tools/checksum/checksum_line.h"

namespace tools {

struct FileToSum {
  std::string path;
  SumKind kind = SumKind::Crc;
  std::uint64_t size = 0;  // as far as it is known, for the percentage
};

struct FileSum {
  enum Outcome { Done, NotOpened, NotRead, Stopped } outcome = Stopped;
  std::string digits = {};  // lower case
  FileId file = {};
};

class FileSums {
 public:
  FileSums(std::vector<FileToSum> files, Progress& progress);
  ~FileSums();

  const FileSum& Take(std::size_t index);   // waits until this file is done
  const FileSum& Retry(std::size_t index);  // reads the file again, after Take told a failure

 private:
  FileSum Sum(const FileToSum& file);
  FileSum::Outcome SumInPieces(const File& file, std::uint64_t size, std::uint32_t& crc);
  FileSum::Outcome Read(const File& file, std::uint64_t from, std::uint64_t end,
                        const std::function<void(std::string_view)>& take);

  const std::vector<FileToSum> files_;
  Progress& progress_;
  const int helpers_;
  std::uint64_t total_ = 0;
  std::atomic<std::uint64_t> done_ = 0;
  std::atomic<bool> over_ = false;
  std::vector<FileSum> sums_;
  std::vector<ThreadPool::Ticket> tickets_;  // for each file; small ones share one
  ThreadPool pool_;
};

}  // namespace tools

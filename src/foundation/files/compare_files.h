// Whether two files hold the same bytes, and what kind of contents they have.
#pragma once

#include <functional>
#include <stop_token>
#include <string_view>

// DifferentBinary: they differ, and at least one is no text.
enum class FilesCompared { Equal, Different, DifferentBinary, Stopped, SecondNotRead, FirstNotRead };

struct ContentMarks {
  bool bothUtf16 = false;  // both begin with a byte-order mark
  bool firstBigEndian = false, secondBigEndian = false;
};

// Ends at the first difference, and never says DifferentBinary. For many pairs, on several threads.
FilesCompared CompareFilesPlainly(std::string_view first, std::string_view second,
                                  const std::stop_token& stop = {});

// `percent` is told from time to time. Run it in a worker.
FilesCompared CompareFileContents(std::string_view first, std::string_view second,
                                  ContentMarks* marks = nullptr, std::stop_token stop = {},
                                  const std::function<void(int percent)>& percent = {});

// Brings many written files on the medium at once, which is far quicker than one by one. A move deletes its
// sources only after that.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"

// Files and folders that were written to one volume, and may not be on its medium yet.
class Unflushed {
 public:
  Unflushed() = default;
  Unflushed(const Unflushed&) = delete;
  ~Unflushed();
  void Add(std::string_view path);
  // All of them, with their names. What is gone meanwhile is no error.
  [[nodiscard]] IoError Flush();

 private:
  std::vector<std::string> hosts_;
  int volume_ = -1;  // opened with the first file: syncfs reports only write errors that came after that
};

// What servers and the program said to each other, for the whole run. Belongs to the window's thread.
#pragma once

#include <deque>
#include <functional>
#include <string>

class ConnectionLog {
 public:
  static constexpr std::size_t kMost = 1000;
  // A line about a running transfer takes the place of the last one about a transfer on the same connection.
  // True when the line was added and not just renewed.
  bool Add(const std::string& line);
  const std::deque<std::string>& Lines() const { return lines_; }
  std::function<void()> changed;

 private:
  std::deque<std::string> lines_;
};
ConnectionLog& TheConnectionLog();

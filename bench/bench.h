// One program with a subcommand for each thing worth timing. Each stands in a file of its own and has a line
// in the table in main.cpp; it prints plain figures and returns the program's exit code.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

using Arguments = std::vector<std::string>;  // what follows the subcommand, as typed

int BenchList(const Arguments& arguments);
int BenchCopy(const Arguments& arguments);
int BenchDelete(const Arguments& arguments);
int BenchFind(const Arguments& arguments);
int BenchScroll(const Arguments& arguments);
int BenchKeys(const Arguments& arguments);
int BenchPanel(const Arguments& arguments);
int BenchStart(const Arguments& arguments);

// Milliseconds since it was made, or since the last answer.
class Stopwatch {
 public:
  double Lap();

 private:
  long long since_ = Now();
  static long long Now();
};
std::size_t PeakMemory();  // of this program, in bytes

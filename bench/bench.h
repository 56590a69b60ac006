// One program with a subcommand for each thing worth timing. Each stands in a file of its own and has a line
// in the table in main.cpp; it prints plain figures and returns the program's exit code.
#pragma once

#include <atomic>
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/work/operation_host.h"

using Arguments = std::vector<std::string>;  // as many as its line in the table names, and none is empty
constexpr int kBadArguments = 2;             // the exit code; 1 is work that failed

int BenchList(const Arguments& arguments);
int BenchCopy(const Arguments& arguments);
int BenchDelete(const Arguments& arguments);
int BenchPack(const Arguments& arguments);
int BenchUnpack(const Arguments& arguments);
int BenchTest(const Arguments& arguments);
int BenchEnter(const Arguments& arguments);
int BenchFind(const Arguments& arguments);
int BenchDuplicates(const Arguments& arguments);
int BenchSync(const Arguments& arguments);
int BenchChecksum(const Arguments& arguments);
int BenchCompare(const Arguments& arguments);
int BenchRename(const Arguments& arguments);
int BenchGet(const Arguments& arguments);
int BenchPut(const Arguments& arguments);
int BenchCable(const Arguments& arguments);
int BenchListing(const Arguments& arguments);
int BenchScroll(const Arguments& arguments);
int BenchKeys(const Arguments& arguments);
int BenchComparePanels(const Arguments& arguments);
int BenchTabs(const Arguments& arguments);
int BenchPanel(const Arguments& arguments);
int BenchStart(const Arguments& arguments);
int BenchView(const Arguments& arguments);
int BenchSearch(const Arguments& arguments);

// With --alone a subcommand does the program's own work once and starts no peer, so that anybody can time it
// and check its result from outside. Either way it ends with 0 only when that work succeeded.
bool Alone();

// The full path for an argument, which is spelled as the shell spells paths, or as the program does (c:\dir).
std::string PathOf(const std::string& argument);
bool CanList(const std::string& folder);  // told when not

// Shows what is asked and stops there: a figure with questions in it says nothing.
class SilentHost : public OperationHost {
 public:
  int Ask(const Question& question) override { return Refuse(question.text); }
  int Box(const BoxText& box) override { return Refuse(box.text); }
  int AskText(TextQuestion& question) override { return Refuse(question.prompt); }
  void Tell(Message) override {}
  void Beep(BeepKind) override {}

  static inline std::atomic<bool> complained = false;  // then the run has failed, even if it went on

 private:
  static int Refuse(const std::string& text);
};

void Show(const std::string& what, double ms);
// Runs a line of the shell, in which "$1", "$2" and so on are these paths. False, and told, when it fails.
bool RunPeer(const std::string& line, const std::vector<std::string>& paths, double* ms = nullptr);

bool HasPeer(const std::string& program);  // told when it is not installed; alone there is none

// Does its work once and gives the milliseconds that count, or nothing when it failed.
using Trial = std::function<std::optional<double>()>;
Trial Timed(std::function<bool()> work);
Trial TimedPeer(std::string line, std::vector<std::string> paths);  // see RunPeer
// Five times by turns, so that both find the files and the memory equally warm, and shows the best time of
// each. `theirs` may be empty. Returns the exit code.
int TimeBeside(const std::string& what, const Trial& ours, const std::string& peer, const Trial& theirs);

// Milliseconds since it was made, or since the last answer.
class Stopwatch {
 public:
  double Lap();

 private:
  long long since_ = Now();
  static long long Now();
};
std::size_t PeakMemory();  // of this program, in bytes

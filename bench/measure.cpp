#include <sys/resource.h>

#include <chrono>

#include "bench.h"

long long Stopwatch::Now() {
  return std::chrono::steady_clock::now().time_since_epoch().count();
}

double Stopwatch::Lap() {
  long long now = Now();
  double ms = static_cast<double>(now - since_) / 1e6;
  since_ = now;
  return ms;
}

std::size_t PeakMemory() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<std::size_t>(usage.ru_maxrss) * 1024;
}

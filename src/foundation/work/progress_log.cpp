#include "foundation/work/progress_log.h"

namespace {

constexpr std::size_t kMostLines = 5000, kGoAtOnce = 100;

}  // namespace

void ProgressLog::AddProgressLogLine(std::string_view text) {
  std::lock_guard guard(mutex_);
  ++lines_.change;
  lines_.texts.emplace_back(text);
  if (lines_.texts.size() <= kMostLines) return;
  lines_.texts.erase(lines_.texts.begin(), lines_.texts.begin() + kGoAtOnce);
  lines_.gone += kGoAtOnce;
}

void ProgressLog::ReplaceProgressLogLine(std::string_view text) {
  std::lock_guard guard(mutex_);
  ++lines_.change;
  if (!lines_.texts.empty()) lines_.texts.back() = text;
}

void ProgressLog::DeleteProgressLogLine() {
  std::lock_guard guard(mutex_);
  ++lines_.change;
  if (!lines_.texts.empty()) lines_.texts.pop_back();
}

bool ProgressLog::Read(std::uint64_t change, Lines& lines) const {
  std::lock_guard guard(mutex_);
  if (change == lines_.change) return false;
  lines = lines_;
  return true;
}

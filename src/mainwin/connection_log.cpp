#include "mainwin/connection_log.h"

#include <string_view>

#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace {

// "3:Download ..." is a line of connection 3.
std::string_view ConnectionOf(std::string_view line) {
  return line.size() > 1 && line[1] == ':' ? line.substr(0, 2) : std::string_view();
}

bool IsProgress(std::string_view line, int text) {
  return line.substr(ConnectionOf(line).size()).starts_with(LoadLangString(text));
}

bool Renews(std::string_view line, std::string_view last) {
  if (ConnectionOf(line) != ConnectionOf(last)) return false;
  for (const int text : {text::kDownload, text::kUpload})
    if (IsProgress(line, text) && IsProgress(last, text)) return true;
  return false;
}

}  // namespace

ConnectionLog& TheConnectionLog() {
  static ConnectionLog log;
  return log;
}

bool ConnectionLog::Add(const std::string& line) {
  const bool renews = !lines_.empty() && Renews(line, lines_.back());
  if (renews) lines_.pop_back();
  if (lines_.size() == kMost) lines_.pop_front();
  lines_.push_back(line);
  if (changed) changed();
  return !renews;
}

#include "commands/command_names.h"

#include <algorithm>

#include "commands/commands.h"
#include "foundation/text/number_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/contents.h"
#include "platform/unicode.h"

namespace {

constexpr std::size_t kMostCommands = 350;

struct Line {
  std::string_view name, number, comment;
};

std::vector<Line> Lines(std::string_view file) {
  std::vector<Line> lines;
  for (std::string_view text : Split(file, '\n')) {
    if (text.ends_with('\r')) text.remove_suffix(1);
    std::size_t equals = text.find('=');
    if (text.starts_with(';') || equals == text.npos) continue;
    std::size_t start = text.find_first_not_of(" \t");
    std::size_t semicolon = std::min(text.find(';', equals), text.size());
    lines.push_back({text.substr(start, equals - start), text.substr(equals + 1, semicolon - equals - 1),
                     text.substr(std::min(semicolon + 1, text.size()))});
  }
  return lines;
}

}  // namespace

std::string CommandNameFilePath() {
  return GetProgramDir() + "zarvane.inc";
}

CommandNames::CommandNames(std::string_view file) {
  for (const Line& line : Lines(file)) {
    if (commands_.size() == kMostCommands) break;
    if (auto number = ParseInteger(line.number)) commands_.push_back({std::string(line.name), *number});
  }
}

CommandNames CommandNames::Load() {
  std::string bytes;
  if (ReadContents(CommandNameFilePath(), bytes) != 0) return {};
  return CommandNames(TextFromFile(bytes));
}

int CommandNames::NumberOf(std::string_view text) const {
  if (text.empty()) return 0;
  if (auto number = ParseInteger(text)) return *number;
  if (!StartsWithNoCase(text, "cm_")) return -1;
  auto found = std::find_if(commands_.begin(), commands_.end(),
                            [&](const Command& command) { return SameNoCase(command.name, text); });
  return found == commands_.end() ? -1 : found->number;
}

std::vector<std::string> CommandNameLines(std::string_view file) {
  std::vector<std::string> result;
  for (const Line& line : Lines(file)) {
    std::string text(line.name);
    if (!line.comment.empty()) text += " (" + std::string(line.comment) + ")";
    result.push_back(std::move(text));
  }
  return result;
}

MenuEntryAction MenuEntryCommand(std::string_view stored, const CommandNames& names) {
  int number = names.NumberOf(stored);
  if (number <= 0) return {MenuEntryAction::RunEntry};
  if (number >= kFirstStartEntry && number <= kLastStartEntry)
    return {MenuEntryAction::Nothing};  // entries do not call each other
  return {MenuEntryAction::RunCommand, number};
}

#include "tools/sync/part_copies.h"

#include <string>

#include "foundation/settings.h"

namespace tools {

namespace {

constexpr char kSection[] = "PartCopies";

std::string KeyOf(std::string_view path) {
  return std::to_string(std::hash<std::string_view>()(path));
}

std::string Describe(const Entry& copy) {
  return std::to_string(copy.size) + ' ' + std::to_string(copy.modified);
}

}  // namespace

void NotePartCopy(std::string_view path) {
  if (Entry copy; Stat(path, copy) == 0) (void)MainSettings().Set(kSection, KeyOf(path), Describe(copy));
}

bool AnyPartCopy() {
  return !MainSettings().Section(kSection).empty();
}

bool IsPartCopy(std::string_view path, const Entry& now) {
  return MainSettings().Get(kSection, KeyOf(path)) == Describe(now);
}

}  // namespace tools

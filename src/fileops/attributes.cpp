#include "fileops/attributes.h"

#include <ctime>

#include "foundation/files/tree_walk.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"

namespace {

constexpr FileTime kSecond = 1'000'000'000;

constexpr struct {
  AttributeChoices::Change AttributeChoices::*choice;
  std::uint8_t bit;
} kAttributes[] = {
    {&AttributeChoices::archive, attr::kArchive},
    {&AttributeChoices::readOnly, attr::kReadOnly},
    {&AttributeChoices::hidden, attr::kHidden},
    {&AttributeChoices::system, attr::kSystem},
};

}  // namespace

std::uint8_t ChangedAttributes(std::uint8_t attributes, const AttributeChoices& choices) {
  for (const auto& [choice, bit] : kAttributes) {
    if (choices.*choice == AttributeChoices::Set) attributes |= bit;
    if (choices.*choice == AttributeChoices::Clear) attributes &= ~bit;
  }
  return attributes;
}

FileTime ChangedTime(FileTime old, const AttributeChoices& choices) {
  if (choices.date && choices.time) return PackedToFileTime(choices.dateTime);
  std::time_t seconds = old / kSecond - (old % kSecond < 0);
  const FileTime rest = old - seconds * kSecond;
  std::tm local;
  if (!localtime_r(&seconds, &local)) return old;
  const TDosTimeRec wanted = UnpackDosTime(choices.dateTime);
  if (choices.date) {
    local.tm_year = wanted.Year - 1900;
    local.tm_mon = wanted.Month - 1;
    local.tm_mday = wanted.Day;
  } else {
    local.tm_hour = wanted.Hour;
    local.tm_min = wanted.Min;
    local.tm_sec = wanted.Sec;
  }
  local.tm_isdst = -1;
  return std::mktime(&local) * kSecond + (choices.date ? rest : 0);
}

IoError ChangeEntryAttributes(std::string_view path, const AttributeChoices& choices) {
  Entry entry;
  if (const IoError error = Stat(path, entry)) return error;
  if (entry.link && IsLinkOfAnotherUser(path)) return io::kDenied;
  const std::uint8_t attributes = ChangedAttributes(entry.attr, choices);
  IoError error = 0;
  if (attributes != entry.attr) error = SetAttributes(path, attributes & ~attr::kFolder);
  if (!choices.date && !choices.time) return error;
  const IoError timeError = SetTime(path, ChangedTime(entry.modified, choices));
  return error ? error : timeError;
}

void NotChanged::Note(std::string_view path) {
  if (entries++ == 0) first = path;
}

void ChangeAttributesTree(const HeldPath& folder, const AttributeChoices& choices, bool oneLevel,
                          std::stop_token stop, NotChanged& notChanged) {
  TreeWalk walk(folder, {.stop = stop});
  while (const TreeStep* step = walk.Next()) {
    if (step->kind == TreeStep::Failed) notChanged.Note(step->path);
    if (step->depth == 0) continue;
    if (step->kind == TreeStep::Folder && oneLevel) walk.SkipFolder();
    // A folder after its contents, whose changes would touch its date.
    if (step->kind == TreeStep::File || step->kind == TreeStep::FolderEnd)
      step->in->WithEntry(step->entry.name, [&](std::string_view path) {
        if (ChangeEntryAttributes(path, choices) != 0) notChanged.Note(step->path);
      });
  }
}

AttributeChoices ChoicesOf(const FileData& file) {
  const auto has = [&](std::uint8_t bit) {
    return file.Attr & bit ? AttributeChoices::Set : AttributeChoices::Clear;
  };
  return {.archive = has(attr::kArchive),
          .readOnly = has(attr::kReadOnly),
          .hidden = has(attr::kHidden),
          .system = has(attr::kSystem),
          .dateTime = HasDate(file.DateTime) ? file.DateTime : CurrentDosTime()};
}

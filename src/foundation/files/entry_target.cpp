#include "foundation/files/entry_target.h"

#include <algorithm>

#include "foundation/files/make_and_erase.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "platform/files/entry.h"
#include "platform/files/links.h"
#include "platform/paths.h"

namespace {

// The parts that name something, each as `spell` gives it, joined by backslashes.
std::string Cleaned(std::string_view name, bool backslashSeparates, std::string (*spell)(std::string_view)) {
  std::string clean;
  clean.reserve(name.size());
  for (std::size_t begin = 0, end = 0; begin < name.size(); begin = ++end) {
    while (end < name.size() && name[end] != '/' && (name[end] != '\\' || !backslashSeparates)) ++end;
    const std::string_view part = name.substr(begin, end - begin);
    const bool drive = backslashSeparates && begin == 0 && part.size() == 2 && HasDrive(part);
    if (part.empty() || part == "." || part == ".." || drive) continue;
    if (!clean.empty()) clean += '\\';
    clean += spell(part);
  }
  return clean;
}

// NameFromHost, but a name that is in the program's spelling already stays as it is.
std::string Respelled(std::string_view part) {
  return NameFromHost(NameToHost(part));
}

}  // namespace

std::string CleanEntryName(std::string_view stored, bool backslashSeparates) {
  return Cleaned(stored.substr(0, stored.find('\0')), backslashSeparates, NameFromHost);
}

std::string PlainName(std::string_view name) {
  std::string plain = NameToHost(name);
  const auto refused = [](unsigned char c) {
    return c < ' ' || std::string_view("\\:*?\"<>|").find(c) != std::string_view::npos;
  };
  std::ranges::replace_if(plain, refused, '_');
  if (plain.ends_with('.') || plain.ends_with(' ')) plain.back() = '_';
  return NameFromHost(plain);
}

bool WantsToFollow(OperationHost& host, const std::string& link) {
  host.Beep(BeepKind::Question);
  return host.Box({.text = FormatText(text::kWriteBehindLink, ShortPath(link), ShortPath(BehindLinks(link))),
                   .buttons = BoxButtons::YesNo,
                   .icon = BoxIcon::Question,
                   .defaultButton = 2}) == kYes;
}

IoError EntryTargets::Make(std::string_view folder, std::string_view name, Kind kind, EntryTarget& target) {
  const std::string top = AddBackslash(folder), clean = Cleaned(name, true, Respelled);
  target = {.path = top + clean};
  if (clean.empty()) return io::kBadName;
  const std::string wanted = kind == kFolder ? target.path + '\\' : std::string(FolderOf(target.path));

  std::size_t stood = wanted.npos;
  auto known = folders_.find(wanted);
  if (known == folders_.end()) {
    known = folders_.find(top);
    if (known == folders_.end()) {
      Entry entry;
      const bool isNew = Stat(top, entry) != 0;
      if (IoError error = ForceCreateDir(top)) return error;
      known = folders_.emplace(top, Folder{top, isNew}).first;
      if (isNew) stood = 0;
    }
    for (std::size_t at = top.size(); at < wanted.size();) {
      const std::size_t end = wanted.find('\\', at);
      const Folder& parent = known->second;
      std::string path = wanted.substr(0, end + 1);
      known = folders_.find(path);
      if (known == folders_.end()) {
        Folder next;
        if (IoError error = Enter(parent, std::string_view(wanted).substr(at, end - at), next, target.told))
          return error;
        if (next.isNew) stood = std::min(stood, parent.path.size());
        known = folders_.emplace(std::move(path), std::move(next)).first;
      }
      at = end + 1;
    }
  }
  const Folder& found = known->second;
  if (kind == kFolder)
    target = {.path = std::string(DelBackslash(found.path)), .made = found.isNew, .stood = stood};
  else
    target = {.path = found.path + std::string(NameOf(clean)), .inNewFolder = found.isNew, .stood = stood};
  return 0;
}

IoError EntryTargets::Enter(const Folder& parent, std::string_view name, Folder& folder, bool& told) {
  const std::string path = parent.path + std::string(name);
  Entry entry;
  IoError error = Stat(path, entry);
  const bool isNew = error == io::kNotFound;
  if (isNew) error = ForceCreateDir(path);
  // The parent exists, so kNoPath means a name that the volume cannot hold: exFAT through FUSE reports it so.
  const bool badName = error == io::kBadName || error == io::kNoPath;
  if (badName && PlainName(name) != name) return Enter(parent, PlainName(name), folder, told);
  if (error) return error;
  if (!isNew && !entry.IsFolder()) return io::kNoPath;
  if (!isNew && entry.link && !MayFollow(path, entry, told)) return io::kDenied;
  folder = {path + '\\', isNew, parent.behindLink || (!isNew && entry.link)};
  foldersBehindLinks_ |= folder.behindLink;
  return 0;
}

// Whether a link on the way may be followed: only one that existed before and still leads to the same folder.
// A new link can redirect an old one that leads through it.
bool EntryTargets::MayFollow(const std::string& path, Entry link, bool& told) {
  OldLink& old = oldLinks_[path];
  const auto isOld = [&] { return old.destination == std::pair(link.volume, link.inode); };
  while (!linksMade_ && !isOld()) {
    old = {{link.volume, link.inode}, IsWanted(path)};
    (void)Stat(path, link);  // during the question it may have been changed
  }
  told = isOld() && !old.wanted && host_;
  return isOld() && old.wanted;
}

bool EntryTargets::IsWanted(const std::string& link) {
  if (!host_ || (beforeQuestion && !beforeQuestion())) return false;
  if (IsLinkOfAnotherUser(link))
    return Warn(*host_, FormatText(text::kMadeByAnotherUser, ShortPath(link))), false;
  return WantsToFollow(*host_, link);
}

bool EntryTargets::MayEnter(const std::string& path) {
  const std::string itself(DelBackslash(path));
  Entry entry;
  return Stat(itself, entry) != 0 || !entry.link || IsWanted(itself);
}

void EntryTargets::LinkMade() {
  linksMade_ = true;
  if (std::exchange(foldersBehindLinks_, false))
    std::erase_if(folders_, [](const auto& folder) { return folder.second.behindLink; });
}

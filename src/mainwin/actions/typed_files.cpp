#include "mainwin/actions/typed_files.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <vector>

#include "fileops/job/typed_names.h"
#include "fileops/shell/shell_folders.h"
#include "foundation/files/look_up.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "mainwin/actions/command_words.h"
#include "panels/read_folder.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {

constexpr std::string_view kWildcards = "*?";

class TypedWord {
 public:
  TypedWord(std::string_view word, const std::string& folder, const std::string& other)
      : text_(Unquoted(word)), quoted_(text_.size() != word.size()), folder_(folder), other_(other) {
    name_ = std::max(text_.find_last_of("\\/") + 1, HasDrive(text_) ? std::size_t{2} : 0);  // npos + 1 is 0
  }

  bool IsSwitch() const { return !quoted_ && text_.size() == 2 && text_[0] == '/' && IsLetter(text_[1]); }
  bool IsMask() const { return !quoted_ && text_.find_first_of(kWildcards, name_) != text_.npos; }
  bool IsName() const { return name_ == 0; }  // without a path

  std::string Path() const { return PathOf(text_); }
  std::string Folder() const { return name_ == 0 ? folder_ : PathOf(text_.substr(0, name_)); }
  std::string Name() const {
    return IsMask() ? WithAllCharacters(text_.substr(name_), kWildcards) : std::string(NameOf(Path()));
  }

  std::string Target() const {
    if (IsMask()) return AddBackslash(Folder()) + Name();
    return name_ == text_.size() ? AddBackslash(Path()) : Path();
  }

  // What a mask takes; hidden files only when it begins as they do.
  IoError FindAll(std::vector<std::string>& paths) const {
    const Mask mask(text_.substr(name_));
    const std::string folder = AddBackslash(Folder());
    DirReader reader;
    IoError error = reader.Open(folder);
    for (Entry entry; !error && !(error = reader.Next(entry));) {
      const bool hidden = entry.attr & attr::kHidden && text_[name_] != '.';
      if (!entry.IsFolder() && !hidden && mask.Matches(FoldedName(entry.name)))
        paths.push_back(folder + entry.name);
    }
    std::ranges::sort(paths);
    if (error != io::kNoMoreFiles) return error;
    return paths.empty() ? io::kNotFound : 0;
  }

 private:
  std::string PathOf(const std::string& text) const {
    const std::string typed = quoted_ && text.starts_with('~') ? ".\\" + text : text;
    const std::size_t drive = HasDrive(typed) ? 2 : 0;
    return ExpandPanelPath(typed.substr(0, drive) + SpellTypedNames(typed.substr(drive)), folder_, other_);
  }

  std::string text_;
  bool quoted_;
  std::size_t name_;
  const std::string &folder_, &other_;
};

}  // namespace

TypedFiles FindTypedFiles(std::string_view command, std::string_view line, const std::string& folder,
                          const std::string& other) {
  std::vector<TypedWord> words;
  for (Words split = SplitLine(line); !split.first.empty(); split = SplitLine(split.rest))
    if (TypedWord word(split.first, folder, other); !word.IsSwitch()) words.push_back(std::move(word));

  const bool deletes = command == "del", renames = command == "ren";
  TypedFiles found{.order = {.call = deletes ? FileCall::Delete : FileCall::CopyFiles,
                             .operation = renames ? OperationKind::Move : OperationKind::Copy,
                             .target = folder,
                             .typed = true}};
  if (renames && words.size() < 2) return found;  // a new name is missing
  std::optional<TypedWord> target;
  if (!deletes && words.size() > 1) {
    target.emplace(words.back());
    words.pop_back();
    found.order.target = target->Target();
  }
  std::vector<std::string> paths;
  for (const TypedWord& word : words) {
    Entry entry;
    found.error = word.IsMask() ? word.FindAll(paths) : StatItself(word.Path(), entry);
    if (found.error) {
      found.missing = word.Target();
      return found;
    }
    if (!word.IsMask()) paths.push_back(word.Path());
  }
  for (const std::string& path : paths) found.order.entries.push_back(shell::EntryAt(path));
  // A new name alone leaves each file in its folder.
  if (renames && target && target->IsName() && !paths.empty())
    found.order.target = target->IsMask() && paths.size() > 1
                             ? target->Name()
                             : std::string(FolderOf(paths[0])) + target->Name();
  return found;
}

#include "tools/rename/renamer.h"

#include "fileops/job/operation.h"
#include "foundation/text/path_text.h"
#include "foundation/work/warn.h"
#include "panels/write_errors.h"
#include "platform/files/entry.h"
#include "platform/unicode.h"

namespace tools {

Renamer::Renamer(const Location& place, std::vector<RenameRow>& rows, const std::vector<std::string>& names,
                 OperationHost& host)
    : place_(place), local_(place.Kind() == PlaceKind::Folder), rows_(rows), host_(host) {
  for (std::size_t row = 0; row < rows.size(); ++row) byPath_.emplace(FoldCase(rows[row].entry.Name), row);
  if (!local_)
    for (const std::string& name : names) taken_.insert(place.PathOf(name));
}

Renamer::~Renamer() {
  SaveCommentsBelow("");
}

bool Renamer::Begin(Progress& progress) {
  renames_ = ProviderOf(place_.Kind())->BeginRenames(place_, progress, host_);
  return renames_ != nullptr;
}

IoError Renamer::Rename(FileData entry, const std::string& newName) {
  const std::string folder(FolderOf(entry.Name)), name(NameOf(entry.Name)), target = folder + newName;
  if (taken_.contains(target)) return io::kAlreadyExists;
  if (entry.IsDir()) SaveCommentsBelow(AddPathDelim(entry.Name));
  FileComments* comments =
      local_ && CommentsTravel() ? &comments_.try_emplace(folder, folder).first->second : nullptr;
  const std::string comment = comments ? comments->Get(name) : "";

  if (const IoError error = renames_->Rename(entry, newName)) return error;

  if (!comment.empty()) {
    comments->Copy(*comments, name, newName);
    if (comments->Get(newName) == comment) comments->Set(name, "");
  }
  if (!local_) {
    taken_.erase(entry.Name);
    taken_.insert(target);
  }
  Follow(entry.Name, target, entry.IsDir());
  changes.push_back({entry.Name, target});
  return 0;
}

void Renamer::Follow(const std::string& from, const std::string& to, bool folder) {
  std::vector<std::size_t> moved;
  const auto takeOut = [&](const std::string& text, bool asBeginning) {
    const auto fits = [&](const std::string& path, const std::string& wanted) {
      return asBeginning ? path.starts_with(wanted) : path == wanted;
    };
    const std::string key = FoldCase(text);
    for (auto each = byPath_.lower_bound(key); each != byPath_.end() && fits(each->first, key);) {
      const bool meant = fits(rows_[each->second].entry.Name, text);
      if (meant) moved.push_back(each->second);
      each = meant ? byPath_.erase(each) : std::next(each);
    }
  };
  takeOut(from, false);
  if (folder) takeOut(AddPathDelim(from), true);
  for (const std::size_t row : moved)
    byPath_.emplace(FoldCase(rows_[row].entry.Name.replace(0, from.size(), to)), row);
}

std::optional<std::size_t> Renamer::RowAt(const std::string& path) const {
  const auto [first, end] = byPath_.equal_range(FoldCase(path));
  for (auto each = first; each != end; ++each)
    if (rows_[each->second].entry.Name == path) return each->second;
  for (auto each = first; local_ && each != end; ++each)  // on a volume that ignores case
    if (SameEntry(rows_[each->second].entry.Name, path)) return each->second;
  return std::nullopt;
}

void Renamer::SaveCommentsBelow(const std::string& folder) {
  for (auto each = comments_.lower_bound(folder); each != comments_.end() && each->first.starts_with(folder);
       each = comments_.erase(each))
    if (const IoError error = each->second.Save()) Warn(host_, UnwrittenText(error, each->second.File()));
}

}  // namespace tools

#include "platform/files/folder_mark.h"

#include <random>

#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/files/new_file.h"

FolderMark::FolderMark(std::string_view folder, Kind kind) : kind_(kind) {
  std::random_device chance;
  const std::string name = HiddenNameWith(std::uniform_int_distribution<std::uint64_t>()(chance));
  path_ = std::string(folder) + "\\" + name;
  File file;
  const IoError error = kind == Kind::Folder ? MakeDir(path_.Reach(), 0700)
                                             : file.Open(path_.Reach(), Access::Write, How::CreateNew, 0600);
  // Not empty: a caching mount (rclone) uploads an empty file only some time after it was closed, and would
  // bring a deleted mark back.
  if (file.IsOpen()) (void)file.Write("\n", 1);
  if (!error) name_ = name;
}

FolderMark::~FolderMark() {
  if (!name_.empty()) (void)(kind_ == Kind::Folder ? RemoveDir(path_.Reach()) : Remove(path_.Reach(), true));
}

IoError FolderMark::LookIn(std::string_view folder) const {
  Entry entry;
  return name_.empty() ? io::kDenied : StatItself(std::string(folder) + "\\" + name_, entry);
}

std::optional<bool> FolderMark::GoesAlsoFrom(std::string_view folder) {
  if (name_.empty()) return false;
  const HeldPath there(std::string(folder) + "\\" + name_);
  if (IoError error = MakeDir(there.Reach(), 0700)) return error == io::kAlreadyExists;
  if (RemoveDir(path_.Reach()) == 0) name_.clear();
  const IoError error = RemoveDir(there.Reach());
  return !error || error == io::kNotFound ? std::optional(error != 0) : std::nullopt;
}

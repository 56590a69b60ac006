#include "panels/read_folder.h"

#include <algorithm>
#include <set>

#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/settings.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/model/file_comments.h"
#include "panels/model/match_file.h"
#include "panels/model/shell_place.h"
#include "panels/place_provider.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/desktop/network.h"
#include "platform/drives/volumes.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {

bool SameDrive(std::string_view a, std::string_view b) {
  return a.size() > 1 && b.size() > 1 && a[1] == ':' && SameNoCase(a.substr(0, 2), b.substr(0, 2));
}

// Removes the parts that consist of dots alone, each with the levels that it goes up.
std::string WithoutDots(std::string_view path) {
  std::string_view root = CutToRoot(path);
  std::vector<std::string_view> parts;
  for (std::string_view part : Split(path.substr(root.size()), '\\')) {
    std::string_view dots = part.starts_with(' ') ? part.substr(1) : part;
    if (part.empty()) continue;
    if (dots.empty() || dots.find_first_not_of('.') != std::string_view::npos)
      parts.push_back(part);
    else
      parts.resize(parts.size() - std::min(parts.size(), dots.size() - 1));
  }
  std::string full(root);
  for (std::string_view part : parts) full = AddBackslash(full).append(part);
  return full;
}

class FolderReader {
 public:
  FolderReader(const FolderRequest& request, OperationHost& host, Progress& progress)
      : request_(request), host_(host), stop_(progress.StopToken()), branchView_(request.branchView) {}

  FolderAnswer Read() {
    path_ = ExpandPanelPath(request_.path, request_.current, request_.other);
    IoError error = Open();
    if (error && ConnectPlace(host_, path_)) {
      host_.Tell({.id = UM_REREADPANELS, .a = kRereadDriveBars});
      error = Open();
    }
    if (error && request_.quiet) return {};
    if (error && FindArchive()) return std::move(answer_);
    if (error) error = OpenNext(error);
    if (error && CameFromOtherKind()) return {};
    if (error) return {.outcome = FolderAnswer::NoDrive, .listing = {}};
    if (!SameNoCase(CutToRoot(AddBackslash(path_)), CutToRoot(AddBackslash(request_.current)))) {
      branchView_ = false;
      if (path_[1] == ':') host_.Tell({.id = UM_REREADPANELS, .a = kRereadDriveBars});
    }
    List();
    if (request_.comments) AddComments();
    answer_.outcome = FolderAnswer::Listed;
    answer_.listing.place.path = path_;
    answer_.listing.branchView = branchView_;
    return std::move(answer_);
  }

 private:
  // The listing gets the very text that was opened, so it must name one place for everybody: a bare "e:"
  // would mean whatever folder is current there.
  IoError Open() {
    if (path_.size() >= 2 && path_[1] == ':') {
      path_[0] = LowerAscii(path_[0]);
      if (path_.size() == 2) path_ += '\\';
    }
    return reader_.Open(path_);
  }

  // The folder as the host spells it, or when there is none the nearest parent that can be read, or another
  // drive.
  IoError OpenNext(IoError error) {
    std::string spelled = path_;
    if (error != io::kDenied && ChangeDirCheckReady(spelled, stop_) == 0) {
      path_ = spelled;
      if (Open() == 0) return 0;
    }
    branchView_ = false;
    std::string wanted = path_;
    while (!IsRootPath(path_) && !IsUncServer(path_)) {
      path_ = RemoveLastPathPart(path_);
      if (Open() == 0) {
        if (error == io::kDenied) TellNotOpened(host_, wanted, error);
        return 0;
      }
    }
    path_ = wanted;
    return AskForDrive();
  }

  IoError AskForDrive() {
    host_.Beep(BeepKind::Default);
    Question question;
    question.proposedDrive = path_[0];
    for (const Drive& drive : Drives())
      if (IsDriveAllowed(drive.letter)) question.drives += drive.letter;
    const std::string& letters = question.drives;
    while (!letters.empty()) {
      const int button = host_.Ask(question) - kFirstAnswer;
      if (button < 0 || button >= std::ssize(letters)) break;
      path_ = std::string(1, letters[static_cast<std::size_t>(button)]) + ":\\";
      if (ChangeDirCheckReady(path_, stop_) == 0 && Open() == 0) return 0;
    }
    if (CameFromOtherKind()) return io::kNoPath;
    path_ = request_.current;
    if (!path_.empty() && Open() == 0) return 0;
    path_ = "c:\\";
    return IsDriveAllowed('c') ? Open() : io::kNoPath;
  }

  // The panel shows a server, a shell folder or an archive, and can stay there.
  bool CameFromOtherKind() const {
    const PlaceKind kind = KindOfPath(request_.current);
    if (kind != PlaceKind::Folder) return kind != PlaceKind::None;
    return !request_.shownArchive.empty() && PathExists(request_.shownArchive);
  }

  // An archive named as if it were a folder, with or without a folder in it.
  bool FindArchive() {
    if (IsRootPath(path_)) return false;
    const std::string& shown = request_.shownArchive;
    std::string_view file = DelBackslash(path_);
    if (!shown.empty() && path_.starts_with(shown) &&
        (path_.size() == shown.size() || path_[shown.size()] == '\\'))
      file = shown;
    Entry entry;
    bool isFile = Stat(file, entry) == 0 && !entry.IsFolder();
    if (!isFile && CurrentSettings()->zipMagic) return false;
    const std::optional<Location> archive = RecognisePlace(file);
    if (!archive) return false;
    answer_.outcome = FolderAnswer::Archive;
    answer_.listing.place = InArchive(
        file, std::string_view(path_).substr(std::min(path_.size(), file.size() + 1)), archive->archiveType);
    return true;
  }

  void List() {
    matcher_ = CreateMatcherFromFilter(request_.mask);
    masks_ = MaskList(request_.mask);
    Volume volume;
    knowsPrograms_ = VolumeOf(path_, volume) == 0 && volume.keepsTimesAndRights;
    if (volume.NumbersLast()) (void)Stat(path_, answer_.listing.folder);
    bool root = IsRootPath(path_) && path_.size() == 3;
    bool showParent = !root || CurrentSettings()->showParentDirInRoot;
    bool hasParent = false;
    if (!branchView_) answer_.listing.items.reserve(reader_.Count());
    Entry entry;
    IoError error;
    while (!(error = reader_.Next(entry)) && !stop_.stop_requested()) {
      if (entry.name == ".") continue;
      if (entry.name == "..") {
        if (showParent) AddParent(entry);
        hasParent = true;
      } else if (IsShown(entry) && Takes(entry)) {
        if (branchView_ && entry.IsFolder())
          AddBranch(entry);
        else
          Add(Describe(entry, std::move(entry.name)));
      }
    }
    if (!hasParent && showParent) {
      entry = {};
      bool known = Stat(path_, entry) == 0;
      AddParent(entry);
      if (!known) answer_.listing.items.back()->DateTime = kNoDate;
    }
    MarkSharedFolders();
    answer_.listing.error = stop_.stop_requested() ? io::kAborted : error == io::kNoMoreFiles ? 0 : error;
    if (answer_.listing.error && !stop_.stop_requested()) host_.Beep(BeepKind::Error);
  }

  void MarkSharedFolders() {
    const auto shares = UserShares();
    if (shares->empty() || MainSettings().GetInt("Configuration", "TestIfSharedDir", 1) <= 0) return;
    std::set<std::string, std::less<>> names;
    for (const UserShare& share : *shares)
      if (SameFile(FolderOf(share.folder), path_)) names.emplace(NameOf(share.folder));
    for (const FileItemPtr& item : answer_.listing.items)
      if (item->IsDir() && names.contains(item->Name)) item->Flags |= flag::kShared;
  }

  bool IsShown(const Entry& entry) const {
    return showHidden_ || !(entry.attr & (attr::kHidden | attr::kSystem));
  }

  bool Takes(const Entry& entry) const {
    if (entry.IsFolder() && !branchView_) return true;
    if (entry.IsFolder() && entry.link) return false;
    if (matcher_) return !entry.IsFolder() || matcher_->MatchDirName(entry.name);
    return masks_.Matches(entry.name, entry.IsFolder()) || (request_.programs && IsProgramFile(entry));
  }

  bool IsProgramFile(const Entry& entry) const {
    constexpr std::uint32_t kType = 0170000, kRegularFile = 0100000, kExecute = 0111;
    return knowsPrograms_ && (entry.mode & kType) == kRegularFile && (entry.mode & kExecute);
  }

  // A branch view shows files of many folders, one after the other.
  void AddComments() {
    std::string folder;
    std::optional<FileComments> comments;
    for (const FileItemPtr& item : answer_.listing.items) {
      if (stop_.stop_requested()) return;
      const std::string_view name = item->LastPart(), within = FolderOf(item->Name);
      if (!comments || within != folder) comments.emplace(AddBackslash(path_) + (folder = within));
      item->Comment = std::make_unique<std::string>(item->IsParent() ? "" : comments->Shown(name));
    }
  }

  void AddBranch(const Entry& folder) {
    const std::string start = AddBackslash(path_);
    const bool wholeDrive = IsRootPath(path_);
    Volume volume;
    if (wholeDrive && VolumeOf(start + folder.name, volume) == 0 && volume.isVirtual) return;
    TreeWalk walk(start + folder.name, {.stop = stop_, .wholeDrive = wholeDrive});
    while (const TreeStep* step = walk.Next()) {
      if (step->kind == TreeStep::Folder && step->depth > 0 && !(IsShown(step->entry) && Takes(step->entry)))
        walk.SkipFolder();
      if (step->kind == TreeStep::File && !step->entry.IsFolder() && IsShown(step->entry) &&
          Takes(step->entry))
        Add(Describe(step->entry, step->path.substr(start.size())));
    }
  }

  void AddParent(Entry& folder) {
    folder.attr |= attr::kFolder;
    FileData parent = Describe(folder, "..");
    parent.Flags = 0;
    Append(std::move(parent));
  }

  FileData Describe(const Entry& entry, std::string name) const {
    bool folder = entry.IsFolder();
    return {.Name = std::move(name),
            .Size = folder ? 0 : static_cast<std::int64_t>(entry.size),
            .DateTime = FileTimeToPacked(accessTime_ && !folder ? entry.accessed : entry.modified),
            .Flags = (entry.link ? flag::kLink : 0) | (IsProgramFile(entry) ? flag::kExecutable : 0),
            .Attr = entry.attr};
  }

  void Add(FileData data) {
    auto contents = [&] { return AddBackslash(path_) + data.Name; };
    auto stopped = [&] { return stop_.stop_requested(); };
    if (matcher_ && !data.IsDir() && !matcher_->Match(data, {.get = contents, .stop = stopped})) return;
    data.Seq = ++taken_;
    Append(std::move(data));
  }

  void Append(FileData data) {
    std::vector<FileItemPtr>& items = answer_.listing.items;
    items.push_back(std::make_unique<tfileitem>(std::move(data)));
    items.back()->Place = static_cast<std::uint32_t>(items.size() - 1);
  }

  const FolderRequest& request_;
  OperationHost& host_;
  std::stop_token stop_;
  std::string path_;
  DirReader reader_;
  FolderAnswer answer_;
  bool branchView_;
  std::unique_ptr<TMatchFile> matcher_;  // for masks that name a saved search or are regular expressions
  MaskList masks_;
  bool knowsPrograms_ = false;
  bool showHidden_ = CurrentSettings()->showHiddenSystem, accessTime_ = CurrentSettings()->accessTime;
  std::int64_t taken_ = 0;
};

}  // namespace

FolderAnswer ReadPanelFolder(const FolderRequest& request, OperationHost& host, Progress& progress) {
  return FolderReader(request, host, progress).Read();
}

void TellNotOpened(OperationHost& host, std::string_view path, IoError error) {
  const std::string shown = DisplayName(path);
  Warn(host, error == io::kDenied ? AccessDeniedText(shown, true) : TextAbout(text::kNotFound, shown));
}

std::string RemoveLastPathPart(std::string_view path) {
  std::string_view root = CutToRoot(path);
  if (path.size() <= root.size()) return std::string(path);
  path = DelPathDelim(path);
  std::string_view folder = FolderOf(path);
  return std::string(folder.size() <= root.size() ? root : DelPathDelim(folder));
}

std::string ExpandPanelPath(std::string_view typed, std::string_view current, std::string_view other) {
  std::string path = TypedPath(typed);
  std::replace(path.begin(), path.end(), '/', '\\');
  bool drive = path.size() > 1 && path[1] == ':';
  if (path.size() == 2 && drive) {
    if (CurrentSettings()->alwaysToRoot) return path + "\\";
    path = SameDrive(other, path) ? other : SameDrive(current, path) ? current : GetDriveDir(path[0]);
    if (path.size() == 2) path += '\\';  // that panel is in the root
  } else if (drive && path[2] != '\\') {
    path.insert(2, "\\");
  } else if (!drive && !IsUncPath(path)) {
    bool fromRoot = path.starts_with('\\');
    std::string start(fromRoot ? CutToRoot(IsAbsolutePath(current) ? current : CurrentDir()) : current);
    path = AddBackslash(start) + path.substr(fromRoot ? 1 : 0);
  }
  return WithoutDots(path);
}

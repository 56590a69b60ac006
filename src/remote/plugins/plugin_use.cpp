#include "remote/plugins/plugin_use.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "foundation/settings.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "foundation/text/unix_time.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "remote/plugins/plugin_host.h"
#include "remote/plugins/plugin_path.h"

namespace fsplugin {
namespace {

constexpr std::size_t kMostEntries = 5'000'000;  // a listing without end must not take all memory
constexpr int kLargestIcon = 256;

// For a path that the plug-in may write to, with room for one that miscounts.
struct PathBuffer {
  explicit PathBuffer(std::string_view path) { path.copy(bytes, FS_PATH_SIZE - 1); }
  std::string Text() const { return {bytes, strnlen(bytes, FS_PATH_SIZE - 1)}; }
  char bytes[2 * FS_PATH_SIZE] = {};
};

struct Answer {
  std::int32_t result;
  std::string path;
};

std::optional<std::string> LocalPathFor(std::string_view local) {
  std::string path = HostPath(local);
  return path.empty() || path.size() >= FS_PATH_SIZE ? std::nullopt : std::optional(std::move(path));
}

DosTime TimeFromPlugin(FsTime time) {
  if (time.high == FS_NO_DATE_HIGH && time.low == FS_NO_DATE_LOW) return kNoDate;
  if (time.high == FS_NO_DATE_HIGH && time.low == FS_UNKNOWN_DATE_LOW) return kDateUnknown;
  if (time.high == 0 && time.low == 0) return kNoDate;  // it was not filled in
  const std::uint64_t seconds = (std::uint64_t{time.high} << 32 | time.low) / FS_TICKS_PER_SECOND;
  constexpr std::int64_t kLatest = 9'000'000'000, kNanoseconds = 1'000'000'000;
  return FileTimeToPacked(std::clamp<std::int64_t>(seconds - FS_SECONDS_TO_1970, 0, kLatest) * kNanoseconds);
}

FsTime TimeForPlugin(DosTime time) {
  if (!HasDate(time)) return {FS_NO_DATE_LOW, FS_NO_DATE_HIGH};
  const std::uint64_t ticks = PackedToFileTime(time) / 100 + FS_SECONDS_TO_1970 * FS_TICKS_PER_SECOND;
  return {static_cast<std::uint32_t>(ticks), static_cast<std::uint32_t>(ticks >> 32)};
}

TFsRemoteInfo FillFsRemoteInfo(const FileData& entry) {
  const auto size = static_cast<std::uint64_t>(entry.Size);
  return {static_cast<std::uint32_t>(size), static_cast<std::uint32_t>(size >> 32),
          TimeForPlugin(entry.DateTime), entry.Attr};
}

std::int32_t Bits(CopyFlags flags) {
  return flags.overwrite * FS_COPY_OVERWRITE | flags.resume * FS_COPY_RESUME | flags.move * FS_COPY_MOVE |
         flags.existsSameCase * FS_COPY_EXISTS_SAME_CASE | flags.existsOtherCase * FS_COPY_EXISTS_OTHER_CASE;
}

void AddEntry(const FsFindData& found, PluginListing& listing) {
  constexpr std::uint16_t kTypeBits = 0xF000, kLinkType = 0xA000;
  const std::string_view name(found.name, strnlen(found.name, FS_PATH_SIZE - 1));
  if (IsDotDir(name)) return;
  if (name.empty() || name.find('\\') != name.npos) {
    listing.complete = false;
    return;
  }
  FileData& entry = listing.entries.emplace_back();
  entry.Name = NameFromPlugin(name);
  entry.Attr = static_cast<std::uint8_t>(found.attributes);
  const auto size = static_cast<std::int64_t>(std::uint64_t{found.sizeHigh} << 32 | found.sizeLow);
  entry.Size = entry.IsDir() ? 0 : size < 0 ? kSizeUnknown : size;
  entry.Seq = std::ssize(listing.entries);
  entry.DateTime = TimeFromPlugin(found.writeTime);
  if (!(found.attributes & FS_HAS_UNIX_MODE)) return;
  entry.UnixMode = static_cast<std::uint16_t>(found.reserved0);
  entry.Flags = flag::kModeValid | ((entry.UnixMode & kTypeBits) == kLinkType ? flag::kLink : 0);
}

bool ReadEntries(const EntryPoints& functions, FsHandle find, FsFindData& found, PluginListing& listing,
                 const std::stop_token& stop) {
  for (std::size_t count = 0; count < kMostEntries && !stop.stop_requested(); ++count) {
    AddEntry(found, listing);
    found = {};
    if (!functions.FsFindNext(find, &found)) return true;
  }
  return false;
}

std::optional<PluginListing> ReadDirectory(const EntryPoints& functions, const std::string& folder,
                                           const std::stop_token& stop) {
  PluginListing listing;
  FsFindData found{};
  ClearLibraryError();
  const FsHandle find = functions.FsFindFirst(folder.c_str(), &found);
  if (find == FS_INVALID_HANDLE)
    return LibraryError() == FS_NO_MORE_FILES ? std::optional(listing) : std::nullopt;
  bool whole = false;
  std::exception_ptr failure;
  try {
    whole = ReadEntries(functions, find, found, listing, stop);
  } catch (...) {
    failure = std::current_exception();
  }
  functions.FsFindClose(find);
  if (failure) std::rethrow_exception(failure);
  return whole ? std::optional(std::move(listing)) : std::nullopt;
}

std::optional<CustomIcon> CopyOf(const FsIcon* icon, std::string name) {
  const auto sound = [](int pixels) { return pixels > 0 && pixels <= kLargestIcon; };
  if (!icon || !icon->pixels || !sound(icon->width) || !sound(icon->height)) return std::nullopt;
  return CustomIcon{
      std::move(name), icon->width, icon->height, {icon->pixels, icon->pixels + icon->width * icon->height}};
}

std::optional<CustomIcon> ExtractIcon(const EntryPoints& functions, const std::string& path, int flags) {
  PathBuffer name(path);
  FsIcon* icon = nullptr;
  const int answer = functions.FsExtractCustomIcon(name.bytes, flags, &icon);
  if (answer == FS_ICON_DELAYED && !(flags & FS_ICON_BACKGROUND))
    return ExtractIcon(functions, path, flags | FS_ICON_BACKGROUND);
  if (answer != FS_ICON_GIVEN && answer != FS_ICON_GIVEN_FREE) return std::nullopt;
  std::optional<CustomIcon> copy = CopyOf(icon, name.Text());
  if (answer == FS_ICON_GIVEN_FREE) std::free(icon);
  return copy;
}

// Where FS_EXECUTE_GO_TO leads.
std::string PlaceNamed(const std::string& answer, std::string_view root) {
  if (answer.starts_with('/')) return ProgramPath(answer);
  if (IsUncPath(answer) || (answer.size() > 1 && answer[1] == ':')) return answer;
  return PathFromPlugin(root, answer);
}

}  // namespace

bool IsCut(std::int64_t size, const FileData& source) {
  if (size < 0 || size >= source.Size || (source.Flags & flag::kLink)) return false;
  const auto settings = CurrentSettings();
  const bool asText = settings->transferMode == "A" ||
                      (settings->transferMode == "X" && MaskList(settings->ascii).Matches(source.Name));
  return !asText || size < source.Size / 2;  // each line end may lose one of its two bytes
}

PluginUse::PluginUse(std::string_view path, Progress& progress, OperationHost* host)
    : caller{progress, host, {}, PluginNameOf(path), std::make_shared<std::string>()},
      library_(InitFsPlugin(caller)) {}

std::string PluginUse::WithReason(std::string text) {
  const std::string reason = std::exchange(*caller.error, {});
  return reason.empty() ? text : text + "\r" + reason;
}

template <class Body>
auto PluginUse::Call(Body body) -> std::optional<decltype(body(EntryPoints()))> {
  lastEnd_ = CallEnd::Returned;
  if (!GoOn() && !callsAfterCancel) return std::nullopt;
  const auto result = std::make_shared<decltype(Call(body))>();
  lastEnd_ = library_->Run(caller, [result, body = std::move(body)](const EntryPoints& functions) {
    result->emplace(body(functions));
  });
  if (lastEnd_ != CallEnd::Returned) return std::nullopt;
  return std::move(*result);
}

template <class Function, class... Rest>
bool PluginUse::Change(Function EntryPoints::*function, std::string_view path, Rest... rest) {
  const auto remote = FsPluginRemotePath(path);
  return remote && Functions().*function && Call([=](const EntryPoints& functions) {
                                              return (functions.*function)(remote->c_str(), rest...);
                                            }).value_or(0);
}

FileResult PluginUse::ResultOf(std::optional<std::int32_t> answer) const {
  if (answer == FS_FILE_OK) return FileResult::Done;
  if (answer == FS_FILE_ABORTED || !GoOn()) return FileResult::Aborted;
  if (answer == FS_FILE_EXISTS) return FileResult::Exists;
  return answer == FS_FILE_EXISTS_RESUME ? FileResult::Resumable : FileResult::Failed;
}

std::optional<PluginListing> PluginUse::List(std::string_view folder) {
  const auto remote = FsPluginRemotePath(folder);
  if (!remote) return std::nullopt;
  auto listing = Call([remote, stop = caller.progress.StopToken()](const EntryPoints& functions) {
    return ReadDirectory(functions, *remote, stop);
  });
  if (!listing || !GoOn()) return std::nullopt;  // a cancelled listing ends like a complete one
  return std::move(*listing);
}

std::optional<FileData> PluginUse::LookAt(std::string_view path) {
  for (PluginListing listing = List(FolderOf(path)).value_or(PluginListing());
       FileData & entry : listing.entries)
    if (entry.Name == NameOf(path)) return std::move(entry);
  return std::nullopt;
}

FileResult PluginUse::Get(std::string_view path, const FileData& entry, std::string_view local,
                          CopyFlags flags) {
  const auto from = FsPluginRemotePath(path), to = LocalPathFor(local);
  if (!from || !to || !Functions().FsGetFile) return FileResult::Failed;
  const FileResult result = ResultOf(Call([=, info = FillFsRemoteInfo(entry)](const EntryPoints& functions) {
    return functions.FsGetFile(from->c_str(), PathBuffer(*to).bytes, Bits(flags), &info);
  }));
  if (result != FileResult::Done) return result;
  Entry written;
  if (Stat(local, written) || !written.IsPlainFile()) return FileResult::Failed;
  const auto size = static_cast<std::int64_t>(written.size);
  // The file may have shrunk since it was listed.
  return IsCut(size, entry) && IsCut(size, LookAt(path).value_or(entry)) ? FileResult::Cut : result;
}

FileResult PluginUse::Put(std::string_view local, std::string& path, CopyFlags flags) {
  const auto from = LocalPathFor(local), to = FsPluginRemotePath(path);
  Entry source;  // in a pipe the plug-in would wait for ever
  if (!from || !to || !Functions().FsPutFile || Stat(local, source) || !source.IsPlainFile())
    return FileResult::Failed;
  const auto answer = Call([=](const EntryPoints& functions) {
    PathBuffer remote(*to);
    const std::int32_t result = functions.FsPutFile(from->c_str(), remote.bytes, Bits(flags));
    return Answer{result, remote.Text()};
  });
  if (!answer) return ResultOf(std::nullopt);
  if (answer->path != *to && !answer->path.empty()) path = PathFromPlugin(RootOf(path), answer->path);
  return ResultOf(answer->result);
}

FileResult PluginUse::RenMov(std::string_view from, const FileData& entry, std::string_view to,
                             CopyFlags flags) {
  const auto source = FsPluginRemotePath(from), target = FsPluginRemotePath(to);
  if (!source || !target || !Functions().FsRenMovFile) return FileResult::Failed;
  const FileResult result = ResultOf(Call([=, info = FillFsRemoteInfo(entry)](const EntryPoints& functions) {
    return functions.FsRenMovFile(source->c_str(), target->c_str(), flags.move, flags.overwrite, &info);
  }));
  return result == FileResult::Resumable ? FileResult::Exists : result;
}

bool PluginUse::DeleteFile(std::string_view path) {
  return Change(&EntryPoints::FsDeleteFile, path);
}

bool PluginUse::RemoveDir(std::string_view path) {
  return Change(&EntryPoints::FsRemoveDir, path);
}

bool PluginUse::MakeDir(std::string_view path) {
  return Change(&EntryPoints::FsMkDir, path);
}

bool PluginUse::SetAttributes(std::string_view path, std::uint8_t attributes) {
  return Change(&EntryPoints::FsSetAttr, path, std::int32_t{attributes});
}

bool PluginUse::SetTime(std::string_view path, DosTime time) {
  const auto remote = FsPluginRemotePath(path);
  return remote && Functions().FsSetTime &&
         Call([remote, write = TimeForPlugin(time)](const EntryPoints& functions) {
           return functions.FsSetTime(remote->c_str(), nullptr, nullptr, &write);
         }).value_or(0);
}

Executed PluginUse::Execute(std::string_view path, std::string_view verb) {
  const auto remote = FsPluginRemotePath(path);
  if (!remote || !Functions().FsExecuteFile) return {};
  const auto answer = Call([remote, verb = std::string(verb)](const EntryPoints& functions) {
    PathBuffer buffer(*remote);
    const std::int32_t result = functions.FsExecuteFile(nullptr, buffer.bytes, verb.c_str());
    return Answer{result, buffer.Text()};
  });
  if (lastEnd_ == CallEnd::Threw && caller.host)
    caller.host->Box(
        {WithReason("Exception in fsplugin.FsExecuteFile!"), "Error", BoxButtons::Ok, BoxIcon::Warning});
  if (!answer) return {};
  return {answer->result, answer->result == FS_EXECUTE_GO_TO ? PlaceNamed(answer->path, RootOf(path)) : ""};
}

std::optional<CustomIcon> PluginUse::Icon(std::string_view path, bool small) {
  auto remote = FsPluginRemotePath(path);
  if (remote && path.ends_with('\\')) *remote += '\\';
  if (!remote || remote->size() >= FS_PATH_SIZE || !Functions().FsExtractCustomIcon) return std::nullopt;
  return Call([=](const EntryPoints& functions) {
           return ExtractIcon(functions, *remote, small ? FS_ICON_SMALL : 0);
         })
      .value_or(std::nullopt);
}

StatusFrame::StatusFrame(PluginUse& plugin, std::string_view folder, int operation)
    : plugin_(plugin), operation_(operation) {
  if (plugin.Functions().FsStatusInfo && plugin.GoOn()) folder_ = FsPluginRemotePath(folder);
  Tell(FS_STATUS_START);
}

StatusFrame::~StatusFrame() {
  Tell(FS_STATUS_END);
}

void StatusFrame::Tell(int startOrEnd) {
  if (!folder_) return;
  plugin_.library_->RunSurely(
      plugin_.caller, [folder = *folder_, startOrEnd, operation = operation_](const EntryPoints& functions) {
        functions.FsStatusInfo(folder.c_str(), startOrEnd, operation);
      });
}

}  // namespace fsplugin

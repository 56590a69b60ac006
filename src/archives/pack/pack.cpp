#include "archives/pack/pack.h"

#include <new>

#include "archives/pack/gzip_writer.h"
#include "archives/pack/sources.h"
#include "archives/pack/transaction.h"
#include "archives/packers/outside_packing.h"
#include "archives/packers/packer_commands.h"
#include "archives/packers/plugin_packing.h"
#include "archives/packers/plugin_registry.h"
#include "archives/table_of_contents.h"
#include "archives/tar/tar_writer.h"
#include "archives/unpack/entry_file.h"
#include "archives/zip/zip_writer.h"
#include "fileops/delete/delete_engine.h"
#include "fileops/delete/delete_plan.h"
#include "foundation/files/entry_target.h"
#include "foundation/files/look_up.h"
#include "foundation/files/work_folder.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "packer_plugin.h"
#include "platform/ascii.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/file.h"
#include "platform/files/locks.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace archives {
namespace {

constexpr char kSpanningOption[] = "-&v";

enum class Route { None, Zip, Tar, Gzip, Plugin, Outside };

int TypeOf(int packer) {
  return packer == kBuiltInZip || packer == kOutsideZip ? kZip : packer;
}

bool Spans(const PackRequest& request) {
  return SameNoCase(request.options, kSpanningOption);
}

Route RouteOfZip(const PackRequest& request) {
  if (!request.Adds() && request.action != PackAction::Delete) return Route::Zip;
  const bool builtIn = request.packer == kBuiltInZip ||
                       (request.packer == kZip && MainSettings().GetInt("Packer", "InternalZip", 1) != 0);
  return builtIn && (request.options.empty() || Spans(request)) ? Route::Zip : Route::Outside;
}

Route RouteOf(const PackRequest& request) {
  const int type = TypeOf(request.packer);
  if (type == kZip) return RouteOfZip(request);
  if (!request.Adds() && request.action != PackAction::Delete) return Route::None;
  if (type == kTar || type == kTgz || IsTarPlugin(type)) return Route::Tar;
  if (type == kGz) return Route::Gzip;
  if (IsPluginType(type)) return Route::Plugin;
  const bool outside = type == kArj || type == kLha || type == kRar || type == kUc2 || type == kAce;
  return outside ? Route::Outside : Route::None;
}

// False where the packer would ignore the password and store the files in the clear. Outside programs get one
// only to put an edited entry back as it was.
bool CanUsePassword(const PackRequest& request) {
  if (request.password.empty() || Encrypts(request)) return true;
  return request.replaces && RouteOf(request) == Route::Outside &&
         TakesPackPassword(PackerProgramFor(TypeOf(request.packer), PackerVerb::Add).dialect);
}

// Deleting the one entry of a GZIP file deletes the file, so it goes to the trash like any other.
PackError DeleteGzipFile(const PackRequest& request, Operation& operation) {
  const HeldPath file(request.archive);
  const bool recycle = UsesTrash(false) && LiesBesideTrash(operation, file);
  return DeleteOneFile(operation, file, recycle) == kDone ? 0 : pack::kDeclined;
}

PackError Change(const PackRequest& request, Operation& operation) {
  const int type = TypeOf(request.packer);
  const bool deletes = request.action == PackAction::Delete;
  if (!Spans(request) && IsMultiVolumeArchive(request.archive))
    return Refuse(operation.host, LoadLangString(text::kCannotModifyVolumes));
  FileLock lock;
  if (PackError error = request.held ? 0 : LockArchive(request.archive, operation, lock)) return error;
  switch (RouteOf(request)) {
    case Route::Zip:
      return UpdateZipArchive(request, operation, Spans(request));
    case Route::Tar:
      return UpdateTarArchive(request, operation);
    case Route::Gzip:
      return deletes ? DeleteGzipFile(request, operation) : PackGzipFile(request, operation);
    case Route::Plugin:
      return deletes ? DeleteWithPlugin(request, operation) : PackWithPlugin(request, operation);
    default:
      return deletes ? DeleteOutside(type, request, operation) : PackOutside(type, request, operation);
  }
}

// Plug-ins and programs store a file under the path by which they find it.
PackError PutUnderInnerPath(std::string_view copy, const ArchiveEntry& entry, const WorkFolder& work,
                            PackRequest& request, Progress& progress) {
  const std::string name = CleanEntryName(NameForPacker(entry), false);
  EntryTarget target;
  File from, to;
  Entry facts;
  if (from.Open(copy, Access::Read) || from.Stat(facts)) return pack::kCannotReadSource;
  if (work.Path().empty() || EntryTargets().Make(work.Path(), name, EntryTargets::kFile, target) ||
      to.Open(target.path, Access::Write, How::CreateNew))
    return pack::kNoTempFile;
  PackMeter meter(progress);
  FileOutput output(to, meter);
  if (PackError error = output.Copy(from, 0, facts.size)) return error;
  if (PackError error = output.Finish()) return error;
  if (to.SetTime(facts.modified) || to.Close()) return pack::kNoTempFile;
  if (entry.mode & 0400) (void)SetMode(target.path, entry.mode & 0777);
  request.sourceFolder = work.Path();
  request.entries = {{.Name = name}};
  return 0;
}

}  // namespace

PackOutcome PackFiles(const PackRequest& request, Operation& operation) {
  if (!CheckPackerCapabilities(request) || !CanUsePassword(request)) {
    TellNotSupported(operation.host, request.packer);
    return PackOutcome::Failed;
  }
  PackError error;
  try {
    error = Change(request, operation);
  } catch (const std::bad_alloc&) {
    error = pack::kDoesNotFit;
  }
  ForgetContents(request.archive);
  return ShowZipError(operation.host, error, request.archive, request.packer);
}

bool CheckPackerCapabilities(const PackRequest& request) {
  if (!IsPluginType(request.packer)) return RouteOf(request) != Route::None;
  const int caps = GetPackerPluginCaps(request.packer);
  const bool rewritesOneFile = request.replaces && !(caps & PACKER_HOLDS_SEVERAL);
  const int needed = request.action == PackAction::Delete              ? PACKER_CAN_DELETE
                     : PathExists(request.archive) && !rewritesOneFile ? PACKER_CAN_MODIFY
                                                                       : PACKER_CAN_CREATE;
  return RouteOf(request) != Route::None && (caps & needed) &&
         (request.entries.size() <= 1 || (caps & PACKER_HOLDS_SEVERAL));
}

void TellNotSupported(OperationHost& host, int packer) {
  const std::string fault = PluginFault(packer);
  fault.empty() ? ShowNotSupported(host)
                : (void)Refuse(host, TextAbout(text::kPackerPluginDoesNotLoad, fault));
}

bool HoldsOneFile(int type) {
  return type == kGz || (IsPluginType(type) && !(GetPackerPluginCaps(type) & PACKER_HOLDS_SEVERAL));
}

bool Encrypts(const PackRequest& request) {
  return RouteOf(request) == Route::Zip;
}

const ArchiveEntry* FileBehindLink(std::string_view archive, const TableOfContents& contents,
                                   const ArchiveEntry& link, const std::string& password) {
  const std::unique_ptr<Archive> open = OpenArchive(archive);
  if (!open) return nullptr;
  open->SetPassword(password);
  StringSink data(kLongestLinkText);
  if (open->Extract(link, data) != Result::Ok) return nullptr;
  return contents.Resolve(link, link.link + data.text);
}

PackOutcome RepackIntoArchive(std::string_view copy, HeldArchive& archive, const FileData& entry,
                              const std::string& password, Operation& operation) {
  const int type = GetArchiveType(archive.Path());
  const Contents contents = archive.Read(operation);
  const ArchiveEntry* old = contents ? contents->FindFile(entry.Name, entry.Seq) : nullptr;
  if (old && (old->kind == EntryKind::SymbolicLink || old->kind == EntryKind::HardLink)) {
    const ArchiveEntry* file = FileBehindLink(archive.Path(), *contents, *old, password);
    if (!file) return ShowNotSupported(operation.host), PackOutcome::Failed;
    return RepackIntoArchive(copy, archive, file->AsFileData(), password, operation);
  }
  const bool wasEncrypted = old ? old->flags & flag::kEncrypted : !password.empty();
  if (wasEncrypted && password.empty()) return ShowNotSupported(operation.host), PackOutcome::Failed;
  PackRequest request{.packer = BasePlugin(type),
                      .archive = archive.Path(),
                      .password = wasEncrypted ? password : "",
                      .entries = {{.Name = std::string(copy)}},
                      .replaces = entry,
                      .held = &archive};
  if (!IsPluginType(type) && RouteOf(request) != Route::Outside) return PackFiles(request, operation);

  const WorkFolder work = WorkFolder::Create();
  const PackError error = PutUnderInnerPath(copy, old ? *old : ArchiveEntry{.stored = HostName(entry.Name)},
                                            work, request, *operation.progress);
  return error ? ShowZipError(operation.host, error, archive.Path(), type) : PackFiles(request, operation);
}

std::vector<FileData> EntriesOfListFile(std::string_view listFile, std::string_view folder) {
  std::string bytes;
  if (ReadContents(listFile, bytes) != 0) return {};
  std::vector<FileData> entries;
  for (const std::string text = TextFromFile(bytes); std::string_view line : Split(text, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.empty()) continue;
    // In a host path only the last part is a pattern, unless a file bears just that name.
    std::string pattern(DelPathDelim(TypedPath(line)));
    if (IsAbsolutePath(pattern) && !PathExists(pattern))
      pattern = std::string(FolderOf(pattern)) + std::string(NameOf(DelPathDelim(line)));
    for (const auto& name : FindNames(IsAbsolutePath(pattern) ? pattern : AddBackslash(folder) + pattern))
      entries.push_back({.Name = std::string(FolderOf(pattern)) + name});
  }
  return entries;
}

}  // namespace archives

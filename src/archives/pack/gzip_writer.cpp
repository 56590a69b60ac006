#include "archives/pack/gzip_writer.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "archives/pack/archive_writer.h"
#include "foundation/files/checksums.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/file.h"
#include "platform/files/links.h"
#include "platform/paths.h"

namespace archives {
namespace {

constexpr char kCaption[] = "GZIP";

bool MayOverwrite(const PackRequest& request, OperationHost& host) {
  if (request.replaces) return true;
  BoxText question{.text = FormatText(text::kTargetExists, ShortPath(request.archive)),
                   .caption = kCaption,
                   .buttons = BoxButtons::YesNo,
                   .icon = BoxIcon::Question};
  // In a panel it looks like a folder that takes one more file.
  if (const std::string_view name = NameOf(request.entries[0].Name);
      !NameOf(request.archive).starts_with(name)) {
    question.text += "\r\r" + FormatText(text::kGzipHoldsOneFile, DisplayName(name));
    question.defaultButton = 2;
  }
  return host.Box(question) == kYes;
}

PackError Compress(Source& source, const PackRequest& request, Operation& operation,
                   ArchiveTransaction& transaction) {
  File file;
  Entry contents;
  const bool isAnothers = source.entry.link && IsLinkOfAnotherUser(source.path);
  if (isAnothers || file.Open(source.path, Access::Read) || file.Stat(contents))
    return Refuse(operation.host,
                  LoadLangString(text::kCannotOpenForReading) + "\r\r" + ShortPath(source.path), kCaption);
  if (!source.entry.link) source.entry = contents;
  if (PackError error = transaction.CreateNew()) return error;
  operation.progress->Names(source.path, request.archive);
  PackMeter meter(*operation.progress);
  meter.Restart(contents.size);
  FileOutput output(transaction.New(), meter);
  GzipOutput gzip(output, NameToHost(NameOf(request.replaces ? request.replaces->Name : source.path)),
                  contents.modified);
  if (PackError error = meter.Begin(contents.size)) return error;
  const auto take = [&](std::string_view piece) { return gzip.Write(piece); };
  if (PackError error = ReadSource(file, std::numeric_limits<std::uint64_t>::max(), meter, take))
    return error;
  if (PackError error = gzip.Finish()) return error;
  source.packed = true;
  return transaction.Commit(DatesArchiveByNewest() ? std::optional(contents.modified) : std::nullopt,
                            request.action == PackAction::Move);
}

}  // namespace

GzipOutput::GzipOutput(PackOutput& to, std::string_view hostName, FileTime time) : to_(to) {
  const auto seconds = static_cast<std::uint32_t>(std::clamp<FileTime>(time / 1'000'000'000, 0, UINT32_MAX));
  const char effort = level_ == 9 ? 2 : level_ == 1 ? 4 : 0;
  header_ = "\x1F\x8B\x08\x08" + BytesOf(seconds) + effort + '\0' + std::string(hostName) + '\0';
}

PackError GzipOutput::Write(std::string_view bytes) {
  if (!header_.empty())
    if (PackError error = to_.Write(std::exchange(header_, {}))) return error;
  crc_ = Crc32(bytes, crc_);
  size_ += bytes.size();
  return stream_.Write(bytes);
}

PackError GzipOutput::Finish() {
  if (PackError error = to_.Write(std::exchange(header_, {}))) return error;
  if (PackError error = stream_.Finish()) return error;
  if (PackError error = to_.Write(BytesOf(crc_) + BytesOf(size_))) return error;
  return to_.Finish();
}

PackError PackGzipFile(const PackRequest& request, Operation& operation) {
  if (request.entries.empty()) return pack::kDeclined;
  const std::string& name = request.entries[0].Name;
  if (request.entries.size() > 1 ||
      IsDirectory(IsAbsolutePath(name) ? name : AddBackslash(request.sourceFolder) + name))
    return Refuse(operation.host, TextAbout(text::kTooManyFiles, LoadLangString(text::kChooseTgz)), kCaption);
  ArchiveTransaction transaction(request.archive, operation);
  if (PackError error = transaction.OpenOld()) return error;
  if (transaction.Old() && !MayOverwrite(request, operation.host)) return pack::kDeclined;
  operation.progress->Action("GZIP:");
  std::vector<Source> sources;
  if (PackError error = FindSources(request, operation, sources)) return error;
  if (sources.empty()) return pack::kDeclined;
  if (PackError error = Compress(sources[0], request, operation, transaction)) return error;
  return request.action == PackAction::Move ? DeleteSources(sources, transaction.Placed(), operation) : 0;
}

}  // namespace archives

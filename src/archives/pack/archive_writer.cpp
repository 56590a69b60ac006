#include "archives/pack/archive_writer.h"

#include <algorithm>

#include "archives/pack/held_archive.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"

namespace archives {
namespace {

Source NewFolder(std::string_view name) {
  return {.name = ResolveInnerName(name),
          .entry = {.attr = attr::kFolder, .modified = FileTimeNow(), .mode = 040755}};
}

}  // namespace

bool DatesArchiveByNewest() {
  return MainSettings().GetInt("Packer", "ZipSetDateToNewest", 0) != 0;
}

ArchiveWriter::ArchiveWriter(const PackRequest& request, Operation& operation)
    : request_(request),
      operation_(operation),
      transaction_(request.archive, operation),
      meter_(*operation.progress) {}

PackError ArchiveWriter::Update() {
  if (PackError error = transaction_.OpenOld()) return error;
  if (request_.held && !request_.held->IsAsRead(transaction_.Before())) return pack::kChangedMeanwhile;
  if (!transaction_.Old() && (!request_.Adds() || request_.replaces)) return pack::kCannotReadOld;
  if (transaction_.Old())
    if (PackError error = ReadOld(*transaction_.Old())) return error;
  if (PackError error = Edit()) return error;
  if (list_.Changed() || request_.action == PackAction::Rewrite)
    if (PackError error = WriteAndCommit()) return error;
  return request_.action == PackAction::Move ? DeleteSources(sources_, Placed(), operation_) : 0;
}

PackError ArchiveWriter::Edit() {
  switch (request_.action) {
    case PackAction::Add:
    case PackAction::Move:
      return AddSources();
    case PackAction::Delete:
      return list_.Delete(request_.entries);
    case PackAction::Rename:
      return list_.Rename(request_.entries.at(0), request_.newName);
    case PackAction::MakeFolder:
      sources_ = {NewFolder(request_.newName)};
      return list_.Add(sources_, operation_);
    case PackAction::Rewrite:
      break;
  }
  return 0;
}

PackError ArchiveWriter::AddSources() {
  if (PackError error = FindSources(request_, operation_, sources_)) return error;
  if (std::ranges::all_of(sources_, &std::string::empty, &Source::name)) return pack::kNoFiles;
  if (!request_.exactNames.empty()) list_.ClearWay(sources_);
  if (PackError error = request_.replaces ? list_.Replace(*request_.replaces, sources_[0], operation_.host)
                                          : list_.Add(sources_, operation_))
    return error;
  return CheckSizes();
}

PackError ArchiveWriter::CheckSizes() {
  constexpr std::int64_t kLimit = kFileSizeLimit;
  for (const ListItem& item : list_.Items())
    if (item.source && item.source->Size() >= kLimit) return pack::kFileTooLarge;
  if (!Compresses() || SizeOfSources() <= kLimit) return 0;
  const BoxText question{.text = LoadLangString(text::kPackMoreThan2Gb),
                         .buttons = BoxButtons::YesNo,
                         .icon = BoxIcon::Question};
  return operation_.host.Box(question) == kYes ? 0 : pack::kDeclined;
}

// An archive whose verification was cancelled still gets its place, but the sources of a move stay.
PackError ArchiveWriter::WriteAndCommit() {
  meter_.Restart(SizeOfSources() + (transaction_.Old() ? transaction_.Old()->OpenedSize() : 0));
  if (PackError error = Write()) return error;
  if (request_.replaces && !sources_[0].packed) return pack::kDeclined;
  const PackError verdict = Verify();
  if (verdict && verdict != pack::kVerifyAborted) return verdict;
  if (PackError error = Commit(TimeForArchive())) return error;
  return verdict;
}

PackError ArchiveWriter::Commit(std::optional<FileTime> time) {
  return transaction_.Commit(time, request_.action == PackAction::Move);
}

PackError ArchiveWriter::BeginSource(ListItem& item, File& file) {
  Source& source = *item.source;
  ShowSource(source);
  if (PackError error = meter_.Begin(source.Size())) return error;
  if (source.IsFolder() || source.entry.link) return 0;
  const PackError error = OpenSource(source, operation_, file);
  if (error == pack::kSkipped) item.source = nullptr;
  return error == 0 && source.entry.size >= kFileSizeLimit ? pack::kFileTooLarge : error;
}

void ArchiveWriter::ShowSource(const Source& source) {
  operation_.progress->Names(source.path, request_.archive + "/" + source.name);
}

std::int64_t ArchiveWriter::SizeOfSources() {
  std::int64_t sum = 0;
  for (const ListItem& item : list_.Items()) sum += item.source ? item.source->Size() : 0;
  return sum;
}

std::optional<FileTime> ArchiveWriter::TimeForArchive() const {
  return DatesArchiveByNewest() ? list_.NewestTime() : std::nullopt;
}

}  // namespace archives

#include "tools/sync/sync_compare.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "archives/pack/listed_deletion.h"
#include "foundation/files/compare_files.h"
#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/thread_pool.h"
#include "foundation/work/warn.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "tools/sync/fresh_copies.h"
#include "tools/sync/sides.h"

namespace tools {

namespace {

using archives::Result;

std::nullopt_t TellInvalid(OperationHost& host, Side side) {
  Warn(host, side == kLeft ? text::kLeftPathInvalid : text::kRightPathInvalid);
  return std::nullopt;
}

bool AreTheSame(const SyncSide& a, const SyncSide& b) {
  return a.base.Kind() == b.base.Kind() && a.base.ArchiveFolder() == b.base.ArchiveFolder() &&
         SameFile(a.LocalPath(), b.LocalPath());
}

// A text transfer adds or drops one byte for each line.
bool DiffersByLineEnds(const std::string& path, std::int64_t size, std::int64_t remoteSize,
                       const std::stop_token& stop) {
  File file;
  const std::int64_t difference = std::abs(remoteSize - size);
  if (remoteSize < 0 || difference > size || file.Open(path, Access::Read)) return false;
  std::string block(64 * 1024, '\0');
  std::int64_t feeds = 0;
  for (std::size_t done = block.size(); done == block.size() && feeds <= difference;) {
    if (stop.stop_requested() || file.Read(block.data(), block.size(), done)) return false;
    feeds += std::count(block.data(), block.data() + done, '\n');
  }
  return feeds == difference;
}

void RecogniseTextTransfers(TreeComparison& comparison, const std::stop_token& stop) {
  const Side local = comparison.sides[kLeft]->IsFolder() ? kLeft : kRight;
  for (SyncRow& row : comparison.rows)
    if (row.state == ContentState::SizesDiffer &&
        DiffersByLineEnds(comparison.sides[local]->PathOf(row.files[local].name), row.files[local].size,
                          row.files[Other(local)].size, stop))
      row.state = ContentState::EqualAsText;
}

// Hands each piece to a function, which may end the decoding.
class PieceSink : public archives::Sink {
 public:
  PieceSink(std::function<bool(std::string_view)> take, std::stop_token stop)
      : take_(std::move(take)), stop_(std::move(stop)) {}
  Result Write(std::string_view bytes) override {
    return !stop_.stop_requested() && take_(bytes) ? Result::Ok : Result::Aborted;
  }

 private:
  const std::function<bool(std::string_view)> take_;
  const std::stop_token stop_;
};

ContentState CompareWithFile(SyncSide& side, const SyncFile& member, File& file,
                             const std::stop_token& stop) {
  std::string piece;
  std::uint64_t position = 0;
  bool differs = false;
  PieceSink sink(
      [&](std::string_view bytes) {
        std::size_t done = 0;
        piece.resize(bytes.size());
        if (file.ReadAt(position, piece.data(), piece.size(), done)) return false;
        position += done;
        differs = done != piece.size() || piece != bytes;
        return !differs;
      },
      stop);
  const bool read = side.Read(member, sink);
  if (differs || (read && position != file.Size())) return ContentState::ContentsDiffer;
  return read ? ContentState::Equal : ContentState::NotCompared;
}

ContentState ComparePair(const TreeComparison& comparison, const SyncRow& row, const std::stop_token& stop) {
  const Side first = comparison.sides[kLeft]->IsFolder() ? kLeft : kRight, second = Other(first);
  SyncSide &a = *comparison.sides[first], &b = *comparison.sides[second];
  if (b.IsFolder()) {
    const FilesCompared result =
        CompareFilesPlainly(a.PathOf(row.files[first].name), b.PathOf(row.files[second].name), stop);
    if (result == FilesCompared::Equal) return ContentState::Equal;
    return result == FilesCompared::Different ? ContentState::ContentsDiffer : ContentState::NotCompared;
  }
  File local;
  TempFile copy;
  PieceSink sink(
      [&](std::string_view bytes) { return copy.Contents().Write(bytes.data(), bytes.size()) == 0; }, stop);
  const bool ready = a.IsFolder() ? local.Open(a.PathOf(row.files[first].name), Access::Read) == 0
                                  : copy.Create() == 0 && a.Read(row.files[first], sink) &&
                                        local.Open(copy.Path(), Access::Read) == 0;
  return ready ? CompareWithFile(b, row.files[second], local, stop) : ContentState::NotCompared;
}

std::optional<std::string> PieceOf(SyncSide& side, const SyncFile& file, std::int64_t from, std::size_t count,
                                   const SyncScan& scan) {
  std::string piece;
  if (side.IsFolder()) return PieceOfFile(side.PathOf(file.name), from, count);
  if (!side.ComparesContents()) return side.ReadPiece(file, from, count, scan);
  PieceSink sink(
      [&](std::string_view bytes) {
        const auto skipped = std::min<std::int64_t>(from, bytes.size());
        from -= skipped;
        piece += bytes.substr(skipped, count - piece.size());
        return piece.size() < count;
      },
      scan.progress.StopToken());
  (void)side.Read(file, sink);
  return piece.size() < count ? std::nullopt : std::optional(piece);
}

Leftover LookIntoFiles(const TreeComparison& comparison, const SyncRow& pair, Side newer,
                       const FreshCopies& freshCopies, const SyncScan& scan) {
  const auto& sides = comparison.sides;
  Suspicion suspicion = freshCopies.Suspect(pair, newer, sides);
  const bool copied = suspicion.ifSameBytes != Leftover::None;
  if (!copied && sides[Other(newer)]->IsFolder())
    suspicion = sides[newer]->Suspect(pair.files[newer], pair.files[Other(newer)], scan);
  if (suspicion.ifSameBytes == Leftover::None) return Leftover::None;
  const auto pieceOf = [&](Side side) {
    return [&, side](std::int64_t from, std::size_t count) {
      return PieceOf(*sides[side], pair.files[side], from, count, scan);
    };
  };
  const std::int64_t size = pair.files[newer].size;
  // The system takes over some megabytes before they are sent, so of a short file it is not known how much
  // was.
  constexpr std::int64_t kShort = 8 << 20, kOfLong = 256 << 10;
  const std::optional<bool> alike = BeginAlike(size, pieceOf(kLeft), pieceOf(kRight),
                                               !comparison.HasRemoteSide(), size <= kShort ? size : kOfLong);
  if (!alike) return Leftover::Unclear;
  if (copied && *alike && size > 0) {  // a text may as well have lost its last lines
    const std::int64_t count = std::min<std::int64_t>(size, 4096);
    const std::string end = pieceOf(newer)(size - count, count).value_or("");
    if (std::ranges::find(end, '\0') == end.end())
      return end.ends_with('\n') ? Leftover::None : Leftover::Unclear;
  }
  return *alike ? suspicion.ifSameBytes : suspicion.ifOthers;
}

std::string ComparisonText(std::size_t pairs, std::size_t allPairs, std::int64_t bytes,
                           std::int64_t allBytes) {
  return LoadLangString(text::kComparisonHeading) + " " + std::to_string(pairs) + "/" +
         std::to_string(allPairs) + "  (" + Int64ToStrSep(bytes / 1024) + " k/" +
         Int64ToStrSep(allBytes / 1024) + " k), " +
         std::to_string(allBytes > 0 ? static_cast<int>(100.0 * bytes / allBytes) : 0) + "%";
}

}  // namespace

std::string HoursText(double hours) {
  char text[32];
  return {text, std::to_chars(text, std::end(text), hours).ptr};
}

void TellUnsupportedPair(OperationHost& host) {
  Warn(host, text::kSyncCombinations);
}

std::optional<TreeComparison> CompareDirectories(const SyncRequest& request, Progress& progress,
                                                 OperationHost& host) {
  TreeComparison comparison{.request = request, .begun = FileTimeNow()};
  auto& sides = comparison.sides;
  for (const Side side : kSides)
    if (!(sides[side] = OpenSide(request.paths[side]))) return TellInvalid(host, side);
  if (!CanBeCompared(*sides[kLeft], *sides[kRight])) return Warn(host, text::kSyncCombinations), std::nullopt;
  if (AreTheSame(*sides[kLeft], *sides[kRight]) &&
      host.Box({LoadLangString(text::kBothSidesShowSameFolder), DisplayName(request.paths[kLeft]),
                BoxButtons::OkCancel, BoxIcon::Error}) != kOk)
    return std::nullopt;

  SyncScan scan{.progress = progress,
                .host = host,
                .masks = request.masks.empty() ? MaskList() : MaskList(request.masks),
                .subfolders = request.subfolders,
                .followsLinks = comparison.HasRemoteSide(),
                .hourOffset = request.hourOffset};
  for (const std::string& name : request.rules.selected) scan.selected.insert(FoldCase(name));
  std::array<std::optional<SideListing>, 2> listings;
  const auto list = [&](Side side) { listings[side] = sides[side]->List(scan, side, *sides[Other(side)]); };
  ThreadPool pool(1);
  const ThreadPool::Ticket right = pool.Add([&] { list(kRight); });
  list(kLeft);
  pool.Await(right);
  if (!progress.GoOn()) return std::nullopt;
  for (const Side side : kSides)
    if (!listings[side]) {
      Warn(host, FormatText(text::kCannotRead, DisplayName(DelBackslash(sides[side]->base.FullPath()))));
      return std::nullopt;
    }

  PairingRules& rules = comparison.request.rules;
  rules.oneHourDif = CurrentSettings()->oneHourDif;
  for (const Side side : kSides) comparison.places.Add(listings[side]->places);
  const FreshCopies freshCopies;
  const auto look = [&](const SyncRow& pair, Side newer) {
    return LookIntoFiles(comparison, pair, newer, freshCopies, scan);
  };
  comparison.rows =
      PairTrees(std::move(listings[kLeft]->base), std::move(listings[kRight]->base), rules, look);
  if (comparison.HasRemoteSide()) RecogniseTextTransfers(comparison, progress.StopToken());
  if (!progress.GoOn()) return std::nullopt;
  std::vector<FileData> unread;
  for (const Side side : kSides)
    for (const std::string& path : listings[side]->unread) unread.push_back({.Name = path});
  if (!unread.empty())
    Warn(host, FormatText(text::kCannotRead,
                          unread.size() == 1 ? DisplayName(unread[0].Name) : archives::FirstNames(unread)));
  return comparison;
}

void CompareContents(TreeComparison& comparison, Progress& progress,
                     const std::function<void(std::size_t row)>& judged) {
  if (!comparison.sides[kLeft]->ComparesContents() || !comparison.sides[kRight]->ComparesContents()) return;
  const std::stop_token stop = progress.StopToken();
  ThreadPool pool(CoreCount());
  std::vector<std::pair<ThreadPool::Ticket, std::size_t>> jobs;  // with their rows
  std::int64_t done = 0, all = 0;
  for (SyncRow& row : comparison.rows) {
    if (row.state != ContentState::NotCompared) continue;
    all += row.files[kLeft].size;
    const auto compare = [&, pair = &row] {
      if (!stop.stop_requested()) pair->state = ComparePair(comparison, *pair, stop);
    };
    jobs.emplace_back(pool.Add(compare), &row - comparison.rows.data());
  }
  for (std::size_t i = 0; i < jobs.size(); ++i) {
    const auto& [job, row] = jobs[i];
    progress.Text(ComparisonText(i, jobs.size(), done, all));
    pool.Await(job);
    done += comparison.rows[row].files[kLeft].size;
    if (judged) judged(row);
  }
}

}  // namespace tools

#include "panels/model/match_file.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "foundation/settings.h"
#include "foundation/text/name_order.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "panels/model/archive_ext.h"
#include "platform/ascii.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr DosTime kNever = 0xFFFFFFFF, kFirstDate = 1 << 21 | 1 << 16;
constexpr auto npos = std::string_view::npos;

// The folder of an absolute name spec, with its final backslash; "" for all others.
std::string StartOf(std::string_view spec) {
  if (spec.starts_with('/') || spec.starts_with("~/"))
    return AddBackslash(TypedPath(spec.substr(0, std::max<std::size_t>(spec.rfind('/'), 1))));
  const bool absolute = (spec.size() > 1 && spec[1] == ':') || IsUncPath(spec) || IsPluginFsPath(spec);
  return absolute ? std::string(spec.substr(0, spec.rfind('\\') + 1)) : std::string();
}

// An amount of time as typed; what is no number counts as 1. No more than brings any date to its lower end.
int Amount(std::string_view text) {
  text = Trimmed(text);
  long long value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error == std::errc::result_out_of_range) return 1'000'000'000;
  if (error != std::errc() || end != text.data() + text.size()) return 1;
  return static_cast<int>(std::clamp(value, 0ll, 1'000'000'000ll));
}

// Months and years back, the day kept even past the end of that month: it only serves to compare.
DosTime MonthsBefore(TDosTimeRec date, int months) {
  const int month = date.Year * 12 + date.Month - 1 - months;
  if (month < 1980 * 12) return kFirstDate;
  date.Year = static_cast<std::uint16_t>(month / 12);
  date.Month = static_cast<std::uint16_t>(month % 12 + 1);
  return PackDosTime(date);
}

}  // namespace

TMatchFile::TMatchFile(const SearchOptions& options) {
  SetNameSpec(options.nameIsRegex && !options.searchFor.starts_with('<') ? "<" + options.searchFor
                                                                         : options.searchFor);
  SearchArchives = options.searchArchives;
  SetText(options);
  if (options.dates) {
    dateMode_ = options.dates->to.empty() ? DateMode::From : DateMode::Range;
    SetDateBound(true, options.dates->from);
    SetDateBound(false, options.dates->to);
  }
  age_ = options.age;
  RefreshAgeBound();
  if (options.size) {
    sizeComparison_ = options.size->comparison;
    const double unit = options.size->unit == 1 ? 1024 : options.size->unit == 2 ? 1048576 : 1;
    size_ = std::llround(std::clamp(SafeStrToFloat(options.size->value) * unit, -1.0, 9e18));
  }
  if (options.attributes) {
    constexpr std::uint8_t kBits[] = {attr::kArchive, attr::kReadOnly, attr::kHidden, attr::kSystem,
                                      attr::kFolder};
    for (std::size_t i = 0; i < std::size(kBits); ++i) {
      if ((*options.attributes)[i] == Tri::Yes) attrSet_ |= kBits[i];
      if ((*options.attributes)[i] == Tri::No) attrClear_ |= kBits[i];
    }
  }
  mustBeCompressed_ = options.compressed == Tri::Yes;
  DupeFinder = options.duplicates.on;
  DupeSameContents = options.duplicates.sameContents;
}

void TMatchFile::SetNameSpec(std::string_view spec) {
  StartDir.clear();
  HasDirMasks = false;
  if (spec.starts_with('<')) {
    NameSpec = spec.substr(1);
    nameKind_ = NameKind::Regex;
    nameRegex_ = Regex(Composed(NameSpec), false);
    return;
  }
  const bool quoted = spec.size() > 1 && spec.find('"', 1) == spec.size() - 1 && spec[0] == '"';
  const std::string_view bare = quoted ? spec.substr(1, spec.size() - 2) : spec;
  NameSpec = bare.find(' ') == npos ? bare : spec;
  if (StartDir = StartOf(bare); !StartDir.empty()) {
    NameSpec = bare.substr(bare.find_last_of(bare.find('\\') == npos ? '/' : '\\') + 1);
    if (quoted && NameSpec.find(' ') != npos) NameSpec = AddQuotes(NameSpec);
  } else {
    HasDirMasks = bare.find('\\') != npos;
  }
  if (NameSpec.empty()) NameSpec = "*.*";
  masks_ = MaskList(NameSpec);
  nameKind_ = NameSpec == "*.*"                                      ? NameKind::All
              : HasDirMasks || NameSpec.find_first_of("*?.") != npos ? NameKind::Masks
                                                                     : NameKind::Part;
  if (nameKind_ == NameKind::Part) NameSpec = RemoveQuotes(NameSpec);
}

std::optional<DosTime> ParseDateBound(bool isFrom, std::string_view text) {
  text = Trimmed(text);
  if (text.empty()) return isFrom ? 0 : kNever;
  const std::size_t blank = text.rfind(' ');
  const std::optional<DosTime> date = ParseDateText(Trimmed(text.substr(0, blank)));
  const std::optional<std::uint16_t> time = blank == text.npos
                                                ? std::optional<std::uint16_t>(isFrom ? 0 : 0xFFFF)
                                                : ParseTimeText(text.substr(blank + 1));
  return date && time ? std::optional<DosTime>(*date | *time) : std::nullopt;
}

void TMatchFile::SetDateBound(bool isFrom, std::string_view text) {
  // A bound that can't be read lets nothing through.
  (isFrom ? dateFrom_ : dateTo_) = ParseDateBound(isFrom, text).value_or(isFrom ? kNever : 0);
}

void TMatchFile::SetAgeBound(std::string_view value, int unit, DosTime now) {
  const std::int64_t amount = Amount(value);
  const TDosTimeRec today = UnpackDosTime(now);
  constexpr std::int64_t kDay = 24 * 60;
  switch (unit) {
    case SearchOptions::Age::kMinutes:
      dateFrom_ = AddMinutesToDosTime(now, -amount);
      break;
    case SearchOptions::Age::kHours:
      dateFrom_ = AddMinutesToDosTime(now, -amount * 60);
      break;
    case SearchOptions::Age::kDays:
      dateFrom_ = AddMinutesToDosTime(now, -amount * kDay);
      break;
    case SearchOptions::Age::kWeeks:
      dateFrom_ = AddMinutesToDosTime(now, -amount * 7 * kDay);
      break;
    case SearchOptions::Age::kMonths:
      dateFrom_ = MonthsBefore(today, static_cast<int>(amount));
      break;
    case SearchOptions::Age::kYears:
      dateFrom_ = MonthsBefore(today, static_cast<int>(std::min<std::int64_t>(amount, 1000) * 12));
      break;
    default:
      dateFrom_ = now;
  }
  if (unit >= SearchOptions::Age::kDays) dateFrom_ &= 0xFFFF0000;
  dateMode_ = DateMode::From;
}

bool TMatchFile::RefreshAgeBound() {
  if (!age_ || age_->value.empty()) return false;
  SetAgeBound(age_->value, age_->unit, CurrentDosTime());
  return true;
}

void TMatchFile::SetText(const SearchOptions& options) {
  SearchString = options.text;
  FindText = !options.text.empty();
  NotContaining = options.notContaining;
  TextOptions how{.caseSensitive = options.caseSensitive,
                  .wholeWords = options.wholeWords,
                  .hex = options.hexText,
                  .utf16 = options.unicodeText,
                  .regex = options.textIsRegex,
                  .codePage = options.oemText ? OemCodePage() : AnsiCodePage()};
  text_.emplace(SearchString, how);
  if (how.hex && !text_->Valid()) {  // no hex text after all
    how.hex = false;
    text_.emplace(SearchString, how);
  }
}

bool TMatchFile::MatchName(const FileData& entry) const {
  switch (nameKind_) {
    case NameKind::All:
      return true;
    case NameKind::Masks:
      return masks_.Matches(entry.LastPart());
    case NameKind::Part:
      return FindFolded(Composed(DisplayName(entry.LastPart())), Composed(NameSpec)) != npos;
    case NameKind::Regex:
      return nameRegex_.Find(Composed(DisplayName(entry.LastPart()))).has_value();
  }
  return false;
}

bool TMatchFile::MatchProperties(const FileData& entry) const {
  const DosTime date = entry.DateTime;
  if (dateMode_ != DateMode::None && (!HasDate(date) || date < dateFrom_)) return false;
  if (dateMode_ == DateMode::Range && date > dateTo_) return false;
  if (sizeComparison_) {
    const int order = (entry.Size > size_) - (entry.Size < size_);
    constexpr int kWanted[] = {0, 1, -1};
    if (entry.Size < 0 || order != kWanted[std::clamp(*sizeComparison_, 0, 2)]) return false;
  }
  if ((entry.Attr & attrSet_) != attrSet_ || (entry.Attr & attrClear_)) return false;
  if (mustBeCompressed_) return false;  // no volume here compresses single files
  return !(DupeFinder && entry.IsDir());
}

bool TMatchFile::Match(const FileData& entry, const ContentsSource& contents) const {
  if (!MatchName(entry) || !MatchProperties(entry)) return false;
  if (!FindText || SearchString.empty()) return true;
  if (entry.IsDir() || !contents.get) return false;
  const std::string local = contents.get();
  return !local.empty() && SearchText(local, contents.stop) >= 0;
}

bool TMatchFile::MatchDirName(std::string_view name) const {
  return !HasDirMasks || name.empty() || masks_.Matches(name, true);
}

bool TMatchFile::MatchDirPath(std::string_view relativePath) const {
  return !HasDirMasks || masks_.MatchesFolders(relativePath);
}

std::int64_t TMatchFile::SearchText(std::string_view path, const std::function<bool()>& stop) const {
  File file;
  return file.Open(path, Access::Read) ? -1 : SearchText(file, stop);
}

std::int64_t TMatchFile::SearchText(const File& file, const std::function<bool()>& stop) const {
  if (!text_ || !text_->Valid()) return -1;
  thread_local ContentSearch search;  // keeps its buffer from file to file
  bool failed = false;
  auto read = [&](std::uint64_t position, char* to, std::size_t count) {
    std::size_t done = 0;
    // Asking for no more than there is saves the read that only finds the end.
    if (position < file.OpenedSize()) count = std::min<std::uint64_t>(count, file.OpenedSize() - position);
    if (file.ReadAt(position, to, count, done)) failed = true;
    return done;
  };
  auto stopped = [&] { return failed = failed || (stop && stop()); };
  const auto hit = search.Find(*text_, read, 0, stopped);
  if (failed && !hit) return -1;
  if (NotContaining) return hit ? -1 : 0;
  return hit ? static_cast<std::int64_t>(hit->at) : -1;
}

std::unique_ptr<TMatchFile> CreateMatcherFromFilter(std::string_view filter) {
  if (filter.starts_with('<')) {
    auto matcher = std::make_unique<TMatchFile>();
    matcher->SetNameSpec(filter);
    return matcher;
  }
  SearchOptions options;
  if (!filter.starts_with('>') || !LoadSearchTemplate(filter.substr(1), options)) return nullptr;
  return std::make_unique<TMatchFile>(options);
}

std::optional<MaskList> SearchInFilesMasks() {
  const std::string masks = MainSettings().Get("Configuration", "SearchInFiles");
  return masks.empty() ? std::nullopt : std::optional(MaskList(masks));
}

bool IsSearchableArchiveName(std::string_view name,
                             const std::function<bool(std::string_view extension)>& packerKnows,
                             const std::optional<MaskList>& further) {
  const std::string_view file = NameOf(name);
  if (file.find('.') == npos) return false;
  const std::string_view extension = StrAfterLast(file, '.');
  return IsSearchedArchiveExt(extension) || (further && further->Matches(file)) ||
         (packerKnows && packerKnows(extension));
}

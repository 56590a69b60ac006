#include "panels/compare_panels.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/drawing/path_display.h"
#include "panels/load.h"
#include "platform/unicode.h"

namespace {

constexpr DosTime kDatePart = 0xFFFF0000, kMidnight = 0xC000;  // 24:00:00

struct Stamp {
  std::int64_t size;
  DosTime time;
  bool dateOnly;
  auto operator<=>(const Stamp&) const = default;
};

Stamp StampOf(const tfileitem& item) {
  constexpr std::int64_t kNeverEqual = INT64_MIN;  // a folder
  const DosTime time = (item.DateTime & ~kDatePart) == kMidnight ? item.DateTime & kDatePart : item.DateTime;
  return {item.IsDir() ? kNeverEqual : item.Size, time, (item.Flags & flag::kDateOnly) != 0};
}

int CompareTimes(const Stamp& a, const Stamp& b, bool oneHourDif) {
  if (a.dateOnly || b.dateOnly) return CompareDosTimes(a.time & kDatePart, b.time & kDatePart);
  return CompareDosTimes(a.time, b.time, oneHourDif);
}

// The entries with one name, sorted for binary search: a branch view may have thousands.
class Partners {
 public:
  void Add(const Stamp& stamp) {
    if (stamps_.empty() || stamp.time > newest_.time) newest_ = stamp;
    stamps_.push_back(stamp);
  }
  void Sort() { std::ranges::sort(stamps_); }

  Verdict Judge(const Stamp& file, bool oneHourDif) const {
    const auto equalNear = [&](DosTime time) {
      const auto at = std::ranges::lower_bound(stamps_, Stamp{file.size, time, false});
      return std::any_of(at - (at != stamps_.begin()), at + (at != stamps_.end()), [&](const Stamp& other) {
        return other.size == file.size && CompareTimes(file, other, oneHourDif) == 0;
      });
    };
    if (equalNear(file.time) || equalNear(file.time & kDatePart)) return Verdict::Equal;
    if (oneHourDif &&
        (equalNear(AddHoursToDosTime(file.time, -1)) || equalNear(AddHoursToDosTime(file.time, 1))))
      return Verdict::Equal;
    return CompareTimes(newest_, file, oneHourDif) > 0 ? Verdict::NotNewer : Verdict::NewerOrMissing;
  }

 private:
  std::vector<Stamp> stamps_;
  Stamp newest_{};
};

bool MayCompare() {
  const Location& place = Panel(kLeft).location;
  if (place.Kind() == PlaceKind::None || place != Panel(kRight).location) return true;
  return PanelHost().Box({.text = LoadLangString(text::kBothSidesShowSameFolder),
                          .caption = PathForDisplay(place.FullPath()),
                          .buttons = BoxButtons::OkCancel,
                          .icon = BoxIcon::Error}) == kOk;
}

void HideEqual(PanelState& panel, const std::vector<Verdict>& verdicts) {
  tfilecollection list = panel.TakeList();
  std::unordered_set<const tfileitem*> equal;
  for (int row = 0; row < list.Count(); ++row)
    if (verdicts[row] == Verdict::Equal) equal.insert(&list[row]);
  list.RemoveIf([&](const tfileitem& item) { return equal.contains(&item); });
  panel.SetList(std::move(list));
  panel.rows.SetCursor(0);
  panel.listing = Listing::Stale;
}

void MarkDifferences(bool hideEqual) {
  std::vector<Verdict> verdicts[2];
  for (const Side side : kSides) verdicts[side] = CompareWith(Panel(side).List(), Panel(Other(side)).List());
  int different = 0;
  for (const Side side : kSides) {
    PanelState& panel = Panel(side);
    panel.SetAll(false);
    different +=
        panel.SetWhere([&](int row) { return verdicts[side][row] == Verdict::NewerOrMissing; }, true);
    if (hideEqual) HideEqual(panel, verdicts[side]);
  }
  if (different > 0) return;
  PanelHost().Beep(BeepKind::Default);
  PanelHost().Box({.text = LoadLangString(text::kFoldersLookIdentical), .icon = BoxIcon::Information});
}

}  // namespace

std::vector<Verdict> CompareWith(const tfilecollection& list, const tfilecollection& other) {
  std::unordered_set<std::string_view> names(list.Count());
  for (const FileItemPtr& item : list) names.insert(item->LastPart());

  // Entries whose exact name is missing on the other side are compared with one that differs only in case.
  std::unordered_map<std::string_view, Partners> exact(other.Count());
  std::unordered_map<std::string, Partners> folded;
  for (const FileItemPtr& item : other) {
    const std::string_view name = item->LastPart();
    (names.contains(name) ? exact[name] : folded[FoldCase(name)]).Add(StampOf(*item));
  }
  for (auto& each : exact) each.second.Sort();
  for (auto& each : folded) each.second.Sort();

  const bool oneHourDif = CurrentSettings()->oneHourDif;
  const auto judge = [&](const tfileitem& item) {
    if (item.IsDir()) return Verdict::NotNewer;
    if (const auto found = exact.find(item.LastPart()); found != exact.end())
      return found->second.Judge(StampOf(item), oneHourDif);
    const auto found = folded.find(FoldCase(item.LastPart()));
    return found == folded.end() ? Verdict::NewerOrMissing : found->second.Judge(StampOf(item), oneHourDif);
  };
  std::vector<Verdict> verdicts;
  for (const FileItemPtr& item : list) verdicts.push_back(judge(*item));
  return verdicts;
}

void CompareDirsSelect() {
  if (!MayCompare()) return;
  // Files that CompareDirsHideEqual has hidden in one panel would count as missing there.
  const auto hides = [](Side side) { return Panel(side).listing == Listing::Stale; };
  if (hides(kLeft) != hides(kRight)) RereadPanel(hides(kLeft) ? kLeft : kRight);
  MarkDifferences(false);
}

void CompareDirsHideEqual() {
  if (!MayCompare()) return;
  for (const Side side : kSides)
    if (Panel(side).listing == Listing::Stale) RereadPanel(side);
  MarkDifferences(true);
}

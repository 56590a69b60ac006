#include "tools/sync/pairing.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "foundation/text/file_date.h"
#include "foundation/text/name_order.h"
#include "platform/unicode.h"

namespace tools {

namespace {

template <class Item>
using Partners = std::array<Item*, 2>;  // by Side

// Makes pairs of the entries that stand alone on their side, where exactly one on each side has the key.
template <class Item, class Key>
void Join(std::vector<Partners<Item>>& all, Key keyOf) {
  struct Found {
    Partners<Item>* last[2];
    int count[2];
  };
  std::unordered_map<decltype(keyOf(std::string())), Found> singles(all.size());
  for (Partners<Item>& each : all) {
    if (each[kLeft] && each[kRight]) continue;
    const Side side = each[kLeft] ? kLeft : kRight;
    Found& found = singles[keyOf(each[side]->name)];
    found.last[side] = &each;
    ++found.count[side];
  }
  for (const auto& [key, found] : singles)
    if (found.count[kLeft] == 1 && found.count[kRight] == 1)
      std::swap((*found.last[kLeft])[kRight], (*found.last[kRight])[kRight]);
  std::erase(all, Partners<Item>{});
}

// In the order of the names.
template <class Item>
std::vector<Partners<Item>> PairNames(std::vector<Item>& left, std::vector<Item>& right) {
  std::vector<Partners<Item>> all;
  for (const Side side : kSides)
    for (Item& item : side == kLeft ? left : right) all.emplace_back()[side] = &item;
  if (!left.empty() && !right.empty()) {
    Join(all, [](const std::string& name) { return std::string_view(name); });
    Join(all, [](const std::string& name) { return FoldCase(Decomposed(name)); });
  }
  std::vector<std::pair<std::string, Partners<Item>>> keyed;
  keyed.reserve(all.size());
  for (const Partners<Item>& each : all)
    keyed.emplace_back(NameKey(each[each[kLeft] ? kLeft : kRight]->name), each);
  std::ranges::stable_sort(keyed, {}, [](const auto& each) -> const std::string& { return each.first; });
  std::ranges::transform(keyed, all.begin(), [](const auto& each) { return each.second; });
  return all;
}

// A server that lists a file without a time of day means any of its own day, which can begin at noon here.
bool MayBeSameDay(const SyncFile& listed, const SyncFile& other) {
  constexpr FileTime kDay = 86'400'000'000'000;
  const FileTime since = PackedToFileTime(other.time) - PackedToFileTime(listed.time);
  return listed.dateOnly && since >= 0 && since < kDay;
}

// What the dates say of a copy that F5 may have brought. Nothing: it is no such copy.
std::optional<ContentState> JudgeDownload(const SyncFile& copy, const SyncFile& there) {
  if (!HasDate(there.listed) || !HasDate(copy.time)) return std::nullopt;
  const int order = CompareDosTimes(copy.time, there.listed);
  const bool asListed = copy.exactTime == PackedToFileTime(there.listed);
  if (asListed && copy.size == there.size) return ContentState::Equal;
  // Where the listed times are those of a zone in the east, an old copy looks newer than it is.
  constexpr FileTime kMinute = 60'000'000'000;
  const bool wholeMinute = copy.exactTime % kMinute == 0;
  const bool unknown = order <= 0 && wholeMinute && copy.time > there.time;
  return unknown ? std::optional(ContentState::ContentsDiffer) : std::nullopt;
}

void Judge(SyncRow& row, const PairingRules& rules, const LookForLeftover& look) {
  const SyncFile &left = row.files[kLeft], &right = row.files[kRight];
  const bool links = left.link && right.link && !left.linkText.empty() && !right.linkText.empty();
  if (links && left.linkText == right.linkText) return void(row.state = ContentState::Equal);
  if (!links && (left.link || right.link)) return void(row.state = ContentState::ContentsDiffer);
  const bool sameDay = MayBeSameDay(left, right) || MayBeSameDay(right, left);
  const int order =
      rules.ignoreDates || !HasDate(left.time) || !HasDate(right.time) || sameDay
          ? 0
          : CompareFileDates({left.time, left.exactTime}, {right.time, right.exactTime}, rules.oneHourDif,
                             left.roughTime || right.roughTime ? kFatStep : 0);
  const Side newer = order > 0 ? kLeft : kRight;
  const Leftover leftover = order != 0 && look ? look(row, newer) : Leftover::None;
  if (leftover == Leftover::Part) return void(row.proposed = AwayFrom(Other(newer)));
  std::optional<ContentState> download;
  if (order != 0 && !(download = JudgeDownload(left, right))) download = JudgeDownload(right, left);
  if (order != 0 && !download && leftover == Leftover::None)
    row.proposed = AwayFrom(newer);
  else if (links || leftover == Leftover::Unclear || download == ContentState::ContentsDiffer)
    row.state = ContentState::ContentsDiffer;
  else if (left.size < 0 || left.size != right.size)
    row.state = ContentState::SizesDiffer;
  else if (rules.byContent)
    row.state = ContentState::NotCompared;
}

using FolderPaths = std::multimap<std::pair<std::uint64_t, std::uint64_t>, std::string>;  // by identity

void NoteFolders(const ListedFolder& folder, const std::string& path, FolderPaths& paths) {
  for (const ListedFolder& each : folder.folders) {
    if (each.inode) paths.emplace(std::pair(each.volume, each.inode), path + each.name);
    NoteFolders(each, path + each.name + '\\', paths);
  }
}

// A mount can show a folder of either side under another name on the right. Its files are no copies.
void LeaveOutShared(ListedFolder& folder, const std::string& path, const FolderPaths& all) {
  std::erase_if(folder.folders, [&](const ListedFolder& each) {
    const auto [first, last] = all.equal_range({each.volume, each.inode});
    const bool shared =
        std::any_of(first, last, [&](const auto& at) { return at.second != path + each.name; });
    if (shared) folder.unlisted.push_back(each.name);
    return shared;
  });
  for (ListedFolder& each : folder.folders) LeaveOutShared(each, path + each.name + '\\', all);
}

// One side of the folder that is being paired.
struct Place {
  ListedFolder* folder;
  std::string path = {};           // with a final backslash; "" for the base
  std::size_t existingLength = 0;  // length of the leading part of `path` whose folders exist

  bool Hides(const std::string& name, bool ofFolder) const {
    const auto same = [&](const std::string& other) { return SameFolded(name, other); };
    return !folder->complete || (!folder->withDotNames && name.starts_with('.')) ||
           std::ranges::any_of(folder->unlisted, same) ||
           (ofFolder && std::ranges::any_of(folder->links, same));
  }
  bool HasFolder(const std::string& name) const {
    return std::ranges::find(folder->folders, name, &ListedFolder::name) != folder->folders.end();
  }
};
using Places = std::array<Place, 2>;

class Pairing {
 public:
  Pairing(const PairingRules& rules, const LookForLeftover& look) : rules_(rules), look_(look) {}
  std::vector<SyncRow> rows;

  void AddFolder(const Places& places) {
    ListedFolder &left = *places[kLeft].folder, &right = *places[kRight].folder;
    const bool top = places[kLeft].path.empty();
    if (!top && !(left.files.empty() && right.files.empty()))
      rows.emplace_back().files[kLeft].name = places[kLeft].path;
    for (const Partners<SyncFile>& files : PairNames(left.files, right.files))
      if (!top || IsSelected(files)) AddFiles(places, files);
    for (const Partners<ListedFolder>& folders : PairNames(left.folders, right.folders))
      if (!top || IsSelected(folders)) Descend(places, folders);
  }

 private:
  template <class Item>
  bool IsSelected(const Partners<Item>& partners) const {
    return rules_.selected.empty() || std::ranges::any_of(partners, [&](const Item* each) {
             return each && rules_.selected.contains(each->name);
           });
  }

  void Descend(const Places& above, const Partners<ListedFolder>& folders) {
    ListedFolder missing;
    Places places = above;
    for (const Side side : kSides) {
      const std::string& name = folders[folders[side] ? side : Other(side)]->name;
      Place& place = places[side];
      place.path += name + '\\';
      place.folder = folders[side] ? folders[side] : &missing;
      if (folders[side])
        place.existingLength = place.path.size();
      else
        missing.complete = !above[side].Hides(name, true);
    }
    AddFolder(places);
  }

  void AddFiles(const Places& places, const Partners<SyncFile>& files) {
    SyncRow& row = rows.emplace_back();
    for (const Side side : kSides) {
      const std::string& name = files[files[side] ? side : Other(side)]->name;
      if ((row.has[side] = files[side])) {
        row.files[side] = *files[side];
      } else {
        row.proposed = AwayFrom(Other(side));
        row.existingLength = places[side].existingLength;
        row.unseen =
            places[side].Hides(name, false) || (files[Other(side)]->link && places[side].HasFolder(name));
      }
      row.files[side].name = places[side].path + name;
    }
    if (row.IsPair()) Judge(row, rules_, look_);
    if (row.files[kLeft].isOtherSide || row.files[kRight].isOtherSide)
      row.proposed = Direction::None;
    else if (row.MayBeDeleted(rules_.asymmetric))
      row.direction = Direction::DeleteRight;
    else if (!row.unseen && !(rules_.asymmetric && row.proposed == Direction::ToLeft))
      row.direction = row.proposed;
  }

  const PairingRules& rules_;
  const LookForLeftover& look_;
};

}  // namespace

std::vector<SyncRow> PairTrees(ListedFolder left, ListedFolder right, const PairingRules& rules,
                               const LookForLeftover& look) {
  FolderPaths folders;
  NoteFolders(left, {}, folders);
  NoteFolders(right, {}, folders);
  LeaveOutShared(right, {}, folders);
  Places places;
  places[kLeft] = {&left};
  places[kRight] = {&right};
  Pairing pairing(rules, look);
  pairing.AddFolder(places);
  return std::move(pairing.rows);
}

}  // namespace tools

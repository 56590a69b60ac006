#include "panels/model/list_sorter.h"

#include <algorithm>
#include <cstring>
#include <future>
#include <span>
#include <thread>
#include <unordered_map>

#include "foundation/settings.h"
#include "foundation/text/name_order.h"
#include "foundation/text/path_text.h"

namespace {

enum class Key {
  // Numbers
  Parent,  // ".." and the root of a tree before all others
  Group,   // shell folders: the higher group first
  Source,
  Seq,
  Size,
  Date,
  Extension,  // the sorter numbers them
  // Texts
  Base,      // the name up to and with the dot of its extension
  AfterDot,  // of folders, which have no extension; "." when they have no dot
  LastPart,
};

// What decides, one after the other. Descending turns around the ones marked so.
struct Level {
  Key key;
  bool turns = false;
};
using Levels = std::vector<Level>;

// One row for each kind of sorting.
struct KindLevels {
  Levels files, folders;
};

const KindLevels& LevelsOfKind(SortType type) {
  static const KindLevels
      byName = {.files = {{Key::Base, true}, {Key::Extension, true}},
                .folders = {{Key::Parent}, {Key::Group}, {Key::Base, true}}},
      byExtension = {.files = {{Key::Extension, true}, {Key::Base, true}},
                     .folders = {{Key::Parent}, {Key::Group}, {Key::AfterDot, true}, {Key::Base, true}}},
      bySize = {.files = {{Key::Size, true}, {Key::Base}, {Key::Extension}},
                .folders = {{Key::Parent}, {Key::Group}, {Key::Size, true}, {Key::Base}}},
      byDate = {.files = {{Key::Date, true}, {Key::Base}, {Key::Extension}},
                .folders = {{Key::Parent}, {Key::Group}, {Key::Date, true}, {Key::Base}}},
      results = {.files = {{Key::LastPart, true}, {Key::Extension}, {Key::Size}, {Key::Date}},
                 .folders = {{Key::Parent}, {Key::Group}, {Key::Size, true}, {Key::Date, true}}},
      unsorted = {.files = {{Key::Source}, {Key::Seq}},
                  .folders = {{Key::Parent}, {Key::Group}, {Key::Source}, {Key::Seq}}},
      asListed = {.files = {{Key::Source}, {Key::Seq}}, .folders = {{Key::Source}, {Key::Seq}}};
  switch (type) {  // no default: the compiler asks for the row of a new kind
    case kSortName:
      return byName;
    case kSortExtension:
      return byExtension;
    case kSortSize:
      return bySize;
    case kSortDate:
      return byDate;
    case kSortResults:
      return results;
    case kSortUnsorted:
      return unsorted;
    case kSortSource:
      break;
  }
  return asListed;
}

const Levels& FileLevels(const ListOrder& order) {
  return LevelsOfKind(order.type).files;
}

const Levels& FolderLevels(const ListOrder& order) {
  static const Levels alwaysByName = {{Key::Parent}, {Key::Group}, {Key::Base}};
  return order.dirsByName && order.type != kSortSource ? alwaysByName : LevelsOfKind(order.type).folders;
}

const Levels& LevelsOf(const tfileitem& item, const ListOrder& order) {
  return item.IsDir() ? FolderLevels(order) : FileLevels(order);
}

bool FoldersFirst(const ListOrder& order) {
  return order.type != kSortSource;
}

// A name as keys of its parts, so that a folder stands right before what lies in it.
std::string PartsKey(std::string_view name, NameOrder order) {
  std::string parts(name);
  std::replace(parts.begin(), parts.end(), '\\', '\x1f');
  return NameKey(parts, order == NameOrder::Locale ? NameOrder::Parts : order);
}

class KeyMaker {
 public:
  explicit KeyMaker(const ListOrder& order)
      : order_(order), names_(static_cast<NameOrder>(std::clamp(CurrentSettings()->sortUpper, 0, 2))) {}

  static bool IsNumber(Key key) { return key <= Key::Extension; }

  // Of all but extensions, which the sorter numbers by itself.
  static std::uint64_t Number(const tfileitem& item, Key key) {
    switch (key) {
      case Key::Parent:
        return !(item.Name == ".." || item.IsTreeRoot());
      case Key::Group:
        return dynamic_cast<const tIdListFileItem*>(&item) ? 0xFFFF - item.Source : 0xFFFF;
      case Key::Source:
        return item.Source;
      case Key::Seq:
        return Unsigned(item.Seq);
      case Key::Size:
        return Unsigned(item.Size);
      case Key::Date:
        return item.DateTime;
      case Key::Extension:
      case Key::Base:
      case Key::AfterDot:
      case Key::LastPart:
        break;  // these are texts
    }
    return 0;
  }
  static std::uint64_t Unsigned(std::int64_t value) {
    return static_cast<std::uint64_t>(value) ^ (1ull << 63);
  }

  std::string ExtensionKey(std::string_view extension) const { return NameKey(extension, names_); }

  std::string Text(const tfileitem& item, Key key) const {
    switch (key) {
      case Key::Extension:
        return ExtensionKey(item.GetExt());
      case Key::LastPart:
        return NameKey(NameOf(item.Name), names_);
      case Key::AfterDot: {
        std::size_t dot = item.Name.rfind('.');
        std::string text = dot == std::string::npos ? "." : item.Name.substr(dot + 1);
        for (char& c : text)
          if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
        return text;
      }
      case Key::Base:
        return BaseKey(item);
      case Key::Parent:
      case Key::Group:
      case Key::Source:
      case Key::Seq:
      case Key::Size:
      case Key::Date:
        break;  // these are numbers
    }
    return {};
  }

 private:
  std::string BaseKey(const tfileitem& item) const {
    std::string_view base = item.GetBase();
    if (base.size() < item.Name.size()) base = std::string_view(item.Name).substr(0, base.size() + 1);
    if (order_.lastPartOnly) base = NameOf(base);
    bool parts = item.IsDir() && base.find('\\') != std::string_view::npos;
    return parts ? PartsKey(base, names_) : NameKey(base, names_);
  }

  const ListOrder& order_;
  NameOrder names_;
};

int Compare(const auto& a, const auto& b) {
  return a < b ? -1 : b < a ? 1 : 0;
}

// Where an entry stands now and, while one level is sorted, its key there: a number, or the first bytes in
// which the texts differ.
struct Row {
  std::uint64_t lead = 0;
  std::uint32_t item = 0;
};

// Sorts level by level: each time only the rows that the levels before have left equal, with their keys made
// for all of them at once.
class Sorter {
 public:
  Sorter(const std::vector<FileItemPtr>& items, const ListOrder& order, bool tiesByName, bool ranked)
      : items_(items), order_(order), tiesByName_(tiesByName), ranked_(ranked), maker_(order) {}

  void Sort(std::span<Row> rows, const Levels& levels) {
    Runs runs;
    if (rows.size() > 1) runs.push_back(rows);
    for (const Level& level : levels) {
      bool down = level.turns && order_.descending;
      bool useRanks = ranked_ && level.key == Key::Base;
      bool numbers = useRanks || KeyMaker::IsNumber(level.key);
      if (level.key == Key::Extension)
        RankExtensions(runs);
      else if (numbers)
        MakeNumbers(runs, level.key);
      else
        MakeTexts(runs, level.key);
      Runs equal;
      for (std::span<Row> run : runs) numbers ? SortNumbers(run, down, equal) : SortTexts(run, down, equal);
      runs = std::move(equal);
    }
    if (order_.type == kSortName && !ranked_) Rank(rows, runs, levels.back().turns && order_.descending);
    for (std::span<Row> run : runs) SortTies(run);
  }

 private:
  using Runs = std::vector<std::span<Row>>;

  // Entries lie anywhere in memory, and waiting for them one after the other would take most of the time. So
  // the next ones are touched all at once: first the entries, then their names.
  void FetchAhead(std::span<const Row> rows, std::size_t at) const {
    constexpr std::size_t kBlock = 32;
    if (at % kBlock != 0) return;
    std::span<const Row> block = rows.subspan(at, std::min(kBlock, rows.size() - at));
    const char* names[kBlock];
    unsigned sum = 0;
    for (std::size_t i = 0; i < block.size(); i++) {
      names[i] = items_[block[i].item]->Name.data();
      sum += items_[block[i].item]->Attr;
    }
    for (std::size_t i = 0; i < block.size(); i++) sum += static_cast<unsigned char>(*names[i]);
    [[maybe_unused]] volatile unsigned used = sum;
  }

  void MakeNumbers(const Runs& runs, Key key) {
    for (std::span<Row> run : runs)
      for (Row& row : run) {
        const tfileitem& item = *items_[row.item];
        row.lead = key == Key::Base ? item.NameRank : KeyMaker::Number(item, key);
      }
  }

  // Each entry keeps its place in the order of names, so that the next sort needs no keys.
  void Rank(std::span<Row> rows, const Runs& equal, bool down) {
    auto rank = [&](std::size_t at) { return static_cast<std::uint32_t>(down ? rows.size() - at : at); };
    for (std::size_t i = 0; i < rows.size(); i++) items_[rows[i].item]->NameRank = rank(i);
    for (std::span<Row> run : equal)
      for (const Row& row : run) items_[row.item]->NameRank = rank(run.data() - rows.data());
  }

  // Few of many names have an extension of their own, so their places in the order serve as numbers.
  void RankExtensions(const Runs& runs) {
    std::unordered_map<std::string_view, std::size_t> known;
    std::vector<std::pair<std::string, std::size_t>> keys;
    for (std::span<Row> run : runs)
      for (std::size_t i = 0; i < run.size(); i++) {
        FetchAhead(run, i);
        auto [extension, isNew] = known.try_emplace(items_[run[i].item]->GetExt(), keys.size());
        if (isNew) keys.emplace_back(maker_.ExtensionKey(extension->first), keys.size());
        run[i].lead = extension->second;
      }
    std::sort(keys.begin(), keys.end());
    std::vector<std::uint64_t> ranks(keys.size());
    for (std::size_t i = 1; i < keys.size(); i++)
      ranks[keys[i].second] = ranks[keys[i - 1].second] + (keys[i].first != keys[i - 1].first);
    for (std::span<Row> run : runs)
      for (Row& row : run) row.lead = ranks[row.lead];
  }

  void SortNumbers(std::span<Row> rows, bool down, Runs& equal) {
    if (down)
      for (Row& row : rows) row.lead = ~row.lead;
    auto same = [](const Row& a, const Row& b) { return a.lead == b.lead; };
    if (!std::equal(rows.begin() + 1, rows.end(), rows.begin(), same))
      std::sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) {
        return a.lead != b.lead ? a.lead < b.lead : a.item < b.item;  // neighbours stay together in memory
      });
    FindEqual(rows, same, equal);
  }

  void SortTexts(std::span<Row> rows, bool down, Runs& equal) {
    std::size_t common = CommonLength(rows);
    for (Row& row : rows) row.lead = Lead(texts_[row.item], common);
    auto less = [&](const Row& a, const Row& b) {
      return a.lead != b.lead ? a.lead < b.lead : texts_[a.item] < texts_[b.item];
    };
    if (down)
      std::sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) { return less(b, a); });
    else
      std::sort(rows.begin(), rows.end(), less);
    FindEqual(
        rows,
        [&](const Row& a, const Row& b) { return a.lead == b.lead && texts_[a.item] == texts_[b.item]; },
        equal);
  }

  void SortTies(std::span<Row> rows) {
    std::sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) {
      if (!tiesByName_) return NewestFirst(order_) ? a.item > b.item : a.item < b.item;
      int names = items_[a.item]->Name.compare(items_[b.item]->Name);
      return names != 0 ? names < 0 : a.item < b.item;
    });
  }

  void MakeTexts(const Runs& runs, Key key) {
    if (texts_.empty()) texts_.resize(items_.size());
    std::vector<Row> wanted;
    for (std::span<Row> run : runs) wanted.insert(wanted.end(), run.begin(), run.end());
    auto make = [&](std::size_t from, std::size_t to) {
      for (std::size_t i = from; i < to; i++) {
        FetchAhead(wanted, i);
        texts_[wanted[i].item] = maker_.Text(*items_[wanted[i].item], key);
      }
    };
    constexpr std::size_t kWorthThread = 5000, kThreads = 4;
    std::size_t threads = std::clamp<std::size_t>(wanted.size() / kWorthThread, 1, kThreads);
    std::vector<std::future<void>> others;
    for (std::size_t i = 1; i < threads; i++)
      others.push_back(std::async(std::launch::async, make, wanted.size() * i / threads,
                                  wanted.size() * (i + 1) / threads));
    make(0, wanted.size() / threads);
    for (std::future<void>& other : others) other.get();
  }

  std::size_t CommonLength(std::span<Row> rows) const {
    std::string_view common = texts_[rows[0].item];
    for (const Row& row : rows) {
      const std::string& text = texts_[row.item];
      auto end = std::mismatch(common.begin(), common.end(), text.begin(), text.end()).first;
      common = common.substr(0, end - common.begin());
    }
    return common.size();
  }

  static std::uint64_t Lead(std::string_view text, std::size_t from) {
    std::uint64_t lead = 0;
    for (std::size_t i = from; i < from + 8; i++)
      lead = lead << 8 | (i < text.size() ? static_cast<unsigned char>(text[i]) : 0);
    return lead;
  }

  static void FindEqual(std::span<Row> rows, auto same, Runs& equal) {
    for (std::size_t first = 0, end; first < rows.size(); first = end) {
      for (end = first + 1; end < rows.size() && same(rows[first], rows[end]);) end++;
      if (end - first > 1) equal.push_back(rows.subspan(first, end - first));
    }
  }

  const std::vector<FileItemPtr>& items_;
  const ListOrder& order_;
  bool tiesByName_, ranked_;
  KeyMaker maker_;
  std::vector<std::string> texts_;
};

}  // namespace

bool NewestFirst(const ListOrder& order) {
  return order.type != kSortUnsorted && order.type != kSortSource;
}

void SortFileItems(std::vector<FileItemPtr>& items, const ListOrder& order, bool tiesByName, int& ranks) {
  const int wanted = std::clamp(CurrentSettings()->sortUpper, 0, 2) * 2 + order.lastPartOnly;
  const bool ranked = ranks == wanted;
  std::vector<Row> rows(items.size());
  for (std::size_t i = 0; i < rows.size(); i++) rows[i].item = static_cast<std::uint32_t>(i);
  auto files = rows.begin();
  if (FoldersFirst(order))
    files = std::stable_partition(rows.begin(), rows.end(),
                                  [&](const Row& row) { return items[row.item]->IsDir(); });
  Sorter sorter(items, order, tiesByName, ranked);
  sorter.Sort({rows.begin(), files}, FolderLevels(order));
  sorter.Sort({files, rows.end()}, FileLevels(order));
  if (!ranked) ranks = order.type == kSortName ? wanted : kNoRanks;

  std::vector<FileItemPtr> sorted;
  sorted.reserve(items.size());
  for (const Row& row : rows) sorted.push_back(std::move(items[row.item]));
  items = std::move(sorted);
}

int CompareFileItems(const tfileitem& a, const tfileitem& b, const ListOrder& order) {
  if (FoldersFirst(order) && a.IsDir() != b.IsDir()) return a.IsDir() ? -1 : 1;
  KeyMaker maker(order);
  for (const Level& level : LevelsOf(a, order)) {
    int result = KeyMaker::IsNumber(level.key) && level.key != Key::Extension
                     ? Compare(KeyMaker::Number(a, level.key), KeyMaker::Number(b, level.key))
                     : Compare(maker.Text(a, level.key), maker.Text(b, level.key));
    if (result != 0) return level.turns && order.descending ? -result : result;
  }
  return 0;
}

#include "panels/model/list_sorter.h"

#include <algorithm>
#include <cstring>
#include <future>
#include <span>
#include <thread>

#include "foundation/name_order.h"
#include "foundation/path_text.h"
#include "foundation/settings.h"

namespace {

enum class Key {
  Parent,  // ".." and the root of a tree before all others
  Group,   // shell folders: the higher group first
  Listed,  // source, then place in the listing
  Size,
  Date,
  Base,  // the name up to and with the dot of its extension
  Extension,
  AfterDot,  // of folders, which have no extension; "." when they have no dot
  LastPart,
  Path,  // part for part
};

// What decides, one after the other. Descending turns around the ones marked so.
struct Level {
  Key key;
  bool turns = false;
};
using Levels = std::vector<Level>;

const Levels& FileLevels(SortType type) {
  static const Levels levels[] = {
      {{Key::Base, true}, {Key::Extension, true}},
      {{Key::Extension, true}, {Key::Base, true}},
      {{Key::Size, true}, {Key::Base}, {Key::Extension}},
      {{Key::Date, true}, {Key::Base}, {Key::Extension}},
      {{Key::Listed}},
      {{Key::LastPart, true}, {Key::Extension}, {Key::Size}, {Key::Date}},
      {{Key::Path, true}, {Key::Extension}},
      {{Key::Listed}},
  };
  return levels[type];
}

const Levels& FolderLevels(const ListOrder& order) {
  static const Levels byName = {{Key::Parent}, {Key::Group}, {Key::Base}};
  static const Levels levels[] = {
      {{Key::Parent}, {Key::Group}, {Key::Base, true}},
      {{Key::Parent}, {Key::Group}, {Key::AfterDot, true}, {Key::Base, true}},
      {{Key::Parent}, {Key::Group}, {Key::Size, true}, {Key::Base}},
      {{Key::Parent}, {Key::Group}, {Key::Date, true}, {Key::Base}},
      {{Key::Parent}, {Key::Group}, {Key::Listed}},
      {{Key::Parent}, {Key::Group}, {Key::Size, true}, {Key::Date, true}},
      {{Key::Parent}, {Key::Group}},
      {{Key::Listed}},
  };
  return order.dirsByName && order.type != kSortSource ? byName : levels[order.type];
}

const Levels& LevelsOf(const tfileitem& item, const ListOrder& order) {
  return item.IsDir() ? FolderLevels(order) : FileLevels(order.type);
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

// Part for part. At each level, what lies deeper stands behind what lies there.
std::string PathKey(const tfileitem& item) {
  std::string key;
  int level = 0;
  for (std::string_view part : Split(item.Name, '\\')) {
    key += level++ < item.Source ? '\2' : '\1';
    key += NameKey(part);
  }
  return key;
}

class KeyMaker {
 public:
  explicit KeyMaker(const ListOrder& order)
      : order_(order), names_(static_cast<NameOrder>(std::clamp(CurrentSettings()->sortUpper, 0, 2))) {}

  static bool IsNumber(Key key) { return key <= Key::Date; }

  // Ordered as unsigned numbers. Listed has a second one.
  static std::uint64_t Number(const tfileitem& item, Key key) {
    switch (key) {
      case Key::Parent:
        return !(item.Name == ".." || item.Name == ".\\.");
      case Key::Group:
        return dynamic_cast<const tIdListFileItem*>(&item) ? 0xFFFF - item.Source : 0xFFFF;
      case Key::Listed:
        return item.Source;
      case Key::Size:
        return Unsigned(item.Size);
      default:
        return item.DateTime;
    }
  }
  static std::uint64_t Unsigned(std::int64_t value) {
    return static_cast<std::uint64_t>(value) ^ (1ull << 63);
  }

  std::string Text(const tfileitem& item, Key key) const {
    switch (key) {
      case Key::Extension:
        return NameKey(item.GetExt(), names_);
      case Key::LastPart:
        return NameKey(NameOf(item.Name), names_);
      case Key::Path:
        return PathKey(item);
      case Key::AfterDot: {
        std::size_t dot = item.Name.rfind('.');
        std::string text = dot == std::string::npos ? "." : item.Name.substr(dot + 1);
        for (char& c : text)
          if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
        return text;
      }
      default:
        return BaseKey(item);
    }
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

class Sorter {
 public:
  Sorter(const std::vector<FileItemPtr>& items, const ListOrder& order, bool tiesByName)
      : items_(items), order_(order), tiesByName_(tiesByName), maker_(order) {}

  void Sort(std::span<Row> rows, const Levels& levels, std::size_t level = 0) {
    if (rows.size() < 2) return;
    if (level == levels.size()) return SortTies(rows);
    Key key = levels[level].key;
    bool down = levels[level].turns && order_.descending;
    if (KeyMaker::IsNumber(key))
      SortNumbers(rows, levels, level, key, down);
    else
      SortTexts(rows, levels, level, key, down);
  }

 private:
  void SortNumbers(std::span<Row> rows, const Levels& levels, std::size_t level, Key key, bool down) {
    for (Row& row : rows) row.lead = KeyMaker::Number(*items_[row.item], key);
    if (!SameLead(rows)) {
      if (down)
        for (Row& row : rows) row.lead = ~row.lead;
      std::sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return a.lead < b.lead; });
    }
    EachRun(
        rows, [](const Row& a, const Row& b) { return a.lead == b.lead; },
        [&](std::span<Row> run) { key == Key::Listed ? SortPlaces(run) : Sort(run, levels, level + 1); });
  }

  void SortTies(std::span<Row> rows) {
    std::sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) {
      if (!tiesByName_) return NewestFirst(order_) ? a.item > b.item : a.item < b.item;
      int names = items_[a.item]->Name.compare(items_[b.item]->Name);
      return names != 0 ? names < 0 : a.item < b.item;
    });
  }

  void SortPlaces(std::span<Row> rows) {
    for (Row& row : rows) row.lead = KeyMaker::Unsigned(items_[row.item]->Seq);
    std::sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) {
      return a.lead != b.lead ? a.lead < b.lead : a.item < b.item;
    });
  }

  void SortTexts(std::span<Row> rows, const Levels& levels, std::size_t level, Key key, bool down) {
    if (texts_.empty()) texts_.resize(items_.size());
    MakeTexts(rows, key);
    std::size_t common = CommonLength(rows);
    for (Row& row : rows) row.lead = Lead(texts_[row.item], common);
    auto less = [&](const Row& a, const Row& b) {
      return a.lead != b.lead ? a.lead < b.lead : texts_[a.item] < texts_[b.item];
    };
    if (down)
      std::sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) { return less(b, a); });
    else
      std::sort(rows.begin(), rows.end(), less);
    // The deeper levels need the keys' places for their own, so the runs are found first.
    std::vector<std::span<Row>> runs;
    EachRun(
        rows,
        [&](const Row& a, const Row& b) { return a.lead == b.lead && texts_[a.item] == texts_[b.item]; },
        [&](std::span<Row> run) { runs.push_back(run); });
    for (std::span<Row> run : runs) Sort(run, levels, level + 1);
  }

  void MakeTexts(std::span<Row> rows, Key key) {
    auto make = [this, key](std::span<Row> part) {
      for (const Row& row : part) texts_[row.item] = maker_.Text(*items_[row.item], key);
    };
    constexpr std::size_t kWorthThreads = 5000;
    std::size_t threads =
        std::min<std::size_t>({4, std::thread::hardware_concurrency(), rows.size() / kWorthThreads});
    if (threads < 2) return make(rows);
    std::vector<std::future<void>> parts;
    std::size_t size = rows.size() / threads + 1;
    for (std::size_t from = 0; from < rows.size(); from += size)
      parts.push_back(
          std::async(std::launch::async, make, rows.subspan(from, std::min(size, rows.size() - from))));
    for (auto& part : parts) part.get();
  }

  std::size_t CommonLength(std::span<Row> rows) const {
    std::string_view first = texts_[rows[0].item];
    for (const Row& row : rows) {
      std::string_view text = texts_[row.item];
      first = first.substr(
          0, std::mismatch(first.begin(), first.end(), text.begin(), text.end()).first - first.begin());
    }
    return first.size();
  }

  static std::uint64_t Lead(std::string_view text, std::size_t from) {
    std::uint64_t lead = 0;
    for (std::size_t i = from; i < from + 8; i++)
      lead = lead << 8 | (i < text.size() ? static_cast<unsigned char>(text[i]) : 0);
    return lead;
  }

  static bool SameLead(std::span<Row> rows) {
    return std::all_of(rows.begin(), rows.end(), [&](const Row& row) { return row.lead == rows[0].lead; });
  }

  static void EachRun(std::span<Row> rows, auto equal, auto visit) {
    for (std::size_t first = 0; first < rows.size();) {
      std::size_t end = first + 1;
      while (end < rows.size() && equal(rows[first], rows[end])) end++;
      visit(rows.subspan(first, end - first));
      first = end;
    }
  }

  const std::vector<FileItemPtr>& items_;
  const ListOrder& order_;
  bool tiesByName_;
  KeyMaker maker_;
  std::vector<std::string> texts_;
};

}  // namespace

bool NewestFirst(const ListOrder& order) {
  return order.type != kSortUnsorted && order.type != kSortSource;
}

void SortFileItems(std::vector<FileItemPtr>& items, const ListOrder& order, bool tiesByName) {
  std::vector<Row> rows(items.size());
  for (std::size_t i = 0; i < rows.size(); i++) rows[i].item = static_cast<std::uint32_t>(i);
  auto files = rows.begin();
  if (FoldersFirst(order))
    files = std::stable_partition(rows.begin(), rows.end(),
                                  [&](const Row& row) { return items[row.item]->IsDir(); });
  Sorter sorter(items, order, tiesByName);
  sorter.Sort({rows.begin(), files}, FolderLevels(order));
  sorter.Sort({files, rows.end()}, FileLevels(order.type));

  std::vector<FileItemPtr> sorted;
  sorted.reserve(items.size());
  for (const Row& row : rows) sorted.push_back(std::move(items[row.item]));
  items = std::move(sorted);
}

int CompareFileItems(const tfileitem& a, const tfileitem& b, const ListOrder& order) {
  if (FoldersFirst(order) && a.IsDir() != b.IsDir()) return a.IsDir() ? -1 : 1;
  KeyMaker maker(order);
  for (const Level& level : LevelsOf(a, order)) {
    int result = KeyMaker::IsNumber(level.key)
                     ? Compare(KeyMaker::Number(a, level.key), KeyMaker::Number(b, level.key))
                     : Compare(maker.Text(a, level.key), maker.Text(b, level.key));
    if (result == 0 && level.key == Key::Listed) result = Compare(a.Seq, b.Seq);
    if (result != 0) return level.turns && order.descending ? -result : result;
  }
  return 0;
}

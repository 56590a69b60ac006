#include "platform/ini_file.h"

#include <cstdlib>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/contents.h"
#include "platform/files/entry.h"
#include "platform/files/locks.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr int kLockWaitMs = 5000;
// The clock of a volume ticks every few milliseconds, and two changes within one tick leave the same mtime.
// So a file that was changed this recently is read again.
constexpr FileTime kClockTick = 20'000'000;

struct Line {
  std::string text;  // as it stands in the file
  std::string key;   // empty for comments, blank lines and what is no pair
  std::string value;
};

struct Block {
  std::string name, header;  // the first block, before any header, has none
  std::vector<Line> lines;
};

std::string_view WithoutQuotes(std::string_view value) {
  const bool quoted = value.size() >= 2 && value.front() == '"' && value.back() == '"';
  return quoted ? value.substr(1, value.size() - 2) : value;
}

Line MakeLine(std::string_view key, std::string_view value) {
  const bool quotes = value.starts_with('"') || Trimmed(value).size() != value.size();
  const std::string_view quote = quotes ? "\"" : "";
  std::string text(key);
  text.append("=").append(quote).append(value).append(quote);
  return {std::move(text), std::string(key), std::string(value)};
}

// The text of one settings file, taken apart so that it can be put together again unchanged.
class Document {
 public:
  Document() : blocks_(1) {}
  explicit Document(std::string_view text);

  const std::string* Find(std::string_view section, std::string_view key) const;
  Pairs Section(std::string_view section) const;
  std::vector<std::string> Sections() const;
  void Set(std::string_view section, std::string_view key, std::string_view value);
  void ReplaceSection(std::string_view section, const Pairs& pairs);
  std::string Text() const;

 private:
  template <class Visit>
  void ForSection(std::string_view section, Visit visit) const {
    for (const Block& block : blocks_) {
      if (SameNoCase(block.name, section)) visit(block);
    }
  }
  Block& BlockFor(std::string_view section);
  static void Append(Block& block, Line line);

  std::vector<Block> blocks_;
  std::string lineEnd_ = "\n";
};

Document::Document(std::string_view text) : blocks_(1) {
  const std::size_t firstEnd = text.find('\n');
  if (firstEnd != std::string_view::npos && firstEnd > 0 && text[firstEnd - 1] == '\r') lineEnd_ = "\r\n";
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    std::string_view whole = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (whole.ends_with('\r')) whole.remove_suffix(1);

    const std::string_view line = Trimmed(whole);
    const std::size_t close = line.rfind(']'), equals = line.find('=');
    if (line.starts_with('[') && close != std::string_view::npos) {
      blocks_.push_back({std::string(Trimmed(line.substr(1, close - 1))), std::string(whole), {}});
    } else if (line.starts_with(';') || equals == std::string_view::npos || equals == 0) {
      blocks_.back().lines.push_back({std::string(whole), {}, {}});
    } else {
      blocks_.back().lines.push_back({std::string(whole), std::string(Trimmed(line.substr(0, equals))),
                                      std::string(WithoutQuotes(Trimmed(line.substr(equals + 1))))});
    }
  }
}

const std::string* Document::Find(std::string_view section, std::string_view key) const {
  const std::string* found = nullptr;
  ForSection(section, [&](const Block& block) {
    for (const Line& line : block.lines) {
      if (found) return;
      if (!line.key.empty() && SameNoCase(line.key, key)) found = &line.value;
    }
  });
  return found;
}

Pairs Document::Section(std::string_view section) const {
  Pairs pairs;
  ForSection(section, [&](const Block& block) {
    for (const Line& line : block.lines) {
      if (!line.key.empty()) pairs.emplace_back(line.key, line.value);
    }
  });
  return pairs;
}

std::vector<std::string> Document::Sections() const {
  std::vector<std::string> names;
  std::map<std::string, bool> seen;
  for (std::size_t i = 1; i < blocks_.size(); ++i) {
    if (seen.emplace(LowerAscii(blocks_[i].name), true).second) names.push_back(blocks_[i].name);
  }
  return names;
}

Block& Document::BlockFor(std::string_view section) {
  for (Block& block : blocks_) {
    if (SameNoCase(block.name, section)) return block;
  }
  blocks_.push_back({std::string(section), "[" + std::string(section) + "]", {}});
  return blocks_.back();
}

// Behind the last line with text, so that blank lines between sections stay where they are.
void Document::Append(Block& block, Line line) {
  auto place = block.lines.end();
  while (place != block.lines.begin() && Trimmed(std::prev(place)->text).empty()) --place;
  block.lines.insert(place, std::move(line));
}

void Document::Set(std::string_view section, std::string_view key, std::string_view value) {
  const auto isKey = [&](const Line& line) { return SameNoCase(line.key, key); };
  if (value.empty()) {
    for (Block& block : blocks_) {
      if (SameNoCase(block.name, section)) std::erase_if(block.lines, isKey);
    }
    return;
  }
  for (Block& block : blocks_) {
    if (!SameNoCase(block.name, section)) continue;
    const auto line = std::find_if(block.lines.begin(), block.lines.end(), isKey);
    if (line == block.lines.end()) continue;
    if (line->value != value) *line = MakeLine(line->key, value);
    return;
  }
  Append(BlockFor(section), MakeLine(key, value));
}

// The new pairs take the places of the old ones, so that comments stay beside their keys.
void Document::ReplaceSection(std::string_view section, const Pairs& pairs) {
  if (pairs.empty()) {
    std::erase_if(blocks_, [&](const Block& block) {
      return !block.header.empty() && SameNoCase(block.name, section);
    });
    return;
  }
  BlockFor(section);
  auto next = pairs.begin();
  Block* last = nullptr;
  for (Block& block : blocks_) {
    if (!SameNoCase(block.name, section)) continue;
    last = &block;
    std::erase_if(block.lines, [&](Line& line) {
      if (line.key.empty()) return false;
      if (next == pairs.end()) return true;
      if (line.key != next->first || line.value != next->second) line = MakeLine(next->first, next->second);
      ++next;
      return false;
    });
  }
  for (; next != pairs.end(); ++next) Append(*last, MakeLine(next->first, next->second));
}

std::string Document::Text() const {
  std::string text;
  for (const Block& block : blocks_) {
    if (!block.header.empty()) text += block.header + lineEnd_;
    for (const Line& line : block.lines) text += line.text + lineEnd_;
  }
  return text;
}

struct Change {
  std::string section, key, value;
  std::optional<Pairs> pairs;  // the whole section

  void ApplyTo(Document& document) const {
    pairs ? document.ReplaceSection(section, *pairs) : document.Set(section, key, value);
  }
};

bool HoldsLineEnd(std::string_view text) {
  return text.find_first_of(std::string_view("\r\n\0", 3)) != text.npos;
}

bool IsKey(std::string_view key) {
  return !key.empty() && !HoldsLineEnd(key) && key.find('=') == key.npos && key[0] != ';' && key[0] != '[' &&
         Trimmed(key).size() == key.size();
}

bool FitsInLines(const Change& change) {
  if (HoldsLineEnd(change.section)) return false;
  if (!change.pairs) return IsKey(change.key) && !HoldsLineEnd(change.value);
  return std::all_of(change.pairs->begin(), change.pairs->end(),
                     [](const auto& pair) { return IsKey(pair.first) && !HoldsLineEnd(pair.second); });
}

// The state of a file when it was read. With another one it must be read again.
struct Stamp {
  std::uint64_t volume = 0, inode = 0, size = 0;
  FileTime modified = 0;
  bool operator==(const Stamp&) const = default;
};

Stamp StampOf(const std::string& path) {
  Entry entry;
  if (Stat(path, entry) != 0) return {};
  return {entry.volume, entry.inode, entry.size, entry.modified};
}

// A missing file is an empty one; one that cannot be read is an error, or a change would lose what it holds.
IoError Load(const std::string& path, Document& document) {
  std::string bytes;
  const IoError error = ReadContents(path, bytes);
  if (error == io::kNotFound) {
    document = Document();
    return 0;
  }
  if (error != 0) return error;
  document = Document(TextFromFile(bytes));
  return 0;
}

IoError ChangeOnDisk(const std::string& path, const std::vector<Change>& changes) {
  FileLock lock;
  if (IoError error = lock.Take(HostPath(path), FileLock::Kind::Exclusive, kLockWaitMs)) return error;
  Document document;
  if (IoError error = Load(path, document)) return error;
  const std::string before = document.Text();
  for (const Change& change : changes) change.ApplyTo(document);
  const std::string after = document.Text();
  if (after == before) return 0;
  return ReplaceContents(path, after, 0600);
}

}  // namespace

struct SharedIni {
  explicit SharedIni(std::string path) : path(std::move(path)) {}

  // Changes of a thread that are not on disk yet.
  struct Pending {
    std::thread::id thread;
    int depth = 0;
    std::vector<Change> changes;
  };

  // The file as it is now, with the changes of this thread's Batch. Call it with the mutex held.
  const Document& Current() {
    const Stamp now = StampOf(path);
    if (fresh && now == stamp) return document;
    stamp = now;
    fresh = std::abs(FileTimeNow() - now.modified) > kClockTick;
    if (Load(path, document) != 0) {
      document = Document();
      fresh = false;  // tries again at the next call
    }
    for (const Pending& batch : pending) {
      for (const Change& change : batch.changes) change.ApplyTo(document);
    }
    return document;
  }

  Pending* PendingOfThisThread() {
    for (Pending& batch : pending) {
      if (batch.thread == std::this_thread::get_id()) return &batch;
    }
    return nullptr;
  }

  IoError Apply(Change change) {
    if (!FitsInLines(change)) return io::kBadName;
    {
      std::lock_guard guard(mutex);
      if (Pending* batch = PendingOfThisThread()) {
        Current();
        change.ApplyTo(document);
        batch->changes.push_back(std::move(change));
        return 0;
      }
    }
    const IoError error = ChangeOnDisk(path, {change});
    Forget();
    return error;
  }

  IoError WritePending() {
    std::vector<Change> changes;
    {
      std::lock_guard guard(mutex);
      if (PendingOfThisThread()->depth > 1) return 0;  // the outer batch writes
      changes = PendingOfThisThread()->changes;
    }
    if (changes.empty()) return 0;
    const IoError error = ChangeOnDisk(path, changes);
    std::lock_guard guard(mutex);
    if (error == 0) PendingOfThisThread()->changes.clear();
    fresh = false;
    return error;
  }

  void Forget() {
    std::lock_guard guard(mutex);
    fresh = false;
  }

  const std::string path;
  std::mutex mutex;
  Document document;
  Stamp stamp;
  bool fresh = false;
  std::vector<Pending> pending;
};

namespace {

std::shared_ptr<SharedIni> SharedFor(const std::string& path) {
  static auto& mutex = *new std::mutex;
  static auto& files = *new std::map<std::string, std::shared_ptr<SharedIni>>;
  std::lock_guard guard(mutex);
  auto& shared = files[path];
  if (!shared) shared = std::make_shared<SharedIni>(path);
  return shared;
}

std::string PathOf(std::string_view file) {
  if (file.find_first_of("\\/:") != file.npos) return FullPath(file);
  return KnownDir(Known::Settings) + "\\" + std::string(file);
}

}  // namespace

IniFile::IniFile(std::string_view file) : shared_(SharedFor(PathOf(file))) {}

const std::string& IniFile::Path() const {
  return shared_->path;
}

std::string IniFile::Get(std::string_view section, std::string_view key, std::string_view fallback) const {
  std::lock_guard guard(shared_->mutex);
  const std::string* value = shared_->Current().Find(section, key);
  return value ? *value : std::string(fallback);
}

// A number beyond int wraps around: existing files hold colours as unsigned numbers.
int IniFile::GetInt(std::string_view section, std::string_view key, int fallback) const {
  std::lock_guard guard(shared_->mutex);
  const std::string* value = shared_->Current().Find(section, key);
  if (!value) return fallback;
  std::string_view digits = Trimmed(*value);
  const bool negative = digits.starts_with('-');
  if (negative || digits.starts_with('+')) digits.remove_prefix(1);
  std::uint32_t number = 0;
  for (const char c : digits) {
    if (c < '0' || c > '9') break;
    number = number * 10 + static_cast<std::uint32_t>(c - '0');
  }
  return static_cast<int>(negative ? 0 - number : number);
}

Pairs IniFile::Section(std::string_view section) const {
  std::lock_guard guard(shared_->mutex);
  return shared_->Current().Section(section);
}

std::vector<std::string> IniFile::Sections() const {
  std::lock_guard guard(shared_->mutex);
  return shared_->Current().Sections();
}

IoError IniFile::Set(std::string_view section, std::string_view key, std::string_view value) {
  return shared_->Apply({std::string(section), std::string(key), std::string(value), {}});
}

IoError IniFile::ReplaceSection(std::string_view section, const Pairs& pairs) {
  return shared_->Apply({std::string(section), {}, {}, pairs});
}

IniFile::Batch::Batch(const IniFile& file) : shared_(file.shared_) {
  std::lock_guard guard(shared_->mutex);
  SharedIni::Pending* batch = shared_->PendingOfThisThread();
  if (!batch) batch = &shared_->pending.emplace_back(SharedIni::Pending{std::this_thread::get_id(), 0, {}});
  ++batch->depth;
}

IniFile::Batch::~Batch() {
  {
    std::lock_guard guard(shared_->mutex);
    SharedIni::Pending* batch = shared_->PendingOfThisThread();
    if (batch->depth > 1) {
      --batch->depth;
      return;
    }
  }
  (void)Write();
  std::lock_guard guard(shared_->mutex);
  std::erase_if(shared_->pending,
                [](const auto& batch) { return batch.thread == std::this_thread::get_id(); });
  shared_->fresh = false;
}

IoError IniFile::Batch::Write() {
  return shared_->WritePending();
}

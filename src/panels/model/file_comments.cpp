#include "panels/model/file_comments.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/charset.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/locks.h"
#include "platform/files/replacing.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

// Settings::copyComments
constexpr int kUseFilesBbs = 1, kUseDescriptIon = 2, kReadBoth = 4, kTravel = 8, kOem = 16;

constexpr std::size_t kMostOfDescriptIon = 510;  // characters that are shown
constexpr std::size_t kNameWidth = 13, kFirstLine = 65, kNextLine = 40;
constexpr std::uint64_t kLargest = 100 << 20;  // bytes; what is bigger holds no comments
constexpr char kHiddenPart = '\4';
constexpr int kCodePageOfHiddenPart = kWesternCodePage;  // has a character for every byte, so all come back
constexpr int kFolderWaitMs = 5000, kOthersWaitMs = 2000;

constexpr std::string_view kBom = "\xEF\xBB\xBF", kLineEnds = "\r\n", kBlanks = " \t";
const std::string kIndent = std::string(31, ' ') + "| ";

FileComments::Kind ConfiguredKind(int setting) {
  const bool bbs = (setting & kUseFilesBbs) && !(setting & kUseDescriptIon);
  return bbs ? FileComments::Kind::FilesBbs : FileComments::Kind::DescriptIon;
}

std::string_view FileNameOf(FileComments::Kind kind) {
  return kind == FileComments::Kind::FilesBbs ? "files.bbs" : "descript.ion";
}

// Names stand in the file as on the host, so that other programs find them. What would be read as something
// else there keeps our own spelling. "": a name that no line can hold.
std::string NameInFile(std::string_view name) {
  std::string host = NameToHost(name);
  if (std::any_of(host.begin(), host.end(), [](unsigned char c) { return c < ' ' || c == 127; })) return {};
  return IsUtf8(host) && host.find('"') == host.npos ? host : std::string(name);
}

std::string WithPlainLineEnds(std::string_view text) {
  std::string plain;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') continue;
    plain += text[i] == '\r' ? '\n' : text[i];
  }
  return plain;
}

// Lines without the indents that belong to the layout of a files.bbs.
std::vector<std::string_view> LinesOf(std::string_view text) {
  std::vector<std::string_view> lines = Split(text, '\n');
  for (std::size_t i = 1; i < lines.size(); ++i) {
    std::string_view& line = lines[i];
    line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    if (line.starts_with('|')) line.remove_prefix(line.starts_with("| ") ? 2 : 1);
  }
  return lines;
}

std::string Joined(const std::vector<std::string_view>& lines, char separator) {
  std::string text;
  for (std::string_view line : lines) (text += line) += separator;
  text.pop_back();
  return text;
}

// Each line is broken at its last blank, or at the limit when it has none.
std::string WrappedForBbs(std::string_view text) {
  std::string wrapped;
  std::size_t most = kFirstLine;
  for (std::string_view line : LinesOf(text)) {
    for (;;) {
      if (most != kFirstLine) wrapped += "\r\n" + kIndent;
      std::string_view part = FirstCharacters(line, most);
      most = kNextLine;
      if (part.size() == line.size()) break;
      const std::size_t blank = line[part.size()] == ' ' ? part.size() : part.rfind(' ');
      if (blank != part.npos && blank > 0) part = part.substr(0, blank);
      wrapped += part;
      line.remove_prefix(part.size());
      line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    }
    wrapped += line;
  }
  return wrapped;
}

std::string InOneLine(std::string_view text) {
  std::string line = Joined(LinesOf(text), ' ');
  const std::size_t hidden = std::min(line.find(kHiddenPart), line.size());
  const std::size_t kept =
      FirstCharacters(std::string_view(line).substr(0, hidden), kMostOfDescriptIon).size();
  return line.erase(kept, hidden - kept);
}

// Without the data of other programs.
std::string_view SeenPart(std::string_view entry) {
  return entry.substr(0, entry.find(kHiddenPart));
}

bool IsMarkedlyUtf8(std::string_view bytes) {
  return IsUtf8(bytes) && std::ranges::any_of(bytes, [](char c) { return c & 0x80; });
}

void EnsureCrLf(std::string& text) {
  text.erase(text.find_last_not_of(kLineEnds) + 1);
  if (!text.empty() && text != kBom) text += "\r\n";
}

// Old programs pad the end with zeros.
bool IsNarrowText(std::string_view bytes) {
  const std::string_view text = bytes.substr(0, bytes.find_last_not_of('\0') + 1);
  return !text.starts_with("\xFF\xFE") && !text.starts_with("\xFE\xFF") && text.find('\0') == text.npos;
}

// Writers of one description file take turns. A folder is known by its numbers, but through FUSE or a share
// it has other ones, so writers in all folders take turns too, unless one hangs: he holds up only his own
// folder.
class WritersTurn {
 public:
  IoError Take(std::string_view folder) {
    Entry entry;
    if (IoError error = Stat(folder, entry)) return error;
    const std::string name = "comments " + std::to_string(entry.volume) + " " + std::to_string(entry.inode);
    if (IoError error = here_.Take(name, FileLock::Kind::Exclusive, kFolderWaitMs)) return error;
    static std::atomic<bool> oneHangs;
    oneHangs = everywhere_.Take("comments", FileLock::Kind::Exclusive, oneHangs ? 0 : kOthersWaitMs) != 0;
    return 0;
  }

 private:
  FileLock here_, everywhere_;
};

}  // namespace

bool CommentsTravel() {
  const int setting = CurrentSettings()->copyComments;
  return (setting & kTravel) && (setting & (kUseFilesBbs | kUseDescriptIon));
}

bool IsCommentFile(std::string_view path) {
  return CommentsTravel() &&
         SameNoCase(NameOf(path), FileNameOf(ConfiguredKind(CurrentSettings()->copyComments)));
}

FileComments::FileComments(std::string_view folder) : folder_(AddBackslash(folder)) {
  (void)Load(folder_);
}

// The file of the configured kind, else of the other one, each also in capitals. Gives its name.
std::string FileComments::FindFile(std::string_view reach) {
  const Kind configured = ConfiguredKind(CurrentSettings()->copyComments);
  const Kind other = configured == Kind::FilesBbs ? Kind::DescriptIon : Kind::FilesBbs;
  // A file of the other kind that has come meanwhile keeps its comments beside those that wait to be saved.
  const bool chosen = kind_ == configured && std::ranges::any_of(changes_, [&](const auto& each) {
                        return each.second.from == configured;
                      });
  Entry entry;
  for (Kind kind : {configured, other}) {
    if (chosen && kind == other) break;
    const std::string name(FileNameOf(kind));
    for (const std::string& spelled : {name, Upper(name)}) {
      kind_ = kind;
      if (Stat(std::string(reach) + spelled, entry) == 0 && !entry.IsFolder()) return spelled;
    }
  }
  kind_ = configured;
  return std::string(FileNameOf(configured));
}

IoError FileComments::Load(std::string_view reach) {
  const std::string name = FindFile(reach), file = std::string(reach) + name;
  file_ = folder_ + name;
  std::string bytes;
  IoError error = ReadContentsItself(file, bytes, kLargest);
  if (error == io::kNotFound || error == io::kNoPath) error = 0;
  if (!error && !IsNarrowText(bytes)) {
    error = io::kBadFormat;
    bytes.clear();
  }
  understood_ = !error;
  bytes_ = std::move(bytes);
  Parse();
  return error;
}

void FileComments::Parse() {
  oem_ = kind_ == Kind::FilesBbs || (CurrentSettings()->copyComments & kOem);
  utf8_ = bytes_.starts_with(kBom);
  rows_.clear();
  byName_.clear();
  for (std::size_t at = utf8_ ? kBom.size() : 0; at < bytes_.size(); at = rows_.back().end) {
    rows_.push_back(ParseRow(at));
    const Row& row = rows_.back();
    utf8_ |= IsMarkedlyUtf8(SeenPart(std::string_view(bytes_).substr(row.begin, row.end - row.begin)));
    if (!row.name.empty()) byName_[FoldCase(row.name)].push_back(rows_.size() - 1);
  }
}

FileComments::Row FileComments::ParseRow(std::size_t begin) const {
  const std::string_view bytes = bytes_;
  const auto lineEnd = [&](std::size_t from) {
    return std::min(bytes.find_first_of(kLineEnds, from), bytes.size());
  };
  const auto nextLine = [&](std::size_t end) {
    if (bytes.substr(end).starts_with("\r\n")) return end + 2;
    return std::min(end + 1, bytes.size());
  };
  Row row{.begin = begin};
  std::size_t end = lineEnd(begin);
  const std::string_view line = bytes.substr(begin, end - begin);
  std::size_t name = std::min(line.find_first_of(kBlanks), line.size());
  // The closing quote is the one before a blank.
  for (std::size_t quote = 0; line.starts_with('"') && (quote = line.find('"', quote + 1)) != line.npos;) {
    if (quote + 1 < line.size() && kBlanks.find(line[quote + 1]) == kBlanks.npos) continue;
    row.quoted = true;
    name = quote + 1;
    break;
  }
  row.text = begin + std::min(name + 1, line.size());
  row.end = nextLine(end);
  if (kind_ == Kind::FilesBbs && name > 0) {
    while (row.text < end && bytes[row.text] == ' ') ++row.text;
    while (row.end < bytes.size() && bytes[row.end] == ' ') row.end = nextLine(lineEnd(row.end));
  }
  row.utf8 = IsUtf8(SeenPart(bytes.substr(begin, row.end - begin)));
  row.name = Decoded(row, row.quoted ? line.substr(1, name - 2) : line.substr(0, name));
  return row;
}

bool FileComments::IsOem() const {
  return oem_ && !utf8_;
}

int FileComments::CodePage() const {
  return oem_ ? OemCodePage() : AnsiCodePage();
}

std::string FileComments::Decoded(const Row& row, std::string_view bytes) const {
  const std::string_view seen = SeenPart(bytes);
  return (row.utf8 ? std::string(seen) : Decode(seen, CodePage())) +
         Decode(bytes.substr(seen.size()), kCodePageOfHiddenPart);
}

// In the file's encoding, unless that cannot hold the entry or would be taken for UTF-8.
std::string FileComments::Encoded(std::string_view entry) const {
  const std::string_view seen = SeenPart(entry), hidden = entry.substr(seen.size());
  bool lossy = false, hiddenLossy = false;
  std::string bytes = utf8_ ? std::string(seen) : Encode(seen, CodePage(), &lossy);
  if (lossy || (!utf8_ && IsMarkedlyUtf8(bytes))) bytes = seen;
  const std::string ofOthers = Encode(hidden, kCodePageOfHiddenPart, &hiddenLossy);
  return bytes.append(hiddenLossy ? hidden : ofOthers);
}

// Whether an entry that differs in case belongs to another file, which has exactly the listed name.
bool FileComments::IsOther(std::string_view listed, std::string_view name) const {
  const std::string path = folder_ + NameFromHost(listed);
  Entry entry;
  return Stat(path, entry) == 0 && !SameEntry(path, folder_ + std::string(name));
}

std::optional<std::size_t> FileComments::RowOf(std::string_view name) const {
  if (rows_.empty()) return {};
  const std::string listed = NameInFile(name);
  const auto found = byName_.find(FoldCase(listed));
  if (listed.empty() || found == byName_.end()) return {};
  const std::vector<std::size_t>& rows = found->second;
  for (bool quoted : {false, true})
    for (std::size_t row : rows)
      if (rows_[row].quoted == quoted && rows_[row].name == listed) return row;
  for (std::size_t row : rows)
    if (!IsOther(rows_[row].name, name)) return row;
  return {};
}

std::string FileComments::TextOf(const Row& row) const {
  std::string text = Decoded(row, std::string_view(bytes_).substr(row.text, row.end - row.text));
  text.erase(text.find_last_not_of(kLineEnds) + 1);
  return WithPlainLineEnds(text);
}

std::string FileComments::Stored(std::string_view name) const {
  const std::optional<std::size_t> row = RowOf(name);
  return row ? TextOf(rows_[*row]) : "";
}

std::optional<FileComments::Change> FileComments::Find(std::string_view name) const {
  if (auto change = changes_.find(name); change != changes_.end()) return change->second;
  const std::optional<std::size_t> found = RowOf(name);
  if (!found) return {};
  return Change{.text = TextOf(rows_[*found]), .from = kind_, .order = *found};
}

std::vector<std::string> FileComments::Names() const {
  std::vector<std::string> names;
  for (const Row& row : rows_)
    if (std::string name = NameFromHost(row.name); !Get(name).empty() && name.find('/') == name.npos)
      names.push_back(std::move(name));
  return names;
}

std::string FileComments::Get(std::string_view name) const {
  const std::optional<Change> found = Find(name);
  return found ? Joined(LinesOf(found->text), '\n') : "";
}

std::string FileComments::Shown(std::string_view name) const {
  std::string text = Get(name);
  text.erase(std::min(text.find(kHiddenPart), text.size()));
  std::replace(text.begin(), text.end(), '\n', ' ');
  return text;
}

void FileComments::Set(std::string_view name, std::string_view text) {
  if (NameInFile(name).empty()) return;
  changes_[std::string(name)] = {.text = WithPlainLineEnds(text), .order = rows_.size()};
}

bool FileComments::Copy(const FileComments& from, std::string_view name, std::string_view newName) {
  const int setting = CurrentSettings()->copyComments;
  if (!(setting & kReadBoth) && from.kind_ != ConfiguredKind(setting)) return false;
  std::optional<Change> found = from.Find(name);
  if (!found || found->text.empty() || NameInFile(newName).empty()) return false;
  changes_[std::string(newName)] = std::move(*found);
  return true;
}

std::string FileComments::MakeEntry(std::string_view name, const Change& change) const {
  std::string listed = NameInFile(name);
  const bool bbs = kind_ == Kind::FilesBbs, asItIs = change.from == kind_;
  if (std::string upper = Upper(listed); bbs && !IsOther(upper, name)) listed = std::move(upper);
  if (listed.find(' ') != listed.npos) listed = '"' + listed + '"';
  if (!bbs) return listed + " " + (asItIs ? change.text : InOneLine(change.text)) + "\r\n";

  const std::size_t width = CharacterCount(listed);
  listed.append(width < kNameWidth ? kNameWidth - width : 1, ' ');
  return listed + (asItIs ? ReplaceChar(change.text, '\n', "\r\n") : WrappedForBbs(change.text)) + "\r\n";
}

std::string FileComments::WithChanges() const {
  std::map<std::size_t, std::string> changed;  // by row
  std::vector<std::pair<std::size_t, std::string>> added;
  for (const auto& [name, change] : changes_) {
    if (change.text.empty()) continue;
    std::string entry = Encoded(MakeEntry(name, change));
    if (const std::optional<std::size_t> row = RowOf(name))
      changed.try_emplace(*row, std::move(entry));
    else
      added.emplace_back(change.order, std::move(entry));
  }
  // After a change of case the new name has taken the place of the old one already.
  for (const auto& [name, change] : changes_)
    if (change.text.empty())
      if (const std::optional<std::size_t> row = RowOf(name)) changed.try_emplace(*row);

  std::string text(bytes_.starts_with(kBom) ? kBom : "");
  for (std::size_t row = 0; row < rows_.size(); ++row) {
    const auto change = changed.find(row);
    text += change != changed.end() ? change->second
                                    : bytes_.substr(rows_[row].begin, rows_[row].end - rows_[row].begin);
  }
  std::stable_sort(added.begin(), added.end(), [](auto& a, auto& b) { return a.first < b.first; });
  if (!added.empty()) EnsureCrLf(text);
  for (const auto& entry : added) text += entry.second;
  return text;
}

// If a file of the other kind was replaced meanwhile, what the new one says about the changed names stays.
IoError FileComments::Reload(std::string_view reach) {
  const std::string before = bytes_;
  if (IoError error = Load(reach)) return error;
  const Kind configured = ConfiguredKind(CurrentSettings()->copyComments);
  const auto clashes = [&](const auto& each) { return each.second.from == configured && RowOf(each.first); };
  if (kind_ == configured || bytes_ == before || std::ranges::none_of(changes_, clashes)) return 0;
  kind_ = configured;
  return Load(reach);
}

IoError FileComments::SaveIn(std::string_view reach, bool sparing, bool flush) {
  if (changes_.empty()) return 0;
  WritersTurn turn;
  if (IoError error = turn.Take(reach)) return error;
  const FileComments seen = *this;
  if (IoError error = Reload(reach)) return error;
  decltype(changes_) unsaved;
  for (const auto& [name, change] : changes_) {
    const std::string now = Stored(name);
    if (sparing && !now.empty() && now != change.text && now != seen.Stored(name)) unsaved[name] = change;
  }
  std::erase_if(changes_, [&](const auto& each) { return unsaved.contains(each.first); });
  const IoError error = Store(reach, flush);
  changes_.merge(unsaved);
  return error;
}

IoError FileComments::Store(std::string_view reach, bool flush) {
  const std::string text = WithChanges();
  if (text != bytes_) {
    const bool empty =
        text.find_first_not_of(kLineEnds, text.starts_with(kBom) ? kBom.size() : 0) == text.npos;
    const std::string file = std::string(reach) + std::string(NameOf(file_));
    const std::uint8_t attributes = kind_ == Kind::DescriptIon ? attr::kHidden : attr::kArchive;
    if (IoError error = empty ? Remove(file) : ReplaceContentsItself(file, text, attributes, flush))
      return error;
  }
  changes_.clear();
  return Load(reach);
}

std::vector<std::string> FileComments::DropUnsaved() {
  std::vector<std::string> names;
  for (const auto& [name, change] : std::exchange(changes_, {})) names.push_back(name);
  return names;
}

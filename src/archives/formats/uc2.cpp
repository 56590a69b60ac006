// UC2 archives are listed by their own packer, which writes a line for each folder, entry and property.
#include <charconv>

#include <utility>
#include "archives/bytes.h"
#include "archives/formats/outside_reader.h"
#include "archives/formats/readers.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "platform/files/contents.h"

namespace archives {
namespace {

template <class Number>
Number NumberFrom(std::string_view line, std::size_t at) {
  const std::string_view digits = Slice(line, at);
  Number number = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return number;
}

struct Details {
  std::string name, version = "0";
  std::int64_t size = 0;
  std::uint8_t attr = 0;
  TDosTimeRec time;
  bool dated = false;

  void Take(std::string_view line) {
    const auto field = [&](std::size_t at) { return NumberFrom<std::uint16_t>(line, at); };
    const std::string_view key = Slice(line, 6);
    if (key.starts_with("NAME")) name = Slice(line.substr(0, line.size() - 1), 12);
    if (key.starts_with("SIZE")) size = std::max<std::int64_t>(NumberFrom<std::int64_t>(line, 11), 0);
    if (key.starts_with("VERSION")) version = Slice(line, 14);
    if (key.starts_with("TIME(HMS)")) time.Hour = field(16), time.Min = field(19), time.Sec = field(22);
    if (key.starts_with("DATE(MDY)")) {
      time.Month = field(16), time.Day = field(19), time.Year = field(22);
      dated = true;
    }
    if (!key.starts_with("ATTRIB")) return;
    for (const auto& [letter, bit] : {std::pair('A', attr::kArchive), std::pair('H', attr::kHidden),
                                      std::pair('S', attr::kSystem), std::pair('R', attr::kReadOnly)})
      if (line.find(letter, 13) != line.npos) attr |= bit;
  }
};

class Uc2Archive : public Archive {
 public:
  using Archive::Archive;

 private:
  void RunPacker() {
    const WorkFolder work = WorkFolder::Create();
    Command command = ParseStoredCommand(MainSettings().Get("Packer", "UC2", "uc.exe"));
    command.arguments.insert(command.arguments.end(), {Argument().Text("~D"), Argument().Path(source_.path)});
    command.folder = work.Path();
    command.output = work.Path() + "\\listing";
    Progress* progress = source_.how.progress;
    if (progress) progress->Text(">>> UC2 (DIR) <<<");
    if (work.Path().empty()) return;
    RunToItsEnd(command, [&] { return !progress || progress->GoOn(); });
    if (ReadContents(command.output, listing_) == 0) rest_ = listing_;
  }

  std::string_view TakeLine() {
    const std::string_view line = rest_.substr(0, rest_.find_first_of("\r\n"));
    rest_ = Slice(rest_, rest_.find_first_not_of("\r\n", line.size()));
    return line;
  }

  Step Read(ArchiveEntry& entry) override {
    if (!std::exchange(started_, true)) RunPacker();
    while (!rest_.empty()) {
      const std::string_view line = TakeLine();
      if (line.starts_with("END")) return Step::Ended;
      if (line.starts_with("LIST")) folder_ = Slice(line.substr(0, line.rfind(']')), line.find('[') + 1);
      if (!line.starts_with("   DIR") && !line.starts_with("   FILE")) continue;
      if (line.starts_with("   DIR")) entry.kind = EntryKind::Folder;
      TakeDetails(entry);
      return Step::Entry;
    }
    return Step::BrokeOff;
  }

  void TakeDetails(ArchiveEntry& entry) {
    Details details;
    while (rest_.starts_with("    ")) details.Take(TakeLine());
    if (details.version != "0") details.name += ";" + details.version;
    if (folder_.starts_with('\\')) folder_.erase(0, 1);
    entry.SetName(folder_ + (folder_.empty() || folder_.ends_with('\\') ? "" : "\\") + details.name,
                  kHostDos);
    entry.locator = count_++;
    entry.size = details.size;
    entry.attr = details.attr;
    Entry file;
    if (details.dated)
      entry.time = PackDosTime(details.time);
    else if (source_.file.Stat(file) == 0)
      entry.time = FileTimeToPacked(file.modified);
  }

  Result Decode(const ArchiveEntry&, Sink&) override { return Result::Unsupported; }

  bool started_ = false;
  std::string listing_, folder_;
  std::string_view rest_;
  std::int64_t count_ = 0;
};

}  // namespace

std::unique_ptr<Archive> ReadUc2(ArchiveFile source) {
  return std::make_unique<Uc2Archive>(std::move(source));
}

}  // namespace archives

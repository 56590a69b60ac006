#include "remote/cable/link.h"

#include <algorithm>
#include <limits>

#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "remote/download_file.h"

namespace remote::cable {
namespace {

constexpr std::uint8_t kSettable = attr::kReadOnly | attr::kHidden | attr::kSystem | attr::kArchive;

int PortNumberOf(std::string_view name) {
  return name.size() > 3 && name[3] >= '1' && name[3] <= '4' ? name[3] - '0' : 1;
}

std::string TimeText(FileTime time) {
  return std::to_string(static_cast<std::int32_t>(FileTimeToPacked(time)));
}

std::int32_t NumberAfter(std::int32_t block) {
  return block == std::numeric_limits<std::int32_t>::max() ? 1 : block + 1;
}

// The receiving side's file. Whatever is not complete when this ends stays as a part that can be resumed.
class IncomingFile {
 public:
  IncomingFile(std::string_view path, const FileFacts& facts)
      : path_(path), facts_(facts), position_(facts.offset) {}
  ~IncomingFile() {
    (void)file_.Close();
    if (replaces_) backup_.Finish(complete_);
  }

  Outcome Open() {
    if (facts_.offset > 0) return OpenPart();
    Entry old;
    const std::uint32_t mode = Stat(path_, old) == 0 && old.IsPlainFile() ? (old.mode & 0777) | 0200 : 0666;
    replaces_ = backup_.MoveAside(path_);
    if (!replaces_ || file_.Open(path_, Access::Write, How::CreateNew, mode)) return Outcome::FileError;
    return facts_.size == 0 ? Finish() : Outcome::Done;
  }

  Outcome Write(std::string_view bytes) {
    const std::size_t compared = std::min(expected_.size(), bytes.size());
    if (expected_.compare(0, compared, bytes.substr(0, compared)) != 0) return Outcome::Different;
    expected_.erase(0, compared);
    if (file_.Write(bytes.data(), bytes.size())) return Outcome::FileError;
    position_ += bytes.size();
    return position_ == Size() ? Finish() : Outcome::Done;
  }

 private:
  std::uint64_t Size() const { return static_cast<std::uint64_t>(facts_.size); }

  Outcome OpenPart() {
    constexpr std::size_t kCompared = 512;
    if (file_.Open(path_, Access::Both)) return Outcome::FileError;
    if (file_.Size() > Size() || file_.Size() < facts_.offset || facts_.offset >= Size())
      return Outcome::Different;
    expected_.resize(kCompared);
    std::size_t count = 0;
    if (file_.ReadAt(facts_.offset, expected_.data(), kCompared, count) || file_.Seek(facts_.offset))
      return Outcome::FileError;
    expected_.resize(count);
    return Outcome::Done;
  }

  // The contents are what counts: some volumes keep neither date nor attributes.
  Outcome Finish() {
    if (file_.Close()) return Outcome::FileError;
    complete_ = true;
    if (const auto time = static_cast<DosTime>(facts_.time); HasDate(time))
      (void)SetTime(path_, PackedToFileTime(time));
    if (facts_.attributes >= 0) (void)SetAttributes(path_, facts_.attributes & kSettable);
    return Outcome::Done;
  }

  const std::string path_;
  const FileFacts facts_;
  std::uint64_t position_;
  File file_;
  DownloadBackup backup_;
  std::string expected_;
  bool replaces_ = false, complete_ = false;
};

}  // namespace

std::unique_ptr<LptPort> OpenPort(std::string_view name, const std::stop_token& stop, const Reporter& report,
                                  std::string& refusal) {
  using Refusal = OpenedPort::Refusal;
  OpenedPort opened = OpenLptPort(PortNumberOf(name), stop);
  if (opened.isPair) report("No parallel port here: LPT1 leads to a second Zarvane.", StatusKind::Session);
  if (opened.port) return std::move(opened.port);
  refusal = LoadLangString(opened.refusal == Refusal::InUse        ? text::kPortInUse
                           : opened.refusal == Refusal::NotClaimed ? text::kPortNotLocked
                                                                   : text::kNoPortDriver);
  if (!opened.reason.empty()) refusal += " (" + opened.reason + ")";
  report(refusal, StatusKind::Session);
  return nullptr;
}

std::uint64_t ResumeOffset(std::uint64_t partSize) {
  return partSize < kLargestBlock ? 0 : (partSize - kLargestBlock) / 1024 * 1024;
}

std::string ListingLine(const Entry& entry) {
  return entry.name + '\t' + std::to_string(entry.size) + '\t' + TimeText(entry.modified) + '\t' +
         std::to_string(entry.attr | (entry.link ? kRemoteLink : 0)) + "\r\n";
}

bool ParseListingLines(std::string_view listing, std::vector<ListEntry>& entries) {
  bool sound = true;
  while (!listing.empty()) {
    const std::string_view line = listing.substr(0, listing.find_first_of("\r\n"));
    listing.remove_prefix(std::min(line.size() + 1, listing.size()));
    std::vector<std::string_view> fields = Split(line, '\t');
    fields.resize(4);
    const bool path = fields[0].find_first_of("\\/") != line.npos;
    sound &= !path;
    if (path || fields[0].empty()) continue;
    const auto number = [&](int field) { return WholeNumber<std::int64_t>(fields[field]).value_or(0); };
    entries.push_back(
        {.name = std::string(fields[0]),
         .size = number(1) < 0 ? kUnknownSize : static_cast<std::uint64_t>(number(1)),
         .time = static_cast<DosTime>(number(2)),
         .attr = static_cast<std::uint8_t>(number(3) & (kSettable | attr::kFolder | kRemoteLink))});
  }
  return sound;
}

Link::Link(LptPort& port, const TransportJob& job, Reporter report)
    : job_(job), report_(std::move(report)), line_(port, job.progress.StopToken()) {}

void Link::Echo(std::string text) const {
  text.resize(std::min(text.size(), kLongestText));
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' '; }, '?');
  report_(DisplayName(text), StatusKind::Traffic);
}

BlockResult Link::Send(std::int32_t number, std::string_view data) {
  const BlockResult result = line_.Send(number, data);
  if (result == BlockResult::TimeOut && !job_.Cancelled()) {
    job_.host.Beep(BeepKind::Default);
    report_("No answer from the other computer.", StatusKind::Error);
  }
  return result;
}

BlockResult Link::SendText(std::string text) {
  std::ranges::replace(text, '/', '\\');
  Echo(text);
  return Send(kTextBlock, text);
}

std::optional<std::string> Link::ReceiveText() {
  std::string text;
  const auto take = [&](std::string_view data) {
    text = data;
    return true;
  };
  if (line_.Receive(job_.Cancelled() ? kGiveUp : kTextBlock, take) != BlockResult::Done) return std::nullopt;
  Echo(text);
  return text;
}

void Link::RefuseContents(const FileFacts& facts) {
  if (facts.size > 0 && static_cast<std::uint64_t>(facts.size) > facts.offset) line_.Receive(kGiveUp, {});
}

void Link::Count(std::size_t bytes) {
  moved_ += bytes;
  if (OnBlock) OnBlock(bytes);
}

Outcome Link::SendContents(std::uint64_t count, const Giver& give) {
  std::string block;
  for (std::int32_t number = 1; count > 0; number = NumberAfter(number), count -= block.size()) {
    block.resize(std::min<std::uint64_t>(count, kLargestBlock));
    if (job_.Cancelled() || !give(block)) {
      Send(kGiveUp, {});
      return job_.Cancelled() ? Outcome::Broken : Outcome::FileError;
    }
    if (const BlockResult result = Send(number, block); result != BlockResult::Done)
      return result == BlockResult::Refused ? Outcome::Refused : Outcome::Broken;
    Count(block.size());
  }
  return Outcome::Done;
}

bool Link::ReceiveContents(std::uint64_t count, const BlockLine::Taker& take) {
  for (std::int32_t number = 1; count > 0; number = NumberAfter(number)) {
    std::size_t size = 0;
    const auto measure = [&](std::string_view data) { return (size = data.size()) > 0 && take(data); };
    const BlockResult result = line_.Receive(job_.Cancelled() ? kGiveUp : number, measure,
                                             std::min<std::uint64_t>(count, kLargestBlock));
    if (result != BlockResult::Done) {
      if (result != BlockResult::Refused)
        report_("Download error: " + std::to_string(static_cast<int>(result)), StatusKind::Error);
      return false;
    }
    count -= size;
    Count(size);
  }
  return true;
}

Outcome Link::SendFile(File& file, const Entry& entry, std::uint64_t offset) {
  if (!Say("TIME " + TimeText(entry.modified)) || !Say("ATTR " + std::to_string(entry.attr)) ||
      !Say("SIZE " + std::to_string(entry.size)))
    return Outcome::Broken;
  return SendContents(entry.size - std::min(offset, entry.size), [&](std::string& block) {
    std::size_t count = 0;
    const IoError error = file.ReadAt(offset, block.data(), block.size(), count);
    offset += count;
    return !error && count == block.size();
  });
}

Outcome Link::ReceiveFile(std::string_view path, const FileFacts& facts) {
  if (facts.size < 0) return Outcome::Broken;
  IncomingFile file(path, facts);
  Outcome outcome = file.Open();
  const auto write = [&](std::string_view data) { return (outcome = file.Write(data)) == Outcome::Done; };
  if (outcome != Outcome::Done)
    RefuseContents(facts);
  else if (!ReceiveContents(facts.size - facts.offset, write) && outcome == Outcome::Done)
    outcome = Outcome::Broken;
  if (outcome == Outcome::FileError) report_("Disk write error!", StatusKind::Traffic);
  return outcome;
}

bool Link::SendListing(std::string_view listing) {
  const auto give = [&](std::string& block) {
    listing.remove_prefix(listing.copy(block.data(), block.size()));
    return true;
  };
  return Say("SIZE " + std::to_string(listing.size())) && SendContents(listing.size(), give) == Outcome::Done;
}

bool Link::ReceiveListing(std::uint64_t size, std::string& listing) {
  return ReceiveContents(size, [&](std::string_view data) {
    listing += data;
    return true;
  });
}

}  // namespace remote::cable

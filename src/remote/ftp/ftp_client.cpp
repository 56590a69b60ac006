#include "remote/ftp/ftp_client.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <unordered_set>
#include <utility>

#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "remote/transfer_meter.h"

namespace remote {
namespace {

constexpr int kLongestIdleMs = 3'600'000;
constexpr std::string_view kHarmlessCommands[] = {"PWD", "CWD .", "SYST", "FEAT", "NOOP"};

}  // namespace

bool TBrennFtp::StillConnected() {
  control_.CatchUp();
  return Connected();
}

// Servers take "~" for the home directory.
std::string TBrennFtp::Argument(std::string_view name) {
  return (name.starts_with('~') ? "./" : "") + PathToServer(name);
}

std::string TBrennFtp::SettingDate(std::string_view path, FileTime time) {
  return "MFMT " + FileTimeToDigits(time) + " " + Argument(path);
}

bool TBrennFtp::HasTakenDate(std::string_view name, FileTime time) const {
  return UploadsKeepDates() && !control_.HasRefused(SettingDate(name, time));
}

std::string TBrennFtp::GetDirectory() {
  if (!Connected() || session_.directoryKnown) return directory_;
  Reply reply = control_.Exchange("PWD");
  if (reply.Permanent()) reply = control_.Exchange("XPWD");
  std::string reported = reply.Positive() ? ParsePwdReply(reply.line, IsVms()) : "";
  if (reported.empty()) return "";
  // Not every server doubles the quotes in a name. The reading that leads back here is the right one.
  if (const std::string plain = ParsePlainQuotes(reply.line); !plain.empty()) {
    const auto leadsHere = [&](const std::string& path) {
      return control_.Exchange("CWD " + path).Positive() && control_.Exchange("PWD").line == reply.line;
    };
    if (!leadsHere(reported) && !leadsHere(reported = plain)) return "";
  }
  session_.directoryKnown = true;
  return directory_ = PathFromServer(reported);
}

bool TBrennFtp::ChangeDirectory(std::string_view bytes) {
  const bool wasKnown = std::exchange(session_.directoryKnown, false);
  Reply reply;
  if (IsVms() && bytes != ".." && bytes.find_first_of("[:") == bytes.npos)
    reply = control_.Exchange("CWD [." + std::string(bytes) + "]");
  if (!reply.Positive()) reply = control_.Exchange("CWD " + std::string(bytes));
  if (!reply.Positive()) {
    session_.directoryKnown = wasKnown && reply.Permanent();
    return false;
  }
  // A relative name that looks like a full path may only have been repeated.
  const std::string reported = ParseCwdReply(reply.line);
  session_.directoryKnown =
      !reported.empty() && (bytes.starts_with('/') || bytes.find(reported) == bytes.npos);
  if (session_.directoryKnown) directory_ = PathFromServer(reported);
  return true;
}

bool TBrennFtp::SetDirectory(std::string_view directory) {
  if (!Connected()) {
    if (!directory.empty()) directory_ = std::string(directory);
    return false;
  }
  return directory == ".." ? DirectoryUp() : ChangeDirectory(PathToServer(directory));
}

bool TBrennFtp::EnterDirectory(std::string_view listedName) {
  const std::string bytes = Argument(listedName);
  const bool likeRoot = bytes.starts_with('\\') || (bytes.size() > 1 && bytes[1] == ':');
  return ReadyCheck() && ChangeDirectory(likeRoot ? "./" + bytes : bytes);
}

bool TBrennFtp::DirectoryUp() {
  if (!ReadyCheck()) return false;
  session_.directoryKnown = false;
  if (session_.cdupWorks) {
    const Reply reply = control_.Exchange("CDUP");
    if (!reply.UnknownCommand()) return reply.Positive();
    session_.cdupWorks = false;
  }
  return ChangeDirectory("..");
}

// Listings are dropped before each change: a command may take effect although its reply never comes.

bool TBrennFtp::MakeDirectory(std::string_view name) {
  if (!ReadyCheck()) return false;
  InvalidateCachedListing(RemoteDirOf(name));
  return control_.Exchange("MKD " + Argument(name)).Positive();
}

bool TBrennFtp::DeleteFile(std::string_view name) {
  if (!ReadyCheck()) return false;
  InvalidateCachedListing(RemoteDirOf(name));
  if (!control_.Exchange("DELE " + Argument(name)).Positive()) return false;
  ReportStatus(StampedLine("Deleted") + ": " + DisplayName(UrlOf(name)), StatusKind::Deleted);
  return true;
}

bool TBrennFtp::RemoveDirectory(std::string_view name) {
  if (!ReadyCheck()) return false;
  InvalidateCachedListing(RemoteDirOf(name));
  InvalidateCachedTree(RemotePathOf(name));
  if (!IsVms()) {
    const Reply reply = control_.Exchange("RMD " + Argument(name));
    if (reply.Positive()) return true;
    mayNotRemove_ = reply.line.find("ermission denied") != std::string::npos ||
                    reply.line.find("ot permitted") != std::string::npos;
  }
  return control_.Exchange("DELE " + Argument(name) + (IsVms() ? ".DIR;" : "")).Positive();
}

bool TBrennFtp::RenameFile(std::string_view from, std::string_view to) {
  if (!ReadyCheck()) return false;
  for (const std::string_view name : {from, to}) {
    InvalidateCachedListing(RemoteDirOf(name));
    InvalidateCachedTree(RemotePathOf(name));
  }
  return control_.Exchange("RNFR " + Argument(from)).WantsMore() &&
         control_.Exchange("RNTO " + Argument(to)).Positive();
}

std::string TBrennFtp::AskingWhenWritten(std::string_view name) {
  constexpr std::size_t kDigits = 14;
  // "MDTM 20201231235959 name" would set a date.
  const bool likeDate = name.size() > kDigits && name.find_first_not_of("0123456789") == kDigits;
  return "MDTM " + std::string(likeDate ? "./" : "") + Argument(name);
}

std::optional<std::string> TBrennFtp::LastWritten(std::string_view name) {
  if (!Connected() || !session_.tellsTimes) return std::nullopt;
  return WrittenBy(control_.Exchange(AskingWhenWritten(name)));
}

std::optional<std::string> TBrennFtp::WrittenBy(const Reply& reply) {
  constexpr int kFileStatus = 213, kNoSuchFile = 550;
  if (reply.UnknownCommand()) session_.tellsTimes = false;
  if (reply.code == kNoSuchFile) return "";
  return reply.code == kFileStatus ? std::optional(reply.line) : std::nullopt;
}

std::optional<std::string> TBrennFtp::VersionOf(std::string_view name) {
  std::optional<std::string> version = LastWritten(name);
  if (const auto size = version ? SizeOf(name) : std::nullopt) *version += " " + std::to_string(*size);
  return version;
}

std::string TBrennFtp::FactsOf(std::string_view name) {
  if (!Connected() || !session_.tellsFacts) return "";
  std::string facts;
  control_.onLine = [&](std::string_view line) {
    if (facts.empty() && line.find('=') < line.find("; ")) facts = line;
  };
  const Reply reply = control_.Exchange("MLST " + Argument(name));
  control_.onLine = {};
  session_.tellsFacts = !reply.UnknownCommand();
  return facts;
}

bool TBrennFtp::MayExist(std::string_view name) {
  return !FactsOf(name).empty() || !session_.tellsFacts;
}

bool TBrennFtp::IsLink(std::string_view name) {
  return FactsTellOfLink(FactsOf(name));
}

std::string TBrennFtp::IdentityOf(std::string_view name) {
  return FactOf(FactsOf(name), "unique");
}

bool TBrennFtp::ChangeMode(std::string_view name, int mode) {
  if (!ReadyCheck()) return false;
  InvalidateCachedListing(RemoteDirOf(name));
  return control_.Exchange("SITE chmod " + IntToOctal(mode, 3) + " " + Argument(name)).Positive();
}

// Nobody knows what a command of the user's changes.
Reply TBrennFtp::ExchangeRaw(std::string_view line) {
  session_.directoryKnown = false;
  session_.type.reset();
  Reply reply = control_.Exchange(PathToServer(line));
  while (reply.Preliminary()) reply = control_.ReadReply();
  session_.restSent |= reply.WantsMore() && StartsWithNoCase(line, "REST");
  return reply;
}

bool TBrennFtp::SendCommand(std::string_view line) {
  if (!ReadyCheck()) return false;
  session_.directoryKnown ? InvalidateCachedListing(directory_) : ClearListingCache();
  return ExchangeRaw(line).Positive();
}

IoError TBrennFtp::FetchListing(std::string& raw) {
  const bool all = settings_.showHidden;
  const char* command =
      session_.extendedList ? (all ? "LIST -laT" : "LIST -lT") : (all ? "LIST -la" : "LIST");
  return List(command, [&](std::string_view bytes) { return (raw += bytes).size() <= kLargestListing; });
}

Listing TBrennFtp::ListAnew(bool withDotNames) {
  const bool before = std::exchange(settings_.showHidden, withDotNames);
  Listing listing = TProtoFtp::FreshListing();
  listing.withDotNames = withDotNames;
  // Servers end each line. Where the last one has no end, something on the way has cut the listing.
  const std::string_view raw = *listing.raw;
  if (!raw.empty() && !raw.ends_with('\n')) listing.unreadLines.emplace_back(raw.substr(raw.rfind('\n') + 1));
  settings_.showHidden = before;
  if (before != withDotNames) InvalidateCachedListing(directory_);
  return listing;
}

// Most servers list names with a leading dot for "LIST -la" only. To many of them a directory that may not be
// read lists as an empty one, but without the line for "." that an empty one has.
Listing TBrennFtp::FreshListing() {
  if (session_.takesListOptions) {
    Listing all = ListAnew(true);
    // Some servers take "-la" for a name where there is one, and list that file or folder.
    if (all.end == kListingComplete && !all.showsItself && !all.entries.empty() &&
        session_.listsItself != false && MayExist("-la")) {
      Listing plain = ListAnew(false);
      const auto holdsName = [](const Listing& listing) {
        return std::ranges::find(listing.entries, "-la", &ListEntry::name) != listing.entries.end();
      };
      const bool isName = holdsName(plain) && (all.entries.size() == 1 || !holdsName(all));
      if (isName && plain.end == kListingComplete) plain.end = kListingRefused;
      if (isName || plain.end == kListingBrokenOff) return plain;
    }
    const bool shows = all.showsItself || !all.entries.empty();
    if (shows) session_.listsItself = all.showsItself;
    if (shows || all.end == kListingBrokenOff) return all;
    if (session_.listsItself == true) all.end = kListingRefused;
    if (session_.listsItself) return all;
  }
  Listing plain = ListAnew(false);
  if (!plain.entries.empty()) {
    // The listing for "-la" may have been lost on the way: only a second empty one tells of the server.
    if (session_.takesListOptions && !std::exchange(session_.doubtsListOptions, true)) return FreshListing();
    session_.takesListOptions = false;
  } else if (plain.end == kListingComplete && RefusesDirectory()) {
    plain.end = kListingRefused;
  }
  return plain;
}

// STAT lists on the control connection, which ends in the midst of a reply only where it is lost. None: this
// server does not list so, or the directory has too many entries: proftpd takes minutes over 100,000.
std::vector<ListEntry> TBrennFtp::EntriesByStatus(std::size_t expected) {
  constexpr std::string_view kCommands[] = {"STAT -la", "STAT ."};
  constexpr std::size_t kMost = 2000;
  std::vector<ListEntry> entries;
  if (session_.serverType != ServerType::Unix || expected >= kMost) return entries;
  for (std::size_t i = session_.statusCommand; i < std::size(kCommands); ++i) {
    std::string lines;
    const Reply reply = control_.Exchange(kCommands[i], lines);
    if (reply.UnknownCommand()) session_.statusCommand = std::size(kCommands);
    if (!reply || reply.UnknownCommand()) break;
    if (!reply.Positive()) continue;
    session_.statusCommand = i;
    ServerType type = session_.serverType;
    ParseFtpListing(lines, type, settings_.serverType.templates, UnpackDosTime(CurrentDosTime()), entries);
    std::erase_if(entries, [](const ListEntry& entry) {
      const bool hasTelnetOrder = entry.name.find('\xFF') != std::string::npos;  // some servers double it
      return entry.name.empty() || IsDotDir(entry.name) || hasTelnetOrder;
    });
    for (ListEntry& entry : entries) entry.name = PathFromServer(entry.name);
    break;
  }
  return entries;
}

// STAT needs one round trip, LIST three.
std::vector<ListEntry> TBrennFtp::LookOnceMore(std::size_t expected) {
  std::vector<ListEntry> entries = EntriesByStatus(expected);
  return entries.empty() ? FreshListing().entries : entries;
}

// Where the server's administrator has limited listings, LIST and STAT end early without a word, and only
// MLSD names all. That comes on a data connection, so it may have been cut like the first listing: STAT is
// asked, too.
std::vector<std::string> TBrennFtp::NamesToldOtherwise(std::size_t expected) {
  constexpr std::size_t kLeastLimit = 10;  // nobody limits listings to fewer entries
  std::vector<std::string> names;
  const auto add = [&names](std::vector<ListEntry> told) {
    for (ListEntry& entry : told) names.push_back(std::move(entry.name));
  };
  add(EntriesByStatus(expected));
  if (!names.empty() && names.size() < kLeastLimit) return names;
  for (const auto& [name, written] : EntriesByFacts()) names.push_back(name);
  if (names.empty() && expected > 0) add(FreshListing().entries);
  return names;
}

Listing TBrennFtp::ConfirmedListing() {
  Listing listing = FreshListing();
  if (!listing.IsWhole()) return listing;
  const std::vector<std::string> told = NamesToldOtherwise(listing.entries.size());
  const auto lacking = [&] {
    std::unordered_set<std::string_view> listed;
    for (const ListEntry& entry : listing.entries) listed.insert(entry.name);
    std::vector<std::string> names;
    for (const std::string& name : told)
      if (listed.insert(name).second) names.push_back(name);
    return names;
  };
  if (lacking().empty()) return listing;
  listing = FreshListing();  // a file may have come between the two
  std::ranges::move(lacking(), std::back_inserter(listing.unreadLines));
  return listing;
}

void TBrennFtp::ParseListing(std::string_view raw, std::vector<ListEntry>& entries) {
  const TDosTimeRec today = UnpackDosTime(CurrentDosTime());
  if (!ParseFtpListing(raw, session_.serverType, settings_.serverType.templates, today, entries))
    sizesReliable_ = false;
}

void TBrennFtp::KeepAliveTick() {
  const auto& [seconds, command] = settings_.keepAlive;
  const std::int64_t now = NowMs(), last = control_.LastActivity();
  if (seconds <= 0 || command.empty() || !Connected() || now - last < seconds * 1000LL) return;
  if (last != session_.lastKeepAlive) session_.idleSince = last;
  if (now - session_.idleSince > kLongestIdleMs) return;

  if (StartsWithNoCase(command, "LIST")) {
    (void)List(command.size() == 4 ? "LIST *.not" : "LIST" + command.substr(4),
               [](std::string_view) { return true; });
  } else if (SameNoCase(command, "RANDOM")) {
    constexpr std::size_t kCount = std::size(kHarmlessCommands);
    std::size_t& choice = session_.lastRandomCommand;
    choice = (choice + 1 + std::random_device()() % (kCount - 1)) % kCount;
    control_.Exchange(kHarmlessCommands[choice]);
  } else {
    ExchangeRaw(command);
  }
  session_.lastKeepAlive = control_.LastActivity();
}

}  // namespace remote

#include "remote/ftp_store_test_support.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/unicode.h"
#include "remote/ftp/reply_reader.h"

namespace remote {
namespace {

constexpr IpAddress kLoopback = 0x7F000001;
constexpr std::time_t kHalfAYear = 180 * 86400;
constexpr char kNothingThere[] = "550 No such file or directory";

std::string TimeText(std::time_t time, const char* format) {
  char text[32];
  std::tm parts;
  return std::string(text, std::strftime(text, sizeof text, format, gmtime_r(&time, &parts)));
}

}  // namespace

struct FtpStore::Node {
  bool isFolder = false, readable = true;
  std::string contents, link;  // a link leads to a path
  std::time_t time = std::time(nullptr);
  int identity = ++lastIdentity;
  std::map<std::string, std::shared_ptr<Node>> entries;  // hard links share theirs
  inline static std::atomic<int> lastIdentity = 0;
};

std::shared_ptr<FtpStore::Node> FtpStore::NewFolder() {
  auto folder = std::make_shared<Node>();
  folder->isFolder = true;
  return folder;
}

FtpStore::FtpStore() : root_(NewFolder()) {}

FtpStore::~FtpStore() = default;

std::string FtpStore::Spelt(std::string_view name) const {
  if (manners.dropsFinalDots) name = name.substr(0, name.find_last_not_of(". ") + 1);
  return manners.decomposes ? Decomposed(name) : std::string(name);
}

bool FtpStore::Same(std::string_view a, std::string_view b) const {
  const std::string one = Spelt(a), other = Spelt(b);
  return manners.ignoresCase ? FoldCase(one) == FoldCase(other) : one == other;
}

FtpStore::Place FtpStore::Look(std::string_view path, bool follow) const {
  Place place{.node = root_.get()};
  for (const std::string_view part : Split(path, '/')) {
    if (part.empty()) continue;
    if (place.node && !place.node->link.empty()) place.node = Look(place.node->link, true).node;
    if (!place.node || !place.node->isFolder) return {};
    place = {place.node, Spelt(part), nullptr};
    for (const auto& [name, node] : place.folder->entries)
      if (Same(name, part)) place = {place.folder, name, node.get()};
  }
  if (follow && place.node && !place.node->link.empty()) return Look(place.node->link, true);
  return place;
}

FtpStore::Place FtpStore::LookOrMakeFolders(std::string_view path) {
  for (std::size_t slash = 0; (slash = path.find('/', slash + 1)) != path.npos;)
    if (const Place place = Look(path.substr(0, slash), true); !place.node && place.folder)
      place.folder->entries[place.name] = NewFolder();
  const Place place = Look(path, false);
  EXPECT_TRUE(place.folder) << path;
  return place;
}

void FtpStore::Write(std::string_view path, std::string_view contents, std::time_t time) {
  std::lock_guard lock(mutex_);
  const Place place = LookOrMakeFolders(path);
  auto& node = place.folder->entries[place.name] = std::make_shared<Node>();
  node->contents = contents;
  node->time = time;
}

void FtpStore::MakeFolder(std::string_view path, bool readable, std::time_t time) {
  std::lock_guard lock(mutex_);
  const Place place = LookOrMakeFolders(path);
  if (!place.node) place.folder->entries[place.name] = NewFolder();
  Node& folder = *Look(path, false).node;
  folder.readable = readable;
  folder.time = time;
}

void FtpStore::Link(std::string_view path, std::string_view target) {
  Write(path, "");
  std::lock_guard lock(mutex_);
  Look(path, false).node->link = target;
}

void FtpStore::HardLink(std::string_view path, std::string_view target) {
  std::lock_guard lock(mutex_);
  const Place from = Look(target, false), to = LookOrMakeFolders(path);
  to.folder->entries[to.name] = from.folder->entries.at(from.name);
}

void FtpStore::Fill(std::string_view path, std::string_view contents) {
  std::lock_guard lock(mutex_);
  Node* node = Look(path, true).node;
  if (!node) return Write(path, contents);
  node->contents = contents;
  node->time = std::time(nullptr);
}

void FtpStore::Remove(std::string_view path) {
  std::lock_guard lock(mutex_);
  if (const Place place = Look(path, false); place.node) place.folder->entries.erase(place.name);
}

bool FtpStore::Exists(std::string_view path) const {
  std::lock_guard lock(mutex_);
  return Look(path, false).node;
}

std::string FtpStore::Contents(std::string_view path) const {
  std::lock_guard lock(mutex_);
  const Node* node = Look(path, true).node;
  EXPECT_TRUE(node) << path << " is missing on the server";
  return node ? node->contents : "";
}

std::vector<std::string> FtpStore::Names(std::string_view folder) const {
  std::lock_guard lock(mutex_);
  std::vector<std::string> names;
  if (const Node* node = Look(folder, true).node)
    for (const auto& [name, entry] : node->entries) names.push_back(name);
  return names;
}

std::vector<std::string> FtpStore::Commands() const {
  std::lock_guard lock(mutex_);
  return commands_;
}

std::ptrdiff_t FtpStore::Count(std::string_view beginning) const {
  return std::ranges::count_if(Commands(),
                               [&](std::string_view line) { return line.starts_with(beginning); });
}

std::string FtpStore::List(const Node& folder, bool all, Form form, bool& cut) const {
  std::string lines;
  std::size_t count = 0;
  const auto add = [&](const std::string& name, const Node& node) {
    if ((cut = count++ >= manners.mostEntries)) return;
    if (form != Form::Lines) {
      if (form == Form::Facts)
        lines += (node.isFolder ? "type=dir;" : "type=file;") + TimeText(node.time, "modify=%Y%m%d%H%M%S; ");
      return void(lines += name + "\r\n");
    }
    if (count > manners.keepsQuietAfter) return;
    const Node* shown = &node;
    if (manners.linksAsFolders && !node.link.empty())
      if (const Node* target = Look(node.link, true).node) shown = target;
    const bool isLink = !shown->link.empty(), recent = std::time(nullptr) - shown->time < kHalfAYear;
    lines += (isLink            ? "lrwxrwxrwx"
              : shown->isFolder ? "drwxr-xr-x"
                                : "-rw-r--r--") +
             std::string(" 1 u g ") + std::to_string(shown->contents.size()) +
             TimeText(shown->time + std::lround(manners.hoursEast * 3600),
                      recent ? " %b %e %H:%M " : " %b %e  %Y ") +
             name + (isLink ? " -> " + shown->link : "") + "\r\n";
  };
  if (all && manners.listsDots && form == Form::Lines)
    for (const char* dots : {".", ".."}) add(dots, folder);
  for (const auto& [name, node] : folder.entries)
    if (!cut && (all || !manners.hidesDotFiles || !name.starts_with('.'))) add(name, *node);
  return lines;
}

// One connection.
class FtpStore::Session {
 public:
  Session(FtpStore& store, std::string root, PeerLine& control)
      : store_(store), root_(std::move(root)), control_(control), folder_(store.manners.loginFolder) {}

  void Run() {
    control_.Say("220 ready");
    ScriptedFtp::Turn turn{control_, "",
                           [this] { return port_ ? control_.Connect(*port_) : control_.Accept(listener_); }};
    while (!(turn.command = control_.ReadLine()).empty()) {
      if (turn.command.ends_with("ABOR")) turn.command = "ABOR";
      std::function<bool(ScriptedFtp::Turn&)> before;
      {
        std::lock_guard lock(store_.mutex_);
        store_.commands_.push_back(turn.command);
        before = store_.before;
      }
      if (before && before(turn)) continue;
      const std::size_t blank = std::min(turn.command.find(' '), turn.command.size());
      const std::string reply = Answer(turn, turn.command.substr(0, blank),
                                       turn.command.substr(std::min(blank + 1, turn.command.size())));
      if (reply.empty()) return;  // hung up
      control_.Say(reply);
    }
  }

 private:
  // From the store's root, where "..", "." and links in `argument` lead nowhere above that of the login.
  std::string PathOf(const std::string& argument) const { return root_ + Absolute(argument); }
  std::string Absolute(const std::string& argument) const {
    const std::string whole = argument.starts_with('/') ? argument : folder_ + '/' + argument;
    std::string path;
    for (const std::string_view part : Split(whole, '/'))
      if (part == "..")
        path.resize(path.empty() ? 0 : path.rfind('/'));
      else if (!part.empty() && part != ".")
        (path += '/') += part;
    return path;
  }

  std::string Answer(ScriptedFtp::Turn& turn, const std::string& verb, const std::string& argument) {
    std::unique_lock lock(store_.mutex_);
    const std::uint64_t start = verb == "RETR" || verb == "STOR" ? std::exchange(rest_, 0) : 0;
    const std::string path = PathOf(argument);
    if (verb == "MLSD") {
      const Node* folder = store_.Look(path, true).node;
      if (!store_.manners.knowsMlsd) return "500 what?";
      if (!folder || !folder->readable) return "550 Permission denied";
    }
    if (verb == "LIST" || verb == "NLST" || verb == "MLSD")
      return SendListing(turn,
                         verb == "LIST"   ? Form::Lines
                         : verb == "NLST" ? Form::Names
                                          : Form::Facts,
                         argument, lock);
    if (verb == "STAT" && store_.manners.listsByStatus) return TellStatus(path, argument);
    if (verb == "RETR") return SendFile(turn, path, start, lock);
    if (verb == "STOR" || verb == "APPE") return TakeFile(turn, path, start, verb == "APPE", lock);

    const Place itself = store_.Look(path, false);
    const Node* node = store_.Look(path, true).node;
    const bool isFolder = node && node->isFolder;
    if (verb == "CWD" || verb == "CDUP") {
      const std::string wanted = verb == "CDUP" ? ".." : argument;
      const Node* folder = store_.Look(PathOf(wanted), true).node;
      if (!folder || !folder->isFolder) return kNothingThere;
      folder_ = Absolute(wanted);
      return "250 ok";
    }
    if (verb == "MLST" && store_.manners.knowsMlst)
      return !node ? kNothingThere
                   : "250-Begin\r\n type=" + std::string(isFolder ? "dir" : "file") +
                         ";unique=" + std::to_string(node->identity) + "; " + argument + "\r\n250 End";
    if (verb == "PWD") {
      const std::string folder = folder_.empty() ? "/" : folder_;
      return "257 \"" + (store_.manners.doublesQuotes ? ReplaceChar(folder, '"', "\"\"") : folder) +
             "\" is the current directory";
    }
    if (verb == "MKD") {
      if (itself.node || !itself.folder) return "550 Cannot create it";
      itself.folder->entries[itself.name] = NewFolder();
      return "257 made";
    }
    if (verb == "RMD" || verb == "DELE") {
      if (!itself.node || !itself.folder) return kNothingThere;
      if (itself.node->isFolder != (verb == "RMD")) return "550 Wrong kind";
      if (!itself.node->entries.empty()) return "550 Directory not empty";
      itself.folder->entries.erase(itself.name);
      return "250 deleted";
    }
    if (verb == "RNFR") {
      renamed_ = path;
      return itself.node ? "350 to what?" : kNothingThere;
    }
    if (verb == "RNTO") return Rename(path);
    if (verb == "SIZE")
      return node && !isFolder ? "213 " + std::to_string(node->contents.size()) : kNothingThere;
    if (verb == "MFMT") {
      const Place dated = store_.Look(PathOf(argument.substr(15)), true);
      if (!dated.node) return kNothingThere;
      dated.node->time = *FileTimeOfDigits(argument.substr(0, 14)) / 1'000'000'000;
      return "213 Modify=" + argument;
    }
    if (verb == "MDTM") return node && !isFolder ? TimeText(node->time, "213 %Y%m%d%H%M%S") : kNothingThere;
    if (verb == "MLST")  // as proftpd does it: a link keeps its own permissions
      return !itself.node ? kNothingThere
                          : "250-Facts\r\n modify=20200101000000;perm=" +
                                std::string(itself.node->isFolder ? "flcdmpe" : "adfrw") +
                                ";type=" + (isFolder ? "dir" : "file") + "; " + argument + "\r\n250 End";
    if (verb == "FEAT" && store_.manners.namesMlsd)
      return "211-Features:\r\n MLST type*;modify*;\r\n MFMT\r\n211 End";
    if (verb == "REST") {
      rest_ = std::strtoull(argument.c_str(), nullptr, 10);
      return "350 go on";
    }
    if (verb == "PASV" && listener_.Listen({kLoopback}) == Net::Done) {
      port_.reset();
      return "227 (" + PortArgument(listener_.Local()) + ")";
    }
    if (verb == "PORT") port_ = ParsePasvReply(turn.command);
    return verb == "USER"                                       ? "331 password?"
           : verb == "PASS"                                     ? "230 welcome"
           : verb == "SYST"                                     ? "215 UNIX Type: L8"
           : verb == "ABOR"                                     ? "226 aborted"
           : verb == "QUIT"                                     ? "221 bye"
           : verb == "TYPE" || verb == "PORT" || verb == "NOOP" ? "200 ok"
           : verb == "SITE"                                     ? "200 changed"
                                                                : "500 what?";
  }

  std::string Rename(const std::string& path) {
    const Place from = store_.Look(renamed_, false);
    if (!from.node || !from.folder) return kNothingThere;
    Place to = store_.Look(path, false);
    if (!to.folder || (to.node && to.node->isFolder && to.node != from.node)) return "550 Cannot rename";
    const std::shared_ptr<Node> moved = from.folder->entries.at(from.name);
    from.folder->entries.erase(from.name);
    if (to.node) to.folder->entries.erase(to.name);
    to.folder->entries[store_.Spelt(NameOf(path))] = moved;
    return "250 renamed";
  }

  std::string TellStatus(const std::string& path, const std::string& argument) {
    const bool all = argument.starts_with('-');
    const Node* folder = store_.Look(all ? PathOf("") : path, true).node;
    if (!folder || !folder->isFolder || !folder->readable) return "450 Cannot read it";
    bool cut = false;
    return "213-Status follows:\r\n" + store_.List(*folder, all, Form::Lines, cut) + "213 End of status";
  }

  std::string SendListing(ScriptedFtp::Turn& turn, Form form, const std::string& argument,
                          std::unique_lock<std::recursive_mutex>& lock) {
    const bool isName = store_.manners.optionsMayBeNames && store_.Look(PathOf(argument), true).node;
    const std::size_t options =
        argument.starts_with('-') && !isName ? std::min(argument.find(' '), argument.size()) : 0;
    const bool all = argument.substr(0, options).find('a') != argument.npos;
    const Place place = store_.Look(PathOf(std::string(Trimmed(argument.substr(options)))), true);
    if (!place.node) return kNothingThere;
    bool cut = false;
    std::string lines, end = "226 done";
    if (place.node->isFolder && !place.node->readable) {
      end = store_.manners.unreadable;
    } else if (place.node->isFolder) {
      lines = store_.List(*place.node, all, form, cut);
    } else {
      Node only;
      only.entries[place.name] = std::make_shared<Node>();
      only.entries[place.name]->contents = place.node->contents;
      only.entries[place.name]->time = place.node->time;
      lines = store_.List(only, false, form, cut);
    }
    if (cut) {
      const std::string count = std::to_string(store_.manners.mostEntries);
      end = "226-Options: -l\r\n226 Output truncated to " + count + " matches";
    }
    if (const auto most = store_.manners.cutsListing) {
      if (!store_.manners.cutsEachListing) store_.manners.cutsListing.reset();
      std::size_t end = 0;
      for (std::size_t i = 0; i < *most; ++i) end = lines.find('\n', end) + 1;
      lines.resize(end);
    }
    lock.unlock();
    control_.Say("150 here it comes");
    PeerLine data = turn.data();
    data.Send(lines);
    data.Close();
    return end;
  }

  std::string SendFile(ScriptedFtp::Turn& turn, const std::string& path, std::uint64_t start,
                       std::unique_lock<std::recursive_mutex>& lock) {
    const Node* node = store_.Look(path, true).node;
    if (!node || node->isFolder) return kNothingThere;
    std::string bytes = node->contents.substr(std::min<std::size_t>(start, node->contents.size()));
    const auto most = std::exchange(store_.manners.hangsUpAfter, std::nullopt);
    lock.unlock();
    control_.Say("150 Opening BINARY mode data connection (" + std::to_string(bytes.size()) + " bytes)");
    PeerLine data = turn.data();
    data.Send(bytes.substr(0, most.value_or(bytes.size())));
    data.Close();
    return most ? "" : "226 done";
  }

  std::string TakeFile(ScriptedFtp::Turn& turn, const std::string& path, std::uint64_t start, bool append,
                       std::unique_lock<std::recursive_mutex>& lock) {
    const Place place = store_.Look(path, true), itself = store_.Look(path, false);
    if (!itself.folder || (place.node && place.node->isFolder)) return "550 Cannot write it";
    std::string whole = place.node ? place.node->contents : "";
    if (!append) whole.resize(start);
    const std::string target = place.node && itself.node != place.node ? itself.node->link : path;
    const auto most = std::exchange(store_.manners.hangsUpAfter, std::nullopt);
    store_.Fill(target, whole);  // servers empty the file before its first byte comes
    lock.unlock();
    control_.Say("150 go");
    PeerLine data = turn.data();
    store_.Fill(target, whole += most ? data.Read(*most) : data.ReadAll());
    data.Close();
    return most ? "" : "226 done";
  }

  FtpStore& store_;
  const std::string root_;
  PeerLine& control_;
  std::string folder_, renamed_;  // "" is the root
  std::uint64_t rest_ = 0;
  Socket listener_;
  std::optional<Endpoint> port_;
};

ConnectionSettings FtpStore::Login(const std::string& root) {
  const std::string seenAsRoot = root == "/" ? "" : root;
  doors_.emplace_back([this, seenAsRoot](PeerLine& control) { Session(*this, seenAsRoot, control).Run(); });
  return {.hostname = doors_.back().Host(), .username = "u", .password = "p"};
}

OnStore::Clock::Clock() {
  const auto now = [this] {
    return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1) + ahead;
  };
  SetClockForTests(now, {});
}

OnStore::Clock::~Clock() {
  SetClockForTests({}, {});
}

OnStore::~OnStore() {
  uses.clear();
  CloseAllSlotsAtOnce();
}

TProtoFtp& OnStore::Connect(const ConnectionSettings& settings) {
  TProtoFtp& ftp = *uses.emplace_back(FillSlot(MakeTransport(settings)), progress, host);
  EXPECT_EQ(ftp.Connect(), ConnectResult::Connected);
  return ftp;
}

}  // namespace remote

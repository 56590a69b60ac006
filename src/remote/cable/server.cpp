#include "remote/cable/server.h"

#include <algorithm>
#include <utility>

#include "foundation/files/look_up.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/drives/volumes.h"
#include "platform/files/changing.h"
#include "platform/files/file.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/cable/link.h"

namespace remote::cable {
namespace {

constexpr std::string_view kFileError = "FILE ERROR ", kDirError = "DIR ERROR ";
constexpr int kWaitEveryMs = 1000;

bool StartsWithDrive(std::string_view path) {
  return path.size() >= 3 && path.substr(1, 2) == ":\\" &&
         std::ranges::any_of(Drives(), [&](const Drive& drive) {
           return SameNoCase(path.substr(0, 1), std::string_view(&drive.letter, 1));
         });
}

// A drive's root cannot be removed or renamed, also where it stands for an ordinary folder.
std::optional<std::string> ServedEntry(std::string_view named) {
  std::optional<std::string> path = ServedPath(named);
  return path && !IsRootPath(*path) ? path : std::nullopt;
}

// For what is done to a link itself: then it does not matter where that leads.
std::optional<std::string> ServedEntryOrLink(std::string_view named) {
  if (const std::optional<std::string> folder = ServedPath(FolderOf(named))) {
    const std::string path = AddBackslash(*folder) + std::string(NameOf(named));
    Entry entry;
    if (!IsDotDir(NameOf(named)) && !NameOf(named).empty() && StatItself(path, entry) == 0 && entry.link)
      return path;
  }
  return ServedEntry(named);
}

IoError OpenServed(std::string_view named, File& file, Entry& entry) {
  const std::optional<std::string> path = ServedPath(named);
  if (!path) return io::kDenied;
  const IoError error = file.Open(*path, Access::Read);
  return error ? error : file.Stat(entry);
}

std::string DriveListing() {
  std::string listing;
  for (const Drive& drive : Drives())
    if (drive.kind != VolumeKind::None) listing += Upper(std::string(1, drive.letter)) + ":\t0\t0\t16\r\n";
  return listing;
}

class Server {
 public:
  Server(LptPort& port, const TransportJob& job)
      : job_(job), link_(port, job, [this](const std::string& line, StatusKind kind) { Log(line, kind); }) {}

  void Run() {
    link_.Line().Idle();
    Log("Server: waiting for the client...", StatusKind::Session);
    while (link_.Line().WaitForAttention()) {
      const std::optional<std::string> command = link_.ReceiveText();
      if (!command || job_.Cancelled() || !CarryOut(*command)) told_ = {};
    }
  }

 private:
  // Each returns whether the exchange went well.
  using Handler = bool (Server::*)(std::string_view argument);

  bool CarryOut(std::string_view command) {
    static constexpr std::pair<std::string_view, Handler> kCommands[] = {
        {"PUT ", &Server::NoteTarget},    {"APUT ", &Server::NoteTarget},
        {"TIME ", &Server::NoteTime},     {"ATTR ", &Server::NoteAttributes},
        {"REST ?", &Server::OfferResume}, {"REST ", &Server::NoteOffset},
        {"SIZE ", &Server::ServePut},     {"GET ", &Server::ServeGet},
        {"AGET ", &Server::ServeGet},     {"LIST ", &Server::ServeList},
        {"DEL ", &Server::ServeDelete},   {"MD ", &Server::ServeMakeDir},
        {"RD ", &Server::ServeRemoveDir}, {"CONNECT", &Server::AnswerConnect},
        {"RNFR ", &Server::NoteSource},   {"RNTO ", &Server::ServeRename},
    };
    constexpr std::string_view kTooLong = "?";  // neither a path nor a number, so its command refuses it
    for (const auto& [word, handler] : kCommands)
      if (command.starts_with(word))
        return (this->*handler)(command.size() > kLongestText ? kTooLong : command.substr(word.size()));
    link_.Line().SignalUnknownCommand();
    return false;
  }

  void Log(const std::string& line, StatusKind kind) const { job_.events.Status(TextFromFile(line), kind); }

  bool LogResult(std::string_view what, bool done) const {
    Log(std::string(what) + (done ? " OK" : " FAILED"), StatusKind::Copied);
    return done;
  }

  bool Answer(std::string_view errorReply, IoError error) {
    return link_.Say(error ? std::string(errorReply) + std::to_string(error) : "OK") && !error;
  }

  bool AnswerConnect(std::string_view wishes) {
    told_ = {};
    shortNames_ |= wishes.find('S') != wishes.npos;
    if (!link_.Say(shortNames_ ? "OK S" : "OK")) return false;
    Log("Connection established!", StatusKind::Session);
    return true;
  }

  bool NoteTarget(std::string_view path) {
    told_ = {.target = std::string(path)};
    return true;
  }

  bool NoteTime(std::string_view number) {
    told_.facts.time = WholeNumber<std::int64_t>(number).value_or(-1);
    return true;
  }

  bool NoteAttributes(std::string_view number) {
    told_.facts.attributes = WholeNumber<std::int64_t>(number).value_or(-1);
    return true;
  }

  bool NoteOffset(std::string_view number) {
    told_.facts.offset = std::max<std::int64_t>(WholeNumber<std::int64_t>(number).value_or(0), 0);
    return true;
  }

  bool NoteSource(std::string_view path) {
    told_.source = path;
    return true;
  }

  // Where there is nothing to continue, the upload follows from its beginning.
  bool OfferResume(std::string_view) {
    File file;
    Entry part;
    const IoError error = OpenServed(told_.target, file, part);
    told_.partSize = error ? 0 : part.size;
    told_.facts.offset = ResumeOffset(told_.partSize);
    return link_.Say(error ? "REST ERROR " + std::to_string(error)
                           : "REST=" + std::to_string(told_.facts.offset));
  }

  bool ServePut(std::string_view size) {
    Told told = std::exchange(told_, {});
    told.facts.size = WholeNumber<std::int64_t>(size).value_or(-1);
    const std::optional<std::string> path = ServedEntry(told.target);
    Outcome outcome = path && told.partSize > 0 ? Outcome::Different : Outcome::Refused;
    if (path && std::cmp_less_equal(told.partSize, told.facts.size))
      outcome = link_.ReceiveFile(*path, told.facts);
    else
      link_.RefuseContents(told.facts);
    if (outcome == Outcome::Different) Log(LoadLangString(text::kSourceAndTargetDiffer), StatusKind::Traffic);
    return LogResult("UPLOAD", outcome == Outcome::Done);
  }

  bool ServeGet(std::string_view named) {
    const std::uint64_t offset = std::exchange(told_, {}).facts.offset;
    File file;
    Entry entry;
    if (const IoError error = OpenServed(named, file, entry))
      return LogResult("DOWNLOAD", Answer(kFileError, error));
    return LogResult("DOWNLOAD", (offset == 0 || link_.Say("REST " + std::to_string(offset))) &&
                                     link_.SendFile(file, entry, offset) == Outcome::Done);
  }

  // io::kAborted: the client waits no longer.
  IoError ListFolder(std::string_view named, std::string& listing) {
    const std::optional<std::string> folder = ServedPath(FolderOf(named));
    if (!folder) return io::kDenied;
    const MaskList mask = NameOf(named).empty() ? MaskList() : MaskList(NameOf(named));
    std::int64_t heardAt = NowMs();
    DirReader reader;
    IoError error = reader.Open(*folder);
    for (Entry entry; !error && !(error = reader.Next(entry));) {
      if (!IsDotDir(entry.name) && (entry.IsFolder() || mask.Matches(entry.name)))
        listing += ListingLine(entry);
      if (NowMs() - heardAt <= kWaitEveryMs) continue;
      if (job_.Cancelled() || !link_.Say("WAIT")) return io::kAborted;
      heardAt = NowMs();
    }
    return error == io::kNoMoreFiles ? 0 : error;
  }

  bool ServeList(std::string_view named) {
    const bool root = named.empty() || named == "\\";
    std::string listing = root ? DriveListing() : "";
    const IoError error = root ? 0 : ListFolder(named, listing);
    return LogResult("LIST",
                     error ? error != io::kAborted && Answer(kDirError, error) : link_.SendListing(listing));
  }

  bool ServeDelete(std::string_view named) {
    const std::optional<std::string> path = ServedEntryOrLink(named);
    return Answer(kFileError, path ? Remove(*path, true) : io::kDenied);
  }

  bool ServeMakeDir(std::string_view named) {
    const std::optional<std::string> path = ServedPath(named);
    const IoError error = path ? MakeDir(*path) : io::kDenied;
    return Answer(kDirError, path && IsDirectory(*path) ? 0 : error);
  }

  bool ServeRemoveDir(std::string_view named) {
    const std::optional<std::string> path = ServedEntry(named);
    return Answer(kDirError, path ? RemoveDir(*path) : io::kDenied);
  }

  bool ServeRename(std::string_view named) {
    const std::optional<std::string> source = std::exchange(told_.source, std::nullopt);
    if (!source) return false;
    const std::optional<std::string> from = ServedEntryOrLink(*source), to = ServedEntry(named);
    return Answer("RENAME ERROR ", from && to ? Rename(*from, *to) : io::kDenied);
  }

  // What the client has said ahead of the command that uses it. Paths are checked when they are used.
  struct Told {
    std::string target = {};
    std::optional<std::string> source = {};
    FileFacts facts = {};
    std::uint64_t partSize = 0;  // of what the client wants to continue
  };

  const TransportJob job_;
  Link link_;
  Told told_;
  bool shortNames_ = false;  // wished for and confirmed; there are none
};

}  // namespace

// Every folder on the way is looked at: /proc holds links that lead out of it again, to whatever a program
// has open.
std::optional<std::string> ServedPath(std::string_view named) {
  if (!StartsWithDrive(named) || named.find('\0') != named.npos) return std::nullopt;
  const std::string path = FullPath(named);
  for (std::size_t end = 2; end != path.npos;) {
    end = path.find('\\', end + 1);
    if (Volume volume; VolumeOf(path.substr(0, end), volume) || volume.isVirtual) return std::nullopt;
  }
  return path;
}

void RunServer(LptPort& port, const TransportJob& job) {
  Server(port, job).Run();
}

}  // namespace remote::cable

// Which program opens, edits or prints a document, opens an address or plays a sound.
#include <unistd.h>

#include <algorithm>

#include "platform/ascii.h"
#include "platform/desktop/file_types.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

bool IsPrintable(const std::string& type) {
  return type.starts_with("text/") || type.starts_with("image/") || type == "application/pdf" ||
         type == "application/postscript";
}

std::vector<std::string> WordsOf(std::string_view text) {
  std::vector<std::string> words;
  bool quoted = false, inWord = false;
  for (const char c : text) {
    if (c == ' ' && !quoted) {
      inWord = false;
      continue;
    }
    if (!inWord) words.emplace_back();
    inWord = true;
    if (c == '"') {
      quoted = !quoted;
    } else {
      words.back() += c;
    }
  }
  return words;
}

std::string_view NameIn(std::string_view host) {
  return host.substr(host.rfind('/') + 1);
}

}  // namespace

Command CommandFromText(std::string_view text, std::string_view path) {
  Command command;
  bool placed = path.empty();
  for (const std::string& word : WordsOf(text)) {
    if (command.program.empty()) {
      command.program = TypedPath(word);
      continue;
    }
    Argument argument;
    std::string_view rest = word;
    for (std::size_t at; (at = rest.find("%1")) != rest.npos; rest.remove_prefix(at + 2)) {
      argument.Text(rest.substr(0, at));
      if (!path.empty()) argument.Path(path);
      placed = true;
    }
    command.arguments.push_back(argument.Text(rest));
  }
  if (!placed) command.arguments.push_back(Argument().Path(path));
  return command;
}

std::optional<Command> ProgramFor(std::string_view path, std::string_view verb) {
  const std::string target = RealPath(HostPath(path));
  if (target.empty()) return std::nullopt;
  // A link "photo.jpg" opens as a picture: it never starts the program that it leads to.
  const std::string link = HostPath(path);
  const std::string host = MayNameProgram(NameIn(link)) ? target : link;
  const std::string full = FullPath(path);
  const Argument document = Argument().Path(full);
  std::string type = MimeTypeOfFile(host);
  if (host.ends_with(".desktop")) {
    const bool isProgram = access(target.c_str(), X_OK) == 0 || IsInApplications(target);
    if (isProgram && verb == "open") return CommandOfEntry(target);
    type = "text/plain";
  }

  const std::size_t dot = host.find('.', host.rfind('/') + 2);
  const std::string extension = dot == host.npos ? "." : host.substr(host.rfind('.'));
  const std::string ownType = UserFileTypes().Get(extension).value_or("");
  if (!ownType.empty()) type = ownType;
  if (verb == "open" && DesktopFileTypes().Get(extension) && !FileTypes().Get(extension))
    return std::nullopt;  // the user has taken the association away
  const std::string command = "\\shell\\" + std::string(verb) + "\\command";
  for (const std::string& key : {type, extension}) {
    const std::string own = UserFileTypes().Get(key + command).value_or("");
    if (!own.empty()) return CommandFromText(own, full);
  }
  if (verb == "print" && IsPrintable(type) && !FindProgram("lp").empty())
    return Command{"lp", {document}, {}};
  if (verb != "open" || !FileTypes().Get(type + command))
    return std::nullopt;  // none, or the user deleted it
  return ApplicationFor(type, document);
}

bool OpensAsProgram(std::string_view path) {
  return MayNameProgram(NameIn(HostPath(path))) && IsProgram(path);
}

std::vector<OpensWith> ProgramsToOpen(std::string_view path) {
  return ApplicationsFor(MimeTypeOfFile(HostPath(path)), Argument().Path(FullPath(path)));
}

IoError PlaySoundFile(std::string_view path) {
  for (const char* player : {"pw-play", "paplay", "aplay"}) {
    if (!FindProgram(player).empty()) return Start({player, {Argument().Path(path)}, {}});
  }
  return io::kNotSupported;
}

IoError OpenUrl(std::string_view url) {
  const std::string scheme = LowerAscii(url.substr(0, url.find(':')));
  const bool known = scheme == "http" || scheme == "https" || scheme == "ftp" || scheme == "mailto";
  const bool clean =
      std::none_of(url.begin(), url.end(), [](char c) { return static_cast<unsigned char>(c) <= ' '; });
  if (!known || !clean || url.size() <= scheme.size() + 1) return io::kDenied;
  const Argument address = Argument().Text(url);
  if (const auto command = ApplicationFor("x-scheme-handler/" + scheme, address)) return Start(*command);
  return FindProgram("xdg-open").empty() ? io::kNoProgram : Start({"xdg-open", {address}, {}});
}

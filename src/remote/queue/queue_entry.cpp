#include "remote/queue/queue_entry.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/connections/addresses.h"
#include "remote/connections/slots.h"

namespace remote {
namespace {

constexpr std::string_view kArrow = " -> ";
constexpr struct {
  QueueEntry::Kind kind;
  std::string_view prefix;
} kPrefixes[] = {{QueueEntry::Upload, "put:"},    {QueueEntry::Copy, "copy:"},
                 {QueueEntry::Move, "move:"},     {QueueEntry::Firewall, "firewall:"},
                 {QueueEntry::Header, "header:"}, {QueueEntry::CopyFlags, "copyflags:"}};

std::string_view From(std::string_view text, std::string_view passedOver) {
  return text.substr(std::min(text.find_first_not_of(passedOver), text.size()));
}

// "copy://c:\a" means c:\a, but "copy:/home/a" is a host path.
std::string LocalSource(std::string_view text) {
  const std::string_view bare = From(text, "/");
  const std::string path = TypedPath(IsAbsolutePath(bare) ? bare : text);
  return IsRootPath(path) ? path : std::string(DelPathDelim(path));
}

std::string RemoteSide(const QueueEntry& entry, const std::string& name) {
  if (!entry.server) return WithoutPassword(name);
  const std::string folder = name.starts_with('/') ? "" : AddSlash(entry.server->path);
  return UrlOfAccount(entry.server->settings) +
         (name.starts_with('/') || folder.starts_with('/') ? "" : "/") + folder + name;
}

}  // namespace

bool QueueEntry::NeedsTargetFolder() const {
  return !IsDirective() && !IsAbsolutePath(kind == Upload ? source : target);
}

std::optional<QueueEntry> EntryOfLine(std::string_view bytes) {
  const std::string line = TextFromFile(bytes);
  std::string_view text = From(line, " \t");
  if (text.empty() || text.starts_with("OK-") || text.starts_with(';')) return std::nullopt;
  QueueEntry entry{.line = std::string(bytes)};
  const auto known =
      std::ranges::find_if(kPrefixes, [&](const auto& each) { return StartsWithNoCase(text, each.prefix); });
  if (known != std::end(kPrefixes)) {
    entry.kind = known->kind;
    text = From(text.substr(known->prefix.size()), " ");
  }
  const std::size_t arrow = entry.IsDirective() ? text.npos : text.find(kArrow);
  entry.source = text.substr(0, arrow);
  if (entry.IsDirective()) return entry;

  if (arrow != text.npos) entry.target = RemoveQuotes(text.substr(arrow + kArrow.size()));
  if (entry.source.ends_with('/') || entry.source.ends_with('\\')) entry.listed.Attr = attr::kFolder;
  if (entry.kind != QueueEntry::Download) entry.source = LocalSource(entry.source);
  if (entry.kind == QueueEntry::Upload) return entry;
  const bool intoFolder = entry.target.ends_with('/');
  entry.target = intoFolder ? AddBackslash(TypedPath(entry.target)) : TypedPath(entry.target);
  return entry;
}

std::string LineOf(const QueueEntry& entry) {
  const auto known =
      std::ranges::find_if(kPrefixes, [&](const auto& each) { return each.kind == entry.kind; });
  std::string line(known == std::end(kPrefixes) ? "" : known->prefix);
  if (entry.kind == QueueEntry::Header)  // it may hold a cookie or a login
    return line + " " + entry.source.substr(0, entry.source.find(':')) + ": ...";
  if (entry.IsDirective()) return line + (entry.kind == QueueEntry::Firewall ? " " : "") + entry.source;
  if (entry.kind == QueueEntry::Download || entry.kind == QueueEntry::Delete)
    line +=
        entry.listed.IsDir() ? AddSlash(RemoteSide(entry, entry.source)) : RemoteSide(entry, entry.source);
  else
    line += entry.source;
  if (entry.target.empty()) return line;
  return line.append(kArrow).append(entry.kind == QueueEntry::Upload ? RemoteSide(entry, entry.target)
                                                                     : entry.target);
}

}  // namespace remote

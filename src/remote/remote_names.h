// Names and paths of a server. The program holds them in its own spelling (platform/paths.h), each part
// between two "/" by itself; the server gets its own bytes back.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/clock.h"
#include "remote/listing/list_entry.h"

namespace remote {

std::string PathFromServer(std::string_view bytes);
std::string PathToServer(std::string_view path);
bool SameRemotePath(std::string_view a, std::string_view b);         // by bytes, but for a final "/"
bool SameButForCase(std::string_view name, std::string_view other);  // servers may take them for one
bool LiesBelow(std::string_view path, std::string_view directory);
bool StartsWithSlash(std::string_view path);  // "/" or "\"
bool FitsInOneLine(std::string_view bytes);   // no CR, LF or NUL, which would end a command

// Names or paths that some server takes for one have one key.
std::string RemoteKey(std::string_view path);

// A line of a listing that is known to stand for no entry, such as "total 8".
bool IsHeadingOrSum(std::string_view line);

// Others put files there, too: so long a listing tells what stands under a name. Big ones hold longer, or a
// transfer of many small files would spend its time on reading them again.
constexpr std::int64_t ListingHoldsMs(std::int64_t readInMs) {
  return std::max<std::int64_t>(10'000, 20 * readInMs);
}

// What a listing tells of a file, and so whether another program has written it since.
struct ListedFile {
  std::uint64_t size = kUnknownSize;
  DosTime time = kUnknownDate;
  bool link = false;
  bool operator==(const ListedFile&) const = default;
};

// The names in one remote directory, for telling whether a target exists.
class NameList {
 public:
  enum class Match { None, Exact, OtherCase };  // the last for all that some server takes for the same name
  Match Find(std::string_view name) const;
  void Insert(std::string_view name, const ListedFile& file = {});
  ListedFile FileOf(std::string_view name) const;
  void Remove(std::string_view name);
  std::size_t Count() const { return files_.size(); }
  // A line of the listing that was not understood. Every name made of its words counts as one that exists.
  void InsertUnread(std::string_view line);
  std::int64_t readInMs = 0;
  bool IsOld() const { return outdated_ || NowMs() - sinceMs_ > ListingHoldsMs(readInMs); }
  void Outdate() { outdated_ = true; }  // a question has been open meanwhile

 private:
  bool MayBeUnread(std::string_view name) const;

  std::unordered_map<std::string, std::vector<std::string>> byFoldedName_;
  std::unordered_set<std::string> unreadWords_;
  std::unordered_map<std::string, ListedFile> files_;
  std::int64_t sinceMs_ = NowMs();
  bool outdated_ = false;
};

}  // namespace remote

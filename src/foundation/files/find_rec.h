// Listings as panels and operations read them, whether they come from a local folder, a server or a plug-in:
// TFindRec holds one entry and the listing it came from.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/files/files.h"

struct TFindRec;

// What lies behind an open search. Servers and plug-ins bring their own.
class SearchSource {
 public:
  virtual ~SearchSource() = default;
  // 18 = complete; any other error = the listing broke off, so what it lacks may still exist.
  [[nodiscard]] virtual IoError Next(TFindRec& record) = 0;
};

struct TFindRec {
  std::string Name;
  std::uint64_t Size = 0;      // 0 for folders
  std::uint8_t Attr = 0;       // attr:: bits; remote listings add 0x40
  std::uint32_t FullAttr = 0;  // local: Attr, with 0x400 for a link; remote: the Unix mode
  std::uint32_t Time = 0;      // packed local DOS time of the last change, or of the last access by setting
  ::FileTime ExactTime = 0;    // the same to the nanosecond
  std::unique_ptr<SearchSource> Open;  // null: no search is open
  bool IsFolder() const { return Attr & attr::kFolder; }
};
constexpr std::uint32_t kLinkAttr = 0x400;

// Attribute masks: entries with a bit that the mask lacks are passed over.
constexpr std::uint8_t kAllEntries = 0x37, kFilesOnly = 0x27, kPlainFilesOnly = 0x21;

// "folder\*.*", "folder\*.txt" or the path of one entry, which costs a single look. 2: nothing matches; 18:
// all matches were refused by the mask.
[[nodiscard]] IoError SearchFirst(std::string_view pattern, std::uint8_t mask, TFindRec& record);
[[nodiscard]] IoError SearchNext(TFindRec& record);  // closes the search at its end (18) and on an error
void SearchClose(TFindRec& record);

enum class PathKind { Missing, File, Folder };
PathKind GetPathKind(std::string_view path);
inline bool IsDirectory(std::string_view path) {
  return GetPathKind(path) == PathKind::Folder;
}
inline bool PathExists(std::string_view path) {
  return GetPathKind(path) != PathKind::Missing;
}

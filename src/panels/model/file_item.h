// One entry of a list, whether it comes from a local folder, an archive, a server, a plug-in or a shell
// folder. FileData is what the listing says of it; tfileitem adds what a panel keeps for it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/text/dos_time.h"
#include "platform/files/entry.h"

constexpr std::int64_t kSizeUnknown = -1;     // shown as "?", counts as 0 in sums
constexpr std::int64_t kNoSize = -2;          // shown as nothing, counts as 0 in sums
constexpr DosTime kDateUnknown = 0xFFFFFFFF;  // shown as "?"
constexpr DosTime kNoDate = 0xFFFFFFFE;       // shown as nothing

// FileData::Flags
namespace flag {
constexpr std::uint32_t kLink = 1;              // a link to a file or folder: no operation enters it
constexpr std::uint32_t kExecutable = 2;        // the host may execute this file
constexpr std::uint32_t kModeValid = 4;         // UnixMode is known, also when it is 0
constexpr std::uint32_t kDateOnly = 8;          // the listing gives no time of day
constexpr std::uint32_t kUnpackable = 0x10;     // archives: the built-in unpacker knows the method
constexpr std::uint32_t kEncrypted = 0x20;      // archives
constexpr std::uint32_t kMultiVolume = 0x40;    // archives: one volume of several
constexpr std::uint32_t kContinued = 0x80;      // archives: goes on in the next volume
constexpr std::uint32_t kHasPath = 0x100;       // shell folders: a file or folder with a path of its own
constexpr std::uint32_t kSearchResult = 0x200;  // the name is a full path
constexpr std::uint32_t kGroupEnd = 0x400;      // search results: a line is drawn below
constexpr std::uint32_t kHeading = 0x800;       // printing: the name of a folder above its files
constexpr std::uint32_t kShared = 0x1000;       // a folder that this computer shares
constexpr std::uint32_t kZoneKnown = 0x2000;  // servers: the date is true, whatever zone its listings are in
constexpr std::uint32_t kOddSecond = 0x4000;  // then: it is one second later, which DateTime cannot hold
}  // namespace flag

// tfileitem::Marks. They belong to the panel, not to the entry: PanelState sets them.
namespace mark {
constexpr std::uint8_t kSelected = 1;
constexpr std::uint8_t kDropTarget = 2;   // under a drag that would drop into it: framed, and drawn as open
constexpr std::uint8_t kQuickSearch = 4;  // found by the quick search
constexpr std::uint8_t kCounted = 8;      // a folder whose size is known, though it may be 0
constexpr std::uint8_t kOpened = 16;  // in a tree the other panel's folder; in a list what is being opened
constexpr std::uint8_t kDrawnOpen = kDropTarget | kOpened;
}  // namespace mark

constexpr char kTreeRootName[] = ".\\.";  // the name of the root in a panel's tree

// What a listing says about an entry.
struct FileData {
  std::string Name = {};       // ".." for the parent; with folders ("sub\name") in branch views and results
  std::int64_t Size = 0;       // 0 for folders
  std::int64_t Seq = 0;        // place in the listing; in archives the locator of the entry
  DosTime DateTime = kNoDate;  // local time
  std::uint32_t Flags = 0;     // flag::
  std::uint16_t Source = 0;    // orders before Seq: disk of an archive, plug-in, shell group
  std::uint16_t UnixMode = 0;
  std::uint8_t Attr = 0;  // attr:: of platform/files/entry.h

  bool IsDir() const { return Attr & attr::kFolder; }
  bool IsParent() const { return IsDir() && Name == ".."; }
  bool IsTreeRoot() const { return Name == kTreeRootName; }
  std::int64_t SizeForSum() const { return Size < 0 ? 0 : Size; }
  std::string_view LastPart() const;  // of a name with folders
  // Without its dot; "" for folders, "readme", ".profile" and "archive.". GetBase is all before that dot.
  std::string_view GetExt() const;
  std::string_view GetBase() const;

  bool operator==(const FileData&) const = default;
};

class tfileitem : public FileData {
 public:
  explicit tfileitem(FileData data) : FileData(std::move(data)) {}
  virtual ~tfileitem() = default;

  std::uint8_t Marks = 0;
  std::int32_t Color = -1;               // from the colour rules; -1 not looked up, -2 no rule applies
  std::uint32_t IconIndex = 0;           // of its picture in PanelIcons; 0 not looked up
  std::uint32_t NameRank = 0;            // place in the order of names, for the list that sorts it
  std::uint32_t Place = 0;               // place in the order of reading, whatever the list is sorted by
  std::unique_ptr<std::string> Comment;  // null: not looked up
};

// An entry of search results.
class tsearchfileitem : public tfileitem {
 public:
  using tfileitem::tfileitem;
  std::int64_t Locator = 0;  // finds the entry in its archive; 0 for plain files
};

// An entry of a shell folder.
class tIdListFileItem : public tfileitem {
 public:
  using tfileitem::tfileitem;
  std::string IdList;  // what it stands for (shell_place.h). The text that the list shows is its Comment
};

// Changes attributes and dates of entries, also in whole folder trees.
#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>

#include "foundation/text/dos_time.h"
#include "panels/model/file_item.h"
#include "platform/files/open_folder.h"

// What the user chose. Plug-ins use the same record for their own entries.
struct AttributeChoices {
  enum Change : std::uint8_t { Keep, Set, Clear };
  Change archive = Keep, readOnly = Keep, hidden = Keep, system = Keep;
  bool recurse = false;  // also what lies in folders
  bool date = false, time = false;
  DosTime dateTime = kNoDosTime;  // its parts for `date` and `time`

  bool ChangesNothing() const {
    return archive == Keep && readOnly == Keep && hidden == Keep && system == Keep && !date && !time;
  }
};

AttributeChoices ChoicesOf(const FileData& file);  // what it has now
std::uint8_t ChangedAttributes(std::uint8_t attributes, const AttributeChoices& choices);
// A new date keeps the exact time of day and a new time the exact date, by the clock that holds on that day.
FileTime ChangedTime(FileTime old, const AttributeChoices& choices);

// Of a link it changes the file or folder that the link names.
[[nodiscard]] IoError ChangeEntryAttributes(std::string_view path, const AttributeChoices& choices);

struct NotChanged {
  std::string first;  // the path of the first one
  int entries = 0;
  void Note(std::string_view path);
};
// Changes everything below the folder, but not the folder itself. Links are left alone.
void ChangeAttributesTree(const HeldPath& folder, const AttributeChoices& choices, bool oneLevel,
                          std::stop_token stop, NotChanged& notChanged);

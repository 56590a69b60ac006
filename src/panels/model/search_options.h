// Everything a user can set for a search, as typed. Saved searches keep it in the settings file; a TMatchFile
// (match_file.h) is made from it.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"
#include "platform/ini_file.h"

enum class Tri { No = 0, Yes = 1, Either = 2 };

struct SearchOptions {
  std::string searchFor, searchIn;
  std::string text;  // "" searches no contents
  bool searchArchives = false;
  bool wholeWords = false, caseSensitive = false, oemText = false, notContaining = false;
  bool onlySelected = false;  // search in the selected folders and files only
  Tri compressed = Tri::Either;
  bool hexText = false, unicodeText = false;
  bool nameIsRegex = false, textIsRegex = false;

  struct Dates {
    std::string from, to;
  };
  std::optional<Dates> dates;
  struct Age {
    enum Unit : int { kMinutes = -1, kHours, kDays, kWeeks, kMonths, kYears };
    std::string value = "1";
    int unit = kHours;
  };
  std::optional<Age> age;
  struct Size {
    int comparison = 0;  // 0 equal, 1 larger, 2 smaller
    std::string value = "1";
    int unit = 0;  // 0 bytes, 1 kbytes, 2 Mbytes
  };
  std::optional<Size> size;
  std::optional<std::array<Tri, 5>> attributes;  // archive, read-only, hidden, system, folder
  struct Duplicates {
    bool on = false, sameName = true, sameSize = true, sameContents = false;
  };
  Duplicates duplicates;
};

// False when there is no search of that name. What its entry does not mention keeps its value in `options`.
bool LoadSearchTemplate(std::string_view name, SearchOptions& options);
// The name under which a search can be saved: brackets and "=" mean something in settings files.
std::string SearchTemplateName(std::string_view typed);
[[nodiscard]] IoError SaveSearchTemplate(std::string_view name, const SearchOptions& options);
[[nodiscard]] IoError DeleteSearchTemplate(std::string_view name);
std::vector<std::string> SearchTemplates();  // names, in the order of the file
// Names of the saved searches that can select files, sorted: those that do not look for duplicates.
std::vector<std::string> SavedSelections(const IniFile& file);

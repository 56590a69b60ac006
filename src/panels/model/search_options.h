// What the user has entered for a search, as typed. Saved searches keep it in the settings file; TMatchFile
// (match_file.h) carries it out.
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

// False: there is no search of that name. Options that it does not store keep their values.
bool LoadSearchTemplate(std::string_view name, SearchOptions& options);
// The typed name without characters that a settings file cannot keep in a key, such as brackets and "=".
std::string SearchTemplateName(std::string_view typed);
[[nodiscard]] IoError SaveSearchTemplate(std::string_view name, const SearchOptions& options);
[[nodiscard]] IoError DeleteSearchTemplate(std::string_view name);
std::vector<std::string> SearchTemplates();  // names, in the order of the file
// Names of the saved searches that can select files, sorted: those that do not look for duplicates.
std::vector<std::string> SavedSelections(const IniFile& file);

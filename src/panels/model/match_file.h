// Whether an entry satisfies a search: by name, date, size, attributes and contents. Find files, panel
// filters, selections and colours use it. It looks at single entries and walks no folders.
//
//   const TMatchFile matcher(options);
//   if (matcher.Match(entry, {.get = [&] { return path; }})) ...
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/text/dos_time.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/regex.h"
#include "foundation/text/text_pattern.h"
#include "panels/model/file_item.h"
#include "panels/model/search_options.h"
#include "platform/files/file.h"

struct ContentsSource {
  // Gives the path of a local file with the contents; "": there is none. Called only after all other tests,
  // since it may unpack or download.
  std::function<std::string()> get;
  std::function<bool()> stop = {};  // true ends the search in the contents
};

// A date, with or without a time, as users type it; "" is no bound. Nothing: it cannot be read.
std::optional<DosTime> ParseDateBound(bool isFrom, std::string_view text);

class TMatchFile {
 public:
  TMatchFile() = default;  // takes everything
  explicit TMatchFile(const SearchOptions& options);

  // "*.txt;a?.doc", a part of the name ("port"), or "<" and a regular expression. Of "c:\dir\*.txt" the
  // folder goes to StartDir.
  void SetNameSpec(std::string_view spec);
  void SetDateBound(bool isFrom, std::string_view text);  // a date, with or without a time
  void SetAgeBound(std::string_view value, int unit, DosTime now = CurrentDosTime());
  bool RefreshAgeBound();  // counts the age from now; false: the search asks for none
  void SetText(const SearchOptions& options);

  // Any number of threads may ask at once.
  bool Match(const FileData& entry, const ContentsSource& contents = {}) const;
  bool MatchName(const FileData& entry) const;
  bool MatchProperties(const FileData& entry) const;  // date, size and attributes
  bool MatchDirName(std::string_view name) const;     // whether a walk enters that folder
  bool MatchDirPath(std::string_view relativePath) const;
  // The offset of the first hit; -1: the file does not match. With NotContaining a match has the offset 0.
  std::int64_t SearchText(std::string_view path, const std::function<bool()>& stop = {}) const;
  std::int64_t SearchText(const File& file, const std::function<bool()>& stop = {}) const;
  const TextPattern& Pattern() const { return text_.value(); }  // with FindText only

  std::string NameSpec = "*.*", StartDir;
  bool HasDirMasks = false;
  std::string SearchString;  // as typed
  bool FindText = false, NotContaining = false;
  bool SearchArchives = false;
  bool DupeFinder = false, DupeSameContents = false;

 private:
  enum class NameKind { All, Masks, Part, Regex };
  enum class DateMode { None, From, Range };

  NameKind nameKind_ = NameKind::All;
  MaskList masks_;
  Regex nameRegex_;
  DateMode dateMode_ = DateMode::None;
  DosTime dateFrom_ = 0, dateTo_ = 0xFFFFFFFF;
  std::optional<SearchOptions::Age> age_;
  std::optional<int> sizeComparison_;
  std::int64_t size_ = 0;
  std::uint8_t attrSet_ = 0, attrClear_ = 0;
  bool mustBeCompressed_ = false;
  std::optional<TextPattern> text_;
};

// For a filter that is more than masks: ">name" is a saved search, "<" begins a regular expression for the
// name. Null for all others and for a missing search: the caller uses a MaskList.
std::unique_ptr<TMatchFile> CreateMatcherFromFilter(std::string_view filter);

std::optional<MaskList> SearchInFilesMasks();  // further names of archives, by the user; std::nullopt: none
// Whether a content search looks into the archive in place of searching it as a file. `packerKnows` tells of
// packer plug-ins by extension.
bool IsSearchableArchiveName(std::string_view name,
                             const std::function<bool(std::string_view extension)>& packerKnows = {},
                             const std::optional<MaskList>& further = SearchInFilesMasks());

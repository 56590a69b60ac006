// Decides whether one entry satisfies a search: by name, date, size, attributes and contents. Find files,
// panel filters, selections, colours by file type and transfers all ask it; it never walks folders itself.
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
  // A local file with the contents of the entry, "" for none. Called only when all other tests have passed.
  std::function<std::string()> get;
  std::function<bool()> stop = {};  // asked while contents are searched
};

class TMatchFile {
 public:
  TMatchFile() = default;  // takes everything
  explicit TMatchFile(const SearchOptions& options);

  // Masks, a part of the name without "." and wildcards, or "<" and a regular expression. The folder of an
  // absolute path goes to StartDir.
  void SetNameSpec(std::string_view spec);
  void SetDateBound(bool isFrom, std::string_view text);  // a date, with or without a time
  void SetAgeBound(std::string_view value, int unit, DosTime now = CurrentDosTime());
  bool RefreshAgeBound();  // false when the search asks for no age
  void SetText(const SearchOptions& options);

  // Any number of threads may ask at once.
  bool Match(const FileData& entry, const ContentsSource& contents = {}) const;
  bool MatchName(const FileData& entry) const;
  bool MatchProperties(const FileData& entry) const;  // date, size and attributes
  bool MatchDirName(std::string_view name) const;     // whether a walk enters that folder
  bool MatchDirPath(std::string_view relativePath) const;
  // The offset of the first hit; 0 for a file without the text when that is looked for; -1 for no match.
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

// ">name" is a saved search, "<" begins a regular expression for the name; null for all else and for a search
// that does not exist. The caller then uses plain masks.
std::unique_ptr<TMatchFile> CreateMatcherFromFilter(std::string_view filter);

std::optional<MaskList> SearchInFilesMasks();  // the user's further names of archives
// Whether a content search looks into the archive in place of searching it as a file. `packerKnows` tells of
// packer plug-ins by extension.
bool IsSearchableArchiveName(std::string_view name,
                             const std::function<bool(std::string_view extension)>& packerKnows = {},
                             const std::optional<MaskList>& further = SearchInFilesMasks());

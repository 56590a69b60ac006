#include "fileops/entry_filter.h"

EntryFilter::EntryFilter(std::string_view text) : takesAll_(text.empty() || text == "*.*" || text == "*") {
  if (takesAll_) return;
  matcher_ = CreateMatcherFromFilter(text);
  if (matcher_) return;
  takesNone_ = text.starts_with('>');
  masks_ = MaskList(text);
}

bool EntryFilter::Takes(const Entry& entry, std::string_view path) const {
  if (takesAll_ || entry.IsFolder()) return true;
  if (!matcher_) return !takesNone_ && masks_.Matches(entry.name);
  return Takes(FileData{.Name = entry.name,
                        .Size = static_cast<std::int64_t>(entry.size),
                        .DateTime = FileTimeToPacked(entry.modified),
                        .Flags = entry.link ? flag::kLink : 0,
                        .Attr = entry.attr},
               path);
}

bool EntryFilter::Takes(const FileData& entry, std::string_view path) const {
  if (takesAll_ || entry.IsDir()) return true;
  if (!matcher_) return !takesNone_ && masks_.Matches(entry.LastPart());
  return matcher_->Match(entry, {.get = [path] { return std::string(path); }});
}

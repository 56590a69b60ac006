#include "foundation/controls/combo_history.h"

#include "foundation/text/short_text.h"

#include <algorithm>
#include <ranges>

void ComboHistory::Load(std::string_view section, const IniFile& file) {
  loaded_.clear();
  while (loaded_.size() < kMost) {
    std::string entry = file.Get(section, std::to_string(loaded_.size()));
    if (entry.empty()) break;
    loaded_.push_back(std::move(entry));
  }
  entries_.insert(entries_.end(), loaded_.begin(), loaded_.end());
}

IoError ComboHistory::Save(std::string_view section, IniFile file) {
  ComboHistory saved;
  saved.Load(section, file);
  if (saved.loaded_ != loaded_) {
    for (const std::string& entry : entries_ | std::views::reverse)
      if (!std::ranges::count(loaded_, entry)) saved.Add(entry);
    entries_ = std::move(saved.entries_);
  }
  IniFile::Batch batch(file);
  for (std::size_t i = 0; i < entries_.size(); i++)
    if (IoError error = file.Set(section, std::to_string(i), TrimRightSpaces(entries_[i]))) return error;
  loaded_ = entries_;
  return batch.Write();
}

void ComboHistory::Add(std::string_view text) {
  text = TrimRightSpaces(text);
  if (text.empty() || text == " ") return;
  std::string entry(text);
  std::erase(entries_, entry);
  entries_.insert(entries_.begin(), std::move(entry));
  if (entries_.size() > kMost) entries_.resize(kMost);
}

#include "foundation/controls/combo_history.h"

#include "foundation/text/path_text.h"

void ComboHistory::Load(std::string_view section, const IniFile& file) {
  for (std::size_t i = 0; i < kMost; i++) {
    std::string entry = file.Get(section, std::to_string(i));
    if (entry.empty()) return;
    entries_.push_back(std::move(entry));
  }
}

IoError ComboHistory::Save(std::string_view section, IniFile file) const {
  IniFile::Batch batch(file);
  for (std::size_t i = 0; i < entries_.size(); i++)
    if (IoError error = file.Set(section, std::to_string(i), TrimRightSpaces(entries_[i]))) return error;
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

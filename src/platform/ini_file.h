// Settings files. Parsed once for the whole program and read again when the file on disk has changed, so
// edits from outside count at the next read. Unknown lines, comments and order survive every change:
// QSettings and others lose them, which is why this is written by hand.
//
//   IniFile settings = MainSettings();
//   settings.GetInt("Configuration", "Tips", 3);
//   if (IoError error = settings.Set("Configuration", "Tips", "1")) ...
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/errors.h"

using Pairs = std::vector<std::pair<std::string, std::string>>;

// A light handle, safe to use from any thread. Section and key names ignore the case of ASCII letters; of
// equal keys the first counts. One pair of double quotes around a value goes when reading and is added back
// where the value needs it.
//
// Changes are made to the file as it is at that moment, under a lock, so programs that write at once lose no
// key. They answer io::kDenied without write bits, kNoPath for a missing folder, kDiskFull, kBadName for text
// that a line cannot hold (line ends; "=" in a key) and kInUse when another program keeps the lock for
// seconds. After an error the old file is whole.
class IniFile {
 public:
  explicit IniFile(std::string_view file);  // a name without a folder lies in the user's configuration folder
  const std::string& Path() const;
  std::string Get(std::string_view section, std::string_view key, std::string_view fallback = {}) const;
  // The number at the start of the value, 0 when there is none; the fallback only for a missing key.
  int GetInt(std::string_view section, std::string_view key, int fallback) const;
  Pairs Section(std::string_view section) const;  // file order, each line's own value
  std::vector<std::string> Sections() const;
  [[nodiscard]] IoError Set(std::string_view section, std::string_view key,
                            std::string_view value);  // empty: key gone
  [[nodiscard]] IoError ReplaceSection(std::string_view section,
                                       const Pairs& pairs);  // one write; no pairs: section gone

  // While one lives, changes of this thread to this file are seen by readers at once and written at its end,
  // as one write. An inner one leaves the writing to the outer one. Ends on the thread that made it.
  class Batch {
   public:
    explicit Batch(const IniFile& file);
    ~Batch();
    Batch(const Batch&) = delete;
    Batch& operator=(const Batch&) = delete;
    // Now, and tells how it went. What could not be written stays for the next try.
    [[nodiscard]] IoError Write();

   private:
    std::shared_ptr<struct SharedIni> shared_;
  };

 private:
  std::shared_ptr<struct SharedIni> shared_;
};

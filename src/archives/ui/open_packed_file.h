// Enter on a file in an archive: its properties, then its program; or the panel enters it.
#pragma once

#include "archives/archive_place.h"

class QWidget;

namespace archives {

class OpeningArchivePlace : public ArchivePlace {
 public:
  explicit OpeningArchivePlace(QWidget& window) : window_(window) {}
  bool OpenEntry(Side side, const FileData& entry, const EntryOpening& how) override;

 private:
  LocalContents TakeOut(const Location& place, const FileData& entry);
  void OpenWithAll(const Location& place, const FileData& entry, bool inTerminal);

  QWidget& window_;
};

}  // namespace archives

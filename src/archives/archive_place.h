// Archives as places that panels show. The names of their items are whole paths inside the archive.
#pragma once

#include <memory>

#include "archives/table_of_contents.h"
#include "panels/place_provider.h"

namespace archives {

class ArchivePlace : public PlaceProvider {
 public:
  ArchivePlace();

  PlaceKind Kind() const override { return PlaceKind::Archive; }
  bool Load(Side side, const Location& place, const LoadOptions& options) override;
  std::optional<PlaceOrigin> OriginOf(const Location& place) override;
  std::optional<Location> Recognise(std::string_view file) override;
  LocalContents Contents(const Location& place, std::span<const FileData> entries, Progress& progress,
                         OperationHost* host) override;
  std::optional<FolderSum> SumOfFolder(const Location& place, std::string_view folder, std::int64_t cluster,
                                       const std::stop_token& stop) override;

  // Shows the copy of an archive that lies in the one that the panel shows, as its entry `name`. The copy is
  // watched for changes, and goes when no tab shows it and no file that was taken out of it is being edited.
  void EnterCopy(Side side, const std::string& name, LocalContents copy);
  // Shows the copy that the entry has already, so that changes do not go into two copies. False: it has none.
  bool EnterKeptCopy(Side side, const std::string& name);
  const archives::Contents& Shown(Side side) const;  // null when the panel shows no archive

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}  // namespace archives

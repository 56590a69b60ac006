#include "panels/place_provider.h"

#include <algorithm>
#include <mutex>

#include "foundation/files/drives.h"
#include "panels/local_folders.h"

namespace {

using Providers = std::vector<std::shared_ptr<PlaceProvider>>;

class NoProvider : public PlaceProvider {
  PlaceKind Kind() const override { return PlaceKind::None; }
  bool Load(Side, const Location&, const LoadOptions&) override { return false; }
};

struct Registry {
  std::mutex mutex;
  Providers providers = {std::make_shared<LocalFolders>()};
};

Registry& TheRegistry() {
  static Registry& registry = *new Registry;  // a worker may outlive the end of main
  return registry;
}

Providers All() {
  const std::lock_guard lock(TheRegistry().mutex);
  return TheRegistry().providers;
}

}  // namespace

void FolderSum::AddFile(std::int64_t bytes, std::int64_t cluster) {
  size += bytes;
  inClusters += ClusteredSize(bytes, cluster);
  ++files;
}

void AddPlaceProvider(std::shared_ptr<PlaceProvider> provider) {
  const std::lock_guard lock(TheRegistry().mutex);
  TheRegistry().providers.push_back(std::move(provider));
}

void ForgetPlaceProviders() {
  const std::lock_guard lock(TheRegistry().mutex);
  TheRegistry().providers.resize(1);
}

std::shared_ptr<PlaceProvider> ProviderOf(PlaceKind kind) {
  for (const auto& provider : All())
    if (provider->Kind() == kind) return provider;
  return std::make_shared<NoProvider>();
}

std::optional<Location> RecognisePlace(std::string_view file) {
  for (const auto& provider : All())
    if (auto place = provider->Recognise(file)) return place;
  return std::nullopt;
}

bool ConnectPlace(OperationHost& host, std::string_view path) {
  return std::ranges::any_of(All(), [&](const auto& provider) { return provider->Connect(host, path); });
}

LocalContents ContentsOf(const Location& place, std::span<const FileData> entries, Progress& progress,
                         OperationHost* host) {
  return ProviderOf(place.Kind())->Contents(place, entries, progress, host);
}

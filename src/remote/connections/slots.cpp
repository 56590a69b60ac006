#include "remote/connections/slots.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <future>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/url_text.h"
#include "platform/ascii.h"
#include "remote/ftp/ftp_client.h"
#include "remote/http/proxy_ftp.h"

namespace remote {
namespace {

struct Slots {
  std::mutex mutex;
  std::array<ConnectionPtr, kSlots> connections;
  std::vector<FolderWatch*> watches;
};
Slots& TheSlots() {
  static Slots slots;
  return slots;
}

void TellMainWindow() {
  PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadDriveBars});
}

}  // namespace

Connection::Connection(int number, std::unique_ptr<TProtoFtp> transport)
    : slot(number), transport_(std::move(transport)), settings_(transport_->Settings()) {
  transport_->ConnectionNumber = slot;
  if (settings_.keepAlive.seconds > 0)
    idleWorker_ = std::jthread([this](const std::stop_token& stop) { KeepAlive(stop); });
}

std::string Connection::Title() const {
  return name.empty() ? UrlOfAccount(Settings(), "") : name;
}

ConnectionSettings Connection::Settings() const {
  std::lock_guard lock(mutex_);
  return settings_;
}

bool Connection::Connected() const {
  std::lock_guard lock(mutex_);
  return connected_;
}

bool Connection::Busy() const {
  const auto running = RunningOperations();
  std::lock_guard lock(mutex_);
  return std::ranges::any_of(running, [&](const auto& progress) { return progress.get() == holder_; });
}

Location Connection::PlaceOf(std::string_view folder) const {
  const ConnectionSettings settings = Settings();
  return {.path = std::to_string(slot) + ":" + std::string(folder),
          .url = UrlOfAccount(settings, transport_->UrlScheme()) + (folder.starts_with('/') ? "" : "/") +
                 AddSlash(folder),
          .firewall = settings.firewall.number};
}

void Connection::Abort() {
  std::lock_guard lock(mutex_);
  if (holder_) holder_->Cancel();
}

bool Connection::Take(Progress& holder) {
  const std::stop_token stop = holder.StopToken();
  std::unique_lock lock(mutex_);
  if (!released_.wait(lock, stop, [&] { return !holder_; })) return false;
  holder_ = &holder;
  return true;
}

void Connection::Release() {
  std::lock_guard lock(mutex_);
  settings_ = transport_->Settings();
  connected_ = transport_->Connected();
  holder_ = nullptr;
  released_.notify_all();
}

void Connection::KeepAlive(const std::stop_token& stop) {
  constexpr std::chrono::seconds kLook{1};
  std::unique_lock lock(mutex_);
  for (;;) {
    released_.wait_for(lock, stop, kLook, [] { return false; });
    if (stop.stop_requested()) return;
    if (holder_ || !connected_) continue;
    Progress progress;
    holder_ = &progress;
    lock.unlock();
    {
      const std::stop_callback cancel(stop, [&] { progress.Cancel(); });
      JobEvents events(progress, NobodyToAsk());
      const TransportUse use(*transport_, events.Job(true));
      transport_->KeepAliveTick();
    }
    Release();
    lock.lock();
  }
}

ConnectionUse::ConnectionUse(ConnectionPtr connection, Progress& progress, OperationHost& host,
                             ProgressLog* log)
    : connection_(std::move(connection)), events_(progress, host, log) {
  if (!connection_ || !connection_->Take(progress)) return;
  TProtoFtp& transport = **this;
  use_.emplace(transport, events_.Job(&host == &NobodyToAsk()));
  const auto settings = CurrentSettings();
  transport.SetTextMasks(settings->ascii);
  if (transport.Settings().showHidden != settings->ftpShowHidden)
    transport.SetShowHiddenFiles(settings->ftpShowHidden);
}

ConnectionUse::~ConnectionUse() {
  if (!use_) return;
  use_.reset();
  connection_->Release();
}

std::unique_ptr<TProtoFtp> MakeTransport(ConnectionSettings settings) {
  if (settings.firewall.mode == FirewallMode::HttpProxy)
    return std::make_unique<THttpProxyFtp>(std::move(settings));
  return std::make_unique<TBrennFtp>(std::move(settings));
}

ConnectionPtr FillSlot(std::unique_ptr<TProtoFtp> transport) {
  Slots& slots = TheSlots();
  std::lock_guard lock(slots.mutex);
  const auto free = std::ranges::find(slots.connections, nullptr);
  if (free == slots.connections.end()) return nullptr;
  *free =
      std::make_shared<Connection>(static_cast<int>(free - slots.connections.begin()), std::move(transport));
  TellMainWindow();
  return *free;
}

void FreeSlot(const Connection& connection) {
  ConnectionPtr freed;  // ends outside the lock
  std::lock_guard lock(TheSlots().mutex);
  ConnectionPtr& slot = TheSlots().connections[connection.slot];
  if (slot.get() == &connection) freed.swap(slot);
  TellMainWindow();
}

ConnectionPtr ConnectionInSlot(int slot) {
  std::lock_guard lock(TheSlots().mutex);
  return slot >= 0 && slot < kSlots ? TheSlots().connections[slot] : nullptr;
}

std::vector<ConnectionPtr> OpenConnections() {
  std::lock_guard lock(TheSlots().mutex);
  std::vector<ConnectionPtr> open;
  for (const ConnectionPtr& connection : TheSlots().connections)
    if (connection) open.push_back(connection);
  return open;
}

void CloseAllSlotsAtOnce() {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
  std::array<Progress, kSlots> progress;
  std::vector<std::future<void>> goodbyes;
  for (const ConnectionPtr& connection : OpenConnections()) {
    connection->Abort();
    FreeSlot(*connection);
    goodbyes.push_back(std::async(std::launch::async, [&progress, connection] {
      const ConnectionUse ftp(connection, progress[connection->slot], NobodyToAsk());
      if (ftp && ftp->Connected()) ftp->Disconnect();
    }));
  }
  for (const auto& goodbye : goodbyes) goodbye.wait_until(deadline);
  for (Progress& each : progress) each.Cancel();
}

ConnectionPtr ConnectionOf(const Location& place) {
  ConnectionPtr connection =
      IsFtpConnectionPath(place.path) ? ConnectionInSlot(place.path[0] - '0') : nullptr;
  return connection && (place.url.empty() || UrlNamesAccount(place.url, connection->Settings())) ? connection
                                                                                                 : nullptr;
}

std::string FolderOnServer(const Location& place) {
  std::string folder = IsFtpConnectionPath(place.path) ? place.path.substr(2) : "";
  if (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
  return folder;
}

bool UrlNamesAccount(std::string_view url, const ConnectionSettings& settings) {
  const UrlParts parts = SplitUrl(url);
  const bool anonymous = parts.user.empty() || SameNoCase(parts.user, "anonymous");
  return SameNoCase(parts.host, settings.hostname) &&
         (anonymous ? settings.IsAnonymous() || settings.username.empty() : parts.user == settings.username);
}

std::string UrlOfAccount(const ConnectionSettings& settings, std::string_view scheme) {
  const bool named = !settings.username.empty() && !settings.IsAnonymous();
  return std::string(scheme) + (named ? settings.username + "@" : "") + settings.hostname;
}

void MarkStale(const ConnectionSettings& account, std::string_view folder, bool withAllBelow) {
  for (const ConnectionPtr& connection : OpenConnections()) {
    if (!connection->Settings().SameAccount(account)) continue;
    connection->transport_->InvalidateCachedListing(folder);
    if (withAllBelow) connection->transport_->InvalidateCachedTree(folder);
  }
  std::lock_guard lock(TheSlots().mutex);
  for (FolderWatch* watch : TheSlots().watches)
    if (watch->owner_ != std::this_thread::get_id() && watch->account_.SameAccount(account) &&
        (SameRemotePath(watch->folder_, folder) || (withAllBelow && LiesBelow(watch->folder_, folder))))
      watch->stale_ = true;
}

FolderWatch::FolderWatch(ConnectionSettings account, std::string folder)
    : account_(std::move(account)), folder_(std::move(folder)) {
  std::lock_guard lock(TheSlots().mutex);
  TheSlots().watches.push_back(this);
}

FolderWatch::~FolderWatch() {
  std::lock_guard lock(TheSlots().mutex);
  std::erase(TheSlots().watches, this);
}

}  // namespace remote

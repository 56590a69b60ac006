// The open connections. Each lives in one of ten slots, which panels show as the drives "0:" to "9:". Work on
// one runs in a worker and holds it through a ConnectionUse:
//
//   ConnectionUse ftp(ConnectionOf(place), progress, host);
//   if (ftp) RemoteFolder(*ftp, FolderOnServer(place)).Delete(entry);
#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "panels/model/location.h"
#include "remote/connections/job_events.h"
#include "remote/transport.h"

namespace remote {

class Connection {
 public:
  Connection(int slot, std::unique_ptr<TProtoFtp> transport);

  const int slot;
  // These belong to the window's thread.
  std::string name;            // of its stored session, or its URL; "": closing offers to save it
  bool storedSession = false;  // `name` is a section of the settings
  bool justConnected = false;  // until its first listing
  std::string shownFolder;     // what a panel showed last
  std::string Title() const;

  // Any thread may ask. The answers are those at the end of the last use.
  ConnectionSettings Settings() const;
  bool Connected() const;
  bool Busy() const;  // a running operation holds it, perhaps for hours
  const TProtoFtp& Abilities() const { return *transport_; }  // for what never changes: CanConnectTwice ...
  Location PlaceOf(std::string_view folder) const;
  void Abort();  // cancels whoever holds it

 private:
  friend class ConnectionUse;
  friend void MarkStale(const ConnectionSettings& account, std::string_view folder, bool withAllBelow);
  bool Take(Progress& holder);
  void Release();
  void KeepAlive(const std::stop_token& stop);

  const std::unique_ptr<TProtoFtp> transport_;
  mutable std::mutex mutex_;
  std::condition_variable_any released_;
  Progress* holder_ = nullptr;
  ConnectionSettings settings_;
  bool connected_ = false;
  std::jthread idleWorker_;  // last: it uses the others
};
using ConnectionPtr = std::shared_ptr<Connection>;

// Waits until the connection is free, which a cancel ends, and gives its transport the job.
class ConnectionUse {
 public:
  ConnectionUse(ConnectionPtr connection, Progress& progress, OperationHost& host,
                ProgressLog* log = nullptr);
  ~ConnectionUse();
  ConnectionUse(const ConnectionUse&) = delete;

  explicit operator bool() const { return use_.has_value(); }  // false: no connection, or cancelled
  TProtoFtp& operator*() const { return *connection_->transport_; }
  TProtoFtp* operator->() const { return &**this; }

 private:
  const ConnectionPtr connection_;
  JobEvents events_;
  std::optional<TransportUse> use_;
};

std::unique_ptr<TProtoFtp> MakeTransport(ConnectionSettings settings);  // FTP, or FTP through an HTTP proxy

// Filling and freeing a slot post kRereadDriveBars, on which the main window renews what shows connections.
constexpr int kSlots = 10;
ConnectionPtr FillSlot(std::unique_ptr<TProtoFtp> transport);  // the lowest free one; null when there is none
void FreeSlot(const Connection& connection);
ConnectionPtr ConnectionInSlot(int slot);  // null: free
std::vector<ConnectionPtr> OpenConnections();
void CloseAllSlotsAtOnce();  // for the program's end: cancels, says goodbye, and waits for no slow server

// The slot that the path names, but only while it still has the host and user of the place's URL.
ConnectionPtr ConnectionOf(const Location& place);
std::string FolderOnServer(const Location& place);
bool UrlNamesAccount(std::string_view url, const ConnectionSettings& settings);
std::string UrlOfAccount(const ConnectionSettings& settings,
                         std::string_view scheme = "ftp://");  // no password

// Whoever changes a folder drops its cached listing in every slot of that host and user.
void MarkStale(const ConnectionSettings& account, std::string_view folder, bool withAllBelow = false);

// For a job that keeps a folder's names: notices when another job, in another thread, marks it stale.
class FolderWatch {
 public:
  FolderWatch(ConnectionSettings account, std::string folder);
  ~FolderWatch();
  FolderWatch(const FolderWatch&) = delete;
  bool Stale() const { return stale_; }

 private:
  friend void MarkStale(const ConnectionSettings& account, std::string_view folder, bool withAllBelow);
  const ConnectionSettings account_;
  const std::string folder_;
  const std::thread::id owner_ = std::this_thread::get_id();
  std::atomic<bool> stale_ = false;
};

}  // namespace remote

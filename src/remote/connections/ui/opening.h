// Opening connections in panels, connecting again, and closing them. All of it belongs to the window's
// thread.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "panels/model/side.h"
#include "remote/connections/slots.h"

namespace remote {

// True: a new connection is shown in the panel.
bool OpenFtpUrl(std::string_view address, Side side);  // an http address starts a download
bool OpenFtpSession(std::string name, Side side);      // "": the user chooses one
void FtpConnectCommand(bool fromSession);
Side PanelForNewConnections();

// What OpenFtpUrl, OpenFtpSession and the cable link end with. `path` is that of a URL.
struct NewConnection {
  std::unique_ptr<TProtoFtp> transport;
  std::string name = {};
  bool storedSession = false;
  std::string path = {};
};
bool OpenInPanel(NewConnection wanted, Side side);

// Runs a short call in a worker and waits, while a window shows its status lines.
enum class LogWindow { ClosesItself, StaysOpen };
void RunWithLog(const ConnectionPtr& connection, int title, LogWindow window,
                const std::function<void(TProtoFtp&)>& call);

ConnectionPtr OpenSecondConnection(const Connection& first);  // null: there is none, and the user knows
// True: it is connected, still or again. Else it is closed: DropConnection.
bool AskFtpReconnect(const ConnectionPtr& connection);
// The panel's connection, unless a transfer in the background holds it. Null: the user has been told.
ConnectionPtr FreeConnectionOf(Side side);

void CloseFtpConnection(const ConnectionPtr& connection);  // offers to save one without a name
void CloseAllFtpConnections();
void DropConnection(const Connection& connection);  // its panels return to their local folders

}  // namespace remote

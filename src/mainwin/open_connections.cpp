#include "mainwin/open_connections.h"

#include "foundation/files/drives.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/fs_plugin_list.h"
#include "platform/desktop/network.h"
#include "remote/connections/slots.h"
#include "remote/plugins/plugin_host.h"

bool AnyConnectionOpen() {
  return !remote::OpenConnections().empty() || fsplugin::AnyFsPluginConnected();
}

std::string ConnectionDigits() {
  std::string digits;
  for (const DriveButton& button : ConnectionButtons()) digits += button.character;
  return digits;
}

std::vector<DriveButton> ConnectionButtons() {
  std::vector<DriveButton> buttons;
  for (const remote::ConnectionPtr& connection : remote::OpenConnections())
    buttons.push_back(
        {static_cast<char>('0' + connection->slot), DriveGlyph::Connection, connection->Title()});
  if ((IsDriveAllowed('\\') && CanEnumNetwork()) || FsPluginsConfigured())
    buttons.push_back({'\\', DriveGlyph::Neighborhood, LoadLangString(text::kNetworkNeighborhood)});
  return buttons;
}

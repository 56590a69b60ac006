// For tests only: private folders, and both panels as they are when the program starts, whatever other tests
// have left in them.
#pragma once

#include <memory>

#include "foundation/test_support.h"
#include "platform/test_support.h"

class PanelFolders : public PrivateFolders {
 protected:
  PanelFolders();
  ~PanelFolders() override;

  const std::shared_ptr<ScriptedHost> host =
      std::make_shared<ScriptedHost>();  // answers for the panels' user
};

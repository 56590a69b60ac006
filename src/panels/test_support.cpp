#include "panels/test_support.h"

#include <memory>

#include "foundation/settings.h"
#include "panels/load.h"
#include "panels/loaders.h"
#include "panels/model/panel_state.h"

namespace {

void StartAfresh() {
  for (const int side : {0, 1}) {
    std::destroy_at(&Panel(side));
    std::construct_at(&Panel(side));
  }
  SetActivePanel(1);
  Loaders() = {};
  SetSettingsForTests({});
}

}  // namespace

PanelFolders::PanelFolders() {
  StartAfresh();
  SetPanelWaiting({.run = {}, .host = host});
}

PanelFolders::~PanelFolders() {
  StartAfresh();
}

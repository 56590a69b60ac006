#include "panels/test_support.h"

#include <memory>

#include "foundation/settings.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/place_provider.h"
#include "panels/tabs/folder_tabs.h"

namespace {

void StartAfresh() {
  for (const Side side : kSides) {
    std::destroy_at(&Panel(side));
    std::construct_at(&Panel(side));
    Tabs(side) = {};
  }
  SetActivePanel(kLeft);
  ForgetPlaceProviders();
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

// The whole start of the program, in its order.
#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "foundation/path_text.h"
#include "foundation/settings.h"
#include "foundation/start_options.h"
#include "foundation/texts.h"
#include "foundation/ui/application.h"
#include "foundation/ui/resources.h"
#include "mainwin/ui/main_window.h"
#include "panels/model/color_filters.h"
#include "platform/instances.h"

int main(int argc, char** argv) {
  SetProgramPathVar();
  const StartOptions options = ParseCommandLine({argv + 1, argv + argc});
  SettleSettingsFiles(options);
  LoadSettings();
  LoadColorFilters();
  LoadLanguageFile(CurrentSettings()->languageIni);
  std::this_thread::sleep_for(std::chrono::seconds(options.delay));

  Application application(argc, argv);
  InitResources();
  TZARVANE window;
  window.Start(options.left, options.right);
  return application.exec();
}

#include "archives/first_use.h"

#include "commands/commands.h"
#include "foundation/settings.h"

namespace archives {

void ConfigurePackersOnFirstUse() {
  if (MainSettings().GetInt("Configuration", "FirstTimeZIP", 1) == 0) return;
  (void)MainSettings().Set("Configuration", "FirstTimeZIP", "0");
  ExecuteCommand({.number = cm_ConfigPacker});
}

}  // namespace archives

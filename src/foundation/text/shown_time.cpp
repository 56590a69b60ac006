#include "foundation/text/shown_time.h"

#include "foundation/settings.h"

std::string ShownTime(DosTime time, bool seconds) {
  return FormatDosTime(time, seconds, CurrentSettings()->showAmPm);
}

#include "foundation/work/event_sound.h"

#include "foundation/settings.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/process/programs.h"

namespace {
thread_local std::int64_t operationStart = 0;
}

void MarkOperationStart() {
  operationStart = NowMs();
}

bool PlayEventSound(std::string_view event) {
  if ((NowMs() - operationStart) / 1000 < CurrentSettings()->soundDelay) return false;
  std::string sound = MainSettings().Get("Sounds", event);
  return !sound.empty() && PlaySoundFile(TypedPath(sound)) == 0;
}

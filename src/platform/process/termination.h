// The end of the process: when the system asks for it (SIGTERM, SIGHUP, SIGINT), and how it ends while
// workers still run.
#pragma once

#include <functional>

// `asked` is called on a thread of the platform. Once, at start.
void OnTermination(std::function<void()> asked);
[[noreturn]] void EndProcess(int code);  // at once, whatever still runs
// From now on the process ends by `last` at exit(), without destroying the static objects made before this
// call, which workers that were left behind may still use. So main() calls it before its loop, because the
// toolkit ends the process when it loses the display, and once more at its end.
void KeepStaticsAtExit(void (*last)() = nullptr);

// The system asks the program to end (SIGTERM, SIGHUP, SIGINT).
#pragma once

#include <functional>

// `asked` is called on a thread of the platform. Once, at start.
void OnTermination(std::function<void()> asked);
[[noreturn]] void EndProcess(int code);  // at once, whatever still runs
// The last call of main(): the process then ends without destroying its static objects, which workers that
// were left behind may still use.
void KeepStaticsAtExit();

// What this machine is. A text that cannot be had is "", a number 0.
#pragma once

#include <cstdint>
#include <string>

struct SystemInfo {
  std::string processor, bios, printer;
  int serialPorts = 0, parallelPorts = 0;  // counted without opening them, which would reset attached devices
  std::uint64_t memory = 0, freeMemory = 0, swap = 0;  // bytes
  std::string system, kernel;
  std::uint64_t secondsUp = 0;
  std::string user, computer, workgroup, comment;
};
SystemInfo LookAtSystem();

bool UserSpeaksGerman();

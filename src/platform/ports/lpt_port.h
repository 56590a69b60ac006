// A parallel port with a transfer cable on it. LPT1 is /dev/parport0, and so on. On a machine without any
// such device LPT1 is one end of the port pair: two registers in a shared file, crossed as a cable crosses
// them, by which two programs of one user can test the link.
#pragma once

#include <cstdint>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

// Held alone for as long as it lives, and used by one thread at a time.
class LptPort {
 public:
  virtual ~LptPort() = default;
  virtual void WriteData(std::uint8_t value) = 0;
  virtual void WriteControl(std::uint8_t value) = 0;
  // The peer's data lines D0 to D4 as bits 3 to 7, the last one inverted. The other bits are 0.
  virtual std::uint8_t ReadStatus() = 0;
  // The status as soon as it is another one than `seen`; `seen` after `ms` or a stop.
  virtual std::uint8_t WaitForChange(std::uint8_t seen, int ms, const std::stop_token& stop) = 0;
};

struct OpenedPort {
  enum class Refusal { NoDevice, InUse, NotClaimed };
  std::unique_ptr<LptPort> port = {};  // null: refused
  bool isPair = false;
  Refusal refusal = Refusal::NoDevice;
  std::string reason = {};  // in the system's words; may be empty
};
// Waits while another driver has claimed the port, which `stop` ends.
OpenedPort OpenLptPort(int number, const std::stop_token& stop);
OpenedPort OpenPortPair();  // the end that is free

struct LptPorts {
  std::vector<std::string> names;  // "LPT1" ...: those that can be opened
  bool isPair = false;
  std::string reason;  // why a device that exists cannot
};
LptPorts ListLptPorts();
bool LptDriverWorks();  // a real port can be opened

#include "platform/ports/lpt_port.h"

#include <fcntl.h>
#include <linux/ppdev.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <future>
#include <system_error>
#include <thread>

#include "platform/clock.h"

namespace {

constexpr int kPorts = 4;
using Refusal = OpenedPort::Refusal;

std::string DeviceOf(int number) {
  return "/dev/parport" + std::to_string(number - 1);
}

bool HasPortDevice() {
  for (int number = 1; number <= kPorts; ++number)
    if (access(DeviceOf(number).c_str(), F_OK) == 0) return true;
  return false;
}

std::string Reason(int number, int error) {
  return DeviceOf(number) + ": " + std::generic_category().message(error);
}

class DevicePort : public LptPort {
 public:
  explicit DevicePort(int fd) : fd_(fd) {}
  ~DevicePort() override { close(fd_); }  // which releases the claim

  void WriteData(std::uint8_t value) override { ioctl(fd_, PPWDATA, &value); }
  void WriteControl(std::uint8_t value) override { ioctl(fd_, PPWCONTROL, &value); }

  std::uint8_t ReadStatus() override {
    constexpr std::uint8_t kInputs = 0xF8;
    std::uint8_t status = 0;
    ioctl(fd_, PPRSTATUS, &status);
    return status & kInputs;
  }

  // Polls without a pause for as long as a working peer needs to answer, then sleeps between its looks.
  std::uint8_t WaitForChange(std::uint8_t seen, int ms, const std::stop_token& stop) override {
    constexpr int kReadsAtOnce = 100, kEagerMs = 200, kNapMs = 10;
    for (const std::int64_t since = NowMs();;) {
      for (int reads = 0; reads < kReadsAtOnce; ++reads)
        if (const std::uint8_t status = ReadStatus(); status != seen) return status;
      const std::int64_t waited = NowMs() - since;
      if (waited >= ms || stop.stop_requested()) return seen;
      if (waited > kEagerMs) Sleep(kNapMs, stop);
    }
  }

 private:
  const int fd_;
};

// PPCLAIM; returns 0 or errno. The call blocks while a printer has the port, so it runs in a thread with a
// descriptor of its own. A stop leaves both behind.
int Claim(int fd, const std::stop_token& stop) {
  std::packaged_task<int()> claim([copy = fcntl(fd, F_DUPFD_CLOEXEC, 0)] {
    const int error = ioctl(copy, PPCLAIM) == 0 ? 0 : errno;
    close(copy);
    return error;
  });
  std::future<int> result = claim.get_future();
  std::thread(std::move(claim)).detach();
  while (result.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready)
    if (stop.stop_requested()) return ECANCELED;
  return result.get();
}

}  // namespace

OpenedPort OpenLptPort(int number, const std::stop_token& stop) {
  if (number == 1 && !HasPortDevice()) return OpenPortPair();
  const int fd = open(DeviceOf(number).c_str(), O_RDWR | O_CLOEXEC);
  if (fd < 0) return {.refusal = Refusal::NoDevice, .reason = Reason(number, errno)};
  auto port = std::make_unique<DevicePort>(fd);
  if (flock(fd, LOCK_EX | LOCK_NB) != 0) return {.refusal = Refusal::InUse};
  if (const int error = Claim(fd, stop)) {
    flock(fd, LOCK_UN);
    return {.refusal = Refusal::NotClaimed, .reason = Reason(number, error)};
  }
  int input = 0;
  ioctl(fd, PPDATADIR, &input);
  return {.port = std::move(port)};
}

LptPorts ListLptPorts() {
  if (!HasPortDevice()) return {.names = {"LPT1"}, .isPair = true, .reason = {}};
  LptPorts ports;
  for (int number = 1; number <= kPorts; ++number) {
    const int fd = open(DeviceOf(number).c_str(), O_RDWR | O_CLOEXEC);
    if (fd < 0 && errno != ENOENT) ports.reason = Reason(number, errno);
    if (fd < 0) continue;
    close(fd);
    ports.names.push_back("LPT" + std::to_string(number));
  }
  return ports;
}

bool LptDriverWorks() {
  const LptPorts ports = ListLptPorts();
  return !ports.isPair && !ports.names.empty();
}

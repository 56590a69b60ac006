#include <fcntl.h>
#include <linux/futex.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <system_error>

#include "platform/clock.h"
#include "platform/host_path.h"
#include "platform/ports/lpt_port.h"

namespace {

struct Register {
  std::atomic<std::uint32_t> data;
  std::atomic<std::uint32_t> awaited;  // the other end sleeps until `data` changes
};
constexpr std::size_t kFileSize = 2 * sizeof(Register);

std::uint8_t StatusOf(std::uint32_t peerData) {
  return static_cast<std::uint8_t>((peerData << 3) ^ 0x80);
}

// Locks byte 0 or 1 of the shared file. The lock ends with the descriptor, so also when the program is
// killed.
bool TakeEnd(int fd, int end) {
  struct flock lock = {};
  lock.l_type = F_WRLCK;
  lock.l_start = end;
  lock.l_len = 1;
  return fcntl(fd, F_OFD_SETLK, &lock) == 0;
}

// One end of the pair. Its destructor leaves the register as it is: the peer might read a 0 as "block
// accepted".
class PairEnd : public LptPort {
 public:
  PairEnd(int fd, Register* registers, int end)
      : fd_(fd), registers_(registers), own_(registers[end]), peer_(registers[1 - end]) {
    PairEnd::WriteData(0);
  }
  ~PairEnd() override {
    munmap(registers_, kFileSize);
    close(fd_);
  }

  void WriteData(std::uint8_t value) override {
    own_.data = value;
    if (own_.awaited) syscall(SYS_futex, &own_.data, FUTEX_WAKE, 1, nullptr, nullptr, 0);
  }
  void WriteControl(std::uint8_t) override {}
  std::uint8_t ReadStatus() override { return StatusOf(peer_.data); }

  std::uint8_t WaitForChange(std::uint8_t seen, int ms, const std::stop_token& stop) override {
    misses_ = Spin(seen) ? 0 : misses_ + 1;
    if (misses_) SleepUntilChanged(seen, NowMs() + ms, stop);
    return ReadStatus();
  }

 private:
  // Polls the register before it sleeps, which is quicker while the peer runs on another core. After a poll
  // in vain the next ones are short. Now and then one is long enough for the peer to wake up, else both ends
  // would go on sleeping in turns.
  bool Spin(std::uint8_t seen) {
    using namespace std::chrono;
    constexpr int kReadsAtOnce = 1000, kLongEvery = 64;
    const microseconds patience(misses_ % kLongEvery == 0 ? 150 : 0);
    for (steady_clock::time_point end;;) {
      for (int reads = 0; reads < kReadsAtOnce; ++reads)
        if (StatusOf(peer_.data) != seen) return true;
      if (end == steady_clock::time_point()) end = steady_clock::now() + patience;
      if (steady_clock::now() >= end) return false;
    }
  }

  void SleepUntilChanged(std::uint8_t seen, std::int64_t deadline, const std::stop_token& stop) {
    constexpr timespec kLookAtStop = {0, 50'000'000};
    peer_.awaited = true;
    for (std::uint32_t data;
         StatusOf(data = peer_.data) == seen && NowMs() < deadline && !stop.stop_requested();)
      syscall(SYS_futex, &peer_.data, FUTEX_WAIT, data, &kLookAtStop, nullptr, 0);
    peer_.awaited = false;
  }

  const int fd_;
  Register* const registers_;
  Register &own_, &peer_;
  unsigned misses_ = 0;
};

}  // namespace

OpenedPort OpenPortPair() {
  const std::string path = KnownHostDir(Known::Runtime) + "/port-pair";
  const int fd = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
  const auto refuse = [&](OpenedPort refused) {
    if (fd >= 0) close(fd);
    return refused;
  };
  const auto fail = [&] { return refuse({.reason = path + ": " + std::generic_category().message(errno)}); };
  if (fd < 0 || ftruncate(fd, kFileSize) != 0) return fail();
  const int end = TakeEnd(fd, 0) ? 0 : 1;
  if (end == 1 && !TakeEnd(fd, 1)) return refuse({.refusal = OpenedPort::Refusal::InUse});
  void* shared = mmap(nullptr, kFileSize, PROT_READ | PROT_WRITE, MAP_SHARED, fd, 0);
  if (shared == MAP_FAILED) return fail();
  return {.port = std::make_unique<PairEnd>(fd, static_cast<Register*>(shared), end), .isPair = true};
}

#include <cstdio>
#include <thread>

#include "bench.h"
#include "remote/cable/client.h"
#include "remote/cable/server.h"
#include "remote/connections/job_events.h"

using namespace remote;

namespace {

class QuietEvents : public JobEvents {
  using JobEvents::JobEvents;
  void Log(const std::string&, StatusKind) override {}
};

class PairClient : public cable::TLptTrans {
  using TLptTrans::TLptTrans;
  std::unique_ptr<LptPort> OpenOwnPort() override { return OpenPortPair().port; }
};

}  // namespace

int BenchCable(const Arguments& arguments) {
  const std::string file = PathOf(arguments[0]);
  Entry source;
  if (const IoError error = Stat(file, source))
    return std::fprintf(stderr, "%s: error %d\n", arguments[0].c_str(), error), 1;
  const OpenedPort end = OpenPortPair();
  if (!end.port) return std::fputs("the port pair is in use\n", stderr), 1;
  SilentHost host;
  Progress progress;
  QuietEvents events(progress, host);
  const std::jthread server([&] { cable::RunServer(*end.port, events.Job(true)); });

  PairClient client({.hostname = "LPT1"});
  const TransportUse use(client, events.Job(true));
  const std::string target = "/" + PathOf(arguments[1]);
  Stopwatch watch;
  const bool done = client.Connect() == ConnectResult::Connected &&
                    client.PutFile(file, target, TransferMode::Binary, false, 0) == TransferResult::Done;
  const double ms = watch.Lap();
  progress.Cancel();
  if (!done) return 1;
  Show("over the port pair", ms);
  std::printf("%.0f kB/s\n", source.size / ms);
  return 0;
}

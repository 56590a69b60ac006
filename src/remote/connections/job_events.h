// Carries what a transport reports to the Progress of its job, to the logs and to the user.
#pragma once

#include "foundation/work/progress_log.h"
#include "remote/transport_events.h"

namespace remote {

class JobEvents : public TransportEvents {
 public:
  // With a `log`, its window shows the lines in place of the Progress.
  JobEvents(Progress& progress, OperationHost& host, ProgressLog* log = nullptr)
      : progress_(progress), host_(host), log_(log) {}
  TransportJob Job(bool unattended = false) {
    return {progress_, host_, *this, unattended, &progress_.SpeedLimit()};
  }

  void Status(const std::string& line, StatusKind kind) override;
  void Percent(int ofFile) override { progress_.Percent(ofFile); }
  void Names(const std::string& source, const std::string& target) override;
  Choice Request(RequestKind kind, TransferFlags& flags, std::string& text) override;
  bool RequestLogin(RequestKind kind, const std::string& server, std::string& text) override;
  void BinaryInTextMode() override;

 protected:
  virtual void Log(const std::string& line, StatusKind kind);  // in the main window

 private:
  Progress& progress_;
  OperationHost& host_;
  ProgressLog* log_;
};

// Answers "cancel" to everything: for work that nobody watches.
OperationHost& NobodyToAsk();

}  // namespace remote

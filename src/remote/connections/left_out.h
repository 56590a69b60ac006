// What a walk through a tree passes over (a folder that the server does not show, a name that no disk can
// hold) stands in its status lines. Here it is remembered, and told at the end.
#pragma once

#include <string>
#include <vector>

#include "panels/model/file_item.h"
#include "remote/connections/job_events.h"

namespace remote {

class EventsOfTrees : public JobEvents {
 public:
  using JobEvents::JobEvents;
  void TellLeftOut(OperationHost& host) const;  // by name and number

 protected:
  void Log(const std::string& line, StatusKind kind) override;

 private:
  std::vector<FileData> leftOut_;
};

}  // namespace remote

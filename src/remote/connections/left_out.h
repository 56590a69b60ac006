// The events of an operation on trees. A walk names in status lines what it passes over (a folder that the
// server does not show, a link to a folder, a name that no disk can hold). Here these names are kept, for the
// message at the operation's end:
//
//   EventsOfTrees events(progress, host);
//   { TransportUse use(ftp, events.Job()); ... }
//   events.TellLeftOut(host);
#pragma once

#include <string>
#include <vector>

#include "panels/model/file_item.h"
#include "remote/connections/job_events.h"

namespace remote {

class EventsOfTrees : public JobEvents {
 public:
  using JobEvents::JobEvents;
  void Status(const std::string& line, StatusKind kind) override;
  std::string TakeLeftOut();  // their number and names; "" when all came. They are forgotten then
  void TellLeftOut(OperationHost& host, std::string failure = {});  // below that, or only when there are any

 private:
  std::vector<FileData> leftOut_, notAllListed_;
};

}  // namespace remote

// One piece of work for the queue, and its form as a line of a download list:
//
//   ftp://user@host/pub/a.zip -> c:\in\a.zip      put:c:\out\b.txt -> ftp://host/in/
//   http://host/c.iso                             copy:/home/me/d -> e:\d      (also "move:")
//   firewall: 2      header: Cookie: x      copyflags:4      ; a comment      OK-p://what is done
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "panels/model/file_item.h"
#include "remote/connections/server_folder.h"

class SeenFolders;

namespace remote {

struct QueueEntry {
  enum Kind { Download, Upload, Delete, Copy, Move, Firewall, Header, CopyFlags } kind = Download;
  std::string source = {};  // of a directive: its value
  std::string target = {};
  FileData listed = {};  // size, date and flags, as far as they are known
  // With one, the remote side is a name in that folder; without, a URL or a name where the queue stands.
  std::shared_ptr<const ServerFolder> server = {};
  // Of a copy, move or download from a panel: the local folders of source and target, as the user meant them.
  std::shared_ptr<const SeenFolders> seen = {};
  // Of a deletion: what the user has selected to go together, in this order.
  std::shared_ptr<const std::vector<FileData>> together = {};
  std::string line = {};  // the bytes that it has in the list file
  std::uint64_t id = 0;   // given by the queue

  bool IsDirective() const { return kind >= Firewall; }
  bool NeedsTargetFolder() const;
};

std::optional<QueueEntry> EntryOfLine(std::string_view line);  // nothing: empty, done, or a comment
std::string LineOf(const QueueEntry& entry);                   // never with a password

}  // namespace remote

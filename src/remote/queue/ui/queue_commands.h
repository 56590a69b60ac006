// What fills the queue and the download list: panels, the copy dialog, a list file.
#pragma once

#include <string>
#include <vector>

#include "fileops/copy/copy_plan.h"
#include "fileops/job/ui/command_steps.h"
#include "remote/connections/slots.h"
#include "remote/queue/line_worker.h"

namespace remote {

QueueDefaults DefaultsForQueue(std::string localFolder);

// Entries of a panel, as work for a queue.
std::vector<QueueEntry> ServerEntries(QueueEntry::Kind kind, ServerFolder server, const PanelEntries& taken,
                                      const std::optional<CopyDestination>& target = {});
std::vector<QueueEntry> UploadEntries(ServerFolder server, const PanelEntries& taken, std::string_view mask);

// For the "+" of a queue's window. No entries: the user gave up, or has been told why.
std::vector<QueueEntry::Kind> KindsOfActivePanel();
std::vector<QueueEntry> AskForPanelEntries(OperationHost& host, QueueEntry::Kind kind,
                                           const std::string& queueFolder);
std::vector<QueueEntry> AskForUrlEntry(OperationHost& host, const std::string& queueFolder);

// `target`: what was typed in the download dialog.
void AddToDownloadList(const ServerFolder& server, const PanelEntries& taken,
                       const std::optional<std::string>& target);
void DownloadFromList();
void QueueCopies(OperationKind kind, const PanelEntries& taken, const FolderLook& seen,
                 const std::string& target,
                 std::uint32_t flags);  // a QueueButton

}  // namespace remote

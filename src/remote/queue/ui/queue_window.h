// The window of a queue: its lines, how far the first one is, and the buttons that add, remove and pause.
#pragma once

#include <optional>
#include <vector>

#include "remote/queue/transfer_queue.h"

namespace remote {

// A new queue in a window of its own. Without entries it stays until the user closes it.
void StartQueue(QueueDefaults defaults, std::vector<QueueEntry> entries, std::optional<ListFile> list = {});
bool AddToFirstQueue(const std::vector<QueueEntry>& entries);  // false: none is open that takes them
void EndAllQueues();

}  // namespace remote

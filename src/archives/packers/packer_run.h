// Runs an outside packer and waits for it, in a worker.
#pragma once

#include "archives/pack/pack_error.h"
#include "archives/packers/packer_commands.h"
#include "fileops/job/operation.h"

namespace archives {

// Waits until the program has ended, and tells the user what went wrong. The first Cancel only sends the
// operation to the background, where the program goes on; cancelling there ends it (kDeclined).
[[nodiscard]] PackError RunPacker(int type, const PackerProgram& program, const PackerTask& task,
                                  Operation& operation);

// Whether the program can test that with the task's password. Tells the user nothing.
bool PackerTakesPassword(const PackerProgram& program, const PackerTask& task, Progress& progress);

}  // namespace archives

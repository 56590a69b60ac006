#pragma once

#include <thread>

// Removes the work folders of earlier runs that were killed or could not remove them, but for those with
// edited copies. Only folders that the program itself has made are touched. While another instance runs, they
// wait for the next start. The thread that does it may be left to itself.
[[nodiscard]] std::thread WipeLeftoverDir();

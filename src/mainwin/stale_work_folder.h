#pragma once

// Removes the work folder that an earlier run could not remove; the settings name it. Only folders that the
// program itself has made are touched. While another instance runs, it waits for the next start.
void WipeLeftoverDir();

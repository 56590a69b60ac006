// The open connections, and the network where there is one, as drives.
#pragma once

#include <string>
#include <vector>

#include "mainwin/drive_bar_layout.h"

bool AnyConnectionOpen();
std::string ConnectionDigits();  // for the drive boxes
std::vector<DriveButton> ConnectionButtons();

// Whether programs are busy with what lies in a folder.
#pragma once

#include <string_view>

// A running program was started in the folder or has a file of it open. Programs of other users do not count,
// nor does a window that was handed a file and has closed it after reading.
bool ProgramWorksIn(std::string_view folder);

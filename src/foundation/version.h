// The program's version, as CMakeLists.txt has it.
#pragma once

#include <string>

std::string ProgramVersionText();  // 1.0

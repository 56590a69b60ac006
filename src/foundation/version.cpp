#include "foundation/version.h"

#include "version_text.h"

std::string ProgramVersionText() {
  return kVersionText;
}

// Files that the viewer writes. Each gets its name only when it is complete, and an old one is whole until
// then.
#pragma once

#include <functional>
#include <string>

#include "foundation/work/progress.h"
#include "viewer/contents.h"

namespace viewer {

enum class Saved { Done, ReadError, WriteError, Stopped };

// `fill` writes the new contents. A write-protected target is a write error.
Saved WriteWhole(const std::string& target, const std::function<Saved(File&)>& fill);
Saved SaveAs(const Source& source, const std::string& target, Progress& progress);

}  // namespace viewer

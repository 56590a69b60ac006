// Times on a server that synchronising compares with ours. `hourOffset` is the difference of today between
// those that it lists and the local ones (SyncRun::hourOffset).
#pragma once

#include <optional>

#include "foundation/text/dos_time.h"
#include "panels/model/file_item.h"

namespace tools {

DosTime LocalTimeOf(const FileData& listed, double hourOffset);
// The other way round; `speaksUtc`: the server is known to, whatever it lists.
DosTime ServerTimeOf(DosTime local, double hourOffset, bool speaksUtc);
// What the listed time of something that was made just now tells of the difference. Nothing: no zone is so
// far away. One that is `known` stays where it fits at least as well.
std::optional<double> MeasureHourOffset(FileTime made, DosTime listed, double known);
// Whether the server still shows the date that it was given, perhaps of another zone or without seconds.
bool KeepsDate(DosTime there, DosTime given);

}  // namespace tools

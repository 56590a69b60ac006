// Before the first packing, unpacking or viewing of a packed file the user sees the packers' page of the
// configuration, once. In the window's thread.
#pragma once

namespace archives {

void ConfigurePackersOnFirstUse();

}  // namespace archives

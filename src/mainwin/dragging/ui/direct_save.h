// The direct-save protocol of drags under X11 (XDS): the source offers a name, is told a path and writes the
// file there.
#pragma once

#include "foundation/files/work_folder.h"

class QMimeData;

bool OffersToSave(const QMimeData& data);
// While the drop is being delivered. The source writes into the folder that is returned, maybe still for a
// while (WaitForArriving). None: it could not.
WorkFolder SaveDropped(const QMimeData& data);

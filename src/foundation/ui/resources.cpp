#include "foundation/ui/resources.h"

#include <QtGlobal>

void InitResources() { Q_INIT_RESOURCE(zarvane); }

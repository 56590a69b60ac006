// The last resort for a line of no known format: looks for anything like a date, a size and a name.
#pragma once

#include "remote/listing/list_fields.h"

namespace remote {

ListEntry LocateListFields(const ListLine& line, const TDosTimeRec& today);

}  // namespace remote

#pragma once

#include "commands/subsystem.h"

namespace remote::cable {

Subsystem CableLink();

bool ClientIsOpen();  // a slot holds the cable link, of which there is only one

}  // namespace remote::cable

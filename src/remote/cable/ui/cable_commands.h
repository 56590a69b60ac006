// The door of the cable link: connecting as its client, serving the other computer, testing the cable.
#pragma once

#include "commands/subsystem.h"

namespace remote::cable {

Subsystem CableLink();

bool ClientIsOpen();  // a slot holds the cable link, of which there is only one

}  // namespace remote::cable

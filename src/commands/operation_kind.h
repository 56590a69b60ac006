// What becomes of the source of a transfer. The numbers are stored in the lists of background transfers.
#pragma once

enum class OperationKind { Copy = 1, Move = 3, Link = 4 };

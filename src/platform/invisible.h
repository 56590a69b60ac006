// Characters that nobody sees in a name: marks for direction and shape, blanks without width ...
#pragma once

bool IsInvisible(char32_t character);  // ordinary blanks are not

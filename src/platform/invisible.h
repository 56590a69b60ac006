// Characters that nobody sees in a name: marks for direction and shape, blanks without width ...
#pragma once

bool IsInvisible(char32_t character);  // ordinary blanks are not
// One that can make "invoice<mark>gpj.sh" look like a picture, or two names alike. Joiners and variants shape
// the letters of many scripts, and emoji, but no Latin letter. `before`: the character before it, 0 for none.
bool DeceivesInName(char32_t character, char32_t before);

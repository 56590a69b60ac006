#include "platform/invisible.h"

#include <unicode/uchar.h>

#include "platform/ascii.h"

bool IsInvisible(char32_t character) {
  constexpr char32_t kEmptyBraille = 0x2800;
  return character == kEmptyBraille ||
         u_hasBinaryProperty(static_cast<UChar32>(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

bool DeceivesInName(char32_t character, char32_t before) {
  if (!IsInvisible(character)) return false;
  const bool shapes = character == 0x200C || character == 0x200D ||
                      (character >= 0xFE00 && character <= 0xFE0F) || character >= 0xE0000;
  return !shapes || before == 0 || (before < 0x80 && IsLetter(static_cast<char>(before)));
}

#include "platform/invisible.h"

#include <unicode/uchar.h>

bool IsInvisible(char32_t character) {
  constexpr char32_t kEmptyBraille = 0x2800;
  return character == kEmptyBraille ||
         u_hasBinaryProperty(static_cast<UChar32>(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

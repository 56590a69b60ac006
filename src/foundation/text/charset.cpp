#include "foundation/text/charset.h"

#include <algorithm>

#include "platform/unicode.h"

int AnsiCodePage() {
  return UserLocale().codePages.ansi;
}

int OemCodePage() {
  return UserLocale().codePages.oem;
}

int CharsetToCodePage(int fontCharset) {
  static constexpr struct {
    int charset, codePage;
  } kPages[] = {{128, 932},  {129, 949},  {134, 936},  {136, 950},  {161, 1253}, {162, 1254},
                {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}};
  for (const auto& page : kPages)
    if (page.charset == fontCharset) return page.codePage;
  return 0;
}

std::string ArchiveNameToText(int system, std::string_view bytes, bool isUtf8) {
  constexpr int kUnix = 3, kNtfs = 11;
  if (system == kUnix || (isUtf8 && IsUtf8(bytes))) return std::string(bytes);
  // Bytes 0x80 to 0x9F are letters in the code pages of DOS, and rare signs in the Western one of Windows.
  const bool looksLikeOem =
      AnsiCodePage() == kWesternCodePage &&
      std::any_of(bytes.begin(), bytes.end(), [](unsigned char byte) { return byte >= 0x80 && byte < 0xA0; });
  return Decode(bytes, system == kNtfs && !looksLikeOem ? AnsiCodePage() : OemCodePage());
}

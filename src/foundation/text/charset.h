// Code pages of texts that come from elsewhere.
#pragma once

#include <string>
#include <string_view>

int AnsiCodePage();  // of the user's language: texts in files that are no UTF-8
int OemCodePage();   // the same for texts of DOS programs: old archives, comment files

int CharsetToCodePage(int fontCharset);  // 0 for a character set that has none of its own

// A name as an archive holds it. `system` is the creating system that the archive records (3 Unix, 11 NTFS);
// `isUtf8` when the archive marks the name so. Names from Unix are its own bytes, and stay them.
std::string ArchiveNameToText(int system, std::string_view bytes, bool isUtf8);

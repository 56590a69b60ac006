// The steps by which a NewFile becomes the next version of an existing file.
#pragma once

#include <string>
#include <string_view>

#include "platform/files/files.h"

// Where a link in the last place leads, also when nothing is there yet: a file is replaced there, not its
// link.
std::string BehindLinks(std::string_view path);
bool IsOwnFile(std::string_view path);  // a plain file, no link, that belongs to this user
// ReadContents and ReplaceContents where others may have planted a link: it is refused. A new file gets
// `attributesIfNew` and the mode less the umask. More than `most` bytes are not read (io::kNoMemory). With
// `flush` it is on the medium afterwards.
[[nodiscard]] IoError ReadContentsItself(std::string_view path, std::string& bytes, std::uint64_t most);
[[nodiscard]] IoError ReplaceContentsItself(std::string_view path, std::string_view bytes,
                                            std::uint8_t attributesIfNew, bool flush,
                                            std::uint32_t modeIfNew = 0666);
// Owner, mode and attributes, as far as the system lets us: not everyone may give files away, and some
// volumes keep no rights.
void TakeOverProperties(std::string_view oldPath, const Entry& old, NewFile& fresh);
// After it, a power failure leaves the old contents or the new ones under the name.
[[nodiscard]] IoError FlushForReplacing(NewFile& fresh);

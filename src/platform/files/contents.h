// Whole files at once.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/errors.h"

[[nodiscard]] IoError ReadContents(std::string_view path, std::string& bytes);
// Written beside the old file and renamed, so that one is whole until the new one is. Keeps mode and owner; a
// link keeps pointing where it does. A new file gets `modeIfNew` less the umask.
[[nodiscard]] IoError ReplaceContents(std::string_view path, std::string_view bytes,
                                      std::uint32_t modeIfNew = 0666);

// The same for places where others may have planted a link: it is refused. A new file also gets
// `attributesIfNew`. More than `most` bytes are not read (io::kNoMemory). With `flush` the file is on the
// medium when this returns.
[[nodiscard]] IoError ReadContentsItself(std::string_view path, std::string& bytes, std::uint64_t most);
[[nodiscard]] IoError ReplaceContentsItself(std::string_view path, std::string_view bytes,
                                            std::uint8_t attributesIfNew, bool flush,
                                            std::uint32_t modeIfNew = 0666);
bool IsOwnFile(std::string_view path);  // a plain file, no link, that belongs to this user

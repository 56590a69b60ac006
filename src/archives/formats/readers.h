// The reader of each format, and what detection must know of their headers.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "archives/archive.h"
#include "platform/files/file.h"

namespace archives {

std::unique_ptr<Archive> ReadZip(ArchiveFile source);
std::unique_ptr<Archive> ReadArj(ArchiveFile source);
std::unique_ptr<Archive> ReadLha(ArchiveFile source);
std::unique_ptr<Archive> ReadRar(ArchiveFile source);
std::unique_ptr<Archive> ReadUc2(ArchiveFile source);
std::unique_ptr<Archive> ReadGz(ArchiveFile source);
std::unique_ptr<Archive> ReadTar(ArchiveFile source);
std::unique_ptr<Archive> ReadCab(ArchiveFile source);
std::unique_ptr<Archive> ReadAce(ArchiveFile source);

constexpr std::string_view kArjMark = "\x60\xEA", kAceMark = "**ACE**", kRarMark{"Rar!\x1A\7\0", 7};
constexpr std::size_t kAceMarkAt = 7;
bool ArjHeaderValid(std::string_view bytes);  // by its CRC
bool LhaHeaderValid(std::string_view bytes);
bool IsCabinetFile(const File& file);  // also a program that holds one

// x.part3.rar gives x.part1.rar, x.r05 gives x.rar; the path itself when that does not exist.
std::string GetRarFirstVolume(std::string_view path);

}  // namespace archives

// The texts of reading and unpacking, by name.
#pragma once

namespace archives::text {
constexpr int kNoProgram = 52;
constexpr int kUnpackSelected = 98, kUnpackCaption = 104;
constexpr int kErrorInPackedFile = 165, kUnpacking = 169, kRepack = 170;
constexpr int kPasswordRequired = 172, kPassword = 173;
constexpr int kCrcErrorDeleted = 176, kMethodNotSupported = 177, kErrorWriting = 178, kEncrypted = 179;
constexpr int kInsertDisk = 184, kInsertLastDisk = 185, kArjVolume = 190, kInsertDiskContaining = 1347;
constexpr int kErrorInArchive = 609, kCrcError = 622;
constexpr int kVerifying = 1139, kSeeking = 1153, kClickWhenEnded = 1371, kReadError = 30001;
constexpr int kTypeNotKnown = 30430, kPluginFault = 30433;
}  // namespace archives::text

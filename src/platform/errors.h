// What file and system calls return: 0 when done, else one of these numbers. They are chosen by what the
// caller asked for, not by errno alone: a missing parent folder is another error than a missing file. Callers
// test them, and some are shown to users, so the numbers stay as they are.
#pragma once

using IoError = int;

namespace io {
constexpr IoError kNotFound = 2;  // the name is missing, its folder exists; no entry matches a pattern
constexpr IoError kNoPath = 3;    // a folder on the way is missing or is a file; no such drive
constexpr IoError kTooManyOpen = 4;
constexpr IoError kDenied = 5;   // no right; no write bits; a pipe, socket or device
constexpr IoError kAborted = 6;  // the user stopped it (connections, tools); no errno leads to it
constexpr IoError kNoMemory = 8;
constexpr IoError kBadFormat = 11;    // starting: the file is no program
constexpr IoError kOtherVolume = 17;  // renaming never copies
constexpr IoError kNoMoreFiles = 18;  // the end of a listing
constexpr IoError kReadOnlyVolume = 19;
constexpr IoError kNoMedium = 21;
constexpr IoError kFault = 23;      // a read or write fault
constexpr IoError kNoProgram = 31;  // starting: a document that no program opens
constexpr IoError kInUse = 32;      // ETXTBSY, EBUSY, a lock held by somebody else
constexpr IoError kNotSupported = 50;
constexpr IoError kFileExists = 80;  // creating a new file
constexpr IoError kDiskFull = 112;   // no space or quota left
constexpr IoError kBadName = 123;    // a name that the volume cannot hold
constexpr IoError kNotEmpty = 145;
constexpr IoError kAlreadyExists = 183;  // making a folder or renaming
constexpr IoError kNameTooLong = 206;
constexpr IoError kNotAFolder = 267;  // what should be listed is no folder
}  // namespace io

// The number for errno after a call on the host path `host`. For ENOENT and ENOTDIR it looks whether the
// parent folder exists.
IoError ErrorFromErrno(int error, const char* host);
// The number for errno where no path is concerned (reading, writing, closing).
IoError ErrorFromErrno(int error);

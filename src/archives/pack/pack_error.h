// What packing returns: 0 when done, else one of these numbers. ShowZipError tells the user what they mean.
#pragma once

#include <string>
#include <string_view>

#include "archives/pack/pack_request.h"
#include "foundation/work/operation_host.h"

namespace archives {

using PackError = int;

namespace pack {
constexpr PackError kCannotReadOld = 1;
constexpr PackError kCannotWrite = 2;
constexpr PackError kOldDamaged = 3;
constexpr PackError kDoesNotFit = 4;  // into memory, or a name into its field
constexpr PackError kAborted = 5;
constexpr PackError kCannotReadSource = 6;
constexpr PackError kCompressorFailed = 8;
constexpr PackError kNoTempFile = 10;
constexpr PackError kSourcesStay = 11;
constexpr PackError kSkipped = 12;  // one source; the work goes on
constexpr PackError kVerifyFailed = 13;
constexpr PackError kVerifyAborted = 14;
constexpr PackError kNoFiles = 15;
constexpr PackError kFileTooLarge = 16;
constexpr PackError kCannotRename = 17;
constexpr PackError kChangedMeanwhile = 18;  // the old archive, by another program
constexpr PackError kTold = -1;              // has failed with a message of its own
constexpr PackError kDeclined = -100;        // the user answered No
}  // namespace pack

// Tells the user what he does not know yet.
PackOutcome ShowZipError(OperationHost& host, PackError error, std::string_view archive, int packer);
// A warning box. Returns kTold.
PackError Refuse(OperationHost& host, std::string text, std::string_view caption = "Zarvane");

}  // namespace archives

// One-time passwords (RFC 2289).
#pragma once

#include <stop_token>
#include <string>
#include <string_view>

namespace remote {

std::string_view FindOtpChallenge(std::string_view reply);  // from "otp-" on; "" without one
// For "otp-md5 99 seed": 16 hexadecimal digits. The secret itself for a challenge that is incomplete.
std::string OtpResponse(std::string_view challenge, std::string_view secret, std::stop_token stop = {});

}  // namespace remote

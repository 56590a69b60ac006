// The session and firewall dialogs count their texts from one base, and share some of them.
#pragma once

namespace remote {

constexpr int kConnectionForms = 6010;
constexpr int kUserTag = 5, kPasswordTag = 6, kInsecureTag = 7, kUseFirewallTag = 12;

}  // namespace remote

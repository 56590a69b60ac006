// The dialogs that ask where to connect, and through which firewall.
#pragma once

#include <string>

#include "remote/firewall.h"

class QComboBox;
class QWidget;

namespace remote {

bool ShowFirewallDialog(QWidget* window, int number, FirewallFor use);  // true: the entry was saved
void FillFirewallCombo(QComboBox& box, FirewallFor use);                // the entries, then "Define new"

struct QuickConnect {
  std::string address;  // as typed; the history keeps it without its password
  bool anonymous = true;
  int firewall = 0;
};
int ShowQuickConnectDialog(QWidget* window, QuickConnect& question);  // kOk or kCancel

// A question with one check box, whose state comes back with either answer. kOk or kCancel.
int ShowCheckMsgBox(QWidget* window, std::string text, std::string caption, std::string check, bool& checked,
                    int help);

}  // namespace remote

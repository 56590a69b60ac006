// The dialog that binds an extension to a program, a file type or a packer plug-in.
#pragma once

#include "fileops/shell/associations.h"

class QWidget;

namespace shell {

// True when something was saved, also before Cancel.
bool ShowAssociateDlg(QWidget* owner, const AssociateRequest& request);

}  // namespace shell

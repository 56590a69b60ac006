// The nine Unix permissions as check boxes and as an octal number.
#pragma once

class QWidget;

namespace remote {

constexpr int kUnknownMode = -1;  // all boxes start gray
// kOk or kCancel. After kOk `mode` holds the bits of the checked boxes and `keep` those of the gray ones.
int RunChmodDialog(QWidget* window, int& mode, int& keep);

}  // namespace remote

// Asks where to unpack: entries of an archive, or whole archives, with a mask and a folder for each.
#pragma once

#include <string>

class QWidget;

namespace archives {

struct UnpackQuestion {
  std::string caption, prompt, target;
  bool withPaths = true, overwrite = false;
  std::string mask = "*.*";  // these two: UnpackAllDialog only
  bool separateFolders = false;
};

// True for OK; otherwise the question stays as it was.
bool UnpackDialog(QWidget* window, UnpackQuestion& question);
bool UnpackAllDialog(QWidget* window, UnpackQuestion& question);

}  // namespace archives

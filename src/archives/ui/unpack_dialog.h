// Asks where to unpack: entries of an archive, or whole archives, with a mask and a folder for each.
#pragma once

#include <string>

class QWidget;

namespace archives {

struct UnpackQuestion {
  std::string caption, prompt, target;
  bool withPaths = true, overwrite = false;
  // For UnpackAllDialog only.
  std::string mask = "*.*";
  bool separateFolders = false;
  std::string note = {};  // a sentence to show, if any
};

// True for OK; otherwise the question stays as it was.
bool UnpackDialog(QWidget* window, UnpackQuestion& question);
bool UnpackAllDialog(QWidget* window, UnpackQuestion& question);

}  // namespace archives

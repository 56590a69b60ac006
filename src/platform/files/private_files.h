// While it lives, nobody else may read the files that this thread makes, or that a program makes which it has
// started. The system may refuse that, as some containers do.
#pragma once

class PrivateFiles {
 public:
  PrivateFiles();
  PrivateFiles(const PrivateFiles&) = delete;
  ~PrivateFiles();

 private:
  int umask_ = -1;  // as it was; -1: it was not changed
};

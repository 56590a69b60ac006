// The viewer's files as QIODevices, for Qt's decoders and writers. Qt never gets the name of a file: it
// cannot open one that is no UTF-8.
#pragma once

#include <QIODevice>

#include "viewer/contents.h"

namespace viewer {

class SourceDevice : public QIODevice {
 public:
  explicit SourceDevice(const Source& source) : reader_(source) { open(ReadOnly | Unbuffered); }
  qint64 size() const override { return reader_.Size(); }

 protected:
  qint64 readData(char* to, qint64 most) override {
    const std::size_t done = reader_.Read(pos(), to, most);
    return reader_.Error() ? -1 : static_cast<qint64>(done);
  }
  qint64 writeData(const char*, qint64) override { return -1; }

 private:
  SourceReader reader_;
};

class TargetDevice : public QIODevice {
 public:
  explicit TargetDevice(File& file) : file_(file) { open(WriteOnly); }
  IoError Error() const { return error_; }

 protected:
  qint64 readData(char*, qint64) override { return -1; }
  qint64 writeData(const char* from, qint64 count) override {
    if (!error_) error_ = file_.Write(from, count);
    return error_ ? -1 : count;
  }

 private:
  File& file_;
  IoError error_ = 0;
};

}  // namespace viewer

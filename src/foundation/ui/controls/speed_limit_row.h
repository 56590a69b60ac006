// The check box and the number with which the user limits the speed of an operation.
#pragma once

#include <QWidget>
#include <memory>

#include "foundation/work/progress.h"

class SpeedLimitRow : public QWidget {
 public:
  explicit SpeedLimitRow(std::shared_ptr<Progress> progress);
};

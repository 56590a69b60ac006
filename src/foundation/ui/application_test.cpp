// Runs all tests of windows in one application.
#include <gtest/gtest.h>

#include <QApplication>

#include "foundation/ui/resources.h"

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  InitResources();
  return RUN_ALL_TESTS();
}

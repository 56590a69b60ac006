// Runs all tests of windows in one application.
#include "foundation/ui/application.h"

#include <gtest/gtest.h>

#include "platform/process/termination.h"

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  Application application(argc, argv);
  application.OnException = [](const std::exception* exception) {
    ADD_FAILURE() << "Left a handler: " << (exception ? exception->what() : "no std::exception");
  };
  const int failed = RUN_ALL_TESTS();
  KeepStaticsAtExit();
  return failed;
}

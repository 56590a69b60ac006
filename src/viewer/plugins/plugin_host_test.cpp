#include "viewer/plugins/plugin_host.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "foundation/test_support.h"
#include "foundation/text/program_variables.h"
#include "platform/test_support.h"

namespace viewer {
namespace {

struct ViewerPlugins : PrivateFolders {
  ~ViewerPlugins() override { UnloadZivuriPlugins(); }
};

TEST_F(ViewerPlugins, OneThatDoesNotLoadIsToldOnceWithItsReason) {
  const std::string wrong = GetProgramDir() + "packer_sample.so";
  const std::string fault = "packer_sample.so\rlacks the function ListLoad.";
  EXPECT_TRUE(TestZivuriPlugin(wrong).ends_with(fault)) << TestZivuriPlugin(wrong);
  ASSERT_EQ(MainSettings().Set(kPluginSection, "0", wrong), 0);
  ScriptedHost host;
  host.Answer(1);
  for (int file = 0; file < 2; ++file)
    EXPECT_EQ(OfferToPlugins({}, {}, host, [](const Plugin&) { return true; }), -1);
  ASSERT_EQ(host.Questions().size(), 1U);
  EXPECT_TRUE(host.Questions()[0].text.ends_with(fault)) << host.Questions()[0].text;
}

}  // namespace
}  // namespace viewer

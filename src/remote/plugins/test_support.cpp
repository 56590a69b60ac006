#include "remote/plugins/test_support.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "panels/model/fs_plugin_list.h"
#include "platform/paths.h"
#include "remote/plugins/plugin_host.h"

namespace fsplugin {

SamplePlugin::SamplePlugin(const std::string& testFolder, const std::string& name) {
  const std::string root = HostPath(AddBackslash(testFolder) + name);
  std::filesystem::copy_file(HostPath(GetProgramDir() + "fs_sample.qfx"), root + ".qfx");
  setenv("FS_SAMPLE_ROOT", root.c_str(), true);
  EXPECT_EQ(MainSettings().Set(kFsPluginSection, name, root + ".qfx"), 0);
  Progress progress;
  library_ = InitFsPlugin({progress, nullptr, {}, name});
  unsetenv("FS_SAMPLE_ROOT");
}

SamplePlugin::~SamplePlugin() {
  Progress progress;
  progress.Cancel();
  FreeFsPlugins(progress, nullptr);
}

}  // namespace fsplugin

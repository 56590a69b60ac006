// For tests only: the sample plug-in as \\\far, showing the test's folder "far".
#pragma once

#include <string>

#include "remote/plugins/plugin_library.h"

namespace fsplugin {

class SamplePlugin {
 public:
  // Each has a copy of the library, and so a state of its own.
  explicit SamplePlugin(const std::string& testFolder, const std::string& name = "far");
  ~SamplePlugin();

  EntryPoints* operator->() { return &library_->functions; }  // a test may replace one

 private:
  std::shared_ptr<PluginLibrary> library_;
};

}  // namespace fsplugin

// The rules of the pack dialog, without its window: how the typed line, the chosen packer and the boxes
// change each other. Set the first members, call Begin, then the function for what the user did, and show the
// rest.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "archives/pack/pack_request.h"
#include "archives/packers/plugin_registry.h"

namespace archives {

// Those that the dialog lists, with the names that it shows. A fixed type is always among them.
std::vector<PluginChoice> OfferedPlugins(const std::vector<PluginChoice>& all, int packer, bool fixed);

class PackForm {
 public:
  // Set before Begin.
  int packer = kZip;
  bool fixed = false;  // the archive exists, and no other packer can be chosen
  bool maySeparate = false;
  std::size_t files = 1;
  std::string fileExtension = {};  // of the one file, with its dot
  std::vector<PluginChoice> plugins = {};

  // Changed by the functions below.
  std::string text = {};
  bool selfExtracting = false, multiVolume = false, encrypt = false, separate = false;

  void Begin(std::string_view archive);
  void Type(std::string typed);
  void ChoosePacker(int chosen);
  void SetSelfExtracting(bool on);
  void SetMultiVolume(bool on);
  void SetEncrypt(bool on);
  void SetSeparate(bool on);
  void SetFolder(std::string_view folder);

  int TypedPacker() const;          // 0: no prefix, so the files are just copied
  std::string TypedTarget() const;  // behind the prefix
  std::string TypedFolder() const;
  bool MayEncrypt() const { return !fixed || packer == kZip; }

 private:
  struct Parts;
  Parts Split() const;
  void SetExtension(int before);
  bool HoldsOneFile(int type) const;
  void SeparateIfNeeded();

  std::string baseName_;  // to come back to from the mask
  bool separateByItself_ = false;
};

}  // namespace archives

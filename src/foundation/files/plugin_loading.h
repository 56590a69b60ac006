// What the hosts of all kinds of plug-ins share: where one lies, its library, and what the user is told of
// one that does not load or fails.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/process/shared_library.h"

// The library of a plug-in as the settings name it. A relative path counts from their folder, never from the
// one that a panel shows.
std::string PluginPath(std::string_view stored);

// Loads a library and looks up its functions.
//
//   PluginLoading loading(PluginPath(stored));
//   loading.Require("FsInit", functions.FsInit);
//   loading.Find("FsGetFile", functions.FsGetFile);
//   if (!loading.fault.empty()) ... tell the user ...
class PluginLoading {
 public:
  explicit PluginLoading(std::string path);

  template <class Function>
  void Find(const char* name, Function*& function) const {
    if (library) library->Find(name, function);
  }
  template <class Function>
  void Require(const char* name, Function*& function) {
    Find(name, function);
    if (!function) NoteMissing(name);
  }

  std::shared_ptr<SharedLibrary> library;  // null: it does not load
  std::string fault;  // why it is no plug-in: the loader's words, or the first function that it lacks
  std::string Refusal() const;  // the same for who wants to add it to the plug-ins; "" when it is one

 private:
  void NoteMissing(const char* function);
  const std::string path_;
};

// Calls a function of a plug-in. What an exception says that comes out of it; "" when none does.
std::string FailureOf(const std::function<void()>& call);

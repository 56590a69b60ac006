// A shared object loaded at run time: plug-ins of all kinds, and modules of the program itself.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

// Unloaded when its last owner lets go; whoever is inside one of its functions must be an owner.
class SharedLibrary {
 public:
  // Null when it cannot be loaded; `reason` then has the system's words.
  static std::shared_ptr<SharedLibrary> Load(std::string_view path, std::string* reason = nullptr);
  ~SharedLibrary();
  SharedLibrary(const SharedLibrary&) = delete;

  void* Handle() const { return handle_; }  // the system's; the same for all who load one library
  // Null when it exports no such name.
  template <class Function>
  void Find(const char* name, Function*& function) const {
    function = reinterpret_cast<Function*>(Symbol(name));
  }

 private:
  explicit SharedLibrary(void* handle) : handle_(handle) {}
  void* Symbol(const char* name) const;
  void* const handle_;
};

// One `Plugin` for each library, under however many names it is loaded: the one that is in use, else `fresh`.
// `prepare` runs for that before anybody else can get it.
template <class Plugin>
std::shared_ptr<Plugin> OnePerLibrary(const SharedLibrary& library, std::shared_ptr<Plugin> fresh,
                                      const std::function<void()>& prepare = {}) {
  static std::mutex mutex;
  static std::map<void*, std::weak_ptr<Plugin>> loaded;
  const std::lock_guard lock(mutex);
  std::weak_ptr<Plugin>& known = loaded[library.Handle()];
  if (auto earlier = known.lock()) return earlier;
  if (prepare) prepare();
  known = fresh;
  return fresh;
}

// The error number of this thread, which some functions of plug-ins leave behind.
void ClearLibraryError();
int LibraryError();

// A shared object loaded at run time: plug-ins of all kinds, and modules of the program itself.
#pragma once

#include <memory>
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

// The error number of this thread, which some functions of plug-ins leave behind.
void ClearLibraryError();
int LibraryError();

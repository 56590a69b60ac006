#include "platform/process/shared_library.h"

#include <dlfcn.h>

#include <cerrno>

#include "platform/paths.h"

std::shared_ptr<SharedLibrary> SharedLibrary::Load(std::string_view path, std::string* reason) {
  const std::string host = HostPath(path);  // absolute, so no search path counts; "" would name the program
  void* handle = host.empty() ? nullptr : dlopen(host.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (handle) return std::shared_ptr<SharedLibrary>(new SharedLibrary(handle));
  if (reason) *reason = host.empty() ? "No such drive" : dlerror();
  return nullptr;
}

SharedLibrary::~SharedLibrary() {
  dlclose(handle_);
}

void* SharedLibrary::Symbol(const char* name) const {
  return dlsym(handle_, name);
}

void ClearLibraryError() {
  errno = 0;
}

int LibraryError() {
  return errno;
}

#include "platform/errors.h"

#include <sys/stat.h>

#include <cerrno>

#include "platform/host_path.h"

IoError ErrorFromErrno(int error) {
  switch (error) {
    case 0:
      return 0;
    case ENOENT:
      return io::kNotFound;
    case ENOTDIR:
    case ELOOP:
      return io::kNoPath;
    case EACCES:
    case EPERM:
    case EISDIR:
    case ENXIO:
    case EBADF:
      return io::kDenied;
    case EMFILE:
    case ENFILE:
      return io::kTooManyOpen;
    case ENOMEM:
      return io::kNoMemory;
    case EXDEV:
      return io::kOtherVolume;
    case EROFS:
      return io::kReadOnlyVolume;
    case ENOMEDIUM:
    case ENODEV:
      return io::kNoMedium;
    case EBUSY:
    case ETXTBSY:
    case EWOULDBLOCK:
      return io::kInUse;
    case EOPNOTSUPP:
    case ENOSYS:
    case ENOTTY:
      return io::kNotSupported;
    case EEXIST:
      return io::kAlreadyExists;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return io::kDiskFull;
    case EINVAL:
    case EILSEQ:
      return io::kBadName;
    case ENOTEMPTY:
      return io::kNotEmpty;
    case ENAMETOOLONG:
      return io::kNameTooLong;
    default:
      return io::kFault;
  }
}

IoError ErrorFromErrno(int error, const char* host) {
  if (error != ENOENT && error != ENOTDIR) return ErrorFromErrno(error);
  struct stat parent;
  bool hasParent = stat(ParentOf(host).c_str(), &parent) == 0 && S_ISDIR(parent.st_mode);
  if (!hasParent) return io::kNoPath;
  return error == ENOENT ? io::kNotFound : io::kNotAFolder;
}

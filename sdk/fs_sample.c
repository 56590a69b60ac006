/* A sample file-system plug-in: it shows one folder of the host, $FS_SAMPLE_ROOT or else ~/fs_sample, as if
 * that were a server. It is also the plug-in of the program's tests. */
#define _GNU_SOURCE
#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include "fs_plugin.h"

static int32_t self;
static FsProgressProc progress;
static FsLogProc logLine;
static FsRequestProc request;
static char root[PATH_MAX / 2];
static int connected;

int32_t FsInit(int32_t plugin, FsProgressProc progressProc, FsLogProc logProc, FsRequestProc requestProc) {
  self = plugin;
  progress = progressProc;
  logLine = logProc;
  request = requestProc;
  const char *chosen = getenv("FS_SAMPLE_ROOT"), *home = getenv("HOME");
  snprintf(root, sizeof root, "%s%s", chosen ? chosen : home ? home : "", chosen ? "" : "/fs_sample");
  mkdir(root, 0777);
  return 0;
}

void FsGetDefRootName(char* name, int32_t size) {
  snprintf(name, size, "Sample");
}

FsBool FsDisconnect(const char* remote) {
  (void)remote;
  connected = 0;
  logLine(self, FS_LOG_DISCONNECT, "DISCONNECT \\");
  return 1;
}

typedef struct {
  char text[PATH_MAX];
} Path;

/* No name in our folder holds a "/". Such a path becomes "", which every call refuses. */
static Path OnHost(const char* remote) {
  Path path = {""};
  if (strchr(remote, '/')) return path;
  snprintf(path.text, sizeof path.text, "%s%s", root, remote);
  for (char* c = path.text + strlen(root); *c; ++c)
    if (*c == '\\') *c = '/';
  return path;
}

/* Listing */

FsBool FsFindNext(FsHandle find, FsFindData* entry) {
  for (const struct dirent* found; (found = readdir(find));) {
    struct stat own, target;
    if (!strcmp(found->d_name, ".") || !strcmp(found->d_name, "..")) continue;
    strcpy(entry->name, found->d_name);
    if (fstatat(dirfd(find), found->d_name, &own, AT_SYMLINK_NOFOLLOW)) {
      if (errno == ENOENT) continue;
      /* Left out, it would count as deleted. */
      entry->attributes = found->d_type == DT_DIR ? FS_DIRECTORY : 0;
      entry->sizeHigh = FS_UNKNOWN_SIZE_HIGH;
      return 1;
    }
    if (fstatat(dirfd(find), found->d_name, &target, 0)) target = own;
    const uint64_t time = (target.st_mtime + FS_SECONDS_TO_1970) * FS_TICKS_PER_SECOND, size = target.st_size;
    entry->attributes = FS_HAS_UNIX_MODE | (S_ISDIR(target.st_mode) ? FS_DIRECTORY : 0);
    entry->reserved0 = own.st_mode;
    entry->writeTime = (FsTime){(uint32_t)time, (uint32_t)(time >> 32)};
    entry->sizeLow = (uint32_t)size;
    entry->sizeHigh = (uint32_t)(size >> 32);
    return 1;
  }
  return 0;
}

FsHandle FsFindFirst(const char* path, FsFindData* entry) {
  if (!connected) logLine(self, FS_LOG_CONNECT, "CONNECT \\");
  connected = 1;
  DIR* folder = opendir(OnHost(path).text);
  if (folder && FsFindNext(folder, entry)) return folder;
  if (folder) closedir(folder);
  errno = folder ? FS_NO_MORE_FILES : ENOENT;
  return FS_INVALID_HANDLE;
}

int32_t FsFindClose(FsHandle find) {
  return closedir(find);
}

/* Transfers */

static int32_t CopyBytes(int in, int out, off_t size) {
  char block[65536];
  for (ssize_t count; (count = read(in, block, sizeof block)) != 0;) {
    if (count < 0) return FS_FILE_READ_ERROR;
    if (write(out, block, count) != count) return FS_FILE_WRITE_ERROR;
    const int32_t percent = size ? (int32_t)(lseek(in, 0, SEEK_CUR) * 100 / size) : 0;
    if (progress(self, NULL, NULL, percent)) return FS_FILE_ABORTED;
  }
  return FS_FILE_OK;
}

/* Appends to `out`, and closes it. */
static int32_t CopyRest(const char* from, const struct stat* source, int out) {
  if (out < 0) return FS_FILE_WRITE_ERROR;
  const int in = open(from, O_RDONLY | O_CLOEXEC);
  const int ready = in >= 0 && lseek(in, lseek(out, 0, SEEK_END), SEEK_SET) >= 0;
  int32_t result = ready ? CopyBytes(in, out, source->st_size) : FS_FILE_READ_ERROR;
  if (result == FS_FILE_OK) futimens(out, (struct timespec[]){source->st_atim, source->st_mtim});
  if (close(out) && result == FS_FILE_OK) result = FS_FILE_WRITE_ERROR;
  if (in >= 0) close(in);
  return result;
}

/* The old file stays until the new one is complete. */
static int32_t CopyOver(const char* from, const struct stat* source, const char* to) {
  char beside[PATH_MAX];
  snprintf(beside, sizeof beside, "%.*s/.partXXXXXX", (int)(strrchr(to, '/') - to), to);
  const int out = mkostemp(beside, O_CLOEXEC);
  if (out < 0) return FS_FILE_WRITE_ERROR;
  fchmod(out, source->st_mode & 0777);
  int32_t result = CopyRest(from, source, out);
  if (result == FS_FILE_OK && rename(beside, to)) result = FS_FILE_WRITE_ERROR;
  if (result != FS_FILE_OK) unlink(beside);
  return result;
}

static int IsOnMedium(const char* path) {
  const int file = open(path, O_RDONLY | O_CLOEXEC);
  const int flushed = file >= 0 && !fsync(file);
  if (file >= 0) close(file);
  return flushed;
}

static int32_t Copy(const char* from, const char* to, int32_t flags) {
  struct stat source, target;
  if (stat(from, &source)) return FS_FILE_NOT_FOUND;
  if (!S_ISREG(source.st_mode)) return FS_FILE_READ_ERROR;
  const int exists = !lstat(to, &target);
  const int resumable = exists && S_ISREG(target.st_mode) && target.st_size < source.st_size;
  if (exists && !(flags & (FS_COPY_OVERWRITE | FS_COPY_RESUME)))
    return resumable ? FS_FILE_EXISTS_RESUME : FS_FILE_EXISTS;
  if (exists && source.st_dev == target.st_dev && source.st_ino == target.st_ino) return FS_FILE_WRITE_ERROR;

  int32_t result;
  if (!exists)
    result =
        CopyRest(from, &source, open(to, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, source.st_mode & 0777));
  else if (flags & FS_COPY_RESUME)
    result = resumable ? CopyRest(from, &source, open(to, O_WRONLY | O_CLOEXEC)) : FS_FILE_WRITE_ERROR;
  else
    result = CopyOver(from, &source, to);
  if (result != FS_FILE_OK || !(flags & FS_COPY_MOVE)) return result;
  return IsOnMedium(to) && !unlink(from) ? FS_FILE_OK : FS_FILE_WRITE_ERROR;
}

int32_t FsGetFile(const char* remote, char* local, int32_t flags, const TFsRemoteInfo* info) {
  (void)info;
  return Copy(OnHost(remote).text, local, flags);
}

int32_t FsPutFile(const char* local, char* remote, int32_t flags) {
  return Copy(local, OnHost(remote).text, flags);
}

int32_t FsRenMovFile(const char* from, const char* to, FsBool move, FsBool overwrite,
                     const TFsRemoteInfo* info) {
  (void)info;
  const Path source = OnHost(from), target = OnHost(to);
  struct stat old;
  if (!overwrite && !lstat(target.text, &old)) return FS_FILE_EXISTS;
  if (!move) return Copy(source.text, target.text, FS_COPY_OVERWRITE);
  return rename(source.text, target.text) ? FS_FILE_WRITE_ERROR : FS_FILE_OK;
}

/* Changes */

FsBool FsDeleteFile(const char* remote) {
  return !unlink(OnHost(remote).text);
}

FsBool FsRemoveDir(const char* remote) {
  return !rmdir(OnHost(remote).text);
}

FsBool FsMkDir(const char* remote) {
  return !mkdir(OnHost(remote).text, 0777);
}

/* Verbs */

static int32_t ShowProperties(const char* remote) {
  char text[PATH_MAX + 32];
  snprintf(text, sizeof text, "On this computer:\n%s", OnHost(remote).text);
  request(self, FS_ASK_OK, "Sample", text, NULL, 0);
  return FS_EXECUTE_OK;
}

/* The program reads ".." in the path that we hand back. */
static int32_t ChangeDirectory(char* remote, const char* typed) {
  char path[FS_PATH_SIZE];
  const int whole = *typed == '\\' || *typed == '/';
  const char* folder = whole || !remote[1] ? "" : remote;
  const int length = snprintf(path, sizeof path, "%s%s%s", folder, whole ? "" : "\\", typed);
  if (length >= FS_PATH_SIZE) return FS_EXECUTE_ERROR;
  strcpy(remote, path);
  return FS_EXECUTE_GO_TO;
}

int32_t FsExecuteFile(void* window, char* remote, const char* verb) {
  (void)window;
  unsigned mode;
  if (!strcmp(verb, "open")) return FS_EXECUTE_YOURSELF;
  if (!strcmp(verb, "properties")) return ShowProperties(remote);
  if (!strncmp(verb, "quote cd ", 9)) return ChangeDirectory(remote, verb + 9);
  if (sscanf(verb, "chmod %o", &mode) == 1 && !chmod(OnHost(remote).text, mode)) return FS_EXECUTE_OK;
  return FS_EXECUTE_ERROR;
}

/* Empty files show a ring. */
int32_t FsExtractCustomIcon(char* remote, int32_t flags, FsIcon** icon) {
  struct stat file;
  if (stat(OnHost(remote).text, &file) || !S_ISREG(file.st_mode) || file.st_size) return FS_ICON_DEFAULT;
  const int size = flags & FS_ICON_SMALL ? 16 : 32;
  if (!(*icon = malloc(sizeof(FsIcon) + size * size * sizeof(uint32_t)))) return FS_ICON_DEFAULT;
  uint32_t* pixels = (uint32_t*)(*icon + 1);
  for (int i = 0; i < size * size; ++i) {
    const int x = 2 * (i % size) + 1 - size, y = 2 * (i / size) + 1 - size;
    const int distance = 100 * (x * x + y * y) / (size * size);
    pixels[i] = distance > 30 && distance < 75 ? 0xFF3070C0 : 0;
  }
  **icon = (FsIcon){size, size, pixels};
  strcpy(remote, "ring");
  return FS_ICON_GIVEN_FREE;
}

/* Packer plug-ins teach Zarvane further archive formats. A plug-in is a shared object, usually named *.qvx,
 * that exports the first six functions below and any of the others. The user gives it an extension in
 * Options, Packer, which writes into the settings file:
 *
 *   [PackerPlugins]
 *   smp=/home/me/plugins/packer_sample.so
 *
 * Texts are UTF-8 and end with a zero. Files are named by host paths; names inside archives have "/" between
 * their parts. The functions are called in a worker thread, never two at once. Several archives may be open
 * at a time, so keep all state in the handle. A plug-in shows no windows.
 */
#ifndef ZARVANE_PACKER_PLUGIN_H
#define ZARVANE_PACKER_PLUGIN_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#define PACKER_NAME_SIZE 260

/* Results */
enum {
  PACKER_OK = 0,
  PACKER_END_OF_ARCHIVE = 10,
  PACKER_NO_MEMORY = 11,
  PACKER_BAD_DATA = 12, /* a checksum is wrong */
  PACKER_BAD_ARCHIVE = 13,
  PACKER_UNKNOWN_FORMAT = 14,
  PACKER_OPEN_ERROR = 15,
  PACKER_CREATE_ERROR = 16,
  PACKER_CLOSE_ERROR = 17,
  PACKER_READ_ERROR = 18,
  PACKER_WRITE_ERROR = 19,
  PACKER_BUFFER_TOO_SMALL = 20,
  PACKER_ABORTED = 21,
  PACKER_NO_FILES = 22,
  PACKER_TOO_MANY_FILES = 23
};

/* Capabilities. They are asked once and kept in the settings, in front of the path: "smp=255,/home/me/..." */
enum {
  PACKER_CAN_CREATE = 1,
  PACKER_CAN_MODIFY = 2,
  PACKER_HOLDS_SEVERAL = 4,
  PACKER_CAN_DELETE = 8,
  PACKER_HAS_OPTIONS = 16,
  PACKER_PACKS_IN_MEMORY = 32,
  /* CanYouHandleThisFile is asked about every file that the user opens, whatever its extension, and what it
   * accepts is an archive from then on: F8 in it lets DeleteFiles rewrite the file. Set this only when it
   * looks for a signature that no other format begins with. Without it your files are known by their
   * extension. */
  PACKER_KNOWS_CONTENT = 64,
  PACKER_ALLOWS_SEARCH = 128, /* Find Files may look for text in its archives */
  PACKER_HIDDEN = 256         /* its files are shown and opened as ordinary ones */
};

enum { PACKER_OPEN_LIST = 0, PACKER_OPEN_EXTRACT = 1 };
enum { PACKER_SKIP = 0, PACKER_TEST = 1, PACKER_EXTRACT = 2 };
enum { PACKER_MOVE_FILES = 1, PACKER_KEEP_PATHS = 2 };
enum { PACKER_VOLUME_ASK = 0, PACKER_VOLUME_NOTIFY = 1 };
enum { PACKER_MEMORY_GO_ON = 0, PACKER_MEMORY_FINISHED = 1 };
enum { PACKER_ATTRIBUTE_FOLDER = 0x10 };

typedef void* PackerHandle;
/* What the callbacks are set for before PackFiles and DeleteFiles. */
#define PACKER_NO_ARCHIVE ((PackerHandle)(intptr_t)-1)

typedef struct {
  const char* archive;
  int32_t mode;   /* PACKER_OPEN_... */
  int32_t result; /* set by the plug-in */
  char* comment;  /* the rest is not used */
  uint32_t commentRoom, commentSize;
  int32_t commentState;
} PackerOpenData;

/* Comes filled with zeros. Zarvane reads name, both sizes, time and attributes. */
typedef struct {
  char archive[PACKER_NAME_SIZE];
  char name[PACKER_NAME_SIZE];
  int32_t flags;
  uint32_t packedSize, size;
  int32_t hostSystem;
  uint32_t crc;
  uint32_t time; /* DOS date (upper half) and time, local */
  int32_t unpackVersion, method;
  int32_t attributes; /* DOS attributes */
  char* comment;
  uint32_t commentRoom, commentSize;
  int32_t commentState;
} PackerHeader;

typedef struct {
  uint32_t size; /* of this record */
  uint32_t versionLow, versionHigh;
  char settingsFile[PACKER_NAME_SIZE]; /* where the plug-in may keep its options */
} PackerDefaults;

/* The callbacks find the running operation by the thread: call them only from the thread that called you,
 * and only while that call lasts. Both answer 0 when the user has cancelled; then end with PACKER_ABORTED.
 *
 * Progress: `size` more bytes are done; a negative size is a percentage. `name` may be null.
 * Volume: with PACKER_VOLUME_ASK the user may change `name`, which has room for PACKER_NAME_SIZE bytes. */
typedef int32_t (*PackerProgressProc)(const char* name, int32_t size);
typedef int32_t (*PackerVolumeProc)(char* name, int32_t mode);

/* Required. Each ReadHeader that succeeds is followed by one ProcessFile; behind the last entry it answers
 * PACKER_END_OF_ARCHIVE, and anything else counts as damage. `folder` is always null, `file` is the whole
 * path to create. */
PackerHandle OpenArchive(PackerOpenData* data);
int32_t ReadHeader(PackerHandle archive, PackerHeader* header);
int32_t ProcessFile(PackerHandle archive, int32_t operation, const char* folder, const char* file);
int32_t CloseArchive(PackerHandle archive);
void SetChangeVolProc(PackerHandle archive, PackerVolumeProc callback);
void SetProcessDataProc(PackerHandle archive, PackerProgressProc callback);

/* In a list each name ends with a zero, and an empty name ends the list. For PackFiles they count from
 * `sourceFolder`, which ends in "/", as folders among them do; `innerFolder` is null or where they go in the
 * archive. For DeleteFiles a folder ends in a slash and "*.*". Replace the archive in one step, and delete
 * the files of a move only after that. */
int32_t PackFiles(const char* archive, const char* innerFolder, const char* sourceFolder, const char* names,
                  int32_t flags);
int32_t DeleteFiles(const char* archive, const char* names);

int32_t GetPackerCaps(void);
void ConfigurePacker(void* window, void* library); /* `window` is null, `library` as dlopen gave it */

/* Compresses a stream, for TAR archives inside the plug-in's format. `options` is 1: write a whole archive
 * with its headers; `archive` is the name that it will get.
 *
 * PackToMem takes some of the input and gives some output. Input of length 0 means the end: it is called so
 * until it answers PACKER_MEMORY_FINISHED. Any answer but that and PACKER_MEMORY_GO_ON is an error. The file
 * position moves by `seekBy` before the output is written. */
PackerHandle StartMemPack(int32_t options, const char* archive);
int32_t PackToMem(PackerHandle stream, const char* input, uint32_t inputSize, uint32_t* taken, char* output,
                  uint32_t outputRoom, uint32_t* written, int32_t* seekBy);
int32_t DoneMemPack(PackerHandle stream);

int32_t CanYouHandleThisFile(const char* file);            /* not 0: it begins with your signature */
void PackSetDefaultParams(const PackerDefaults* defaults); /* once, right after loading */

#ifdef __cplusplus
}
#endif

#endif

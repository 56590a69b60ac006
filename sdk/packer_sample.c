/* A packer plug-in for a toy format that does not compress: the line "SAMPLE", then for each entry a line
 * with size, checksum, time, attributes and name, and the file's bytes. Folders are not stored. */
#define _GNU_SOURCE
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include "packer_plugin.h"

#define MAGIC "SAMPLE\n"
#define ENTRY_LINE "%08x %08x %08x %02x %s\n"
#define PATH_SIZE 4400

static PackerProgressProc progress;

static uint32_t Sum(uint32_t sum, const char* bytes, size_t count) {
  while (count--) sum = sum * 31 + (unsigned char)*bytes++;
  return sum;
}

/* Reads the bytes of an entry, and writes them unless `to` is null. */
static int32_t Transfer(FILE* from, FILE* to, const PackerHeader* entry, uint32_t* sum) {
  char block[65536];
  *sum = 0;
  for (uint32_t left = entry->size; left > 0;) {
    const size_t count = left < sizeof block ? left : sizeof block;
    if (fread(block, 1, count, from) != count) return PACKER_READ_ERROR;
    if (to && fwrite(block, 1, count, to) != count) return PACKER_WRITE_ERROR;
    if (progress && !progress(entry->name, (int32_t)count)) return PACKER_ABORTED;
    *sum = Sum(*sum, block, count);
    left -= count;
  }
  return PACKER_OK;
}

/* Reading */

typedef struct {
  FILE* file;
  PackerHeader entry;
} Archive;

PackerHandle OpenArchive(PackerOpenData* data) {
  char magic[sizeof MAGIC] = "";
  Archive* archive = calloc(1, sizeof *archive);
  if (!archive)
    data->result = PACKER_NO_MEMORY;
  else if (!(archive->file = fopen(data->archive, "rbe")))
    data->result = PACKER_OPEN_ERROR;
  else if (!fgets(magic, sizeof magic, archive->file) || strcmp(magic, MAGIC) != 0)
    data->result = PACKER_UNKNOWN_FORMAT;
  else
    return archive;
  CloseArchive(archive);
  return NULL;
}

int32_t ReadHeader(PackerHandle handle, PackerHeader* header) {
  Archive* archive = handle;
  char line[PACKER_NAME_SIZE + 32];
  unsigned attributes;
  if (!fgets(line, sizeof line, archive->file)) return PACKER_END_OF_ARCHIVE;
  if (sscanf(line, "%8x %8x %8x %2x%*c%259[^\n]", &header->size, &header->crc, &header->time, &attributes,
             header->name) != 5)
    return PACKER_BAD_ARCHIVE;
  header->attributes = (int32_t)attributes;
  header->packedSize = header->size;
  archive->entry = *header;
  return PACKER_OK;
}

int32_t ProcessFile(PackerHandle handle, int32_t operation, const char* folder, const char* file) {
  Archive* archive = handle;
  (void)folder;
  if (operation == PACKER_SKIP)
    return fseek(archive->file, archive->entry.size, SEEK_CUR) == 0 ? PACKER_OK : PACKER_READ_ERROR;
  FILE* to = NULL;
  if (operation == PACKER_EXTRACT && !(to = fopen(file, "wbe"))) return PACKER_CREATE_ERROR;
  uint32_t sum;
  int32_t result = Transfer(archive->file, to, &archive->entry, &sum);
  if (to && fclose(to) != 0 && result == PACKER_OK) result = PACKER_WRITE_ERROR;
  return result == PACKER_OK && sum != archive->entry.crc ? PACKER_BAD_DATA : result;
}

int32_t CloseArchive(PackerHandle handle) {
  Archive* archive = handle;
  if (archive && archive->file) fclose(archive->file);
  free(archive);
  return PACKER_OK;
}

void SetChangeVolProc(PackerHandle archive, PackerVolumeProc callback) {
  (void)archive, (void)callback; /* the format has no volumes */
}

void SetProcessDataProc(PackerHandle archive, PackerProgressProc callback) {
  (void)archive;
  progress = callback;
}

/* Only asked of plug-ins with PACKER_KNOWS_CONTENT. This one does without it. */
int32_t CanYouHandleThisFile(const char* file) {
  PackerOpenData data = {.archive = file};
  CloseArchive(OpenArchive(&data));
  return data.result == PACKER_OK;
}

int32_t GetPackerCaps(void) {
  return PACKER_CAN_CREATE | PACKER_CAN_MODIFY | PACKER_HOLDS_SEVERAL | PACKER_CAN_DELETE |
         PACKER_PACKS_IN_MEMORY | PACKER_ALLOWS_SEARCH;
}

/* Changing: a new archive is written beside the old one and then takes its place. */

typedef struct {
  const char *innerFolder, *sourceFolder; /* no source folder: the names are deleted */
  const char* names;
  int32_t flags;
} Change;

static const char* Next(const char* name) {
  return name + strlen(name) + 1;
}

static int IsFolder(const char* name) {
  return name[strlen(name) - 1] == '/';
}

/* False when the name is too long for the format. */
static int StoredName(const Change* change, const char* name, char stored[PACKER_NAME_SIZE]) {
  const char* inner = change->innerFolder;
  if (!(change->flags & PACKER_KEEP_PATHS) && strrchr(name, '/')) name = strrchr(name, '/') + 1;
  return snprintf(stored, PACKER_NAME_SIZE, "%s%s%s", inner ? inner : "", inner ? "/" : "", name) <
         PACKER_NAME_SIZE;
}

static int Goes(const Change* change, const char* entry) {
  char stored[PACKER_NAME_SIZE];
  for (const char* name = change->names; *name; name = Next(name)) {
    if (!StoredName(change, name, stored)) continue;
    const char* all = change->sourceFolder ? NULL : strstr(stored, "/*.*");
    if (all ? strncmp(entry, stored, all - stored + 1) == 0 : strcmp(entry, stored) == 0) return 1;
  }
  return 0;
}

/* The line is written twice: the checksum is known only at the end. */
static int32_t WriteEntry(FILE* from, FILE* to, PackerHeader* entry) {
  const long start = ftell(to);
  fprintf(to, ENTRY_LINE, entry->size, 0, entry->time, entry->attributes, entry->name);
  const int32_t result = Transfer(from, to, entry, &entry->crc);
  if (fseek(to, start, SEEK_SET) != 0) return PACKER_WRITE_ERROR;
  fprintf(to, ENTRY_LINE, entry->size, entry->crc, entry->time, entry->attributes, entry->name);
  return fseek(to, 0, SEEK_END) != 0 ? PACKER_WRITE_ERROR : result;
}

static int32_t CopyOldEntries(const char* path, const Change* change, FILE* to) {
  if (access(path, F_OK) != 0) return PACKER_OK;
  PackerOpenData data = {.archive = path};
  Archive* old = OpenArchive(&data);
  int32_t result = data.result;
  PackerHeader entry;
  while (result == PACKER_OK && (result = ReadHeader(old, &entry)) == PACKER_OK)
    result = Goes(change, entry.name) ? ProcessFile(old, PACKER_SKIP, NULL, NULL)
                                      : WriteEntry(old->file, to, &entry);
  CloseArchive(old);
  return result == PACKER_END_OF_ARCHIVE ? PACKER_OK : result;
}

static uint32_t DosTimeOf(time_t seconds) {
  struct tm t;
  localtime_r(&seconds, &t);
  if (t.tm_year < 80) return 0x210000;
  return (uint32_t)(t.tm_year - 80) << 25 | (t.tm_mon + 1) << 21 | t.tm_mday << 16 | t.tm_hour << 11 |
         t.tm_min << 5 | t.tm_sec / 2;
}

static int32_t AddFile(const Change* change, const char* name, FILE* to) {
  char path[PATH_SIZE];
  struct stat status;
  PackerHeader entry = {.attributes = 0x20};
  snprintf(path, sizeof path, "%s%s", change->sourceFolder, name);
  if (!StoredName(change, name, entry.name) || strchr(entry.name, '\n')) return PACKER_BUFFER_TOO_SMALL;
  if (stat(path, &status) != 0 || status.st_size > UINT32_MAX) return PACKER_OPEN_ERROR;
  FILE* from = fopen(path, "rbe");
  if (!from) return PACKER_OPEN_ERROR;
  entry.size = (uint32_t)status.st_size;
  entry.time = DosTimeOf(status.st_mtime);
  const int32_t result = WriteEntry(from, to, &entry);
  fclose(from);
  return result;
}

static int32_t Rewrite(const char* path, const Change* change) {
  char fresh[PATH_SIZE];
  snprintf(fresh, sizeof fresh, "%s.%d.new", path, (int)getpid());
  FILE* to = fopen(fresh, "wbxe");
  if (!to) return PACKER_CREATE_ERROR;
  fputs(MAGIC, to);
  int32_t result = CopyOldEntries(path, change, to);
  for (const char* name = change->names; change->sourceFolder && *name; name = Next(name))
    if (result == PACKER_OK && !IsFolder(name)) result = AddFile(change, name, to);
  const int written = fflush(to) == 0 && !ferror(to) && fsync(fileno(to)) == 0;
  if ((fclose(to) != 0 || !written) && result == PACKER_OK) result = PACKER_WRITE_ERROR;
  if (result == PACKER_OK && rename(fresh, path) != 0) result = PACKER_CREATE_ERROR;
  if (result != PACKER_OK) remove(fresh);
  return result;
}

/* From the last name to the first, so that folders are empty when their turn comes. */
static void RemoveSources(const char* sourceFolder, const char* names) {
  const char* name = names;
  while (*name) name = Next(name);
  while (name > names) {
    char path[PATH_SIZE];
    for (--name; name > names && name[-1];) --name;
    snprintf(path, sizeof path, "%s%s", sourceFolder, name);
    remove(path);
  }
}

int32_t PackFiles(const char* archive, const char* innerFolder, const char* sourceFolder, const char* names,
                  int32_t flags) {
  const int32_t result = Rewrite(archive, &(Change){innerFolder, sourceFolder, names, flags});
  if (result == PACKER_OK && (flags & PACKER_MOVE_FILES)) RemoveSources(sourceFolder, names);
  return result;
}

int32_t DeleteFiles(const char* archive, const char* names) {
  return Rewrite(archive, &(Change){.names = names, .flags = PACKER_KEEP_PATHS});
}

/* Packing in memory: an archive with one entry, whose line is written again when the stream ends. */

typedef struct {
  PackerHeader entry;
  int64_t position; /* in the archive */
} Stream;

PackerHandle StartMemPack(int32_t options, const char* archive) {
  Stream* stream = calloc(1, sizeof *stream);
  (void)options;
  if (!stream) return NULL;
  snprintf(stream->entry.name, PACKER_NAME_SIZE, "%s", basename(archive));
  char* dot = strrchr(stream->entry.name, '.');
  if (dot && dot != stream->entry.name) *dot = 0;
  stream->entry.time = DosTimeOf(time(NULL));
  return stream;
}

int32_t PackToMem(PackerHandle handle, const char* input, uint32_t inputSize, uint32_t* taken, char* output,
                  uint32_t outputRoom, uint32_t* written, int32_t* seekBy) {
  Stream* stream = handle;
  PackerHeader* entry = &stream->entry;
  if (outputRoom < 2 * PACKER_NAME_SIZE || stream->position > INT32_MAX) return PACKER_BUFFER_TOO_SMALL;
  *taken = 0;
  *seekBy = 0;
  if (stream->position == 0 || inputSize == 0) {
    *seekBy = (int32_t)-stream->position;
    *written = sprintf(output, MAGIC ENTRY_LINE, entry->size, entry->crc, entry->time, 0x20, entry->name);
  } else {
    *taken = *written = inputSize < outputRoom ? inputSize : outputRoom;
    memcpy(output, input, *taken);
    entry->size += *taken;
    entry->crc = Sum(entry->crc, input, *taken);
  }
  stream->position += *written;
  return inputSize == 0 ? PACKER_MEMORY_FINISHED : PACKER_MEMORY_GO_ON;
}

int32_t DoneMemPack(PackerHandle stream) {
  free(stream);
  return PACKER_OK;
}

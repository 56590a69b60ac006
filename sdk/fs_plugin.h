/* File-system plug-ins show whatever they like (a device, a service, a database) as folders and files in
 * Zarvane's panels. A plug-in is a shared object named *.qfx that exports the first four functions below and
 * any of the others:
 *
 *   cc -shared -fPIC -o mine.qfx mine.c
 *   g++ -shared -fPIC -fno-gnu-unique -o mine.qfx mine.cpp     (without that option it is never unloaded)
 *
 * The user adds it under Options - Operation - FS-Plugins, and finds it in the Network
 * Neighborhood.
 *
 * Texts are UTF-8 and end with a zero. A remote path lies inside the plug-in: the root is "\", its entries
 * are "\name", "\folder\name". It has no final backslash and no part "." or "..". A name may hold any
 * character but "\", also "/". Local files are named by host paths. No path, remote or local, is longer than
 * FS_PATH_SIZE - 1 bytes.
 *
 * Calls come from changing worker threads, never two at once. So a plug-in makes no windows and keeps nothing
 * per thread: it asks and tells through the callbacks, which it may also call from threads of its own. A call
 * that takes time reports progress, and so learns when the user has cancelled. One that does not return then
 * is left behind, and the plug-in gets no further call until it has returned.
 *
 * It may be unloaded between any two calls: a destructor of its own must end its threads. Constructors and
 * destructors must not wait for long, because they hold the system's loader. It runs inside the program: when
 * it crashes, the program ends. Only C++ exceptions are caught.
 */
#ifndef ZARVANE_FS_PLUGIN_H
#define ZARVANE_FS_PLUGIN_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#define FS_PATH_SIZE 260

typedef int32_t FsBool; /* 0: false, or failed */
typedef void* FsHandle;
#define FS_INVALID_HANDLE ((FsHandle)-1)
#define FS_NO_MORE_FILES 18 /* for errno */

/* 100 ns since 1601, UTC: (Unix seconds + FS_SECONDS_TO_1970) * FS_TICKS_PER_SECOND */
typedef struct {
  uint32_t low, high;
} FsTime;
#define FS_SECONDS_TO_1970 11644473600LL
#define FS_TICKS_PER_SECOND 10000000LL
#define FS_NO_DATE_HIGH 0xFFFFFFFFu /* with one of: */
#define FS_NO_DATE_LOW 0xFFFFFFFEu
#define FS_UNKNOWN_DATE_LOW 0xFFFFFFFFu

/* Attributes */
enum { FS_READ_ONLY = 1, FS_HIDDEN = 2, FS_SYSTEM = 4, FS_DIRECTORY = 0x10, FS_ARCHIVE = 0x20 };
/* reserved0 holds a Unix mode. An entry of type S_IFLNK is a link: it is never entered to copy or delete. */
#define FS_HAS_UNIX_MODE 0x80000000u

#define FS_UNKNOWN_SIZE_HIGH 0x80000000u

/* One entry of a directory; 320 bytes, cleared before each call. Give the exact size or none: a copy that is
 * shorter counts as failed. */
typedef struct {
  uint32_t attributes;
  FsTime creationTime, accessTime, writeTime; /* only the last one is shown; 0: no date */
  uint32_t sizeHigh, sizeLow;                 /* or FS_UNKNOWN_SIZE_HIGH */
  uint32_t reserved0, reserved1;
  char name[FS_PATH_SIZE];
  char unused[14];
} FsFindData;

/* What the listing said about a file; 20 bytes. */
typedef struct {
  uint32_t sizeLow, sizeHigh;
  FsTime writeTime;
  uint32_t attributes;
} TFsRemoteInfo;

/* 272 bytes */
typedef struct {
  int32_t size;
  uint32_t versionLow, versionHigh; /* 30 and 1 */
  char settingsFile[FS_PATH_SIZE];  /* fsplugin.ini, shared by all plug-ins; "" when the path does not fit */
} TFsDefaultParams;

/* Callbacks. `plugin` is the number that FsInit got. Any text may be null. */

/* 1: the user has cancelled, return FS_FILE_ABORTED soon. The names are shown when both are given. */
typedef int32_t (*FsProgressProc)(int32_t plugin, const char* source, const char* target, int32_t percent);

enum {
  /* Eight characters and the remote path of a connection: "CONNECT \server". The program shows its
   * connection bar with the log from then on, and calls FsDisconnect when the user wants to end it. */
  FS_LOG_CONNECT = 1,
  FS_LOG_DISCONNECT = 2,
  FS_LOG_DETAILS = 3,
  FS_LOG_TRANSFER_COMPLETE = 4,
  /* When a copy fails, the message to the user ends with the last of these lines, so tell there why. It needs
   * no connection. */
  FS_LOG_ERROR = 6
};
/* Of a flood, more than some thousand lines a second, the rest is dropped. */
typedef void (*FsLogProc)(int32_t plugin, int32_t type, const char* text);

enum {
  FS_ASK_TEXT = 0,
  FS_ASK_USER_NAME = 1,
  FS_ASK_PASSWORD = 2,
  FS_ASK_ACCOUNT = 3,
  FS_ASK_FIREWALL_USER_NAME = 4,
  FS_ASK_FIREWALL_PASSWORD = 5,
  FS_ASK_TARGET_PATH = 6, /* a host path */
  FS_ASK_URL = 7,
  FS_ASK_OK = 8, /* this and the next two are message boxes, and need no buffer */
  FS_ASK_YES_NO = 9,
  FS_ASK_OK_CANCEL = 10
};
/* True after OK or Yes. `buffer` of `size` bytes holds the proposal, then the answer, which is never cut.
 * False at once outside a call, and in calls that nobody watches (icons, quick view, sizes of folders). */
typedef FsBool (*FsRequestProc)(int32_t plugin, int32_t type, const char* title, const char* text,
                                char* buffer, int32_t size);

/* Required */

/* Comes first, once for each name that the plug-in is registered under; any of the numbers serves. The result
 * is ignored, so log in where you can fail: in FsFindFirst and in every other call that finds no connection.
 * They also come after FsDisconnect, and without a listing before them. */
int32_t FsInit(int32_t plugin, FsProgressProc progress, FsLogProc log, FsRequestProc request);
/* Fills in the first entry of the directory. Without one it returns FS_INVALID_HANDLE: with errno set to
 * FS_NO_MORE_FILES for an empty directory, with any other errno for one that cannot be listed. "." and ".."
 * need not be given. No other call comes between this one and FsFindClose. */
FsHandle FsFindFirst(const char* path, FsFindData* entry);
/* False: there is no further one. It cannot tell of a failure, and synchronising deletes what a listing
 * lacks: where a listing may break off, fetch all of it in FsFindFirst. */
FsBool FsFindNext(FsHandle find, FsFindData* entry);
int32_t FsFindClose(FsHandle find);

/* Transfers */

enum {
  FS_COPY_OVERWRITE = 1,        /* without this flag or the next one nothing may be replaced or changed */
  FS_COPY_RESUME = 2,           /* append what the target lacks; uploads have both flags */
  FS_COPY_MOVE = 4,             /* delete the source, also a local one, when the copy is on its medium */
  FS_COPY_EXISTS_SAME_CASE = 8, /* uploads: what the listing of the target's directory says */
  FS_COPY_EXISTS_OTHER_CASE = 16
};
enum {
  FS_FILE_OK = 0,
  FS_FILE_EXISTS = 1, /* the user is asked, and the call may come again with other flags */
  FS_FILE_NOT_FOUND = 2,
  FS_FILE_READ_ERROR = 3,
  FS_FILE_WRITE_ERROR = 4,
  FS_FILE_ABORTED = 5,
  FS_FILE_NOT_SUPPORTED = 6,
  FS_FILE_EXISTS_RESUME = 7 /* like FS_FILE_EXISTS, and the user is offered to resume */
};
/* Also serves viewing, editing and searching for text. `local` may be a temporary name: take the name of the
 * file from `remote`. Leave that text as it is. The plug-in makes the file and gives it its date; its folder
 * exists. After a failure the part may stay, to be resumed. */
int32_t FsGetFile(const char* remote, char* local, int32_t flags, const TFsRemoteInfo* info);
/* `remote` has FS_PATH_SIZE bytes: a plug-in that gives the file another name writes that path into it.
 * When overwriting, keep the old file until the new one is complete: the program cannot do that for you. */
int32_t FsPutFile(const char* local, char* remote, int32_t flags);
/* Copies (move is false), moves or renames inside the plug-in. Folders are only renamed. Gives an
 * FS_FILE_ result, FS_FILE_EXISTS when `to` exists and `overwrite` is false. */
int32_t FsRenMovFile(const char* from, const char* to, FsBool move, FsBool overwrite,
                     const TFsRemoteInfo* info);

/* Changes */

FsBool FsDeleteFile(const char* remote); /* of a link the link itself */
FsBool FsRemoveDir(const char* remote);  /* must fail for a directory that is not empty */
FsBool FsMkDir(const char* remote);      /* one level; when it exists already, either result is right */
FsBool FsSetAttr(const char* remote, int32_t attributes);
FsBool FsSetTime(const char* remote, const FsTime* creation, const FsTime* access,
                 const FsTime* write); /* null: leave it as it is */

enum {
  FS_EXECUTE_OK = 0,
  FS_EXECUTE_ERROR = 1,
  FS_EXECUTE_YOURSELF = -1, /* "open": the program fetches the file and opens it as a document */
  /* `remote` holds a folder for the panel: "\folder" in the plug-in, "/home/me" on the host, or one of the
   * program's own paths, "c:\tmp" and "\\server\share". */
  FS_EXECUTE_GO_TO = -2
};
/* `window` is null, `remote` has FS_PATH_SIZE bytes. The verbs:
 *   "open"        Enter on a file
 *   "properties"  Alt+Enter; for "\" the settings of the plug-in itself
 *   "chmod 644"   for entries that were listed with FS_HAS_UNIX_MODE
 *   "quote text"  a line that the user typed below the panel; `remote` is the panel's directory
 *   "MODE I"      after FsInit and when the transfer mode changes, with an empty `remote`: I is binary,
 *                 A text, and "X*.txt *.htm" text for these masks */
int32_t FsExecuteFile(void* window, char* remote, const char* verb);

/* Others */

FsBool FsDisconnect(const char* root); /* as announced, without a final backslash: "" for "CONNECT \" */

enum { FS_STATUS_START = 0, FS_STATUS_END = 1 };
enum {
  FS_OP_LIST = 1,
  FS_OP_GET_ONE = 2,
  FS_OP_GET_SEVERAL = 3,
  FS_OP_PUT_ONE = 4,
  FS_OP_PUT_SEVERAL = 5,
  FS_OP_RENAME_ONE = 6,
  FS_OP_RENAME_SEVERAL = 7, /* also copies inside the plug-in */
  FS_OP_DELETE = 8,
  FS_OP_ATTRIBUTES = 9,
  FS_OP_MAKE_DIRECTORY = 10,
  FS_OP_EXECUTE = 11,
  FS_OP_SUM = 12,
  FS_OP_SEARCH = 13,
  FS_OP_SEARCH_TEXT = 14,
  FS_OP_SYNC_LIST = 15,
  FS_OP_SYNC_GET = 16,
  FS_OP_SYNC_PUT = 17,
  FS_OP_SYNC_DELETE = 18
};
/* Before and after the calls of one operation. Operations may overlap. */
void FsStatusInfo(const char* directory, int32_t startOrEnd, int32_t operation);

typedef struct {
  int32_t width, height;  /* 256 at most */
  const uint32_t* pixels; /* 0xAARRGGBB, not premultiplied, row by row from the top */
} FsIcon;
enum { FS_ICON_SMALL = 1 /* 16 pixels are wanted, else 32 */, FS_ICON_BACKGROUND = 2 /* it may take time */ };
enum {
  FS_ICON_DEFAULT = 0,
  FS_ICON_GIVEN = 1,      /* the program copies it at once */
  FS_ICON_GIVEN_FREE = 2, /* and then calls free(*icon): put the pixels into the same block */
  FS_ICON_DELAYED = 3     /* ask again with FS_ICON_BACKGROUND */
};
/* The path of a folder ends in a backslash here. A plug-in may write a name for the icon into `remote`
 * (FS_PATH_SIZE bytes): entries with the same name share one picture. */
int32_t FsExtractCustomIcon(char* remote, int32_t flags, FsIcon** icon);

void FsSetDefaultParams(const TFsDefaultParams* params); /* right after FsInit */
/* The name proposed when the user adds the plug-in; may come without FsInit. Else the file's name serves. */
void FsGetDefRootName(char* name, int32_t size);

#ifdef __cplusplus
}
#endif

#endif

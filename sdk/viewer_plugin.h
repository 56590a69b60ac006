/* Viewer plug-ins (*.qlx): shared objects that show files which the viewer cannot show itself.
 *
 * A window is a QWidget* of Qt 6. Every function is called in the thread of the windows. Texts are UTF-8,
 * file names are full paths of the host. Only ListLoad is required.
 *
 * The plug-in tells the viewer what the user changed in it through an invokable method of the parent:
 *   QMetaObject::invokeMethod(parent, LIST_NOTIFY_METHOD, Q_ARG(int, code), Q_ARG(int, value));
 */
#ifndef ZARVANE_VIEWER_PLUGIN_H
#define ZARVANE_VIEWER_PLUGIN_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Show flags */
enum {
  LIST_SHOW_WRAP = 1,
  LIST_SHOW_FIT = 2,
  LIST_SHOW_ANSI = 4,
  LIST_SHOW_ASCII = 8,
  LIST_SHOW_VARIABLE = 12, /* also the mask of these three */
  LIST_SHOW_FORCE = 16     /* the user asked for a plug-in */
};

/* Commands */
enum {
  LIST_COPY = 1,
  LIST_NEW_FLAGS = 2, /* parameter: show flags */
  LIST_SELECT_ALL = 3,
  LIST_GO_TO_PERCENT = 4 /* parameter: 0 to 100 */
};

/* Search flags */
enum { LIST_FIND_FIRST = 1, LIST_FIND_CASE = 2, LIST_FIND_WORDS = 4, LIST_FIND_BACKWARDS = 8 };

/* Notifications. Any other code comes back to ListNotificationReceived. */
#define LIST_NOTIFY_METHOD "ListNotify"
enum {
  LIST_NOTIFY_NEXT_FILE = 0xFFFA, /* value 0: done with this file; the viewer goes on when there is another */
  LIST_NOTIFY_FIT = 0xFFFB,       /* value: on or off */
  LIST_NOTIFY_WRAP = 0xFFFC,      /* value: on or off */
  LIST_NOTIFY_FONT = 0xFFFD,      /* value: LIST_SHOW_ANSI, _ASCII or _VARIABLE */
  LIST_NOTIFY_PERCENT = 0xFFFE
};
enum { LIST_MESSAGE_COMMAND = 0x111 };

enum { LIST_OK = 0, LIST_FAILED = 1 };

typedef struct {
  int32_t size; /* of this record: 272 */
  int32_t versionMinor, versionMajor;
  char settingsFile[260]; /* a file that all plug-ins may use; empty when its path does not fit */
} ZivuriDefaultParams;

typedef struct {
  int32_t left, top, right, bottom; /* tenths of a millimetre */
} ZivuriMargins;

#define LIST_EXPORT __attribute__((visibility("default")))

/* A child window of `parent` that shows the file, or null to decline it. */
LIST_EXPORT void* ListLoad(void* parent, const char* file, int showFlags);
/* Without it the viewer deletes the window. */
LIST_EXPORT void ListCloseWindow(void* window);
/* Which files are offered, for example EXT="CSV" | (FORCE & FIND(";")). The help describes the language.
 * Asked once; the answer is kept in the settings. */
LIST_EXPORT void ListGetDetectString(char* buffer, int length);
/* Called once, right after loading. */
LIST_EXPORT void ListSetDefaultParams(const ZivuriDefaultParams* params);

/* These two answer LIST_OK or LIST_FAILED. */
LIST_EXPORT int ListSendCommand(void* window, int command, int parameter);
LIST_EXPORT int ListSearchText(void* window, const char* text, int searchFlags);
/* `printer` is null when none is chosen; `flags` is 0. */
LIST_EXPORT int ListPrint(void* window, const char* file, const char* printer, int flags,
                          const ZivuriMargins* margins);
/* LIST_MESSAGE_COMMAND: `first` has the code in its bits 16 to 31 and the value below; `second` is the
 * window, which is null while ListLoad runs. */
LIST_EXPORT int ListNotificationReceived(void* window, int message, uintptr_t first, intptr_t second);

#ifdef __cplusplus
}
#endif
#endif

// Messages to the main window, from other threads and other subsystems. Within a window use a plain call or a
// timer of 0 ms.
//
//   PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadLeft});
#pragma once

#include <cstdint>
#include <functional>
#include <string>

// What was held down when a key or click caused something. Travels with the command that it causes.
struct Modifiers {
  bool shift = false, ctrl = false, alt = false;
  bool None() const { return !shift && !ctrl && !alt; }
  bool operator==(const Modifiers&) const = default;
};

enum MessageId : int {
  WM_DEVICECHANGE = 537,  // a volume was mounted or unmounted
  WM_USER = 1024,
  UM_REREADPANELS = WM_USER + 3,  // a: RereadFlags
  UM_UPDATEHEADER = WM_USER + 4,  // a: 1 left panel, else right
  UM_FONTSCHANGED = WM_USER + 21,
  UM_COLORSCHANGED = WM_USER + 22,
  UM_LAYOUTCHANGED = WM_USER + 23,
  UM_RELOADMENU = WM_USER + 24,
  UM_RELOADLANGUAGE = WM_USER + 25,
  UM_OPENPATHS = WM_USER + 26,     // text: left path, carriage return, right path
  UM_RUNCOMMAND = WM_USER + 51,    // a: command number, b: argument
  UM_WORKERSTATE = WM_USER + 212,  // an operation began or ended (foundation/work/progress.h knows which run)
  UM_ICONREADY = WM_USER + 214,    // a: side; the icon waits with its sender
  UM_BACKGROUNDDONE = WM_USER + 215,    // as UM_REREADPANELS, keeping the selection
  UM_FOLDERSIZE = WM_USER + 216,        // ShowFolderSizes (panels/selection.h) has something to show
  UM_LOGLINE = WM_USER + 256,           // a: line type, text: the line
  UM_OPENDROPPEDURL = WM_USER + 260,    // a: side, text: the URL
  UM_ACTIVATEINSTANCE = WM_USER + 512,  // text: activation token
};

enum RereadFlags : int {
  kRereadLeft = 1,
  kRereadRight = 2,
  kRereadDriveBars = 4,    // drives or connections came or went
  kRereadConnections = 8,  // drop cached listings first; ignored while an operation runs in the foreground
};

struct Message {
  int id = 0;
  std::int64_t a = 0, b = 0;
  std::string text = {};
  Modifiers modifiers = {};
};

void PostToMainWindow(Message message);  // any thread, returns at once

// An answer for which a worker waits, and which the GUI thread gives when it has it. Both hold the object by
// std::shared_ptr, since either may give up first. The first answer counts.
class PendingAnswer {
 public:
  void Give(std::int64_t value);
  std::int64_t Wait(std::int64_t cancel);  // `cancel` once everything is answered so

 private:
  bool given_ = false;
  std::int64_t value_ = 0;
};

// The receiving side. The GUI thread sets the handler and a function that wakes it from any thread, and calls
// DeliverMessages then. A message has left the queue when its handler runs, and no lock is held: the handler
// may open a dialog, whose loop delivers the next ones. Waiting re-reads are merged by joining their flags.
// `wake` only wakes: it is called with the queue locked. Without a handler the queue is emptied.
void SetMessageReceiver(std::function<void(const Message&)> handler, std::function<void()> wake);
void DeliverMessages();
// From now on every waiting and new question is answered "cancel". Tests and a refused session end
// may switch it off again.
void AnswerEverythingWithCancel(bool on = true);
bool AnsweringWithCancel();

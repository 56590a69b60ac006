#include "viewer/plugins/ui/plugin_view.h"

#include <QApplication>
#include <QTimer>

#include "foundation/text/short_text.h"
#include "platform/paths.h"
#include "viewer/print/pages.h"
#include "viewer/print/printers.h"

namespace viewer {

PluginView::PluginView(QWidget* pane, Plugin plugin, const Look& look)
    : View(pane), plugin_(std::move(plugin)), look_(look), parent_(new PluginParent(viewport())) {
  parent_->resize(pane->size());
  parent_->OnNotify = [this](int code, int value) { Notified(code, value); };
}

// Objects of the plug-in may still wait for deleteLater: the library stays loaded until that is done.
PluginView::~PluginView() {
  delete parent_;
  QTimer::singleShot(1, qApp, [library = plugin_.library] {});
}

void PluginView::Enter(const std::function<void()>& call) {
  const std::string failure = FailureOf(call);
  if (failure.empty()) return;
  StopUsing(plugin_);
  OnFailure(failure);
}

bool PluginView::Load(const std::string& path, bool force) {
  std::string file = HostPath(path);
  if (path.ends_with('\\') && !file.ends_with('/')) file += '/';
  Enter([&] {
    window_ =
        static_cast<QWidget*>(plugin_.load(static_cast<QWidget*>(parent_), file.c_str(), ShowFlags(force)));
  });
  if (window_) FillWith(window_, true);
  return window_;
}

void PluginView::Release() {
  View::Release();
  parent_->OnNotify = [](int, int) {};
  setFocusProxy(nullptr);
  if (window_ && plugin_.closeWindow) Enter([this] { plugin_.closeWindow(window_.data()); });
  window_ = nullptr;
}

void PluginView::resizeEvent(QResizeEvent* event) {
  parent_->setGeometry(viewport()->rect());
  View::resizeEvent(event);
}

void PluginView::Use(const Look& look) {
  const int before = ShowFlags();
  look_ = look;
  if (ShowFlags() != before) Send(LIST_NEW_FLAGS, ShowFlags());
}

void PluginView::Send(int command, int parameter) {
  if (!window_ || !plugin_.sendCommand) return QApplication::beep();
  Enter([&] { plugin_.sendCommand(window_.data(), command, parameter); });
}

void PluginView::Print(const std::string& path) {
  if (!window_ || !plugin_.print) return QApplication::beep();
  const Margins set = ReadMargins();
  const ZivuriMargins margins{set.left, set.top, set.right, set.bottom};
  const std::string printer = CurrentPaper().printer.value_or("");
  Enter([&] {
    plugin_.print(window_.data(), HostPath(path).c_str(), printer.empty() ? nullptr : printer.c_str(), 0,
                  &margins);
  });
}

void PluginView::Find(const SearchRequest& request, bool next) {
  if (!window_ || !plugin_.searchText) return QApplication::beep();
  const int flags = !next * LIST_FIND_FIRST | request.caseSensitive * LIST_FIND_CASE |
                    request.wholeWords * LIST_FIND_WORDS | request.backwards * LIST_FIND_BACKWARDS;
  window_->setFocus();
  Enter([&] {
    if (plugin_.searchText(window_.data(), UnescapeText(request.text).c_str(), flags) == LIST_FAILED)
      QApplication::beep();
  });
}

void PluginView::Notified(int code, int value) {
  switch (code) {
    case LIST_NOTIFY_PERCENT:
      return OnPercent(std::clamp(value, 0, 100));
    case LIST_NOTIFY_NEXT_FILE:  // queued: the next file destroys the widget that sent it
      if (value == 0) QTimer::singleShot(0, this, [this] { TellEnded(); });
      return;
    case LIST_NOTIFY_FONT:
      if (const int font = (value & LIST_SHOW_VARIABLE) / LIST_SHOW_ANSI)
        look_.font = static_cast<FontKind>(font);
      return OnLook(look_);
    case LIST_NOTIFY_WRAP:
    case LIST_NOTIFY_FIT:
      (code == LIST_NOTIFY_WRAP ? look_.wrap : look_.fit) = value != 0;
      return OnLook(look_);
  }
  if (!plugin_.notificationReceived) return;
  const std::uintptr_t both = static_cast<std::uintptr_t>(code & 0xFFFF) << 16 | (value & 0xFFFF);
  Enter([&] {
    plugin_.notificationReceived(window_.data(), LIST_MESSAGE_COMMAND, both,
                                 reinterpret_cast<std::intptr_t>(window_.data()));
  });
}

}  // namespace viewer

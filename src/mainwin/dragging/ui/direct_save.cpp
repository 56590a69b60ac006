#include "mainwin/dragging/ui/direct_save.h"

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <QMimeData>
#include <cstdlib>
#include <memory>

#include "fileops/shell/uri_list.h"
#include "mainwin/dragging/arriving_files.h"
#include "platform/files/contents.h"

namespace {

constexpr char kDirectSave[] = "XdndDirectSave0", kBytes[] = "application/octet-stream";

xcb_connection_t* Connection() {
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->connection() : nullptr;
}

template <class T>
auto Owned(T* reply) {
  return std::unique_ptr<T, decltype(&std::free)>(reply, &std::free);
}

// The property of the source's window that holds the name at first and the address later.
class SaveProperty {
 public:
  std::string Read() const {
    constexpr int kMostWords = 1024;
    const auto reply = Owned(xcb_get_property_reply(
        x_, xcb_get_property(x_, false, source_, property_, XCB_GET_PROPERTY_TYPE_ANY, 0, kMostWords),
        nullptr));
    if (!reply || reply->format != 8) return {};
    return {static_cast<const char*>(xcb_get_property_value(reply.get())),
            static_cast<std::size_t>(xcb_get_property_value_length(reply.get()))};
  }

  void Write(const std::string& text) const {
    xcb_change_property(x_, XCB_PROP_MODE_REPLACE, source_, property_, Atom("text/plain"), 8, text.size(),
                        text.data());
    xcb_flush(x_);
  }

 private:
  xcb_atom_t Atom(std::string_view name) const {
    const auto reply =
        Owned(xcb_intern_atom_reply(x_, xcb_intern_atom(x_, false, name.size(), name.data()), nullptr));
    return reply ? reply->atom : 0;
  }
  xcb_window_t Source() const {
    const auto reply =
        Owned(xcb_get_selection_owner_reply(x_, xcb_get_selection_owner(x_, Atom("XdndSelection")), nullptr));
    return reply ? reply->owner : 0;
  }

  xcb_connection_t* const x_ = Connection();
  const xcb_window_t source_ = Source();
  const xcb_atom_t property_ = Atom(kDirectSave);
};

}  // namespace

bool OffersToSave(const QMimeData& data) {
  return Connection() && data.hasFormat(kDirectSave);
}

WorkFolder SaveDropped(const QMimeData& data) {
  const SaveProperty property;
  WorkFolder folder = WorkFolder::Create();
  if (folder.Path().empty()) return {};
  const std::string path = PathForArriving(folder.Path(), property.Read());
  if (path.empty()) return {};
  property.Write(shell::UriOf(path));
  // "S": it saves, "F": it cannot write there but hands over the bytes, "E": an error. A source that answers
  // only when it has written all may miss the toolkit's time limit; then nothing comes.
  const QByteArray answer = data.data(kDirectSave);
  if (answer.startsWith('E')) return {};
  if (answer.startsWith('F') &&
      (!data.hasFormat(kBytes) || ReplaceContents(path, data.data(kBytes).toStdString()) != 0))
    return {};
  return folder;
}

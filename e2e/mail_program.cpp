#include "mail_program.h"

#include <xcb/xcb.h>

#include <cstdlib>
#include <fstream>
#include <memory>
#include <vector>

#include "driver.h"

namespace {

constexpr char kSave[] = "XdndDirectSave0", kSelection[] = "XdndSelection";

template <class T>
auto Owned(T* reply) {
  return std::unique_ptr<T, decltype(&std::free)>(reply, &std::free);
}

class MailProgram {
 public:
  explicit MailProgram(xcb_window_t target) : target_(target) {
    const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(x_)).data;
    xcb_create_window(x_, 0, window_, screen->root, 0, 0, 1, 1, 0, 0, 0, 0, nullptr);
  }
  ~MailProgram() { xcb_disconnect(x_); }

  void Drop(const std::string& name, const std::string& contents, const QPoint& at) {
    SetProperty(window_, Atom(kSave), name);
    xcb_set_selection_owner(x_, window_, Atom(kSelection), XCB_CURRENT_TIME);
    Tell("XdndEnter", 5U << 24, Atom(kSave));
    Tell("XdndPosition", 0, at.x() << 16 | at.y(), XCB_CURRENT_TIME, Atom("XdndActionCopy"));
    while (const auto event = Owned(xcb_wait_for_event(x_))) {
      const auto& message = *reinterpret_cast<const xcb_client_message_event_t*>(event.get());
      const int kind = event->response_type & 0x7F;
      if (kind == XCB_CLIENT_MESSAGE && message.type == Atom("XdndStatus")) Tell("XdndDrop");
      if (kind == XCB_CLIENT_MESSAGE && message.type == Atom("XdndFinished")) return;
      if (kind == XCB_SELECTION_REQUEST)
        Save(contents, *reinterpret_cast<const xcb_selection_request_event_t*>(event.get()));
    }
    Fail("the drop was answered");
  }

 private:
  xcb_atom_t Atom(const std::string& name) {
    return Owned(xcb_intern_atom_reply(x_, xcb_intern_atom(x_, 0, name.size(), name.data()), nullptr))->atom;
  }

  void SetProperty(xcb_window_t window, xcb_atom_t property, const std::string& text) {
    xcb_change_property(x_, XCB_PROP_MODE_REPLACE, window, property, XCB_ATOM_STRING, 8, text.size(),
                        text.data());
  }

  template <class... Value>
  void Tell(const char* type, Value... values) {
    const xcb_client_message_event_t message{
        .response_type = XCB_CLIENT_MESSAGE,
        .format = 32,
        .window = target_,
        .type = Atom(type),
        .data = {.data32 = {window_, static_cast<std::uint32_t>(values)...}}};
    xcb_send_event(x_, 0, target_, 0, reinterpret_cast<const char*>(&message));
    xcb_flush(x_);
  }

  void Save(const std::string& contents, const xcb_selection_request_event_t& request) {
    const auto address =
        Owned(xcb_get_property_reply(x_, xcb_get_property(x_, 0, window_, Atom(kSave), 0, 0, 1024), nullptr));
    const std::string url(static_cast<const char*>(xcb_get_property_value(address.get())),
                          xcb_get_property_value_length(address.get()));
    std::ofstream(url.substr(std::string("file://").size())) << contents;
    SetProperty(request.requestor, request.property, "S");
    // The system sends 32 bytes of any event.
    const union {
      xcb_selection_notify_event_t done;
      char bytes[32];
    } event{{XCB_SELECTION_NOTIFY, 0, 0, request.time, request.requestor, request.selection, request.target,
             request.property}};
    xcb_send_event(x_, 0, request.requestor, 0, event.bytes);
    xcb_flush(x_);
  }

  xcb_connection_t* const x_ = xcb_connect(nullptr, nullptr);
  const xcb_window_t window_ = xcb_generate_id(x_), target_;
};

}  // namespace

void DropAttachment(const std::string& name, const std::string& contents, const QPoint& at) {
  MailProgram(InWindow([] { return Window().winId(); })).Drop(name, contents, at);
}

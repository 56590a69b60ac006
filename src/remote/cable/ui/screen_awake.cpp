#include "remote/cable/ui/screen_awake.h"

#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>

namespace remote::cable {

// The request ends with the connection that made it, so each gets one of its own.
ScreenAwake::ScreenAwake() : bus_(QString::asprintf("awake-%p", static_cast<void*>(this))) {
  const QString saver = "org.freedesktop.ScreenSaver";
  QDBusMessage request =
      QDBusMessage::createMethodCall(saver, "/org/freedesktop/ScreenSaver", saver, "Inhibit");
  request << QString("Zarvane") << QString("Transfer by cable");
  request.setAutoStartService(false);
  QDBusConnection::connectToBus(QDBusConnection::SessionBus, bus_).send(request);
}

ScreenAwake::~ScreenAwake() {
  QDBusConnection::disconnectFromBus(bus_);
}

}  // namespace remote::cable

// For tests only: the host's time zone, for as long as this lives.
#pragma once

#include <cstdlib>
#include <ctime>

class TimeZone {
 public:
  explicit TimeZone(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
  }
  ~TimeZone() {
    unsetenv("TZ");
    tzset();
  }
  TimeZone(const TimeZone&) = delete;
};

// What the controls of the configuration dialog stand for, and how their changes reach the settings files. An
// Option reads and writes one value, wherever it is stored; a page binds each control to one:
//
//   const Option<std::string> menu = Renewing(kRenewMenu, Member(&Settings::mainMenu));
//   edit.setText(menu.get());  ...
//   Changes changes;  menu.set(changes, edit.text());  changes.Write();
#pragma once

#include <functional>
#include <string>

#include "foundation/settings.h"

namespace config {

constexpr char kConfiguration[] = "Configuration", kPacker[] = "Packer", kColors[] = "Colors";

// What the main window must read or draw again before a change shows.
enum Renewal : int {
  kRenewBars = 1,
  kRenewLanguage = 2,
  kRenewMenu = 4,
  kRenewFonts = 8,
  kRenewLists = 16,
  kRenewOtherColors = 32,
};

// A line of a settings file.
struct Key {
  std::string section, name;
  IniFile (*file)() = MainSettings;
};

struct WriteFailure {
  IoError error = 0;
  std::string file = {};
};

// Whether the main settings file can be written at all.
WriteFailure ProbeSettings();

// All changes of one OK or Apply. Readers see them at once; each file is written once, by Write().
class Changes {
 public:
  void Change(const std::function<void(Settings&)>& change);
  void Set(const Key& key, std::string_view value);  // empty: the key goes
  void Set(const Key& key, int value) { Set(key, std::to_string(value)); }
  void RemoveSection(std::string_view section);
  WriteFailure Write();  // the first failure; `error` is 0 when all was written

  int renewals = 0;

 private:
  void Note(IoError error, const IniFile& file);

  const std::shared_ptr<const Settings> before_ = CurrentSettings();
  IniFile::Batch main_{MainSettings()}, ftp_{FtpSettings()};
  WriteFailure failure_;
};

template <class T>
struct Option {
  std::function<T()> get;  // the value in force
  std::function<void(Changes&, const T&)> set;
};

template <class T>
Option<T> Member(T Settings::*member) {
  return {[=] { return *CurrentSettings().*member; },
          [=](Changes& changes, const T& value) { changes.Change([&](Settings& s) { s.*member = value; }); }};
}

// The file holds `key` only while the value differs from `usual`.
template <class T>
Option<T> AbsentAt(T usual, Key key, Option<T> option) {
  return {option.get, [=](Changes& changes, const T& value) {
            option.set(changes, value);
            if (value == usual) changes.Set(key, "");
          }};
}

template <class T>
Option<T> Renewing(int renewals, Option<T> option) {
  return {option.get, [=](Changes& changes, const T& value) {
            option.set(changes, value);
            changes.renewals |= renewals;
          }};
}

// A key of [Configuration] that holds several options. Saving one keeps the others as the file has them:
// another instance of the program may have changed them.
struct BitsKey {
  const char* name;
  int Settings::*member;
};
constexpr BitsKey kTips{"Tips", &Settings::tips}, kTabOptions{"DirTabOptions", &Settings::dirTabOptions},
    kComments{"CopyComments", &Settings::copyComments};
Option<int> Bits(BitsKey key, int mask);
Option<bool> Bit(BitsKey key, int mask);

Option<bool> Inverted(Option<bool> option);  // for a box that says the opposite of its key
Option<int> AsNumber(Option<bool> option);   // 0 and 1, for a pair of radio buttons

// Keys that are no members of Settings.
Option<bool> FlagKey(Key key, bool usual);
Option<int> NumberKey(Key key, int usual);
Option<std::string> TextKey(Key key);

}  // namespace config

#include "mainwin/config/options.h"

namespace config {

// Another number each time, so that there is something to write.
WriteFailure ProbeSettings() {
  IniFile file = MainSettings();
  const int next = ((file.GetInt(kConfiguration, "test", 0) & 255) + 1) & 255;
  return {file.Set(kConfiguration, "test", std::to_string(next)), file.Path()};
}

void Changes::Change(const std::function<void(Settings&)>& change) {
  Note(ChangeSettings(change), MainSettings());
}

void Changes::Set(const Key& key, std::string_view value) {
  IniFile file = key.file();
  Note(file.Set(key.section, key.name, value), file);
}

void Changes::RemoveSection(std::string_view section) {
  Note(MainSettings().ReplaceSection(section, {}), MainSettings());
}

// What a file has refused does not stay in force: a second attempt would find nothing to write.
WriteFailure Changes::Write() {
  const IoError mainError = main_.Write(), ftpError = ftp_.Write();
  Note(mainError, MainSettings());
  Note(ftpError, FtpSettings());
  ChangeSettingsUnsaved([&](Settings& now) {
    const Settings ofFtp = ftpError ? *before_ : now;
    if (mainError) now = *before_;
    now.transferMode = ofFtp.transferMode;
    now.ftpInBackground = ofFtp.ftpInBackground;
  });
  return failure_;
}

void Changes::Note(IoError error, const IniFile& file) {
  if (error && !failure_.error) failure_ = {error, file.Path()};
}

Option<int> Bits(BitsKey key, int mask) {
  return {[=] { return *CurrentSettings().*key.member & mask; },
          [=](Changes& changes, int bits) {
            const int stored =
                MainSettings().GetInt(kConfiguration, key.name, *CurrentSettings().*key.member);
            changes.Change([=](Settings& s) { s.*key.member = (stored & ~mask) | bits; });
          }};
}

Option<bool> Bit(BitsKey key, int mask) {
  const Option<int> bits = Bits(key, mask);
  return {bits.get, [=](Changes& changes, bool on) { bits.set(changes, on ? mask : 0); }};
}

Option<bool> Inverted(Option<bool> option) {
  return {[=] { return !option.get(); }, [=](Changes& changes, bool on) { option.set(changes, !on); }};
}

Option<int> AsNumber(Option<bool> option) {
  return {option.get, option.set};
}

Option<bool> FlagKey(Key key, bool usual) {
  const Option<int> number = NumberKey(std::move(key), usual);
  return {number.get, number.set};
}

Option<int> NumberKey(Key key, int usual) {
  return {[=] { return key.file().GetInt(key.section, key.name, usual); },
          [=](Changes& changes, int value) { changes.Set(key, value); }};
}

Option<std::string> TextKey(Key key) {
  return {[=] { return key.file().Get(key.section, key.name); },
          [=](Changes& changes, const std::string& value) { changes.Set(key, value); }};
}

}  // namespace config

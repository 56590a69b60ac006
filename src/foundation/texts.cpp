#include "foundation/texts.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <unordered_map>

#include "foundation/language_file.h"

extern const std::string_view BuiltInTexts;

namespace {

using Texts = std::unordered_map<int, std::string>;

const Texts& BuiltIn() {
  static const Texts texts = LanguageFile(BuiltInTexts).Texts();
  return texts;
}

const std::string* Find(const Texts& texts, int id) {
  auto found = texts.find(id);
  return found == texts.end() ? nullptr : &found->second;
}

struct Language {
  Texts texts;
  bool rightToLeft = false;
};
// Former languages are never deleted, since another thread may still be reading one. Users change their
// language rarely.
std::mutex languageMutex;
std::vector<std::unique_ptr<const Language>> languages;
std::atomic<const Language*> language = nullptr;

const std::string* FindTranslation(int id) {
  const Language* current = language.load(std::memory_order_acquire);
  return current ? Find(current->texts, id) : nullptr;
}

const std::string* Find(int id) {
  const std::string* text = FindTranslation(id);
  return text ? text : Find(BuiltIn(), id);
}

std::mutex missingMutex;
std::set<int> missing;
std::function<void(const std::string&)> missingReport;

void ReportMissing(int id) {
  std::function<void(const std::string&)> report;
  {
    std::lock_guard lock(missingMutex);
    if (!missing.insert(id).second) return;
    report = missingReport;
  }
  if (report) {
    report("Error: String with ID Nr " + std::to_string(id) + " not found, please contact author!");
  }
}

// What stands behind a "%": minus or zero, a width, "l", and the letter of the kind.
struct Placeholder {
  std::size_t length = 0;  // with the "%"
  char kind = 0;           // 's', 'd' or '%'
  std::size_t width = 0;
  bool left = false, zeros = false;
};

std::optional<Placeholder> PlaceholderAt(std::string_view format, std::size_t position) {
  Placeholder result;
  std::size_t i = position + 1;
  if (i < format.size() && format[i] == '%') return Placeholder{2, '%'};
  for (; i < format.size() && (format[i] == '-' || format[i] == '0'); ++i) {
    (format[i] == '-' ? result.left : result.zeros) = true;
  }
  auto [end, error] = std::from_chars(format.data() + i, format.data() + format.size(), result.width);
  if (error == std::errc::result_out_of_range || result.width > 255) return std::nullopt;
  i = end - format.data();
  if (i < format.size() && format[i] == 'l') ++i;
  if (i == format.size()) return std::nullopt;
  if (format[i] == 's') result.kind = 's';
  if (format[i] == 'd' || format[i] == 'i' || format[i] == 'u') result.kind = 'd';
  if (!result.kind) return std::nullopt;
  result.length = i + 1 - position;
  return result;
}

bool Fits(const Placeholder& placeholder, const std::vector<TextValue>& values, std::size_t index) {
  return index < values.size() && values[index].IsNumber() == (placeholder.kind == 'd');
}

// Whether every placeholder gets a value of its kind.
bool CanFill(std::string_view format, const std::vector<TextValue>& values) {
  std::size_t used = 0;
  for (auto at = format.find('%'); at != format.npos; at = format.find('%', at)) {
    auto placeholder = PlaceholderAt(format, at);
    if (placeholder && placeholder->kind != '%' && !Fits(*placeholder, values, used++)) return false;
    at += placeholder ? placeholder->length : 1;
  }
  return true;
}

std::string Padded(const Placeholder& placeholder, const TextValue& value) {
  std::string text = value.IsNumber() ? std::to_string(value.Number()) : value.Text();
  if (text.size() >= placeholder.width) return text;
  std::size_t missing = placeholder.width - text.size();
  if (placeholder.left) return text.append(missing, ' ');
  bool zeros = placeholder.zeros && value.IsNumber();
  return text.insert(zeros && text[0] == '-' ? 1 : 0, missing, zeros ? '0' : ' ');
}

}  // namespace

std::string LoadLangStringQuiet(int id) {
  const std::string* text = Find(id);
  return text ? *text : std::string();
}

std::string TextAbout(int id, std::string_view what) {
  return LoadLangString(id) + "\n" + std::string(what);
}

std::string GetLanguageString(int id) {
  const std::string* text = FindTranslation(id);
  return text ? *text : std::string();
}

std::string BuiltInText(int id) {
  if (const std::string* text = Find(BuiltIn(), id)) return *text;
  ReportMissing(id);
  return {};
}

std::string LoadLangString(int id) {
  if (const std::string* text = Find(id)) return *text;
  ReportMissing(id);
  return {};
}

void SetLanguage(std::unordered_map<int, std::string> texts, bool rightToLeft) {
  std::lock_guard lock(languageMutex);
  languages.push_back(std::make_unique<const Language>(Language{std::move(texts), rightToLeft}));
  language.store(languages.back().get(), std::memory_order_release);
}

bool LangRightToLeft() {
  const Language* current = language.load(std::memory_order_acquire);
  return current && current->rightToLeft;
}

void SetMissingTextReport(std::function<void(const std::string& message)> report) {
  std::lock_guard lock(missingMutex);
  missingReport = std::move(report);
  missing.clear();  // a new receiver hears of every missing text again
}

std::string FillPlaceholders(std::string_view format, const std::vector<TextValue>& values) {
  std::string result;
  std::size_t used = 0, done = 0;
  for (auto at = format.find('%'); at != format.npos; at = format.find('%', done)) {
    result += format.substr(done, at - done);
    auto placeholder = PlaceholderAt(format, at);
    done = at + (placeholder ? placeholder->length : 1);
    if (placeholder && placeholder->kind == '%')
      result += '%';
    else if (placeholder && Fits(*placeholder, values, used))
      result += Padded(*placeholder, values[used++]);
    else
      result += format.substr(at, done - at);
  }
  return result += format.substr(done);
}

std::string FormatText(int id, const std::vector<TextValue>& values) {
  std::string text = LoadLangString(id);
  if (!CanFill(text, values))
    if (const std::string* builtIn = Find(BuiltIn(), id)) text = *builtIn;
  return FillPlaceholders(text, values);
}

#include "tools/encode/mail_header.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/ascii.h"
#include "tools/encode/line_codecs.h"

namespace tools {

namespace {

constexpr std::size_t kLongestField = 64 * 1024;
constexpr std::string_view kType = "content-type:", kDisposition = "content-disposition:",
                           kTransferEncoding = "content-transfer-encoding:";

using Parameters = std::map<std::string, std::string>;  // by their keys in lower case

// A quoted value, from behind its first quote; `text` then begins behind the last one.
std::string TakeQuoted(std::string_view& text) {
  std::string value;
  std::size_t at = 0;
  for (; at < text.size() && text[at] != '"'; ++at) {
    const bool escaped =
        text[at] == '\\' && at + 1 < text.size() && (text[at + 1] == '"' || text[at + 1] == '\\');
    value += text[at += escaped];
  }
  text.remove_prefix(std::min(at + 1, text.size()));
  return value;
}

Parameters ParametersOf(std::string_view field) {
  Parameters parameters;
  for (std::size_t equals; (equals = field.find('=')) != field.npos;) {
    const std::string_view before = field.substr(0, equals);
    std::string key = LowerAscii(before.substr(before.find_last_of(" \t;") + 1));
    field.remove_prefix(equals + 1);
    std::string value;
    if (field.starts_with('"')) {
      field.remove_prefix(1);
      value = TakeQuoted(field);
    } else {
      value = field.substr(0, field.find_first_of(" \t;"));
      field.remove_prefix(value.size());
    }
    parameters.emplace(std::move(key), std::move(value));
  }
  return parameters;
}

// `mark` and two hexadecimal digits stand for one byte.
std::string WithoutEscapes(std::string_view text, char mark) {
  std::string bytes;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const bool escape = text[at] == mark && at + 2 < text.size();
    const int high = escape ? HexDigit(text[at + 1]) : -1, low = escape ? HexDigit(text[at + 2]) : -1;
    bytes += high < 0 || low < 0 ? text[at] : static_cast<char>(high << 4 | low);
    if (high >= 0 && low >= 0) at += 2;
  }
  return bytes;
}

// A value in pieces ("name*0", "name*1*"), or with escapes behind its charset and language ("name*").
std::string ExtendedValue(const Parameters& parameters, const std::string& key) {
  const auto decoded = [](std::string_view value, bool first) {
    const std::size_t language = first ? value.find('\'') : value.npos;
    const std::size_t text = language == value.npos ? value.npos : value.find('\'', language + 1);
    return WithoutEscapes(text == value.npos ? value : value.substr(text + 1), '%');
  };
  if (const auto whole = parameters.find(key + "*"); whole != parameters.end())
    return decoded(whole->second, true);
  std::string value;
  for (int piece = 0;; ++piece) {
    const std::string name = key + "*" + std::to_string(piece);
    if (const auto escaped = parameters.find(name + "*"); escaped != parameters.end())
      value += decoded(escaped->second, piece == 0);
    else if (const auto plain = parameters.find(name); plain != parameters.end())
      value += plain->second;
    else
      return value;
  }
}

// "=?utf-8?B?w6Q=?=" and "=?utf-8?Q?=C3=A4?=", as many programs write names against the rules. Blanks between
// two of these words do not count.
std::string WithoutEncodedWords(std::string_view text) {
  std::string plain;
  bool behindWord = false;
  for (std::size_t begin; (begin = text.find("=?")) != text.npos;) {
    const std::size_t encoding = text.find('?', begin + 2),
                      word = encoding == text.npos ? encoding : text.find('?', encoding + 1);
    const std::size_t end = word == text.npos ? word : text.find("?=", word + 1);
    if (end == text.npos) break;
    const std::string_view between = text.substr(0, begin), code = text.substr(word + 1, end - word - 1);
    if (!behindWord || !Trimmed(between).empty()) plain += between;
    if (LowerAscii(text[encoding + 1]) == 'b') {
      SixBitDecoder(kBase64).Decode(code, plain);
    } else {
      std::string spaced(code);
      std::ranges::replace(spaced, '_', ' ');
      plain += WithoutEscapes(spaced, '=');
    }
    behindWord = true;
    text.remove_prefix(end + 2);
  }
  return plain.append(text);
}

std::string NameIn(const Parameters& parameters) {
  for (const std::string key : {"filename", "name"}) {
    if (std::string name = ExtendedValue(parameters, key); !name.empty()) return name;
    if (const auto plain = parameters.find(key); plain != parameters.end())
      return WithoutEncodedWords(plain->second);
  }
  return {};
}

}  // namespace

bool MailHeader::Begins(std::string_view line) {
  return StartsWithNoCase(line, "mime-version:") || StartsWithNoCase(line, kType) ||
         StartsWithNoCase(line, kDisposition) || StartsWithNoCase(line, kTransferEncoding);
}

void MailHeader::Take(std::string_view line) {
  // A field has a colon behind its first word; all other lines continue one.
  const std::size_t wordEnd = line.find_first_of(": \t=");
  if (wordEnd != line.npos && line[wordEnd] == ':') TakeField();
  if (field_.size() < kLongestField) field_ += line;
}

void MailHeader::End() {
  TakeField();
}

void MailHeader::TakeField() {
  const std::string field = std::exchange(field_, {});
  if (StartsWithNoCase(field, kType)) {
    const Parameters parameters = ParametersOf(field);
    const std::string_view value = std::string_view(field).substr(kType.size());
    type_ = LowerAscii(Trimmed(value.substr(0, value.find_first_of(";="))));
    typeField_ = field;
    typeName_ = NameIn(parameters);
    if (const auto boundary = parameters.find("boundary"); boundary != parameters.end())
      boundary_ = boundary->second;
    described_ = true;
  } else if (StartsWithNoCase(field, kDisposition)) {
    fileName_ = NameIn(ParametersOf(field));
    described_ = true;
  } else if (StartsWithNoCase(field, kTransferEncoding)) {
    const std::string encoding = LowerAscii(field);
    const auto mentions = [&](std::string_view word) { return encoding.find(word) != encoding.npos; };
    transfer_ = mentions("base64")                             ? Transfer::Base64
                : mentions("quoted-printable")                 ? Transfer::QuotedPrintable
                : mentions("uuencode") || mentions("xxencode") ? Transfer::Uuencode
                                                               : Transfer::Plain;
    described_ |= transfer_ != Transfer::Plain;
  }
}

}  // namespace tools

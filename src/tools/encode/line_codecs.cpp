#include "tools/encode/line_codecs.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "platform/ascii.h"

namespace tools {

namespace {

std::size_t LettersFor(std::size_t bytes) {
  return (bytes + 2) / 3 * 4;
}

constexpr auto kCcittTable = [] {
  std::array<std::uint16_t, 256> table{};
  for (unsigned byte = 0; byte < 256; ++byte) {
    unsigned crc = byte << 8;
    for (int bit = 0; bit < 8; ++bit) crc = crc << 1 ^ (crc & 0x8000 ? 0x1021 : 0);
    table[byte] = static_cast<std::uint16_t>(crc);
  }
  return table;
}();

}  // namespace

std::optional<std::string_view> GetHeaderParam(std::string_view line, std::string_view key) {
  for (std::size_t equals; (equals = line.find('=')) != line.npos;) {
    const std::size_t keyEnd = equals + 1;
    const bool wanted = keyEnd >= key.size() && SameNoCase(line.substr(keyEnd - key.size(), key.size()), key);
    const bool quoted = line.substr(keyEnd).starts_with('"');
    line.remove_prefix(keyEnd + quoted);
    const std::string_view value = line.substr(0, line.find_first_of(quoted ? "\"" : " \t;"));
    if (wanted) return value;
    line.remove_prefix(value.size());
  }
  return std::nullopt;
}

std::optional<std::uint64_t> GetHeaderNumber(std::string_view line, std::string_view key, int base) {
  const auto text = GetHeaderParam(line, key);
  std::uint64_t number;
  if (!text || std::from_chars(text->data(), text->data() + text->size(), number, base).ec != std::errc())
    return std::nullopt;
  return number;
}

std::optional<std::string_view> NameInBeginLine(std::string_view line) {
  constexpr std::string_view kBegin = "begin ";
  if (!StartsWithNoCase(line, kBegin)) return std::nullopt;
  line.remove_prefix(kBegin.size());
  const std::size_t digits = line.find_first_not_of("01234567");
  if (digits < 1 || digits > 4 || line[digits] != ' ' || line.size() == digits + 1) return std::nullopt;
  return line.substr(digits + 1);
}

const Alphabet& AlphabetOfCountedLine(std::string_view line) {
  if (line.empty() || !kXxe.Has(line[0])) return kUue;
  const std::size_t letters = LettersFor(kXxe.Value(line[0]));
  return line.size() + 1 >= letters && line.size() <= letters + 1 ? kXxe : kUue;
}

bool IsCountedLine(std::string_view line, const Alphabet& alphabet) {
  return line.size() > 1 && std::ranges::all_of(line, [&](char c) { return alphabet.Has(c); }) &&
         line.size() == 1 + LettersFor(alphabet.Value(line[0]));
}

bool DecodeCountedLine(std::string_view line, const Alphabet& alphabet, std::string& bytes) {
  if (!alphabet.Has(line[0])) return false;
  const std::size_t count = alphabet.Value(line[0]);
  char decoded[63];
  unsigned all = 0;
  for (std::size_t from = 1, to = 0; to < count;) {
    unsigned group = 0;
    for (int i = 0; i < 4; ++i, ++from) {
      const unsigned value =
          from < line.size() ? alphabet.Value(line[from]) : 0;  // mailers strip final blanks
      all |= value;
      group = group << 6 | (value & 63);
    }
    for (const int shift : {16, 8, 0}) decoded[to++] = static_cast<char>(group >> shift);
  }
  bytes.append(decoded, count);
  return all < 64;
}

bool DecodeQuotedPrintable(std::string_view line, std::string& bytes) {
  line = line.substr(0, line.find_last_not_of(" \t") + 1);
  for (std::size_t at = 0; at < line.size(); ++at) {
    if (line[at] != '=') {
      bytes += line[at];
      continue;
    }
    if (at + 2 >= line.size()) {  // a soft line break
      bytes += line.substr(at + 1);
      return false;
    }
    const int high = HexDigit(line[++at]), low = HexDigit(line[++at]);
    if (high >= 0 && low >= 0) bytes += static_cast<char>(high << 4 | low);
  }
  return true;
}

bool DecodeYencLine(std::string_view line, std::string& bytes) {
  for (std::size_t at = 0; at < line.size(); ++at) {
    const bool escaped = line[at] == '=';
    if (escaped && ++at == line.size()) return false;
    bytes += static_cast<char>(line[at] - (escaped ? 106 : 42));
  }
  return true;
}

bool SixBitDecoder::Decode(std::string_view line, std::string& bytes) {
  bool legal = true;
  for (const char c : line) {
    if (c == '=' && alphabet_ == &kBase64) {
      count_ = 0;  // the bits that are left only fill the group
    } else if (!alphabet_->Has(c)) {
      legal = false;
    } else {
      bits_ = bits_ << 6 | alphabet_->Value(c);
      if ((count_ += 6) >= 8) bytes += static_cast<char>(bits_ >> (count_ -= 8));
    }
  }
  return legal;
}

bool BinHexDecoder::Begins(std::string_view line) {
  constexpr std::size_t kFullLine = 64;
  if (!line.starts_with(':') || !std::ranges::all_of(line, [](char c) { return c == ':' || kBinHex.Has(c); }))
    return false;
  if (line.size() >= kFullLine) return true;
  BinHexDecoder trial;
  std::string bytes;
  trial.Decode(line, bytes);
  return line.ends_with(':') && trial.Name();
}

void BinHexDecoder::Decode(std::string_view line, std::string& bytes) {
  constexpr char kRun = '\x90';
  packed_.clear();
  sixBits_.Decode(line, packed_);
  for (const char byte : packed_) {
    if (std::exchange(inRun_, false)) {
      if (byte == 0) Take(last_ = kRun, bytes);
      for (int count = static_cast<unsigned char>(byte); count > 1; --count) Take(last_, bytes);
    } else if (byte == kRun) {
      inRun_ = true;
    } else {
      Take(last_ = byte, bytes);
    }
  }
}

void BinHexDecoder::Take(char byte, std::string& bytes) {
  constexpr std::size_t kFixedHeader = 22, kDataLengthAt = 12;  // both without the name
  if (!name_) {
    header_ += byte;
    const std::size_t nameLength = static_cast<unsigned char>(header_[0]);
    if (header_.size() < nameLength + kFixedHeader) return;
    name_ = header_.substr(1, nameLength);
    for (const unsigned char each : header_.substr(nameLength + kDataLengthAt, 4)) left_ = left_ << 8 | each;
  } else if (!Complete()) {
    // Run over the data and their CRC, it ends as 0.
    crc_ = static_cast<std::uint16_t>(crc_ << 8) ^ kCcittTable[crc_ >> 8 ^ static_cast<unsigned char>(byte)];
    if (left_ == 0) {
      ++trailer_;
    } else {
      --left_;
      bytes += byte;
    }
  }
}

}  // namespace tools

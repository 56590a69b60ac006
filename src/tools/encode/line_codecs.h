// What one line of each format means. The decoding functions append to `bytes`.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "tools/encode/alphabets.h"

namespace tools {

// The value of a parameter in a header line, by a key such as "name="; that one finds "filename=" too.
std::optional<std::string_view> GetHeaderParam(std::string_view line, std::string_view key);
std::optional<std::uint64_t> GetHeaderNumber(std::string_view line, std::string_view key, int base = 10);

std::optional<std::string_view> NameInBeginLine(std::string_view line);  // "begin 644 name"

// UUE and XXE: a count, then groups of four characters.
const Alphabet& AlphabetOfCountedLine(std::string_view line);
bool IsCountedLine(std::string_view line, const Alphabet& alphabet);  // beyond doubt, and with data
bool DecodeCountedLine(std::string_view line, const Alphabet& alphabet,
                       std::string& bytes);  // false: illegal characters

bool DecodeQuotedPrintable(std::string_view line, std::string& bytes);  // false: the next line continues it
bool DecodeYencLine(std::string_view line, std::string& bytes);         // false: it breaks off in an escape

// Groups may go on in the next line.
class SixBitDecoder {
 public:
  explicit SixBitDecoder(const Alphabet& alphabet) : alphabet_(&alphabet) {}
  bool Decode(std::string_view line, std::string& bytes);  // false: illegal characters were passed over

 private:
  const Alphabet* alphabet_;
  unsigned bits_ = 0, count_ = 0;
};

// BinHex 4.0: the header and the data fork.
class BinHexDecoder {
 public:
  static bool Begins(std::string_view line);
  void Decode(std::string_view line, std::string& bytes);

  const std::optional<std::string>& Name() const { return name_; }  // once the header is complete
  bool Complete() const { return name_ && left_ == 0 && trailer_ == 2; }
  bool CrcMatches() const { return crc_ == 0; }

 private:
  void Take(char byte, std::string& bytes);

  SixBitDecoder sixBits_{kBinHex};
  std::string packed_, header_;
  std::optional<std::string> name_;
  std::uint32_t left_ = 0;  // of the data
  int trailer_ = 0;         // bytes of the CRC that were read
  std::uint16_t crc_ = 0;
  char last_ = 0;
  bool inRun_ = false;
};

}  // namespace tools

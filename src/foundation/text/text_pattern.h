// What a user looks for in the contents of files: text, bytes or a regular expression, made ready once.
// Contents may be UTF-8, the code page given or UTF-16; text is found in whichever they are.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "foundation/text/charset.h"

struct TextOptions {
  bool caseSensitive = false, wholeWords = false;
  bool hex = false;    // 41 42 'text'; with `utf16` groups of up to four digits
  bool utf16 = false;  // the contents are UTF-16, big-endian when they begin with FE FF
  bool regex = false;  // matches within one line
  int codePage = AnsiCodePage();
};

struct TextHit {
  std::uint64_t at = 0;
  std::size_t length = 0;
};

// A piece of the contents. A hit that may go on behind a cut is not reported: the next piece must begin
// Overlap bytes earlier and finds it. Pieces of UTF-16 begin at even positions.
struct TextBlock {
  std::string_view bytes;
  bool begins = true, ends = true;  // with the contents
  bool bigEndian = false;
};

class TextPattern {
 public:
  // As typed: "\n", "\t" and "\\" in a plain text stand for a line end, a tab and a backslash.
  TextPattern(std::string_view text, const TextOptions& options);
  bool Valid() const;  // false for an empty text, hex text that can't be read and a faulty expression
  bool IsUtf16() const;

  std::optional<TextHit> Find(const TextBlock& block, std::size_t from = 0) const;
  std::optional<TextHit> FindBack(const TextBlock& block,
                                  std::size_t from) const;  // begins at `from` or before
  std::size_t Overlap(const TextBlock& block, bool back = false) const;

  struct Search;

 private:
  std::shared_ptr<const Search> search_;
};

// Searches contents of any length. Keep one for many files: it holds the buffer.
class ContentSearch {
 public:
  // Fills `to` from that position; fewer bytes than asked for mean the end (or an error, which the reader
  // keeps).
  using Read = std::function<std::size_t(std::uint64_t position, char* to, std::size_t count)>;
  using Stop = std::function<bool()>;  // asked between blocks

  std::optional<TextHit> Find(const TextPattern& pattern, const Read& read, std::uint64_t from = 0,
                              const Stop& stop = {});
  std::optional<TextHit> FindBack(const TextPattern& pattern, const Read& read, std::uint64_t size,
                                  std::uint64_t from, const Stop& stop = {});

 private:
  std::string_view Fill(const Read& read, std::uint64_t position, std::size_t count);
  std::unique_ptr<char[]> buffer_;
  std::size_t capacity_ = 0;
};

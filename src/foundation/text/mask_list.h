// File masks as users type them: "*.txt;*.doc | old*" takes texts and documents, but nothing that begins with
// "old". Blanks and ";" separate masks, double quotes hold one with blanks together. A mask that ends in a
// backslash names folders; it says nothing about files, and file masks say nothing about folders.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// A name as users see it, in the form that masks compare. For several lists make it once.
struct FoldedName {
  explicit FoldedName(std::string_view name);
  std::u32string text;
};

// "*" takes any run of characters, "?" one. Case is ignored; "x.*" also takes "x", and "*." names without a
// dot. The system's fnmatch has other rules for dots and case.
class Mask {
 public:
  explicit Mask(std::string_view text);
  bool Matches(const FoldedName& name) const;

 private:
  std::u32string text_;
};

class MaskList {
 public:
  MaskList() = default;  // takes everything
  explicit MaskList(std::string_view text);
  // Without masks of its kind in the first part, a list takes every file or folder that it doesn't exclude.
  bool Matches(std::string_view name, bool folder = false) const;
  bool Matches(const FoldedName& name, bool folder = false) const;
  // Every folder on the way ("sub\dir\file" has two) against the folder masks.
  bool MatchesFolders(std::string_view relativePath) const;
  bool TakesAllFiles() const { return files_.all && files_.exclude.empty(); }

 private:
  struct Masks {
    bool all = true;
    std::vector<Mask> include, exclude;
    void Include(std::string_view mask);
    bool Match(const FoldedName& name) const;
  };
  Masks files_, folders_;
};

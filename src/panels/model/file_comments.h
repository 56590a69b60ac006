// The comments of the files in one folder. They stand in its description file: descript.ion, with one line
// for each file, or files.bbs, where a comment goes on in indented lines. One object for each folder reads
// the file once and writes all changes together:
//
//   FileComments comments(folder);
//   comments.Set("a.txt", "my notes");
//   if (const IoError error = comments.Save()) ...
#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/files/file.h"

class FileComments {
 public:
  enum class Kind { FilesBbs = 1, DescriptIon = 2 };

  // Reads the description file; without one there are no comments, and Save makes one of the kind that the
  // settings name.
  explicit FileComments(std::string_view folder);

  const std::string& File() const { return file_; }  // the full path of the description file
  Kind FileKind() const { return kind_; }
  bool IsOem() const;  // written in the code page of DOS programs
  // False: the file cannot be read, is in UTF-16, or is a symbolic link: whoever has planted that could have
  // any file changed. Save leaves it alone and fails.
  bool Understood() const { return understood_; }
  std::vector<std::string> Names() const;             // that have a comment in the file
  bool Changed() const { return !changes_.empty(); }  // and not yet saved
  bool Changed(std::string_view name) const { return changes_.contains(name); }

  // The whole comment of a file or folder, lines separated by "\n"; "" when it has none. In a descript.ion
  // other programs keep data of their own behind a character 4.
  std::string Get(std::string_view name) const;
  std::string Shown(std::string_view name) const;  // in one line, without such data

  // Changes count at once for Get, and for others after Save.
  void Set(std::string_view name, std::string_view text);  // "" removes the comment
  // The comment of an entry that is copied, moved or renamed, if it has one; `from` may be this very object.
  // New comments are written in the order that they had there. False: none was taken.
  bool Copy(const FileComments& from, std::string_view name, std::string_view newName);
  // Puts the changes into the file as it is now, whoever else wrote to it meanwhile. The old file stays whole
  // when that fails; a file without comments is deleted.
  [[nodiscard]] IoError Save() { return SaveIn(folder_, false, false); }
  // The same, but where another program has written a comment meanwhile, that one stays and ours is not
  // saved. `reach`: a path that leads to the folder, with a final delimiter. `flush`: the file is on the
  // medium at the return.
  [[nodiscard]] IoError SaveSparing(std::string_view reach, bool flush) { return SaveIn(reach, true, flush); }
  std::vector<std::string> DropUnsaved();  // forgets the changes that Save left, and gives the names

 private:
  // An entry of the file with its line ends, as positions in its bytes. Lines that are none have no name.
  struct Row {
    std::size_t begin = 0, text = 0, end = 0;
    std::string name;
    bool quoted = false;
    bool utf8 = false;  // else in the code page: several programs write to one file
  };
  struct Change {
    std::string text;
    std::optional<Kind> from = {};  // copied with the layout of such a file; std::nullopt: typed text
    std::size_t order = 0;
  };

  std::string FindFile(std::string_view reach);
  IoError Load(std::string_view reach);
  IoError Reload(std::string_view reach);
  IoError SaveIn(std::string_view reach, bool sparing, bool flush);
  IoError Store(std::string_view reach, bool flush);
  void Parse();
  Row ParseRow(std::size_t begin) const;
  std::string Decoded(const Row& row, std::string_view bytes) const;
  std::string Encoded(std::string_view entry) const;
  int CodePage() const;

  bool IsOther(std::string_view listed, std::string_view name) const;
  std::optional<std::size_t> RowOf(std::string_view name) const;
  std::string TextOf(const Row& row) const;
  std::string Stored(std::string_view name) const;  // whatever waits to be saved
  std::optional<Change> Find(std::string_view name) const;
  std::string MakeEntry(std::string_view name, const Change& change) const;
  std::string WithChanges() const;

  std::string folder_, file_;
  Kind kind_ = Kind::DescriptIon;
  bool understood_ = true, oem_ = false;
  bool utf8_ = false;  // new entries are written in UTF-8
  std::string bytes_;
  std::vector<Row> rows_;
  std::unordered_map<std::string, std::vector<std::size_t>> byName_;  // ignoring case
  std::map<std::string, Change, std::less<>> changes_;
};

// Whether comments travel with files that are copied, moved, renamed and deleted.
bool CommentsTravel();
// Then the description file itself is never copied or deleted as a file.
bool IsCommentFile(std::string_view path);

#include "tools/checksum/verify_checksums.h"

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/contents.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "tools/checksum/file_sums.h"

namespace tools {

namespace {

constexpr std::uint64_t kAnnouncedSize = 1 << 20;
constexpr std::size_t kLinesPerDot = 10, kMostDots = 80;

class Verifier {
 public:
  Verifier(ProgressLog& log, OperationHost& host, Progress& progress)
      : log_(log), host_(host), progress_(progress) {}

  Verified Run(const std::vector<std::string>& checksumFiles) {
    log_.AddProgressLogLine({});  // for the dots
    for (const std::string& path : checksumFiles) ReadList(path);
    log_.DeleteProgressLogLine();
    if (CheckLists()) {
      log_.AddProgressLogLine({});
      log_.AddProgressLogLine(LoadLangString(text::kChecksumErrors) + " " + std::to_string(result_.Errors()));
      log_.AddProgressLogLine(FormatText(text::kChecksumSummary, result_.ok, result_.notFound,
                                         result_.readErrors, result_.wrong.size()));
    } else if (!progress_.GoOn()) {
      log_.AddProgressLogLine(LoadLangString(text::kAbortedByUser));
    }
    return result_;
  }

 private:
  struct List {
    std::string name;
    bool opened;
    ChecksumList contents;
  };

  void ReadList(const std::string& path) {
    std::string text;
    const bool opened = ReadContents(path, text) == 0;
    const std::string folder(FolderOf(path));
    lists_.push_back({DisplayName(NameOf(path)), opened, ParseChecksumFile(text)});
    for (const ChecksumLine& line : lists_.back().contents.lines) {
      if (!progress_.GoOn()) return;
      FileToSum& file =
          files_.emplace_back(FileToSum{FindListedFile(folder, line.name).value_or(""), line.kind});
      if (Entry entry; !file.path.empty() && Stat(file.path, entry) == 0) file.size = entry.size;
      if (files_.size() % kLinesPerDot == 0)
        log_.ReplaceProgressLogLine(std::string((files_.size() / kLinesPerDot - 1) % kMostDots + 1, '.'));
    }
  }

  bool CheckLists() {
    if (!progress_.GoOn()) return false;
    FileSums sums(files_, progress_);
    std::size_t index = 0;
    for (const List& list : lists_) {
      if (&list != &lists_.front()) log_.AddProgressLogLine({});
      log_.AddProgressLogLine(list.name + ":");
      if (!list.opened) {
        ++result_.notFound;
        host_.Box({.text = FormatText(text::kCannotOpenInput, list.name),
                   .caption = "CRC",
                   .icon = BoxIcon::Information});
        return false;
      }
      for (const ChecksumLine& line : list.contents.lines)
        if (!Check(line, sums, index++)) return false;
      if (list.contents.lines.empty())
        LogReadError(FormatText(text::kErrorReadingFile, list.name));
      else
        for (const int number : list.contents.damaged)
          LogReadError(FormatText(text::kDamagedChecksumLine, number));
    }
    return true;
  }

  void LogReadError(const std::string& text) {
    ++result_.readErrors;
    log_.AddProgressLogLine(text);
  }

  bool Check(const ChecksumLine& line, FileSums& sums, std::size_t index) {
    const std::string name = TextFromFile(line.name);
    const bool announced = files_[index].size > kAnnouncedSize;
    if (announced) log_.AddProgressLogLine(name);
    const FileSum& sum = sums.Take(index);
    if (sum.outcome == FileSum::Stopped || !progress_.GoOn()) return false;
    if (announced) log_.DeleteProgressLogLine();
    if (sum.outcome == FileSum::NotOpened) {
      ++result_.notFound;
      log_.AddProgressLogLine(FormatText(text::kCannotOpenInput, name));
    } else if (sum.outcome == FileSum::NotRead) {
      LogReadError(FormatText(text::kErrorReadingFile, name));
    } else if (sum.digits == line.digits) {
      ++result_.ok;
      log_.AddProgressLogLine(LoadLangString(text::kChecksumOk) + "   " + name);
    } else {
      result_.wrong.push_back(FullPath(files_[index].path));
      log_.AddProgressLogLine(LoadLangString(text::kWrongChecksum) + "  " + name);
    }
    return true;
  }

  ProgressLog& log_;
  OperationHost& host_;
  Progress& progress_;
  std::vector<List> lists_;
  std::vector<FileToSum> files_;  // one for each line of all lists; without a path when it is missing
  Verified result_;
};

}  // namespace

bool IsChecksumFile(std::string_view name) {
  return HasExt(name, "sfv") || HasExt(name, "crc") || HasExt(name, "md5");
}

Verified VerifyChecksums(const std::vector<std::string>& checksumFiles, ProgressLog& log, OperationHost& host,
                         Progress& progress) {
  return Verifier(log, host, progress).Run(checksumFiles);
}

}  // namespace tools

#include "tools/checksum/create_checksums.h"

#include "fileops/copy/file_questions.h"
#include "fileops/job/overwrite.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/text/path_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "tools/checksum/file_sums.h"
#include "tools/checksum/verify_checksums.h"
#include "tools/file_tool.h"

namespace tools {

namespace {

enum class Step { GoOn, Skip, End, NewName };

class ChecksumWriter {
 public:
  ChecksumWriter(const ChecksumRequest& request, Operation& operation)
      : request_(request),
        operation_(operation),
        host_(operation.host),
        sums_(FilesOf(request), *operation.progress),
        besideFiles_(SamePath(FolderOf(request.target), request.folder)) {}

  std::set<std::string> Run() {
    if (request_.separate) {
      for (std::size_t i = 0; i < request_.files.size() && WriteSeparate(i) != Step::End; ++i) continue;
    } else {
      WriteShared();
    }
    return folders_;
  }

 private:
  static std::string PathOf(const ChecksumRequest& request, const std::string& name) {
    return IsAbsolutePath(name) ? name : request.folder + name;
  }

  static std::vector<FileToSum> FilesOf(const ChecksumRequest& request) {
    std::vector<FileToSum> files;
    for (const auto& file : request.files)
      files.push_back({PathOf(request, file.name), request.kind, file.size});
    return files;
  }

  void WriteShared() {
    OutputFile output;
    if (Create(output, request_.target) != Step::GoOn) return;
    std::optional<FileId> oldTarget;
    if (Entry old; Stat(output.Path(), old) == 0) oldTarget = {old.volume, old.inode};
    bool any = false;
    for (std::size_t i = 0; i < request_.files.size() && !output.Failed(); ++i) {
      std::string line;
      const Step step = MakeLine(i, output.Path(), line);
      if (step == Step::End) return;
      if (step == Step::Skip || sums_.Take(i).file == oldTarget) continue;
      output.Write(line);
      any = true;
    }
    if (any) Commit(output);
  }

  Step WriteSeparate(std::size_t index) {
    const std::string& name = request_.files[index].name;
    std::string target(FolderOf(request_.target)), line;
    if (besideFiles_ && !IsAbsolutePath(name)) target += FolderOf(name);
    target += ApplyTargetMask(NameOf(request_.target), NameOf(name));
    if (const Step step = MakeLine(index, target, line); step != Step::GoOn) return step;
    OutputFile output;
    if (const Step step = Create(output, target, PathOf(request_, name)); step != Step::GoOn) return step;
    output.Write(line);
    return Commit(output);
  }

  Step MakeLine(std::size_t index, const std::string& target, std::string& line) {
    const std::string& name = request_.files[index].name;
    const std::string_view listed =
        request_.separate || IsAbsolutePath(name) ? NameOf(name) : std::string_view(name);
    operation_.progress->Names(PathOf(request_, name), target);
    for (const FileSum* sum = &sums_.Take(index);; sum = &sums_.Retry(index)) {
      if (sum->outcome == FileSum::Stopped || !operation_.progress->GoOn())
        return Tell(LoadLangString(text::kAbortedByUser), DisplayName(name));
      if (sum->outcome == FileSum::NotRead)
        return Tell(FormatText(text::kErrorReadingFile, DisplayName(name)), "CRC");
      if (sum->outcome == FileSum::Done) {
        line = WriteChecksumLine(request_.kind, sum->digits, listed).value_or("");
        return line.empty() ? AskUnlistable(name) : Step::GoOn;
      }
      const int answer = host_.Box({FormatText(text::kCannotOpenInput, DisplayName(name)), "CRC",
                                    BoxButtons::AbortRetryIgnore, BoxIcon::Question});
      if (answer != kRetry) return answer == kIgnore ? Step::Skip : Step::End;
    }
  }

  Step AskUnlistable(const std::string& name) {
    const int answer = AskUser(host_, FormatText(text::kLineBreakInName, DisplayName(name)),
                               LoadLangString(text::kSkipCancelButtons));
    return answer == kFirstAnswer ? Step::Skip : Step::End;
  }

  Step Tell(std::string text, std::string caption) {
    host_.Box({.text = std::move(text), .caption = std::move(caption), .icon = BoxIcon::Information});
    return Step::End;
  }

  Step AskToSkip(int text, const std::string& path) {
    if (!request_.separate) return Tell(LoadLangString(text), DisplayName(path));
    return host_.Box({LoadLangString(text), DisplayName(path), BoxButtons::OkCancel, BoxIcon::Question}) ==
                   kOk
               ? Step::Skip
               : Step::End;
  }

  Step Create(OutputFile& output, std::string path, const std::string& source = {}) {
    Entry old;
    bool exists = false;
    for (Step step = Step::NewName; step != Step::GoOn;) {
      if (!CheckTargetFolder(host_, operation_.targetFolders, path)) return Step::End;
      if (!source.empty() && SameFile(path, source)) return AskToSkip(text::kOntoItself, path);
      Entry asked;
      exists = Stat(path, old) == 0 && StatItself(path, asked) == 0;
      const std::string before = path;
      step = exists && !old.IsFolder() ? CheckOverwriteTarget(path, old) : Step::GoOn;
      if (step == Step::Skip || step == Step::End) return step;
      if (exists && path == before && ChangedSince(path, asked)) step = Step::NewName;
    }
    if ((exists && old.IsFolder()) || output.Create(path, exists) != 0)
      return AskToSkip(text::kWriteError, path);
    output.Write(ChecksumHeader(request_.kind));
    return Step::GoOn;
  }

  Step Commit(OutputFile& output) {
    Entry made;
    if (output.Commit() != 0 || Stat(output.Path(), made) != 0)
      return AskToSkip(text::kWriteError, output.Path());
    operation_.NoteWritten({made.volume, made.inode}, output.Path());
    folders_.emplace(FolderOf(output.Path()));
    return Step::GoOn;
  }

  Step CheckOverwriteTarget(std::string& path, const Entry& old) {
    if (operation_.flags & overwrite::kSkipExisting) return Step::Skip;
    if (File file; file.Open(path, Access::Read) == io::kDenied) return AskDenied(path);
    if (!(operation_.flags & overwrite::kAll) || operation_.HasWritten({old.volume, old.inode}, path) ||
        (!IsChecksumFile(path) && IsInput(old)))
      if (const Step step = AskToOverwrite(path); step != Step::GoOn) return step;
    const CopyResult answer = AskOverwriteProtected(host_, path, old.attr, operation_.flags);
    return answer == kDone ? Step::GoOn : answer == kSkipped ? Step::Skip : Step::End;
  }

  bool IsInput(const Entry& file) {
    if (inputs_.empty())
      for (const auto& each : request_.files)
        if (Entry input; Stat(PathOf(request_, each.name), input) == 0)
          inputs_.emplace(input.volume, input.inode);
    return inputs_.contains({file.volume, file.inode});
  }

  Step AskToOverwrite(std::string& path) {
    enum { kThis = 101, kAll, kSkipThis, kGiveUp, kSkipAll, kRename };
    const int answer = AskUser(host_, LoadLangString(text::kOverwriteHeading) + "\r\n" + DisplayName(path),
                               LoadLangString(text::kOverwriteSkipRenameButtons));
    if (answer == kAll) operation_.flags |= overwrite::kAll;
    if (answer == kSkipAll) operation_.flags |= overwrite::kSkipExisting;
    if (answer == kThis || answer == kAll) return Step::GoOn;
    if (answer == kSkipThis || answer == kSkipAll) return Step::Skip;
    return answer == kRename && AskNewFileName(host_, path) ? Step::NewName : Step::End;
  }

  Step AskDenied(std::string& path) {
    enum { kSkipThis = 101, kGiveUp, kRename };
    const int answer =
        AskUser(host_, FormatText(text::kAccessDeniedOnFile, DisplayName(path)),
                LoadLangString(text::kSkipCancelButtons) + ";" + LoadLangString(text::kRename));
    if (answer == kSkipThis) return Step::Skip;
    return answer == kRename && AskNewFileName(host_, path) ? Step::NewName : Step::End;
  }

  const ChecksumRequest& request_;
  Operation& operation_;
  OperationHost& host_;
  FileSums sums_;
  const bool besideFiles_;  // separate files go into the subfolders of theirs
  std::set<std::string> folders_;
  std::set<std::pair<std::uint64_t, std::uint64_t>> inputs_;  // volume and inode; filled when first needed
};

}  // namespace

std::string ProposedChecksumFile(const ChecksumRequest& request) {
  std::string_view base = request.files.size() == 1 ? BaseOf(NameOf(request.files[0].name))
                                                    : NameOf(DelBackslash(request.folder));
  if (base.ends_with(':')) base.remove_suffix(1);
  return request.folder + std::string(base) + ".sfv";
}

std::set<std::string> CreateChecksums(const ChecksumRequest& request, Operation& operation) {
  return ChecksumWriter(request, operation).Run();
}

}  // namespace tools

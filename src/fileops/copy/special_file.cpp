#include "fileops/copy/special_file.h"

#include "fileops/copy/copy_file.h"
#include "fileops/copy/file_questions.h"
#include "fileops/copy/finished_copy.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"

EntryResult CopySpecialFile(Operation& operation, const HeldPath& source, const Entry& entry,
                            std::string target) {
  const std::string reach = source.Reach();
  TargetPlace place;
  Entry special, copy;
  const auto make = [&](std::string_view path) {
    IoError error = StatItself(reach, special);
    const bool withAccess = operation.copyAccess || operation.kind == OperationKind::Move;
    if (!error) error = entry.link ? CopyLink(reach, path) : CopySpecial(reach, path, withAccess);
    if (error) return error;
    if (entry.link && withAccess) (void)CopyLinkOwner(reach, path);
    return StatItself(path, copy);
  };
  for (IoError error = 0;;) {
    operation.progress->Names(source.Path(), target);
    if (!operation.GoOn()) return {kStopped, error, target};
    if (Ending ending = AskAboutTarget(operation, source.Path(), entry, target, place, false))
      return {*ending, error, target};
    if (place.action == TargetPlace::LeaveAsIs) return {kDone, 0, target};
    HeldPath held;
    if (Ending ending = HoldTarget(operation, target, held)) return {*ending, error, target};
    error = PutLink(operation, held, place, make);
    if (!error) return {BookCopy(operation, {source, special, target, copy}), 0, target};
    if (IsNameTaken(error)) continue;
    // No contents of a link to a folder, which could be without end, nor of a pipe, which CopyToPlace
    // refuses.
    const bool noLinks = error == io::kNotSupported;
    if (noLinks && !entry.IsFolder()) return CopyToPlace(operation, source, special, target, place);
    if (Ending ending = noLinks ? AskFolderLink(operation, target) : AskUnwritable(operation, target, error))
      return {*ending, error, target};
  }
}

IoError PutLink(Operation& operation, const HeldPath& target, const TargetPlace& place,
                const std::function<IoError(std::string_view path)>& make) {
  const std::string reach = target.Reach();
  if (place.action == TargetPlace::Create) return make(reach);
  const std::string beside = HiddenNameBeside(reach);
  IoError error = make(beside);
  const auto replace = [&] { return Replace(beside, reach, true); };
  if (!error && (error = ChangeTarget(operation, target, place, replace))) (void)Remove(beside, true);
  return error;
}

// The texts that file operations show, by name, and the buttons of their questions with the answer that each
// gives. Esc gives none of them.
#pragma once

#include "foundation/work/operation_host.h"

namespace file_text {
constexpr int kAccessDenied = 0;
constexpr int kNewFolder = 2;
constexpr int kReallyDeleteFile = 6, kReallyDeleteFolder = 7, kReallyDeleteSeveral = 8;
constexpr int kFolderNotEmpty = 11;
constexpr int kUserAbort = 14;
constexpr int kOverwriteHeading = 21, kWithFileHeading = 22;
constexpr int kFolderWriteProtected = 48, kFolderNotCreated = 49, kNoSourceFolder = 50;
constexpr int kNoFilesSelected = 51;
constexpr int kFileNotFound = 54, kCannotDelete = 55, kFolderNotDeleted = 56;
constexpr int kOntoItself = 57;
constexpr int kCannotRead = 64, kCannotWrite = 65, kDiskFull = 66;
constexpr int kSeveralToOne = 68, kBadTarget = 69;
constexpr int kDeleteReadOnly = 80, kDeleteHidden = 81, kOverwriteReadOnly = 82, kOverwriteHidden = 83;
constexpr int kCopySeveral = 96, kMoveSeveral = 97, kLinkSeveral = 194;
constexpr int kCopyOne = 106, kMoveOne = 107, kLinkOne = 193;
constexpr int kIntoItself = 112, kIntoItselfCopyEnd = 113, kIntoItselfMoveEnd = 114, kIntoItselfLinkEnd = 195;
constexpr int kSpaceOfFolders = 118, kSpaceOfFiles = 119, kSpaceOnSource = 120, kSpaceOnTarget = 121;
constexpr int kFolderHasChanged = 122;
constexpr int kNotWithPackedFiles = 160;
constexpr int kLinkCaption = 192, kCopyCaption = 664, kMoveCaption = 665, kDeleteCaption = 666;
constexpr int kShortcutNotCreated = 197;
constexpr int kNotEnoughSpace = 1141;
constexpr int kNewNamePrompt = 1182;
constexpr int kOverwriteButtons = 13, kRenameButton = 1308, kAppendButton = 1309, kResumeButton = 1255;
constexpr int kOnlyThisType = 1342, kRenameEach = 1375, kCopyPermissions = 1410;
constexpr int kAppendWarning = 1346;
constexpr int kKilo = 1451, kOf = 1520, kFree = 1521;
constexpr int kCopyIsGone = 30200, kFitsOnlyInPlace = 30201, kIsTrash = 30202, kTargetSwapped = 30203;
constexpr int kNoFolderLinks = 30205, kCommentChanged = 30206, kSourceIsNewer = 30207;
constexpr int kVolumeFailsToDelete = 30209, kNoTrash = 30212, kExchanged = 30214;
}  // namespace file_text

namespace buttons {
struct SkipCancel {
  static constexpr int kText = 15;
  enum { kSkip = kFirstAnswer, kCancel };
};
struct SkipRetryAbort {
  static constexpr int kText = 1131;
  enum { kSkip = kFirstAnswer, kRetry, kAbort };
};
struct SkipRetrySkipAll {                                            // RetryButtons() gives the text
  enum { kSkip = kFirstAnswer, kRetry, kSkipAll, kAbort, kRename };  // "Rename" where it is added
};
struct OneAllSkip {
  static constexpr int kDeleteText = 4, kOverwriteText = 5;
  enum { kThisOne = kFirstAnswer, kAll, kSkip, kCancel };
};
struct YesNoSkip {
  static constexpr int kText = 1310;
  enum { kYes = kFirstAnswer, kNo, kSkip };
};
}  // namespace buttons

// The buttons of the questions that file operations ask, with the answer that each gives. Esc gives none of
// them.
#pragma once

#include "foundation/text_ids.h"
#include "foundation/work/operation_host.h"

namespace buttons {
struct SkipCancel {
  static constexpr int kText = text::kSkipCancelButtons;
  enum { kSkip = kFirstAnswer, kCancel };
};
struct SkipRetryAbort {
  static constexpr int kText = text::kSkipRetryAbortButtons;
  enum { kSkip = kFirstAnswer, kRetry, kAbort };
};
struct SkipRetrySkipAll {                                            // RetryButtons() gives the text
  enum { kSkip = kFirstAnswer, kRetry, kSkipAll, kAbort, kRename };  // "Rename" where it is added
};
struct OneAllSkip {
  static constexpr int kDeleteText = text::kDeleteAllSkipButtons,
                       kOverwriteText = text::kOverwriteAllSkipButtons;
  enum { kThisOne = kFirstAnswer, kAll, kSkip, kCancel };
};
struct YesNoSkip {
  static constexpr int kText = text::kYesNoSkipButtons;
  enum { kYes = kFirstAnswer, kNo, kSkip };
};
}  // namespace buttons

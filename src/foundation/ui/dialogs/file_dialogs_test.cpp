#include "foundation/ui/dialogs/file_dialogs.h"

#include <gtest/gtest.h>

TEST(FileDialogs, OfferTheMaskAsFilter) {
  EXPECT_EQ(DialogFilters("*.*"), QStringList{"*.* (*)"}) << "names without a dot are files too";
  EXPECT_EQ(DialogFilters("!*.txt;*.ini"), (QStringList{"*.txt;*.ini (*.txt *.ini)", "*.* (*)"}));
}

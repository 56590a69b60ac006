#include "foundation/text/program_variables.h"

#include <gtest/gtest.h>

#include "platform/process/environment.h"

TEST(ProgramVariables, ExpandsVariables) {
  SetEnv("ZV_DIR", "c:\\win");
  SetEnv("ZV_OUTER", "%ZV_DIR%\\sub");
  SetEnv("ZV_SELF", "x%ZV_SELF%");
  struct {
    const char* text;
    const char* expanded;
  } cases[] = {
      {"%ZV_DIR%\\x", "c:\\win\\x"},
      {"%ZV_OUTER%\\%ZV_DIR%", "c:\\win\\sub\\c:\\win"},
      {"%ZV_NOSUCH%\\%ZV_DIR%", "%ZV_NOSUCH%\\%ZV_DIR%"},
      {"100%%", "100%%"},
      {"50%", "50%"},
  };
  for (auto& c : cases) EXPECT_EQ(ExpandPercentVars(c.text), c.expanded) << c.text;
  EXPECT_EQ(ExpandPercentVars("%ZV_SELF%"), std::string(32, 'x') + "%ZV_SELF%");
  EXPECT_NE(ExpandPercentVars("%ZARVANE_PATH%"), "%ZARVANE_PATH%");
}

TEST(ProgramVariables, FormerNamesOfTheProgram) {
  struct {
    const char* text;
    const char* now;
  } cases[] = {
      {"About &Quivane...", "About Zarvane..."},  // the new name has no "Q"
      {"E&xit QUIVAN", "E&xit Zarvane"},         {"Quivane &Help", "Zarvane &Help"},
      {"&Nothing to do", "&Nothing to do"},      {"quivane and quivan", "Zarvane and Zarvane"},
  };
  for (auto& c : cases) EXPECT_EQ(ReplaceOldProductName(c.text), c.now) << c.text;
}

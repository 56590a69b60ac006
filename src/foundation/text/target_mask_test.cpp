#include "foundation/text/target_mask.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"

TEST(TargetMask, MakesTargetNames) {
  struct {
    const char *mask, *name, *target;
  } cases[] = {
      {"*.*", "file.txt", "file.txt"},
      {"*.bak", "file.txt", "file.bak"},
      {"*", "file.txt", "file"},
      {"*.*.bak", "file", "file.bak"},
      {"*.*.bak", "file.txt", "file.txt.bak"},
      {"?a*.txt", "xyz.doc", "xaz.txt"},
      {"new.*", "a.b.c", "new.c"},
      {"a*b.txt", "xyz.doc", "ayz.txt"},
      {"?ö?.?", "ÄÖÜx.ß", "ÄöÜ.ß"},
      {"new", "old.txt", "new"},
      {"*.*", "README.TXT", "README.TXT"},
  };
  for (auto& c : cases) EXPECT_EQ(ApplyTargetMask(c.mask, c.name), c.target) << c.mask << " " << c.name;
}

TEST(TargetMask, LowersDosNamesWhenAsked) {
  Settings settings;
  settings.small83Names = true;
  SetSettingsForTests(settings);
  EXPECT_EQ(ApplyTargetMask("*.?*", "README.TXT"), "readme.txt");
  EXPECT_EQ(ApplyTargetMask("*.*", "README.TXT"), "README.TXT") << "a plain copy keeps the name";
  EXPECT_EQ(ApplyTargetMask("*.?*", "Readme.TXT"), "Readme.TXT");
  EXPECT_EQ(ApplyTargetMask("*.?*", "LONGERNAME.TXT"), "LONGERNAME.TXT");
  SetSettingsForTests({});
}

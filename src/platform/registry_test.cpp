#include "platform/registry.h"

#include "platform/test_support.h"

class KeyStoreTest : public PrivateFolders {};

TEST_F(KeyStoreTest, KeepsAnyBytesInATreeOfKeys) {
  KeyStore& keys = UserKeys();
  const std::string odd[] = {"", " x ", "a=b%41\r\n", std::string("\0\xFF\"", 3), "@", "%", ";[k]=", "Grüße"};
  for (const std::string& name : odd) {
    for (const std::string& value : odd) {
      ASSERT_EQ(keys.Set("Soft\\[A]", name, value), 0);
      EXPECT_EQ(keys.Get("soft\\[a]", name), value);
    }
  }
  EXPECT_EQ(keys.Names("Soft\\[A]"), std::vector<std::string>(std::begin(odd), std::end(odd)));
  EXPECT_EQ(keys.Get("Soft\\[A]", "missing"), std::nullopt);

  ASSERT_EQ(keys.Set("Soft\\B\\C\\D", "n", "1"), 0);
  ASSERT_EQ(keys.Set("Software", "n", "1"), 0);
  EXPECT_EQ(keys.SubKeys("soft"), (std::vector<std::string>{"[A]", "B"}));
  EXPECT_EQ(keys.SubKeys(""), (std::vector<std::string>{"Soft", "Software"}));
  EXPECT_EQ(keys.DeleteTree("Soft"), 0);
  EXPECT_EQ(keys.SubKeys(""), std::vector<std::string>{"Software"});
}

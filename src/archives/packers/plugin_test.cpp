#include "archives/pack/test_support.h"

#include "foundation/text/program_variables.h"

#include "archives/packers/packer_plugin_host.h"
#include "archives/packers/plugin_registry.h"
#include "archives/table_of_contents.h"
#include "foundation/settings.h"
#include "packer_plugin.h"
#include "platform/paths.h"

namespace archives {
namespace {

using enum PackOutcome;

class PackerPluginTest : public PackTest {
 protected:
  PackerPluginTest() {
    Set("broken", At("missing,.qvx"), "PackerPlugins");
    Set("smp", kSample, "PackerPlugins");
  }
  std::string Extract(std::string_view archive, std::vector<int> entries) const {
    const auto open = OpenArchive(At(archive));
    const archives::Contents contents = ContentsOfArchive(*open);
    std::string all;
    for (const int entry : entries) {
      StringSink sink(1 << 20);
      const Result result = open->Extract(contents->Entries()[entry], sink);
      all += result == Result::Ok ? sink.text : "error " + std::to_string(static_cast<int>(result));
    }
    return all;
  }
  const std::string kSample = GetProgramDir() + "packer_sample.so";
  static constexpr int kType = kFirstPlugin + 1, kTarType = kFirstTarPlugin + 1;
};

TEST_F(PackerPluginTest, CapabilitiesAreLearntOnceAndOnlyFromWhatLoads) {
  EXPECT_TRUE(PluginAbilityOf("SMP").known && !PluginAbilityOf("smp").updates);
  EXPECT_EQ(GetPackerPluginCaps(kFirstPlugin), 0);
  EXPECT_EQ(GetPackerPluginCaps(kType), 175);
  EXPECT_EQ(GetPackerPluginCaps(kTarType), 133);
  EXPECT_TRUE(PluginAbilityOf("smp").updates);
  EXPECT_EQ(MainSettings().Get("PackerPlugins", "broken"), At("missing,.qvx"));
  EXPECT_EQ(MainSettings().Get("PackerPlugins", "smp"), "175," + kSample);
  Set("tsmp", "1," + kSample, "PackerPlugins");
  UnloadPackerPlugins();
  EXPECT_EQ(GetPluginArchiveType("tsmp"), kFirstPlugin + 2);
  EXPECT_EQ(GetPluginTypeOfFile("a.tsmp"), kTarType);
  Make("from\\a");
  Make("x.tsmp", "precious");
  EXPECT_EQ(RunAndBeTold(Adding("x.tsmp", {"a"}, kFirstPlugin + 2), "not supported"), Failed);
}

// Else whoever fills a folder could have his library loaded by those who look at it.
TEST_F(PackerPluginTest, ALibraryWithoutAPathIsNotLookedForInTheFolderOnShow) {
  Shell("cp " + HostPath(kSample) + " planted.qvx");
  ASSERT_EQ(SetCurrentDir(At()), 0);
  EXPECT_FALSE(IsPackerPlugin("planted.qvx"));
  EXPECT_TRUE(IsPackerPlugin(At("planted.qvx")));
}

TEST_F(PackerPluginTest, TellsWhyAPluginDoesNotLoad) {
  Shell(
      "echo 'void OpenArchive(void){} void ReadHeader(void){}' | cc -shared -fPIC -x c -o half.qvx -; "
      "echo 'void Nowhere(void); void OpenArchive(void){Nowhere();}' | cc -shared -fPIC -x c -o torn.qvx -");
  std::string fault;
  EXPECT_FALSE(IsPackerPlugin(At("half.qvx"), &fault));
  EXPECT_NE(fault.find("lacks the function ProcessFile"), fault.npos) << fault;
  EXPECT_FALSE(IsPackerPlugin("1," + At("torn.qvx"), &fault));
  EXPECT_NE(fault.find("undefined symbol: Nowhere"), fault.npos) << fault;
  EXPECT_EQ(RunAndBeTold(Adding("x.broken", {"a"}, kFirstPlugin), "cannot open shared object"), Failed);
}

TEST_F(PackerPluginTest, PacksListsUnpacksRepacksAndDeletes) {
  Make("from\\a", "A");
  Make("from\\d\\b", "B");
  Make("from\\d\\e\\c", "C");
  PackRequest move = Adding("x.smp", {"a", "d"}, kType);
  move.action = PackAction::Move;
  ASSERT_EQ(Run(move), Done);
  EXPECT_EQ(Shell("ls from"), "");
  EXPECT_EQ(Listing("x.smp"), "a d/b d/e/c");
  EXPECT_EQ(Extract("x.smp", {2, 0, 1}), "CAB");
  Make("from\\a", "unwanted");
  host.Answer(103);  // skip
  ASSERT_EQ(Run(Adding("x.smp", {"a"}, kType)), Done);
  ASSERT_EQ(Repack(Make("copy", "edited"), "x.smp", "d\\b"), Done);
  ASSERT_EQ(Run(Deleting("x.smp", {"d\\e\\"}, kType)), Done);
  Shell("mv x.smp known-by-content");
  EXPECT_EQ(GetArchiveType(At("known-by-content")), kNoArchive);
  Set("smp", std::to_string(175 | PACKER_KNOWS_CONTENT) + "," + kSample, "PackerPlugins");
  UnloadPackerPlugins();
  EXPECT_EQ(Listing("known-by-content"), "a d/b");
  EXPECT_EQ(Extract("known-by-content", {0, 1}), "Aedited");
}

TEST_F(PackerPluginTest, DamageIsNoEnd) {
  Make("from\\a", "A");
  ASSERT_EQ(Run(Adding("x.smp", {"a"}, kType)), Done);
  std::string bytes = Contents("x.smp");
  bytes.back() = 'B';
  Make("x.smp", bytes + "rubbish\n");
  EXPECT_EQ(Listing("x.smp"), "<broke off> a");
  EXPECT_EQ(Extract("x.smp", {0}), "error 1");
}

TEST_F(PackerPluginTest, AnExceptionIsToldAndFailsItsCallAlone) {
  Make("from\\a", "A");
  ASSERT_EQ(Run(Adding("x.smp", {"a"}, kType)), Done);
  const std::shared_ptr<PackerPlugin> plugin = GetPackerPlugin(kType);
  plugin->ProcessFile = [](PackerHandle, std::int32_t operation, const char*, const char*) -> std::int32_t {
    if (operation != PACKER_SKIP) throw std::runtime_error("out of paper");
    return PACKER_OK;
  };
  EXPECT_EQ(Extract("x.smp", {0}), "error 4");
  plugin->OpenArchive = [](PackerOpenData*) -> PackerHandle { throw 1; };
  EXPECT_EQ(Listing("x.smp"), "<broke off>");
  plugin->DeleteFiles = [](const char*, const char*) -> std::int32_t { throw std::runtime_error("no ink"); };
  EXPECT_EQ(RunAndBeTold(Deleting("x.smp", {"a"}, kType), "packer_sample.so has failed:\rno ink"), Failed);
}

TEST_F(PackerPluginTest, CompressesATarInMemory) {
  Make("from\\a", Noise(200'000));
  ASSERT_EQ(Run(Adding("x.tsmp", {"a"}, kTarType)), Done);
  EXPECT_EQ(ContentsOfArchive(At("x.tsmp"))->Entries()[0].name, "x.tar");
  Make("x.tar", Extract("x.tsmp", {0}));
  EXPECT_EQ(Shell("tar xOf x.tar | cmp - from/a"), "");
}

}  // namespace
}  // namespace archives

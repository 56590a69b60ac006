#include <sys/stat.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <future>
#include <semaphore>

#include "fileops/question_buttons.h"
#include "fileops/test_support.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/fs_plugin_list.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/plugins/plugin_changes.h"
#include "remote/plugins/plugin_host.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/plugin_requests.h"
#include "remote/plugins/plugin_transfer.h"
#include "remote/plugins/test_support.h"

namespace fsplugin {
namespace {

namespace fs = std::filesystem;

const std::string kFar = "\\\\\\far";

TEST(PluginPath, GivesThePluginItsOwnBytes) {
  for (const std::string name : {"a/b", "/", "../..", "a/.", "9:30 *?", "end.", "\xFF\n", "\uF02F"}) {
    const std::string path = kFar + "\\" + NameFromPlugin(name);
    EXPECT_EQ(FsPluginRemotePath(path), "\\" + name);
    EXPECT_EQ(FolderOf(path), kFar + "\\");
    EXPECT_EQ(ResolvePath(path, {}), path);
  }
  EXPECT_EQ(FsPluginRemotePath(kFar + "\\"), "\\");
  EXPECT_TRUE(FsPluginRemotePath(kFar + "\\" + std::string(258, 'x')));
  for (const std::string& name : {std::string(259, 'x'), NameFromHost("a\\b"), std::string("\uF02E\uF02E")})
    EXPECT_EQ(FsPluginRemotePath(kFar + "\\" + name), std::nullopt) << name;
}

TEST(PluginPath, ReadsTypedTargets) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "\\a\\f.txt"},       {"*.bak", "\\a\\f.bak"},
      {"b\\", "\\a\\b\\f.txt"}, {"\\b\\new", "\\b\\new"},
      {"..", "\\f.txt"},        {"..\\..\\..\\x", "\\x"},
      {"x/y", "\\a\\x/y"},      {"\\\\\\far\\c\\", "\\c\\f.txt"}};
  for (const auto& [typed, remote] : cases)
    EXPECT_EQ(FsPluginRemotePath(RemoteTarget::Read(kFar + "\\a", typed).value().PathFor("f.txt")), remote)
        << typed;
  for (const char* outside : {"c:\\x", "\\\\\\other\\x", "\\\\server\\share"})
    EXPECT_FALSE(RemoteTarget::Read(kFar, outside));
}

TEST(PluginRequest, AsksAgainForAnAnswerThatDoesNotFit) {
  ScriptedHost host;
  char buffer[5] = {'o', 'l', 'd', 'e', 'r'};  // without its zero
  host.Answer(kOk, "äöü").Answer(kOk, "äö");
  ASSERT_TRUE(AnswerRequest(host, FS_ASK_FIREWALL_PASSWORD, "", "", buffer));
  EXPECT_STREQ(buffer, "äö");
  EXPECT_EQ(host.Questions()[0].text, "Password: (Firewall)");
  EXPECT_EQ(host.Questions()[0].buttons, "olde");
  host.Answer(kNo);
  EXPECT_FALSE(AnswerRequest(host, FS_ASK_YES_NO, "", "", {}));
  EXPECT_FALSE(AnswerRequest(host, 99, "", "", {}));
}

// What replaced functions share with their test.
EntryPoints honest;
struct {
  int number;
  FsProgressProc progress;
  FsLogProc log;
  FsRequestProc request;
} callbacks;
std::vector<std::string> calls;

std::int32_t GetCut(const char* remote, char* local, std::int32_t flags, const TFsRemoteInfo* info) {
  const std::int32_t result = honest.FsGetFile(remote, local, flags, info);
  if (result == FS_FILE_OK) fs::resize_file(local, 2);
  return result;
}

class Plugins : public OperationTest {
 protected:
  Plugins() {
    honest = *sample.operator->();
    calls.clear();
    MakeFolder("near");
    Start();
  }
  void Start(OperationKind kind = OperationKind::Copy, std::uint32_t flags = 0) {
    Begin(kind, flags);
    plugin.emplace(kFar, *progress, &host);
  }
  // Initialises it once more, under another name.
  void CatchCallbacks() {
    sample->FsInit = [](std::int32_t number, FsProgressProc progress, FsLogProc log, FsRequestProc request) {
      callbacks = {number, progress, log, request};
      return 0;
    };
    ASSERT_EQ(MainSettings().Set(kFsPluginSection, "twin", At("far.qfx")), 0);
    ASSERT_TRUE(PluginUse("\\\\\\twin", *progress, &host));
  }

  FileData Listed(const std::string& name) {
    const PluginListing listing = plugin->List(kFar).value();
    for (const FileData& entry : listing.entries)
      if (entry.Name == name) return entry;
    throw std::runtime_error("not listed: " + name);
  }
  CopyResult Download(const std::string& name) {
    return PluginDownload(*plugin, *operation).Download(kFar + "\\" + name, Listed(name), At("near"), name);
  }
  CopyResult Upload(const std::string& name) {
    return PluginUpload(*plugin, *operation).Upload(At("near\\" + name), kFar + "\\" + name, kFar);
  }
  CopyResult Copy(const std::string& name, const std::string& target) {
    PluginUse receiver(target, *progress, &host);
    PluginCopy copy(*plugin, receiver, *operation);
    const CopyResult end = copy.Copy(kFar + "\\" + name, Listed(name), target, RootOf(target));
    return copy.DeleteMoved().empty() ? end : kFailed;
  }
  CopyResult Delete(const std::string& name) {
    return PluginDelete(*plugin, host, 0).Delete(kFar + "\\" + name, Listed(name));
  }

  std::string Tree(const std::string& top) const {
    std::set<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(HostAt(top)))
      names.insert(entry.path().lexically_relative(HostAt(top)));
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : " ") + name;
    return text;
  }

  SamplePlugin sample{At()};
  std::optional<PluginUse> plugin;
};

TEST_F(Plugins, OnlyUsableOnesAreLoaded) {
  ASSERT_EQ(MainSettings().Set(kFsPluginSection, "packer", GetProgramDir() + "packer_sample.so"), 0);
  for (const char* path : {"\\\\\\FAR", "\\\\\\packer", "\\\\\\", "c:\\far"})
    EXPECT_FALSE(PluginUse(path, *progress, &host)) << path;
  std::string name, told = PluginUse("\\\\\\packer", *progress, &host).WithReason("Cannot read it!");
  EXPECT_NE(told.find("packer_sample.so\rlacks the function FsInit"), told.npos) << told;
  told = GetFsPluginRootName(GetProgramDir() + "packer_sample.so", *progress, name);
  EXPECT_NE(told.find("lacks the function FsInit"), told.npos) << told;
  told = GetFsPluginRootName(Make("text.qfx", "x"), *progress, name);
  EXPECT_NE(told.find("file too short"), told.npos) << told;
  EXPECT_EQ(GetFsPluginRootName(At("far.qfx"), *progress, name), "");
  EXPECT_EQ(name, "Sample");
}

TEST_F(Plugins, AnExceptionNamesThePluginAndFailsItsCallAlone) {
  Make("far\\f");
  const auto sound = sample->FsFindNext;
  sample->FsFindNext = [](FsHandle, FsFindData*) -> FsBool { throw std::runtime_error("out of paper"); };
  EXPECT_FALSE(plugin->List(kFar));
  EXPECT_EQ(plugin->WithReason("Cannot read it!"),
            "Cannot read it!\rThe plug-in far has failed:\rout of paper");
  sample->FsFindNext = sound;
  EXPECT_TRUE(plugin->List(kFar));
}

TEST_F(Plugins, AnEmptyFolderIsNoFailureAndAFailureNoEmptyFolder) {
  EXPECT_TRUE(plugin->List(kFar).value().entries.empty());
  EXPECT_FALSE(plugin->List(kFar + "\\missing"));
  ASSERT_EQ(SetTime(Make("far\\f", "12345"), PackedToFileTime(PackDosTime({2020, 7, 1, 12, 30, 10}))), 0);
  EXPECT_EQ(Listed("f").DateTime, PackDosTime({2020, 7, 1, 12, 30, 10}));
  EXPECT_EQ(Listed("f").Size, 5);

  static Progress* running;
  running = progress.get();
  sample->FsFindNext = [](FsHandle, FsFindData*) { return running->Cancel(), 0; };
  EXPECT_FALSE(plugin->List(kFar));
}

TEST_F(Plugins, MovesATreeThereAndBack) {
  Make("near\\t\\sub\\a", "one");
  Make("near\\t\\" + NameFromHost("9:30 \xFF?"), "two");
  MakeFolder("near\\t\\empty");
  const std::string tree = Tree("near");
  Start(OperationKind::Move);
  EXPECT_EQ(Upload("t"), kDone);
  EXPECT_EQ(Tree("near"), "");
  EXPECT_EQ(Tree("far"), tree);
  EXPECT_EQ(Download("t"), kDone);
  EXPECT_EQ(Tree("far"), "");
  EXPECT_EQ(Tree("near"), tree);
  EXPECT_EQ(Contents("near\\t\\sub\\a"), "one");
}

TEST_F(Plugins, WhatCannotGoUpFailsAndKeepsItsFolder) {
  Make("near\\t\\" + NameFromHost("a\\b"));
  Make("near\\t\\" + std::string(250, 'x'));
  Make("near\\t\\z");
  Make("elsewhere\\kept");
  ASSERT_EQ(mkfifo(HostAt("near\\t\\pipe").c_str(), 0600), 0);
  fs::create_symlink(HostAt("elsewhere"), HostAt("near\\t\\link"));
  Start(OperationKind::Move);
  EXPECT_EQ(Upload("t"), kFailed);
  EXPECT_EQ(Tree("far"), "t t/z");
  EXPECT_EQ(Tree("near\\t"), "a\\b link pipe " + std::string(250, 'x'));
  EXPECT_EQ(Tree("elsewhere"), "kept");
}

TEST_F(Plugins, NoWalkEntersALink) {
  Make("elsewhere\\kept", "contents");
  Make("far\\t\\f");
  fs::create_symlink(HostAt("elsewhere"), HostAt("far\\t\\toFolder"));
  fs::create_symlink(HostAt("elsewhere\\kept"), HostAt("far\\t\\toFile"));
  EXPECT_EQ(Download("t"), kFailed);
  EXPECT_EQ(Tree("near\\t"), "f toFile");
  EXPECT_EQ(Contents("near\\t\\toFile"), "contents");
  EXPECT_EQ(Delete("t"), kDone);
  EXPECT_EQ(Tree("far"), "");
  EXPECT_EQ(Tree("elsewhere"), "kept");
}

TEST_F(Plugins, NothingGoesThroughALinkOutOfTheTargetUnasked) {
  Make("far\\t\\sub\\a");
  MakeFolder("elsewhere");
  MakeFolder("near\\t");
  fs::create_symlink(HostAt("elsewhere"), HostAt("near\\t\\sub"));
  host.Answer(kNo).Answer(kYes);
  EXPECT_EQ(Download("t"), kSkipped);
  EXPECT_EQ(Tree("elsewhere"), "");
  EXPECT_EQ(Download("t"), kDone);
  EXPECT_EQ(Tree("elsewhere"), "a");
}

TEST_F(Plugins, AnswersToTheOverwriteQuestion) {
  const struct {
    int answer;
    CopyResult end;
    const char* contents;
  } cases[] = {{kSkip, kSkipped, "ne"},
               {kCancelAll, kStopped, "ne"},
               {kAppend, kDone, "neW!"},
               {kOverwrite, kDone, "NEW!"}};
  for (const auto& c : cases)
    for (const bool up : {false, true}) {
      Make(up ? "near\\f" : "far\\f", "NEW!");
      Make(up ? "far\\f" : "near\\f", "ne");
      Start();
      host.Answer(c.answer);
      EXPECT_EQ(up ? Upload("f") : Download("f"), c.end);
      EXPECT_EQ(Contents(up ? "far\\f" : "near\\f"), c.contents);
      EXPECT_TRUE(host.Questions().back().buttons.ends_with(LoadLangString(text::kResume)));
      EXPECT_EQ(Tree("near") + Tree("far"), "ff");
    }
}

TEST_F(Plugins, AnUploadSaysWhatExistsUnderEachName) {
  Make("near\\f", "new");
  Make("far\\f");
  Make("far\\G");
  sample->FsPutFile = [](const char*, char* remote, std::int32_t flags) -> std::int32_t {
    calls.push_back(remote + std::to_string(flags));
    return flags & (FS_COPY_EXISTS_SAME_CASE | FS_COPY_EXISTS_OTHER_CASE) ? FS_FILE_EXISTS_RESUME
                                                                          : FS_FILE_OK;
  };
  host.Answer(kNewName).Answer(kOk, "g").Answer(kNewName).Answer(kOk, "h");
  EXPECT_EQ(Upload("f"), kDone);
  Start(OperationKind::Copy, overwrite::kAll);
  EXPECT_EQ(Upload("f"), kFailed);  // and is not called for ever
  EXPECT_EQ(calls, (std::vector<std::string>{"\\f8", "\\g16", "\\h0", "\\f8", "\\f9"}));
}

TEST_F(Plugins, AllOlderSkipsWhatHasNoDate) {
  Make("far\\f", "new");
  ASSERT_EQ(SetTime(Make("near\\f", "old"), 1'000'000'000'000'000'000), 0);
  Start(OperationKind::Copy, overwrite::kOlder);
  EXPECT_EQ(PluginDownload(*plugin, *operation).Download(kFar + "\\f", {.Name = "f"}, At("near"), "f"),
            kSkipped);
  EXPECT_EQ(Download("f"), kDone);
}

TEST_F(Plugins, AnEditedCopySaysWhenItWouldReplaceTheChangesOfOthers) {
  const std::string copy = Make("near\\f", "edited"), path = kFar + "\\f";
  Make("far\\f", "old");
  FileData taken = Listed("f");
  EXPECT_EQ(FsPluginPutFile(*plugin, host, copy, path, taken), kDone) << "without a further question";
  EXPECT_EQ(Contents("far\\f"), "edited");
  Make("far\\f", "edited by others");
  for (const auto& [answer, end] : {std::pair(kNo, kSkipped), {kYes, kDone}}) {
    host.Answer(answer);
    EXPECT_EQ(FsPluginPutFile(*plugin, host, copy, path, taken), end);
    EXPECT_EQ(host.Questions().back().text, FormatText(text::kRemoteFileChanged, path));
    EXPECT_EQ(Contents("far\\f"), end == kDone ? "edited" : "edited by others");
  }
}

TEST_F(Plugins, AFailureIsToldWithTheReasonThatThePluginHasLogged) {
  CatchCallbacks();
  Make("far\\f", "old");
  sample->FsPutFile = [](const char*, char*, std::int32_t) -> std::int32_t {
    callbacks.log(callbacks.number, FS_LOG_ERROR, "quota exceeded");
    return FS_FILE_WRITE_ERROR;
  };
  FileData taken = Listed("f");
  host.Answer(kOk);
  EXPECT_EQ(FsPluginPutFile(*plugin, host, Make("near\\f", "new"), kFar + "\\f", taken), kFailed);
  EXPECT_EQ(host.Questions().back().text, "Error uploading file!\n" + At("near\\f") + "\rquota exceeded");
  EXPECT_EQ(plugin->WithReason("later"), "later");
}

TEST_F(Plugins, WhatOthersSaveDuringTheQuestionIsAskedAboutOnceMore) {
  const std::function<CopyResult()> ways[] = {[&] { return Upload("f"); }, [&] { return Download("f"); },
                                              [&] { return Copy("other", kFar + "\\f"); }};
  for (const char* target : {"far\\f", "near\\f", "far\\f"}) {
    const auto& bring = ways[calls.size()];
    calls.push_back(target);
    Make("near\\f", "new");
    Make("far\\f", "new");
    Make("far\\other", "new");
    for (const int last : {kSkip, kOverwrite}) {
      Make(target, "old");
      Start();
      host.meanwhile = [&] { Make(target, "saved by others"); };
      host.Answer(kOverwriteAll).Answer(last);
      EXPECT_EQ(bring(), last == kSkip ? kSkipped : kDone);
      EXPECT_EQ(Contents(target), last == kSkip ? "saved by others" : "new");
      EXPECT_EQ(host.AnswersLeft(), 0);
    }
  }
}

TEST_F(Plugins, NothingIsFetchedToWhereADriveWasRemovedDuringTheQuestion) {
  const SmallVolume volume(MakeFolder("near"), "size=1m");
  if (!volume.Mounted()) GTEST_SKIP() << "cannot mount here";
  Make("near\\f", "old");
  Make("far\\f", "new");
  Start();
  host.meanwhile = [&] { ASSERT_EQ(std::system(("umount -l '" + HostAt("near") + "'").c_str()), 0); };
  host.Answer(kOverwrite).Answer(kOk);
  EXPECT_EQ(Download("f"), kStopped);
  EXPECT_FALSE(PathExists(At("near\\f")));
}

TEST_F(Plugins, TwoSourcesForOneTargetAreAskedAboutInAnyCase) {
  Make("far\\a", "first");
  Make("far\\b", "second");
  Start(OperationKind::Move, overwrite::kAll);
  PluginDownload download(*plugin, *operation);
  EXPECT_EQ(download.Download(kFar + "\\a", Listed("a"), At("near"), "x"), kDone);
  host.Answer(kSkip);
  EXPECT_EQ(download.Download(kFar + "\\b", Listed("b"), At("near"), "x"), kSkipped);
  EXPECT_EQ(Contents("near\\x") + Contents("far\\b"), "firstsecond");
}

TEST_F(Plugins, ADownloadThatGoesWrongLeavesTheOldFile) {
  Make("far\\f", "the new one");
  Make("near\\f", "old");
  const decltype(&FsGetFile) faults[] = {
      [](const char*, char* local, std::int32_t, const TFsRemoteInfo*) -> std::int32_t {
        return std::ofstream(local) << "th", FS_FILE_READ_ERROR;
      },
      [](const char*, char* local, std::int32_t, const TFsRemoteInfo*) -> std::int32_t {
        std::ofstream(local) << "th";
        throw 1;
      },
      GetCut,
      [](const char*, char*, std::int32_t, const TFsRemoteInfo*) -> std::int32_t { return FS_FILE_OK; },
      [](const char*, char*, std::int32_t, const TFsRemoteInfo*) -> std::int32_t { return -1; }};
  for (const auto fault : faults) {
    sample->FsGetFile = fault;
    host.Answer(kOverwrite);
    EXPECT_EQ(Download("f"), kFailed);
    EXPECT_EQ(Tree("near") + Contents("near\\f"), "fold");
  }
}

TEST_F(Plugins, AShortDownloadIsCutUnlessTheFileHasShrunkOrIsText) {
  Make("far\\f.txt", "a\r\n");
  const FileData entry = Listed("f.txt");
  const auto get = [&] { return plugin->Get(kFar + "\\f.txt", entry, At("near\\f"), {.overwrite = true}); };
  sample->FsGetFile = GetCut;
  for (const auto& [masks, result] : {std::pair("*.c *.txt", FileResult::Done), {"*.c", FileResult::Cut}}) {
    ChangeSettingsUnsaved(
        [masks = masks](Settings& settings) { settings.transferMode = "X", settings.ascii = masks; });
    EXPECT_EQ(get(), result);
  }
  ChangeSettingsUnsaved([](Settings& settings) { settings = {}; });
  EXPECT_EQ(get(), FileResult::Cut);
  Make("far\\f.txt", "ab");
  EXPECT_EQ(get(), FileResult::Done);
}

TEST_F(Plugins, TheFirstCutFileEndsAMove) {
  sample->FsGetFile = GetCut;
  for (const std::string tree : {"new", "over"}) {
    for (const char* name : {"\\a", "\\b"}) {
      Make("far\\" + tree + name, "whole");
      Make("near\\over" + std::string(name), "old");
    }
    Start(OperationKind::Move, overwrite::kAll);
    host.Answer(kOk);
    EXPECT_EQ(Download(tree), kStopped);
    EXPECT_EQ(Contents("far\\" + tree + "\\" + Tree("far\\" + tree)), "whole");
    EXPECT_EQ(Contents("near\\" + tree + "\\" + std::string(NameOf(host.Questions().back().text))), "wh");
  }
  EXPECT_EQ(Contents("near\\over\\a") + Contents("near\\over\\b"), "oldold");
}

TEST_F(Plugins, TheOnlyCopyOfAMovedFileIsKept) {
  Make("near\\f", "old");
  sample->FsGetFile = [](const char* remote, char* local, std::int32_t flags,
                         const TFsRemoteInfo* info) -> std::int32_t {
    honest.FsGetFile(remote, local, flags, info);
    throw 1;
  };
  Start(OperationKind::Move, overwrite::kAll);
  for (const std::int64_t size : {std::int64_t{3}, std::int64_t{kSizeUnknown}}) {
    Make("far\\f", "new");
    host.Answer(kOk);
    EXPECT_EQ(PluginDownload(*plugin, *operation)
                  .Download(kFar + "\\f", {.Name = "f", .Size = size}, At("near"), "f"),
              kFailed);
    EXPECT_EQ(Contents("near\\" + std::string(NameOf(host.Questions().back().text))), "new");
  }
}

TEST_F(Plugins, ACallThatHangsIsLeftAfterACancel) {
  static std::binary_semaphore entered(0), released(0);
  static std::int32_t lateAnswer;
  CatchCallbacks();
  Make("far\\f");
  const FileData entry = Listed("f");
  sample->FsGetFile = [](const char*, char*, std::int32_t, const TFsRemoteInfo*) -> std::int32_t {
    entered.release();
    released.acquire();
    lateAnswer = callbacks.progress(callbacks.number, "a", "b", 50);
    return FS_FILE_OK;
  };
  sample->FsStatusInfo = [](const char*, std::int32_t end, std::int32_t) {
    calls.push_back(end ? "end" : "start");
  };
  auto hanging = std::async([&] {
    const StatusFrame status(*plugin, kFar, FS_OP_GET_ONE);
    return plugin->Get(kFar + "\\f", entry, At("near\\f"), {});
  });
  entered.acquire();
  progress->Cancel();
  EXPECT_EQ(hanging.get(), FileResult::Aborted);

  Start();  // the first Progress is gone
  auto waiting = std::async([&] { return plugin->List(kFar).has_value(); });
  EXPECT_EQ(waiting.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  released.release();
  EXPECT_TRUE(waiting.get());
  EXPECT_EQ(lateAnswer, 1);
  EXPECT_EQ(calls, (std::vector<std::string>{"start", "end"}));
}

TEST_F(Plugins, NamesThatAddressOtherEntriesAreNeverDeleted) {
  Make("far\\t\\f");
  Make("far\\kept");
  const FileData folder = Listed("t");
  static std::vector<std::string> lies;
  sample->FsFindFirst = [](const char* path, FsFindData* entry) {
    if (std::string_view(path) == "\\t") lies = {"..", "", "..\\kept"};
    return honest.FsFindFirst(path, entry);
  };
  sample->FsFindNext = [](FsHandle, FsFindData* entry) -> FsBool {
    if (lies.empty()) return false;
    std::strcpy(entry->name, lies.back().c_str());
    return lies.pop_back(), true;
  };
  host.Answer(kOk);
  EXPECT_EQ(PluginDelete(*plugin, host, 0).Delete(kFar + "\\t", folder), kSkipped);
  EXPECT_EQ(host.Questions().back().text, FormatText(text::kFolderNotDeleted, kFar + "\\t"));
  EXPECT_EQ(Tree("far"), "kept t");
}

TEST_F(Plugins, ATreeThatContainsItselfEnds) {
  MakeFolder("far\\loop");
  sample->FsFindFirst = [](const char*, FsFindData* entry) { return honest.FsFindFirst("\\", entry); };
  EXPECT_EQ(Download("loop"), kFailed);
}

TEST_F(Plugins, AFileThatHasChangedSinceItWasListedIsNotDeleted) {
  Make("far\\f", "as listed");
  const FileData listed = Listed("f");
  Make("far\\f", "somebody else's text");
  host.Answer(buttons::SkipCancel::kSkip);
  EXPECT_EQ(PluginDelete(*plugin, host, 0).Delete(kFar + "\\f", listed), kSkipped);
  EXPECT_EQ(Contents("far\\f"), "somebody else's text");
}

TEST_F(Plugins, ASkippedFileKeepsItsFoldersWithoutAnotherWord) {
  Make("far\\t\\sub\\locked");
  Make("far\\t\\other");
  sample->FsDeleteFile = [](const char* path) -> FsBool {
    return !std::strstr(path, "locked") && honest.FsDeleteFile(path);
  };
  host.Answer(buttons::SkipRetryAbort::kRetry).Answer(buttons::SkipRetryAbort::kSkip);
  EXPECT_EQ(Delete("t"), kSkipped);
  EXPECT_EQ(Tree("far"), "t t/sub t/sub/locked");
}

TEST_F(Plugins, NothingIsCopiedOntoOrIntoItselfUnderAnyName) {
  CatchCallbacks();
  Make("far\\t\\f", "x");
  for (const std::string& root : {kFar, std::string("\\\\\\twin")}) {
    Start(OperationKind::Move, overwrite::kAll);
    EXPECT_EQ(Copy("t", root + "\\t"), kDone);
    host.Answer(kOk).Answer(kOk);
    EXPECT_EQ(Copy("t", root + "\\t\\in"), kStopped);
    Start();
    EXPECT_EQ(Copy("t", root + "\\t"), kStopped);
    EXPECT_EQ(Tree("far"), "t t/f");
  }
  EXPECT_EQ(Copy("t", kFar + "\\new\\t2"), kDone);
  EXPECT_EQ(Contents("far\\new\\t2\\f"), "x");
}

TEST_F(Plugins, AMoveToAnotherPluginDeletesOnlyWhatHasArrived) {
  SamplePlugin second(At(), "second");
  Make("far\\t\\sub\\a", "one");
  Make("far\\t\\lost", "two");
  Make("far\\t\\lost2", "two");
  Make("second\\t\\lost2", "the old one");
  Make("far\\t\\short", "three");
  Make("far\\t\\cut", "four");
  static std::string edited;
  edited = HostPath(Make("far\\t\\edited", "five"));
  static decltype(&FsPutFile) put;
  put = second->FsPutFile;
  second->FsPutFile = [](const char* local, char* remote, std::int32_t flags) -> std::int32_t {
    if (std::strstr(remote, "edited")) std::ofstream(edited) << "meanwhile";
    if (std::strstr(remote, "cut")) {
      const std::string part = local + std::string("2");
      std::ofstream(part) << "fo";
      return put(part.c_str(), remote, flags);
    }
    return std::strstr(remote, "lost") ? FS_FILE_OK : put(local, remote, flags);
  };
  sample->FsGetFile = [](const char* remote, char* local, std::int32_t flags,
                         const TFsRemoteInfo* info) -> std::int32_t {
    return std::strstr(remote, "short") ? (std::ofstream(local) << "th", FS_FILE_OK)
                                        : honest.FsGetFile(remote, local, flags, info);
  };
  Start(OperationKind::Move, overwrite::kAll);
  EXPECT_EQ(Copy("t", "\\\\\\second\\t"), kFailed);
  EXPECT_EQ(Tree("far"), "t t/cut t/edited t/lost t/lost2 t/short");
  EXPECT_EQ(Contents("second\\t\\sub\\a"), "one");
}

TEST_F(Plugins, AMoveBetweenTwoViewsOfOneStoreKeepsTheFile) {
  fs::create_directory_symlink(HostAt("far"), HostAt("second"));
  const SamplePlugin second(At(), "second");
  Make("far\\f", "only");
  Start(OperationKind::Move, overwrite::kAll);
  EXPECT_EQ(Copy("f", "\\\\\\second\\f"), kFailed);
  EXPECT_EQ(Contents("far\\f"), "only");
}

TEST_F(Plugins, AMoveToAnotherPluginKeepsWhatItCannotListFetchOrDelete) {
  const SamplePlugin second(At(), "second");
  Make("far\\t\\shut\\f");
  Make("far\\t\\part", "whole");
  Make("far\\f");
  sample->FsFindFirst = [](const char* path, FsFindData* entry) {
    return std::strstr(path, "shut") ? FS_INVALID_HANDLE : honest.FsFindFirst(path, entry);
  };
  sample->FsGetFile = [](const char*, char* local, std::int32_t, const TFsRemoteInfo*) -> std::int32_t {
    return std::ofstream(local) << "wh", FS_FILE_EXISTS_RESUME;
  };
  Start(OperationKind::Move, overwrite::kAll);
  EXPECT_EQ(Copy("t", "\\\\\\second\\t"), kFailed);
  sample->FsGetFile = honest.FsGetFile;
  sample->FsDeleteFile = nullptr;
  EXPECT_EQ(Copy("f", "\\\\\\second\\f"), kFailed);
  EXPECT_EQ(Tree("far"), "f t t/part t/shut t/shut/f");
  EXPECT_EQ(Tree("second"), "f t t/shut");
}

TEST_F(Plugins, TheStatusEndsAlsoAfterACancel) {
  sample->FsStatusInfo = [](const char* folder, std::int32_t end, std::int32_t operation) {
    calls.push_back(folder + (" " + std::to_string(end)) + " " + std::to_string(operation));
  };
  {
    const StatusFrame status(*plugin, kFar + "\\a\\", FS_OP_DELETE);
    progress->Cancel();
  }
  EXPECT_EQ(calls, (std::vector<std::string>{"\\a 0 8", "\\a 1 8"}));
}

TEST_F(Plugins, DisconnectsTheLongestRootThatHoldsThePath) {
  CatchCallbacks();
  sample->FsDisconnect = [](const char* root) { return calls.push_back(root), 1; };
  for (const char* line : {"CONNECT \\srv\\", "CONNECT srv2", "CONNECT srv2", "CONNECT \\srv\\in", "C"})
    callbacks.log(callbacks.number, FS_LOG_CONNECT, line);
  callbacks.log(9999, FS_LOG_CONNECT, "CONNECT \\unknown");
  callbacks.log(callbacks.number, FS_LOG_DETAILS, nullptr);
  EXPECT_EQ(callbacks.progress(callbacks.number, nullptr, nullptr, 5), 0);
  EXPECT_FALSE(callbacks.request(callbacks.number, FS_ASK_OK, nullptr, nullptr, nullptr, 0));

  for (const char* path : {"srv2\\x", "srv\\in\\x", "srv\\inner", "srv2"})
    DisconnectFsPluginPath("\\\\\\twin\\" + std::string(path), *progress, &host);
  EXPECT_EQ(calls, (std::vector<std::string>{"srv2", "\\srv\\in", "\\srv", ""}));
  EXPECT_FALSE(AnyFsPluginConnected());
}

TEST_F(Plugins, TheModeIsSentWhenItHasChanged) {
  sample->FsExecuteFile = [](void*, char*, const char* verb) { return calls.push_back(verb), 0; };
  SendFsTransferMode(*progress, &host);
  ChangeSettingsUnsaved([](Settings& settings) { settings.transferMode = "X", settings.ascii = "*.txt"; });
  SendFsTransferMode(*progress, &host);
  Start();
  ChangeSettingsUnsaved([](Settings& settings) { settings = {}; });
  EXPECT_EQ(calls, std::vector<std::string>{"MODE X*.txt"});
}

TEST_F(Plugins, AVerbMayLeadElsewhereOrThrow) {
  static const char* answer;
  sample->FsExecuteFile = [](void*, char* remote, const char*) -> std::int32_t {
    if (!answer) throw 1;
    return std::strcpy(remote, answer), FS_EXECUTE_GO_TO;
  };
  const std::pair<const char*, std::string> cases[] = {{"sub", kFar + "\\sub"},
                                                       {"\\a\\..\\..\\b\\", kFar + "\\b"},
                                                       {"/usr", ProgramPath("/usr")},
                                                       {"d:\\x", "d:\\x"}};
  for (const auto& [returned, place] : cases)
    EXPECT_EQ((answer = returned, plugin->Execute(kFar + "\\f", "open").path), place);
  answer = nullptr;
  host.Answer(kOk);
  EXPECT_EQ(plugin->Execute(kFar, "open").result, FS_EXECUTE_ERROR);
}

TEST_F(Plugins, HalfAChangeNeedsTheOtherHalf) {
  ASSERT_EQ(SetMode(Make("far\\f"), 0620), 0);
  EXPECT_TRUE(ChangeMode(*plugin, kFar + "\\f", Listed("f"), 0704, 0020));
  EXPECT_EQ(Listed("f").UnixMode & 0777, 0724);
  EXPECT_FALSE(ChangeMode(*plugin, kFar + "\\f", {.Name = "f"}, 0704, 0020));

  sample->FsSetAttr = [](const char*, std::int32_t) { return 1; };
  sample->FsSetTime = [](const char*, const FsTime*, const FsTime*, const FsTime* time) {
    const std::int64_t ticks = std::int64_t{time->high} << 32 | time->low;
    return calls.push_back(
               DosTimeToDigits(FileTimeToPacked((ticks - FS_SECONDS_TO_1970 * FS_TICKS_PER_SECOND) * 100))),
           1;
  };
  const DosTime chosen = PackDosTime({2021, 2, 3, 4, 5, 6});
  for (const DosTime old : {PackDosTime({2000, 1, 1, 10, 0, 0}), kNoDate})
    for (const bool date : {true, false})
      ChangeAttributes(*plugin, kFar + "\\f", {.DateTime = old},
                       {.date = date, .time = !date, .dateTime = chosen});
  EXPECT_EQ(calls, (std::vector<std::string>{"20210203100000", "20000101040506", "20210203000000"}));
}

TEST_F(Plugins, AFileThatCannotBeFetchedIsNoHit) {
  Make("far\\with.txt", "needle");
  Make("far\\sub\\without.txt", "hay");
  Make("far\\sub\\broken.txt", "hay");
  Make("far\\other.doc", "hay");
  sample->FsGetFile = [](const char* remote, char* local, std::int32_t flags,
                         const TFsRemoteInfo* info) -> std::int32_t {
    calls.push_back(remote);
    const std::int32_t result = honest.FsGetFile(remote, local, flags, info);
    return std::strstr(remote, "broken") ? FS_FILE_READ_ERROR : result;
  };
  TMatchFile matcher(SearchOptions{.searchFor = "*.txt", .text = "needle"});
  matcher.NotContaining = true;
  std::string hits;
  EXPECT_TRUE(
      SearchInFsPlugin({kFar, {}, matcher, [&](FileData hit) { hits += hit.Name; }}, *progress, &host));
  EXPECT_EQ(hits, kFar + "\\sub\\without.txt");
  EXPECT_EQ(calls.size(), 3u);
}

}  // namespace
}  // namespace fsplugin

#include "panels/refresh.h"

#include <gtest/gtest.h>

#include "panels/model/shell_place.h"
#include "panels/test_support.h"
#include "platform/files/links.h"

namespace {

struct AfterAChange : PrivateFolders {};

TEST_F(AfterAChange, APanelKnowsWhetherItShowsIt) {
  MakeFolder("w\\real\\below");
  MakeFolder("other");
  ASSERT_EQ(MakeLink("w/real", At("link")), 0);
  const auto folder = [&](std::string_view name) { return Location{.path = At(name) + "\\"}; };
  const Location server{.path = "0:/pub/", .url = "ftp://me@host/pub/"};
  const struct {
    const char* what;
    ShownPlace shown;
    Location changed;
    bool shows;
  } cases[] = {
      {"the same folder", {folder("w\\real")}, folder("w\\real"), true},
      {"the same folder through a link", {folder("link")}, folder("w\\real"), true},
      {"another folder", {folder("other")}, folder("w\\real"), false},
      {"a folder below, which may be gone", {folder("w\\real\\below")}, folder("w\\real"), true},
      {"a folder above", {folder("w")}, folder("w\\real"), false},
      {"a branch view above", {.place = folder("w"), .branch = true}, folder("w\\real"), true},
      {"a tree", {.place = folder("other"), .tree = true}, folder("w\\real"), true},
      {"the desktop", {ShellPlace(shell_folder::kDesktop)}, folder("w\\real"), true},
      {"an archive in the folder", {InArchive(At("w\\real\\a.zip"), "x")}, folder("w\\real"), true},
      {"the folder of an archive", {folder("w\\real")}, InArchive(At("w\\real\\a.zip"), "x"), true},
      {"another folder of the same server", {server}, {.path = "0:/", .url = "ftp://me@host/"}, true},
      {"another server", {server}, {.path = "1:/", .url = "ftp://me@other/"}, false},
      {"a folder of the disk beside a server", {folder("other")}, server, false},
      {"another folder of the same plug-in",
       {{.path = "\\\\\\sample\\a\\"}},
       {.path = "\\\\\\sample\\b"},
       true},
      {"nothing", {}, folder("w\\real"), false},
  };
  for (const auto& c : cases) EXPECT_EQ(ShowsChange(c.shown, c.changed), c.shows) << c.what;
}

}  // namespace

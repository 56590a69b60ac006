#include "remote/connections/ui/connection_place.h"
#include "remote/ftp_store_test_support.h"
#include "tools/rename/rename_run.h"
#include "tools/test_support.h"

namespace tools {
namespace {

using RenamingOnServer = ToolTest;

TEST_F(RenamingOnServer, AServerThatIgnoresCaseLosesNoFile) {
  remote::FtpStore store;
  store.manners.ignoresCase = true;
  store.Write("/a", "a");
  store.Write("/readme", "old");
  store.before = [](remote::ScriptedFtp::Turn& turn) {
    return turn.Is("MDTM") && (turn.control.Say("500 what?"), true);
  };
  const remote::ConnectionPtr connection = remote::FillSlot(remote::MakeTransport(store.Login()));
  ASSERT_EQ(remote::ConnectionUse(connection, progress, host)->Connect(), remote::ConnectResult::Connected);
  AddPlaceProvider(remote::MakeConnectionPlace());
  const Location place = connection->PlaceOf("/");
  host.AnswerAlways(kOk);
  for (const char* name : {"a", "readme"}) {
    std::vector<RenameRow> rows{{{.Name = place.PathOf(name)}}};
    UndoList undo;
    RunRenames(place, rows, {}, RenameRule({.name = "README"}), undo, host, progress);
  }
  EXPECT_EQ(store.Names("/"), (std::vector<std::string>{"README", "a"}));
  EXPECT_EQ(store.Contents("/README"), "old");
  ForgetPlaceProviders();
  remote::FreeSlot(*connection);
}

}  // namespace
}  // namespace tools

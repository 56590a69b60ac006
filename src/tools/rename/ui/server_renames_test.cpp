#include "remote/connections/ui/connection_place.h"
#include "remote/ftp_store_test_support.h"
#include "tools/rename/rename_run.h"
#include "tools/test_support.h"

namespace tools {
namespace {

class RenamingOnServer : public ToolTest {
 protected:
  RenamingOnServer() { AddPlaceProvider(remote::MakeConnectionPlace()); }
  ~RenamingOnServer() override {
    ForgetPlaceProviders();
    remote::FreeSlot(*connection_);
  }

  void Rename(std::initializer_list<const char*> names, const char* mask) {
    if (!connection_) connection_ = remote::FillSlot(remote::MakeTransport(store.Login()));
    ASSERT_TRUE(remote::ConnectionUse(connection_, progress, host)->StayConnected());
    const Location place = connection_->PlaceOf("/");
    std::vector<RenameRow> rows;
    for (const char* name : names) rows.push_back({{.Name = place.PathOf(name)}});
    UndoList undo;
    RunRenames(place, rows, {}, RenameRule({.name = mask}), undo, host, progress);
  }

  remote::FtpStore store;

 private:
  remote::ConnectionPtr connection_;
};

TEST_F(RenamingOnServer, AServerThatIgnoresCaseLosesNoFile) {
  store.manners.ignoresCase = true;
  store.Write("/a", "a");
  store.Write("/readme", "old");
  store.before = [](remote::ScriptedFtp::Turn& turn) {
    return turn.Is("MDTM") && (turn.control.Say("500 what?"), true);
  };
  host.AnswerAlways(kOk);
  for (const char* name : {"a", "readme"}) Rename({name}, "README");
  EXPECT_EQ(store.Names("/"), (std::vector<std::string>{"README", "a"}));
  EXPECT_EQ(store.Contents("/README"), "old");
}

// The server has done one of the cut renames, and not the other.
TEST_F(RenamingOnServer, ACutConnectionLeavesNoTemporaryName) {
  for (const char* name : {"3", "1", "2"}) store.Write(std::string("/") + name, name);
  std::string from;
  int cuts = 0;
  store.before = [&](remote::ScriptedFtp::Turn& turn) {
    if (turn.Is("RNFR")) from = "/" + turn.command.substr(5);
    if (!turn.Is("RNTO") || ++cuts > 2) return false;
    if (cuts == 1) {
      store.Write("/" + turn.command.substr(5), store.Contents(from));
      store.Remove(from);
    }
    turn.control.Close();
    return true;
  };
  Rename({"3", "1", "2"}, "[C]");
  store.before = {};
  ASSERT_EQ(store.Names("/"), (std::vector<std::string>{"1", "2", "3"}));
  EXPECT_EQ(store.Contents("/1") + store.Contents("/2") + store.Contents("/3"), "312");
}

}  // namespace
}  // namespace tools

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include "foundation/settings.h"
#include "foundation/ui/dialog.h"
#include "foundation/work/operation_host.h"
#include "platform/files/contents.h"
#include "platform/test_support.h"
#include "remote/ui/connect_dialogs.h"
#include "remote/ui/server_type_dialog.h"

namespace remote {
namespace {

class RemoteDialogs : public PrivateFolders {
 protected:
  RemoteDialogs() { main.show(); }
  // What the user does once the next dialog is there.
  void Then(std::function<void()> act) { QTimer::singleShot(0, qApp, std::move(act)); }
  template <class Widget>
  Widget& The(const char* name) {
    return *TopmostDialog(&main)->findChild<Widget*>(name);
  }
  void End(int result) { static_cast<Dialog*>(TopmostDialog(&main))->End(result); }
  QWidget main;
};

TEST_F(RemoteDialogs, QuickConnectDefinesAFirewallAndKeepsNoPassword) {
  QuickConnect question{.firewall = 1};
  Then([&] {
    QTest::keyClicks(&The<QComboBox>("Edit1"), "ftp://me:secret@host/pub");
    EXPECT_FALSE(The<QCheckBox>("CheckBox1").isChecked());
    Then([&] {
      The<QLineEdit>("id_Change_Host").setText("gw:21");
      The<QLineEdit>("id_Change_Pass").setText("secret");
      End(kOk);
    });
    End(kOk);  // with "Define new" selected
    EXPECT_EQ(The<QComboBox>("FireWallCombo").currentText(), "1 (gw:21)");
    End(kOk);
  });
  EXPECT_EQ(ShowQuickConnectDialog(&main, question), kOk);
  EXPECT_EQ(question.address, "ftp://me:secret@host/pub");
  EXPECT_EQ(LoadFirewallSettings(question.firewall, FirewallFor::Ftp).password, "secret");
  EXPECT_EQ(FtpSettings().Get("OldConnections", "0"), "ftp://me@host/pub");
  std::string stored;
  ASSERT_EQ(ReadContents(FtpSettings().Path(), stored), 0);
  EXPECT_EQ(stored.find("secret"), stored.npos);
}

TEST_F(RemoteDialogs, ANewServerTypeIsPreviewedAndSavedWithoutGaps) {
  DefinedServerType type{std::string(kDefineNewType)};
  Then([&] {
    The<QLineEdit>("id_defstring1").setText("SSSS n*");
    The<QPlainTextEdit>("id_defstring2plus").setPlainText("\n n*");
    EXPECT_EQ(The<QLabel>("id_filename").text(), "a b");
    EXPECT_EQ(The<QLabel>("id_filesize").text(), "123");
    Then([&] {
      The<QLineEdit>("InputLine").setText("mine");
      End(kOk);
    });
    End(kOk);
  });
  EXPECT_TRUE(ShowServerTypeDialog(&main, type, {.raw = " 123 a b\r\n"}));
  EXPECT_EQ(type, (DefinedServerType{"mine", {"SSSS n*", "-n*"}}));
  EXPECT_EQ(LoadServerType("mine"), type);
}

}  // namespace
}  // namespace remote

// For tests only: an FTP server that keeps its files in memory and has the manners of real servers.
//
//   TEST_F(OnStore, AFileThatWasReplacedMeanwhileStays) {
//     store.manners.hidesDotFiles = true;
//     store.Write("/pub/a", "old");
//     RemoteFolder folder(Connect(), "/pub");
//     const FileData listed = folder.List()->entries.at(0);
//     store.before = [&](ScriptedFtp::Turn& turn) {  // what happens meanwhile
//       if (turn.Is("DELE")) store.Write("/pub/a", "newer");
//       return false;
//     };
//
// Paths and names are the server's bytes, from the store's own root.
#pragma once

#include <atomic>
#include <ctime>
#include <deque>
#include <list>
#include <map>
#include <memory>
#include <optional>

#include "fileops/test_support.h"
#include "remote/connections/slots.h"
#include "remote/test_support.h"

namespace remote {

class FtpStore {
 public:
  struct Manners {
    bool hidesDotFiles = false;              // but for LIST -la
    bool listsDots = true;                   // "." and "..", for LIST -la; pyftpdlib never does
    bool knowsMlsd = true;                   // which refuses what may not be read
    bool namesMlsd = false;                  // in its answer to FEAT
    std::size_t mostEntries = SIZE_MAX;      // of a listing, which then ends with "226-Output truncated"
    std::size_t keepsQuietAfter = SIZE_MAX;  // so many lines of LIST and STAT; MLSD lists all
    std::optional<std::size_t> cutsListing;  // so many lines of one LIST come, and it ends as if whole; once
    bool cutsEachListing = false;            // not only the next one
    bool listsByStatus = true;               // STAT
    bool knowsMlst = false;                  // which tells a folder from another of its name
    std::string unreadable = "226 done";     // the end of the empty listing of a folder that may not be read
    bool ignoresCase = false;
    bool decomposes = false;                  // stores accents apart from their letters, as Macs do
    bool dropsFinalDots = false;              // and blanks, as Windows does
    bool linksAsFolders = false;              // lists links as what they lead to
    bool optionsMayBeNames = false;           // "LIST -la" lists the entry "-la" where there is one
    bool doublesQuotes = true;                // in the answer to PWD
    double hoursEast = 0;                     // of UTC, in the times of LIST; MDTM and MLSD tell UTC
    std::string loginFolder = "";             // where a connection begins; "" is the root
    std::optional<std::size_t> hangsUpAfter;  // so many bytes of one file, up or down; once
  };
  Manners manners;  // change it between commands, or in `before`
  // Sees each command first; true: it has answered. It also sees the QUIT after the test's body, when the
  // variables there are gone.
  std::function<bool(ScriptedFtp::Turn&)> before;

  FtpStore();
  ~FtpStore();
  FtpStore(const FtpStore&) = delete;

  // Another login at a port of its own, which sees `root` as "/". Any name and password will do.
  ConnectionSettings Login(const std::string& root = "/");
  std::vector<std::string> Commands() const;  // of all logins
  std::ptrdiff_t Count(std::string_view beginning) const;

  // Folders on the way are made. A file that stands there is replaced.
  void Write(std::string_view path, std::string_view contents, std::time_t time = std::time(nullptr));
  void MakeFolder(std::string_view path, bool readable = true, std::time_t time = std::time(nullptr));
  void Link(std::string_view path, std::string_view target);
  void HardLink(std::string_view path, std::string_view target);
  void Remove(std::string_view path);  // with all that is in it
  bool Exists(std::string_view path) const;
  std::string Contents(std::string_view path) const;  // a missing file fails the test
  std::vector<std::string> Names(std::string_view folder) const;

 private:
  struct Node;
  struct Place {  // where a path leads, and what is there
    Node* folder = nullptr;
    std::string name;
    Node* node = nullptr;
  };
  class Session;

  Place Look(std::string_view path, bool follow) const;
  Place LookOrMakeFolders(std::string_view path);
  std::string Spelt(std::string_view name) const;  // as it is stored
  bool Same(std::string_view a, std::string_view b) const;
  enum class Form { Lines, Names, Facts };
  std::string List(const Node& folder, bool all, Form form, bool& cut) const;

  mutable std::recursive_mutex mutex_;
  static std::shared_ptr<Node> NewFolder();
  void Fill(std::string_view path, std::string_view contents);  // keeps the file that stands there
  std::shared_ptr<Node> root_;
  std::vector<std::string> commands_;
  std::list<ScriptedPeer> doors_;
};

// Connections in slots, to a store or to any other server, and the host that answers their questions.
class OnStore : public PrivateFolders {
  // Steady time, and what a test lets pass. The servers' threads read it, so it begins before them and ends
  // after.
  struct Clock {
    Clock();
    ~Clock();
    std::atomic<std::int64_t> ahead = 0;
  } clock_;

 protected:
  ~OnStore() override;
  TProtoFtp& Connect(const ConnectionSettings& settings);
  TProtoFtp& Connect() { return Connect(store.Login()); }
  void LetTimePass(std::int64_t ms) { clock_.ahead += ms; }  // for what holds only so long

  FtpStore store;
  Progress progress;
  ScriptedHost host;
  std::deque<ConnectionUse> uses;  // clear it before a server that a test has made ends
};

}  // namespace remote

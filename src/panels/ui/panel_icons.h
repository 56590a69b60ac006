// The pictures of entries in both panels. Picture never waits: it gives a standard icon until the one of the
// file type or the file is found, and Changed says when to paint again.
#pragma once

#include <QIcon>
#include <QImage>
#include <QObject>
#include <QPixmap>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "panels/drawing/file_icon.h"
#include "panels/model/side.h"

class IconLoader;
struct LoadedIcon;

struct EntryPlace {
  Side side = kRight;
  std::uint32_t listing = 0;
  int row = 0;
  std::string_view folder;  // with a final delimiter
  IconPlace kind;
};

// The icon that a plug-in gives one of its entries. IconLoader asks for it in its worker.
struct PluginIcon {
  std::string name;  // entries with the same one share their picture
  QImage picture;    // null: it has none
};
using AskPluginIcon =
    std::function<PluginIcon(const std::string& path, bool small, const std::stop_token& stop)>;

class PanelIcons : public QObject {
  Q_OBJECT

 public:
  static PanelIcons& Instance();  // lives as long as the application
  ~PanelIcons() override;

  QPixmap Picture(tfileitem& item, const EntryPlace& place, int size, qreal scale);
  void Forget();   // after a change of the settings or the theme
  void Collect();  // takes what the loader found: the handler of UM_ICONREADY
  void SetPlugins(AskPluginIcon ask) { askPlugin_ = std::move(ask); }

 Q_SIGNALS:
  void Changed();

 private:
  struct Shown {
    QIcon icon;
    QPixmap drawn;
    int size = 0;
    std::string wanted = {};  // the path, while the icon of this file is still to be found
  };
  // Of the folder of a plug-in that one side shows.
  struct PluginPictures {
    std::string folder;
    std::unordered_map<std::string, Shown> byName;
    std::unordered_map<std::string, Shown*> byPath;  // null: the plug-in has none
  };
  explicit PanelIcons(QObject* parent);
  std::uint32_t KeyOf(const tfileitem& item, const EntryPlace& place, int size);
  std::uint32_t Add(const std::string& name, const QIcon& icon);
  std::uint32_t AddOwn(const IconChoice& choice, const std::string& path, int size);
  Shown& OwnPicture(tfileitem& item, const EntryPlace& place, int size);
  Shown* PluginPicture(const tfileitem& item, const EntryPlace& place, int size);
  void TakePluginIcon(const LoadedIcon& loaded);
  QIcon Standard(StandardIcon icon, int size) const;
  void FindType();
  void RequestOwn(const std::string& path, const EntryPlace& place, int size);

  std::vector<Shown> pictures_;  // by the lower bits of tfileitem::IconIndex
  std::unordered_map<std::string, std::uint32_t> keys_;
  // Keys of types that are still to be looked up, and the icons of those that have none.
  std::vector<std::pair<std::string, QIcon>> wantedTypes_;
  std::uint32_t generation_ = 1;
  std::shared_ptr<IconLoader> loader_;
  AskPluginIcon askPlugin_;
  PluginPictures ofPlugins_[2];
};

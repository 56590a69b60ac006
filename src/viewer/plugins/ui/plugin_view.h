// Shows the window of a plug-in, and passes commands and notifications between it and the viewer.
#pragma once

#include "viewer/plugins/plugin_host.h"
#include "viewer/views/ui/view.h"

namespace viewer {

// The parent that a plug-in gets for its window.
class PluginParent : public QWidget {
  Q_OBJECT
 public:
  using QWidget::QWidget;
  std::function<void(int code, int value)> OnNotify;
  Q_INVOKABLE void ListNotify(int code, int value) { OnNotify(code, value); }
};

class PluginView : public View {
 public:
  PluginView(QWidget* pane, Plugin plugin, const Look& look);
  ~PluginView() override;
  std::function<void(const Look& look)> OnLook;  // the plug-in has changed a switch
  std::function<void(const std::string& what)>
      OnFailure;  // an exception came out of it; it is not used again

  bool Load(const std::string& path, bool force);  // false: it declines the file
  void Enter(const std::function<void()>& call);   // calls the plug-in's functions

  void Release() override;
  bool Can(Action action) const override { return action != Action::FullScreen; }
  std::string Name() const override { return plugin_.name; }
  void Use(const Look& look) override;
  void GoToPercent(int percent) override { Send(LIST_GO_TO_PERCENT, percent); }
  void SelectAll() override { Send(LIST_SELECT_ALL); }
  void Copy() override { Send(LIST_COPY); }
  void Print(const std::string& path) override;
  void Find(const SearchRequest& request, bool next) override;

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  int ShowFlags(bool force = false) const {
    return MakePluginShowFlags(look_.wrap, look_.fit, look_.font, force);
  }
  void Send(int command, int parameter = 0);
  void Notified(int code, int value);

  const Plugin plugin_;
  Look look_;
  PluginParent* const parent_;
  QPointer<QWidget> window_;
};

}  // namespace viewer

// Short messages to the player, which wait for no answer. Main thread.
#pragma once

#include <deque>

#include "engine/frame/Life.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class Label;
}

namespace Qel::Quarvo {

// For AlertPanel: the name of an item that was tapped. It goes when another screen opens, which other messages outlast.
struct ItemNameOptions : AlertPanelOptions {
  using AlertPanelOptions::AlertPanelOptions;
};

// A short message; a new one replaces it. Touches go through it.
class AlertPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::AlertPanel;
  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  PanelLayer Layer() const override { return PanelLayer::Notices; }

  void Open(PanelParams options) override;  // AlertPanelOptions
  bool Says(const std::string& message) const;
  void Stay();  // shows the message for its full time again

 private:
  void Place() const;
  Engine::Routine CloseLater(const Panel* screen);  // earlier when `screen` is no longer the active one; null: never

  Engine::Ref<Engine::Label> _message;
  Engine::RunRef _closing;
};

// Messages that wait for each other at the upper edge. They outlive a change of scene.
class PopUpNotificationPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::PopUpNotificationPanel;
  ~PopUpNotificationPanel() override { _life.End(); }
  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  bool IsDestroyable() const override { return false; }
  PanelLayer Layer() const override { return PanelLayer::Notices; }

  void Open(PanelParams options) override;   // PopUpNotificationPanelOptions; a text like the last one is dropped
  void Close(bool bySystemButton) override;  // stays open while messages wait
  void AdjustForScreen() override;

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Play();
  void Show(const PopUpNotificationPanelOptions& message);

  std::deque<std::shared_ptr<PopUpNotificationPanelOptions>> _messages;  // the first is shown
  Engine::Life _life{false};                                             // one run: from the first message to the last
  bool _isTapped = false;
};

}  // namespace Qel::Quarvo

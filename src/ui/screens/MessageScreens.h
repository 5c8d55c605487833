// What the game asks or tells the player, over whatever is shown: DialogPanel and PopUpNotificationPanel, with the
// options of the same names. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "ui/screens/TemplatePanel.h"

namespace Qel::Quarvo {

class DialogScreen final : public TemplatePanel {
 public:
  DialogScreen() : TemplatePanel("UI/DialogScreen") {}

  PanelType Type() const override { return PanelType::DialogPanel; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }

 protected:
  void OnMade() override;
  void OnShow(const std::any& options) override;

 private:
  std::vector<Engine::Subscription> _buttons;
  std::function<void()> _onOk, _onCancel;
};

class NotificationScreen final : public TemplatePanel {
 public:
  NotificationScreen() : TemplatePanel("UI/NotificationScreen") {}

  PanelType Type() const override { return PanelType::PopUpNotificationPanel; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }
  bool PlayerCanMoveWhileOpen() const override { return true; }

 protected:
  void OnMade() override;
  void OnShow(const std::any& options) override;

 private:
  Engine::Routine GoLater();
  void Go();

  Engine::Subscription _click;
  std::function<void()> _onClick;
  Engine::Life _life{false};  // one message
};

}  // namespace Qel::Quarvo

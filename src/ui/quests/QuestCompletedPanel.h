// Lies over whatever is open when a task has been done, and shows what it has paid. The next task begins when it has
// closed. Main thread.
#pragma once

#include "engine/anim/Tween.h"
#include "engine/input/PressMoment.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/quests/QuestViewers.h"

namespace Qel::Quarvo {

class IServiceLocator;

class QuestCompletedPanel final : public Panel, public IPlayTestQuestCompletedPanel {
 public:
  explicit QuestCompletedPanel(IServiceLocator& container) : _container(container) {}

  static constexpr PanelType TYPE = PanelType::QuestCompletedPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }
  bool SystemBackButtonEnabled() const override { return !_opened.HasJustBeen(); }
  std::string TextForSocialSharing() const override;

  void Open(PanelParams options) override;  // QuestCompletedPanelOptions
  void Close(bool bySystemButton) override;
  void ClickCollect() override { PressPart("Collect"); }

 protected:
  void OnCreate() override;

 private:
  IServiceLocator& _container;
  QuestViewers _rewards;
  Engine::Tween _tween;
  Engine::PressMoment _opened;  // the next press may still be meant for the task before, and he has not read this one
};

}  // namespace Qel::Quarvo

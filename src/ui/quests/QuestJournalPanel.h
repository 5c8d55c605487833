// All tasks that the player has met: what he can do now, and below it what he has done. Main thread.
#pragma once

#include <vector>

#include "mechanics/quests/Quest.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class QuestBanner final : public Engine::Component {
 public:
  void Show(QuestPtr quest);  // a tap opens its description

 protected:
  void OnCreate() override;

 private:
  QuestPtr _quest;
  Engine::Subscription _clicks;
};

class QuestJournalPanel final : public Panel, public IPlayTestQuestJournalPanel {
 public:
  static constexpr PanelType TYPE = PanelType::QuestJournalPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  std::string_view OpeningAction() const override { return "Journal"; }
  Engine::ObjectRef AdjustForSafeArea() const override { return Engine::FindPart(Root(), "Back"); }

  void Open(PanelParams options) override;  // QuestJournalPanelOptions
  bool ClickQuest(int index) override;

 private:
  void FillBanners();

  std::vector<Engine::Ref<QuestBanner>> _banners;  // used again, never destroyed
};

}  // namespace Qel::Quarvo

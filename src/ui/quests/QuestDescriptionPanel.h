// One task: how it is done, what it asks for and how far that is, and what it pays. Main thread.
#pragma once

#include "ui/framework/Panel.h"
#include "ui/quests/QuestViewers.h"

namespace Qel::Quarvo {

class IServiceLocator;

class QuestDescriptionPanel final : public Panel {
 public:
  explicit QuestDescriptionPanel(IServiceLocator& container) : _container(container) {}

  static constexpr PanelType TYPE = PanelType::QuestDescriptionPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  std::string_view OpeningAction() const override { return "Journal"; }
  Engine::ObjectRef AdjustForSafeArea() const override { return Engine::FindPart(Root(), "Back"); }

  void Open(PanelParams options) override;  // QuestDescriptionPanelOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void ShowTask(const Quest& quest);
  void ShowRequiredItem(const Item& item, const QuestCondition& condition);

  IServiceLocator& _container;
  QuestViewers _taskItems, _rewards;
};

}  // namespace Qel::Quarvo

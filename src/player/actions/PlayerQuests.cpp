#include "player/actions/PlayerQuests.h"

#include "entities/drops/ItemHelper.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

PlayerQuests::PlayerQuests(IClientPlayerController& player, IServiceLocator& container)
    : _player(player), _container(container) {}
PlayerQuests::~PlayerQuests() = default;

void PlayerQuests::Begin() {
  _journal = std::make_unique<QuestsJournal>(_player, _container);
  _completed = _journal->QuestCompleted.Subscribe([this](const QuestPtr& quest) { OnQuestCompleted(quest); });
  _journal->Start();
}

void PlayerQuests::End() {
  _completed = {};
  _journal.reset();
}

// The screen files the task when it closes. One that was paid before, and not filed, comes in silence.
void PlayerQuests::OnQuestCompleted(const QuestPtr& quest) {
  if (quest->ActivationTick() >= 0) {
    Pay(*quest);
    if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayQuestCompleted();
  }
  IUIManager* screens = _container.UIManager();
  if (!screens) return;
  QuestCompletedPanelOptions options;
  options.QuestsJournal = _journal.get();
  options.CompletedQuest = quest;
  screens->Show(PanelType::QuestCompletedPanel, options);
}

void PlayerQuests::Pay(const Quest& quest) {
  constexpr const char* NAMES[] = {"Experience", "Item", "Gold"};
  for (const QuestReward& reward : quest.QuestRewards) {
    if (IAnalyticsReporter* analytics = _container.AnalyticsReporter())
      analytics->SendRewardCollect(NAMES[size_t(reward.RewardType)], Analytics::RewardSource::Quest, reward.Count);
    switch (reward.RewardType) {
      case RewardType::Experience:
        _player.PlayerStats()->ChangeExperience(reward.Count);
        break;
      case RewardType::Item: {
        const ItemPtr item = reward.RewardItem->Clone();
        item->SetStackCount(reward.Count);
        Helper::TakeItemToBackpack(_player, item, _container);
        break;
      }
      case RewardType::Gold:
        if (CoinsController* coins = _container.CoinsController()) coins->GrantCoins(reward.Count);
        break;
    }
  }
}

}  // namespace Qel::Quarvo

// The tasks of one player. Whatever he does that a task may ask for is told here, by the Process... hooks; each costs
// little when no task cares. Main thread.
//
// A reward reaches the backpack inside the hook that has earned it. What the player did before a task began does not
// count, but what he holds then does.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/PlayerTypes.h"
#include "mechanics/quests/Quest.h"
#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IPlayerController;
class IServiceLocator;

class QuestsJournal {
 public:
  QuestsJournal(IPlayerController& player, IServiceLocator& container);
  ~QuestsJournal();

  Engine::Event<const QuestPtr&> QuestActivated, QuestCompleted;

  const std::vector<QuestPtr>& ActiveQuests() const {
    return _activeQuests;
  }                                                            // completed ones too, until they are filed
  const std::vector<QuestPtr>& CompletedQuests();              // the latest first
  bool ShowNotification() const { return _showNotification; }  // there is something new
  void NotificationShowed() { _showNotification = false; }
  bool QuestsEnabled() const { return _questsEnabled; }
  void GetQuestsStatus();  // asks the remote configuration, now or as soon as it has come

  Engine::LifeRef Life() { return _life.Ref(); }  // tells callbacks whether the journal still exists
  void Start();                                   // once all that he owns has been loaded
  void AddQuest(const QuestPtr& quest);
  std::vector<KitloCore::QuestData> Serialize() const;  // of the active ones
  void CompleteQuest();                                 // files what is complete, and starts what follows

  // --- What the player does
  void ProcessCollect(const Item& stack);  // as it lies in the backpack after a change; a count of 0: it has gone
  void ProcessCraft(const Item& item);
  void ProcessOpenPanel(PanelType panel);
  void ProcessKill(EntityId victim);
  void ProcessUseOnBlock(const Item& item, BlockData block);  // the item as it was before the use
  void ProcessBuild(ItemId itemId, int decorId);              // of the held item, not of the block
  void ProcessUseOnEntity(const Item& item, EntityId entity);
  void ProcessTameEntity(EntityId entity);
  void ProcessSpawnEntity(EntityId entity);
  void ProcessEat(const Item& item);
  void ProcessBuy(ConditionType where);  // BuyInVillage or BuyInShop
  void ProcessBreed(EntityId entity);
  void ProcessUseItem(const Item& item);
  void UpdateBaseCondition(ConditionType type);  // BrewPotion

 private:
  void Restore();
  void OnWorldBuilded();
  void ActivateQuest(const QuestPtr& quest);
  void TryUpdateQuestAtActivation(const Quest& quest);  // counts what he holds
  void ActivateNext(int completedId);
  void ActivateByItem(const Item& stack);
  void OnQuestCompleted(Quest& quest);
  void OnItemAdded(const std::shared_ptr<Item>& item, int count, bool sendToNetwork);
  void OnItemRemoved(const std::shared_ptr<Item>& item, int count, bool sendToNetwork);
  void OnPositionChanged(INetworkPlayer& player, Vector3i from, Vector3i to);
  void RequestUncollectedGold();
  void OnConfigReceived();
  void SetQuesStatus(const std::string& text) { _questsEnabled = text == "true"; }
  void UpdateCollect(ConditionType type, const Item& item);
  int CountOf(const Item& item) const;
  bool IsRunning() const;
  template <class F>
  void ForEach(ConditionType type, F&& raise);

  IPlayerController& _player;
  IServiceLocator& _container;
  std::vector<QuestPtr> _activeQuests, _questsForActivation;  // the latter wait for an item
  std::vector<QuestPtr> _completedQuests;                     // made anew when there are more
  std::vector<Engine::Subscription> _questEvents;
  bool _showNotification = false, _questsEnabled = true;
  Core::Subscriptions _subscriptions;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo

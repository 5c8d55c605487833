// A task for the player, with what it asks for and what it pays. The journal and the screens share it. Main thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "items/Item.h"
#include "kitlo/records/ItemData.h"
#include "kitlo/records/QuestData.h"

namespace Qel::Quarvo {

class QuestCondition;

enum class Status { Inactive, Active, Complete };  // of quests and of their conditions
enum class RewardType { Experience, Item, Gold };

struct QuestReward {
  Quarvo::RewardType RewardType = RewardType::Experience;
  int Count = 0;                     // points, coins or pieces
  const Item* RewardItem = nullptr;  // of the catalogue
};

class Quest {
 public:
  Quest(int id, std::vector<int> dependsOnIds, std::vector<std::unique_ptr<QuestCondition>> conditions,
        std::vector<QuestReward> rewards, std::vector<KitloCore::ItemData> activationSet = {});
  ~Quest();

  const int Id;
  const std::vector<int> DependsOnIds;  // that must be complete before
  const std::vector<std::unique_ptr<QuestCondition>> QuestConditions;
  const std::vector<QuestReward> QuestRewards;
  const std::vector<KitloCore::ItemData> ActivationSet;  // any of them begins it, when it reaches the backpack

  Engine::Event<Quest&> QuestCompleted;
  Engine::Event<> ConditionCompleted;  // one of its conditions; told before QuestCompleted

  Quarvo::Status Status() const { return _status; }
  void SetStatus(Quarvo::Status status) { _status = status; }
  int64_t ActivationTick() const { return _activationTick; }
  std::string QuestName() const;  // in the player's language, as the next
  std::string Description() const;

  void StartQuest(int64_t tick);
  bool CheckCompleting();  // completes it when all its conditions are
  std::vector<ConditionData> GetConditionDatas() const;
  void SetComplete();  // with all its conditions; nobody is told
  void Deserialize(int64_t activationTick) { _activationTick = activationTick; }

 private:
  void OnConditionCompleted();
  bool AreAllComplete() const;

  std::vector<Engine::Subscription> _conditionEvents;  // each condition reports only once
  Quarvo::Status _status = Status::Inactive;
  int64_t _activationTick = 0;
};

using QuestPtr = std::shared_ptr<Quest>;

}  // namespace Qel::Quarvo

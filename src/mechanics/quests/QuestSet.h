// The chain of sixty tasks that leads from the first tree to the second dimension, and what each pays. Every answer is
// a fresh copy. Main thread.
#pragma once

#include <span>
#include <vector>

#include "mechanics/quests/Quest.h"

namespace Qel::Quarvo::QuestSet {

inline constexpr int VillageQuest = 43;  // its village has to be found when it begins

QuestPtr GetFirstQuest();
QuestPtr GetQuestById(int id);                                                // null: none
QuestPtr GetAvailableQuest(int completedId, std::span<const int> completed);  // the task that follows; null: none
QuestPtr GetVillageQuest(Vector3i finishBlockPos, Vector2i finishChunkPos);
std::vector<QuestPtr> GetAllQuests();  // by their numbers

}  // namespace Qel::Quarvo::QuestSet

// A quest under way, as the player's record keeps it.
#pragma once

#include <vector>

#include "kitlo/enums/PlayerTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {

struct ConditionData {  // how far one condition of a quest has come
  KitloCore::ConditionType ConditionType = KitloCore::ConditionType::None;
  int32_t CurrentProgress = 0, RequiredProgress = 0;
  Vector3i FinishBlockPos;
  Vector2i FinishChunkPos;

  bool operator==(const ConditionData&) const = default;
};

struct QuestData {
  int32_t Id = 0;
  std::vector<ConditionData> ConditionDatas;
  int64_t ActivationTick = 0;

  bool operator==(const QuestData&) const = default;
};

}  // namespace Qel::KitloCore

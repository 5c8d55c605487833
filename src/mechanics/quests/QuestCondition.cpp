/*
 * Decides whether something the player did meets one condition, and keeps the progress towards it.
 * The Raise... methods that filter by the definition go on to Count, to CompleteAtOnce or to a
 * progress taken from the number held. Each of these routes ends in RaiseComplete, which sets the
 * status before it raises ConditionCompleted, so listeners already see a complete condition.
 * SetComplete and both DeserializeProgress methods change the state without raising anything.
 */
#include "mechanics/quests/QuestCondition.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "items/EnchantSet.h"
#include "items/Item.h"
#include "mechanics/quests/Quest.h"

namespace Qel::Quarvo {

void QuestCondition::Activate() { _status = Status::Active; }

void QuestCondition::RaiseComplete() {
  Core::DebugQel::Log("Condition completed");
  _status = Status::Complete;
  ConditionCompleted.Raise(*this);
}

void QuestCondition::SetComplete() {
  _status = Status::Complete;
  _currentProgress = RequiredProgress();
}

void QuestCondition::DeserializeProgress(int currentProgress, int requiredProgress) {
  // Saved numbers may stem from another requirement: 5 of 5 against a definition of 9 is clamped
  // to 5, then SetComplete lifts it to 9. A requirement of 0 on either side never completes here,
  // since 0 >= 0 would pass for a task not yet done.
  _currentProgress = std::clamp(currentProgress, 0, RequiredProgress());
  if (RequiredProgress() > 0 && currentProgress >= requiredProgress && requiredProgress > 0) SetComplete();
}

void QuestCondition::DeserializeProgress(Vector3i finishBlockPos, Vector2i finishChunkPos) {
  if (ConditionType() != ConditionType::GoToPosition && ConditionType() != ConditionType::FindVillage) return;
  _finishBlockPosition = finishBlockPos;
  _finishChunkPosition = finishChunkPos;
}

// A condition that is complete stays so, whatever the player holds by now.
ConditionData QuestCondition::Serialize() const {
  return {.ConditionType = ConditionType(),
          .CurrentProgress = _status == Status::Complete ? RequiredProgress() : _currentProgress,
          .RequiredProgress = RequiredProgress(),
          .FinishBlockPos = _finishBlockPosition,
          .FinishChunkPos = _finishChunkPosition};
}

ItemId QuestCondition::Picture() const {
  const bool isHeld = ConditionType() == ConditionType::Collect || ConditionType() == ConditionType::Craft;
  // The enchanted armor condition lists no items, so the emptiness test keeps front() off an empty
  // list.
  return isHeld && !Items().empty() ? Items().front() : _definition.GainingItem;
}

// --- What counts

bool QuestCondition::Has(ItemId item) const { return std::ranges::count(_definition.Items, item); }

void QuestCondition::Count() {
  _currentProgress = std::min(_currentProgress + 1, RequiredProgress());
  if (_currentProgress >= RequiredProgress()) RaiseComplete();
}

void QuestCondition::CompleteAtOnce() {
  // With a requirement of 0, as for the village, progress stays at min(0 + 1, 0) = 0 and the
  // condition still completes.
  _currentProgress = std::min(_currentProgress + 1, RequiredProgress());
  RaiseComplete();
}

void QuestCondition::CountEntity(EntityId entity) {
  if (std::ranges::count(_definition.Entities, entity)) Count();
}

void QuestCondition::RaiseCollectCondition(const Item& item, int count) {
  if (_definition.IsEnchantedArmor) {
    if (EnchantSet::GetItemType(item) == EnchantSet::ItemType::Armor && item.ItemProperties.Enchantment.IsActive())
      CompleteAtOnce();
    return;
  }
  if (!Has(item.ItemId)) return;
  // Progress is set to the number held, not added to, so it can fall again: of 9 wanted, 7 held
  // gives 7, and 4 after dropping 3.
  _currentProgress = std::clamp(count, 0, RequiredProgress());
  if (_currentProgress >= RequiredProgress()) RaiseComplete();
}

void QuestCondition::RaiseEatCondition(const Item& item) {
  if (Has(item.ItemId)) Count();
}

void QuestCondition::RaiseUseCondition(const Item& usedItem, BlockData usedBlock) {
  // An empty item list accepts whatever was used. The bed task relies on this, as it names only
  // the block.
  const bool isItem = _definition.Items.empty() || Has(usedItem.ItemId);
  if (isItem && (_definition.Block == ItemId::Void || usedBlock.ItemId() == _definition.Block)) Count();
}

void QuestCondition::RaiseUseOnEntityCondition(const Item& usedItem, EntityId usedEntity) {
  if (Has(usedItem.ItemId)) CountEntity(usedEntity);
}

void QuestCondition::RaiseMoveCondition(Vector2i currentChunkPos, DimensionType dimension) {
  // Once a dimension is set the chunk plays no part, so any place in the Nether will do.
  const bool isThere = _definition.Dimension == DimensionType(-1) ? currentChunkPos == _finishChunkPosition
                                                                  : dimension == _definition.Dimension;
  if (isThere) CompleteAtOnce();
}

void QuestCondition::RaiseOpenPanelCondition(Quarvo::PanelType panel) {
  if (panel == _definition.PanelType) CompleteAtOnce();
}

void QuestCondition::RaiseBuildCondition(ItemId item) {
  if (Has(item)) Count();
}

}  // namespace Qel::Quarvo

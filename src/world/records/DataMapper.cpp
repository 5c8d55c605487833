/*
 * Copies blocks, ray hits and stacks field by field into records and builds them again from these.
 * Blocks and hits are built from the record alone. A stack starts as a clone out of ItemSet, over
 * which the recorded values are then laid, so whatever the record does not carry comes from the
 * clone.
 */
#include "world/records/DataMapper.h"

#include "items/CrossbowHelper.h"
#include "items/ItemSet.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo::DataMapper {

// The tick goes into the record only; the way back to a block does not read it.
NetBlockData Convert(const BlockData& block, int64_t tick) {
  return {.ItemId = block.ItemId(),
          .DecorId = block.DecorId(),
          .Height = uint8_t(block.GetHeight()),
          .Width = uint8_t(block.GetWidth()),
          .FaceDirection = block.FaceDirection(),
          .OverlayDirection = block.OverlayDirection(),
          .AdditionalData = block.AdditionalData(),
          .Timestamp = tick,
          .StateData = block.StateData()};
}

BlockData Convert(const NetBlockData& record) {
  BlockData block = BlockData(record.ItemId, record.DecorId)
                        .WithFace(record.FaceDirection)
                        .WithOverlay(record.OverlayDirection)
                        .WithHeight(record.Height)
                        .WithWidth(record.Width)
                        .WithAdditional(record.AdditionalData);
  block.SetStateData(record.StateData);
  return block;
}

NetAABBRaycastResult Convert(const AABBRaycastResult& hit) {
  return {.Normal = Convert(hit.Normal), .Point = Convert(hit.Point), .Distance = hit.Distance};
}

AABBRaycastResult Convert(const NetAABBRaycastResult& record) {
  return {.Normal = Convert(record.Normal), .Point = Convert(record.Point), .Distance = record.Distance};
}

ItemData Convert(const ItemPtr& item) {
  if (!item) return ItemData::Undefined;
  return {.ItemId = item->ItemId,
          .DecorId = item->DecorId,
          .BackpackId = item->BackpackId(),
          .StackCount = item->StackCount(),
          .Durability = item->ItemProperties.Durability(),
          .IsBlock = item->IsBlock,
          .Experience = item->ExperienceCount,
          .WorkPenalty = item->ItemProperties.Enchantment.WorkPenalty,
          .Enchantments = item->ItemProperties.Enchantment.Enchantments,
          .ItemName = item->ItemName,
          .PotionLvl = item->ItemProperties.Potion.Lvl,
          .MetaData = item->MetaData};
}

ItemPtr Convert(const ItemData& record) {
  // Air passes only when it is marked as a block, Void not even then. This is the one place where
  // IsBlock of the record is read.
  if (record.ItemId == ItemId::Void || (record.ItemId == ItemId::Air && !record.IsBlock)) return nullptr;
  ItemPtr item = ItemSet::GetItemClone(record.ItemId, record.DecorId, -1, record.PotionLvl);
  if (!item) return nullptr;
  item->SetStackCount(record.StackCount);
  item->SetDurability(record.Durability);
  item->SetBackpackId(record.BackpackId);
  item->ExperienceCount = record.Experience;
  // A record without a list of enchantments clears those of the clone.
  item->ItemProperties.Enchantment.Enchantments = record.Enchantments.value_or(std::vector<EnchantElement>());
  item->ItemProperties.Enchantment.WorkPenalty = record.WorkPenalty;
  item->ItemName = record.ItemName;
  item->MetaData = record.MetaData;
  // Runs last, when the clone already has its enchantments and metadata from the record.
  CrossbowHelper::Reload(*item);
  return item;
}

}  // namespace Qel::Quarvo::DataMapper

/*
 * Writes block kinds and their counts to bytes and reads them back, tallies the blocks of a plan,
 * and strips world blocks of states that do not matter when they are compared. The bytes name no
 * fields, so each reader must take them in the order in which its writer put them. Nothing here
 * keeps state between calls.
 */
#include "blueprints/model/RichItemId.h"

#include <algorithm>

#include "blocks/Is.h"
#include "native/BlockDatas.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

std::string RichItemId::ToString() const { return KitloCore::ToString(ItemId) + "/" + std::to_string(DecorId); }

// The id is widened to four bytes and the variant takes one, which makes the 5 of SIZE; a change
// here needs the same change there and in Deserialize().
void RichItemId::Serialize(KitloCore::ByteWriter& out) const { out(int32_t(ItemId), DecorId); }

RichItemId RichItemId::Deserialize(KitloCore::ByteReader& in) {
  const auto id = KitloCore::ItemId(in.Read<int32_t>());
  return {id, in.Read<uint8_t>()};
}

void BlueprintBlockData::Serialize(KitloCore::ByteWriter& out) const {
  RichItemId.Serialize(out);
  out.Write(Count);
}

BlueprintBlockData BlueprintBlockData::Deserialize(KitloCore::ByteReader& in) {
  const auto kind = Quarvo::RichItemId::Deserialize(in);
  return {kind, in.Read<int32_t>()};
}

void CheckVisibiliryStats::Add(const CheckVisibiliryStats& other) {
  ModifiedBlocks += other.ModifiedBlocks;
  QueriedBlocks += other.QueriedBlocks;
  MaxDepth = std::max(MaxDepth, other.MaxDepth);
}

std::string CheckVisibiliryStats::ToString() const {
  return FillText("'ModifiedBlocks={0}, QueriedBlocks={1} MaxDepth={2}'", {ModifiedBlocks, QueriedBlocks, MaxDepth});
}

std::vector<BlueprintBlockData> Convert(std::span<const BlockData> blocks) {
  std::vector<BlueprintBlockData> counts;
  // A flat table in place of a map: id 5 with variant 3 has index 5 * 256 + 3 = 1283. -1 marks a
  // kind that was not seen yet.
  std::vector<int> places(size_t(1) << 16, -1);  // index in `counts` by id and variant
  for (BlockData block : blocks) {
    if (block.ItemId() == ItemId::Air) continue;
    // Refers into `places`, not `counts`, so it stays valid when push_back() moves the counts.
    int& place = places[size_t(uint8_t(block.ItemId())) << 8 | block.DecorId()];
    if (place < 0) {
      place = int(counts.size());
      counts.push_back({RichItemId(block), 0});
    }
    ++counts[size_t(place)].Count;
  }
  return counts;
}

bool CorrectBlockData(BlockData& block) {
  using enum KitloCore::ItemId;
  const ItemId id = block.InnerItemId();
  switch (id) {
    case Burning_Furnace:
      block.SetItemId(Furnace);
      return false;
    case Redstone_Torch_active:
      block.SetItemId(Redstone_Torch_inactive);
      return false;
    case Redstone_Repeater_active:
      block.SetItemId(Redstone_Repeater_inactive);
      return false;
    case Active_Redstone_Lamp:
      block.SetItemId(Inactive_Redstone_Lamp);
      return false;
    case Redstone_Comparator:
      // Keeps the lowest bit: 5 becomes 1, 4 becomes 0.
      block.SetAdditionalData(block.AdditionalData() & 1);
      return false;
    case Block_of_Quartz:
      // Variants 0 and 1 stay, 2 and above become 2.
      block.SetDecorId(std::min<uint8_t>(block.DecorId(), 2));
      return false;
    case Portal:
      block = BlockDatas::AirBlock;
      return true;
    case Piston_Head:
      return true;
    case Piston_Extension:
      // Variant 0 becomes a plain piston and 1 a sticky one; anything higher is left unchanged and
      // reported as not placeable.
      if (block.DecorId() > 1) return true;
      block.SetItemId(block.DecorId() ? Sticky_Piston : Piston);
      block.SetDecorId(0);
      return false;
    default:
      break;
  }
  // For these kinds any variant fits.
  const bool isPlain = (Is::Stairs(id) && !Is::OneOf<Stone_Stairs, MossStone_Stairs, EndStone_Stairs>(id)) ||
                       Is::Button(id) || Is::DoorType(id) ||
                       Is::OneOf<Bed, Shrub, Flower, Torch, Chest, Crops, Lever, Wooden_Trapdoor, Flower_Pot_Block,
                                 Iron_Trapdoor, Carpet, Sunflower>(id);
  if (isPlain) block.SetDecorId(0);
  return false;
}

}  // namespace Qel::Quarvo

/*
 * Gathers the block families listed here into one registry and answers which block an id and its
 * variant stand for. The registry is built on first use: each row becomes one Block, its slots
 * note that block's index per variant, and the notes are then flattened into one array in which an
 * id owns a range. A lookup goes from id to range to block index. A change of performance rewrites
 * the transparency of some blocks and then the packed traits, which are copies of it.
 */
#include "blocks/BlockSet.h"

#include <stdexcept>
#include <vector>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Tile.h"
#include "blocks/kinds/Families.h"
#include "blocks/looks/TileSet.h"

namespace Qel::Quarvo {

namespace {

constexpr std::span<const BlockKind> (*FAMILIES[])() = {
    Kinds::Elements, Kinds::Ground, Kinds::Stones,     Kinds::Ores,        Kinds::Wood,   Kinds::Crafted,
    Kinds::Plants,   Kinds::Stairs, Kinds::Slabs,      Kinds::Slopes,      Kinds::Fences, Kinds::Doors,
    Kinds::Circuits, Kinds::Rails,  Kinds::Containers, Kinds::Decorations,
};

class Registry {
 public:
  Registry() {
    std::vector<std::vector<int>> kindsOfId(ID_COUNT);
    for (auto family : FAMILIES) {
      for (const BlockKind& kind : family()) {
        // The index noted is that of the block about to be added, so the slots must be registered
        // before emplace_back.
        for (const BlockSlots::Slot& slot : kind.Ids) Register(kindsOfId[size_t(slot.Id)], slot);
        _blocks.emplace_back(kind);
      }
    }
    // Void goes first, because its range is then the default for every id that no kind serves.
    Use(ItemId::Void, kindsOfId[size_t(ItemId::Void)]);
    _variantsOfId.fill(_variantsOfId[size_t(ItemId::Void)]);
    for (size_t id = 0; id < ID_COUNT; ++id) {
      if (!kindsOfId[id].empty()) Use(ItemId(id), kindsOfId[id]);
    }
    SetPerformance(DevicePerformance::High);
  }

  const Block& Get(ItemId id, int decorId) const {
    Variants variants = VariantsOf(id);
    // A negative variant turns into a huge unsigned number, so one comparison covers both ends:
    // with 4 variants, 6 and -1 both give variant 0.
    auto variant = unsigned(decorId) < variants.Count ? unsigned(decorId) : 0;
    return _blocks[_blockOfVariant[variants.First + variant]];
  }

  int VariantCount(ItemId id) const { return VariantsOf(id).Count; }

  void SetPerformance(DevicePerformance performance) {
    for (Block& block : _blocks) {
      if (block.Kind().IsTransparentOnFastDevices) block.SetIsTransparent(performance > DevicePerformance::Low);
    }
  }

 private:
  static constexpr size_t ID_COUNT = 1008;

  struct Variants {  // a range of _blockOfVariant
    uint16_t First = 0, Count = 0;
  };

  Variants VariantsOf(ItemId id) const {
    // A negative id wraps to a row far past the table, as -1 to 65535, and so ends at Void.
    auto row = size_t(uint16_t(id));
    return _variantsOfId[row < ID_COUNT ? row : size_t(ItemId::Void)];
  }

  void Register(std::vector<int>& kinds, const BlockSlots::Slot& slot) const {
    if (kinds.size() <= slot.LastDecor) kinds.resize(slot.LastDecor + size_t(1), -1);
    // The counter is wider than LastDecor: an 8-bit one could never pass 255, and the loop would
    // not end for a slot that reaches so far.
    for (size_t decor = slot.FirstDecor; decor <= slot.LastDecor; ++decor) {
      if (kinds[decor] != -1) throw std::logic_error("two kinds of block serve " + ToString(slot.Id));
      kinds[decor] = int(_blocks.size());
    }
  }

  void Use(ItemId id, const std::vector<int>& kinds) {
    _variantsOfId[size_t(id)] = {uint16_t(_blockOfVariant.size()), uint16_t(kinds.size())};
    // Variants left out between slots take the kind of variant 0: slots for 0 and 3 make four
    // entries, of which 1 and 2 repeat the first.
    for (int kind : kinds) _blockOfVariant.push_back(uint16_t(kind == -1 ? kinds.at(0) : kind));
  }

  std::vector<Block> _blocks;
  std::vector<uint16_t> _blockOfVariant;
  std::array<Variants, ID_COUNT> _variantsOfId;
};

Registry& Blocks() {
  static Registry registry;
  return registry;
}

}  // namespace

const Block& BlockSet::GetBlock(ItemId blockId, int decorId) { return Blocks().Get(blockId, decorId); }

int BlockSet::GetMaxDecorId(ItemId itemId) {
  // Special slopes are of many materials, so no single kind of slope knows how many variants there are.
  if (itemId == ItemId::SlopeSpecial) return Blocks().VariantCount(itemId) - 1;
  return GetBlock(itemId, 0).MaxDecorId();
}

void BlockSet::SetPerformance(DevicePerformance performance) {
  Blocks().SetPerformance(performance);
  // The packed rows hold their own copy of the transparent flag, and of Occludes, which depends on
  // it.
  RebuildBlockTraits();
}

}  // namespace Qel::Quarvo

namespace Qel::Native {

const Quarvo::Block& BlockData::Block() const { return Quarvo::BlockSet::GetBlock(ItemId(), _decorId); }

const Quarvo::Block& BlockData::InnerBlock() const { return Quarvo::BlockSet::GetBlock(InnerItemId(), _decorId); }

Quarvo::BlockBox BlockData::GetBoundBox() const { return Block().GetBoundBox(*this); }

Quarvo::Tile BlockData::TexturePosition(Direction direction, Direction face, int additionalData) const {
  auto side = size_t(GetDirection(direction, face));
  auto part = uint8_t(additionalData);
  Quarvo::TileSet::Tiles tiles = InnerItemId() == ItemId::Painting
                                     ? Quarvo::PaintingTileSet::GetTile(InnerItemId(), _decorId, part)
                                     : Quarvo::TileSet::GetTiles(InnerItemId(), _decorId, part);
  // A side for which the set has no tile gets the empty one instead of a read past the end.
  if (side >= tiles.size()) return Quarvo::Constants::EmptyTile;
  return {uint8_t(tiles[side].x), uint8_t(tiles[side].z)};
}

}  // namespace Qel::Native

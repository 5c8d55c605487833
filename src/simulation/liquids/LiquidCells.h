// How the liquids look at the land, and what stops them. Only this folder includes it. Main thread.
//
// The lists of what stops a liquid differ on purpose: by the kind of liquid, and by whether it flows or only hears of a
// change.
#pragma once

#include <algorithm>
#include <vector>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "world/BlockDataPosition.h"
#include "world/Chunk.h"

namespace Qel::Quarvo::Liquids {

// Blocks that are solid for bodies, but washed away by liquids.
constexpr bool IsSoft(ItemId id) {
  using enum KitloCore::ItemId;
  return Is::OneOf<Lily_Pad, Flower_Pot_Block, Cocoa, Carpet, Redstone_Repeater_inactive, Redstone_Repeater_active,
                   Redstone_Comparator>(id);
}
constexpr bool IsSign(ItemId id) { return Is::OneOf<ItemId::Standing_Sign, ItemId::Wall_Sign>(id); }

constexpr int THINNEST_LAVA = 3;
constexpr int LavaDepth(BlockData lava) { return 4 - ((lava.GetHeight() + 1) >> 2); }
constexpr int WaterDepth(BlockData water) { return 8 - ((water.GetHeight() + 1) >> 1); }
constexpr bool IsThinLava(BlockData block) {
  return block.ItemId() == ItemId::Flowing_Lava && LavaDepth(block) == THINNEST_LAVA;
}

inline bool StopsWater(BlockData block) {
  const ItemId id = block.ItemId();
  if (id == ItemId::Air) return block.IsBlueprint();
  return (IsCollider(block) && !IsSoft(id)) || IsSign(id) || Is::OneOf<ItemId::Ladder, ItemId::Portal>(id) ||
         IsThinLava(block);
}
inline bool StopsLava(BlockData block) {
  const ItemId id = block.ItemId();
  if (id == ItemId::Air) return block.IsBlueprint();
  return (IsCollider(block) && (!IsSoft(id) || id == ItemId::Cocoa)) || IsSign(id) ||
         Is::OneOf<ItemId::Ladder, ItemId::Portal>(id);
}
// Whether something that was built or dug concerns what flows beside it.
inline bool StopsNews(BlockData block, bool isWater) {
  using enum KitloCore::ItemId;
  const ItemId id = block.ItemId();
  if (Is::OneOf<Redstone_Repeater_inactive, Redstone_Repeater_active, Redstone_Comparator>(id)) return false;
  return (IsCollider(block) && !Is::OneOf<Flower_Pot_Block, Carpet>(id)) || IsSign(id) ||
         Is::OneOf<Ladder, Portal>(id) || (isWater && IsThinLava(block));
}

// Reads the cells around one that is loaded, at most 16 to the side. Void where nothing is.
class Surroundings {
 public:
  Surroundings(const Chunk& column, Vector3i local) : _column(&column), _local(local), _traits(Traits()) {}

  BlockData At(int dx, int dy, int dz) const {
    constexpr int LINKS[9] = {6, 0, 4, 3, -1, 2, 7, 1, 5};  // of Chunk::GetNeighbors
    const int x = _local.x + dx, y = _local.y + dy, z = _local.z + dz;
    if (y & ~127) return BlockDatas::VoidBlock;
    const Chunk* column = _column;
    if ((x | z) & ~15) column = column->GetNeighbors()[size_t(LINKS[((x >> 4) + 1) * 3 + (z >> 4) + 1])];
    return column ? column->GetBlockUnsafe(Native::CellIndex(x & 15, y, z & 15)) : BlockDatas::VoidBlock;
  }
  BlockData At(Vector3i step) const { return At(step.x, step.y, step.z); }
  const Native::BlockTraits& TraitsOf(BlockData block) const { return _traits[block]; }

 private:
  const Chunk* _column;
  Vector3i _local;
  Native::BlockTraitsView _traits;
};

// Things by place, each once, in the order in which they came. Finding one costs a look into a small table.
template <class T>
class PlacedList {
 public:
  bool IsEmpty() const { return _all.empty(); }
  int Count() const { return int(_all.size()); }
  T& operator[](int index) { return _all[size_t(index)]; }
  auto begin() { return _all.begin(); }
  auto end() { return _all.end(); }
  auto begin() const { return _all.begin(); }
  auto end() const { return _all.end(); }

  T* Find(DimensionType dimension, Vector3i place) {
    if (_all.empty()) return nullptr;
    for (size_t slot = SlotOf(dimension, place); _slots[slot]; slot = (slot + 1) & (_slots.size() - 1))
      if (T& found = _all[_slots[slot] - 1]; found.Place == place && found.Dimension == dimension) return &found;
    return nullptr;
  }
  T& Add(const T& one) {  // its place is free
    _all.push_back(one);
    if (_all.size() * 2 > _slots.size())
      Rebuild(std::max<size_t>(64, _slots.size() * 2));
    else
      Note(_all.size());
    return _all.back();
  }
  template <class Test>
  void RemoveIf(Test&& test) {
    if (std::erase_if(_all, test)) Rebuild(_slots.size());
  }
  void Clear() {
    if (_all.empty()) return;
    _all.clear();
    std::ranges::fill(_slots, 0);
  }
  void Swap(PlacedList& other) {
    _all.swap(other._all);
    _slots.swap(other._slots);
  }

 private:
  size_t SlotOf(DimensionType dimension, Vector3i place) const {
    const uint64_t bits =
        (uint64_t(uint32_t(place.x)) << 32 | uint32_t(place.z)) ^ uint64_t(place.y) << 24 ^ uint64_t(dimension) << 31;
    return size_t((bits * 0x9E3779B97F4A7C15) >> 32) & (_slots.size() - 1);
  }
  void Note(size_t number) {
    const T& one = _all[number - 1];
    size_t slot = SlotOf(one.Dimension, one.Place);
    while (_slots[slot]) slot = (slot + 1) & (_slots.size() - 1);
    _slots[slot] = uint32_t(number);
  }
  void Rebuild(size_t size) {
    _slots.assign(size, 0);
    for (size_t number = 1; number <= _all.size(); ++number) Note(number);
  }

  std::vector<T> _all;
  std::vector<uint32_t> _slots;  // 1 + index; 0: free. A power of two
};

}  // namespace Qel::Quarvo::Liquids

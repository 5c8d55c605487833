// Circuits without a world: a board on flat ground, on which blocks are set, columns leave and come back, and ticks
// pass when the test says so.
#pragma once

#include <algorithm>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "helpers/values/DirectionExtension.h"
#include "mechanics/circuits/RedstoneEngine.h"
#include "mechanics/circuits/RedstoneSet.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

// A part of a circuit, as it stands when a player who looks North has set it.
inline BlockData CreateBlockData(ItemId id) {
  switch (id) {
    case ItemId::Wooden_door:
      return BlockData(id, 0).WithFace(Direction::North);
    case ItemId::Redstone_Torch_active:
      return BlockData(id, 0).WithWidth(1).WithFace(Direction::South).WithOverlay(Direction::None);
    case ItemId::Redstone_Repeater_inactive:
    case ItemId::Redstone_Repeater_active:
      return BlockData(id, 0).WithFace(Direction::North).WithAdditional(1);
    default:
      return BlockData(id, 0);
  }
}

struct Board : IRedstoneBlockHelper {
  static constexpr int GROUND = 5;  // earth up to there, air above

  std::unordered_map<Vector3i, BlockData> Blocks;
  std::set<std::pair<int, int>> Away;  // corners of columns that are not loaded
  int Level = -1;                      // contents of the container that comparators find, as a power
  RedstoneEngine Circuits{*this};
  struct Change {
    Vector3i Place;
    BlockData Old, New;
  };
  std::vector<Change> News;

  static std::pair<int, int> Corner(Vector3i p) { return {p.x & ~15, p.z & ~15}; }
  ColumnState GetColumn(const Chunk2i& corner) const override {
    ColumnState state{.HasLight = true};
    for (size_t i = 0; i < 8; ++i)
      if (const Vector2i step = Chunk::LINK_STEPS[i];
          Away.contains({corner.Pos.x + step.x * 16, corner.Pos.z + step.z * 16}))
        state.Missing |= uint8_t(1 << i);
    return state;
  }
  BlockData GetBlockData(DimensionType, Vector3i p) const override {
    if (Away.contains(Corner(p))) return BlockData(ItemId::Void, 0);
    const auto found = Blocks.find(p);
    return found != Blocks.end() ? found->second : p.y > GROUND ? BlockData() : BlockData(ItemId::Dirt, 0);
  }
  void SetBlocks(const Chunk2i&, std::span<const Edit> edits) override {
    for (const Edit& edit : edits) {
      Blocks[edit.WorldPos] = edit.New;
      if (edit.IsAnnounced) News.push_back({edit.WorldPos, edit.Old, edit.New});
    }
  }
  bool AreRailsConnected(DimensionType, Vector3i, Vector3i step) const override { return step.y == 0 && step.z == 0; }
  int ContainerLevel(DimensionType, Vector3i, Direction, bool isDistant) const override {
    return isDistant ? -1 : Level;
  }
  uint8_t Daylight(DimensionType, Vector3i, bool) const override { return 0; }

  void Set(Vector3i p, BlockData block) {
    const BlockData old = GetBlockData(DimensionType::Upper, p);
    Blocks[p] = block;
    News.push_back({p, old, block});
  }
  void Tick() {
    Circuits.Begin();
    Circuits.RefreshColumns();
    for (const Change& change : std::exchange(News, {}))
      Circuits.OnBlockChanged(DimensionType::Upper, change.Place, change.Old, change.New);
    for (const auto& [place, power] : std::exchange(Switched, {}))
      if (RedstoneComponent* part = Circuits.Find(DimensionType::Upper, place))
        Circuits.Activate(*part, {.Data = power});
    Circuits.Run();
  }
  std::vector<std::pair<Vector3i, uint8_t>> Switched;

  // Takes a column away as the world does, and brings it back from its blocks.
  void Leave(int x, int z) {
    if (const RedstoneColumn* column = Circuits.Parts().FindColumn({x, z, DimensionType::Upper}))
      for (const RedstoneComponent* part : column->All()) Pivots.push_back(part->WorldPos);
    Circuits.KeepDelays({x, z, DimensionType::Upper});
    Circuits.RemoveColumn({x, z, DimensionType::Upper});
    Away.insert({x, z});
  }
  void Return(int x, int z) {
    Away.erase({x, z});
    std::vector<uint16_t> cells;
    for (const auto& [place, block] : Blocks)
      if (Corner(place) == std::pair(x, z) && RedstoneSet::GetKind(block) != RedstoneKind::None)
        cells.push_back(uint16_t(XyzToIndex(place.x & 15, place.y, place.z & 15)));
    std::ranges::sort(cells);
    Circuits.Begin();
    Circuits.AddColumn({x, z, DimensionType::Upper}, cells, Pivots);
    Circuits.RefreshColumns();
    Circuits.Run();
  }
  std::vector<Vector3i> Pivots;
};

}  // namespace Qel::Quarvo

/*
 * Judges whether people built a block, first by its kind and then, for kinds that nature has too,
 * by comparing the cell with the land that the seed makes. FindBuilding() spreads from one column
 * to its neighbours and has each measured by Measure(), which asks IsBuilt() on its way down.
 * ColumnOf() makes the generated land once for a chunk and keeps it in `_columns`. Chunks are
 * recognised by address, so an object must not outlive the chunks it has looked at.
 */
#include "blueprints/model/WildLand.h"

#include <algorithm>
#include <set>

#include "blocks/Is.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

namespace {

// What comes, grows, falls and flows by itself.
bool IsLoose(ItemId id) {
  using enum KitloCore::ItemId;
  return Is::GasOrLiquid(id) || Is::Flower(id) || Is::Mushroom(id) ||
         Is::OneOf<Void, Fire, Grass_Block, Dirt, Grass_Path, Mycelium, Sand, Gravel, Clay_Block, Snow, Leaves, Sapling,
                   Shrub, Dead_Bush, Vines, Lily_Pad, Sugar_Canes, Cactus>(id);
}

// What both the land and people's houses consist of.
bool IsRaw(ItemId id) {
  using enum KitloCore::ItemId;
  return Is::Ore(id) || Is::OneOf<Stone, Sandstone, Red_Sandstone, Hardened_Clay, Stained_Clay, Moss_Stone, Obsidian,
                                  Bedrock, Snow_Block, Ice, Packed_Ice, Wood, Cocoa, Pumpkin, Melon_block, Netherrack,
                                  Soul_Sand_Block, Magma_Block, Glowstone, EndStone>(id);
}

// Whatever is in neither list counts as built, so a new kind of natural block must be added to one
// of them.
bool IsMadeByPeople(ItemId id) { return !IsLoose(id) && !IsRaw(id); }  // wherever it lies

// Land that was brought from elsewhere, or made by an older version, has its ores where this seed has none.
bool IsMadeFrom(const Native::GeneratedColumn& land, const Chunk& column) {
  int ores = 0, found = 0, others = 0;
  for (int i = 0; i < Native::COLUMN_CELLS; ++i) {
    const ItemId ore = land.Cells[size_t(i / Native::SECTION_CELLS)][i % Native::SECTION_CELLS].ItemId();
    if (!Is::Ore(ore)) continue;
    const ItemId now = column.GetBlockUnsafe(i).ItemId();
    ++ores;
    found += now == ore;
    others += now != ore && now != ItemId::Air;  // air: it was dug
  }
  // With 10 ores in the seed, of which 4 are still there, 3 dug and 3 replaced, 4 > 3 holds. If
  // all were dug, 0 > 0 fails and the land is not compared with the seed.
  return ores == 0 || found > others;
}

}  // namespace

const WildLand::Column& WildLand::ColumnOf(const Chunk& column) {
  const auto known = std::ranges::find(_columns, &column, &Column::Place);
  if (known != _columns.end()) return *known;
  // IsFromSeed stays false without a generator, and IsBuilt() then counts no raw block as built.
  Column made{.Place = &column, .Land = {}, .IsFromSeed = false};
  const auto terrain = _container.Generator() ? _container.Generator()->Land() : nullptr;
  if (terrain) {
    const Chunk2i& place = column.WorldPos();
    made.Land = terrain->Provide(place.Dimension, place.Pos.x, place.Pos.z);
    made.IsFromSeed = IsMadeFrom(made.Land, column);
  }
  // A deque does not move its elements when it grows at the end, so references handed out earlier
  // stay valid.
  return _columns.emplace_back(std::move(made));
}

bool WildLand::IsNearBuildings(const IWorld& world, DimensionType dimension, Vector3i place) {
  constexpr int REACH = 2;
  for (int x = -REACH; x <= REACH; ++x)
    for (int z = -REACH; z <= REACH; ++z) {
      const ItemId id = world.GetBlock(dimension, place + Vector3i(x, 0, z)).ItemId();
      // The place itself is skipped, which leaves 24 cells of the 5 by 5 square, all at the same
      // height.
      if ((x || z) && (id == ItemId::Void || IsMadeByPeople(id))) return true;
    }
  return false;
}

bool WildLand::IsBuilt(const Chunk& column, int index) {
  const ItemId id = column.GetBlockUnsafe(index).ItemId();
  if (IsMadeByPeople(id)) return true;
  if (IsLoose(id)) return false;
  const Column& known = ColumnOf(column);
  if (!known.IsFromSeed) return false;
  const ItemId wild = known.Land.Cells[size_t(index / Native::SECTION_CELLS)][index % Native::SECTION_CELLS].ItemId();
  const bool isFrozen = id == ItemId::Ice && wild == ItemId::Flowing_Water;
  return wild != id && !isFrozen;
}

// The highest built block below a place, and the ground or water under it.
WildLand::Heights WildLand::Measure(VoxelPtr below) {
  // With natural stone at height 64 and planks from 65 to 68, Roof is 69 and Ground 65. The walk
  // goes down, so the first built block sets Roof. Each stays 0 if nothing is found for it.
  Heights found{0, 0};
  for (; below.HasValue(); below.GoDown()) {
    if (IsBuilt(*below.Chunk(), below.Index())) {
      found.Roof = std::max(found.Roof, below.LocalY() + 1);
    } else if (const ItemId id = below.BlockData().ItemId();
               Is::Liquid(id) || (below.IsCollider() && id != ItemId::Leaves)) {
      found.Ground = below.LocalY() + 1;
      break;
    }
  }
  return found;
}

std::optional<WildLand::Heights> WildLand::FindBuilding(const VoxelPtr& above, int reach) {
  constexpr int LOWEST = 3;  // blocks from the ground to the roof's upper side
  const auto isBuilding = [](Heights heights) { return heights.Roof - heights.Ground >= LOWEST; };
  Heights building = Measure(above.GetDown());
  if (!isBuilding(building)) return {};
  // The roof may be higher beside this place: follows the building to all sides.
  std::set<std::pair<int, int>> seen{{0, 0}};
  std::vector<std::pair<int, int>> open{{0, 0}};
  while (!open.empty()) {
    const auto [x, z] = open.back();
    open.pop_back();
    for (const auto& [dx, dz] : {std::pair(1, 0), std::pair(-1, 0), std::pair(0, 1), std::pair(0, -1)}) {
      const std::pair next(x + dx, z + dz);
      // Columns without a building are marked too, so none is measured again; a `reach` of 5
      // allows 11 * 11 = 121 columns.
      if (std::max(std::abs(next.first), std::abs(next.second)) > reach || !seen.insert(next).second) continue;
      VoxelPtr top = above;
      top.GoToDirection({next.first, 0, next.second});
      // Starts at the top of the world, as a neighbour's roof may lie above the given place.
      top.SetY(Chunk::SIZE_Y - 1);
      const Heights heights = Measure(top);
      if (!isBuilding(heights)) continue;
      building.Roof = std::max(building.Roof, heights.Roof);
      open.push_back(next);
    }
  }
  return building;
}

}  // namespace Qel::Quarvo

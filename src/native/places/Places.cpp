/*
 * Copies buildings into one column of land at a time. Near finds the sites that need room in the
 * column, and PlanOf has the planner of each kind work out a plan, held in a store shared between
 * columns. Build then hands the plans to a Mason, which writes the marks of each part into the
 * cells of the column and adds to its reports what the game has to register. Later parts overwrite
 * earlier ones, so shaped blocks are joined and snow is laid only when the last part stands.
 */
#include "native/places/Places.h"

#include <algorithm>

#include "native/BlockDatas.h"

namespace Qel::Native {

using KitloCore::DimensionType;
using KitloCore::ItemId;

namespace {

// A null planner means that nothing is built for that kind. Near tests for it, but PlanOf calls
// the result directly, so PlanOf must only get kinds that IsBuilt accepts.
constexpr Planner* PlannerOf(SiteKind kind) {
  switch (kind) {
    case SiteKind::Village:
      return PlanVillage;
    case SiteKind::Dungeon:
      return PlanDungeon;
    case SiteKind::DesertPyramid:
      return PlanDesertPyramid;
    case SiteKind::Igloo:
      return PlanIgloo;
    case SiteKind::JunglePyramid:
      return PlanJunglePyramid;
    case SiteKind::Mineshaft:
      return PlanMineshaft;
    case SiteKind::NetherBridge:
      return PlanNetherBridge;
    case SiteKind::Stronghold:
      return PlanStronghold;
    case SiteKind::SwampHut:
      return PlanSwampHut;
    case SiteKind::WoodlandMansion:
      return PlanMansion;
    default:
      return nullptr;
  }
}

bool IsReported(BlockData block) {
  switch (block.ItemId()) {
    case ItemId::Wooden_door:
    case ItemId::Iron_Door:
    case ItemId::Bed:
      return !(block.DecorId() & 1);  // the lower half, or the foot
    case ItemId::Dispenser:
    case ItemId::Dropper:
    case ItemId::Hopper:
    case ItemId::Piston:
    case ItemId::Sticky_Piston:
    case ItemId::Piston_Extension:
    case ItemId::Torch:
    case ItemId::Redstone_Torch_active:
    case ItemId::Redstone_Torch_inactive:
    case ItemId::Monster_Spawner:
    case ItemId::Chest:
    case ItemId::Standing_Sign:
    case ItemId::Wall_Sign:
    case ItemId::Stone_Pressure_Plate:
    case ItemId::Wooden_Pressure_Plate:
    case ItemId::Weighted_Pressure_Plate_Light:
    case ItemId::Weighted_Pressure_Plate_Heavy:
    case ItemId::Cauldron:
    case ItemId::Furnace:
    case ItemId::Burning_Furnace:
    case ItemId::Crafting_Table:
    case ItemId::Anvil:
    case ItemId::Brewing_stand:
    case ItemId::Enchantment_Table:
    case ItemId::Campfire:
    case ItemId::Item_Frame:
    case ItemId::Beacon:
      return true;
    default:
      return false;
  }
}

bool IsLiquid(ItemId id) { return id == ItemId::Flowing_Water || id == ItemId::Flowing_Lava; }
bool GrowsHigh(ItemId id) { return id == ItemId::Cactus || id == ItemId::Sugar_Canes; }
bool Falls(ItemId id) { return id == ItemId::Sand || id == ItemId::Gravel || id == ItemId::Concrete_Powder; }

// Whether a block can hold a building up.
bool IsFirm(ItemId id) { return IsWhole(id) && id != ItemId::Leaves && id != ItemId::Ice; }

class Mason {
 public:
  Mason(DimensionType dimension, int x, int z, GeneratedColumn& column)
      : _x(x),
        _z(z),
        _rock(dimension == DimensionType::Nether ? BlockDatas::Netherrack : BlockData(ItemId::Stone, 0)),
        _canvas(column.Cells, Canvas::Keep()),
        _column(column) {}

  // The loops run in world coordinates over the overlap of part and column: a part at X 10 that is
  // 12 wide fills 16 to 21 of a column at X 16. Without an overlap they do nothing.
  void Build(const Plan::Part& part) {
    const Model& what = *part.What;
    const int fromX = std::max(part.X, _x), toX = std::min(part.X + what.SizeX, _x + COLUMN_WIDTH);
    const int fromZ = std::max(part.Z, _z), toZ = std::min(part.Z + what.SizeZ, _z + COLUMN_WIDTH);
    const int fromY = std::max(part.Y, 0), toY = std::min(part.Y + what.SizeY, COLUMN_HEIGHT);
    for (int x = fromX; x < toX; ++x)
      for (int z = fromZ; z < toZ; ++z) {
        // The mark one cell lower in the model, or null at the lowest cell in reach. It shows
        // where a rooted mark has nothing of the model under it, and where the model ends above a
        // placed block.
        const Mark* below = nullptr;
        for (int y = fromY; y < toY; ++y) {
          const Mark& mark = what.At(x - part.X, y - part.Y, z - part.Z);
          if (mark.What != Mark::Use::Leave) {
            // A mark is floor when the model places something right above it. The size check keeps
            // the top layer from reading past the model.
            const bool isFloor =
                y + 1 < part.Y + what.SizeY && what.At(x - part.X, y + 1 - part.Y, z - part.Z).What == Mark::Use::Place;
            Put(x - _x, y, z - _z, mark, isFloor);
            if (mark.IsRooted && (!below || below->What == Mark::Use::Leave)) Root(x - _x, y - 1, z - _z, mark.Block);
          } else if (below && below->What == Mark::Use::Place) {
            Free(x - _x, y, z - _z);
          }
          below = &mark;
        }
        // Above the model's top cell there is no Leave mark to call Free in the loop, so the cell
        // over it is handled here.
        if (below && below->What == Mark::Use::Place && toY < COLUMN_HEIGHT) Free(x - _x, toY, z - _z);
        _isTouched[std::size_t(PlaneIndex(x - _x, z - _z))] = true;
      }
  }

  // Takes away plants that grew beside a building and would break there.
  void Weed(const Levels& ground) {
    // The index packs x in the high bits and z in the low four: 37 stands for x 2 and z 5.
    for (int i = 0; i < COLUMN_AREA; ++i) {
      if (ground.Away(_x + (i >> 4), _z + (i & 15)) > 1) continue;
      for (int y = _canvas.Top(i >> 4, i & 15); GrowsHigh(_canvas.Get(i >> 4, y, i & 15).ItemId()); --y)
        _canvas.Put(i >> 4, y, i & 15, BlockData());
    }
  }

  // Joins fences, panes and stairs of different pieces to each other and to the land.
  void Join(const Plans& plans, const Surroundings* shapes) {
    // A later part may have overwritten a noted cell, so the block is read and tested again.
    for (const auto& [x, y, z] : _shaped) {
      const BlockData block = _canvas.Get(x, y, z);
      if (!TakesShape(block.ItemId())) continue;
      auto at = [&](int nx, int nz) {
        return InColumn(nx, y, nz) ? _canvas.Get(nx, y, nz) : Beyond(plans, shapes, nx, y, nz);
      };
      // Joined looks neighbours up by the number of their direction, so this order must agree with
      // SIDES in Sketch.cpp.
      _canvas.Put(x, y, z, Joined(block, {at(x, z - 1), at(x + 1, z), at(x, z + 1), at(x - 1, z)}));
    }
  }

  void Snow(const std::array<bool, COLUMN_AREA>& freezes) {
    for (int i = 0; i < COLUMN_AREA; ++i) {
      if (!freezes[std::size_t(i)] || !_isTouched[std::size_t(i)]) continue;
      const int y = _canvas.Top(i >> 4, i & 15);
      if (y + 1 < COLUMN_HEIGHT && IsFirm(_canvas.Get(i >> 4, y, i & 15).ItemId()))
        _canvas.Put(i >> 4, y + 1, i & 15, BlockDatas::SnowBlockThin);
    }
  }

 private:
  // The block that a neighbouring column will hold there.
  BlockData Beyond(const Plans& plans, const Surroundings* shapes, int x, int y, int z) const {
    // Searches backwards, because the last part written wins in a column; the first mark that
    // carries a block is the answer.
    for (auto plan = plans.rbegin(); plan != plans.rend(); ++plan)
      for (auto part = (*plan)->Parts.rbegin(); part != (*plan)->Parts.rend(); ++part) {
        const int px = _x + x - part->X, py = y - part->Y, pz = _z + z - part->Z;
        const Model& what = *part->What;
        if (std::min({px, py, pz}) < 0 || px >= what.SizeX || py >= what.SizeY || pz >= what.SizeZ) continue;
        if (const Mark& mark = what.At(px, py, pz); mark.What >= Mark::Use::Line) return mark.Block;
      }
    if (!shapes) return {};
    // The nine shapes form a square with this column at index 4. For x -1 and z 3 the index is 0 *
    // 3 + 0 + 1 = 1, and x & 15 gives 15, the near edge of that neighbour.
    const Shape& land = *(*shapes)[std::size_t(((x >> 4) + 1) * 3 + (z >> 4) + 1)];
    return y < land.Highest ? GROUND_BLOCKS[std::size_t(land.Cells[CellIndex(x & 15, y, z & 15)])] : BlockData();
  }

  void Put(int x, int y, int z, const Mark& mark, bool isFloor) {
    // This comes before the cell is read for the tests below, since DryUp changes it.
    if (_canvas.Get(x, y, z).SameBytes(BlockDatas::FallingLava)) DryUp(x, y, z);
    const ItemId there = _canvas.Get(x, y, z).ItemId();
    if (there == ItemId::Bedrock) return;
    // A cave opens walls, but no floor: what stands there would hang in the air.
    if (mark.What == Mark::Use::Dry || (mark.What == Mark::Use::Line && !isFloor && !IsWhole(there))) {
      // Liquids and loose blocks beside a hollow become rock, so that they neither flow nor drop
      // into it.
      if (IsLiquid(there) || Falls(there)) _canvas.Put(x, y, z, _rock);
      return;
    }
    // A bridge keeps firm ground that is already there, but replaces sand and the like, which
    // could drop.
    if (mark.What == Mark::Use::Bridge && IsFirm(there) && !Falls(there)) return;
    _canvas.Put(x, y, z, mark.Block);
    if (TakesShape(mark.Block.ItemId())) _shaped.push_back({x, y, z});
    const KitloCore::Vector3i place(_x + x, y, _z + z);
    if (IsReported(mark.Block)) _column.Reports.push_back({place, SpawnCollectorType::Block, mark.Data});
    // The type Block stands for no guest, as blocks are reported by the line above.
    if (mark.Guest != SpawnCollectorType::Block) _column.Reports.push_back({place, mark.Guest, 0});
  }

  void Root(int x, int y, int z, BlockData block) {
    // Fills downwards to the first firm block and stops above y 0, which is never written.
    for (; y > 0 && !IsFirm(_canvas.Get(x, y, z).ItemId()); --y) _canvas.Put(x, y, z, block);
  }

  // Takes away a plant or snow that has lost its ground.
  void Free(int x, int y, int z) {
    const ItemId there = _canvas.Get(x, y, z).ItemId();
    if (there == ItemId::Air || IsWhole(there) || IsLiquid(there)) return;
    _canvas.Put(x, y, z, BlockData());
    while (++y < COLUMN_HEIGHT && GrowsHigh(_canvas.Get(x, y, z).ItemId())) _canvas.Put(x, y, z, BlockData());
  }

  // Takes away a fall of lava that would end on a building, and closes its spring.
  void DryUp(int x, int y, int z) {
    auto falls = [&] { return _canvas.Get(x, y, z).SameBytes(BlockDatas::FallingLava); };
    while (falls()) --y;
    // The first loop ends one cell below the fall. With lava from y 10 to 20 this one starts at
    // 10, clears up to 20 and leaves y at 21, where the rock goes.
    for (++y; falls(); ++y) _canvas.Put(x, y, z, BlockData());
    _canvas.Put(x, y, z, _rock);
  }

  const int _x, _z;
  const BlockData _rock;
  Canvas _canvas;
  GeneratedColumn& _column;
  // Set across the whole footprint of a part, even where its marks are all Leave.
  std::array<bool, COLUMN_AREA> _isTouched{};
  std::vector<KitloCore::Vector3i> _shaped;
};

}  // namespace

bool IsBuilt(SiteKind kind) { return PlannerOf(kind); }

std::shared_ptr<const Plan> Places::PlanOf(const Site& site) const {
  const int side = Sites::Region(site.Kind);
  // Rounds down also below zero: with a side of 32, block -1 lies in region -1 and not in 0, while
  // -32 still lies in -1.
  auto region = [&](int block) { return block / side - (block % side < 0); };
  // The kind is folded into the first number, so that plans of different kinds in one region keep
  // apart.
  return _plans.Get(region(site.X) * SITE_KINDS + int(site.Kind), region(site.Z), [&](Plan& plan) {
    // Where has to be set before the planner runs, because Plan::Level reads it. Settle waits
    // until the planner has set all its levels.
    plan.Where = site;
    Setting setting(_sites, site);
    PlannerOf(site.Kind)(setting, plan);
    if (plan.Ground) plan.Ground->Settle();
  });
}

Plans Places::Near(DimensionType dimension, int x, int z) const {
  Plans near;
  for (int i = 0; i < SITE_KINDS; ++i) {
    const auto kind = SiteKind(i);
    // The Nether takes bridges alone, and other dimensions take all but bridges.
    if (!PlannerOf(kind) || (kind == SiteKind::NetherBridge) != (dimension == DimensionType::Nether)) continue;
    if (const auto site = _sites.At(kind, x, z)) near.push_back(PlanOf(*site));
  }
  return near;
}

void Build(const Plans& plans, DimensionType dimension, int x, int z, const Surroundings* shapes,
           GeneratedColumn& column) {
  if (plans.empty()) return;
  Mason mason(dimension, x, z, column);
  for (const auto& plan : plans) {
    // Weeding comes before the parts of the same plan, so plants that those parts set themselves
    // stay.
    if (plan->Ground) mason.Weed(*plan->Ground);
    for (const Plan::Part& part : plan->Parts) mason.Build(part);
  }
  mason.Join(plans, shapes);
  if (shapes) mason.Snow((*shapes)[4]->Freezes);
}

}  // namespace Qel::Native

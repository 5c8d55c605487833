/*
 * Tries each placeable item on a fixed list of spots and writes the outcomes as text. PlaceItem
 * lays the ground and then builds through the game's own build manager. PlacingTable is a state
 * machine driven by Next: one call sets an item, the game runs, and the following call notes the
 * result, clears the cells and sets the next. Note collects the results of one item, Sum turns
 * them into an entry after the last spot, and Text prints the entries. The order inside Next
 * matters, because Note and Sum read the current item and spot.
 */
#include "benchmarks/PlacingTable.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <utility>

#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "items/ItemSet.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "world/AABBRaycastResult.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int REACH = 2;  // blocks around the place that an item and its ground may fill
// From the middle of a cell to its side.
constexpr float EDGE = 0.5f;

Vec3 ToVec3(Vector3i v) { return {v.x, v.y, v.z}; }

// A floor of stone with `top` in its middle, wide enough for a bed.
std::vector<PlacingSpot::Part> Floor(BlockData top) {
  // Nine parts one below the place, of which only the middle one differs from stone.
  std::vector<PlacingSpot::Part> parts;
  for (int x = -1; x <= 1; ++x)
    for (int z = -1; z <= 1; ++z) parts.push_back({{x, -1, z}, x == 0 && z == 0 ? top : BlockData(ItemId::Stone, 0)});
  return parts;
}

// The order is relied upon elsewhere: the plain floor is first, spots 1 to 5 are the four walls
// and the ceiling, and the awkward ones follow. New spots belong after those.
std::vector<PlacingSpot> MakeSpots() {
  using enum KitloCore::ItemId;
  const BlockData stone(Stone, 0);
  std::vector<PlacingSpot> spots = {{"floor", Floor(stone), Vector3i::Down}};
  // The vector says where the wall stands as seen from the place, so the item is set against the
  // wall's opposite side.
  constexpr std::pair<const char*, Vector3i> SIDES[] = {
      {"north", {0, 0, 1}}, {"east", {1, 0, 0}}, {"south", {0, 0, -1}}, {"west", {-1, 0, 0}}};
  for (const auto& [name, side] : SIDES) spots.push_back({name, {{side, stone}}, side, 0.3f});
  spots.push_back({"ceiling", {{Vector3i::Up, stone}}, Vector3i::Up});
  // Same wall as north, but aimed at 0.3 below the middle instead of above it, for items that tell
  // the halves of a side apart.
  spots.push_back({"north-low", {{SIDES[0].second, stone}}, SIDES[0].second, -0.3f});

  const BlockData slab = BlockData(Stone_Slab, 0).WithHeight(7),
                  stairs = BlockData(Stone_Stairs, 0).WithFace(Direction::South);
  const std::pair<const char*, BlockData> awkward[] = {
      {"slab", slab},
      {"upper-slab", slab.WithAdditional(1)},
      {"stairs", stairs.WithAdditional(0x83)},
      {"upper-stairs", stairs.WithAdditional(0x93)},
      {"slope", BlockData(SlopeStone, 0).WithFace(Direction::South).WithAdditional(2)},
      {"glass", {Glass, 0}},
      {"leaves", BlockData(Leaves, 0).WithAdditional(1)},
      {"fence", {Oak_Fence, 0}},
  };
  // Each awkward block is tried twice, as the middle of a floor and as a wall to the north.
  for (const auto& [name, block] : awkward) {
    spots.push_back({std::string("on-") + name, Floor(block), Vector3i::Down});
    spots.push_back({std::string("at-") + name, {{SIDES[0].second, block}}, SIDES[0].second, 0.2f});
  }
  for (ItemId soil : {Grass_Block, Mycelium, Farmland, Soul_Sand_Block})
    spots.push_back({"on-" + std::string(ToString(soil)), Floor({soil, 0}), Vector3i::Down});
  spots.push_back({"on-wet-sand", Floor({Sand, 0}), Vector3i::Down});
  spots.back().Ground.push_back({{1, -1, 0}, {Flowing_Water, 0}});  // after the stone that was there
  return spots;
}

// Items flagged as blocks, and those listed here that can be set although they need not carry the
// flag.
bool IsPlaceable(const Item& item) {
  using enum KitloCore::ItemId;
  return item.IsBlock || Is::OneOf<Bed, Brown_Mushroom, Red_Mushroom, Item_Frame, Painting, String, Water_Bucket,
                                   Lava_Bucket, Rail, Powered_Rail, Detector_Rail, Activator_Rail>(item.ItemId);
}

// Sixteen hex digits for eight bytes. Byte 2 becomes .. when the block kept the item's variant, so
// that variants which differ in nothing else give the same text; a changed variant stays visible.
std::string Bytes(BlockData block, int variant) {
  std::string text;
  for (int i = 0; i < 8; ++i) {
    char two[3];
    std::snprintf(two, sizeof two, "%02x", block.ReadToNetwork(i));
    text += i == 2 && block.DecorId() == variant ? ".." : two;
  }
  return text;
}

}  // namespace

std::vector<const Item*> PlaceableItems() {
  std::vector<const Item*> items;
  // The same item can be in several tabs. The first one counts, and the order of the tabs is kept.
  std::set<std::pair<int, int>> known;
  for (const auto& tab : {ItemSet::GetBlocksItems(), ItemSet::GetDecorationItems(), ItemSet::GetMechanismsItems(),
                          ItemSet::GetOtherItems(), ItemSet::GetEquipmentItems(), ItemSet::GetFoodItems()})
    for (const Item* item : tab)
      if (IsPlaceable(*item) && known.insert({int(item->ItemId), item->DecorId}).second) items.push_back(item);
  return items;
}

std::span<const PlacingSpot> PlacingSpots() {
  // Built on the first call and kept until the program ends, so spans and references to names stay
  // valid.
  static const std::vector<PlacingSpot> spots = MakeSpots();
  return spots;
}

std::optional<Vector3i> PlaceItem(const Item& item, const PlacingSpot& spot, Vector3i place, IServiceLocator& game) {
  IWorld& world = *game.World();
  EvolvedBlocks ground;
  for (const PlacingSpot::Part& part : spot.Ground)
    IWorld::AddUpdatedBlock(
        ground, BlockChangedData(BlockChangedDataItem(world.GetBlockDataPosition(place + part.At), part.Block)));
  // The ground must be in the world before the aim is made, because the aim reads the block that
  // was hit from there.
  world.UpdateBlockWithRender(ground, true, true);

  const Vector3i hit = place + spot.Hit;
  const Vec3 towards = ToVec3(spot.Hit);
  // The normal points from the block that was hit back to the place. For the north wall the point
  // is 0.3 above and 0.5 north of the middle of the place; for a floor it is 0.5 below.
  const AABBRaycastResult aim{.SurroundingBlock = SurroundingBlock(hit, world.GetBlock(hit), false, false, &world),
                              .Normal = -towards,
                              .Point = ToVec3(place) + towards * EDGE + Vec3(0, spot.Height, 0),
                              .Distance = 1};
  // Looking straight up or down would leave no horizontal direction, so floors and ceilings are
  // seen at a slant towards north: (0, -1, 1), normalised, for a floor.
  const Vec3 look = spot.Hit.y == 0 ? towards : Engine::Normalize(towards + Vec3(0, 0, 1));
  const NetBuildResult result =
      game.GeneralBuildManager()->Build(aim, game.Network()->PlayerManager().GetLocalPlayer(), look, item.ItemId,
                                        item.DecorId, item.IsBlock, item.Clone(), false);
  // The cell can differ from the place, as when an item goes into the block that was aimed at.
  return result.Success ? std::optional(result.WorldPos) : std::nullopt;
}

PlacingTable::PlacingTable(Vector3i place, IServiceLocator& game)
    : _game(game), _place(place), _items(PlaceableItems()) {}

// Call it again after the game has run a little. It returns true while there is work left, even in
// calls that only clear, and goes on returning false after the end.
bool PlacingTable::Next() {
  constexpr int STILL_FLOWS = 5;  // calls of Next until a liquid has run out
  // Reads and resets the flag in one step, so each result is noted once. A refusal sets the flag
  // too and is noted like the rest.
  if (std::exchange(_isSet, false)) {
    Note();
    // After a bucket, this call and the next four only clear; the fifth after it counts down to 0
    // and sets the next item.
    _rest = Is::OneOf<ItemId::Water_Bucket, ItemId::Lava_Bucket>(_items[_item]->ItemId) ? STILL_FLOWS : 0;
  } else if (_rest > 0) {
    --_rest;
  }
  Clear();
  if (_rest > 0) return true;
  const std::span<const PlacingSpot> spots = PlacingSpots();
  // All spots of this item are noted by now. Sum must run before the index moves on, as it reads
  // the current item.
  if (_spot == spots.size()) {
    Sum();
    _spot = 0;
    ++_item;
  }
  if (_item == _items.size()) return false;
  // Seeded before each placement, so that the result does not depend on what was set earlier.
  Core::RandomManager::SetSeed(1);  // the picture of a painting is random
  _set = PlaceItem(*_items[_item], spots[_spot++], _place, _game);
  return _isSet = true;
}

// All spots of one item. Variants that come out alike share an entry.
void PlacingTable::Sum() {
  const Item* item = _items[_item];
  // The result with the most spots, the first of them on a tie. It is named last without its
  // spots, which keeps the text short: if 25 of 28 spots agree, only the other three are listed.
  // There is at least one result here, since each spot was noted.
  const auto usual = std::ranges::max_element(_results, {}, [](const auto& entry) { return entry.second.size(); });
  std::string text;
  for (const auto& [result, names] : _results) {
    if (result == usual->first) continue;
    text += "  " + result;
    for (const std::string& name : names) text += " " + name;
    text += "\n";
  }
  text += "  " + usual->first + (_results.size() > 1 ? " elsewhere\n" : " everywhere\n");
  _results.clear();
  // Only the entry just before is compared, so a range covers neighbouring variants of one item
  // with the same text.
  if (!_entries.empty() && _entries.back().First->ItemId == item->ItemId && _entries.back().Text == text)
    _entries.back().Last = item;
  else
    _entries.push_back({item, item, text});
}

void PlacingTable::Note() {
  // Read now and not when the item was set, so that an item without hold has had time to fall.
  const BlockData block = _set ? _game.World()->GetBlock(*_set) : BlockData();
  std::string result = !_set                           ? "refused"
                       : block.ItemId() == ItemId::Air ? "falls"
                                                       : Bytes(block, _items[_item]->DecorId);
  if (_set && *_set != _place) result += "*";
  const auto known = std::ranges::find(_results, result, [](const auto& entry) { return entry.first; });
  // Next has already moved on, so the spot of this result is the one before.
  const std::string& name = PlacingSpots()[_spot - 1].Name;
  if (known != _results.end())
    known->second.push_back(name);
  else
    _results.push_back({result, {name}});
}

// Digs whatever is within two blocks of the place, 5 * 5 * 5 cells. Ground and items must stay
// inside this cube, or they would be left for the next spot.
void PlacingTable::Clear() {
  IBuildManager& rules = *_game.GeneralBuildManager();
  const DimensionType dimension = _game.World()->CurrentDimension();
  EvolvedBlocks updated;
  for (int x = -REACH; x <= REACH; ++x)
    for (int y = REACH; y >= -REACH; --y)
      for (int z = -REACH; z <= REACH; ++z) {
        const Vector3i at = _place + Vector3i(x, y, z);
        if (_game.World()->GetBlock(at).ItemId() != ItemId::Air)
          rules.Dig(updated, dimension, at, nullptr, false, true);
      }
  // The digs are gathered first and announced together.
  _game.World()->RaiseUpdatedBlockEvents(updated);
}

// Holds the finished items only; the one in progress appears after its Sum.
std::string PlacingTable::Text() const {
  std::string text =
      "# What stands two ticks after an item was set: the eight bytes of the cell, of which .. is the item's variant, "
      "and\n"
      "# the spots where it came out like this. A star: it went into the very block that was aimed at.\n#\n# Spots:";
  for (const PlacingSpot& spot : PlacingSpots()) text += " " + spot.Name;
  text += "\n\n";
  for (const Entry& entry : _entries) {
    text += ToString(entry.First->ItemId);
    // Variants 0 to 3 with one text are written as 0-3, a single variant 2 as 2, and a single
    // variant 0 without any number.
    if (entry.Last->DecorId > 0) text += " " + std::to_string(entry.First->DecorId);
    if (entry.Last != entry.First) text += "-" + std::to_string(entry.Last->DecorId);
    text += "\n" + entry.Text;
  }
  return text;
}

}  // namespace Qel::Quarvo

/*
 * Checks that the buildings of the land generator can be used and hold together. Land finds the
 * nearest site of a kind, keeps its plan and generates the columns around it on demand.
 * ForEachBlock goes through the blocks of a plan, while Land::At tells what really stands there,
 * since another part may have taken the place. Walk finds where somebody on foot can get to, and
 * FaultsOf finds blocks that would break off or change their shape. The last tests compare the
 * generator with the block rules and with a running game.
 */
#include "native/places/Places.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/placing/NeighbourShapes.h"
#include "entities/LivingCreature.h"
#include "entities/movement/MovementController.h"
#include "entities/species/village/Villager.h"
#include "native/BlockDatas.h"
#include "native/places/Houses.h"
#include "shell/ports/IGenerator.h"
#include "tests/support/TestWorld.h"
#include "tests/support/game/TestPlay.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {
namespace {

using Native::Mark;
using Native::Plan;
using Native::Site;
using Native::SiteKind;

constexpr int FAR = 4000;

// New land around a place.
class Land {
 public:
  // Plan stays null when no site of this kind is found, so a test has to ask for it first. It is
  // set in the body, when _places has already been built.
  Land(const Native::TerrainOptions& options, SiteKind kind, Vector3i from)
      : _terrain(options),
        _places(options),
        Dimension(kind == SiteKind::NetherBridge ? DimensionType::Nether : DimensionType::Upper) {
    if (auto site = _places.Where().Nearest(kind, from.x, from.z, FAR)) Plan = _places.PlanOf(*site);
  }

  BlockData At(Vector3i p) {
    // Above and below the world there is an empty block, so callers may look past the top and the
    // bottom.
    if (p.y < 0 || p.y >= Native::COLUMN_HEIGHT) return {};
    // Masking rounds down for negative numbers too: x -1 gives the corner -16 and the cell 15,
    // where a division by 16 would give column 0.
    const Vector2i corner(p.x & ~15, p.z & ~15);
    auto found = _columns.find({corner.x, corner.z});
    // A column is generated when it is first asked for and then kept, because a walk comes back to
    // the same columns again and again.
    if (found == _columns.end())
      found = _columns.emplace(std::pair(corner.x, corner.z), _terrain.Provide(Dimension, corner.x, corner.z)).first;
    return found->second.Cells[size_t(p.y >> 4)][Native::CellIndex(p.x & 15, p.y & 15, p.z & 15)];
  }

  std::shared_ptr<const Native::Plan> Plan;

 private:
  Native::Terrain _terrain;
  Native::Places _places;
  std::map<std::pair<int, int>, Native::GeneratedColumn> _columns;

 public:
  const DimensionType Dimension;
};

// The cells that a body two cells high reaches on foot: by steps and jumps of one block, falls of three, doors and
// ladders.
std::set<std::tuple<int, int, int>> Walk(Land& land, Vector3i start, int reach, bool canJump = true) {
  auto isFree = [&](Vector3i p) {
    const BlockData block = land.At(p);
    const ItemId id = block.ItemId();
    return !block.Block().IsCollider() || Is::DoorType(id) || id == ItemId::Carpet || id == ItemId::Snow ||
           Is::PressurePlate(id);
  };
  auto isLadder = [&](Vector3i p) { return land.At(p).ItemId() == ItemId::Ladder; };
  // p is the cell of the feet. The head needs the cell above, and something must carry the body
  // from below unless it holds on to a ladder.
  auto mayStand = [&](Vector3i p) {
    return isFree(p) && isFree(p + Vector3i::Up) && (!isFree(p + Vector3i::Down) || isLadder(p));
  };
  // A flood fill with a stack: a cell enters seen when it is found, so it is put on the stack once
  // and the walk ends. A start where nobody can stand gives an empty set. Falls work one way, so a
  // cell in the result need not lead back to the start.
  std::set<std::tuple<int, int, int>> seen;
  std::vector<Vector3i> open;
  auto visit = [&](Vector3i p) {
    if (std::max(std::abs(p.x - start.x), std::abs(p.z - start.z)) > reach || !mayStand(p)) return;
    if (seen.insert({p.x, p.y, p.z}).second) open.push_back(p);
  };
  visit(start);
  while (!open.empty()) {
    const Vector3i p = open.back();
    open.pop_back();
    if (isLadder(p)) visit(p + Vector3i::Up), visit(p + Vector3i::Down);
    for (const Vector3i& step : Vector3i::Directions4) {
      const Vector3i next = p + step;
      // For a step up, the cell above the head must be free as well. Without jumping it works only
      // where the next cell holds a stair.
      if (isFree(p + Vector3i(0, 2, 0)) && (canJump || Is::Stairs(land.At(next).ItemId()))) visit(next + Vector3i::Up);
      visit(next);
      // The body first moves over the edge, so head and feet need free cells there, and then each
      // cell it falls through must be free. For down = 3 these are next and the two cells below
      // it; visit then checks the landing.
      for (int down = 1; down <= 3 && isFree(next + Vector3i::Up) && isFree(next - Vector3i(0, down - 1, 0)); ++down)
        visit(next - Vector3i(0, down, 0));
    }
  }
  return seen;
}

NewColumn LandOnly(const Native::Terrain& terrain, const Chunk2i& corner) {
  NewColumn column;
  // Takes the blocks but not the reports, so these columns come without loot and creatures.
  column.Cells = terrain.Provide(corner.Dimension, corner.Pos.x, corner.Pos.z).Cells;
  Native::MakeMaps(column.Cells, Traits(), column.Maps);
  return column;
}

template <class Visit>
void ForEachBlock(const Plan& plan, Visit visit) {
  // Parts may overlap, and then a cell is visited once for each part, with different marks.
  // Callers therefore compare a mark with what stands there. Marks below Use::Line are left out,
  // so the order of that enumeration counts.
  for (const Plan::Part& part : plan.Parts)
    for (int y = 0; y < part.What->SizeY; ++y)
      for (int x = 0; x < part.What->SizeX; ++x)
        for (int z = 0; z < part.What->SizeZ; ++z)
          if (part.What->At(x, y, z).What >= Mark::Use::Line)
            visit(Vector3i(part.X + x, part.Y + y, part.Z + z), part.What->At(x, y, z));
}

TEST(Places, EveryChestAndBedOfAVillageCanBeReached) {
  int villages = 0;
  for (int seed = 1; seed <= 6; ++seed)
    for (int x : {-1000, 0, 1000}) {
      Land land({.Seed = seed}, SiteKind::Village, Vector3i(x, 0, 0));
      if (!land.Plan) continue;
      ++villages;
      const Site& site = *land.Plan->Where;
      // A start inside something solid would give an empty set. The next line reports that once,
      // instead of a failure for each chest, bed and door.
      const auto reached = Walk(land, Vector3i(site.X + 5, site.Y + 1, site.Z), site.Reach);
      ASSERT_GT(reached.size(), 100u) << seed << ' ' << x;
      // Sinks to the bottom of the well, where somebody who fell in would stand, and asks for a
      // way out from there.
      Vector3i well(site.X + 1, site.Y + 2, site.Z);
      while (!land.At(well + Vector3i::Down).Block().IsCollider()) well += Vector3i::Down;
      EXPECT_EQ(land.At(well).ItemId(), ItemId::Flowing_Water);
      EXPECT_TRUE(Walk(land, well, 5).contains({site.X + 5, site.Y + 1, site.Z})) << "who steps into the well stays";
      int chests = 0, beds = 0, doors = 0;
      ForEachBlock(*land.Plan, [&](Vector3i p, const Mark& mark) {
        const ItemId id = mark.Block.ItemId();
        if (id != ItemId::Chest && id != ItemId::Bed && id != ItemId::Wooden_door) return;
        if (land.At(p).ItemId() != id) ADD_FAILURE() << ToString(id) << " is not at " << p.ToString();
        EXPECT_FALSE(id == ItemId::Bed && land.At(p + Vector3i::Up).Block().IsCollider())
            << "a bed in the wall at " << p.ToString();
        // Beds and doors take two cells; those with an odd DecorId are passed over, so that each
        // bed or door counts once.
        if (id != ItemId::Chest && (mark.Block.DecorId() & 1)) return;
        chests += id == ItemId::Chest, beds += id == ItemId::Bed, doors += id == ItemId::Wooden_door;
        bool isNear = false;
        for (const Vector3i& step : Vector3i::Directions27) {
          const Vector3i q = p + step;
          isNear |= reached.contains({q.x, q.y, q.z});
        }
        if (id == ItemId::Wooden_door) {  // a door is entered without a step
          // Indexed by FaceDirection. These steps are the exact opposite of STEPS in the last
          // test, which lead from a door into the house.
          constexpr Vector3i OUT[] = {{0, 0, 1}, {-1, 0, 0}, {0, 0, -1}, {1, 0, 0}};
          const Vector3i front = p + OUT[int(mark.Block.FaceDirection())];
          isNear = reached.contains({front.x, front.y, front.z});
        }
        EXPECT_TRUE(isNear) << "seed " << seed << " from " << x << ": " << ToString(id) << " at " << p.ToString();
      });
      EXPECT_GE(doors, 8);
      EXPECT_LE(doors, 15);
      EXPECT_GE(beds, 6);
      EXPECT_TRUE(chests >= 2 && chests <= 4) << chests << " seed " << seed << " from " << x;
    }
  EXPECT_GT(villages, 10);
}

TEST(Places, EveryChestAndBedOfARuinCanBeReached) {
  struct Case {
    SiteKind Kind;
    bool IsEnteredFromOutside;  // false: from the middle of its floor
    int Hidden;                 // number of chests behind a door of pistons
  };
  constexpr Case CASES[] = {{SiteKind::WoodlandMansion, true, 0}, {SiteKind::Stronghold, true, 0},
                            {SiteKind::DesertPyramid, true, 0},   {SiteKind::JunglePyramid, true, 1},
                            {SiteKind::SwampHut, true, 0},        {SiteKind::Igloo, true, 0},
                            {SiteKind::Mineshaft, false, 0},      {SiteKind::NetherBridge, false, 0}};
  for (const Case& c : CASES)
    for (int seed : {1, 2, 3, 4}) {
      Land land({.Seed = seed}, c.Kind, {});
      ASSERT_TRUE(land.Plan);
      const Site& site = *land.Plan->Where;
      std::vector<Vector3i> starts = {{site.X, site.Y + 1, site.Z - 5}};
      if (c.IsEnteredFromOutside) {
        starts.clear();
        auto carries = [&](BlockData block) { return block.Block().IsCollider() && block.ItemId() != ItemId::Leaves; };
        for (int corner = 0; corner < 4; ++corner) {
          // Drops each corner from the top of the world to the ground. Leaves do not count as
          // ground, or a walk could begin on top of a tree.
          Vector3i start(site.X + (corner & 1 ? site.Reach : -site.Reach), Native::COLUMN_HEIGHT - 1,
                         site.Z + (corner & 2 ? site.Reach : -site.Reach));
          while (!carries(land.At(start + Vector3i::Down))) start += Vector3i::Down;
          starts.push_back(start);
        }
      }
      std::set<std::tuple<int, int, int>> reached;
      // The limit counts from the start of a walk, and the far side lies two reaches away: with a
      // Reach of 20, a corner at -20 needs 40 to get to +20. The 4 more leave room to go around.
      for (const Vector3i& start : starts) reached.merge(Walk(land, start, 2 * site.Reach + 4));
      int hidden = 0, chests = 0;
      std::optional<Vector3i> treasure;  // where he stands when he has found one
      ForEachBlock(*land.Plan, [&](Vector3i p, const Mark& mark) {
        const ItemId id = land.At(p).ItemId();
        if (id != mark.Block.ItemId() || (id != ItemId::Chest && id != ItemId::Bed)) return;
        chests += id == ItemId::Chest;
        const auto beside = std::ranges::find_if(Vector3i::Directions27, [&](const Vector3i& step) {
          return reached.contains({p.x + step.x, p.y + step.y, p.z + step.z});
        });
        if (beside == std::end(Vector3i::Directions27)) return void(++hidden);
        treasure = p + *beside;
      });
      // Somebody can fall three cells but climb just one, so a treasure that can be reached might
      // still be a place without return. A second walk from beside the last one found must meet
      // one of the starts.
      if (treasure && c.IsEnteredFromOutside) {
        const auto back = Walk(land, *treasure, 2 * site.Reach + 4);
        const auto isBack = [&](const Vector3i& p) { return back.contains({p.x, p.y, p.z}); };
        EXPECT_TRUE(std::ranges::any_of(starts, isBack))
            << "nobody leaves " << Native::NameOf(c.Kind) << " again, seed " << seed;
      }
      EXPECT_GT(chests, 0) << Native::NameOf(c.Kind) << ", seed " << seed;
      EXPECT_EQ(hidden, c.Hidden) << Native::NameOf(c.Kind) << ", seed " << seed;
    }
}

TEST(Places, AStairLeadsFromTheTreasureOfAJunglePyramidUpToItsShrine) {
  for (int seed : {1, 2, 3}) {
    Land land({.Seed = seed}, SiteKind::JunglePyramid, {});
    ASSERT_TRUE(land.Plan);
    const Site& site = *land.Plan->Where;
    bool isUp = false;
    ForEachBlock(*land.Plan, [&](Vector3i p, const Mark& mark) {
      // Jumping is switched off, so each step up has to be a stair. One side of a chest from which
      // the shrine can be reached is enough.
      for (const Vector3i& side : Vector3i::Directions4)
        isUp |= mark.Block.ItemId() == ItemId::Chest &&
                Walk(land, p + side, site.Reach * 2, false).contains({site.X + 3, site.Y + 10, site.Z + 3});
    });
    EXPECT_TRUE(isUp) << "seed " << seed;
  }
}

// Finds blocks that a player could not place there by hand: they would break off as soon as somebody touches a block
// beside them. Fences, panes and stairs would take other shapes.
std::string FaultsOf(const Plan& plan, TestWorld& world) {
  using enum KitloCore::ItemId;
  std::set<std::string> faults;
  ForEachBlock(plan, [&](Vector3i at, const Mark& mark) {
    const BlockDataPosition place = world.World.GetBlockDataPosition(at);
    const BlockData block = place.BlockData();
    const ItemId id = block.ItemId();
    if (id != mark.Block.ItemId()) return;  // another part of the place stands there
    auto note = [&](const char* what) { faults.insert(what + KitloCore::ToString(id) + " at " + at.ToString()); };
    // The builders put what they would change into reshaped, so a block that already has its right
    // shape leaves it empty.
    EvolvedBlocks reshaped;
    if (Is::Stairs(id)) StairsBuilder::Build(block, place, false, reshaped, false);
    if (Is::FenceWall(id)) FenceBuilder::Build(block, place, FenceHelper::GetType(id), reshaped, false);
    if (Is::OneOf<Glass_Pane, Iron_Bars>(id)) GlassPaneIronBarBuilder::Build(block, place, reshaped, false);
    if (!reshaped.IsEmpty()) note("shape of ");
    const bool hangs = Is::OneOf<Torch, Ladder, Vines, Lantern, Carpet, Flower_Pot_Block, Rail, Lever, Stone_Button,
                                 Wooden_Pressure_Plate, Stone_Pressure_Plate, Campfire, Wall_Sign>(id);
    bool sends = true;
    // Build is asked about the place where the block already stands; false means that a player
    // could not have put it there.
    if (hangs && !block.Block().Build(block, place, sends, world.Services, false, nullptr, true)) note("support of ");
    if (!block.Block().CanLevitate() && place.Down().BlockData().ItemId() == Air) note("fall of ");
  });
  std::string all;
  // Stops adding once the text has 500 characters, as a single cause can spoil a great many
  // blocks.
  for (const std::string& fault : faults)
    if (all.size() < 500) all += "\n  " + fault;
  return all;
}

TEST(Places, StandAsIfBuiltByHand) {
  for (int kind = 0; kind < Native::SITE_KINDS; ++kind)
    for (int seed : {1, 2, 3}) {
      const Native::Terrain terrain({.Seed = seed});
      Land land({.Seed = seed}, SiteKind(kind), {});
      if (!land.Plan) continue;
      const Site& site = *land.Plan->Where;
      TestWorld world(-1);
      // Begins at least 16 cells before the site and rounds down to the corner of a column: X 100
      // with Reach 20 gives 64. The columns are installed as Upper even if their cells come from
      // the Nether, since FaultsOf looks them up by position alone.
      for (int x = (site.X - site.Reach - 16) & ~15; x <= site.X + site.Reach; x += 16)
        for (int z = (site.Z - site.Reach - 16) & ~15; z <= site.Z + site.Reach; z += 16)
          world.World.InstallColumn({x, z, DimensionType::Upper}, LandOnly(terrain, {x, z, land.Dimension}));
      EXPECT_EQ(FaultsOf(*land.Plan, world), "") << Native::NameOf(SiteKind(kind)) << ", seed " << seed;
    }
}

// No lane cuts into a house, and no house into another.
TEST(Places, WhatHangsAboveADoorStaysThere) {
  using enum KitloCore::ItemId;
  for (int seed : {5, 6, 7, 8, 7733, 61803}) {
    Land land({.Seed = seed}, SiteKind::Village, {});
    ASSERT_TRUE(land.Plan);
    int lights = 0;
    ForEachBlock(*land.Plan, [&](Vector3i at, const Mark& mark) {
      if (!mark.Holds(Torch) && !mark.Holds(SlopeWool)) return;
      ++lights;
      EXPECT_EQ(land.At(at).ItemId(), mark.Block.ItemId()) << "seed " << seed << ", " << at.ToString();
    });
    // Guards against plans without such blocks, for which the check above would not run at all.
    EXPECT_GT(lights, 0);
  }
}

// Neither caves nor buildings take away what something rests on.
TEST(Places, NothingHangsInTheAir) {
  using enum KitloCore::ItemId;
  struct Case {
    SiteKind Kind;
    int Seed;
  };
  for (const Case& c : {Case{SiteKind::DesertPyramid, 4},
                        {SiteKind::Dungeon, 4},
                        {SiteKind::NetherBridge, 6},
                        {SiteKind::NetherBridge, 23},
                        {SiteKind::Stronghold, 6},
                        {SiteKind::Village, 7}}) {
    Land land({.Seed = c.Seed}, c.Kind, {});
    ASSERT_TRUE(land.Plan);
    const Site& site = *land.Plan->Where;
    // Scans the land and not the plan, because a cave or another building may have taken a block
    // away. y stops one short of both ends, so the cells above and below lie in the world.
    for (int x = site.X - site.Reach; x < site.X + site.Reach; ++x)
      for (int z = site.Z - site.Reach; z < site.Z + site.Reach; ++z)
        for (int y = 1; y < Native::COLUMN_HEIGHT - 1; ++y) {
          const Vector3i at(x, y, z);
          const BlockData block = land.At(at);
          const ItemId id = block.ItemId(), below = land.At(at + Vector3i::Down).ItemId();
          // Reads as: what belongs to this list needs something below it, other blocks count as
          // held. The two cases after it replace this answer: falling lava must stand on lava, and
          // a lantern turned upwards hangs from the cell above.
          bool isHeld = !Is::OneOf<Chest, Monster_Spawner, Hay_Bale, Cactus, Sugar_Canes>(id) || below != Air;
          if (block.SameBytes(Native::BlockDatas::FallingLava)) isHeld = below == Flowing_Lava;
          if (id == Lantern && block.OverlayDirection() == Direction::Up)
            isHeld = land.At(at + Vector3i::Up).ItemId() != Air;
          EXPECT_TRUE(isHeld) << Native::NameOf(c.Kind) << ", seed " << c.Seed << ": " << ToString(id) << " at "
                              << at.ToString();
        }
  }
}

TEST(Places, ChestsAndFurnacesTurnTheirFrontsToTheRoom) {
  using enum KitloCore::ItemId;
  constexpr Vector3i STEPS[] = {{0, 0, -1}, {1, 0, 0}, {0, 0, 1}, {-1, 0, 0}};
  for (int kind = 0; kind < Native::SITE_KINDS; ++kind)
    for (int seed : {5, 6, 7, 8}) {
      Land land({.Seed = seed}, SiteKind(kind), {});
      if (!land.Plan) continue;
      ForEachBlock(*land.Plan, [&](Vector3i at, const Mark& mark) {
        const BlockData block = land.At(at);
        if ((!mark.Holds(Chest) && !mark.Holds(Furnace)) || block.ItemId() != mark.Block.ItemId()) return;
        const ItemId before = land.At(at + STEPS[int(block.FaceDirection())]).ItemId();
        EXPECT_FALSE(Native::IsWhole(before))
            << Native::NameOf(SiteKind(kind)) << ", seed " << seed << ", " << at.ToString();
      });
    }
}

TEST(Places, HousesOfAllStylesStandAsIfBuiltByHand) {
  for (int house = 0; house < Native::HOUSE_DESIGNS; ++house)
    for (int style = 0; style < Native::VILLAGE_STYLES; ++style) {
      TestWorld world(1);
      Plan plan;
      plan.Add(Native::HouseModel(house, Native::VillageStyle(style), house % Native::HOUSE_COLOURS, true, style), 0,
               TestWorld::GROUND, 0);
      // The whole house is set before FaultsOf looks at it, since a torch or a pane checked
      // earlier might still lack its neighbours.
      ForEachBlock(plan, [&](Vector3i at, const Mark& mark) {
        const BlockDataPosition place = world.World.GetBlockDataPosition(at);
        place.SetBlock(mark.Block, false, false);
      });
      EXPECT_EQ(FaultsOf(plan, world), "") << "house " << house << ", style " << style;
    }
}

// The generator does not read the tables of blocks; the fences and panes that it joins must look as these tables say.
TEST(Places, JoinFencesAndPanesLikeThePlayer) {
  using enum KitloCore::ItemId;
  TestWorld world(0);
  const Vector3i middle(8, 20, 8), east = middle + Vector3i::Right;
  for (int id = 1; id < 255; ++id)
    for (ItemId fence : {Oak_Fence, Cobblestone_Wall, Glass_Pane}) {
      const BlockData other(ItemId(id), 0);
      // Ids that share the block object of Void have no block of their own to stand beside a
      // fence.
      if (&other.Block() == &BlockData(Void, 0).Block()) continue;
      world.Set(east, other);
      world.Set(middle, BlockData(fence, 0));
      const BlockDataPosition place = world.World.GetBlockDataPosition(middle);
      EvolvedBlocks reshaped;
      if (fence == Glass_Pane)
        GlassPaneIronBarBuilder::Build(place.BlockData(), place, reshaped, false);
      else
        FenceBuilder::Build(place.BlockData(), place, FenceHelper::GetType(fence), reshaped, false);
      // The second of the four neighbours is the one in the east, where other was set. The shape
      // to compare with is read from the world again, after the builder has run.
      const BlockData joined = Native::Joined(BlockData(fence, 0), {BlockData(), other, BlockData(), BlockData()});
      EXPECT_EQ(joined.AdditionalData(), place.BlockData().AdditionalData())
          << KitloCore::ToString(fence) << " beside " << KitloCore::ToString(ItemId(id));
    }
}

// Water, sand, fire and traps wait for somebody to touch them. Only what grows may change.
TEST(Places, NothingStirsBeforeSomebodyComes) {
  using enum KitloCore::ItemId;
  TestPlay play({.WorldType = KitloCore::WorldType::Endless, .RenderDistance = 9});
  const Vector3i start = play.Player().CurrentPosWorld();
  for (int kind = 0; kind < Native::SITE_KINDS; ++kind) {
    // With the options of the running game Land generates the same places, so its blocks can serve
    // as the state before.
    Land land(play.Services().Generator()->Land()->Options(), SiteKind(kind), start);
    ASSERT_TRUE(land.Plan);
    const Site& site = *land.Plan->Where;
    bool isThere = false;
    play.Player().TeleportToAnotherDimension(land.Dimension, [&] { isThere = true; });
    play.TickUntil([&] { return isThere && play.World().IsWorldBuilded(); });
    play.Stand({site.X + 5, site.Y + 1, site.Z});
    // The first wait was for the dimension, this one is for the land around the site, to which
    // Stand has moved the player. The 600 ticks count from there.
    play.TickUntil([&] { return play.World().IsWorldBuilded() && play.World().IsSettled(); });
    play.Tick(600);
    std::set<std::string> changed;
    ForEachBlock(*land.Plan, [&](Vector3i at, const Mark&) {
      // A block that is not loaded counts as a fault; otherwise a site out of sight would pass
      // without a look.
      if (!play.World().GetChunk(at)) return void(changed.insert("not loaded " + at.ToString()));
      const BlockData was = land.At(at), now = play.At(at);
      const bool grows =
          Is::OneOf<Farmland, Grass_Block, Dirt, Air, Snow, Grass_Path, Vines>(was.ItemId()) || Is::Crops(was.ItemId());
      if (was.ItemId() != now.ItemId() && !grows) changed.insert(KitloCore::ToString(was.ItemId()) + at.ToString());
      // Asked apart from grows, which would excuse water that runs into a cell of air.
      if (Is::Liquid(now.ItemId()) && !Is::Liquid(was.ItemId())) changed.insert("flow " + at.ToString());
    });
    // The message is built only when the check fails, so begin() is not read from an empty set.
    EXPECT_TRUE(changed.empty()) << Native::NameOf(SiteKind(kind)) << ' ' << changed.size() << ": " << *changed.begin();
  }
}

// Villagers run through the nearest door and stay where they find themselves at home.
TEST(Places, EveryDoorOfAVillageLeadsHome) {
  using enum KitloCore::ItemId;
  TestPlay play;
  auto& villager = dynamic_cast<Villager&>(
      *dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Farmer, TestPlay::START)).Controller());
  for (int house = 0; house < Native::HOUSE_DESIGNS; ++house)
    for (int style = 0; style < int(Native::VillageStyle::Snowy); ++style) {
      const auto model = Native::HouseModel(house, Native::VillageStyle(style), 0, true, house);
      const Vector3i corner(0, TestPlay::GROUND, 0);
      std::optional<Vector3i> home;
      for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 16; ++x)
          for (int z = 0; z < 16; ++z) {
            const bool isPart = x < model->SizeX && y < model->SizeY && z < model->SizeZ;
            // The loops cover 16 x 30 x 16 cells whatever the size of the model. Cells beyond it
            // take the block of LEAVE, which overwrites what a larger house before has left.
            const Mark& mark = isPart ? model->At(x, y, z) : Native::Marks::LEAVE;
            const BlockDataPosition place = play.World().GetBlockDataPosition(corner + Vector3i(x, y, z));
            // On the lowest layer the ground stays wherever the model does not place a block.
            if (y > 0 || mark.What == Mark::Use::Place) place.SetBlock(mark.Block, false, false);
            constexpr Vector3i STEPS[] = {{0, 0, -1}, {1, 0, 0}, {0, 0, 1}, {-1, 0, 0}};
            // y is the outermost loop, so the first door cell met is a lower one, and home is the
            // cell next to it inside the house.
            if (mark.Holds(Wooden_door) && !home) home = place.WorldPos + STEPS[int(mark.Block.FaceDirection())];
          }
      ASSERT_TRUE(home) << house;
      villager.Creature()->SetTransform({home->x, home->y, home->z});
      villager.Creature()->MovementController()->UpdateInPlace();
      play.Tick(25);  // the villager checks only now and then whether he is in a house
      // He may have walked away during the ticks, so he is put back before the question.
      villager.Creature()->SetTransform({home->x, home->y, home->z});
      villager.Creature()->MovementController()->UpdateInPlace();
      EXPECT_TRUE(villager.InHouse(false)) << "house " << house << ", style " << style;
    }
}

}  // namespace
}  // namespace Qel::Quarvo

// Portals: frames are lit and go out, and lead to the other dimension and back.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <optional>
#include <tuple>

#include "core/signals/Subscriptions.h"
#include "engine/base/Maths.h"
#include "engine/scene/Transform.h"
#include "entities/Entity.h"
#include "entities/LivingCreature.h"
#include "entities/species/foes/ZombieTrader.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CamType.h"
#include "input/camera/CameraController.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/portals/PortalPatternSettings.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// The y of the topmost ground layer: creatures are placed at FLOOR + 1, and a frame whose corner
// lies at FLOOR has its bottom row sunk into the ground.
constexpr int FLOOR = TestPlay::GROUND;

// A rectangle of obsidian by its outer size, so the opening is two smaller each way: the default 4
// x 5 leaves 2 x 3 = 6 cells for portal blocks. The tests rely on that 6.
struct Frame {
  Vector3i Corner = {12, FLOOR, 10};  // its lowest block at the low end
  bool IsAlongX = true;
  int Width = 4, Height = 5;

  // Turns steps along the frame and upwards into a place in the world. Steps outside the rectangle
  // are allowed, and some tests use them to reach the ground beside it. At(1, 1) is the lowest
  // cell of the opening at the low end, where fires are set.
  Vector3i At(int width, int height) const {
    return Corner + (IsAlongX ? Vector3i(width, height, 0) : Vector3i(0, height, width));
  }
  // Places the border only and leaves the opening as it was, so whoever builds in solid land must
  // clear it first. Corners are left out by default, because a portal has to light without them;
  // withCorners fills them too.
  void Build(TestPlay& play, bool withCorners = false) const {
    for (int w = 0; w < Width; ++w)
      for (int y = 0; y < Height; ++y) {
        const bool isSide = w == 0 || w == Width - 1, isEnd = y == 0 || y == Height - 1;
        // A corner is both side and end, so isSide != isEnd is false there; an inner cell is
        // neither and never gets this far. The default frame thus takes 2 * 3 + 2 * 2 = 10 blocks,
        // or 14 with corners.
        if ((isSide || isEnd) && (withCorners || isSide != isEnd)) play.Set(At(w, y), ItemId::Obsidian);
      }
  }
  // The fire only starts the lighting, so two ticks follow before the portal blocks are counted or
  // entered. The frame's surroundings must be loaded in the current dimension.
  void Open(TestPlay& play) const {
    Build(play);
    play.Set(At(1, 1), ItemId::Fire);
    play.Tick(2);
  }
  // Counts over the whole rectangle, border included, so a portal block that replaced obsidian
  // would show up as a surplus. Each comparison adds 0 or 1.
  int Portals(TestPlay& play) const {
    int count = 0;
    for (int w = 0; w < Width; ++w)
      for (int y = 0; y < Height; ++y) count += play.Id(At(w, y)) == ItemId::Portal;
    return count;
  }
};

TEST(Portals, FireInAFrameLightsItAndABrokenFrameGoesOut) {
  struct Case {
    const char* Name;
    Frame Shape;
    int Lit;
  };
  // Lit is the size of the opening, (Width - 2) * (Height - 2): 2 * 3 = 6, and 4 * 4 = 16 for the
  // large one, which spans x 14 to 19 and so crosses x = 16. The last two leave openings of 2 x 2
  // and 1 x 3, one short in one direction each, and must stay dark without leaving a record.
  const Case cases[] = {{"along x", {}, 6},
                        {"along z", {.IsAlongX = false}, 6},
                        {"across a border of columns", {.Corner = {14, FLOOR, 12}, .Width = 6, .Height = 6}, 16},
                        {"too low", {.Height = 4}, 0},
                        {"too narrow", {.Width = 3}, 0}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    c.Shape.Build(play);
    play.Set(c.Shape.At(1, 1), ItemId::Fire);
    play.Tick(2);
    EXPECT_EQ(c.Shape.Portals(play), c.Lit);
    EXPECT_EQ(play.Services().PortalManager()->Portals().size(), c.Lit ? 1u : 0u);
    // A frame that never lit has nothing to put out.
    if (!c.Lit) continue;
    // At(0, 2) is a block in the middle of one side. Losing a single block must take all the
    // portal blocks and the record with it.
    play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, c.Shape.At(0, 2), &play.Player(), false);
    play.Tick(2);
    EXPECT_EQ(c.Shape.Portals(play), 0);
    EXPECT_TRUE(play.Services().PortalManager()->Portals().empty());
  }
}

// As a ghast's fireball may leave it there.
TEST(Portals, FireInABurningOneLightsItAgain) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  // The frame is built once, so the second round sets its fire into a portal that already stands,
  // in place of one of its blocks. The missing block must come back, and the portal must not be
  // registered a second time.
  for (const char* name : {"empty frame", "burning portal"}) {
    SCOPED_TRACE(name);
    play.Set(frame.At(1, 1), ItemId::Fire);
    play.Tick(2);
    EXPECT_EQ(frame.Portals(play), 6);
    EXPECT_EQ(play.Services().PortalManager()->Portals().size(), 1u);
  }
}

TEST(Portals, ARecordWithoutCornersGetsThoseOfItsFrame) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  PortalManager& portals = *play.Services().PortalManager();
  ASSERT_EQ(portals.Portals().size(), 1u);
  // Both are copies: the registered record stays whole and serves as the measure for the one that
  // is spoilt.
  const PortalData whole = portals.Portals().front();
  PortalData damaged = whole;
  damaged.Corners.clear();
  // The check has to work the corners out again from the blocks that stand in the world, which is
  // why a real portal was lit first. It fills them into the record it is given and must leave the
  // position as it was.
  EXPECT_TRUE(portals.CheckPortalData(damaged, false));
  EXPECT_EQ(damaged.Corners, whole.Corners);
  EXPECT_EQ(damaged.Position, whole.Position);
}

TEST(Portals, TheirBlocksAreAnnouncedAsTheyComeAndGo) {
  // Counts from both sides of each change, the new block for what came and the old one for what
  // went. It is declared before the play and the subscription, so it is destroyed after them and
  // no event can reach a dead listener.
  struct Listener {
    int Came = 0, Gone = 0;
    void OnBlockChanged(const BlockChangedData& changes) {
      for (const BlockChangedDataItem& change : changes) {
        Came += change.NewData.ItemId() == ItemId::Portal;
        Gone += change.OldData.ItemId() == ItemId::Portal;
      }
    }
  } heard;
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  Core::Subscriptions subscriptions;
  subscriptions.Add<&Listener::OnBlockChanged>(play.World().BlockChanged, &heard);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  EXPECT_EQ(heard.Came, 6);
  // Digs one obsidian block, which is not counted itself; the 6 that are gone are the portal
  // blocks that fall with it.
  play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, frame.At(0, 2), &play.Player(), false);
  play.Tick(2);
  EXPECT_EQ(heard.Gone, 6);
}

TEST(Portals, FlintAndSteelLightsTheObsidianThatIsTapped) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Give(ItemId::Flint_and_Steel);
  play.Stand({13, FLOOR + 1, 8});
  // The aim is at the column of At(1, 0), a block of the bottom row, so the fire has to arise in
  // the opening above the block that was hit.
  play.Tap(Engine::Vec3(13, FLOOR + 0.5f, 10));
  play.Tick(2);
  EXPECT_EQ(frame.Portals(play), 6);
}

TEST(Portals, FlintAndSteelLightsAFrameInFrontOfAnObsidianSlope) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  // The slope stands one step behind the opening, and the player on the other side of the frame,
  // so his tap passes through the empty frame before it meets the slope. The fire then belongs in
  // the cell before the slope, which is At(1, 2), inside the frame.
  play.Set(frame.At(1, 2) + Vector3i(0, 0, 1), BlockData(ItemId::SlopeSpecial, 19));
  play.Give(ItemId::Flint_and_Steel);
  play.Stand({13, FLOOR + 1, 8});
  play.Tap(Engine::Vec3(13, FLOOR + 2, 10.5f));
  // No tick lies between the tap and this count, so the portal must already stand when Tap
  // returns.
  EXPECT_EQ(frame.Portals(play), 6);
}

TEST(Portals, ASeaOfLavaIsNoGroundForAnExit) {
  TestPlay play;
  play.Fill({-8, FLOOR, -8}, {24, FLOOR, 24}, BlockData(ItemId::Flowing_Lava, 0));
  play.Fill({2, 14, 2}, {13, 14, 13}, BlockData(ItemId::Netherrack, 0));  // the only land above the lava
  // Raises half of that land by one, so that it has a step in it, and an exit may stand at either
  // level.
  play.Fill({2, 15, 2}, {13, 15, 7}, BlockData(ItemId::Netherrack, 0));
  PortalPatternSettingsX x(*play.Services().PortalManager(), DimensionType::Upper);
  PortalPatternSettingsZ z(*play.Services().PortalManager(), DimensionType::Upper);
  // Each orientation has a search of its own, and both have to pass over the lava. A height below
  // 14 would mean that one took the lava for ground.
  for (PortalPatternSettings* exit :
       {static_cast<PortalPatternSettings*>(&x), static_cast<PortalPatternSettings*>(&z)}) {
    exit->FindSpaceForPortal({}, TestPlay::START);
    EXPECT_GE(exit->PortalPosition.y, 14);
  }
}

TEST(Portals, AnExitStandsOnTheLandOrOnTheSea) {
  struct Case {
    const char* Name;
    ItemId Block;
    Vector3i From, To;
    int Height;  // of the exit
  };
  constexpr Vector3i START = TestPlay::START;
  // The exit belongs one above the highest ground: a hill up to FLOOR + 40 gives FLOOR + 41, and
  // water up to FLOOR + 9 gives FLOOR + 10, as water does count here, unlike lava. The trunk of
  // six blocks must not lift it. The first case puts air into a single cell and so leaves the land
  // as it is.
  for (const Case& c : {Case{"land", ItemId::Air, START, START, FLOOR + 1},
                        {"a tree", ItemId::Wood, START, START + Vector3i(0, 5, 0), FLOOR + 1},
                        {"a hill", ItemId::Stone, {-8, FLOOR, -8}, {24, FLOOR + 40, 24}, FLOOR + 41},
                        {"the sea", ItemId::Flowing_Water, {-8, FLOOR, -8}, {24, FLOOR + 9, 24}, FLOOR + 10}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Fill(c.From, c.To, BlockData(c.Block, 0));
    PortalPatternSettingsX exit(*play.Services().PortalManager(), DimensionType::Upper);
    // The wanted height is the same in each case and matches none of the expected ones, so the
    // result has to come from the land.
    exit.FindSpaceForPortal({}, START + Vector3i(0, 20, 0));
    EXPECT_EQ(exit.PortalPosition.y, c.Height);
  }
}

// The square of the distance over the ground. Height is left out, and without a root the result
// stays a whole number that can be compared with a squared limit.
int SquareOf(Vector3i way) { return way.x * way.x + way.z * way.z; }

// Takes the player through a burning portal and returns when he has arrived. The place must be a
// portal block of the dimension he is in, since the wait is for a change of dimension.
void GoThrough(TestPlay& play, Vector3i portal) {
  const DimensionType from = play.World().CurrentDimension();
  play.Stand(portal);
  // The dimension changes while he is still on his way, so both conditions are needed; checks made
  // after the first alone could find him before he is put down.
  play.TickUntil([&] { return play.World().CurrentDimension() != from && !play.Player().IsEnteringPortal(); });
  play.Tick(5);
}

TEST(Portals, OneLeadsToTheOtherDimensionAndBack) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  const float health = play.Player().PlayerStats()->Health();
  const auto isCow = [](const Entity* entity) { return entity->Id() == EntityId::Cow; };
  const auto cows = [&] {
    return std::ranges::count_if(play.Services().EntityLifeCycleSystem()->GetEntities(), isCow);
  };
  // The cow goes in ahead of the player. It leaves the list of entities when the portal takes it
  // in, and that is the sign that it waits there.
  ASSERT_TRUE(play.Spawn(EntityId::Cow, frame.At(1, 1)));
  play.TickUntil([&] { return cows() == 0; }, 200);
  GoThrough(play, frame.At(1, 1));
  EXPECT_EQ(play.World().CurrentDimension(), DimensionType::Nether);
  // The journey has registered the exit. Records are kept in the order in which they were added,
  // so the entrance is at the front and the exit at the back.
  ASSERT_EQ(play.Services().PortalManager()->Portals().size(), 2u);
  EXPECT_EQ(cows(), 1);
  EXPECT_TRUE(play.Services().PortalManager()->Portals().front().Entities.empty()) << "it would come out again";
  // A copy, since it is still needed after ComeBack below, when the manager has been loaded anew.
  const PortalData exit = play.Services().PortalManager()->Portals().back();
  EXPECT_EQ(exit.DimensionType, DimensionType::Nether);
  EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), exit.Position), 6);
  // Position is at the foot of the gate, so the lowest portal block is one above it. That is why
  // journeys back start from Position + Up.
  EXPECT_EQ(play.Id(exit.Position + Vector3i::Up), ItemId::Portal);

  play.ComeBack();  // the way back is saved
  EXPECT_EQ(play.World().CurrentDimension(), DimensionType::Nether);
  GoThrough(play, exit.Position + Vector3i::Up);
  EXPECT_EQ(play.World().CurrentDimension(), DimensionType::Upper);
  EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), frame.At(1, 0)), 6);
  // Still two: the way back must end at the first portal and not build a third. The journeys must
  // not have cost him any health either.
  EXPECT_EQ(play.Services().PortalManager()->Portals().size(), 2u);
  EXPECT_EQ(play.Player().PlayerStats()->Health(), health);
}

TEST(Portals, TwoBelowLeadHomeAndTheFirstStaysTheWayBack) {
  TestPlay play({.RenderDistance = 7});
  PortalManager* portals = play.Services().PortalManager();
  const Frame home;
  home.Open(play);
  GoThrough(play, home.At(1, 1));
  const Vector3i first = portals->Portals().back().Position;
  // 40 blocks here answer to 320 above, as one block below counts for eight, yet this is still
  // near enough to lead to the portal at home.
  const Frame second{.Corner = first + Vector3i(40, 0, 0)};
  // Clears a passage as wide as the frame, from one below its foot to its top and three blocks to
  // either side, as the land down here may be solid and Build does not empty the opening.
  play.Fill(second.At(0, 0) - Vector3i(0, 1, 3), second.At(3, 4) + Vector3i(0, 0, 3), BlockData());
  second.Open(play);
  // Each round starts below, goes up by one gate and comes down again from home. Whichever gate
  // was used, the way down ends at the first, and the records stay at three. The second gate comes
  // both before and after the first, so that neither order can change the result.
  for (const Vector3i gate : {second.At(1, 1), first + Vector3i::Up, second.At(1, 1)}) {
    GoThrough(play, gate);
    EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), home.At(1, 0)), 6);
    play.ComeBack();
    // ComeBack loads the game anew, so the old pointer must not be used after it.
    portals = play.Services().PortalManager();
    GoThrough(play, home.At(1, 1));
    EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), first), 6);
    EXPECT_EQ(portals->Portals().size(), 3u);
    play.ComeBack();
    portals = play.Services().PortalManager();
  }

  // Older worlds have registered only the newest of them.
  std::erase_if(play.Services().GameData()->WorldData.Portals,
                [&](const PortalData& p) { return p.Position == first; });
  // The record was removed but the blocks still burn, so Find has to recognise the portal from a
  // cell inside it and give the same position as before. The player is below at this point, where
  // those blocks are loaded.
  EXPECT_EQ(portals->Find(DimensionType::Nether, first + Vector3i::Up * 2).PortalData.Position, first);
  // The other one is still registered and must not be mixed up with it. Its first corner is the
  // lowest cell of the opening, not of the frame.
  EXPECT_EQ(portals->Find(DimensionType::Nether, second.At(1, 1)).PortalData.Corners[0], second.At(1, 1));
}

TEST(Portals, TheNearestAnswersAndOnTheWayUpTheOneByWhichHeCame) {
  constexpr DimensionType ABOVE = DimensionType::Upper, BELOW = DimensionType::Nether;
  // Serves twice: as Out it means that no portal is found, and as CameBy it gives a place at x =
  // -1, where none of the cases has a portal.
  constexpr int NONE = -1;
  struct Case {
    const char* Name;
    DimensionType From;
    std::vector<int> Above, Below;  // x of the portals
    int In, CameBy, Out;
  };
  // An x below counts eightfold above. In at 320 is wanted at 40 below, which the first case has;
  // with only 0 there, 40 away still counts, but 1100 / 8 = 137 does not. On the way up the one he
  // came by wins over a nearer one: from 10 below, 0 is chosen although 80 fits exactly. From 40
  // below it no longer holds, and the outpost at 320 wins. From 200 below, 1600 above is too far
  // from 0, so nothing is found.
  const Case cases[] = {
      {"the nearest of two below", ABOVE, {0, 320}, {0, 40}, 320, NONE, 40},
      {"one below for several above", ABOVE, {0, 320}, {0}, 320, NONE, 0},
      {"nothing below so far away", ABOVE, {0, 1100}, {0}, 1100, NONE, NONE},
      {"back to the one of two by which he came", BELOW, {0, 8}, {1}, 1, 0, 0},
      {"back to the other", BELOW, {0, 8}, {1}, 1, 8, 8},
      {"back to it by another one below, too", BELOW, {0, 80}, {0, 10}, 10, 0, 0},
      {"back to the outpost that shares one with his home", BELOW, {0, 320}, {0}, 0, 320, 320},
      {"to the outpost, by a tunnel below", BELOW, {0, 320}, {0, 40}, 40, 0, 320},
      {"home, for whoever has lost his way", BELOW, {0}, {0, 40}, 40, 0, 0},
      {"to new land, for whoever has come far", BELOW, {0}, {0, 200}, 200, 0, NONE},
      {"the nearest, when the one by which he came is gone", BELOW, {100, 30}, {0}, 0, NONE, 30},
  };
  TestPlay play;
  PortalManager& portals = *play.Services().PortalManager();
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    // All cases share one play, so the records of the last one have to go first.
    play.Services().GameData()->WorldData.Portals.clear();
    // Records alone, with no blocks in the world behind them. The player's place is one up and one
    // to the side of the position, as it is where he stands and not the gate itself.
    const auto at = [](int x, DimensionType dimension) {
      return PortalData{.DimensionType = dimension, .Position = {x, 40, 0}, .PlayerPosition = {x, 41, 1}};
    };
    for (const int x : c.Above) portals.AddPortal(at(x, ABOVE));
    for (const int x : c.Below) portals.AddPortal(at(x, BELOW));
    // The second argument is where he stood by the portal above through which he went down, so it
    // is always made for the upper dimension, whichever way the case leads.
    const PortalResult out = portals.FindExit(at(c.In, c.From), at(c.CameBy, ABOVE).PlayerPosition);
    EXPECT_EQ(out.PortalIsFound ? out.PortalData.Position.x : NONE, c.Out);
    // Looking for an exit must neither add a record nor drop one.
    EXPECT_EQ(portals.Portals().size(), c.Above.size() + c.Below.size());
  }
}

TEST(Portals, OneThatHasGoneOutIsLitAgainInsteadOfASecondOneInTheHouse) {
  TestPlay play({.RenderDistance = 7});
  const Frame home;
  home.Open(play);
  GoThrough(play, home.At(1, 1));
  const Vector3i gate = play.Services().PortalManager()->Portals().back().Position;
  // Counts in a box around the gate that reaches beyond the walls at 6, so a second frame built
  // inside the house or close to it would change the numbers. It reads the current dimension, so
  // it only makes sense while the player is below.
  const auto count = [&](ItemId id) {
    int blocks = 0;
    for (int x = -9; x <= 9; ++x)
      for (int y = -4; y <= 9; ++y)
        for (int z = -9; z <= 9; ++z) blocks += play.Id(gate + Vector3i(x, y, z)) == id;
    return blocks;
  };
  // Two pairs of walls, seven blocks high, close the house with the gate in its middle.
  for (const int wall : {-6, 6}) {
    play.Fill(gate + Vector3i(wall, 0, -6), gate + Vector3i(wall, 6, 6), BlockData(ItemId::Wooden_Planks, 0));
    play.Fill(gate + Vector3i(-6, 0, wall), gate + Vector3i(6, 6, wall), BlockData(ItemId::Wooden_Planks, 0));
  }
  const int planks = count(ItemId::Wooden_Planks), obsidian = count(ItemId::Obsidian);
  const Frame second{.Corner = gate + Vector3i(40, 0, 0)};
  // In the second round another portal burns 40 blocks away. The journey must still light the old
  // frame at hand and not lead to the burning one.
  for (const bool hasSecond : {false, true}) {  // one that burns
    SCOPED_TRACE(hasSecond);
    if (hasSecond) {
      play.Fill(second.At(0, 0) - Vector3i(0, 0, 3), second.At(3, 4) + Vector3i(0, 0, 3), BlockData());
      second.Open(play);
    }
    // Taking one portal block puts out the rest, while the obsidian stays whole.
    play.Set(gate + Vector3i::Up, ItemId::Air);
    play.Tick(2);
    ASSERT_EQ(count(ItemId::Portal), 0);
    bool isHome = false;
    // With the gate out there is no way home through it, so he is moved directly. The callback
    // alone is not enough: the land around must also be built and settled before he can enter the
    // portal at home.
    play.Player().TeleportToAnotherDimension(DimensionType::Upper, [&] { isHome = true; });
    play.TickUntil([&] { return isHome && play.World().IsWorldBuilded() && play.World().IsSettled(); });
    GoThrough(play, home.At(1, 1));
    EXPECT_EQ(count(ItemId::Portal), 6);
    EXPECT_EQ(count(ItemId::Wooden_Planks), planks);
    // As much obsidian as before shows that the old frame was used and none was added, and the
    // unchanged planks show that no room was broken into the walls.
    EXPECT_EQ(count(ItemId::Obsidian), obsidian);
    EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), gate), 6);
  }
}

// Each cross-section of the room looks like an empty frame, and some are closer to where the exit is wanted.
TEST(Portals, ABunkerOfObsidianAroundTheExitStaysAsItIs) {
  TestPlay play({.RenderDistance = 7});
  const Frame home;
  home.Open(play);
  GoThrough(play, home.At(1, 1));
  const PortalManager& portals = *play.Services().PortalManager();
  const Vector3i gate = portals.Portals().back().Position;
  // The shell measures 18 x 10 x 18 and is one block thick; wall is the step inwards from its
  // corners to the hollow. Its floor lies one below the gate's foot.
  const Vector3i low = gate + Vector3i(-8, -1, -8), high = gate + Vector3i(9, 8, 9), wall(1, 1, 1);
  const auto count = [&](ItemId id) {
    int blocks = 0;
    for (int x = low.x; x <= high.x; ++x)
      for (int y = low.y; y <= high.y; ++y)
        for (int z = low.z; z <= high.z; ++z) blocks += play.Id({x, y, z}) == id;
    return blocks;
  };
  // The order matters: the first round builds the bunker around the burning exit, and the second
  // finds it standing and only puts the exit out.
  for (const bool burns : {true, false}) {
    SCOPED_TRACE(burns ? "the exit burns" : "the exit has gone out");
    if (burns) {
      std::map<std::tuple<int, int, int>, BlockData> kept;
      // Saves the gate before the fill overwrites it. Only the plane z = 0 is kept, so this relies
      // on an exit that lies along x. The slice is 6 x 5, the gate's height and a little more than
      // its width.
      for (int x = -2; x <= 3; ++x)
        for (int y = 0; y <= 4; ++y) kept[{x, y, 0}] = play.At(gate + Vector3i(x, y, 0));
      play.Fill(low, high, BlockData(ItemId::Obsidian, 0));
      play.Fill(low + wall, high - wall, BlockData());
      // No tick passes between the filling and the end of this loop, so the portal is not judged
      // while part of its frame is missing.
      for (const auto& [at, block] : kept)
        play.Set(gate + Vector3i(std::get<0>(at), std::get<1>(at), std::get<2>(at)), block);
    } else {
      play.Set(gate + Vector3i::Up, ItemId::Air);
    }
    play.Tick(2);
    // Counted anew in each round, once the bunker stands, so that it measures just what the
    // journey adds or takes.
    const int obsidian = count(ItemId::Obsidian);
    bool isHome = false;
    play.Player().TeleportToAnotherDimension(DimensionType::Upper, [&] { isHome = true; });
    play.TickUntil([&] { return isHome && play.World().IsWorldBuilded() && play.World().IsSettled(); });
    GoThrough(play, home.At(1, 1));
    EXPECT_EQ(count(ItemId::Portal), 6);
    EXPECT_EQ(count(ItemId::Obsidian), obsidian);
    EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), gate), 6);
  }
}

TEST(Portals, OneThatHasGoneOutAtAnOutpostIsLitForWhoeverComesFromBelow) {
  TestPlay play({.RenderDistance = 7});
  const PortalManager& portals = *play.Services().PortalManager();
  // Moves him within the dimension and waits for the land there. The two ticks come first because
  // the land he leaves is built and settled already, and the wait could end before the move has
  // any effect.
  const auto goTo = [&](Vector3i place) {
    play.Player().Teleportation()->TeleportTo(place, false);
    play.Tick(2);
    play.TickUntil([&] { return play.World().IsWorldBuilded() && play.World().IsSettled(); });
  };
  const Frame home;
  home.Open(play);
  GoThrough(play, home.At(1, 1));
  const Vector3i first = portals.Portals().back().Position;
  const Frame second{.Corner = first + Vector3i(40, 0, 0)};
  play.Fill(second.At(0, 0) - Vector3i(0, 1, 3), second.At(3, 4) + Vector3i(0, 0, 3), BlockData());
  second.Open(play);
  // Where somebody who enters the second gate is wanted above. It lies about 320 blocks from home,
  // too far for the portal there to be the natural answer.
  const Vector3i above =
      PortalManager::TranslateCoordinates(portals.Portals().back().Position, DimensionType::Nether).Position;
  GoThrough(play, first + Vector3i::Up);

  // Beside the wanted place and not on it, so the frame has to be searched for. It is never lit,
  // and so there is no record that could lead to it.
  const Frame outpost{.Corner = {above.x + 9, FLOOR, above.z - 7}};
  // He has to be there before the frame is built, so that its surroundings are loaded.
  goTo(outpost.Corner + Vector3i(0, 1, 3));
  outpost.Build(play);
  goTo(TestPlay::START);
  GoThrough(play, home.At(1, 1));
  // He went down at home, but the second gate leads to the outpost, and the dark frame there must
  // be lit for him instead of a new one being built.
  GoThrough(play, second.At(1, 1));
  EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), outpost.At(1, 0)), 6);
  EXPECT_EQ(outpost.Portals(play), 6);
}

TEST(Portals, OneArrivesBeforeTheMiddleOfTheGateAwayFromLavaAndPits) {
  struct Case {
    const char* Name;
    bool IsAlongX;
    Vector3i From, To;  // of lava or a pit, seen from the low end of the gate's foot
    ItemId Block;
    Vector3i Place;
  };
  constexpr ItemId LAVA = ItemId::Flowing_Lava, PIT = ItemId::Air;
  // Places count from the frame's corner, with the opening at steps 1 and 2. On open land he
  // stands at z + 1, or at x - 1 for a gate along z. A pit of five blocks sends him to the other
  // side, one of three does not. The beam is at the height of his head, and the wall leaves only
  // two free cells. With lava up to x = 1 on both sides he keeps one step away from it, at x = 3.
  // The open cases fill just the corner block, which the frame covers anyway.
  for (const Case& c : {Case{"open land", true, {}, {}, ItemId::Obsidian, {1, 1, 1}},
                        {"open land beside a gate along z", false, {}, {}, ItemId::Obsidian, {-1, 1, 1}},
                        {"lava behind it", true, {0, 0, 2}, {4, 0, 2}, LAVA, {1, 1, -1}},
                        {"a pit behind it", true, {0, -4, 2}, {4, 0, 2}, PIT, {1, 1, -1}},
                        {"a shallow pit behind it", true, {0, -2, 2}, {4, 0, 2}, PIT, {1, 1, 1}},
                        {"a low beam behind it", true, {-1, 2, 1}, {4, 2, 1}, ItemId::Stone, {1, 1, -1}},
                        {"a wall behind it", true, {-2, 1, 3}, {5, 5, 3}, ItemId::Stone, {1, 1, -1}},
                        {"lava before and behind it", true, {-3, 0, -3}, {1, 0, 3}, LAVA, {3, 1, 1}}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    const Frame frame{.IsAlongX = c.IsAlongX};
    play.Fill(frame.Corner + c.From, frame.Corner + c.To, BlockData(c.Block, 0));
    // After the fill, since some of the lava runs under the gate and the frame has to replace it
    // there. The corners are filled so that no hole is left in its foot.
    frame.Build(play, true);
    play.Set(frame.At(1, 1), ItemId::Fire);
    play.Tick(2);
    ASSERT_EQ(play.Services().PortalManager()->Portals().size(), 1u);
    EXPECT_EQ(play.Services().PortalManager()->Portals()[0].PlayerPosition - frame.Corner, c.Place);
  }
}

TEST(Portals, WhoComesOutLooksAwayFromTheGate) {
  // side is where he should come out at home: 1 towards positive z or x, -1 the opposite.
  for (const bool isAlongX : {true, false})
    for (const int side : {1, -1}) {
      SCOPED_TRACE(std::string(isAlongX ? "along x" : "along z") + (side > 0 ? ", before it" : ", behind it"));
      TestPlay play;
      // In third person the camera stands apart from him, so it could end up on the far side of
      // the gate and look at him through it.
      play.Services().GameSettings()->SetCamType(int(CamType::TPC));
      const Frame frame{.IsAlongX = isAlongX};
      const Vector3i across = isAlongX ? Vector3i(0, 0, 1) : Vector3i(1, 0, 0);
      frame.Build(play, true);
      // Two rows of magma along the gate, one step longer than it at each end, spoil the side
      // opposite to the wanted one.
      for (const int away : {1, 2})  // nobody arrives there
        play.Fill(frame.At(-1, 0) - across * side * away, frame.At(4, 0) - across * side * away,
                  BlockData(ItemId::Magma_Block, 0));
      play.Set(frame.At(1, 1), ItemId::Fire);
      play.Tick(2);
      // Checks the view at whichever gate is nearest, so it serves in both dimensions, and returns
      // the way out so that the caller can check the side.
      const auto expectViewOut = [&] {
        const PortalManager& portals = *play.Services().PortalManager();
        const PortalData gate =
            portals.FindClosestFromPos(play.Player().CurrentPosWorld(), play.World().CurrentDimension()).PortalData;
        const Vector3i way = play.Player().CurrentPosWorld() - gate.Position;
        // Only the part across the gate counts, as he may stand a step to one side along it. If he
        // stood in the gate's own plane this would be zero, its normalised form not a number, and
        // the comparison below would fail.
        const Engine::Vec3 out = gate.IsDirectionX ? Engine::Vec3(0, 0, way.z) : Engine::Vec3(way.x, 0, 0);
        const CameraController& camera = *play.Player().Camera();
        EXPECT_GT(glm::dot(camera.LookDirection(), glm::normalize(out)), 0.99f);
        EXPECT_GT(glm::dot(camera.Pose().Position() - ToV3(gate.Position), out), 0) << "it looks through the gate";
        // His body must turn with the camera. The difference is taken as an angle, so that 359 and
        // 0 degrees count as close.
        EXPECT_NEAR(Engine::DeltaAngle(play.Player().PlayerMob()->Yaw(), camera.GetLook()), 0, 0.1f);
        return out;
      };
      // He sets out with opposite views, so the view at the end cannot simply be the one he
      // brought along.
      for (const float yaw : {0.0f, 180.0f}) {
        play.Stand(TestPlay::START, yaw);
        GoThrough(play, frame.At(1, 1));
        expectViewOut();
        GoThrough(play, play.Services().PortalManager()->Portals().back().Position + Vector3i::Up);
        // Only at home is the side prescribed. Below, the first call checks just that he looks
        // away from the gate.
        EXPECT_GT(glm::dot(expectViewOut(), Engine::Vec3(across.x, 0, across.z) * float(side)), 0);
      }
    }
}

// They have gathered there while the player was near, and would fall upon him when he comes back.
TEST(Portals, NoFoeWaitsAtTheGateForWhoeverComesBack) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  // Entity::Id serves as the projection, so the list of entities is compared by kind without a
  // loop.
  const auto count = [&](EntityId kind) {
    return std::ranges::count(play.Services().EntityLifeCycleSystem()->GetEntities(), kind, &Entity::Id);
  };
  // Long enough that the cure cannot end during the test, which would turn the patient into
  // another kind and spoil the count.
  constexpr float CURE = 500;  // s
  ASSERT_TRUE(play.Spawn(EntityId::Creeper, {16, FLOOR + 1, 5}));
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {12, FLOOR + 1, 5}));
  ASSERT_TRUE(play.Spawn(EntityId::Creeper, {-14, FLOOR + 1, 10}));  // too far away to matter
  auto* patient = play.Spawn(EntityId::ZombieTrader, {20, FLOOR + 1, 5}, {0, int(EntityId::Farmer)});
  ASSERT_TRUE(patient);
  // The casts are to references, so a creature of an unexpected kind throws here instead of
  // passing unnoticed.
  dynamic_cast<ZombieTrader&>(*dynamic_cast<LivingCreature&>(*patient).Controller()).SetTimeToCure(CURE);
  GoThrough(play, frame.At(1, 1));
  const Vector3i exit = play.Services().PortalManager()->Portals().back().Position + Vector3i::Up;
  GoThrough(play, exit);
  // Of two creepers the one by the gate is gone and the far one, 26 blocks to the side, is left.
  // The cow is no foe, and the trader is being cured, so both stay although they stood just as
  // near.
  EXPECT_EQ(count(EntityId::Creeper), 1);
  EXPECT_EQ(count(EntityId::Cow), 1);
  EXPECT_EQ(count(EntityId::ZombieTrader), 1);
}

TEST(Portals, WhoComesBackToASnowyOneStandsBesideItNotInTheCaveBelow) {
  TestPlay play;
  const Frame frame;
  // Leaves a roof of two layers, FLOOR - 1 and FLOOR, over a cave wide enough to lie beneath both
  // sides of the gate.
  play.Fill({6, 1, 4}, {22, FLOOR - 2, 16}, BlockData());  // the cave
  frame.Build(play);
  // Two strips, z 5 to 9 and 11 to 15, cover the land on both sides but leave out z = 10, the
  // plane of the frame, whose opening must stay empty.
  for (const int z : {frame.Corner.z - 5, frame.Corner.z + 1})
    play.Fill({6, FLOOR + 1, z}, {22, FLOOR + 1, z + 4}, BlockData(ItemId::Snow, 0).WithHeight(3));
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  GoThrough(play, frame.At(1, 1));
  GoThrough(play, play.Services().PortalManager()->Portals().back().Position + Vector3i::Up);
  // The snow fills part of the very cell in which he should stand. If it counted as an obstacle,
  // the next free place would be down in the cave.
  EXPECT_EQ(play.Player().CurrentPosWorld().y, FLOOR + 1);
}

TEST(Portals, WhoComesHomeToOneUpstairsStandsBesideItWhateverTheFloor) {
  constexpr int UPSTAIRS = FLOOR + 6;
  struct Case {
    const char* Name;
    BlockData Floor;
    float Height;  // of his feet, above the floor of its cells
  };
  for (const Case& c : {Case{"planks", BlockData(ItemId::Wooden_Planks, 0), 1},
                        {"lower slabs", BlockData(ItemId::Stone_Slab, 0).WithHeight(7), 0.5f},
                        {"upper slabs", BlockData(ItemId::Stone_Slab, 0).WithHeight(7).WithAdditional(1), 1},
                        {"stairs", BlockData(ItemId::Oak_Wood_Stairs, 0), 0.5f}})
    for (const bool hasCarpet : {false, true}) {
      SCOPED_TRACE(std::string(c.Name) + (hasCarpet ? " with a carpet" : ""));
      TestPlay play;
      const Frame frame{.Corner = {12, UPSTAIRS, 10}};
      // The floor comes before the frame, which then replaces its own row of it. Nothing is put
      // below the floor, so a wrong place would let him drop to the ground six blocks down.
      play.Fill({7, UPSTAIRS, 5}, {20, UPSTAIRS, 15}, c.Floor);
      frame.Build(play, true);
      for (const int z : {frame.Corner.z - 5, frame.Corner.z + 1})
        if (hasCarpet)
          play.Fill({7, UPSTAIRS + 1, z}, {20, UPSTAIRS + 1, z + 4}, BlockData(ItemId::Carpet, 0).WithHeight(0));
      play.Set(frame.At(1, 1), ItemId::Fire);
      play.Tick(2);
      GoThrough(play, frame.At(1, 1));
      GoThrough(play, play.Services().PortalManager()->Portals().back().Position + Vector3i::Up);
      // Gives him time to come to rest, as the height is compared to a hundredth of a block.
      play.Tick(20);
      // The carpet lies in the cell above the floor and is 1/16 thick, so with it his feet are at
      // 1 + 1/16 over any floor. For lower slabs that is 0.5 + 0.5625 = 1.0625.
      const float carpet = hasCarpet ? 1 + 1 / 16.0f - c.Height : 0;
      EXPECT_NEAR(play.Player().TrPosition().y, float(UPSTAIRS) + c.Height + carpet, 0.01f);
    }
}

TEST(Portals, InTheLowerDimensionAnExitStandsWhereOneCanWalkOn) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  // The searches below read the blocks of the lower dimension, so he has to be there first.
  GoThrough(play, frame.At(1, 1));
  constexpr Vector3i CORNER{16, 0, 16};  // of the column in which the exit is wanted
  constexpr int SEA = 30;                // the top of the lava
  // Replaces the land from x and z 0 to 47, the wanted column with a ring of one column around it:
  // lava from 1 to 30, and nothing from there up to 122.
  play.Fill(CORNER - Vector3i(16, -1, 16), CORNER + Vector3i(31, SEA, 31), BlockData(ItemId::Flowing_Lava, 0));
  play.Fill(CORNER + Vector3i(-16, SEA + 1, -16), CORNER + Vector3i(31, 122, 31), BlockData());
  struct Case {
    const char* Name;
    Vector3i From, To;  // land that is added, seen from that corner
    int Height;         // of the exit
  };
  // Land is added and never taken away, so each case must win over those before it. The first
  // block is sunk in the lava and changes nothing, so the exit hangs just above the sea at 31. An
  // island at 60 is beaten by a ledge at 80 that leads on, that one by a lower ledge at 71, and
  // both by broad land at 100, although the wanted height is 50.
  for (const Case& c : {Case{"nothing but lava", {0, 1, 0}, {0, 1, 0}, SEA + 1},
                        {"an island too far away", {10, 40, 10}, {15, 40, 15}, SEA + 1},
                        {"an island", {1, 60, 1}, {9, 60, 9}, 61},
                        {"a ledge in the corner that leads on", {-16, 80, -16}, {0, 80, 0}, 81},
                        {"a ledge that leads on, to step down to", {-16, 71, 2}, {3, 71, 3}, 73},
                        {"land that leads on", {-16, 100, 0}, {31, 100, 15}, 101}}) {
    SCOPED_TRACE(c.Name);
    play.Fill(CORNER + c.From, CORNER + c.To, BlockData(ItemId::Netherrack, 0));
    PortalPatternSettingsX x(*play.Services().PortalManager(), DimensionType::Nether);
    PortalPatternSettingsZ z(*play.Services().PortalManager(), DimensionType::Nether);
    for (PortalPatternSettings* exit :
         {static_cast<PortalPatternSettings*>(&x), static_cast<PortalPatternSettings*>(&z)}) {
      exit->FindSpaceForPortal({}, CORNER + Vector3i(0, 50, 0));
      // One block of tolerance, since the two orientations need not settle at the same height: for
      // the ledge at 71 anything from 72 to 74 will do.
      EXPECT_NEAR(exit->PortalPosition.y, c.Height, 1);
      // 16 blocks below are 128 above, so an exit further off would be too far from the portal he
      // came by.
      EXPECT_LT(SquareOf(exit->PortalPosition - CORNER), 16 * 16) << "the way home would end at another portal";
    }
  }
}

TEST(Portals, OneIsHeardBeforeItsLoadingScreenSilencesAll) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  std::optional<bool> isHeard;
  // The first answer is kept, whatever is heard if the event comes again. The subscription needs
  // its name, as a temporary would end at once.
  const Engine::Subscription entered = play.Player().PlayerMob()->NetherPortalEntered.Subscribe(
      [&](const PortalResult&) { isHeard = isHeard.value_or(play.Sounds.Has("Portal")); });
  play.Stand(frame.At(1, 1));
  play.TickUntil([&] { return isHeard.has_value(); });
  EXPECT_TRUE(*isHeard);
}

TEST(Portals, TheyAreSilentInASharedWorldWhereTheyLeadNowhere) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  // Set after the portal was lit in the ordinary way, so that the silence is due to the shared
  // world and not to a portal that never burned.
  play.Services().GameData()->IsPeer2PeerServer = true;
  play.Stand(frame.At(1, 1));
  play.Tick(5);
  EXPECT_FALSE(play.Sounds.Has("Portal"));
}

TEST(Portals, WhoWaitsInsideComesOutWhenThePortalBreaksButNoFoeIntoAPeacefulWorld) {
  for (const auto& [kind, comesOut] : {std::pair(EntityId::Cow, true), {EntityId::Zombie, false}}) {
    SCOPED_TRACE(ToString(kind));
    TestPlay play;
    const Frame frame;
    frame.Build(play);
    play.Set(frame.At(1, 1), ItemId::Fire);
    play.Tick(2);
    // The copy is needed because kind is a structured binding, which not all compilers let a
    // lambda capture by reference.
    const auto count = [&, kind = kind] {
      return std::ranges::count(play.Services().EntityLifeCycleSystem()->GetEntities(), kind, &Entity::Id);
    };
    ASSERT_TRUE(play.Spawn(kind, frame.At(1, 1)));
    // Gone from the list means taken in by the portal, which the record then confirms.
    play.TickUntil([&] { return count() == 0; }, 200);
    ASSERT_EQ(play.Services().PortalManager()->Portals().front().Entities.size(), 1u);
    // Only now, while the creature is held in the record: it was spawned and taken in under the
    // former difficulty, so the rule has to be applied when it comes out.
    play.Services().GameSettings()->SetDifficulty(LevelDifficulty::Peaceful);
    play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, frame.At(0, 2), &play.Player(), false);
    play.Tick(4);
    // The flag stands for the number expected, 1 for the cow and 0 for the zombie.
    EXPECT_EQ(count(), comesOut);
  }
}

TEST(Portals, WhoIsKilledOnTheWayWakesBesideTheEntrance) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Tick(2);
  // Gives the world a saved state from before the journey, with him outside the portal.
  play.Save();
  play.Stand(frame.At(1, 1));
  play.TickUntil([&] { return play.Player().IsEnteringPortal(); });
  // The end has to come in the middle of the journey, so the wait above stops as soon as he is
  // entering and only a few ticks are added.
  play.Tick(3);
  play.Crash();
  EXPECT_EQ(play.World().CurrentDimension(), DimensionType::Upper);
  EXPECT_LT(Vector3i::Distance(play.Player().CurrentPosWorld(), frame.At(1, 0)), 8);
}

TEST(Portals, ADogOnALeadSurvivesACrashOnTheWay) {
  TestPlay play;
  const Frame frame;
  frame.Build(play);
  play.Set(frame.At(1, 1), ItemId::Fire);
  play.Stand(TestPlay::START);
  auto* dog = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Wolf, TestPlay::START + Vector3i(2, 0, 0)));
  ASSERT_TRUE(dog);
  // The dog must belong to him before the lead is used, so that it is his own dog that he leads.
  dog->OwnerId = play.Player().PlayerOfflineId();
  dog->DoUsableAction(play.Give(ItemId::Lead), &play.Player());
  ASSERT_TRUE(dog->LeadKnot);
  play.Save();
  bool isSaved = false;
  // Subscribed after the explicit save, so that only a later round of saving sets the flag.
  auto saved = play.Services().SaveManager()->RoundEnded.Subscribe([&](int64_t, bool) { isSaved = true; });
  play.Stand(frame.At(1, 1));
  // The crash must find a save that was finished while this journey was beginning, for then the
  // dog may be written down with him, with the world, or with both.
  play.TickUntil([&] { return play.Player().IsEnteringPortal() && isSaved; });
  // Ends the subscription before the game it belongs to is torn down.
  saved = {};
  play.Crash();
  play.Tick(40);
  // Exactly one: none would be a dog lost on the way, and two would be one restored from two
  // places.
  EXPECT_EQ(std::ranges::count(play.Services().EntityLifeCycleSystem()->GetEntities(), EntityId::Wolf, &Entity::Id), 1);
}

}  // namespace
}  // namespace Qel::Quarvo

/*
 * Follows guides, the ghosts of a plan that the player fills block by block, from laying to their
 * end. Lay builds a plan that is not to stand at once and registers it with BlueprintManager, Tap
 * builds the block of a single ghost, and the mark, a BlueprintEntity, points to the place to fill
 * next. The tests compare the manager's counts with the cells of the world, also after leaving and
 * coming back, in another dimension and in a shared game. Much of it takes effect in a later tick,
 * so the ticks between the steps matter.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "benchmarks/PlacingTable.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/guides/BlueprintEntity.h"
#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Conversions.h"
#include "input/camera/CameraController.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/fixtures/Bed.h"
#include "native/BlockDatas.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IBuildManager.h"
#include "tests/blueprints/Plots.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Rotation = Blueprint::Rotation;

constexpr DimensionType HERE = DimensionType::Upper;
// The corner most guides are laid at. Tests add offsets to it to name a single cell.
constexpr Vector3i PLACE = TestPlay::START + Vector3i(6, 0, 6);

// Each test has a world of its own, so guides and marks of one cannot reach another.
struct Guides : testing::Test {
  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};

  Guides() { Manager().SetShow(nullptr); }
  BlueprintManager& Manager() { return *Play.Services().BlueprintManager(); }

  // Two planks, and a bed of a colour on top of them.
  static BlueprintPtr Plan() {
    auto plan = std::make_shared<Blueprint>();
    plan->Size = {1, 2, 2};
    // The lowest bit of the number tells the head of a bed from its foot, the colour stands above
    // it: colour 3 gives 6 for the foot and 7 for the head.
    const BlockData bed = BlockData(ItemId::Bed, 3 << 1)
                              .WithHeight(11)
                              .WithFace(KitloCore::Direction::South)
                              .WithOverlay(KitloCore::Direction::None);
    BlockData head = bed;
    head.SetDecorId(3 << 1 | 1);
    // Cells run along z first, then up: 0 and 1 are the planks, 2 is the foot above the first, 3
    // the head above the second.
    plan->Items = {{ItemId::Wooden_Planks, 2}, {ItemId::Wooden_Planks, 2}, bed, head};
    plan->SetName("Bedstead");
    return plan;
  }
  // The new guide is the last in the list. The reference lasts only as long as the guide, so tests
  // that finish or remove it keep its Guid instead.
  BlueprintData& Lay(BlueprintPtr plan, Vector3i place, Rotation turn = Rotation::Degree0, DimensionType where = HERE) {
    Manager().CreateBlueprintInstance(Blueprint::Build(Play.Services(), std::move(plan), where, place, false, turn));
    Play.Tick();
    return *Manager().Guides().back();
  }
  // Tells whether a block was built. The tick after it lets the guide and its mark catch up before
  // the test looks at them.
  bool Tap(Vector3i place, DimensionType where = HERE) {
    const bool isBuilt =
        BlueprintWorldExtention::BuildBlock(Play.Player(), where, place, Play.Services(), nullptr, false).Success;
    Play.Tick();
    return isBuilt;
  }
  // The first mark there is, or null when no guide has one.
  BlueprintEntity* Mark() {
    return BlueprintEntity::ActiveEntities().empty() ? nullptr : BlueprintEntity::ActiveEntities().front();
  }
};

TEST_F(Guides, AreFilledAlongTheMark) {
  BlueprintData& guide = Lay(Plan(), PLACE);
  const KitloCore::Guid id = guide.Guid;
  EXPECT_EQ(guide.TotalBlockCount(), 4);
  EXPECT_EQ(Play.Id(PLACE), ItemId::Air);
  // Planks can be placed at once and are shown. The bed has nothing below it yet, so its ghost is
  // there but not visible.
  EXPECT_TRUE(Play.At(PLACE).IsVisibleBlueprint());
  EXPECT_TRUE(Play.At(PLACE + Vector3i::Up).IsInvisibleBlueprint());

  // Two taps set the two planks, and the count falls from 4 to 3 and then to 2.
  for (int left : {3, 2}) {
    ASSERT_TRUE(Mark() && Mark()->HasSelection());
    // The ray starts three blocks above the mark and goes straight down, so a reach of 3 meets it
    // and a reach of 2 ends too early.
    const Engine::Ray fromAbove{ToV3(Mark()->WorldSelectionPos()) + Engine::UP * 3.0f, -Engine::UP};
    EXPECT_EQ(AABBGetFirstBlueprintSelectionHitEntity(fromAbove, 3), Mark());
    EXPECT_EQ(AABBGetFirstBlueprintSelectionHitEntity(fromAbove, 2), nullptr) << "out of reach";
    EXPECT_TRUE(Tap(Mark()->WorldSelectionPos()));
    EXPECT_EQ(Manager().CountBlocks(id).Count, left);
  }
  // A block that is dug out again is missing again.
  Play.Services().GeneralBuildManager()->Dig(HERE, PLACE, nullptr, false);
  Play.Tick();
  EXPECT_EQ(Manager().CountBlocks(id).Count, 3);
  EXPECT_TRUE(Play.At(PLACE).IsVisibleBlueprint());
  EXPECT_TRUE(Play.At(PLACE + Vector3i::Up).IsInvisibleBlueprint()) << "nothing holds it any more";
  EXPECT_TRUE(Tap(PLACE));

  EXPECT_FALSE(Tap(PLACE + Vector3i(0, 1, 1)));  // a bed is set by its foot
  // One tap on the foot brings the head along. With both planks in place that was the last gap, so
  // the guide and its mark go.
  EXPECT_TRUE(Tap(Mark()->WorldSelectionPos()));
  Play.Tick(2);
  EXPECT_FALSE(Manager().IsBlueprintValid(id));
  EXPECT_FALSE(Mark());
  for (int i = 0; i < 4; ++i) {
    // Undoes the order of the cells: i = 3 gives one up and one along z, the head of the bed.
    const Vector3i at = PLACE + Vector3i(0, i / 2, i % 2);
    EXPECT_EQ(Play.At(at).ItemId(), Plan()->Items[size_t(i)].ItemId()) << i;
    EXPECT_EQ(Play.At(at).DecorId(), Plan()->Items[size_t(i)].DecorId()) << i;
  }
}

TEST_F(Guides, AreFilledByTapsWhateverHeHolds) {
  Lay(Plan(), PLACE);
  Play.Set(PLACE + Vector3i(-1, 0, 0), ItemId::Glass);  // a wall in front of it is nearer
  Play.Stand(PLACE + Vector3i(-4, 0, 0));
  Play.Tap(PLACE);
  EXPECT_TRUE(Play.At(PLACE).IsBlueprint());
  // With the glass gone, the same tap from the same spot reaches the ghost.
  Play.Set(PLACE + Vector3i(-1, 0, 0), BlockData());
  Play.Tap(PLACE);
  EXPECT_EQ(Play.Id(PLACE), ItemId::Wooden_Planks);
  EXPECT_EQ(Play.At(PLACE).DecorId(), 2);
  EXPECT_EQ(Manager().GetCurrentBlueprintData(), Manager().Guides().front().get());
}

// On a meadow plants stand before nearly every ghost.
TEST_F(Guides, AreFilledThroughPlants) {
  Lay(Plan(), PLACE);
  // The first cell lies between him and the ghost. The second is three further along z, where the
  // plant has no ghost behind it.
  const Vector3i before = PLACE + Vector3i(-1, 0, 0), aside = before + Vector3i(0, 0, -3);
  Play.Stand(PLACE + Vector3i(-4, 0, 0));
  Play.Give(ItemId::Stone, 9);
  for (const BlockData plant : {BlockData(ItemId::Dandelion, 0), {ItemId::Flower, 4}, {ItemId::Shrub, 1}}) {
    SCOPED_TRACE(ToString(plant.ItemId()));
    Play.Set(before, plant);
    Play.Tap(PLACE);
    EXPECT_EQ(Play.Id(PLACE), ItemId::Wooden_Planks);
    EXPECT_EQ(Play.Id(before), plant.ItemId());
    // Digging the planks out brings the ghost back, so the hold starts from the same state as the
    // tap did.
    Play.Services().GeneralBuildManager()->Dig(HERE, PLACE, nullptr, false);
    Play.Tick();
    Play.Hold(PLACE, 40);
    EXPECT_EQ(Play.Id(before), ItemId::Air) << "a hold digs the plant";
    EXPECT_TRUE(Play.At(PLACE).IsBlueprint());

    // Without a ghost behind it the tap is an ordinary one and places the stone he holds, either
    // in place of the plant or in the cell before it, depending on the plant.
    Play.Set(aside, plant);
    Play.Tap(Engine::Vec3(aside.x, aside.y - 0.4f, aside.z));
    const Vector3i nearer = aside + Vector3i(-1, 0, 0);
    EXPECT_TRUE(Play.Id(aside) == ItemId::Stone || Play.Id(nearer) == ItemId::Stone) << "no ghost is behind it";
    EXPECT_TRUE(Play.At(PLACE).IsBlueprint());
    // Takes away both the stone and the plant for the next round, wherever the stone went.
    Play.Fill(nearer, aside, BlockData());
  }
  // A block that can be used keeps the tap for itself: the chest opens and the ghost behind it
  // stays.
  Play.Set(before, ItemId::Chest);
  Play.Tap(before);
  EXPECT_TRUE(Play.HasShown(PanelType::ChestPanel));
  EXPECT_TRUE(Play.At(PLACE).IsBlueprint());
}

// A finger has no cursor that would select them.
TEST_F(Guides, AreSelectedByATapAfterHeHasComeBack) {
  Lay(Plan(), PLACE);
  Play.ComeBack();
  Play.Stand(PLACE + Vector3i(-4, 0, 0));
  Play.Tick(30);
  Play.Aim(ToV3(PLACE - Vector3i(0, 0, 3)));  // past it
  // The first place holds no ghost, so the tap there must select nothing. The second is the
  // guide's own corner. The camera turns a place into the point on the screen where a finger would
  // touch it.
  for (const Vector3i place : {PLACE - Vector3i(0, 1, 2), PLACE}) {
    Play.Player().UseBlock(Engine::Vec2(Play.Player().Camera()->MainCamera()->WorldToScreen(ToV3(place))));
    const BlueprintData* selected = Manager().GetCurrentBlueprintData();
    EXPECT_EQ(selected, place == PLACE ? Manager().Guides().front().get() : nullptr);
  }
}

TEST_F(Guides, FinishAndGoWithTheirWholeBox) {
  // This stone stands where the foot of the bed belongs. Finishing the guide must still give a
  // whole bed.
  Play.Set(PLACE + Vector3i(0, 1, 0), ItemId::Stone);
  const KitloCore::Guid first = Lay(Plan(), PLACE).Guid, second = Lay(Plan(), PLACE + Vector3i(5, 0, 0)).Guid;
  EXPECT_EQ(BlueprintEntity::ActiveEntities().size(), 2u);
  Manager().CompleteAndRemove(first);
  Play.Tick(3);
  EXPECT_EQ(Play.Id(PLACE + Vector3i(0, 1, 1)), ItemId::Bed);
  EXPECT_EQ(Manager().CountBlocks(second).Count, 4);
  EXPECT_TRUE(Manager().CountBlocks(first).IsEmpty());

  // One of its planks is a real block now. Wiping takes the whole box, so this one has to go with
  // the three ghosts, while the finished plan five blocks away keeps its planks.
  Tap(PLACE + Vector3i(5, 0, 0));
  Manager().WipeBlueprintBlocks(second);
  Play.Tick(3);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(Play.At(PLACE + Vector3i(5, i / 2, i % 2)).InnerItemId(), ItemId::Air) << i;
  EXPECT_EQ(Play.Id(PLACE), ItemId::Wooden_Planks);
  EXPECT_TRUE(BlueprintEntity::ActiveEntities().empty());
}

TEST_F(Guides, LeaveNothingHangingInTheAirWhenTheyGo) {
  auto hut = std::make_shared<Blueprint>(*Plan());
  hut->Size = {3, 3, 3};
  hut->Items.assign(27, {ItemId::Wooden_Planks, 0});
  // The hut reaches one cell from its middle to each side, so an offset of 2 below is the first
  // cell outside it.
  const Vector3i place = PLACE + Vector3i(0, 2, 0), middle = place + Vector3i(1, 1, 1);
  const KitloCore::Guid id = Lay(hut, place).Guid;  // with ground laid below it
  // The middle stays open on purpose. A guide without gaps ends by itself, and then there would be
  // nothing left to wipe.
  for (int i = 0; i < 27; ++i)
    if (const Vector3i at = place + Vector3i(i % 3, i / 9, i / 3 % 3); at != middle) Tap(at);
  ASSERT_EQ(Manager().CountBlocks(id).Count, 1);
  using enum KitloCore::ItemId;
  using KitloCore::Direction;
  // Blocks that lean on a wall, stand on the roof or hang below. The lantern at -3 hangs under the
  // layer of ground, which lies at -2, right below the hut. The sand rests on the roof and would
  // fall.
  const std::pair<Vector3i, BlockData> hanging[] = {{{-2, 0, 0}, BlockData(Torch, 0).WithOverlay(Direction::East)},
                                                    {{2, 0, 0}, BlockData(Ladder, 0).WithOverlay(Direction::West)},
                                                    {{0, 0, 2}, BlockData(Wall_Sign, 0).WithOverlay(Direction::South)},
                                                    {{0, 2, 0}, BlockData(Torch, 0).WithOverlay(Direction::None)},
                                                    {{1, 2, 1}, BlockData(Lantern, 0).WithOverlay(Direction::Down)},
                                                    {{0, -3, 0}, BlockData(Lantern, 0).WithOverlay(Direction::Up)},
                                                    {{1, 2, 0}, BlockData(Sand, 0)}};
  for (const auto& [at, block] : hanging) Play.Set(middle + at, block);
  // A torch on a stone of its own, away from the hut. It shows that only what has lost its hold
  // goes.
  const Vector3i elsewhere = middle + Vector3i(5, -1, 0);
  Play.Set(elsewhere, Stone);
  Play.Set(elsewhere + Vector3i::Up, BlockData(Torch, 0).WithOverlay(Direction::None));
  Play.Tick(2);
  // Everything has to hang first, or its absence later would prove nothing.
  for (const auto& [at, block] : hanging) ASSERT_EQ(Play.Id(middle + at), block.ItemId()) << at;
  Manager().WipeBlueprintBlocks(id);
  // Time for the blocks to notice that their hold is gone, and for the sand to come down.
  Play.Tick(40);
  for (const auto& [at, block] : hanging)
    EXPECT_EQ(Play.Id(middle + at), Air) << at << KitloCore::ToString(block.ItemId());
  EXPECT_EQ(Play.Id(elsewhere + Vector3i::Up), Torch);
}

// Finishing a guide does not move the player. Blocks that cannot be placed stand as the plan has them.
TEST_F(Guides, AreFinishedAroundThePlayer) {
  auto tower = std::make_shared<Blueprint>(*Plan());
  tower->Size = {1, 4, 1};
  tower->Items = {{ItemId::Stone, 0}, {ItemId::Stone, 0}, {ItemId::Stone, 0}, Plan()->Items[3]};  // half a bed on top
  const KitloCore::Guid id = Lay(tower, PLACE).Guid;
  Play.Stand(PLACE);
  Manager().CompleteAndRemove(id);
  // He fills the two lower cells, which therefore stay empty without even a ghost. The stone above
  // his head and the half bed are set as planned.
  for (int y = 0; y < 4; ++y)
    EXPECT_EQ(Play.At(PLACE + Vector3i(0, y, 0)).InnerItemId(), y < 2 ? ItemId::Air : tower->Items[size_t(y)].ItemId())
        << y;
}

TEST_F(Guides, AreFlownAroundBelowSolidRock) {
  constexpr Vector3i LOW{8, 112, 8}, SIZE{3, 4, 3};
  // Stone from the height of the box up to 127 and at least twelve blocks around it leaves the
  // camera no open place, yet the flight has to begin.
  Play.Fill(LOW - Vector3i(12, 0, 12), {LOW.x + 15, 127, LOW.z + 15}, BlockData(ItemId::Stone, 0));
  Manager().StartFlyingAroundBlueprint(KitloCore::Guid::NewGuid(), LOW, SIZE);
  EXPECT_TRUE(Manager().IsFlyingAroundBlueprint());
}

TEST_F(Guides, AreFlownAroundHighAboveTheTreesThatHideThem) {
  constexpr Vector3i SIZE{5, 2, 5}, MARGIN(2, 0, 2);
  // Starts a flight and gives the camera's height three ticks later, when it has taken its place.
  const auto height = [&] {
    Manager().StartFlyingAroundBlueprint(KitloCore::Guid::NewGuid(), PLACE, SIZE);
    Play.Tick(3);
    return Play.Player().Camera()->MainCamera()->Pose().Position().y;
  };
  const float low = height();
  // The first flight has to be over before the second one is measured.
  Play.TickUntil([&] { return !Manager().IsFlyingAroundBlueprint(); });
  // Leaves are filled in first and the box cut out of them after that. What remains is a ring two
  // blocks thick, nine high and open above.
  Play.Fill(PLACE - MARGIN, PLACE + SIZE + MARGIN + Vector3i(-1, 6, -1), {ItemId::Leaves, 0});
  Play.Fill(PLACE, PLACE + SIZE + Vector3i(-1, 6, -1), BlockDatas::AirBlock);
  EXPECT_GT(height(), low + 2);
}

// A plan may hold only one part of a painting, and damaged ones parts that no painting has.
TEST_F(Guides, WithPartsOfPaintingsLeaveTheBlocksAroundThem) {
  const BlockData part = BlockData(ItemId::Painting, 3)  // two blocks wide
                             .WithHeight(1)
                             .WithWidth(1)
                             .WithFace(KitloCore::Direction::South)
                             .WithOverlay(KitloCore::Direction::North);
  // The painting hangs on this stone. The glass takes the cells to both sides, where its other
  // half would belong.
  Play.Fill(PLACE + Vector3i(-1, 0, 1), PLACE + Vector3i(1, 0, 1), {ItemId::Stone, 0});
  for (const int x : {-1, 1}) Play.Set(PLACE + Vector3i(x, 0, 0), ItemId::Glass);
  // 0 and 1 are the two halves of a painting two blocks wide, and it has no part 200.
  for (const uint8_t number : {0, 1, 200}) {
    auto plan = std::make_shared<Blueprint>();
    plan->Size = {1, 1, 1};
    plan->Items = {part.WithAdditional(number)};
    Manager().CompleteAndRemove(Lay(plan, PLACE).Guid);
    EXPECT_EQ(Play.Id(PLACE), ItemId::Painting) << int(number);
    for (const int x : {-1, 1}) EXPECT_EQ(Play.Id(PLACE + Vector3i(x, 0, 0)), ItemId::Glass) << int(number);
    Empty(Play, PLACE, {1, 1, 1});
  }
}

// Guides stay selected however large they are, and wherever the player stands when they are laid.
TEST_F(Guides, AreSelectedUntilHeIsFarFromTheirBox) {
  auto wall = std::make_shared<Blueprint>();
  wall->Size = {1, 1, 28};
  wall->Items.assign(28, {ItemId::Stone, 0});
  // 28 blocks along z, from 20 before PLACE to 7 behind it, so PLACE itself lies far from either
  // end.
  const BlueprintData& guide = Lay(wall, PLACE - Vector3i(0, 0, 20));
  for (const int blocks : {25, 26}) {
    // Cell 27 is the last one, so the distance counts from the end of the box and not from its
    // corner: 25 blocks beyond it the guide is still selected, 26 are too far.
    Manager().BlueprintBlockSelected(guide.Pos + Vector3i(0, 0, 27 + blocks), true);
    EXPECT_EQ(Manager().GetCurrentBlueprintData(), blocks == 25 ? &guide : nullptr) << blocks;
  }
}

TEST_F(Guides, WaitForThePlayerToLeaveTheLastGhost) {
  BlueprintData& guide = Lay(Plan(), PLACE);
  const KitloCore::Guid id = guide.Guid;
  EXPECT_EQ(Manager().FillBlocks(id, {ItemId::Wooden_Planks, 2}, 1), 0);
  // He now stands in the ghost of the second plank. It cannot be built around him, so the guide
  // stays valid and the tap is refused.
  Play.Stand(PLACE + Vector3i(0, 0, 1));
  Play.Tick(5);
  EXPECT_TRUE(Manager().IsBlueprintValid(id));
  EXPECT_FALSE(Tap(PLACE + Vector3i(0, 0, 1)));
  // Once he is out of the way, the rest can be finished and the guide ends.
  Play.Stand(PLACE + Vector3i(4, 0, 0));
  Play.Tick(2);
  ASSERT_TRUE(Mark() && Mark()->HasSelection());
  EXPECT_EQ(Manager().TryFinishBlueprint(id), 1);  // the head of the bed came with its foot
  Play.Tick(3);
  EXPECT_FALSE(Manager().IsBlueprintValid(id));
}

TEST_F(Guides, SurviveLeavingAndAKill) {
  Lay(Plan(), PLACE, Rotation::Degree90);
  Lay(Plan(), PLACE + Vector3i(4, 0, 4));
  Play.Save();
  // This plank comes after the save, so the count of 3 below holds only if leaving writes the
  // guide once more.
  ASSERT_TRUE(Tap(PLACE));
  for (bool isKilled : {false, true}) {
    if (isKilled) {
      // A crash writes nothing, so the guides have to be saved right before it.
      Play.Save();
      Play.Crash();
    } else {
      Play.ComeBack();
    }
    Play.Tick(30);
    ASSERT_EQ(Manager().Guides().size(), 2u);
    // The guides come back in the order they were laid: the first lacks three blocks, the second
    // all four.
    EXPECT_EQ(Manager().Guides()[0]->TotalBlockCount(), 3);
    EXPECT_EQ(Manager().Guides()[1]->TotalBlockCount(), 4);
    EXPECT_EQ(BlueprintEntity::ActiveEntities().size(), 2u);
    EXPECT_TRUE(Mark()->HasSelection());
  }
}

// Nobody knows where a damaged guide ends, or what it says: it waits for a program that can read it.
TEST_F(Guides, ThatCannotBeReadStay) {
  const size_t size = Lay(Plan(), PLACE).GetSerializedSize();
  Play.Save();
  std::vector<uint8_t> damaged = Play.Services().GameData()->WaitingBlueprints.at(0);
  KitloCore::ByteReader record(damaged);
  // The size counts the blocks unpacked, so taking four of them off leads to the length of the
  // packed ones. That length has to equal all that is left of the record.
  record.Skip(size - Plan()->Items.size() * sizeof(BlockData));  // the packed blocks come last
  const size_t packed = record.ReadCount(1);
  EXPECT_EQ(packed, record.Left());
  std::vector<uint8_t> twice = damaged;
  // The places start at 72 and follow each other every 13 bytes, 12 of them for the three
  // coordinates. Copying the first over the second makes both the same.
  std::copy_n(twice.begin() + 72, 12, twice.begin() + 85);
  KitloCore::ByteReader in(twice);
  EXPECT_THROW(BlueprintData(Play.Services(), in), KitloCore::RecordError) << "two of its places are the same";
  damaged[72] ^= 0x40;  // one of its places lies far away
  Testing::ExpectedLog log("A guide of this world stays as it is");
  // Takes the place of the good record, so coming back has only the damaged one to read. The
  // ghosts in the world must stay, as no guide can claim them.
  Play.Services().GameData()->WaitingBlueprints = {damaged};
  Play.ComeBack();
  Play.Tick(30);
  EXPECT_TRUE(Manager().Guides().empty());
  EXPECT_TRUE(Play.At(PLACE).IsBlueprint());
  // Another guide laid and saved must not push the damaged record out: it is still first, with the
  // same bytes.
  Lay(Plan(), PLACE + Vector3i(4, 0, 4));
  Play.ComeBack();
  EXPECT_EQ(Manager().Guides().size(), 1u);
  EXPECT_EQ(Play.Services().GameData()->WaitingBlueprints.front(), damaged);
}

TEST_F(Guides, WithTheSameIdCountOnceAndStay) {
  for (int z : {0, 4}) Lay(Plan(), PLACE + Vector3i(0, 0, z));
  Play.Save();
  auto& records = Play.Services().GameData()->WaitingBlueprints;
  ASSERT_EQ(records.size(), 2u);
  // A Guid written as text has 36 characters. The copy gives the second record the id of the first
  // and leaves the rest of it alone.
  constexpr size_t ID = 6, LENGTH = 36;
  std::copy_n(records[0].begin() + ID, LENGTH, records[1].begin() + ID);
  // Of two records with one id the second is the one in use, four blocks along z. The other is
  // kept and saved again, so the second time must give the same result as the first.
  for (int time : {1, 2}) {
    Play.ComeBack();
    ASSERT_EQ(Manager().Guides().size(), 1u) << time;
    EXPECT_EQ(Manager().Guides().front()->Pos, PLACE + Vector3i(0, 0, 4)) << time;
    Play.Save();
    EXPECT_EQ(Play.Services().GameData()->WaitingBlueprints.size(), 2u) << time;
  }
}

TEST_F(Guides, OfTwoDimensionsHaveNothingToDoWithEachOther) {
  const KitloCore::Guid above = Lay(Plan(), PLACE).Guid;
  // The call for arrival alone is not enough: the chunk at PLACE must be there too, since the
  // tests read and build in it.
  const auto travel = [&](DimensionType where) {
    bool isThere = false;
    Play.Player().TeleportToAnotherDimension(where, [&] { isThere = true; });
    Play.TickUntil([&] { return isThere && Play.World().GetChunk(where, PLACE); });
    Play.Tick(20);
  };
  travel(DimensionType::Nether);
  EXPECT_EQ(Manager().GetCurrentBlueprintData(), nullptr);
  Manager().BlueprintBlockSelected(PLACE, false);
  EXPECT_EQ(Manager().GetCurrentBlueprintData(), nullptr);
  // Has the same coordinates as the one above, so mixing up the dimensions would show in either of
  // them.
  const KitloCore::Guid below = Lay(Plan(), PLACE, Rotation::Degree0, DimensionType::Nether).Guid;
  Manager().WipeBlueprintBlocks(above);  // a guide in the other dimension waits until its land is there
  Manager().CompleteAndRemove(below);
  Play.Tick(3);
  EXPECT_EQ(Play.Id(PLACE), ItemId::Wooden_Planks);
  EXPECT_TRUE(Manager().IsBlueprintValid(above));
  travel(DimensionType::Upper);
  // Back in its own dimension, the wiping asked for before is carried out.
  EXPECT_FALSE(Manager().IsBlueprintValid(above));
  EXPECT_EQ(Play.At(PLACE).InnerItemId(), ItemId::Air);
  EXPECT_TRUE(BlueprintEntity::ActiveEntities().empty());
}

// While others play along, guides rest. Friends may have built and dug in them, so their blocks are counted anew.
TEST_F(Guides, CountAnewAfterASharedGame) {
  const KitloCore::Guid id = Lay(Plan(), PLACE).Guid;
  ASSERT_TRUE(Tap(PLACE));
  GameData& game = *Play.Services().GameData();
  game.IsPeer2PeerServer = true;
  // The manager needs some ticks to notice the change, here and each time the flag is set or taken
  // back.
  Play.Tick(20);
  EXPECT_FALSE(Tap(PLACE + Vector3i(0, 0, 1)));
  Manager().BlueprintBlockSelected(PLACE, false);
  EXPECT_FALSE(Manager().GetCurrentBlueprintData()) << "nobody can finish it or take it away";
  EXPECT_FALSE(Mark()->HasSelection());
  // Plays the friends: one digs out the plank that was built, another puts a stone into the ghost
  // beside it. One gap more and one less leave the count at 3.
  Play.Set(PLACE, BlockData());
  Play.Set(PLACE + Vector3i(0, 0, 1), ItemId::Stone);
  EXPECT_EQ(Manager().CountBlocks(id).Count, 3);
  game.IsPeer2PeerServer = false;
  Play.Tick(20);
  EXPECT_EQ(Manager().CountBlocks(id).Count, 3);
  // As the number is the same before and after, only the ghost that has come back and the mark on
  // it show that the blocks were counted anew.
  EXPECT_TRUE(Play.At(PLACE).IsVisibleBlueprint());
  EXPECT_EQ(Mark()->WorldSelectionPos(), PLACE);

  ASSERT_TRUE(Tap(PLACE));
  Play.Save();
  game.IsPeer2PeerServer = true;
  Play.Tick(20);
  // Dug after the save and while still shared. The saved guide knows of two gaps, and the third
  // has to be found on coming back.
  Play.Set(PLACE, BlockData());
  Play.ComeBack();
  Play.Tick(20);
  EXPECT_EQ(Manager().CountBlocks(id).Count, 3) << "the host has left the world in the shared game";
  EXPECT_TRUE(Play.At(PLACE).IsVisibleBlueprint());
}

// A plan is bought for land that is not there yet. It stands when the land is, whatever was dug there meanwhile, also
// after the plan was deleted and the world left.
TEST_F(Guides, ThatWereBoughtWaitForTheirLand) {
  const auto heard = std::make_shared<Testing::RecordingAnalytics>();
  // The recorder has to be in place before Init, so that the reporter sends its calls there.
  Play.Game().App().Ports().Analytics = heard;
  Play.Services().AnalyticsReporter()->Init();
  const BlueprintPtr plan = PlanWithSigns();
  // The plan needs a file first, so that the second round can delete one.
  BlueprintSerializationExtentions::Serialize(*plan, false);
  for (const bool isLeft : {false, true}) {
    while (Play.Services().VantorEvents()->Time() % 10 != 1) Play.Tick();  // just after a check for bought plans
    // A stone in the way that is dug out while the plan waits. Neither may keep the building from
    // standing there.
    Play.Set(PLACE, ItemId::Stone);
    Manager().BuildWhenLoaded({.Blueprint = plan,
                               .Placement = plan->CalcEntityTransformData(PLACE, Rotation::Degree90, true, false),
                               .Direction = Rotation::Degree90});
    Play.Services().GeneralBuildManager()->Dig(HERE, PLACE, nullptr, false);
    Play.Tick(2);
    // Drops the calls made so far, so the count below covers this round alone.
    heard->Calls.clear();
    if (isLeft) {
      BlueprintSerializationExtentions::Delete(*plan, false);
      Play.ComeBack();
    }
    // The guide goes when its building stands, which may take until the next check.
    Play.TickUntil([&] { return Manager().Guides().empty(); });
    EXPECT_EQ(Play.Id(PLACE + Vector3i(1, 0, 0)), ItemId::Stone) << isLeft;
    EXPECT_EQ(SignsOf(Play, PLACE, Rotation::Degree90), "first, second") << isLeft;
    const auto isFinish = [](const std::string& call) { return call.starts_with("Blueprint_Build_Finish"); };
    // Exactly one report: none would lose the building, two would count it twice.
    EXPECT_EQ(std::ranges::count_if(heard->Calls, isFinish), 1) << isLeft;
    Empty(Play, PLACE, {3, 1, 1});
  }
}

// Ghosts have no contents. Their blocks get them, whether the player builds them or has the guide finished.
TEST_F(Guides, OfOlderPlansBringTheTextsOfSigns) {
  const KitloCore::Guid id = Lay(PlanWithSigns(), PLACE, Rotation::Degree270).Guid;
  // Ghosts of signs are there, but without any text.
  EXPECT_EQ(SignsOf(Play, PLACE, Rotation::Degree270), "none, none");
  EXPECT_TRUE(Tap(PLACE));
  EXPECT_EQ(SignsOf(Play, PLACE, Rotation::Degree270), "first, none");
  Manager().CompleteAndRemove(id);
  // The sign built by hand keeps its text, and the one that the guide finished gets its own.
  EXPECT_EQ(SignsOf(Play, PLACE, Rotation::Degree270), "first, second");
  EXPECT_FALSE(Play.HasShown(PanelType::SignPanel)) << "the plan has written them";
}

TEST_F(Guides, LoseBuiltBlocksAndHaveBedsMadeWhole) {
  const BlueprintData& guide = Lay(Plan(), PLACE);
  ASSERT_TRUE(Tap(PLACE));
  // The first plank is built and leaves the plan, so the guide has three blocks in all. The second
  // is still a gap and is not taken off, so three stay missing.
  for (int z : {0, 1}) Manager().TryRemoveBlockAtPos(HERE, PLACE + Vector3i(0, 0, z));  // the second one is missing
  EXPECT_EQ(guide.InitialBlockCount(), 3);
  EXPECT_EQ(guide.TotalBlockCount(), 3);
  const Vector3i foot = PLACE + Vector3i::Up;
  // The place is that of the foot alone, which is a ghost so far. Both halves have to be real
  // blocks afterwards.
  BlueprintWorldExtention::BuildTileEntity(HERE, foot, Play.At(foot), &BedManager::CorrectPosition, Play.Services());
  for (int z : {0, 1}) EXPECT_EQ(Play.Id(foot + Vector3i(0, 0, z)), ItemId::Bed) << z;
}

TEST_F(Guides, FindTheirPlanByItsName) {
  const BlueprintPtr plan = Plan();
  Lay(plan, PLACE);
  Play.ComeBack();
  // The plan was never written to a file, so after coming back there is nothing the guide could
  // find.
  EXPECT_FALSE(Manager().Guides().front()->GetBlueprint());
  auto other = std::make_shared<Blueprint>(*plan);
  // A new id with the old name: only the name can lead the guide to it.
  other->LocalId = KitloCore::Guid::NewGuid().ToString();
  BlueprintSerializationExtentions::Serialize(*other, false);
  Play.ComeBack();
  // The search for the plan takes some time after the world is entered.
  Play.TickUntil([&] { return Manager().Guides().front()->GetBlueprint() != nullptr; });
  EXPECT_EQ(Manager().Guides().front()->GetBlueprint()->Uid(), other->Uid());
}

// When a guide is gone, its ghosts go with its mark, but not those of other guides.
TEST_F(Guides, LeaveNoGhostsBehind) {
  const BlueprintData& guide = Lay(Plan(), PLACE);
  // Laid one block higher, so the upper layer of the first guide and the lower one of the second
  // share their cells.
  Lay(Plan(), PLACE + Vector3i(0, 1, 0));
  Play.Save();
  Manager().BlueprintDestroyedAtPos(HERE, guide.Pos);
  Play.Tick(3);
  EXPECT_EQ(Play.At(PLACE).InnerItemId(), ItemId::Air);
  EXPECT_TRUE(Play.At(PLACE + Vector3i(0, 1, 0)).IsBlueprint());
  EXPECT_EQ(BlueprintEntity::ActiveEntities().size(), 1u);
  Play.ComeBack();
  // The save from before still held both guides. The one that was destroyed must not come back
  // with it.
  EXPECT_EQ(Manager().Guides().size(), 1u);
}

TEST_F(Guides, KeepTheirGhostsWhenOneThatOverlapsThemIsDeleted) {
  // The second lies one along z, so the half of the first guide at z + 1 belongs to both. Wiping
  // the second has to leave ghosts in those cells too.
  const KitloCore::Guid kept = Lay(Plan(), PLACE).Guid, gone = Lay(Plan(), PLACE + Vector3i(0, 0, 1)).Guid;
  Manager().WipeBlueprintBlocks(gone);
  Play.Tick(12);
  EXPECT_EQ(Manager().CountBlocks(kept).Count, 4);
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(Play.At(PLACE + Vector3i(0, i / 2, i % 2)).IsBlueprint()) << i;
}

// Whatever a house consists of stands there again, whichever way it is turned: built at once, by hand, and as a guide
// that is finished.
TEST_F(Guides, GiveTheSameHouseInAllTurns) {
  using enum KitloCore::ItemId;
  using KitloCore::Direction;
  const Vector3i home = TestPlay::START + Vector3i(-24, 0, 10), size(8, 5, 8);
  const auto set = [&](int x, int y, int z, BlockData block) { Play.Set(home + Vector3i(x, y, z), block); };
  // Colour 14 gives 28 for the foot and, with the lowest bit set, 29 for the pillow.
  const BlockData bed = BlockData(Bed, 14 << 1).WithHeight(11).WithOverlay(Direction::None).WithFace(Direction::East);
  BlockData pillow = bed;
  pillow.SetDecorId(14 << 1 | 1);
  Play.Fill(home, home + Vector3i(7, 0, 7), {Wooden_Planks, 1});
  for (int i = 0; i < 8; ++i) {
    set(i, 1, 7, {i % 2 ? Oak_Fence : Glass_Pane, 0});
    set(0, 1, i, BlockData(Oak_Wood_Stairs, 0).WithFace(Direction::West).WithAdditional(0x83));
    set(i, 4, 0, BlockData(SlopeWood, 2).WithFace(Direction::North).WithAdditional(0));
    set(7, 1, i, {Stone, 0});
  }
  Play.Tick(2);
  // These go through PlaceItem as a player would set them, so that rails bend, wires join and the
  // two chests find each other. The place is that of the floor below each.
  const std::vector<std::pair<ItemId, Vector3i>> laid = {
      {Rail, {2, 0, 2}},     {Rail, {3, 0, 2}},  {Rail, {3, 0, 3}},        {Redstone, {5, 0, 2}},
      {Redstone, {5, 0, 3}}, {Lever, {5, 0, 4}}, {Wooden_door, {2, 0, 5}}, {Standing_Sign, {4, 0, 5}},
      {Chest, {3, 0, 4}},    {Chest, {2, 0, 4}}, {Torch, {5, 0, 6}}};
  for (const auto& [id, floor] : laid) {
    // A sign on the floor has a block id of its own, but is set with the item of signs.
    const ItemPtr item = ItemSet::GetItemClone(id == Standing_Sign ? Sign_item : id, 0, 1);
    const PlacingSpot spot{.Name = "floor", .Ground = {}, .Hit = Vector3i::Down};
    ASSERT_TRUE(PlaceItem(*item, spot, home + floor + Vector3i::Up, Play.Services())) << ToString(id);
    Play.Tick();
  }
  set(5, 1, 5, bed);
  set(4, 1, 5, pillow);
  Play.Tick(5);
  auto house = std::make_shared<Blueprint>();
  house->Take(Play.World(), HERE, home, size, Rotation::Degree0);

  for (const std::string way : {"at once", "by hand", "finished"})
    for (int turns = 0; turns < 4; ++turns) {
      // A turn would swing the box around its start. Taking off the offset of the turned box lets
      // it cover the same ground from corner on, so one clearing fits all turns.
      const Vector3i corner = TestPlay::START + Vector3i(6, 0, 6),
                     start = corner - house->CalcEntityTransformData({}, Rotation(turns), false, true).EntityPos;
      if (way == "at once") {
        Blueprint::Build(Play.Services(), house, HERE, start, true, Rotation(turns));
      } else {
        const KitloCore::Guid id = Lay(house, start, Rotation(turns)).Guid;
        if (way == "finished") Manager().CompleteAndRemove(id);
        // Fills the guide by hand, always at the mark, until there is none. The box has 8 x 5 x 8
        // = 320 cells, so 400 taps suffice, and the limit ends the loop if a tap is refused for
        // good.
        for (int i = 0; i < 400 && Mark(); ++i) Tap(Mark()->WorldSelectionPos());
      }
      Play.Tick(5);
      Blueprint copy;
      copy.Take(Play.World(), HERE, start, size, Rotation(turns));
      for (size_t i = 0; i < copy.Items.size(); ++i) {
        BlockData built = copy.Items[i], planned = house->Items[i];
        // The front of a pane does not count, so it is taken from the plan before comparing.
        if (IsPane(built)) built.SetFaceDirection(planned.FaceDirection());
        EXPECT_EQ(Show(built), Show(planned)) << way << ", turns " << turns << ", cell " << i;
        if (built.ItemId() != Chest) continue;
        const int cell = int(i);
        // Turns the index back into a cell. Index 75 gives z = 3, x = 1 and y = 1, as 75 = 1 * 64
        // + 1 * 8 + 3.
        const Vector3i at =
            Blueprint::ToWorld(start, Rotation(turns), cell / size.z % size.x, cell / size.z / size.x, cell % size.z);
        // The two chests stood side by side as one. The blocks alone do not show that, so each
        // half is asked for the other.
        const auto* half = Play.Services().TileEntityManager()->GetChest<Quarvo::Chest>(HERE, at);
        EXPECT_TRUE(half && half->OtherHalf()) << turns;
      }
      // Starts one layer lower to take the ground laid below a guide as well, hence six layers for
      // a house of five.
      Empty(Play, corner - Vector3i(0, 1, 0), {8, 6, 8});
      Play.Tick(2);
    }
}

}  // namespace
}  // namespace Qel::Quarvo

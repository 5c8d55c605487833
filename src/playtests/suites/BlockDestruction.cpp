// What a player digs, pushes, floods and breaks is gone, and what hung on it too.
#include <typeinfo>

#include "entities/vehicles/Boat.h"
#include "entities/vehicles/CartsWithLoad.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "kitlo/records/NetRecords.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

// Each test changes a new world through the player's hands and then reads block ids or the list of
// entities. The checks read once and do not poll, so the sleeps between the steps are what gives
// blocks, wires, water and vehicles their time to react.
class BlockDestructionTests final : public PlayTestBase {
 public:
  void BuildAndDestroyBlock() {
    const PlayTestUtils log;
    // This test walks through the menu by single steps instead of calling EnterNewWorld, because
    // the camera setting has to be changed in the menu before the world is made.
    Utils::StartGame({});
    SetInMenu({}, Paths::CAMERA, 0);
    Utils::CreateWorld({}, 0, 42);
    Utils::WaitForWorldLoaded({});
    ClientPlayerController& player = Utils::Player();
    const Vector3i ahead = CellAhead(player);
    LookAt(ahead);
    Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Dirt, 0), player);
    // Taken after aiming and before the tap, as the base for both checks: with 30 blocks before,
    // there must be 31 after placing and 30 again after digging.
    const int before = CountBlocks(ahead);
    Tap();
    Assert::AreEqual(before + 1, CountBlocks(ahead), "The dirt has not been placed");
    Utils::Sleep({}, 1);
    Utils::DestroyBlockAtCenter({});
    Assert::AreEqual(before, CountBlocks(ahead), "The dirt has not been dug");
  }

  void EntityDestroyCreative() {
    ClientPlayerController& player = EnterNewWorld(0, 42);
    BreakVehicles(player, 1);
  }

  void EntityDestroySurvival() {
    ClientPlayerController& player = EnterNewWorld(1, 42);
    FinishFirstQuest();
    LevelGround(player);
    Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Arrow, 0), player);
    // Six taps a vehicle, where creative needs one. The loop does not stop early, so the remaining
    // taps still follow when a vehicle breaks sooner.
    BreakVehicles(player, 6);
  }

  // The lever drives a piston at (0, 0, 2) that pushes towards x. The lower sand leaves (1, 0, 2),
  // the piston head takes its place, and the upper sand at (1, 1, 2) rests on the head. Once the
  // piston is dug its head goes too, and the upper sand drops one cell into (1, 0, 2).
  void PistonDestroy() {
    ClientPlayerController& player = EnterNewWorld(0, 666);
    const Vector3i feet = player.CurrentPosWorld();
    // Returns the place where the block was really built, which is what the player aims at later.
    // The pause lets each block settle before the next is set against it.
    const auto build = [&](Vector3i offset, ItemId id) {
      const auto built = Utils::BuildBlock(player, feet + offset, ItemSet::GetItemClone(id, 0));
      Utils::Sleep({}, 0.75);
      return built.WorldPos;
    };
    const Vector3i lever = build({0, 0, 1}, ItemId::Lever), piston = build({0, 0, 2}, ItemId::Piston);
    build({1, 0, 2}, ItemId::Sand);
    build({1, 1, 2}, ItemId::Sand);
    LookAt(lever);
    Utils::Sleep({}, 0.75);
    Tap();
    Utils::Sleep({}, 0.75);
    // Finding the head here proves that the sand was moved away, since both cannot share the cell.
    Assert::AreEqual(ItemId::Piston_Head, BlockAt(feet + Vector3i(1, 0, 2)).ItemId(), "The piston has not pushed");
    LookAt(piston);
    Utils::Sleep({}, 0.75);
    Utils::DestroyBlockAtCenter({});
    Assert::AreEqual(ItemId::Air, BlockAt(feet + Vector3i(1, 1, 2)).ItemId(), "The upper sand has not fallen");
    Assert::AreEqual(ItemId::Sand, BlockAt(feet + Vector3i(1, 0, 2)).ItemId(), "The sand has not come to rest");
    Assert::AreEqual(ItemId::Air, BlockAt(feet + Vector3i(0, 0, 2)).ItemId(), "The piston is still there");
  }

  // The lever is tapped three times: on, off, on. The first tap must drive the head out. Water
  // then washes the wire away, the second tap turns the lever off, and the third must leave the
  // piston at rest because nothing connects the two any more.
  void WaterRedstoneInteraction() {
    ClientPlayerController& player = EnterNewWorld(0, 42);
    const Vector3i feet = player.CurrentPosWorld();
    // The water is aimed at a ground block, one below the cell where it will stand. The cell to
    // check is the one that the piston head moves into.
    const Vector3i lever = feet + Vector3i(1, 0, 1), water = feet + Vector3i(-2, -1, 1),
                   check = feet + Vector3i(0, -1, -1);
    BuildPistonWithWire(player, feet);
    LookAt(lever);
    Tap();
    Utils::Sleep({}, 1.5);
    const ItemId found = BlockAt(check).ItemId();
    Assert::IsTrue(found == ItemId::Piston_Head, "Piston is not activated! ItemID is: " + ToString(found));

    Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Water_Bucket, 0), player);
    LookAt(water);
    Tap();
    // Long enough for the water to spread over the wire before the lever is used again.
    Utils::Sleep({}, 4);
    // Empties the hand, so that the next tap works the lever and does not use the bucket again.
    Utils::TakeItemInHand(nullptr, player);
    LookAt(lever);
    Tap();
    Utils::Sleep({}, 1.5);
    // The head must be seen to be back before the last tap, or the final check could not tell a
    // dead wire from a piston that was still out.
    Assert::IsTrue(BlockAt(check).ItemId() == ItemId::Air, "Piston wasn't deactivated");
    Tap();
    Utils::Sleep({}, 1.5);
    Assert::IsTrue(BlockAt(check).ItemId() == ItemId::Air, "Piston was activated using destroyed redstone connection");
  }

 private:
  // Looks through a box of 7 by 4 by 7 cells, 196 in all, from the given height upwards, so the
  // ground below is left out. The result is only useful as a difference between two calls around
  // the same cell.
  static int CountBlocks(Vector3i around) {  // blocks of any kind, since grass grows on dirt within a moment
    int count = 0;
    for (int x = -3; x <= 3; ++x)
      for (int y = 0; y <= 3; ++y)
        for (int z = -3; z <= 3; ++z) count += BlockAt(around + Vector3i(x, y, z)).ItemId() != ItemId::Air;
    return count;
  }

  // Builds a piston, and the wire of a lever that runs over the ground beside it.
  static void BuildPistonWithWire(ClientPlayerController& player, Vector3i feet) {
    const auto build = [&](Vector3i offset, ItemId id) {
      Utils::BuildBlock(player, feet + offset, ItemSet::GetItemClone(id, 0));
    };
    // Clears a cell by command, which needs no aiming and works for cells sunk into the ground.
    const auto dig = [&](Vector3i offset) {
      const Vector3i place = feet + offset;
      Command("/setblock " + std::to_string(place.x) + " " + std::to_string(place.y) + " " + std::to_string(place.z) +
              " air");
    };
    // The water that is poured out at (-2, 0, 1) runs off to the west, through the wire into a hole, and spares the
    // lever.
    for (Vector3i hole : {Vector3i(-1, -1, -1), {0, -1, -1}, {-4, -1, 1}}) dig(hole);
    // The piston sits in the first hole, level with the ground. The second hole, (0, -1, -1),
    // stays empty for its head, and the third takes the water.
    build({-1, -1, -1}, ItemId::Piston);
    // Nine pieces lead from the cell beside the lever round three sides of (-2, 0, 1), where the
    // water will stand, and end at (-1, 0, 0), above the block next to the piston. Each piece
    // touches the one before it, so losing one cuts the line.
    for (Vector3i wire : {Vector3i(0, 0, 1),
                          {0, 0, 2},
                          {-1, 0, 2},
                          {-2, 0, 2},
                          {-3, 0, 2},
                          {-3, 0, 1},
                          {-3, 0, 0},
                          {-2, 0, 0},
                          {-1, 0, 0}})
      build(wire, ItemId::Redstone);
    build({1, 0, 1}, ItemId::Lever);
    Utils::Sleep({}, 1);
  }

  // Spawns one vehicle after another in the same cell, strikes it and checks that it is gone. The
  // view is set once before the loop, so nothing in the loop may turn the player.
  static void BreakVehicles(ClientPlayerController& player, int taps) {
    struct Kind {
      EntityId Id;
      // Compared with typeid, which wants the exact class: a class derived from Cart would not
      // pass as a Cart.
      const std::type_info& Class;
      const char* Name;
    };
    const Kind KINDS[] = {{EntityId::Boat, typeid(Boat), "Boat"},
                          {EntityId::Cart, typeid(Cart), "Cart"},
                          {EntityId::CartTNT, typeid(CartTNT), "CartTNT"},
                          {EntityId::CartChest, typeid(CartChest), "CartChest"},
                          {EntityId::CartHopper, typeid(CartHopper), "CartHopper"}};
    IEntityLifeCycleSystem& creatures = *Services().EntityLifeCycleSystem();
    const Vector3i cell = CellAhead(player);
    LookAt(cell);
    for (const Kind& kind : KINDS) {
      const std::string name = std::string("Qel.Quarvo.Entities.") + kind.Name;
      EntityData data;
      data.Id = kind.Id;
      data.Pos = cell;
      Assert::IsTrue(
          creatures.SpawnEntity(*Services().World()->GetChunk(cell), data, EntitySpawnPolicy::OnlyPeacefulChecks,
                                EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer),
          name + " not spawned by SpawnManager");
      Utils::Sleep({}, 1);
      Entity* created = nullptr;
      // Both class and rounded position must match, so a vehicle elsewhere is not taken for the
      // new one. If several match, the last one counts.
      for (Entity* entity : creatures.GetNearbyEntities(DimensionType::Upper, cell))
        if (typeid(*entity) == kind.Class && RoundToV3i(entity->Position()) == cell) created = entity;
      Assert::IsTrue(created, name + " not found");
      for (int i = 0; i < taps; ++i) {
        Tap();
        Utils::Sleep({}, 1);
      }
      // The pointer may be dead by now, so it is first only compared with the living entities. It
      // is followed only if it is still in the list, where a crashed vehicle also counts as
      // destroyed.
      const std::vector<Entity*>& left = creatures.GetEntities();
      const bool isThere = std::ranges::find(left, created) != left.end();
      Assert::IsTrue(!isThere || dynamic_cast<IVehicle&>(*created).IsCrashed(), name + " not removed");
    }
  }
};

}  // namespace

Suite BlockDestructionSuite() {
  using S = BlockDestructionTests;
  return MakeSuite<S>("BlockDestructionTests", {{"BuildAndDestroyBlock", &S::BuildAndDestroyBlock, {.Limit = 120}},
                                                {"EntityDestroyCreative", &S::EntityDestroyCreative, {.Limit = 120}},
                                                {"EntityDestroySurvival", &S::EntityDestroySurvival, {.Limit = 120}},
                                                {"PistonDestroy", &S::PistonDestroy},
                                                {"WaterRedstoneInteraction", &S::WaterRedstoneInteraction}});
}

}  // namespace Qel::Quarvo::PlayTests

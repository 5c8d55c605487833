// A new player fells a tree, digs, sows, and builds a hut that one can live in, with the mouse and with fingers.
#include <array>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "building/BuildManager.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/platform/Screen.h"
#include "input/camera/CameraController.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/journey/Hands.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUIManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Vec2;
using Engine::Vec3;
using Utils = PlayTestUtils;

// Settle plays the whole story once for each device, and its parts share two fields: the hands
// that act and the cell where he began. Both must be set before any helper is called, since cells
// are given relative to that start. Set changes the world directly to prepare a scene, while Dig,
// Use and Put act through the hands and so test the game.
class BuildingTests final : public PlayTestBase {
 public:
  void ByMouse() { Settle(Hands::Device::Mouse); }
  void ByFingers() { Settle(Hands::Device::Fingers); }

  // The game shows the outline of the block that he aims at, cracks, and the inside of a wall that his head is in.
  void SeesWhatHeTouches() {
    ClientPlayerController& player = EnterNewWorld(1, 42);
    FinishFirstQuest();
    LevelGround(player);
    Services().GameSettings()->SetBlockDestructionIndicator(false);
    Take(Hands::Device::Mouse);
    _feet = player.CurrentPosWorld();
    // Two cells side by side, two ahead and one above his feet, one light and one dark, so that
    // the pictures show the outline on both.
    const Vector3i snow(0, 1, 2), coal(1, 1, 2);
    Set(snow, ItemId::Snow_Block);
    Set(coal, ItemId::Block_of_Coal);
    for (const auto& [cell, name] : {std::pair(snow, "snow"), {coal, "coal"}}) {
      Aim(ToVec3(_feet + cell));
      Utils::Sleep({}, 0.1);
      const Engine::Ref<CubeCursor> outline = player.BuildManager()->CubeCursor();
      // The outline must lie on the very cell he aims at; being visible somewhere is not enough.
      Assert::IsTrue(outline->Enabled() && outline->LastShowPos == _feet + cell, "What he aims at has no outline");
      PlaySession::Current().TakePicture(Utils::OutFile(std::string(name) + ".png"));
    }
    // He still aims at the coal, the last cell of the loop. The picture is taken before he lets
    // go, while the cracks are there.
    _hands->SetDigging(true);
    Utils::Sleep({}, 4);
    PlaySession::Current().TakePicture(Utils::OutFile("cracks.png"));
    _hands->SetDigging(false);

    Services().GameSettings()->SetCamType(int(CamType::TPC));
    Utils::Sleep({}, 0.5);
    // Puts a block where his head is. The chosen camera stays the one behind him, yet the game
    // must show his own eyes until the block is gone, and then go back by itself.
    Set({0, 1, 0}, ItemId::Grass_Block);
    Utils::Sleep({}, 0.1);
    Assert::IsTrue(player.Camera()->CamType() == CamType::FPC, "He looks through the wall");
    PlaySession::Current().TakePicture(Utils::OutFile("wall.png"));
    Set({0, 1, 0}, ItemId::Air);
    Utils::Sleep({}, 1);
    Assert::IsTrue(player.Camera()->CamType() == CamType::TPC, "The camera does not come back");
  }

 private:
  // The ground is levelled before the start is noted, because the cells below rely on flat ground
  // around that point.
  void Settle(Hands::Device device) {
    EnterNewWorld(1, 42);
    FinishFirstQuest();
    LevelGround(Utils::Player());
    Take(device);
    _feet = Utils::Player().CurrentPosWorld();
    FellAndDig();
    Sow();
    BuildHut();
  }

  void FellAndDig() {
    const Vector3i tree(0, 0, 2), rock(2, 0, 0);
    for (int y = 0; y < 3; ++y) Set(tree + Vector3i(0, y, 0), ItemId::Wood);
    for (int y = 0; y < 3; ++y) Dig(tree + Vector3i(0, y, 0), ItemId::Air);
    // The comma sets the stone first and then returns the time that digging took. Both runs use
    // the same cell, so only the tool differs.
    const double byHand = [&] { return Set(rock, ItemId::Stone), Dig(rock, ItemId::Air); }();
    const double byPickaxe = [&] { return Set(rock, ItemId::Stone), Dig(rock, ItemId::Iron_Pickaxe); }();
    // The expected time comes from the block's own rule, with no effects and no tool, just like
    // the bare hand.
    const DiggingEffects none;
    const float expected =
        BlockSet::GetBlock(ItemId::Stone, 0).DiggingTime(&none, ToolType::None, WeaponType::None, ItemMaterial::None);
    // The mouse must match that time to within three frames. With fingers this is not asked, and
    // only the comparison with the pickaxe counts.
    Assert::IsTrue(_hands->UsesFingers() || std::abs(byHand - expected) < 3 * PlaySession::FRAME,
                   "Stone takes " + std::to_string(byHand) + " s, not " + std::to_string(expected));
    // If the hand took 7.5 s, the pickaxe would have to stay below 2.5 s.
    Assert::IsTrue(byPickaxe < byHand / 3,
                   "A pickaxe takes " + std::to_string(byPickaxe) + " s, a hand " + std::to_string(byHand));
  }

  // Tills a ground cell, sows on it and looks for the crop one cell higher.
  void Sow() {
    const Vector3i field(2, -1, 0);
    Set(field, ItemId::Dirt);
    Use(ItemId::Wooden_Hoe, field);
    Assert::AreEqual(ItemId::Farmland, Id(field), "The dirt is not tilled");
    Use(ItemId::Seeds, field);
    Assert::AreEqual(ItemId::Crops, Id(field + Vector3i::Up), "Nothing is sown");
    Dig(field + Vector3i::Up, ItemId::Air);
    // Crop and field are cleared away because a wall block of the hut will stand at (2, 0, 0),
    // right on this cell, and needs a firm face below it.
    Set(field, ItemId::Stone);
  }

  // Builds a hut around himself: five cells square, three high. He climbs with the walls.
  void BuildHut() {
    constexpr int SIDE = 2;
    const Vector3i door(0, 0, SIDE), ladder(0, 0, -1);
    const std::array panes = {Vector3i(SIDE, 1, 0), Vector3i(-SIDE, 1, 0)};
    // Visits the 16 cells on the edge of the square, the four corners first. For example (2, 2)
    // comes in the first pass and (2, 0) in the second, while (1, 1) is left out because its
    // larger coordinate is only 1.
    const auto ring = [&](int y, const auto& put) {
      for (bool isCorner : {true, false})  // he does not see the corners behind the other blocks
        for (int x = -SIDE; x <= SIDE; ++x)
          for (int z = -SIDE; z <= SIDE; ++z)
            if (std::max(std::abs(x), std::abs(z)) == SIDE && (std::abs(x) == std::abs(z)) == isCorner)
              put(Vector3i(x, y, z));
    };
    for (int y = 0; y < 3; ++y) {
      // From the third course on he stands one block higher, so that he can see where it goes.
      if (y == 2) StandOn(1);
      ring(y, [&](Vector3i cell) {
        // Leaves an opening two cells high for the door; the third course closes the wall above
        // it.
        if (cell.x == door.x && cell.z == door.z && y < 2) return;
        const bool isPane = std::ranges::find(panes, cell) != panes.end();
        Put(isPane ? ItemId::Glass_Pane : ItemId::Cobblestone, cell);
      });
    }
    StandOn(2);
    // The edge of the roof lies on the walls and is set from above, while the middle is still
    // open.
    ring(3, [&](Vector3i cell) { Put(ItemId::Stone_Slab, cell); });
    StandOn(0);
    Put(ItemId::Wooden_door, door);
    Put(ItemId::Torch, {1, 1, 1});
    Put(ItemId::Torch, {-1, 1, 1});
    for (int y = 0; y < 3; ++y) Put(ItemId::Ladder, ladder + Vector3i(0, y, 0));
    // The eight slabs around the middle go first, each within reach of something already built.
    // The middle one has only these as neighbours, so it must come last, or Put would find no face
    // to set it against.
    for (int x = -1; x <= 1; ++x)
      for (int z : {1, -1, 0})
        if (x || z) Put(ItemId::Stone_Slab, {x, 3, z});
    Put(ItemId::Stone_Slab, {0, 3, 0});
    PlaySession::Current().TakePicture(Utils::OutFile("inside.png"));

    // Additional data of zero would mean a pane that stands alone.
    for (Vector3i pane : panes) Assert::IsTrue(At(pane).AdditionalData() != 0, "A pane does not join the wall");
    // Compares with the state before, so it does not matter whether the door was built open or
    // closed.
    const bool wasOpen = BlockHelper::IsOpenDoor(At(door));
    Use(ItemId::Air, door);
    Assert::IsTrue(BlockHelper::IsOpenDoor(At(door)) != wasOpen, "The door does not move");
    Utils::Player().Teleportation()->TeleportTo(ToVec3(_feet + Vector3i(-5, 2, 6)), true);
    // From (-5, 2, 6) a turn of 140 degrees points to larger x and smaller z, which is towards the
    // hut, and 20 degrees tilts the view down onto it.
    Utils::Player().PutLook(140, 20);
    // The new view needs a frame before it can be in the picture.
    PlaySession::Current().RunFrame();
    PlaySession::Current().TakePicture(Utils::OutFile("outside.png"));
  }

  void Take(Hands::Device device) {
    _hands.emplace(device);
    _hands->UseOnce();  // the game shows buttons for the device that was used last, from its next use on
    Utils::Sleep({}, 0.5);
  }

  // --- All places count from where he began
  static Vec3 ToVec3(Vector3i v) { return Vec3(v.x, v.y, v.z); }
  BlockData At(Vector3i cell) const { return BlockAt(_feet + cell); }
  ItemId Id(Vector3i cell) const { return At(cell).ItemId(); }
  void Set(Vector3i cell, ItemId id) const {
    Services().World()->GetBlockDataPosition(_feet + cell).SetBlock(BlockData(id, 0), true, true);
    Utils::Sleep({}, 0.1);
  }
  // Takes heights from 0 to 2: 0 clears both cells, 1 leaves dirt in the lower one, 2 fills both.
  // He is moved after the blocks have changed, onto the top of the heap.
  void StandOn(int height) {  // a heap of dirt below his feet
    for (int y = 0; y < 2; ++y) Set({0, y, 0}, y < height ? ItemId::Dirt : ItemId::Air);
    Utils::Player().Teleportation()->TeleportTo(ToVec3(_feet + Vector3i(0, height, 0)), true);
    Utils::Sleep({}, 0.2);
  }

  static void GoOn() {  // closes the notice of a finished task
    IUIManager& screens = *Services().UIManager();
    if (!screens.PlayerCanMove()) screens.ReturnToMainPanel();
  }
  // Clears the backpack first, so he carries nothing from earlier steps. Air stands for the bare
  // hand.
  static void Hold(ItemId id) {
    Utils::Player().Backpack()->Clear(false);
    Utils::TakeItemInHand(id == ItemId::Air ? nullptr : ItemSet::GetItemClone(id, 0, 1), Utils::Player());
  }
  // Turns his eyes to the point and returns what the middle of the screen then hits. The turn is 0
  // along z and 90 along x, and the tilt is positive downwards: a point one ahead and one below
  // his eyes gives a tilt of 45. The frame makes the new look count before the ray is cast.
  AABBRaycastResult Aim(Vec3 point) {
    GoOn();
    ClientPlayerController& player = Utils::Player();
    const Vec3 way = point - player.Eyes();
    player.PutLook(std::atan2(way.x, way.z) * Engine::RADIANS_TO_DEGREES,
                   -std::atan2(way.y, std::hypot(way.x, way.z)) * Engine::RADIANS_TO_DEGREES);
    PlaySession::Current().RunFrame();
    const Engine::PixelSize size = Engine::Screen::Size();
    return player.BuildManager()->GetNearestNonLiquid(Vec2(float(size.Width), float(size.Height)) * 0.5f, true);
  }

  // Returns the seconds from pressing until the cell is air. Taking the tool, aiming and the pause
  // at the end are not counted. It waits at most 15 s for the block to break.
  double Dig(Vector3i cell, ItemId tool) {
    Hold(tool);
    Aim(ToVec3(_feet + cell) + At(cell).GetBoundBox().Center);  // seedlings are low
    const double begin = Engine::Time::Now();
    _hands->SetDigging(true);
    PlaySession::Current().RunUntil([&] { return Id(cell) == ItemId::Air; }, 15, "the block to break");
    // Let go before anything else, or he would dig on into the next block.
    _hands->SetDigging(false);
    const double taken = Engine::Time::Now() - begin;
    Utils::Sleep({}, 0.6);
    return taken;
  }
  void Use(ItemId id, Vector3i cell) {
    Hold(id);
    Aim(ToVec3(_feet + cell));
    _hands->UseOnce();
    Utils::Sleep({}, 0.45);
  }
  // Places a block against whatever lies beside that cell and can be seen from here.
  void Put(ItemId id, Vector3i cell) {
    Hold(id);
    const Vector3i place = _feet + cell;
    for (Vector3i side : {Vector3i::Down, Vector3i(1, 0, 0), Vector3i(-1, 0, 0), Vector3i(0, 0, 1), Vector3i(0, 0, -1)})
      for (float up : {0.0f, 0.3f, -0.3f}) {
        // The face below is tried at its middle only, the four sides at three heights each, which
        // makes 13 tries at most. The other heights help where something hides the middle of a
        // side.
        if (side == Vector3i::Down && up != 0) continue;
        // Whole numbers are the middles of cells, so half a step to the side lies on the face
        // shared with the neighbour. For (2, 0, 0) and the side below, that is the top of (2, -1,
        // 0).
        const AABBRaycastResult hit = Aim(ToVec3(place) + ToVec3(side) * 0.5f + Vec3(0, up, 0));
        // The ray may meet something nearer or another face. He acts only if the block would land
        // in exactly the wanted cell.
        if (hit == AABBRaycastResult::None || Services().World()->GetWorldBlockPos(hit, true) != place) continue;
        _hands->UseOnce();
        Utils::Sleep({}, 0.1);
        // Any block counts as success. If the cell is still empty, the next face is tried.
        if (Id(cell) != ItemId::Air) return;
      }
    // Reached only when no face has worked, so this fails the test and names the block and the
    // cell.
    Assert::IsTrue(false, ToString(id) + " cannot be set at " + cell.ToString());
  }

  // Empty until Take knows the device.
  std::optional<Hands> _hands;
  Vector3i _feet;  // where he stands at first
};

}  // namespace

Suite BuildingSuite() {
  // Building the hut by hand takes many steps, so the two long tests get a wide limit.
  return MakeSuite<BuildingTests>("BuildingTests", {{"ByMouse", &BuildingTests::ByMouse, {.Limit = 400}},
                                                    {"ByFingers", &BuildingTests::ByFingers, {.Limit = 400}},
                                                    {"SeesWhatHeTouches", &BuildingTests::SeesWhatHeTouches}});
}

}  // namespace Qel::Quarvo::PlayTests

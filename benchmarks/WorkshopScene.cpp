/*
 * Fills a flat world with fixtures and stations so that their facings and states can be looked at
 * side by side. RunWorkshop completes the command line and PlayWorld runs Show, which lays out
 * everything at once and then waits. Workshop works like a pen: _place is the cell for the next
 * block, _facing the direction it gets, and Step moves the pen along x. Each facing gets a row of
 * turnable blocks and, farther along z, a second row of blocks with varied contents.
 */
#include "benchmarks/WorkshopScene.h"

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/Door.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/Furnace.h"
#include "shell/IServiceLocator.h"
#include "world/BlockHelper.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using KitloCore::Direction;

constexpr Direction FACINGS[] = {Direction::South, Direction::East, Direction::North, Direction::West};
constexpr int GROUND = 5;  // the top layer of flat land

// Both _facing and _place are set in LayOut before anything is put down; the helpers rely on them
// without a check.
class Workshop {
 public:
  explicit Workshop(IServiceLocator& services) : _services(services), _hub(*services.TileEntityManager()) {}

  void LayOut() {
    for (int facing = 0; facing < 4; ++facing) {
      _facing = FACINGS[facing];
      // The rows start at z 6, 10, 14 and 18, one block above the ground layer.
      _place = {-14, GROUND + 1, 6 + facing * 4};
      LayOutRow();
    }
  }

 private:
  void LayOutRow() {
    using enum KitloCore::ItemId;
    // The halves of a double chest lie side by side across the facing: along x for South and
    // North, along z for East and West.
    const bool isAlongX = _facing == Direction::South || _facing == Direction::North;
    Put(Chest);
    Step();
    Vector3i other = _place + (isAlongX ? Vector3i(1, 0, 0) : Vector3i(0, 0, 1));
    const bool isFirst = _facing == Direction::South || _facing == Direction::East;
    // The halves carry data 1 and 2. South and East have 1 at _place; North and West have them
    // swapped.
    Put(_place, BlockData(Chest, isFirst ? 1 : 2));
    Put(other, BlockData(Chest, isFirst ? 2 : 1));
    // A pair along x takes two cells, so three steps leave one free, as two do after a single
    // block.
    Step(3);
    Put(Furnace);
    Step();
    // The class name is qualified because the enumerator Furnace, brought in by `using enum`,
    // hides it here. The cast is unchecked, so the id put down must belong to that class.
    auto& furnace = static_cast<Quarvo::Furnace&>(Put(Furnace));
    furnace.PushIngredient(ItemSet::GetItemClone(Iron_Ore, 0, 64), 64);
    furnace.PushFuel(ItemSet::GetItemClone(Coal, 0, 64), 64);
    // The comma runs Step before Put, so the pen ends on the last block put, not behind it.
    for (ItemId id : {Dropper, Dispenser, Hopper, Crafting_Table, Enchantment_Table, Monster_Spawner}) Step(), Put(id);
    for (uint8_t wear = 0; wear < 3; ++wear) Step(), Put(_place, BlockData(Anvil, wear));

    // Doors are constructed from a look vector instead of a facing, with South towards negative z.
    const Engine::Vec3 look = _facing == Direction::South   ? Engine::Vec3(0, 0, -1)
                              : _facing == Direction::East  ? Engine::Vec3(1, 0, 0)
                              : _facing == Direction::North ? Engine::Vec3(0, 0, 1)
                                                            : Engine::Vec3(-1, 0, 0);
    for (bool isOpen : {false, true}) {
      Step(2);
      const BlockDataPosition cell = _services.World()->GetBlockDataPosition(_place);
      DoorManager::Build(*DoorManager::Construct(cell, look, Wooden_door, 0, _services), cell, _services, false);
      // DoorManager places the door itself, so Put is not used and registering is done here. It
      // comes before GetDoor looks the door up by its place.
      _hub.RegisterTileEntity(DimensionType::Upper, Wooden_door, _place, "");
      if (isOpen) _hub.GetDoor(DimensionType::Upper, _place)->OpenCloseDoor();
    }
    // States 0 and 2, each left alone and used once, make four trapdoors.
    for (uint8_t state = 0; state < 4; state += 2)
      for (bool isOpen : {false, true}) {
        Step();
        Put(_place, BlockData(Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(state));
        if (isOpen) TrapdoorHelper::UseTrapdoor(DimensionType::Upper, _place, _services, nullptr);
      }
    Step(2);
    auto& beds = *static_cast<BedManager*>(_hub.GetTileEntityManager(Bed));
    beds.BuildBed(DimensionType::Upper, _place, BlockData(Bed, 14).WithFace(_facing), false);

    // The second line holds blocks without facings, which show their contents.
    const int row = int(_facing);
    // The pen returns to x -14. The row number is now the value of the enum, not the index in
    // FACINGS; as it indexes COLORS, the four facings must have values from 0 to 3.
    _place = {-14, GROUND + 1, 24 + row * 3};
    for (uint8_t level = 0; level < 4; ++level) {
      auto& cauldron = static_cast<Quarvo::Cauldron&>(Put(Cauldron));
      constexpr uint8_t COLORS[] = {0, 64, 0xEE, 0x4B};
      // Level 0 stays as Put left it; levels 1 to 3 get the colour of the row.
      if (level) cauldron.Init(level, COLORS[row], 0, 0, false, false);
      Step();
    }
    auto& stand = static_cast<Quarvo::BrewingStand&>(Put(Brewing_stand));
    // The number of bottles equals the row: none in row 0, three in row 3.
    for (int slot = 0; slot < row; ++slot)
      stand.AddBottle(Quarvo::BrewingStand::Bottle(slot), ItemSet::GetItemClone(Potion, 0));
    Step();
    auto& fire = static_cast<Quarvo::Campfire&>(Put(Campfire));
    bool isHandled = false;
    // One meal more than the row number, from one in row 0 to four in row 3. Odd rows are put out
    // only after the meals are on.
    for (int meal = 0; meal <= row; ++meal) fire.Use(*ItemSet::GetItem(Raw_Beef, 0), isHandled);
    if (row % 2) fire.Extinguish();
    Step();
    Put(_place, BlockData(Torch, 0));
    Step();
    Put(_place, BlockData(Cobblestone, 0));
    Put(_place + Vector3i(0, 1, 0), BlockData(Cobblestone, 0));
    constexpr ItemId FRAMED[] = {Iron_Sword, Grass_Block, Apple, Oak_Wood_Stairs};
    for (int i = 0; i < 2; ++i) {
      // The frames hang in front of the two stacked blocks, one above the other, and their overlay
      // points back at the blocks.
      const Vector3i at = _place + ToV3i(_facing) + Vector3i(0, i, 0);
      Put(at, BlockData(Item_Frame, 0).WithOverlay(Anti(_facing)).WithWidth(1));
      auto& frame =
          static_cast<Quarvo::ItemFrame&>(*_hub.GetTileEntityManager(Item_Frame)->GetEntity(DimensionType::Upper, at));
      // The offset gives each row a different pair: row 0 shows entries 1 and 3, row 1 entries 2
      // and 0.
      frame.SetItem(ItemSet::GetItemClone(FRAMED[(row + i * 2 + 1) % 4], 0));
      frame.SetItemRotation(i);
    }
    Step(3);
    const uint8_t side = BlockHelper::AddDirectionToByte(0, _facing);
    Put(_place, BlockData(Standing_Sign, 0).WithAdditional(side));
    Write(Standing_Sign, _place, "Ore on the left, food below");
    Step();
    Put(_place, BlockData(Cobblestone, 0));
    const Vector3i wall = _place + ToV3i(_facing);
    Put(wall, BlockData(Wall_Sign, 0).WithOverlay(Anti(_facing)).WithWidth(1).WithAdditional(side));
    // Even rows get a long text with markup in it, odd rows a single word.
    Write(Wall_Sign, wall, row % 2 ? "Home" : "Beware of the <b>extraordinarily</b> hungry dragon that lives in here");
  }

  // Puts the block at the pen and returns its tile entity. The result is dereferenced unchecked,
  // so this overload is for ids that have one; torches and cobblestone go through the other.
  ITileEntity& Put(ItemId id) {
    Put(_place, BlockData(id, 0));
    return *_hub.GetTileEntityManager(id)->GetEntity(DimensionType::Upper, _place);
  }
  // Overwrites the face of the block with _facing, whatever the caller set. The block enters the
  // world before its tile entity is registered.
  void Put(Vector3i place, BlockData block) {
    IWorld& world = *_services.World();
    world.Apply(BlockChangedDataItem(world.GetBlockDataPosition(place), block.WithFace(_facing)));
    _hub.RegisterTileEntity(DimensionType::Upper, block.ItemId(), place, "");
  }
  void Write(ItemId kind, Vector3i place, const char* text) {
    _hub.GetSign(DimensionType::Upper, place, kind)->ChangeText(text);
  }
  void Step(int cells = 2) { _place.x += cells; }

  IServiceLocator& _services;
  ITileEntityManager& _hub;
  Direction _facing = Direction::South;
  Vector3i _place;
};

Engine::Routine Show() {
  Workshop(*IServiceLocator::Instance).LayOut();
  co_await Engine::Seconds(4);
}

}  // namespace

int RunWorkshop(const CommandLine& line) {
  CommandLine shop = line;
  shop.World.IsFlat = true;
  shop.FreeCamera = true;
  // Defaults fill only what was not given. Time is tested for presence, so a time of 0 given by
  // the user stays.
  if (!shop.World.Time) shop.World.Time = 4000;
  if (!shop.World.Start) shop.World.Start = WorldChoice::Pose{{4, 14, -2}, 0, 35};
  if (shop.RenderDistance == 0) shop.RenderDistance = 9;
  return PlayWorld(shop, [](ClientPlayerController&, FrameTimes&) { return Show(); });
}

}  // namespace Qel::Quarvo

/*
 * Builds a furnished house on flat land and shows it to a free camera. House collects its blocks
 * in a Site: first floor and walls, then the furniture, whose names it looks up in the packs that
 * it has unpacked. Bed and door come last, through their own managers. RunHome sets the view and
 * keeps the routine going for three seconds after the building.
 */
#include "benchmarks/HomeScene.h"

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "content/catalogues/FurnitureBundleManager.h"
#include "items/Item.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/Door.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

namespace {

using KitloCore::Direction;

constexpr int HOME_GROUND = 5;  // the top layer of flat land

// Meant for a single call of Build; all coordinates are fixed places in the world.
class House {
 public:
  void Build() {
    using enum KitloCore::ItemId;
    // Has to come before the furniture, and the packs have to be unpacked before the first Put,
    // which looks for its model among them.
    Wall();
    for (const char* pack : {"Rooms", "Garden"})
      for (const ItemPtr& item :
           Locator().FurnitureBundleManager()->ExtractBundle(*FurnitureBundleManager::LoadBundle(pack)))
        _models[item->ItemName] = uint8_t(item->DecorId);

    // The room, with its back wall in the North
    Put("Bookshelf", -4, 13), Put("Piano", -3, 13), Put("Clock", -2, 13), Put("Sofa", 0, 13), Put("Lamp", 1, 13);
    Put("Chest of Drawers", 4, 10, Direction::West), Put("Bookshelf", -5, 12, Direction::East);
    Put("Table", -2, 10), Put("Table", -1, 10);
    // The fronts point to the tables: the chair at x = -3 looks East to the table at -2, the one
    // at 0 looks West to the table at -1.
    Put("Chair", -3, 10, Direction::East), Put("Chair", 0, 10, Direction::West);
    Put("Chair", -2, 11), Put("Chair", -1, 9, Direction::North);
    // The kitchen, and the garden before the house
    Put("Stove", 8, 13), Put("Sink", 7, 13), Put("Fridge", 9, 13), Put("Chest of Drawers", 10, 13);
    Put("Table", 8, 10), Put("Chair", 9, 10, Direction::West), Put("Chair", 7, 10, Direction::East);
    Put("Bench", -3, 5), Put("Bench", -2, 5), Put("Flower Stand", -5, 6), Put("Flower Stand", -4, 6);
    Put("Garden Gnome", 0, 5), Put("Garden Gnome", 6, 4, Direction::West), Put("Grill", 9, 5);
    Put("Birdhouse", 11, 6), Put("Bench", 7, 5, Direction::East);
    // The door below is built from what the world holds at the doorway, so walls and opening are
    // finished first.
    _site.Done();

    BedManager& beds = *static_cast<BedManager*>(Locator().TileEntityManager()->GetTileEntityManager(Bed));
    beds.BuildBed(DimensionType::Upper, {3, HOME_GROUND + 1, 12}, BlockData(Bed, 22).WithFace(Direction::South), false);
    const BlockDataPosition door = Locator().World()->GetBlockDataPosition({5, HOME_GROUND + 1, 11});
    DoorManager::Build(*DoorManager::Construct(door, {1, 0, 0}, Wooden_door, 0, Locator()), door, Locator(), false);
    // Building sets the door; the world's list of tile entities learns of it separately.
    Locator().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, Wooden_door, door.WorldPos, "");
  }

 private:
  void Wall() {
    using enum KitloCore::ItemId;
    // There is neither a front wall nor a roof, so the camera can look in.
    _site.Fill({-5, HOME_GROUND, 8}, {11, HOME_GROUND, 14}, BlockData(Wooden_Planks, 2));
    _site.Fill({-6, HOME_GROUND + 1, 14}, {11, HOME_GROUND + 4, 14}, BlockData(Concrete, 0));
    // The wall at x = 5 divides the room from the kitchen.
    for (int x : {-6, 5, 11}) _site.Fill({x, HOME_GROUND + 1, 8}, {x, HOME_GROUND + 4, 14}, BlockData(Concrete, 0));
    // Windows and doorway replace blocks of the walls, so they must follow them: glass at x = 0 to
    // 1 and 8 to 9, and a gap two blocks high at x = 5, z = 11.
    for (int x : {0, 8}) _site.Fill({x, HOME_GROUND + 2, 14}, {x + 1, HOME_GROUND + 3, 14}, Glass);
    _site.Fill({5, HOME_GROUND + 1, 11}, {5, HOME_GROUND + 2, 11}, Air);
    _site.Fill({-1, HOME_GROUND + 1, 12}, {2, HOME_GROUND + 1, 12}, BlockData(Carpet, 14).WithHeight(1));
  }
  // Stands the piece on the layer above the floor. A name that none of the packs contains makes
  // at() throw.
  void Put(const std::string& model, int x, int z, Direction front = Direction::South) {
    _site.Set({x, HOME_GROUND + 1, z}, BlockData(ItemId::Furniture, _models.at(model)).WithFace(front));
  }

  Site _site;
  std::map<std::string, uint8_t> _models;
};

}  // namespace

int RunHome(const CommandLine& line) {
  CommandLine home = line;
  home.World.IsFlat = true;
  home.FreeCamera = true;
  if (!home.World.Time) home.World.Time = 4000;
  // In front of the open side and above it, looking down; a start from the command line takes
  // precedence.
  if (!home.World.Start) home.World.Start = WorldChoice::Pose{{-0.5f, 11.5f, 0.5f}, 0, 30};
  if (home.RenderDistance == 0) home.RenderDistance = 7;
  return PlayWorld(home, [](ClientPlayerController&, FrameTimes&) -> Engine::Routine {
    House().Build();
    co_await Engine::Seconds(3);
  });
}

}  // namespace Qel::Quarvo

#include "benchmarks/CircuitsScene.h"

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "items/ItemSet.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "tests/support/CircuitPlan.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int FLAT_GROUND = 5;  // the top layer of flat land

const CircuitPlan MACHINES[] = {
    {"L - - - * "},                              // a lamp on a switch
    {"b>#   # b<", "  * # * "},                  // buttons on walls
    {"P g P "},                                  // a gate with plates
    {"# t<- * ", "^4  - ", "- - - "},            // a clock
    {"b># t<- - ", "  -     - ", "  - - u># "},  // a memory cell: two torches
    {"L - p># "},                                // a wall that moves aside
    {"N * "},                                    // a night light
    {"# h<~ ~ ~ h># D "},                        // a tripwire
    {"W - - - C>* "},                            // counts what lies on it
    {"L >1>2>3>4C>S>* "},                        // delays
    {"L = = = = = "},                            // rails
    {"T   R   O>* "},
};

Engine::Routine Work() {
  IServiceLocator& services = *IServiceLocator::Instance;
  IWorld& world = *services.World();
  std::vector<Vector3i> switches;
  int z = 26;
  for (const CircuitPlan& machine : MACHINES) {
    for (const int x : {-10, 3}) {  // not in one row: tripwire hooks of two machines would join
      ForEachCell(machine, {x, FLAT_GROUND + 1, x > 0 ? z - 1 : z}, [&](Vector3i place, BlockData block) {
        world.Apply(BlockChangedDataItem(world.GetBlockDataPosition(place), block));
        services.TileEntityManager()->RegisterTileEntity(DimensionType::Upper, block.ItemId(), place, "");
        if (x > 0) switches.push_back(place);
      });
    }
    z -= int(machine.size()) + 1;
  }
  co_await Engine::Seconds(1.5f);
  for (const Vector3i place : switches) {
    const ItemId id = world.GetBlock(place).ItemId();
    if (id == ItemId::Weighted_Pressure_Plate_Light || id == ItemId::Tripwire)
      services.DropManager()->DropItem(DimensionType::Upper, place, ItemSet::GetItemClone(ItemId::Stone, 0));
    else if (id == ItemId::Lever || id == ItemId::Stone_Button || id == ItemId::Wooden_Pressure_Plate ||
             id == ItemId::Observer)
      services.RedstoneManager()->Activate(DimensionType::Upper, place, 15);
  }
  co_await Engine::Seconds(0.8f);  // buttons are still pressed then
}

}  // namespace

int RunCircuits(const CommandLine& line) {
  CommandLine yard = line;
  yard.World.IsFlat = true;
  yard.FreeCamera = true;
  if (!yard.World.Time) yard.World.Time = 4000;
  if (!yard.World.Start) yard.World.Start = WorldChoice::Pose{{2, 17, -4}, 0, 45};
  if (yard.RenderDistance == 0) yard.RenderDistance = 9;
  return PlayWorld(yard, [](ClientPlayerController&, FrameTimes&) { return Work(); });
}

}  // namespace Qel::Quarvo

// Water and lava: how fast and how far they go, and what only water does.
#include "simulation/fire/FireRules.h"
#include "simulation/liquids/BaseLiquid.h"

namespace Qel::Quarvo {

// Sets the pace and reach of both liquids, and adds what water does besides when it writes a cell.
// The constructors only hand numbers to the shared base: a cell spreads while the next depth is
// below MaxDepth, so on level ground water gets seven cells from its source and lava three.
// Water's OnWrite runs the base step first, then puts out fire and drops cocoa.
WaterFlowController::WaterFlowController(IServiceLocator& container)
    : BaseLiquid(container, {.Type = LiquidType::Water,
                             .Id = ItemId::Flowing_Water,
                             .Other = ItemId::Flowing_Lava,
                             .TickCount = 10,
                             .MaxDepth = 8,
                             .Sight = 5}) {}

LavaFlowController::LavaFlowController(IServiceLocator& container)
    : BaseLiquid(container, {.Type = LiquidType::Lava,
                             .Id = ItemId::Flowing_Lava,
                             .Other = ItemId::Flowing_Water,
                             .TickCount = 30,
                             .MaxDepth = 4,
                             .Sight = 3}) {}

void WaterFlowController::OnWrite(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock) {
  constexpr uint8_t COCOA_BEANS = 3;  // among the dyes
  BaseLiquid::OnWrite(place, oldBlock, newBlock);
  // A cell that dries up to air puts out nothing.
  if (newBlock.ItemId() != ItemId::Flowing_Water) return;
  CheckFire(place);
  if (oldBlock.ItemId() == ItemId::Cocoa) Drop(place, ItemId::Dye, COCOA_BEANS);
}

void WaterFlowController::CheckFire(const BlockDataPosition& place) {
  // The six cells that touch it, and the four above its sides, where fire on a neighbouring block
  // stands.
  constexpr Vector3i AROUND[] = {{0, 1, 0},  {0, -1, 0}, {0, 0, 1},  {0, 0, -1}, {1, 0, 0},
                                 {-1, 0, 0}, {1, 1, 0},  {-1, 1, 0}, {0, 1, 1},  {0, 1, -1}};
  const Liquids::Surroundings around(*place.Chunk, place.InChunkPos);
  for (Vector3i step : AROUND) {
    const BlockData fire = around.At(step);
    if (fire.ItemId() != ItemId::Fire) continue;
    // The block under the fire decides, not the fire itself.
    if (Burning::BurnsForEver(around.At(step + Vector3i::Down))) continue;
    const BlockDataPosition at = place.Shift(step);
    at.SetBlock(BlockDatas::AirBlock, true, false);
    SetChunkForUpdate(at, fire);
  }
}

}  // namespace Qel::Quarvo

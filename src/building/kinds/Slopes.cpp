// Slopes rise away from the player who places them. A trowel turns them into another of their twenty shapes.
#include "building/kinds/Kinds.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int SHAPES = 20;

// Shapes 0 to 3 stand for the four level directions, and anything past West gets shape 4. Adding 2
// and keeping two bits undoes itself, so the two functions agree: direction 3 gives shape 1, and
// shape 1 gives direction 3. Shapes 4 to 19 all face Up.
constexpr int DirToAdditional(Direction face) { return face <= Direction::West ? (int(face) + 2) & 3 : 4; }
constexpr Direction AdditionalToDir(int shape) { return shape < 4 ? Direction((shape + 2) & 3) : Direction::Up; }

}  // namespace

std::optional<BlockData> Actions::ConstructSlope(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                 uint8_t decor, Direction, const AABBRaycastResult*, IServiceLocator&) {
  // The look is reversed, so the face points back at the player.
  const Direction face = Anti(ToDirection4(look));
  return BlockData(id, decor).WithFace(face).WithAdditional(uint8_t(DirToAdditional(face)));
}

bool Actions::UseSlope(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3 normal,
                       IServiceLocator& container) {
  // The ordinary use goes first. If it handles the click, the shape stays as it is.
  if (kind.UseOrdinary(player, dimension, at, normal, container)) return true;
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  // Without a player `held` is null. The chunk is tested before the block is read.
  if (!held || held->ItemId != ItemId::Trowel || !place.Chunk || !BlockHelper::IsSlope(place.BlockData())) return false;
  const BlockData old = place.BlockData();
  // Shape 3 becomes 4, which faces Up, and 19 wraps round to 0.
  const int shape = (old.AdditionalData() + 1) % SHAPES;
  const BlockData next = old.WithAdditional(uint8_t(shape)).WithFace(AdditionalToDir(shape));
  bool sendChanges = true;
  kind.Build(next, place, sendChanges, container, true, nullptr, false);
  // The event carries the block as read back from the place, not `next`.
  if (sendChanges)
    container.World()->RiseOnBlockChanged(BlockChangedDataItem(place, old, place.BlockData()), true, true);
  if (container.SoundsManager()) container.SoundsManager()->PlayTrowelUse(ToV3(at));
  return true;
}

bool Actions::UseSlopeSoulSand(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at,
                               Vec3 normal, IServiceLocator& container) {
  // Soul sand gets its turn only when the slope did not handle the use.
  return UseSlope(kind, player, dimension, at, normal, container) ||
         UseSoulSand(kind, player, dimension, at, normal, container);
}

}  // namespace Qel::Quarvo

/*
 * Decides whether a creature sees a player. The cheap test of the view angle comes first, and only
 * a target inside it costs a walk through the cells between the creature's head and a point one
 * block above the player's position. The walk ends at the first cell whose block is not
 * transparent.
 */
#include "entities/ai/EntityRaycastHelper.h"

#include "blocks/BlockSet.h"
#include "engine/base/Maths.h"
#include "entities/CreatureInfo.h"
#include "entities/EntitySettings.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IPlayerController.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo::EntityRaycastHelper {

using Engine::Vec3;

float ClampAngle(float degrees) {
  if (!std::isfinite(degrees)) return 0;
  const float turned = std::remainder(degrees, 360.0f);
  // The remainder lies between -180 and 180 with both ends possible: 540 turns into -180 and is
  // answered as 180, while 190 gives -170.
  return turned <= -180 ? 180 : turned;
}

bool IsPointInFieldOfView(Vec3 start, Vec3 end, float angle, float fov) {
  const Vec3 way = end - start;
  const float length = Engine::Length(way);
  if (length == 0) return true;
  const Vec3 forward = Engine::FromEuler({0, angle, 0}) * Vec3(0, 0, 1);
  // Rounding can push the quotient slightly past 1, where acos gives NaN and a target straight
  // ahead would count as unseen.
  const float cosine = std::clamp(glm::dot(forward, way) / length, -1.0f, 1.0f);
  // Half the width lies on each side, so a view of 120 degrees reaches 60 degrees from the middle.
  return std::acos(cosine) * Engine::RADIANS_TO_DEGREES <= fov * 0.5f;
}

bool IsTargetVisible(const CreatureBrains& brain, const IPlayerController& target, const IServiceLocator& container) {
  constexpr float FIELD_OF_VIEW = 120;
  const LivingCreature& creature = *brain.Creature();
  const Vec3 eyes = creature.Position() + ToV3(creature.Info().HeadPosition);
  const Vec3 head = target.TrPosition() + Vec3(0, 1, 0);
  if (!IsPointInFieldOfView(eyes, head, creature.Yaw(), FIELD_OF_VIEW)) return false;
  bool isClear = true;
  Vector3i before = Vector3i::Undefined;
  DiscretLine3D(eyes, head, [&](Vector3i cell) {
    if (cell == before) return true;
    before = cell;
    const VoxelPtr ptr(*container.World(), creature.Dimension(), cell);
    // A cell without a value counts as clear. The assigned result is also the answer to the walk,
    // so false ends it.
    return isClear = !ptr.HasValue() ||
                     BlockSet::GetBlock(ptr.BlockData().ItemId(), ptr.BlockData().DecorId()).IsTransparent();
  });
  return isClear;
}

}  // namespace Qel::Quarvo::EntityRaycastHelper

// Finds the other half of an extended piston: the head or the base.
#pragma once

#include "helpers/values/DirectionExtension.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

namespace BlockPistonHead {
inline Vector3i GetPistonBodyPosition(BlockData head, Vector3i first) {
  return Shift(first, Anti(head.FaceDirection()));
}
}  // namespace BlockPistonHead

namespace BlockPistonExtended {
inline Vector3i GetPistonBodyPosition(BlockData body, Vector3i first) { return Shift(first, body.FaceDirection()); }
}  // namespace BlockPistonExtended

}  // namespace Qel::Quarvo

/*
 * Picks the box of a torch from its variant and, on a wall, its direction.
 */
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

BlockBox TorchBox(BlockData data) {
  constexpr Engine::Vec3 ALONG_Z = {0.21f, 0.48f, 0.8f}, ALONG_X = {0.8f, 0.48f, 0.21f};
  if (data.DecorId() == 0) return {{0, -0.17f, 0}, {0.21f, 0.65f, 0.21f}};  // standing
  // The box shifts by 0.4 along one axis and is 0.8 long on that same axis: z for South and North,
  // x for East and West.
  if (data.DecorId() == 1) {
    switch (data.OverlayDirection()) {
      case Direction::South:
        return {{0, -0.03f, -0.4f}, ALONG_Z};
      case Direction::East:
        return {{0.4f, -0.03f, 0}, ALONG_X};
      case Direction::North:
        return {{0, -0.03f, 0.4f}, ALONG_Z};
      case Direction::West:
        return {{-0.4f, -0.03f, 0}, ALONG_X};
      default:
        break;
    }
  }
  // Any other variant or direction gets an empty box.
  return {Engine::Vec3(0), Engine::Vec3(0)};
}

}  // namespace Qel::Quarvo

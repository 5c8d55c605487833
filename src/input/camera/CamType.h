// The types of the player's camera, and the layers of things that cameras draw.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

enum class CamType : int32_t { FPC, TPC, SC };  // his own eyes, from behind, from in front and facing him

// The main camera draws neither Hand nor SignalSmokeCollider, and Player only in third person; that of the hand draws
// only Hand. A quadcopter does not see itself. So what stands on Player or Hand is seen or hidden by them alone.
enum class LayerType : uint8_t {
  Default = 0,
  Player = 8,
  Entity = 9,
  EntityAnimal = 10,
  QuadCopter = 11,
  Decor = 21,
  Ground = 22,
  Item = 23,
  Cursor = 24,  // marks of places, which no picture of the world shows
  SignalSmokeCollider = 25,
  Hand = 29
};

}  // namespace Qel::Quarvo

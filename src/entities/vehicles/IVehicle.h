// Whatever a creature can sit in or on: carts, boats, horses and pigs. The rider hands on its controls. Boarding and
// leaving set DamageableEntity::Vehicle on the other side, which does nothing when it is so already. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "engine/input/PressMoment.h"

namespace Qel::Quarvo {

class Entity;
class LivingCreature;

class IVehicle {
 public:
  virtual ~IVehicle() = default;

  static constexpr int BoardingPause = 20;  // ticks after somebody has left, in which nobody sits down

  // Whether the player sits down again when a vehicle is loaded that had a rider: he is near, and could get off. He is
  // in the world before it, and may have sunk or fallen meanwhile. It does not count who the rider was: the world may
  // have come from another device.
  bool SeatsAgain(const LivingCreature& rider);
  bool TakesPlayers();  // not among friends; then it tells the player so

  Engine::PressMoment SetOutAt;  // by this player; a press just afterwards may be the second half of a double one

  virtual bool IsCrashed() const = 0;         // a rider who sees this leaves
  virtual void Move(Engine::Vec2 input) = 0;  // x to the side, y forward; for this frame
  virtual void SetLook(float yaw) = 0;        // degrees
  virtual void Jump() = 0;
  virtual void JumpRelease() = 0;
  virtual void CancelJump() { JumpRelease(); }  // for those that jump only when the button is let go
  virtual void MoveVertical(float direction) = 0;
  virtual void EnableFly(bool enable) = 0;
  virtual void AddCreature(LivingCreature& passenger) = 0;                       // if it takes him
  virtual void RemoveCreature(LivingCreature& passenger) = 0;                    // one who is not aboard is ignored
  virtual bool IsDriver(const LivingCreature& /*rider*/) const { return true; }  // false: he only sits there
  virtual bool HasPlayerDriver() const = 0;                                      // the local player is aboard
  virtual Quarvo::Entity& Entity() = 0;  // the vehicle itself, or the creature that is ridden
};

}  // namespace Qel::Quarvo

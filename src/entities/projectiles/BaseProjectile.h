// An item in flight: arrow, trident, snowball, egg, pearl, splash potion, bobber or pumpkin. It flies a curve, stops at
// blocks and tells whom it hits; who launched it deals the damage. Main thread.
//
// Whoever it must not hit, and everybody it has hit, is remembered by checked handles: any of them may die meanwhile.
// `OnFlyFinish` may dispose of it. It is a single piece, whatever the stack it was made from.
#pragma once

#include "entities/EntityRef.h"
#include "entities/drops/DropableItem.h"

namespace Qel::Quarvo {

class Entity;
class MovementController;
class VoxelPtr;

class BaseProjectile : public DropableItem {
 public:
  enum class PositionKind { Unconstrained, Constrained, Final };  // which point it takes where it lands
  enum class ProcessPositionResultType { Break, Continue, ReachedDestination };
  enum class HitEntityResult { None, EntityHit, FlyFinish };

  // All projectiles that fly now. A column is saved with those above it, which fall to the ground there when it is
  // loaded.
  static inline std::vector<BaseProjectile*> InFlight;
  bool IsSavedWith(const Chunk2i& column) const { return CanDrop && _chunk == column; }

  BaseProjectile(IServiceLocator& container, DimensionType dimension, Engine::Vec3 position, const Item& item,
                 int16_t age);
  ~BaseProjectile() override;

  Engine::Event<bool, Entity*, Vector3i> OnFlyFinish;  // has it arrived, whom did it hit (or null), in which block
  Engine::Event<Entity&> OnEntityHit;                  // the entity that it went through

  Engine::Vec3 LastDirection{0};  // of the last step, of length 1
  Engine::Vec3 DestinationPos{0};
  bool CanDrop = false;              // lies about as an item where it can't stay
  bool IsFromElsewhere = false;      // shot on another device, which applies its hits, except on the local player
  int Piercing = 0;                  // how many entities it goes through
  float TravelTime = 0;              // seconds
  EntityRef<> Shooter;               // may have gone
  EntityRef<> Affected;              // got the potion's effect from the direct hit; the splash leaves him out
  std::shared_ptr<void> ShotRecord;  // the shooter's subscriptions to its hits; end with the projectile

  // `angle`: how the shooter looks, in degrees (x: pitch, down is positive; y: yaw). Of `direction` only the part over
  // the ground counts. `firstBlocks`: the two excluded ones are safe only near the start.
  void Shoot(float speed, Engine::Vec3 angle, Engine::Vec3 direction, bool isBobber, Entity* exclude1, Entity* exclude2,
             bool firstBlocks, bool canDrop, int piercing, bool canBeAddedToInventory);
  // Shoots at a point. False, and nothing happens, when that is too far.
  bool ShootEntity(float speed, Engine::Vec3 start, Engine::Vec3 finish, Entity* exclude1, Entity* exclude2,
                   bool firstBlocks);
  // How far from the start it is after so many seconds. `angle` in degrees.
  static Engine::Vec3 GetProjectileStep(float speed, float angle, Engine::Vec3 direction, double gravity,
                                        float travelTime);

  void Dispose() override;
  void RemoveDropFromRepository() override {}

 protected:
  // --- What the kinds decide
  virtual Engine::Vec3 MeshRotation() const { return Engine::Vec3(0); }                             // degrees
  virtual Engine::Vec3 MeshScale() const { return Engine::Vec3(0); }                                // 0: it is not seen
  virtual ProcessPositionResultType ProcessPosition(const VoxelPtr& voxel, Engine::Vec3 finalPos);  // for every step
  virtual void EnterBlock(Vector3i /*block*/) {}  // called for every block on its way, before entities in it are hit
  virtual PositionKind GetPossitionToUse(Engine::Vec3 testPos);
  virtual bool CheckReachedDestination(const VoxelPtr& testPos);
  virtual bool CheckIfNeedToBeDisposedWhenFinished(const VoxelPtr& position);
  virtual void FallDown(Engine::Vec3 direction);  // the sky, or the end of the land, has ended its flight
  virtual void OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos);
  virtual void SetItemGoPosition(Engine::Vec3 position);
  virtual Core::Pooled<Quarvo::ItemGO> GetItemGo();

  MovementController& Mover();       // by which it flies
  void StayWhereItIs(bool isStuck);  // from now on it lies about, or sticks in the block that stopped it
  void DropInstead(Quarvo::DropType dropType, Engine::Vec3 position, Engine::Vec3 direction);  // leaves an item behind

 private:
  class Flight;  // the body that the movement rules steer, and the state of the flight

  void Launch(float speed, float elevation, float yaw, Engine::Vec3 direction, bool isBobber);
  void OnFrame();
  bool Step(float seconds);  // false: the flight is over
  void Land(const VoxelPtr& voxel, Engine::Vec3 lastTest, Engine::Vec3 target, bool hasArrived);
  HitEntityResult HitEntity(Vector3i block);
  void EndFlight();
  void LeaveList();
  void MarkColumn();  // so that it is saved again
  void OnEjectedGame();

  std::unique_ptr<Flight> _flight;
};

}  // namespace Qel::Quarvo

// Lives in a village and trades. By day he strolls about there; at night, in rain and when a zombie comes he runs home
// through a door, and shuts it behind him if it is of wood. Villagers share their food, farmers reap and sow, and where
// there are doors enough they have children. Main thread.
#pragma once

#include <optional>

#include "entities/EntityRef.h"
#include "entities/trade/Trader.h"

namespace Qel::Quarvo {

class Door;
class DropableItem;
class VoxelPtr;

class Villager final : public Trader {
 public:
  using Trader::Trader;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnTick(int64_t tick) override;
  void PlanAction() override;
  bool Trade(IPlayerController& player, int id) override;
  bool OpensDoors(KitloCore::ItemId) const override { return true; }  // those of iron by their plates
  bool AlwaysRunsAfterOthers() const override { return true; }
  // On his way to a door he wades through the ditch of a field, and does not turn back there.
  bool NeedGoFromHazard(HazardKind kind) override { return kind != HazardKind::Water || !_isFollowingToDoor; }

  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) override;
  void OnVoxelPositionChanged(Vector3i pos) override;
  bool ForceMoveTo(Vector3i& pos, bool need) override;  // a door, or a crop; `need`: he has not set out yet
  bool CheckChunkForPath(const Chunk& chunk, bool need) override;

  void DoDeathDrop(bool isBurning) override;
  Engine::Routine DeathCoroutine() override;

  // --- His house: a room with a roof, and with walls at most 17 blocks away on all four sides.
  bool NeedToMoveInHouse() const;
  bool InHouse(bool door);  // `door`: the answer while he stands in a doorway
  bool IsNearEnemyMobs() const { return bool(_nearestZombie); }

 private:
  // --- His day
  bool IsApproached();  // the player stands before him, and he has time for him
  float SquaredWay(const LivingCreature& other) const;
  void CheckZombiesAndTryAway(LivingCreature* target);
  void TryOpenCloseDoor();
  const Door* FindNearestDoor() const;  // null: none is near that he could reach
  Door* FindDoor(Vector3i pos) const;   // a wooden one
  bool WasKilledByZombie() const;
  Engine::Routine RiseAsZombie();
  bool TestHouse(const VoxelPtr& feet, const VoxelPtr& head) const;
  // In his house for the night: whether he shares his place with somebody, and the room has a free one.
  bool HasBetterPlace();
  std::vector<Engine::Vec3> PlacesOfOthers() const;  // where other villagers rest, or are about to
  std::optional<Vector3i> FindFreePlace(const std::vector<Engine::Vec3>& taken) const;

  // --- Food, in VillagerWork.cpp
  int Holds(ItemId food) const;
  void Work();
  ItemPtr FoodForShare(const Villager* other) const;  // null: he can spare nothing, or the other has enough
  void MeetVillager(Villager& other);
  void UpdateTargetVillager();
  void TryShareFood();
  void TryPickUpItems();
  void PickUp(DropableItem& item);
  bool IsFoodCooldown() const;
  void TryEnableLoveMode(bool force);
  bool DoorsCondition() const;  // the village has enough doors for more villagers

  // --- Fields
  bool TryFindCropPos(Vector3i& pos) const;
  bool CanGetCrop(BlockData crop) const;
  ItemId CropForPut() const;               // Air: he has nothing to plant
  static ItemId BlockToItem(ItemId crop);  // what a field of it yields; Air: it is no crop
  bool IsPlaceForWork(const VoxelPtr& place, ItemId seed) const;
  bool TryGetCrop();
  bool TryPutCrop();
  void ChangeFeetBlock(BlockData block);

  EntityRef<LivingCreature> _nearestZombie;   // that he runs from
  EntityRef<LivingCreature> _targetVillager;  // whom he brings food
  std::vector<Vector3i> _doors;               // that he has opened
  Vector3i _nextDoor;                         // where he goes
  std::optional<Vector3i> _restingPlace;      // where he goes inside his house
  std::vector<Vector3i> _passedOver;          // doors that he could not reach since he last went through one
  bool _isFollowingToDoor = false;
  bool _hadWantedHome = false;    // whether he wanted to go home when he began to stroll
  int64_t _strollsUntil = 0;      // tick
  int64_t _unseenTick = 0;        // the last one in which nobody saw him
  int64_t _seenTicks = 0;         // since he set out for a door
  int64_t _fullUntil = 0;         // the tick in which he looks for a free place again
  double _lastFoodShareTime = 0;  // s
  int _div = 0;                   // a farmer looks for work at every fourth call

  // The test of the house reads a thousand blocks: its answer is kept for a moment, while he stands in that cell.
  Vector3i _testedCell;
  int64_t _testedTick = 0;
  bool _isInHouse = false;
};

}  // namespace Qel::Quarvo

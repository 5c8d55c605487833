// Creatures that can have an owner: they follow him, sit when he bids them, and are never out of his sight for long.
// Main thread.
#pragma once

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "kitlo/enums/ItemTypes.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class ITameable {
 public:
  virtual ~ITameable() = default;

  virtual bool HasOwner() const = 0;
  virtual const std::string& OwnerId() const = 0;
  virtual bool IsOwner(IPlayerController& player) const = 0;

 protected:
  static bool IsId(const std::string& ownerId, IPlayerController& player);  // the player's id, or that of his device
};

class Tameable : public CreatureBrains, public ITameable {
 public:
  enum StateFlags { Angry = 1, Sitting = 2, CatColor1 = 4, CatColor2 = 8, SelfDecidedSit = 32 };  // as saved
  enum class SitModeType { None, Owner, Self };  // stands, was told to sit, has sat down by itself

  using CreatureBrains::CreatureBrains;

  bool HasOwner() const override { return CreatureBrains::HasOwner(); }
  const std::string& OwnerId() const override { return CreatureBrains::OwnerId(); }
  bool IsOwner(IPlayerController& player) const override { return IsId(OwnerId(), player); }
  void SetOwnerId(const std::string& ownerId);
  PlayerMob* Owner() const;  // null: it has none, or he is not here

  SitModeType SitMode() const;
  void SetSitMode(SitModeType mode);
  bool IsSitting() const { return SitMode() != SitModeType::None; }
  virtual void SetIsSitting(bool value);  // by its owner
  KitloCore::ColorId CollarColor() const;
  void SetCollarColor(KitloCore::ColorId color);
  bool TryTeleportToOwner();

  virtual bool IsAngry() const { return false; }
  virtual void SetIsAngry(bool) {}
  virtual int DistToPlayerToFollow() const { return 10; }
  virtual bool CanEat(KitloCore::ItemId item) const = 0;  // what tames and feeds it
  virtual bool CanSitOn(BlockData) const { return false; }
  virtual void InitOwner(const std::string& ownerId);

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override { ShowCollar(); }
  void SetMeshRendererVisibility(bool, EntityGo*, bool) override { ShowCollar(); }
  void Roam() override;
  void OnTick(int64_t tick) override;
  bool IsAlwaysVisible() const override { return HasOwner(); }
  bool WillFollowLeash() const override { return !IsSitting(); }
  bool NeedSaveWithPlayer(const std::string& playerId) const override;
  bool NeedCorrectPathAtHazard(const VoxelPtr& cell) const override;
  bool IsItemAttracted(PlayerMob&, KitloCore::ItemId item) override { return HasOwner() && CanEat(item); }
  bool TryBreed(LivingCreature& entity) override;
  void TuneChildData(CreatureBrains& partner, EntityData& data) override;
  void RaiseInWaterStateChanged(InLiquidState state) override;

 protected:
  virtual bool IteractWithPlayer();  // in every tick; true: that is all it does
  bool LeaveLiquid();                // one that sits in it stands up and goes; false: it is dry
  void ShowSitting(bool sits);
  bool Has(StateFlags flag) const { return Creature()->AdditionalData[0] & flag; }
  void SetFlags(int which, int value);

  // What its owner does with it.
  void Feed(const Item& food, IPlayerController& player);
  void Dye(const Item& dye, IPlayerController& player);
  // The player gave it that to tame it; with success it is his.
  void Win(const Item& gift, IPlayerController& player, bool success);

 private:
  void ShowCollar();
  void LeaveCart();
};

}  // namespace Qel::Quarvo

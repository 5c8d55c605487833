// Shy while it is wild: it begs for fish of who stands still. A tame one gets a coat of its own, and likes to sit on
// chests, beds and warm furnaces. Main thread.
#pragma once

#include "entities/species/tame/Tameable.h"

namespace Qel::Quarvo {

class Ocelot final : public Tameable {
 public:
  static constexpr float MinStandingTime = 60;  // s, before it sits down by itself

  using Tameable::Tameable;

  int TextureVariant() const { return Creature()->AdditionalData[2]; }  // 0: the wild one's
  int CatColor() const { return Creature()->AdditionalData[0] / CatColor1 % 4; }
  void SetCatColor(int value) { SetFlags(CatColor1 | CatColor2, value % 4 * CatColor1); }
  bool IsBegging() const { return _beggingMode; }

  void SetIsSitting(bool value) override;
  bool CanEat(KitloCore::ItemId item) const override;
  bool CanSitOn(BlockData block) const override;
  bool IsItemAttracted(PlayerMob&, KitloCore::ItemId item) override { return CanEat(item); }
  bool IsRunAnimationExist() const override { return true; }

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override;
  void InitOwner(const std::string& ownerId) override;
  void PlanAction() override;
  bool ForceMoveTo(Vector3i& pos, bool need) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  bool WillHitBack(IPlayerController* player) override;
  bool WillAttack(LivingCreature& who) override;
  void Attack(LivingCreature& target) override;
  void RaiseNearCactusStateChanged(bool state) override;
  void RaiseSuffocatingStateChanged(bool state) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 protected:
  bool IteractWithPlayer() override;

 private:
  double Now() const;  // s
  bool CanSitDown() const;
  bool WillBeg(const PlayerMob& player, float squaredDistance) const;
  void BecomeWild();
  void ShowCoat();
  void TryTame(const Item& fish, IPlayerController& player);

  Engine::Vec3 _lastPlayerPos{0};  // in the last tick
  Engine::Quat _lastPlayerRot = Engine::NO_ROTATION;
  bool _beggingMode = false;                          // for what the player holds
  double _lastBeggingTime = 0, _lastSittingTime = 0;  // s
};

}  // namespace Qel::Quarvo

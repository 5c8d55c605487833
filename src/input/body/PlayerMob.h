// The player's body: walks, swims and flies as input says, is hurt, worn out and seen. It has no brains, and is never
// pooled, saved with a column or listed in one. Main thread.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Ref.h"
#include "entities/LivingCreature.h"
#include "world/SurroundingBlock.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class PlayerGo;
enum class MoveAnimState;

class PlayerMob : public LivingCreature {
 public:
  PlayerMob(IClientPlayerController& player, IServiceLocator& container);
  ~PlayerMob() override;
  using LivingCreature::Init;
  void Init(const std::string& view);  // the template that shows him; again: another one does

  Engine::Vec3 UpdateView();  // moves the view, after all entities have moved; returns the place of his eyes
  Engine::ObjectRef Head() const { return _head; }  // stands at his eyes

  IClientPlayerController& PlayerController() const { return _player; }
  Quarvo::PlayerGo* PlayerGo() const { return _go.Get(); }
  std::shared_ptr<Item> ItemInHand;          // set when another thing is taken in hand
  int AttackCooldown() const { return 10; }  // ticks

  // --- Input of this frame; a vehicle takes it over
  void Move(Engine::Vec2 direction);
  void MoveVertical(float direction) override;
  void Jump();
  void JumpRelease();
  void CancelJump();
  void EnableFly(bool enable) override;
  void EnableRun(bool enable);
  void SetRunSpeedUp(float factor) override { _runSpeedUp = factor; }
  float RunSpeedUp() const override { return _runSpeedUp; }
  bool IsBoatDriving() const;  // whether he rows the boat that he sits in
  bool IsCarried = false;      // something else, such as the free camera, moves him; input and blocks do not count
  void JumpToPosition();       // after a teleport: the view follows at once instead of smoothly

  // --- Life and death
  void OnDeath();
  void OnResurrect();  // also when he lives already
  void PlayDeathAnimation();
  void ResetFireState();
  void ResetDamageFromFalling();
  void OnCamTypeChanged(int type);  // shows the flames of his body only in third person

  // The blocks along a ray, for aiming, without grass, flowers, mushrooms and dead bushes in which he stands. Good until
  // the next call, and the same list while neither the ray nor a block changes within a frame.
  const std::vector<SurroundingBlock>& GetDigBlocks(const Engine::Ray& ray, float distance);

  // --- What entities do
  void OnUpdate() override;
  void OnTick(int64_t tick) override;
  float MaxHealth() const override { return 20; }
  float CurHealth() const override;
  void SetCurHealth(float value) override;  // heals; never hurts
  IArmor* Armor() const override;
  int ArmorPoints() const override;
  Engine::Bounds BoundBoxHead() const override;
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, KitloCore::DamageType type,
                     Entity* who) override;
  void IncreaseExhaustion(KitloCore::ExhaustionType type) override;
  bool IsAlwaysVisible() const override { return true; }
  bool CheckSkipTick() override { return false; }
  bool HasPlayerDriver() const override { return false; }
  bool IsFireresistant() const override { return false; }
  bool CanSoar() const override { return false; }
  bool NeedSaveWithPlayer(const std::string&) const override { return false; }
  uint8_t CurrentLightLevel() const override;
  void SetLight(uint8_t value) override;
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  void Propel(Engine::Vec3 direction, float force) override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void GroundedChanged() override;
  void Dispose() override;

 protected:
  void OnVoxelPositionChanged(Vector3i pos) override;
  void OnVehicleChanged() override;
  void InvisiblityChangedCore() override;
  void CheckAnimation() override {}
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>&, IPlayerController*) override {}

 private:
  void OnRulesChanged();
  void CountExhaustion(Engine::Vec3 from);
  void UpdatePose();
  MoveAnimState SeatState() const;
  MoveAnimState BoatState() const;

  IClientPlayerController& _player;
  const std::unique_ptr<IArmor> _armor;
  float _runSpeedUp = 1;
  Engine::Ref<Quarvo::PlayerGo> _go;
  Engine::ObjectRef _head;
  float _eyeHeight = 0;        // blocks
  Engine::Vec3 _glideLeft{0};  // offset from the body to the view, which shrinks to zero: smooths steps and pushes
  Engine::Vec3 _shown{0};      // where his view was put last
  float _travelled = 0;        // blocks of swimming and running that have not yet cost exhaustion
  bool _isTicking = true, _hasNightVision = false;
  bool _isSinking = false;  // input leads him down
  struct Aim {  // the ray for which _digBlocks was filled
    uint64_t Frame = 0;
    Engine::Vec3 Start{0}, End{0};
    std::array<uint32_t, 4> Columns{};  // versions of the columns that the ray crosses

    bool operator==(const Aim&) const = default;
  } _aim;
  std::vector<SurroundingBlock> _digBlocks;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

// A horse throws its rider until it trusts him; with a saddle it obeys, and jumps as high as the jump is charged.
// Elephants build on it. Main thread.
#pragma once

#include "entities/species/tame/Mount.h"
#include "entities/species/tame/Tameable.h"
#include "entities/views/EntityGo.h"
#include "items/Item.h"

namespace Qel::Quarvo {

class Horse : public Mount, public ITameable {
 public:
  enum StateFlags { Saddled = 1, Tame = 2, Bred = 4, EatingHaystack = 8, Rided = 16 };         // as saved
  static constexpr float SADDLED_RUN_SPEED = 2, SADDLED_BACKWARDS_RUN_SPEED = 1;               // times its speed
  static constexpr const char *SaddleName = "Saddle", *ArmorName = "Armor", *BagName = "Bag";  // pieces of its body

  using Mount::Mount;

  Engine::Event<Horse&, float> JumpStrengthChanged;  // charge, 0..1
  Engine::Event<Horse&, bool> IsSaddledChanged;

  bool IsSaddled() const { return Has(Saddled); }
  void SetIsSaddled(bool value);
  virtual float JumpStrength() const { return _jumpStrength; }
  int Tamper() const;                              // how likely the next try tames it, percent
  const ItemPtr& Armor() const { return _armor; }  // null: none
  void SetArmor(ItemPtr armor);
  bool IsArmor(KitloCore::ItemId id) const { return FindArmor(id) != nullptr; }  // that it can wear
  // The button to feed it with an item. None: it would not eat that now.
  UIElement CheckFeedAction(const Item* item, IPlayerController& player) const;
  bool CanBeUsed() const { return HasOwner(); }

  // --- ITameable
  bool HasOwner() const override { return CreatureBrains::HasOwner(); }
  const std::string& OwnerId() const override { return CreatureBrains::OwnerId(); }
  bool IsOwner(IPlayerController& player) const override { return IsId(OwnerId(), player); }

  // --- IVehicle
  using Mount::Move;
  void Move(Engine::Vec2 input) override;
  void Jump() override;
  void JumpRelease() override;
  void CancelJump() override;

  float RunSpeedUp() const override;
  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override;
  void SetMeshRendererVisibility(bool, EntityGo*, bool) override { ShowPieces(); }
  void PlanAction() override;
  void StartPanic(Engine::Vec3 direction) override;
  void OnTick(int64_t tick) override;
  void UpdateCreature() override;
  void OnPutToPool() override;
  void DoDeathDrop(bool isBurning) override;
  int GetArmor() const override;
  bool IsItemAttracted(PlayerMob& player, KitloCore::ItemId item) override;
  void TuneChildData(CreatureBrains& partner, EntityData& data) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 protected:
  struct Meal {
    enum Use { Snack, Treat, Fodder };  // plain food; also starts love mode; only for foals, or when its owner heals it
    KitloCore::ItemId Id;
    int Health, Trust, Growth;  // trust: percent; growth: ticks
    Use For = Snack;
  };
  struct ArmorKind {
    KitloCore::ItemId Id;
    int Points;
    const char* Texture;
  };
  // --- What its kinds differ in
  virtual std::span<const Meal> Meals() const;
  virtual std::span<const ArmorKind> ArmorKinds() const;

 private:
  enum class JumpChargeState { None, Charging, Discharging, FailedCharge };

  bool Has(StateFlags flag) const;
  void Set(StateFlags flag, bool value);
  const ArmorKind* FindArmor(KitloCore::ItemId id) const;
  const char* GetPathToArmorTexture(const Item* armor) const;               // "": none
  const Meal* FindMeal(const Item* item, IPlayerController& player) const;  // null: it would not eat it now
  void Feed(const Item& item, const Meal& meal, IPlayerController& player);
  void PutOn(const Item& armor, IPlayerController& player);
  void TryTame(IPlayerController& player);
  void ShowPieces();
  void OnMounted() override;
  void OnDismounted() override;
  void SeatAgain();
  void PlayRideAction();
  CreatureAction::TickResult RideTick();
  void RideUpdate();
  void SetJumpStrength(float value);
  void ChargeJump();
  Engine::Routine ImpactPlayer(EntityRef<PlayerMob> player);

  ItemPtr _armor;
  bool _goesBack = false;  // in this frame
  float _jumpStrength = 0;
  JumpChargeState _charge = JumpChargeState::None;
  TickRoutine _knock;
};

// Heavier, taller, and no jumper; it eats other things.
class Elephant final : public Horse {
 public:
  using Horse::Horse;

  float JumpStrength() const override { return 0; }
  void Jump() override {}
  void JumpRelease() override {}

 protected:
  float SadledAgentHeight() const override { return 4.92f; }
  std::span<const Meal> Meals() const override;
  std::span<const ArmorKind> ArmorKinds() const override;
};

// Shows which coat it has.
class HorseGo final : public EntityGo {
 public:
  void SetEntity(Quarvo::Entity* entity) override;

 private:
  const char* GetTextureName(int coat) const;
};

}  // namespace Qel::Quarvo

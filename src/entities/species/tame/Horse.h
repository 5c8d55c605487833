// A horse throws its rider until it trusts him; with a saddle it obeys, and jumps as high as the jump is charged.
// Elephants build on it. Main thread.
#pragma once

#include "entities/species/tame/Tameable.h"
#include "entities/vehicles/IVehicle.h"
#include "items/Item.h"

namespace Qel::Quarvo {

class Horse : public CreatureBrains, public IVehicle, public ITameable {
 public:
  enum StateFlags { Saddled = 1, Tame = 2, Bred = 4, EatingHaystack = 8, Rided = 16 };  // as saved

  explicit Horse(IServiceLocator& container);
  ~Horse() override;

  Engine::Event<Horse&, float> JumpStrengthChanged;  // charge, 0..1
  Engine::Event<Horse&, bool> IsSaddledChanged;

  bool IsSaddled() const;
  void SetIsSaddled(bool value);
  float JumpStrength() const { return _jumpStrength; }
  int Tamper() const;                              // how likely the next try tames it, percent
  const ItemPtr& Armor() const { return _armor; }  // null: none
  void SetArmor(ItemPtr armor);
  bool CanBeUsed() const { return CreatureBrains::HasOwner(); }

  // --- ITameable
  bool HasOwner() const override { return CreatureBrains::HasOwner(); }
  const std::string& OwnerId() const override { return CreatureBrains::OwnerId(); }
  bool IsOwner(IPlayerController& player) const override;

  // --- IVehicle
  bool IsCrashed() const override { return IsDead(); }
  void Move(Engine::Vec2 input) override;
  void SetLook(float yaw) override;
  void Jump() override;
  void JumpRelease() override;
  void MoveVertical(float direction) override;
  void EnableFly(bool) override {}
  void AddCreature(LivingCreature& passenger) override;
  void RemoveCreature(LivingCreature& passenger) override;
  bool HasPlayerDriver() const override;
  Quarvo::Entity& Entity() override;

  // --- What its kinds differ in
  virtual float SadledAgentHeight() const { return 2.79f; }         // of the body while it is ridden, blocks
  virtual std::string_view SaddleName() const { return "Saddle"; }  // pieces of the model
  virtual std::string_view ArmorName() const { return "Armor"; }
  virtual std::string_view BagName() const { return "Bag"; }
  virtual bool IsArmor(KitloCore::ItemId id) const;
  virtual std::string GetPathToArmorTexture(const Item& armor) const;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override;
  void PlanAction() override;
  void OnTick(int64_t tick) override;
  void OnPutToPool() override;
  void OnViewTransformUpdated() override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void DoDeathDrop(bool isBurning) override;
  int GetArmor() const override;
  bool IsItemAttracted(PlayerMob& player, KitloCore::ItemId item) override;
  void TuneChildData(CreatureBrains& partner, EntityData& data) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  EntityRef<LivingCreature> _rider;
  ItemPtr _armor;
  float _jumpStrength = 0;
};

}  // namespace Qel::Quarvo

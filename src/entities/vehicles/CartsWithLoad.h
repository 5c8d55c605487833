// Carts that carry a load instead of a rider: a chest, a hopper, or TNT. Main thread.
//
// The container travels with its cart and is in no table of the world; hoppers beside the cart reach it through a pipe.
#pragma once

#include <memory>
#include <string>

#include "entities/vehicles/Cart.h"
#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/containers/IHopperPipe.h"

namespace Qel::Quarvo {

class Chest;
class HopperInCart;
class ITileEntity;
class IClientPlayerController;

class BaseCartChest : public Cart {
 public:
  using Cart::Cart;

  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnTick(int64_t tick) override;
  using Cart::GetEntityData;
  void GetEntityData(EntityData& record) const override;

  using Container = ItemsHolder<Item>;
  Container* Backpack() const;  // what it carries

 protected:
  virtual std::shared_ptr<ITileEntity> MakeContainer() = 0;  // an empty one, at the cart
  virtual HopperPipePtr MakePipe() = 0;
  virtual void OpenPanel(IClientPlayerController& player) = 0;

  ITileEntity* Contents() const { return _contents.get(); }
  template <class T>
  std::shared_ptr<T> ContentsAs() const {
    return std::static_pointer_cast<T>(_contents);
  }

  bool TakesRiders() const override { return false; }
  void OnStepped() override;
  void Withdraw() override;
  void DoDeathDrop(bool isBurning) override;
  RedstoneActivationData GetActivationData(bool isOn) const override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  void TellHoppers(Vector3i from, const HopperPipePtr& pipe);
  void OnStateChanged(ITileEntity& contents);

  std::shared_ptr<ITileEntity> _contents;
  HopperPipePtr _pipe;
  Engine::Subscription _changes;
};

class CartChest final : public BaseCartChest {
 public:
  explicit CartChest(IServiceLocator& container) : BaseCartChest(container, EntityId::CartChest) {}

 protected:
  std::shared_ptr<ITileEntity> MakeContainer() override;
  HopperPipePtr MakePipe() override;
  void OpenPanel(IClientPlayerController& player) override;
};

class CartHopper final : public BaseCartChest {
 public:
  explicit CartHopper(IServiceLocator& container) : BaseCartChest(container, EntityId::CartHopper) {}
  void OnTick(int64_t tick) override;

 protected:
  std::shared_ptr<ITileEntity> MakeContainer() override;
  HopperPipePtr MakePipe() override;
  void OpenPanel(IClientPlayerController& player) override;
};

class CartTNT final : public Cart {
 public:
  explicit CartTNT(IServiceLocator& container) : Cart(container, EntityId::CartTNT) {}

  int Fuse() const { return AdditionalData.front(); }                // ticks that are left; -1: it is not lit
  bool IsSaved() const override { return !IsDead() || Fuse() > 0; }  // a lit one has no health left, but still burns
  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnTick(int64_t tick) override;

 protected:
  bool TakesRiders() const override { return false; }
  void ProduceImpactInternal(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                             Quarvo::Entity* who) override;
  void OnDead(DamageType type) override;
  void DoDeathDrop(bool isBurning) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  void SetFuse(int ticks) { AdditionalData = {ticks}; }
  void Blink();
  void SetBlinkColor(Engine::Color color);
  static float GetExplosionPower(float force);  // 4 to 9
  void Explode(float force);                    // it is gone afterwards
  bool CanExplode() const;                      // in no shared game

  std::string _ownerId;  // who set it down
};

}  // namespace Qel::Quarvo

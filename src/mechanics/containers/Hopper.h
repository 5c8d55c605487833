// Takes items from the container above, or lying on it, and passes them on to the container that it faces, one by one.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/containers/IHopperPipe.h"

namespace Qel::Quarvo {

class BlockChangedData;
class DropableItem;

class Hopper : public Dropper {
 public:
  static constexpr int HOPPER_SLOTS = 5;

  Hopper(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName,
         KitloCore::Direction faceDirection, int capacity = HOPPER_SLOTS);

  bool Enable = true;                            // false while a circuit locks it
  HopperPipePtr BackpackToPush, BackpackToPull;  // null: no container there

  UIElement DefaultUIElement() const override { return UIElement::HopperHeader; }
  virtual int HopperDelay() const { return 8; }  // ticks between two moves
  bool IsUnderSlab() const { return _underSlab; }

  void ResetPipes();                                          // looks at both neighbours anew
  void Update(Vector3i worldPos, const HopperPipePtr& pipe);  // a cart came or went there
  void Update(Vector3i worldPos, BlockData block);            // the block there has changed
  static bool HasPipe(ItemId itemId);                         // true: that block is a container
  void Move(Vector3i newPos) override;

  // True when something moved.
  bool Push(int64_t tick);
  bool Pull(int64_t tick);
  bool Suck(int64_t tick, DropableItem& item);
  void SetPushTick(int64_t tick) { _lastPushTick = tick; }

 protected:
  bool EjectItem() override;
  HopperPipePtr GetPipe(Vector3i worldPos, BlockData block) const;
  static bool MayTake(const DropableItem& item);  // no experience, nor arrows that nobody may keep
  bool Take(DropableItem& item);                  // the whole stack, or nothing

  int64_t _lastPullTick, _lastPushTick, _lastSuckTick;
  bool _underSlab = false;
};

class HopperInCart final : public Hopper {
 public:
  HopperInCart(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName,
               KitloCore::Direction faceDirection);

  UIElement DefaultUIElement() const override { return UIElement::CartHopperHeader; }
  int HopperDelay() const override { return 0; }

  using Hopper::Suck;
  using Hopper::Update;
  void Update(Engine::Vec3 realPos);  // where the cart is
  bool Suck(DropableItem& item);

 private:
  Engine::Vec3 _realPos{0};
};

// Moves all hoppers: first each gives, then each takes, then they swallow what lies on them.
class HopperManager final : public DropperManager {
 public:
  explicit HopperManager(IServiceLocator& container);

  // A cart with a container has moved. A null pipe: it has gone.
  void CartBackpackMoved(DimensionType dimension, Vector3i from, Vector3i to, const HopperPipePtr& pipe);
  void FinishLoading(const Chunk2i& chunkPos) override;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
  void OnAdded(ITileEntity& entity, bool wasLoaded) override;
  void OnRemoved(ITileEntity& entity, bool columnLeaves) override;

 private:
  void OnTick(int64_t tick);
  void SuckItems(int64_t tick);
  void BlockChanged(const BlockChangedData& changes);
  void UpdateAround(DimensionType dimension, Vector3i worldPos, const HopperPipePtr& pipe);

  std::vector<std::shared_ptr<Hopper>> _hoppers;  // in the order of their registration
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

// The contents of a chest, of one half of a double chest, or of a cart that carries a chest.
//
// Two chests side by side that look the same way are one container: both name the same two places, in the order in
// which a screen shows them. A third stays single.
#pragma once

#include <vector>

#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/tiles/IComparatorInput.h"
#include "mechanics/tiles/ITileEntity.h"

namespace Qel::Quarvo {

class IServiceLocator;

class Chest final : public KitloCore::ItemsHolder<Item>, public ITileEntity, public IComparatorInput {
 public:
  static constexpr int SLOTS = 27;
  static constexpr int MaxTrainLength = 2;

  // A chest in a cart has no facing.
  Chest(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, KitloCore::Direction faceDirection,
        std::string blockName, int capacity = SLOTS);

  KitloCore::Direction FaceDirection() const { return _faceDirection; }
  uint8_t Level() const override { return _level; }  // after the last change of its own contents

  const std::vector<Vector3i>& ChainLinks() const { return _chainLinks; }  // a single one names only itself
  bool InChain() const { return _chainLinks.size() > 1; }
  Chest* OtherHalf() const;  // null: it is single, or that one is not loaded
  void UpdateLinks(std::vector<Vector3i> links) { _chainLinks = std::move(links); }
  void BreakChain() { _chainLinks = {WorldPos()}; }
  void RestoreLevel();  // after loading, when both halves are there

  bool GetClosed() const;  // it can't be opened: a block lies on it, or a cat sits there

  void Move(Vector3i newPos) override;
  std::vector<ItemPtr> TakeContents() override;
  std::vector<ItemPtr> Slots() const override;
  bool Repeat(const TileOperation& operation) override;

  int Add(const ItemPtr& item, int count, bool sendToNetwork) override;
  int AddByIndex(const ItemPtr& item, int count, int index, bool sendToNetwork) override;
  int RemoveAny(const ItemPtr& item, int count, bool sendToNetwork) override;
  int RemoveByIndex(int index, int count, bool sendToNetwork) override;

 private:
  void RaiseAdded(const ItemPtr& item, int count, bool sendToNetwork) override;
  void RaiseRemoved(const ItemPtr& item, int count, bool sendToNetwork) override;
  int Changed(int moved);

  IServiceLocator& _container;
  KitloCore::Direction _faceDirection;
  uint8_t _level = 0;
  std::vector<Vector3i> _chainLinks;
};

}  // namespace Qel::Quarvo

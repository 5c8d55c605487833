// A block that throws out one of its items each time a circuit triggers it, or puts it into the container in front.
// Dispensers and hoppers build on it.
#pragma once

#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/tiles/IComparatorInput.h"
#include "mechanics/tiles/TileEntityTable.h"
#include "shell/UIElement.h"

namespace Qel::Quarvo {

class Dropper : public KitloCore::ItemsHolder<Item>, public ITileEntity, public IComparatorInput {
 public:
  static constexpr int SLOTS = 9;

  Dropper(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, KitloCore::Direction faceDirection,
          std::string blockName, int capacity = SLOTS);

  KitloCore::Direction FaceDirection() const { return _faceDirection; }
  void SetFaceDirection(KitloCore::Direction direction) { _faceDirection = direction; }
  Vector3i FacePoint() const;  // the cell in front
  uint8_t Level() const override { return _level; }
  virtual UIElement DefaultUIElement() const { return UIElement::DropperHeader; }  // over its screen, without a name

  virtual void Eject();  // called by circuits
  std::vector<ItemPtr> TakeContents() override;
  std::vector<ItemPtr> Slots() const override;
  bool Repeat(const TileOperation& operation) override;

 protected:
  ItemPtr ChooseItem() const;
  virtual bool EjectItem();  // throws out the chosen item
  int AddToContainer(Vector3i worldPos, const ItemPtr& item, int count, bool sendToNetwork);
  void RaiseAdded(const ItemPtr& item, int count, bool sendToNetwork) override;
  void RaiseRemoved(const ItemPtr& item, int count, bool sendToNetwork) override;

  IServiceLocator& _container;
  ItemPtr _ejectedItem;  // in its slot still, while it is being thrown out

 private:
  void Changed();

  KitloCore::Direction _faceDirection;
  uint8_t _level = 0;
};

class DropperManager : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
  uint8_t RecordVersion() const override { return 1; }
  void Write(const ITileEntity& entity, ByteWriter& payload) const override;
  void Read(ITileEntity& entity, uint8_t version, ByteReader& payload) const override;
};

}  // namespace Qel::Quarvo

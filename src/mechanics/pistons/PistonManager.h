// All pistons. A move takes a while, in which its blocks are nowhere: the manager finishes all moves before a save, and
// those of a column before it unloads. Main thread.
#pragma once

#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class PistonEngine;

class PistonManager final : public TileEntityTable {
 public:
  explicit PistonManager(IServiceLocator& container);
  ~PistonManager() override;

  void FinishMoves();
  PistonEngine* GetPiston(DimensionType dimension, Vector3i worldPos);  // null: none

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
};

class PistonEngine : public ITileEntity {
 public:
  PistonEngine(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block);
  ~PistonEngine() override;

  void On();  // by the circuit: it pushes
  void Off();
  void DestroyHead();  // its base or its head is being dug
  void FinishMove();   // at once
  bool IsMoving() const;

 private:
  struct State;

  IServiceLocator& _container;
  std::unique_ptr<State> _state;
};

namespace PistonBlocksInteractions {
bool IsPushable(ItemId id);
bool IsDestroyable(ItemId id, KitloCore::Direction direction);  // by a push that way
bool IsDropping(ItemId id);                                     // what is destroyed drops
constexpr bool IsSticky(ItemId id) { return id == ItemId::Slime; }
}  // namespace PistonBlocksInteractions

}  // namespace Qel::Quarvo

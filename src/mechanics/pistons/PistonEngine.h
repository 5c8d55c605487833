// What makes a piston move. Its head and the blocks that it carries slide one cell; while they do they are air in the
// world, and when all have arrived they are built there. A move can always be finished at once. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "kitlo/enums/Direction.h"
#include "mechanics/tiles/ITileEntity.h"
#include "simulation/moving/MovingBlocks.h"

namespace Qel::Quarvo {

class BlockChangedData;
class EvolvedBlocks;
class IServiceLocator;
class PushedBlocksGroup;
struct BlockInfo;

enum class PistonState : uint8_t {
  PistonOff,
  PistonOn,
  PistonPushing,
  PistonPulling,
  PistonPushingUnderTension,  // it should push, but something is in the way: it tries again when the world changes
  PistonPullingUnderTension,  // it should pull, and waits for the next switch
  DestroyedPiston
};

class PistonEngine final : public ITileEntity {
 public:
  PistonEngine(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block);

  Engine::Event<> OnPushFinished;

  void On();  // by the circuit: it pushes
  void Off();
  void DestroyHead();  // its base or its head is being dug: what it has moved arrives, and the head goes
  void FinishMove();   // at once, and no other begins; afterwards it does what it was told last
  bool IsMoving() const { return !_pushedBlocks.empty(); }
  Quarvo::PistonState PistonState() const { return _state; }

  void Move(Vector3i newPos) override;  // another piston carries it
  void OnUnregistered() override;

 private:
  struct Arrival {
    Vector3i From, To;
    BlockData Block;
    TileEntityPtr Contents;
    bool IsThere = false;
  };

  bool CanMove() const;
  bool IsSticky() const { return _decorId == 1; }
  Vector3i HeadCell() const;
  BlockData MakeBlock(ItemId id, uint8_t decorId) const;
  void SetState(Quarvo::PistonState state);
  void Switch();
  void SwitchSoon();  // once, however often it is asked in a frame

  bool Push();
  bool Pull();
  bool Start(const PushedBlocksGroup& group, bool isPush, Vector3i head);
  void Destroy(const std::vector<BlockInfo>& blocks, EvolvedBlocks& updated);
  void PullCarts(const PushedBlocksGroup& group);
  void Carry(Vector3i from, BlockData block, bool isPush);
  void OnArrived(Vector3i from, Vector3i to, BlockData block, IPushedBlockController& controller);
  void SetDown();
  void OnBlockChanged(const BlockChangedData& changes);

  IServiceLocator& _container;
  const KitloCore::Direction _direction;
  const uint8_t _decorId;  // of its head: 1 when it is sticky
  Quarvo::PistonState _state;
  bool _isOnWanted;  // as the circuit said last
  bool _isFinishing = false, _isPush = false, _isSwitchDue = false;
  std::vector<std::unique_ptr<IPushedBlockController>> _pushedBlocks;
  std::vector<Arrival> _arrivals;
  Core::Subscriptions _changes;  // while something is in its way
};

}  // namespace Qel::Quarvo

/*
 * Moves one block by one cell and reports its arrival. Init resets the state and subscribes to the
 * frame event, OnUpdated adds up the distance, and at a full cell Push shoves bodies away before
 * Finish raises FallFinished. SetFallingBlock goes to Finish directly, without a push. The block
 * itself is not written to the world here.
 */
#include <algorithm>

#include "blocks/Block.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Time.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "simulation/moving/InTheWay.h"
#include "simulation/moving/MovingBlocks.h"
#include "simulation/moving/MovingGO.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// A push takes 1 / 8 = 0.125 s, or 2.5 s out of a cobweb. The longest frame makes 0.8 cells, so a
// push never ends within its first frame.
constexpr float PUSH_SPEED = 8, PUSH_IN_COBWEB = PUSH_SPEED / 20, LONGEST_PUSH_FRAME = 0.1f;  // cells a second, seconds

class PushedBlockController final : public IPushedBlockController {
 public:
  bool Init(DimensionType dimension, Vector3i worldPos, BlockData block, IServiceLocator& container,
            Direction direction) override;
  void OnUpdated() override;
  void SetFallingBlock() override { Finish(); }

 private:
  void Push(Vector3i cell);
  void Finish();

  IServiceLocator* _container = nullptr;
  DimensionType _dimension = DimensionType::Upper;
  Vector3i _start, _destination;
  Vec3 _step{0};
  BlockData _block;
  float _distance = 0;
  // Grounded means that no move is under way. It starts as true, so updates and Finish do nothing
  // before Init.
  bool _isInCobweb = false, _isGrounded = true;
  MovingGO _look;
  Core::Subscriptions _subscriptions;
};

bool PushedBlockController::Init(DimensionType dimension, Vector3i worldPos, BlockData block,
                                 IServiceLocator& container, Direction direction) {
  _container = &container;
  _dimension = dimension;
  _start = worldPos;
  _destination = worldPos + ToV3i(direction);
  _step = ToV3(_destination - _start);
  _block = block;
  _distance = 0;
  // Looked up once, at the start cell; the speed stays the same for the whole push.
  _isInCobweb = container.World()->GetBlock(dimension, worldPos).ItemId() == ItemId::Cobweb;
  _isGrounded = false;
  _look = MovingGO(container, dimension, worldPos, block);
  // Cleared first, so that a second Init does not make the block move twice a frame.
  _subscriptions.Clear();
  _subscriptions.Add<&PushedBlockController::OnUpdated>(container.VantorEvents()->OnUpdate, this);
  return true;
}

void PushedBlockController::OnUpdated() {
  if (_isGrounded) return;
  _distance += (_isInCobweb ? PUSH_IN_COBWEB : PUSH_SPEED) * std::min(Engine::Time::Delta(), LONGEST_PUSH_FRAME);
  if (_distance < 1) return _look.SetPosition(ToV3(_start) + _step * _distance);
  // Has to come before Finish, after which this object may no longer exist.
  if (_block.Block().IsCollider()) Push(_destination);
  Finish();
}

// Shoves on whoever stands where the block arrives, but not who stands on it: he has sunk a little into that cell,
// because his ground was on its way, and one block too many would throw him off. Upwards it takes everything along.
void PushedBlockController::Push(Vector3i cell) {
  constexpr float SUNK = 0.25f;  // blocks that a body may sink into the cell and still count as standing on it
  const bool isLift = cell.y > _start.y;
  for (Entity* body : GetInTheWay(*_container, _dimension, cell)) {
    // For a cell at y 5 the limit is 5.75: feet at 5.8 stand on the block and are left alone, feet
    // at 5.5 are inside and are moved.
    if (body->Position().y >= float(cell.y + 1) - SUNK) continue;
    if (auto* pushable = dynamic_cast<IPushable*>(body))
      pushable->Push(1, _step);
    else if (isLift)
      body->Propel(_step, 1);
  }
  // Dropped items are lifted only on the way up, and only if no collider above the cell leaves
  // them without room.
  const Chunk* chunk = isLift ? _container->World()->GetChunk(_dimension, cell) : nullptr;
  if (!chunk || _container->World()->GetBlock(_dimension, cell + Vector3i::Up).Block().IsCollider()) return;
  // Items in the start cell count as well, since they may lie in the path of the block. They end
  // at its upper edge.
  for (DropableItem* item : chunk->ChunkItems)
    if (const Vector3i at = RoundToV3i(item->ItemPosition); at == cell || at == _start)
      item->Lift(float(cell.y) + _block.Height());
}

void PushedBlockController::Finish() {
  // Only the first call gets through, so the owner hears of the arrival once even if a save ends
  // the move early.
  if (std::exchange(_isGrounded, true)) return;
  _subscriptions.Clear();
  _look.Arrive(ToV3(_destination));
  FallFinished.Raise(_start, _destination, _block, *this);  // last: it may be gone afterwards
}

// The creator is made at the first call, so it is there whenever Get or Init is used.
PushedBlockControllerFactory::Creator& PushedCreator() {
  static PushedBlockControllerFactory::Creator creator = [] { return std::make_unique<PushedBlockController>(); };
  return creator;
}

}  // namespace

std::unique_ptr<IPushedBlockController> PushedBlockControllerFactory::Get() { return PushedCreator()(); }
void PushedBlockControllerFactory::Init(Creator creator) { PushedCreator() = std::move(creator); }

}  // namespace Qel::Quarvo

/*
 * Carries a dropped stack from its first hop to its pick-up or destruction. Drop takes a view from
 * the pool and starts a movement by DropType; the view then calls Follow on its steps and Land,
 * RestOn or Settle at the end of a move. Follow copies the view's position into ItemPosition and
 * keeps the stack listed in the column it is in. Block changes, liquids and nearby players start
 * further moves on the same path. Callbacks can dispose the stack, so several functions hold a
 * shared pointer to it and test _isDisposed again after calling out.
 */
#include "entities/drops/DropableItem.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/frame/Time.h"
#include "entities/drops/ItemGO.h"
#include "entities/drops/ItemHelper.h"
#include "entities/movement/Surroundings.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "kitlo/Utils.h"
#include "kitlo/messages/WorldChangesRepository.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

namespace RandomManager = Core::RandomManager;
using Engine::Vec3;

namespace {

// NEAR is compared with a squared distance: a player 2 blocks aside and 1 above gives 4 + 1 = 5
// and still collects, which is a reach of about 2.24 blocks.
constexpr float GRAVITY = 10, NEAR = 5;  // blocks a second squared; squared blocks in which players collect
constexpr int MAX_ATTEMPTS = 10;         // to find a place to rest
constexpr int DEEPEST_FALL = 100;        // blocks in which ground is searched below the end of a jump

Vec3 Spread(float radius) {  // a random point in a ball
  Vec3 point(0);
  // Points are drawn from a cube until one lies in the ball inside it. Scaling the others down
  // instead would favour the directions of the corners.
  do {
    for (int axis = 0; axis < 3; ++axis) point[axis] = RandomManager::NextFloat(-1, 1);
  } while (glm::dot(point, point) > 1);
  return point * radius;
}
bool IsListed(const Chunk& chunk, const DropableItem* item) {
  return std::ranges::find(chunk.ChunkItems, item) != chunk.ChunkItems.end();
}
// How high things lie that have fallen into the cell above `ground`: on what is drawn there.
float HeightOn(const IWorld& world, DimensionType dimension, Vector3i ground) {
  // With ground at y = 63, a slab with its top at 0.5 gives 63.5 and a block that is no collider
  // counts as full, 64. Snow above the ground is added to a full block: a top of 0.25 gives 64.25.
  const BlockData block = world.GetBlock(dimension, ground), above = world.GetBlock(dimension, ground + Vector3i::Up);
  if (above.ItemId() == ItemId::Snow) return float(ground.y) + 1 + above.GetBoundBox().Top();
  return float(ground.y) + (block.Block().IsCollider() ? block.GetBoundBox().Top() : 1);
}

bool IsProjectile(const Item& item) { return DropableItem::ProjectileCanStuckInBlock(item.ItemId); }

}  // namespace

DropableItem::DropableItem(IServiceLocator& container) : _container(container) {}

// For stacks that are simply laid down. The turn comes from the item id, so equal items lie the
// same way, and OnGround is set whatever the block below is.
DropableItem::DropableItem(IServiceLocator& container, DimensionType dimension, Vec3 position, const Item& item,
                           int16_t age, std::shared_ptr<const ItemMetaData> metaData)
    : DropableItem(container, dimension, position, Vec3(0, float(item.ItemId), 0), Vec3(0),
                   Quarvo::DropType::InstantPlace, item, age, true, std::move(metaData)) {
  OnGround = true;
}

// Copies only the fields of the item; metadata comes separately, and the stack belongs to no
// container. It has no view and is in no column's list until Drop, or the one who loads it, sees
// to that.
DropableItem::DropableItem(IServiceLocator& container, DimensionType dimension, Vec3 position, Vec3 rotation,
                           Vec3 meshRotation, Quarvo::DropType dropType, const Item& item, int16_t age,
                           bool canBeAddedToInventory, std::shared_ptr<const ItemMetaData> metaData)
    : Item(static_cast<const ItemFields&>(item)),
      Dimension(dimension),
      Age(age),
      ItemPosition(position),
      ItemRotation(rotation),
      ItemMeshRotation(meshRotation),
      CanBeAddedToInventory(canBeAddedToInventory),
      DropType(dropType),
      _container(container),
      _chunk(BlockHelper::WorldToChunk2iPosition(RoundToV3i(position), dimension)) {
  MetaData = std::move(metaData);
  ContainerType = ItemContainerType::None;
  const Vector3i below = RoundToV3i(position) + Vector3i::Down;
  OnGround = container.World()->GetBlock(dimension, below).Block().IsCollider();
}

DropableItem::~DropableItem() = default;

// Null also when the column exists but does not list this stack. A result therefore means that the
// stack is registered there.
Chunk* DropableItem::Chunk() const {
  Quarvo::Chunk* chunk = _container.World() ? _container.World()->GetChunk(_chunk) : nullptr;
  return chunk && IsListed(*chunk, this) ? chunk : nullptr;
}

// --- Into the world

void DropableItem::Drop(PosType posType, Vec3 position, Vec3 direction) {
  IWorld& world = *_container.World();
  if (posType == PosType::Stacked) ItemPosition = position;
  _chunk = BlockHelper::WorldToChunk2iPosition(RoundToV3i(ItemPosition), Dimension);
  Quarvo::Chunk* chunk = world.GetChunk(_chunk);
  // Without a ready column the stack stays without a view; the manager calls Drop again in a later
  // frame.
  if (_isDisposed || !IsStable(chunk)) return;
  _view = _container.PoolManager()->Get<Quarvo::ItemGO>();
  const bool isStuck = DropType == DropType::ProjectileStuckInBlock;
  _view->Root.Rotation = Engine::FromEuler(ItemRotation);
  _view->MeshTr().Rotation = Engine::FromEuler(ItemMeshRotation);
  _view->Init(_container, Dimension, ItemPosition, *this, !isStuck && OnGround, Direction::None, !isStuck);
  // A loaded stack is in the list before its first drop and must not be entered twice.
  if (!IsListed(*chunk, this)) chunk->ChunkItems.push_back(this);
  chunk->SetIsChanged(true);

  switch (DropType) {
    case DropType::InstantPlace: {
      // Looks for the ground first, so a stack created in the air is laid down below without a
      // fall.
      Vec3 place = CheckBlockUnder(RoundToV3i(ItemPosition)).Position;
      const BlockData there = world.GetBlock(Dimension, RoundToV3i(place));
      // If the cell found is not empty, the stack lies on what fills it: a height of 0.5 in the
      // cell at y = 64 gives 64.5.
      if (!Is::OneOf<ItemId::Void, ItemId::Air>(there.ItemId())) place.y = std::floor(place.y) + there.Height();
      // Under a server the place varies by up to half a block each way, so that stacks do not lie
      // in one spot.
      if (RulesOf(_container).ServerDropsThings)
        place += Vec3(RandomManager::NextFloat(-0.5f, 0.5f), 0, RandomManager::NextFloat(-0.5f, 0.5f));
      ItemPosition = place;
      _view->Root.Position = place;
      _view->RotateAnim(true);
      // A move to its own place ends in Settle, so a placed stack also reports its position and
      // gets its chance to merge or be collected.
      MoveTo(place, 0);
      break;
    }
    case DropType::Throw:
      // A thrown stack cannot be collected in flight, or it would return to the thrower at once;
      // RestOn allows it again.
      CanBeMovedToPlayer = false;
      Jump(direction + Spread(0.1f), RandomManager::NextFloat(5, 8));
      break;
    case DropType::Fall:
      CanBeMovedToPlayer = true;
      // Without a given direction the stack hops a little to a random side, and several from one
      // block scatter.
      if (direction == Vec3(0)) {
        direction = {RandomManager::NextFloat(-0.5f, 0.5f), 0, RandomManager::NextFloat(-0.5f, 0.5f)};
        direction = Engine::Normalize(direction);
      }
      Jump(direction, RandomManager::NextFloat(1, 2));
      _view->RotateAnim(true);
      break;
    case DropType::ProjectileStuckInBlock:
      CanBeMovedToPlayer = true;
      break;
    default:
      Core::DebugQel::LogError("No drop of DropType: " + std::to_string(int(DropType)));
  }
}

// A jump ends in Land, which looks for ground, whereas MoveTo ends in Settle. Without a view both
// do nothing.
void DropableItem::Jump(Vec3 direction, float force) {
  if (!_view) return;
  _view->Jump(
      direction, [this] { Follow(); }, [this] { Land(); }, force, GRAVITY);
}

void DropableItem::MoveTo(Vec3 target, float speed, std::function<void()> onFinished) {
  if (!_view) return;
  _view->MoveTo(
      target, [this] { Follow(); }, Ending(std::move(onFinished), 0), speed);
}

void DropableItem::MoveTo(IPlayerController& player, float speed, std::function<void()> onFinished) {
  if (!_view) return;
  _view->MoveTo(
      player, [this] { Follow(); }, Ending(std::move(onFinished), 0), speed);
}

// A projectile stuck in a block stays where it is.
void DropableItem::Lift(float height) {
  if (!_view || DropType == DropType::ProjectileStuckInBlock) return;
  ItemPosition.y = height;
  _view->Root.Position = ItemPosition;
  MoveTo(ItemPosition, 0);  // instead of the fall that has begun
}

// Wraps the end of a move: first the caller's function, then Settle unless that function has
// disposed the stack. `attempt` counts the moves that Settle itself has started in a row.
std::function<void()> DropableItem::Ending(std::function<void()> onFinished, int attempt) {
  return [this, onFinished = std::move(onFinished), attempt] {
    const std::shared_ptr<DropableItem> alive = shared_from_this();
    if (onFinished) onFinished();
    if (!_isDisposed) Settle(attempt);
  };
}

// Goes down from `blockPos` until the block below is solid or y is 0: from y = 70 over ground at
// 63 it stops at 64. It also writes ItemPosition when the cell differs; within the same cell the
// exact position is kept. A column that is not ready gives the empty result.
DropableItem::BlockUnderData DropableItem::CheckBlockUnder(Vector3i blockPos) {
  const Quarvo::Chunk* chunk = _container.World()->GetChunk(Dimension, blockPos);
  if (!IsStable(chunk)) return {};
  Vector3i at = blockPos;
  while (at.y > 0 && !chunk->GetBlock(BlockHelper::WorldToBlockArrayPos(at + Vector3i::Down)).Block().IsCollider())
    --at.y;
  if (RoundToV3i(ItemPosition) != at) ItemPosition = ToV3(at);
  return {true, ItemPosition};
}

// The jump is over: it lands where it is, or falls on.
void DropableItem::Land() {
  const std::shared_ptr<DropableItem> alive = shared_from_this();
  if (_isDisposed || !_view) return;
  IWorld& world = *_container.World();
  const Vec3 at = _view->Root.Position;
  const Vector3i block = RoundToV3i(at);
  // The jump has ended inside a solid block: the stack moves to the nearest free one and lands
  // again from there. If there is no other, it goes on from where it is.
  if (world.GetBlock(Dimension, block).Block().IsCollider()) {
    const Vector3i free = BlockHelper::GetNearestEmptyBlock(world, Dimension, block, false, false);
    if (free != block) {
      _view->MoveTo(
          ToV3(free), [this] { Follow(); }, [this] { Land(); }, 5);
      return;
    }
  }
  Vector3i ground = block + Vector3i::Down;
  if (!world.GetBlock(Dimension, ground).Block().IsCollider()) {
    // From cell 70 over ground at 65, `ground` goes from 69 down to 65 and the stack moves to 66.
    // The search ends at y = 0 or after DEEPEST_FALL steps even if nothing solid was found.
    for (int i = 0; i < DEEPEST_FALL && ground.y > 0 && !world.GetBlock(Dimension, ground).Block().IsCollider(); ++i)
      --ground.y;
    _view->MoveTo(
        {at.x, float(ground.y + 1), at.z}, [this] { Follow(); }, [this, at, ground] { RestOn(ground, at); }, 5);
    return;
  }
  RestOn(ground, at);
}

// Last step of a landing. The view and ItemPosition get the same height, taken from what is drawn
// on the ground.
void DropableItem::RestOn(Vector3i ground, Vec3 place) {
  if (_isDisposed || !_view) return;
  ItemPosition = _view->Root.Position = {place.x, HeightOn(*_container.World(), Dimension, ground), place.z};
  OnGround = true;
  // From now on it counts as placed, so that a saved stack does not hop again when it is loaded.
  DropType = Quarvo::DropType::InstantPlace;
  _view->RotateAnim(true);
  Changed();
  _container.DropManager()->DroppableItemPositionChanged(*this, false, true);
  CanBeMovedToPlayer = false;  // a landed item joins other stacks, but does not fly back at once to who has thrown it
  if (!_isDisposed) MovementFinished.Raise(*this);
  CanBeMovedToPlayer = true;
}

void DropableItem::Settle(int attempt) {
  if (_isDisposed || !_view) return;
  // A stack that ten moves in a row have not brought to rest is given up, which ends what could be
  // an endless chain.
  if (attempt == MAX_ATTEMPTS) return Dispose();
  IWorld& world = *_container.World();
  ItemPosition = _view->Root.Position;
  if (CheckDestruction()) return;
  // Listeners may collect, merge or dispose the stack, or start a new move, hence the checks after
  // each call from here on.
  MovementFinished.Raise(*this);
  if (_isDisposed) return;
  _container.DropManager()->DroppableItemPositionChanged(*this, false, true);
  if (_isDisposed || _view->IsMoving()) return;

  const Vector3i block = RoundToV3i(ItemPosition);
  // A door or gate that has closed on the item is still the same kind of block, so no change has told of it.
  const BlockDataPosition own = _container.World()->GetBlockDataPosition(Dimension, block);
  // Old and new data are the same here; OnSingleBlockChanged lets that pass only for doors,
  // trapdoors and gates.
  if (own.Chunk) OnSingleBlockChanged(BlockChangedDataItem(own, own.BlockData()));
  if (_isDisposed || _view->IsMoving()) return;
  const auto moveOn = [&](Vec3 target) {
    _view->MoveTo(
        target, [this] { Follow(); }, Ending({}, attempt + 1), 0);
  };
  const BlockHelper::BlockUnderData under = BlockHelper::CheckBlockUnder(world, Dimension, block);
  const bool isOnSnow = world.GetBlock(Dimension, block + Vector3i::Down).ItemId() == ItemId::Snow;
  if (under.IsOk && RoundToV3i(under.Position) != block && !isOnSnow) return moveOn(under.Position);
  // Only a stack in the upper half of its block is pushed out: y = 64.5 has the fraction 0.5 and
  // moves, 64.2 stays. A result of all zeros counts as no free block.
  if (world.GetBlock(Dimension, block).Block().IsCollider() && ItemPosition.y - std::trunc(ItemPosition.y) >= 0.5f) {
    const Vector3i free = BlockHelper::GetNearestEmptyBlock(world, Dimension, block, false, false);
    if (free != block && free != Vector3i()) moveOn(ToV3(free));
  }
}

// The item takes over every step of its view.
void DropableItem::Follow() {
  const std::shared_ptr<DropableItem> alive = shared_from_this();
  if (_isDisposed || !_view) return;
  const Vec3 old = ItemPosition;
  ItemPosition = _view->Root.Position;
  if (!CorrectItemChunk(Chunk())) {
    // The step led to where no column is: the stack goes back to its last position, and is
    // disposed only if that column is gone too.
    ItemPosition = old;
    if (!CorrectItemChunk(Chunk())) return Dispose();
  }
  const bool removed = CheckDestruction();
  _container.DropManager()->DroppableItemPositionChanged(*this, removed, false);
  // While it moves, each step may bring the stack within reach of a player, so they are all asked
  // here and not just at the end.
  if (removed || !CanBeMovedToPlayer) return;
  for (INetworkPlayer* other : _container.Network()->PlayerManager().GetPlayers())
    if (auto* player = dynamic_cast<IClientPlayerController*>(other)) CheckIfCanPickup(*player, player->TrPosition());
}

// Moves the stack from the list of `owner` to that of the column it is in now. Both are marked as
// changed, since the saved items of both differ. A column that is missing or not ready is returned
// as found and no list is touched, so callers must test the result.
Chunk* DropableItem::CorrectItemChunk(Quarvo::Chunk* owner) {
  Quarvo::Chunk* found = _container.World()->GetChunk(Dimension, RoundToV3i(ItemPosition));
  if (!IsStable(found) || found == owner) return found;
  if (owner) {
    std::erase(owner->ChunkItems, this);
    owner->SetIsChanged(true);
  }
  _chunk = found->WorldPos();
  if (!IsListed(*found, this)) found->ChunkItems.push_back(this);
  found->SetIsChanged(true);
  return found;
}

// Stricter than Follow: a column that is there but not ready also ends the stack.
void DropableItem::UpdateCurrentChunk() {
  if (!IsStable(CorrectItemChunk(Chunk()))) Dispose();
}

void DropableItem::Changed() {
  if (Quarvo::Chunk* chunk = Chunk()) chunk->SetIsChanged(true);
}

// The block in which a projectile sticks, taken once from the tip of its view and then kept.
// Before there is a view, its own cell is returned and not stored.
Vector3i DropableItem::ArrowAnchor() {
  if (!_arrowAnchor && IsProjectile(*this) && _view) _arrowAnchor = RoundToV3i(_view->Tip());
  return _arrowAnchor.value_or(RoundToV3i(ItemPosition));
}
void DropableItem::SetArrowAnchor(Vector3i worldPos) { _arrowAnchor = worldPos; }

// --- What happens to it

void DropableItem::OnTick(int64_t) {
  // Age grows only for mortal drops; for others the increment is never reached.
  if (MortalDrop && ++Age >= MAX_AGE) return Dispose();
  if (!ComesHome() && !_container.DropManager()->CanBeInPos(Dimension, RoundToV3i(ItemPosition), Guid)) Dispose();
}

void DropableItem::OnUpdate() {
  // Liquid carries only a stack at rest, as a running move would set the position again.
  if (_view && !_view->IsMoving()) TryMoveInLiquid();
}

void DropableItem::TryMoveInLiquid() {
  IWorld& world = *_container.World();
  const BlockData liquid = world.GetBlock(Dimension, RoundToV3i(ItemPosition));
  if (!Is::Liquid(liquid.ItemId())) return;
  const Vec3 current = CurrentOf(liquid);
  if (current == Vec3(0)) return;
  // The current is scaled by the frame time, so the drift does not depend on the frame rate.
  const Vec3 next = _view->Root.Position + current * Engine::Time::Delta();
  const BlockData there = world.GetBlock(Dimension, RoundToV3i(next));
  if (there.Block().IsCollider()) return;
  _view->Root.Position = next;
  Follow();
  // Carried out of the liquid into air, the stack has to look for ground again.
  if (!_isDisposed && there.ItemId() == ItemId::Air) Land();
}

// Fire in its own cell or a cactus below destroys the stack, except a loyal trident on its way
// home. After true the caller must stop, since the stack is normally disposed by then.
bool DropableItem::CheckDestruction() {
  if (ComesHome()) return false;
  IWorld& world = *_container.World();
  const Vector3i block = RoundToV3i(ItemPosition);
  if (world.GetBlock(Dimension, block).ItemId() != ItemId::Fire &&
      world.GetBlock(Dimension, block + Vector3i::Down).ItemId() != ItemId::Cactus)
    return false;
  if (Chunk()) Dispose();
  return true;
}

void DropableItem::OnSingleBlockChanged(const BlockChangedDataItem& change) {
  if (!_view || _isDisposed) return;
  IWorld& world = *_container.World();
  // The present block is read from the world and not from the change.
  const BlockData old = change.OldData, now = world.GetBlock(Dimension, change.WorldBlockPos);
  const Vector3i block = RoundToV3i(ItemPosition);
  // A block that stays the same kind does not matter, except those that open and close and so
  // become solid or free.
  if (old.ItemId() == now.ItemId() && !Is::DoorType(old.ItemId()) && !Is::TrapDoorType(old) &&
      !Is::FenceGate(old.ItemId()))
    return;
  const bool isUnder = change.WorldBlockPos == block + Vector3i::Down;
  // The stack's own cell, or a low block below it such as a slab, on which the stack lies deeper
  // than on a full one.
  if (change.WorldBlockPos == block || (isUnder && old.Height() < 1)) {
    if (CheckDestruction()) return;
    // A full block instead of a slab or deep snow leaves no room for what lay on that.
    const bool isBuried = !IsProjectile(*this) && ItemPosition.y < float(change.WorldBlockPos.y) + now.Height() - 0.1f;
    const bool isThrownOff = change.WorldBlockPos == block || Is::TrapDoorType(old);
    if (now.Block().IsCollider() && (isThrownOff || isBuried)) {
      // The square root spreads the sideways part evenly over a disc instead of crowding it at the
      // centre. With 2 upwards against at most 1 sideways, the stack flies out steeply.
      const float angle = RandomManager::NextFloat(0, 6.2832f), wide = std::sqrt(RandomManager::NextFloat(0, 1));
      // A piston pushes the stack the way it faces.
      if (now.ItemId() == ItemId::Piston_Head) return Jump(ToV3(now.FaceDirection()), 5);
      return Jump(Engine::Normalize({wide * std::cos(angle), 2, wide * std::sin(angle)}), 7);
    }
    // How far the stack lies above the bottom of its cell: at y = 64.5 in cell 64 it falls by 0.5
    // once the block in that cell has become air.
    const float above = ItemPosition.y - float(block.y);
    if (IsProjectile(*this)) {
      BecomeOrdinary();
    } else if (change.WorldBlockPos == block && now.ItemId() == ItemId::Air && above > 0.1f && !_view->IsMoving()) {
      return MoveTo(ItemPosition - Vec3(0, above, 0), 0);  // the slab below it is gone: it falls
    }
  } else if (isUnder && (!IsProjectile(*this) || OnGround)) {
    // One solid block in place of another still carries the stack.
    if (old.Block().IsCollider() && now.Block().IsCollider()) return;
  } else {
    // For a projectile stuck in a wall only a block that turns to air matters.
    if (!IsProjectile(*this) || OnGround || now.ItemId() != ItemId::Air) return;
    const bool isBeside = (block - change.WorldBlockPos).manhattan() == 1;
    // It comes loose if that block was its anchor, or if it touched the stack's cell by a face and
    // the mesh reaches into it.
    if (change.WorldBlockPos != ArrowAnchor() &&
        !(isBeside && _view->MeshBounds().Overlaps(Engine::Bounds::Around(ToV3(change.WorldBlockPos), Vec3(1)))))
      return;
  }
  // An ordinary stack with solid ground below stays; a projectile that has lost its hold goes on
  // to fall.
  if (world.GetBlock(Dimension, block + Vector3i::Down).Block().IsCollider() && !IsProjectile(*this)) return;
  const BlockUnderData under = CheckBlockUnder(block);
  if (!under.IsOk) return Dispose();
  if (IsProjectile(*this)) BecomeOrdinary();
  MoveTo(under.Position, 0);
}

// Needs a view. Turns a stuck projectile into a normal stack, which from then on falls and is
// thrown off like the others.
void DropableItem::BecomeOrdinary() {
  _view->MakeAsDrop();
  DropType = Quarvo::DropType::InstantPlace;
  OnGround = true;
}

bool DropableItem::IsLoyal() const {
  return ItemId == ItemId::Trident && ItemProperties.Enchantment.Contains(EnchantmentType::Loyalty);
}

// A loyal trident that is stuck: fire, cactus, lava, depth and the reach of the player do not
// count for it.
bool DropableItem::ComesHome() const { return DropType == Quarvo::DropType::ProjectileStuckInBlock && IsLoyal(); }

// --- Players

void DropableItem::OnPlayerPositionChanged(IClientPlayerController& player, Vector3i position) {
  CheckIfCanPickup(player, ToV3(position));
}

// True means that a pick-up has begun or was asked of the server, not that anything is in the
// backpack yet.
bool DropableItem::CheckIfCanPickup(IClientPlayerController& player, Vec3 playerPosition) {
  if (_isDisposed || !_view || !CanBeMovedToPlayer || player.Deceased()) return false;
  if (player.PlayerStats() && player.PlayerStats()->IsDead()) return false;
  // A host also keeps land of dimensions in which only friends are.
  if (player.PlayerMob() && player.PlayerMob()->Dimension() != Dimension) return false;
  const Vec3 away = playerPosition - ItemPosition;
  float distance = glm::dot(away, away), speed = -1;
  // Distance 0 passes the test below from anywhere, so the trident flies home however far away it
  // is.
  if (ComesHome()) {
    distance = 0;
    speed = 15;
  }
  if (distance > NEAR) return false;
  // Runs when the stack arrives. The count is compared before and after, because a player may take
  // only a part.
  const auto take = [this, &player] {
    const std::shared_ptr<DropableItem> alive = shared_from_this();
    const int offered = StackCount();
    if (!_isDisposed) player.PickUp(*this, player.PlayerId());
    if (!_isDisposed && StackCount() == offered) Settle(0);  // he has no room left: it falls
  };
  // Experience needs no room in a backpack, so it goes before that check. It glides at its own
  // height towards the player's x and z.
  if (ItemId == ItemId::XpOrb) {
    _view->MoveTo(
        Vec3(playerPosition.x, ItemPosition.y, playerPosition.z), [this] { Follow(); }, take, speed);
    return true;
  }
  if (!player.Backpack() || Helper::CanSwapCount(*this, *player.Backpack()) < 1) return false;
  if (RulesOf(_container).ServerDecidesPickUps) {
    // The stack does not move here; it waits for the server's answer.
    player.RaisePickUp(*this, player.PlayerId());  // the server decides
    return true;
  }
  _view->MoveTo(
      playerPosition, [this] { Follow(); }, take, speed);
  return true;
}

// `count` is what was taken. Both events come before the subtraction, so listeners still see the
// full stack. Taking 20 of 64 leaves 44, which settle again.
void DropableItem::Pickup(int count, const std::string& playerId) {
  const std::shared_ptr<DropableItem> alive = shared_from_this();
  OnPickUp.Raise(*this, playerId);
  if (IDropManager* drops = _container.DropManager()) drops->PickedUp.Raise(*this, count);
  SetStackCount(StackCount() - count);
  Changed();
  if (StackCount() < 1) return Dispose();
  Settle(0);
}

void DropableItem::Dispose() {
  if (_isDisposed) return;
  // Set first, so that calls which come back here during the removal return at once.
  _isDisposed = true;
  // Locking the weak pointer gives null for a stack that no shared pointer owns, where
  // shared_from_this would throw.
  const std::shared_ptr<DropableItem> alive = weak_from_this().lock();
  if (RulesOf(_container).ServerDecidesPickUps) RemoveDropFromRepository();
  if (Quarvo::Chunk* chunk = Chunk()) {
    std::erase(chunk->ChunkItems, this);
    chunk->SetIsChanged(true);
  }
  if (IDropManager* drops = _container.DropManager()) {
    // The report comes first, while the stack is still listed with the manager; the view goes
    // last, so listeners can still read it.
    drops->DroppableItemPositionChanged(*this, true, true);
    drops->DisposeItem(*this);
  }
  _view.reset();
}

// Raises no event and leaves the lists alone; whoever calls it has to take the stack out of them.
void DropableItem::LeaveWithColumn() {
  _isDisposed = true;
  _view.reset();
}

void DropableItem::RemoveDropFromRepository() {
  INetworkContainer* network = _container.Network();
  if (IMultiplayerMode* mode = network ? network->MultiplayerManager() : nullptr)
    mode->WorldChangesRepository().RemoveDrop(Guid);
}

ItemPtr DropableItem::Clone() const {
  // Item::Clone is named in full, as a plain Clone would call this function again without end.
  auto clone = std::make_shared<DropableItem>(_container, Dimension, ItemPosition, ItemRotation, ItemMeshRotation,
                                              DropType, *Item::Clone(), Age, true, MetaData);
  clone->_arrowAnchor = _arrowAnchor;
  clone->CanBeMovedToPlayer = CanBeMovedToPlayer;
  clone->SetBackpackId(BackpackId());
  clone->ItemMeshScale = ItemMeshScale;
  return clone;
}

std::string DropableItem::ToString() const {
  const auto text = [](Vec3 v) {
    return "(" + std::to_string(v.x) + ", " + std::to_string(v.y) + ", " + std::to_string(v.z) + ")";
  };
  const auto answer = [](bool is) { return is ? "True" : "False"; };
  // Reads the anchor field directly, since ArrowAnchor() could store a value and this function
  // must change nothing.
  const Quarvo::Chunk* chunk = Chunk();
  return "[DropableItem: " + Item::ToString() + ", Age: " + std::to_string(Age) +
         ", ItemPosition: " + text(ItemPosition) + ", Chunk: " + (chunk ? chunk->ToString() : "null") +
         ", ItemRotation: " + text(ItemRotation) + ", ItemMeshRotation: " + text(ItemMeshRotation) +
         ", ItemMeshScale: " + text(ItemMeshScale) + ", OnGround: " + answer(OnGround) +
         ", IsPickable: " + answer(CanBeMovedToPlayer) +
         ", ArrowAnchor: " + _arrowAnchor.value_or(RoundToV3i(ItemPosition)).ToString() + "]";
}

}  // namespace Qel::Quarvo

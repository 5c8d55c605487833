/*
 * Takes blocks that lost their hold out of the world, moves them down frame by frame and sets them
 * down by the FBI rules. ProcessFallingBlocks reserves cells, empties the block's own cell and
 * appends a Fall; OnUpdate steps the falls, and a step enters cell after cell until IsDone names
 * the next one as the last. A finished fall leaves the list and gives back its cells before Land
 * changes the world, since events raised there may start new falls. FinishAll skips the remaining
 * way but ends in the same Land. Nothing moves until OnInjectedGame has subscribed to the frame
 * event.
 */
#include "simulation/moving/FallingManager.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <vector>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Time.h"
#include "entities/Entity.h"
#include "helpers/values/Conversions.h"
#include "mechanics/stations/Anvil.h"
#include "player/stats/IArmor.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IMovingManager.h"
#include "shell/ports/IParticleManager.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "simulation/moving/InTheWay.h"
#include "simulation/moving/MovingGO.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// With the frame capped at 0.1 s a fall advances about one block a frame at most, 10 * 0.1 = 1. In
// a cobweb it makes half a block a second.
constexpr float SPEED = 10, IN_COBWEB = SPEED / 20, LONGEST_FRAME = 0.1f;  // blocks a second, seconds
constexpr float WITH_HELMET = 0.75f;                                       // of an anvil's damage
constexpr int PARTICLES = 5;                                               // of the lowest blocks of a stack

// Start stays fixed for the whole fall, because the drawn position, the anvil's damage and its
// wear are all computed from it. Current is the last cell entered, and Distance is counted in
// blocks from Start.
struct Fall {
  DimensionType Dimension;
  Vector3i Start, Current;
  BlockData Block;
  float Distance = 0;
  bool IsInCobweb = false;
  bool HoldsCell = true, HoldsNext = true;  // whether it has reserved its own cell and the one below
  MovingGO Look;
  // The pointers are only compared, never followed, so it does not matter if a creature is gone
  // before the fall ends.
  std::vector<const void*> Met;  // creatures and players that it has hit

  Vector3iD At(int below = 0) const { return {Current + Vector3i(0, -below, 0), Dimension}; }
};

}  // namespace

struct FallingManager::Falls {
  Falls(IServiceLocator& container, FallingManager& manager) : Container(container), Manager(manager) {}

  IWorld& World() const { return *Container.World(); }
  void Break(const BlockDataPosition& place, BlockData block, int index);
  void Step(size_t index, float delta);
  void Enter(Fall& fall, Vector3i next);
  void Hurt(Fall& fall, Vector3i next);
  bool IsDone(const Fall& fall, Vector3i next) const;
  void FinishAtOnce(Fall& fall);
  void Land(Fall fall);
  void Release(const Fall& fall);
  void Drop(const Fall& fall, BlockData block);
  void Write(const BlockDataPosition& place, BlockData old, BlockData block);
  void LandSnow(const BlockDataPosition& place, BlockData current, BlockData block, BlockData grounded);
  void OnUpdate();
  template <class Test>
  void FinishAll(Test&& isConcerned);
  void OnChunkLeaving(Chunk& chunk);

  IServiceLocator& Container;
  FallingManager& Manager;
  // Step keeps a reference to its fall while handlers run. Appending to a deque leaves references
  // to its elements valid, which a vector would not do when it grows.
  std::deque<Fall> All;  // handlers may start new falls while one takes its step
  Core::Subscriptions Subscriptions;
};

FallingManager::FallingManager(IServiceLocator& container)
    : _container(container), _falls(std::make_unique<Falls>(container, *this)) {
  _falls->Subscriptions.Add<&FallingManager::OnInjectedGame>(container.InjectedGame, this);
}
// Defined here because unique_ptr can delete Falls only where that type is complete.
FallingManager::~FallingManager() = default;

void FallingManager::OnInjectedGame() {
  _falls->Subscriptions.Add<&FallingManager::FinishFalling>(_container.World()->PreSaveHook, this);
  _falls->Subscriptions.Add<&Falls::OnUpdate>(_container.VantorEvents()->OnUpdate, _falls.get());
  _falls->Subscriptions.Add<&Falls::OnChunkLeaving>(_container.World()->ChunkLeaving, _falls.get());
}

// --- Starting

void FallingManager::ProcessFallingBlocks(std::span<const BlockData> blocks,
                                          std::span<const BlockDataPosition> positions) {
  // Changes are collected and raised once after the loop, so handlers see the whole stack gone and
  // not a half-emptied one. A break out of the loop still reports what was taken before it.
  BlockChangedData changes;
  for (size_t i = 0; i < blocks.size(); ++i) {
    const BlockDataPosition& place = positions[i];
    if (!place.Chunk) continue;
    const BlockData block = blocks[i];
    // Such a block never becomes a fall: it breaks where it is.
    if (block.Block().DestroyAfterFall()) {
      _falls->Break(place, block, int(i));
      changes.Add(BlockChangedDataItem(place, block, BlockDatas::AirBlock));
      continue;
    }
    Fall fall{.Dimension = place.Chunk->WorldPos().Dimension,
              .Start = place.WorldPos,
              .Current = place.WorldPos,
              .Block = block,
              .Look = {},
              .Met = {}};
    // Neighbours in a stack share a cell, which works because they register under the same id.
    // Blocks at y 10 and 11 hold 10 and 9, then 11 and 10, so cell 10 is counted twice and stays
    // held until both have left it.
    const Vector3iD cells[] = {fall.At(), fall.At(1)};
    // Something moves just below. So this block stays for now, and what lies on it stays, too.
    if (_container.MovingManager() && !_container.MovingManager()->RegisterPoints(cells, this)) break;
    // From here on the block is taken out of the world. This comes after the reservation, so that
    // a refused one leaves the cell and its tile entity untouched.
    if (_container.TileEntityManager())
      _container.TileEntityManager()->UnregisterTileEntity(fall.Dimension, block, place.WorldPos);
    place.SetBlock(BlockDatas::AirBlock, true, false);
    changes.Add(BlockChangedDataItem(place, block, BlockDatas::AirBlock));
    fall.Look = MovingGO(_container, fall.Dimension, fall.Start, block);
    _falls->All.push_back(std::move(fall));
  }
  if (changes.Count()) _container.World()->RiseOnBlockChanged(changes, true, true);
}

// Expects a place whose Chunk is set; the caller has skipped the others. The index counts from the
// bottom of the stack, so 0 to 4 show particles.
void FallingManager::Falls::Break(const BlockDataPosition& place, BlockData block, int index) {
  place.SetBlock(BlockDatas::AirBlock, true, false);
  if (index < PARTICLES && Container.ParticleManager())
    Container.ParticleManager()->ShowBlockDigParticles(place.WorldPos, block, false);
  const bool isDoor = Is::DoorType(block.ItemId());
  if (isDoor && block.DecorId() & 1) return;  // only the lower half of a door drops an item
  const Quarvo::Block& kind = block.Block();
  // Pressure plates and doors drop their item even where CanDrop says no.
  if (!kind.CanDrop(nullptr) && !Is::PressurePlate(block.ItemId()) && !isDoor) return;
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  if (Container.TileEntityManager())
    Container.TileEntityManager()->UnregisterTileEntity(dimension, block, place.WorldPos);
  if (Container.DropManager())
    Container.DropManager()->DropItem(dimension, place.WorldPos, block.ItemId(), block.DecorId(), true,
                                      kind.SilkTouch(), nullptr, block.AdditionalData());
}

// --- The fall

void FallingManager::Falls::OnUpdate() {
  // After a long pause the blocks fall on from where they were instead of leaping down.
  const float delta = std::min(Engine::Time::Delta(), LONGEST_FRAME);
  for (size_t i = 0; i < All.size();) {
    const size_t count = All.size();
    Step(i, delta);
    // A smaller count means that the fall at i has landed and the next one has slid into its
    // place, so i must stay. The size is read anew each time, so falls appended meanwhile are
    // stepped in the same frame.
    if (All.size() >= count) ++i;
  }
}

// Answers whether the fall ends in next, not whether it ends before it: the caller enters that
// cell in either case.
bool FallingManager::Falls::IsDone(const Fall& fall, Vector3i next) const {
  if (!fall.HoldsNext || next.y <= 0) return true;
  const BlockData same = World().GetBlock(fall.Dimension, next);
  // Water would let other blocks through, but Concrete_Powder ends in the first Flowing_Water cell
  // it reaches, where Land turns it into Concrete.
  if (fall.Block.ItemId() == ItemId::Concrete_Powder && same.ItemId() == ItemId::Flowing_Water) return true;
  return FBI::IsStopsFalling(fall.Block, World().GetBlock(fall.Dimension, next + Vector3i::Down), same);
}

void FallingManager::Falls::Step(size_t index, float delta) {
  Fall& fall = All[index];
  fall.Distance += (fall.IsInCobweb ? IN_COBWEB : SPEED) * delta;
  // A cell counts as entered once the block has sunk fully into it. With Start.y 20 and Distance
  // 2.5 reached is 18, while the look hangs at 17.5.
  const int reached = fall.Start.y - int(std::floor(fall.Distance));
  while (fall.Current.y > reached) {
    const Vector3i next = fall.Current + Vector3i::Down;
    // Has to be asked before Enter, which moves the reservations on by one cell and so overwrites
    // the HoldsNext that belongs to next.
    const bool isDone = IsDone(fall, next);
    Enter(fall, next);
    if (!isDone) continue;
    // The fall is moved out first because erase ends the life of the element behind the reference.
    // Its cells are free and the list is in order before Land raises events.
    Fall landed = std::move(fall);
    All.erase(All.begin() + long(index));
    Release(landed);
    return Land(std::move(landed));
  }
  fall.Look.SetPosition(ToV3(fall.Start) - Vec3(0, fall.Distance, 0));
}

void FallingManager::Falls::Enter(Fall& fall, Vector3i next) {
  // Sets the speed for the way that follows, until the next cell is entered.
  fall.IsInCobweb = World().GetBlock(fall.Dimension, next).ItemId() == ItemId::Cobweb;
  if (fall.Block.ItemId() == ItemId::Anvil) Hurt(fall, next);
  const Vector3i from = std::exchange(fall.Current, next);
  // The two reserved cells shift down by one: a fall from 20 to 19 gives back 20, keeps 19 and
  // asks for 18. Current has already changed, so At(1) is the cell below next. A cell that was not
  // obtained is not given back either, or another holder's count would drop.
  if (IMovingManager* cells = Container.MovingManager()) {
    const Vector3iD left[] = {{from, fall.Dimension}}, ahead[] = {fall.At(1)};
    if (fall.HoldsCell) cells->UnRegisterPoints(left);
    fall.HoldsCell = fall.HoldsNext;
    fall.HoldsNext = cells->RegisterPoints(ahead, &Manager);
  }
  fall.Look.UpdateLight(Container, fall.Dimension, next);
  Manager.OnFallingBlockWPChange.Raise(from, next, fall.Block);
}

void FallingManager::Falls::Hurt(Fall& fall, Vector3i next) {
  // Two points for each block fallen after the first: from 20 to 15 it is 2 * 4 = 8, or 6 with a
  // helmet. The limit of 40 is reached after 21 blocks.
  const float damage = float(std::clamp(2 * (fall.Start.y - next.y - 1), 0, 40));
  for (Entity* body : GetInTheWay(Container, fall.Dimension, next)) {
    // A body is hit once per fall, with the damage of the cell where it was first met, though it
    // may reach through several cells.
    if (std::ranges::count(fall.Met, body)) continue;
    fall.Met.push_back(body);
    const IArmor* armor = body->Armor();
    body->ProduceImpact(armor && armor->Helmet() ? damage * WITH_HELMET : damage, Vec3(0, -1, 0), nullptr,
                        KitloCore::DamageType::Anvil, nullptr);
  }
}

// --- Landing

void FallingManager::Falls::Write(const BlockDataPosition& place, BlockData old, BlockData block) {
  // The cell is written before the event, so handlers find the new block. The old one must come
  // from the caller, as it can no longer be read then.
  place.Chunk->SetBlock(place.InChunkPos, block, true);
  World().RiseOnBlockChanged(BlockChangedDataItem(place, old, block), true, true);
}

void FallingManager::Falls::Drop(const Fall& fall, BlockData block) {
  if (Container.DropManager())
    Container.DropManager()->DropItem(fall.Dimension, fall.Current, block.ItemId(), block.DecorId(), true, false,
                                      nullptr, block.AdditionalData());
}

// Releases exactly the cells that a fall holds.
void FallingManager::Falls::Release(const Fall& fall) {
  const Vector3iD held[] = {fall.At(), fall.At(1)};
  if (IMovingManager* cells = Container.MovingManager())
    cells->UnRegisterPoints(std::span(held).subspan(fall.HoldsCell ? 0 : 1, fall.HoldsCell + fall.HoldsNext));
}

void FallingManager::Falls::Land(Fall fall) {
  const BlockDataPosition place = World().GetBlockDataPosition(fall.Dimension, fall.Current);
  if (!IsStable(place.Chunk)) return;
  BlockData block = fall.Block, current = place.BlockData();
  block.SetIsFalling(false);
  IBuildManager* rules = Container.GeneralBuildManager();
  if (current.ItemId() == ItemId::Painting && rules) rules->RemovePainting(place, current);
  // Read again, since removing the painting may have changed the cell. From here on current is
  // what lay there before the landing, also after SetBlock has overwritten it.
  current = place.BlockData();
  const BlockData grounded = place.Down().BlockData();

  if (FBI::DropsFallingBlock(block, grounded)) {
    Drop(fall, block);
    if (Container.ParticleManager()) Container.ParticleManager()->ShowBlockDigParticles(fall.Current, block, false);
  } else {
    const auto isWater = [](const BlockDataPosition& p) {
      return p.Chunk && p.BlockData().ItemId() == ItemId::Flowing_Water;
    };
    const bool isPowder = Is::OneOf<ItemId::Concrete_Powder, ItemId::SlopeConcretePowder>(block.ItemId());
    // Water in the cell itself or on one of its four sides hardens the powder. A neighbour may
    // have no chunk, which isWater checks first.
    if (isPowder && (isWater(place) || std::ranges::any_of(place.Neighbors4(), isWater)))
      block.SetItemId(block.ItemId() == ItemId::Concrete_Powder ? ItemId::Concrete : ItemId::SlopeConcrete);
    EvolvedBlocks updated;  // the block that it breaks, and what was attached to that
    // Air and liquids are simply replaced. Snow that meets Snow or a Flower destroys nothing here,
    // because LandSnow merges the two afterwards.
    if (current.ItemId() != ItemId::Air && !Is::Liquid(current.ItemId()) && rules &&
        !(block.ItemId() == ItemId::Snow && Is::OneOf<ItemId::Snow, ItemId::Flower>(current.ItemId())))
      rules->ProcessDestroy(place, nullptr, false, updated, true, false);
    place.SetBlock(block, true, false);
    IWorld::AddUpdatedBlock(updated, *place.Chunk, place.WorldPos, current, block);
    World().RaiseUpdatedBlockEvents(updated);
    fall.Look.Arrive(ToV3(fall.Current));
  }
  if (block.ItemId() == ItemId::Anvil && Container.TileEntityManager())
    if (Quarvo::Anvil* anvil = Container.TileEntityManager()->GetAnvil(fall.Dimension, fall.Current))
      anvil->ApplyFalling(std::clamp(5 * (fall.Start.y - fall.Current.y - 1), 0, 100));
  if (block.ItemId() == ItemId::Snow) LandSnow(place, current, block, grounded);
}

void FallingManager::Falls::LandSnow(const BlockDataPosition& place, BlockData current, BlockData block,
                                     BlockData grounded) {
  constexpr int FULL = Freezing::FULL_SNOW;
  if (current.ItemId() == ItemId::Snow) {
    // Snow that was made with the land has no count: it is one layer.
    const auto layers = [](BlockData snow) { return std::clamp<int>(snow.AdditionalData(), 1, FULL - 1); };
    // Each side counts at most FULL - 1 layers, so the sum is at most 2 * FULL - 2 and what
    // exceeds FULL fits into one cell above.
    const int count = layers(current) + layers(block);
    Write(place, current, Freezing::SnowOf(count));
    const BlockDataPosition above = place.Up();
    if (count > FULL && above.Chunk && above.BlockData().ItemId() == ItemId::Air)
      Write(above, above.BlockData(), Freezing::SnowOf(count - FULL));
  } else if (current.ItemId() == ItemId::Flower) {
    // The snow has already overwritten the flower, so the flower is put back with 1 as its
    // additional data.
    Write(place, current, current.WithAdditional(1));
  } else if (grounded.ItemId() == ItemId::Glowstone) {
    // Snow does not stay on Glowstone: it becomes an item and its cell is emptied again.
    if (Container.DropManager())
      Container.DropManager()->DropItem(place.Chunk->WorldPos().Dimension, place.WorldPos, block.ItemId(),
                                        block.DecorId(), true, false, nullptr, block.AdditionalData());
    Write(place, place.BlockData(), BlockDatas::AirBlock);
  }
}

void FallingManager::Falls::FinishAtOnce(Fall& fall) {
  // Goes straight down to just above the first collider or ladder, or to y 0. On this way no
  // creature is hurt, no cell is reserved and no OnFallingBlockWPChange is raised; Land applies
  // the rules at the end.
  for (; fall.Current.y > 0; --fall.Current.y) {
    const BlockData under = World().GetBlock(fall.Dimension, fall.Current + Vector3i::Down);
    if (under.Block().IsCollider() || under.ItemId() == ItemId::Ladder) break;
  }
}

// Finishes all falls that fit, also those that begin because others land.
template <class Test>
void FallingManager::Falls::FinishAll(Test&& isConcerned) {
  for (size_t i = 0; i < All.size();) {
    if (!isConcerned(All[i])) {
      ++i;
      continue;
    }
    // Removing the fall before it lands keeps the list usable for landings that append to it. The
    // next fall slides to i, so i does not advance here.
    Fall fall = std::move(All[i]);
    All.erase(All.begin() + long(i));
    Release(fall);
    FinishAtOnce(fall);
    Land(std::move(fall));
  }
}

void FallingManager::FinishFalling() {
  _falls->FinishAll([](const Fall&) { return true; });
}

void FallingManager::Falls::OnChunkLeaving(Chunk& chunk) {
  FinishAll([&](const Fall& fall) {
    // The column is that of Current, the cell the fall has reached, and not that of Start.
    return BlockHelper::WorldToChunk2iPosition(fall.Current, fall.Dimension) == chunk.WorldPos();
  });
}

}  // namespace Qel::Quarvo

#include "simulation/moving/FallingManager.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <vector>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Time.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "entities/Entity.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "mechanics/stations/Anvil.h"
#include "render/items/ItemMeshBuilder.h"
#include "render/objects/WorldObjects.h"
#include "shell/EventManager.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IMovingManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "simulation/DayNightTimeManager.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float SPEED = 10, IN_COBWEB = SPEED / 20, LONGEST_FRAME = 0.1f;  // blocks a second, seconds
constexpr int PARTICLES = 5;                                               // of the lowest blocks of a stack
constexpr float SHOWN_SIZE = 1.001f;                                       // covers what it lands in

struct Fall {
  DimensionType Dimension;
  Vector3i Start, Current;
  BlockData Block;
  float Distance = 0;
  bool IsInCobweb = false, IsLastStep = false;
  Engine::DrawRef Look;
  std::vector<const void*> Met;  // creatures and players that it has hit

  Vector3iD At(int below = 0) const { return {Current + Vector3i(0, -below, 0), Dimension}; }
};

uint8_t LightAt(const IWorld& world, const DayNightTimeManager* day, const Fall& fall) {
  int brightest = 0;
  for (Vector3i step : Vector3i::Directions6) {
    const Vector3i place = fall.Current + step;
    const Chunk* chunk = world.GetChunk(fall.Dimension, place);
    const Vector3i local = chunk ? place - chunk->WorldPos().Pos : Vector3i(-1, -1, -1);
    if (!day || !chunk || !Chunk::IsInRange(local)) continue;
    const auto light = LightController::GetLightIntensity(chunk->GetLightData(local), Direction::None, local, chunk,
                                                          Vector3i(), Vector3i());
    brightest = std::max<int>(brightest, light.Visual(day->VisualSkyLightLevel()));
  }
  return uint8_t(std::max(brightest - 1, 0));
}

}  // namespace

struct FallingManager::Falls {
  Falls(IServiceLocator& container, FallingManager& manager) : Container(container), Manager(manager) {}
  ~Falls() {
    for (const Fall& fall : All) Engine::DrawScene::Remove(fall.Look);
  }

  IWorld& World() const { return *Container.World(); }
  void Break(const BlockDataPosition& place, BlockData block, int index);
  void Show(Fall& fall);
  void Step(size_t index, float delta);
  void Enter(Fall& fall, Vector3i next);
  void Hurt(Fall& fall, Vector3i next);
  bool IsDone(const Fall& fall, Vector3i next) const;
  void FinishAtOnce(Fall& fall);
  void Land(Fall fall);
  void Drop(const Fall& fall, BlockData block);
  void Write(const BlockDataPosition& place, BlockData old, BlockData block);
  void LandSnow(const BlockDataPosition& place, BlockData current, BlockData block, BlockData grounded);
  void OnUpdate();
  void OnChunkDisposed(Chunk& chunk);

  IServiceLocator& Container;
  FallingManager& Manager;
  std::deque<Fall> All;  // handlers may start new falls while one takes its step
  Core::Subscriptions Subscriptions;
};

FallingManager::FallingManager(IServiceLocator& container)
    : _container(container), _falls(std::make_unique<Falls>(container, *this)) {
  _falls->Subscriptions.Add<&FallingManager::OnInjectedGame>(container.InjectedGame, this);
}
FallingManager::~FallingManager() = default;

void FallingManager::OnInjectedGame() {
  _falls->Subscriptions.Add<&FallingManager::FinishFalling>(_container.World()->PreSaveHook, this);
  _falls->Subscriptions.Add<&Falls::OnUpdate>(_container.VantorEvents()->OnUpdate, _falls.get());
  _falls->Subscriptions.Add<&Falls::OnChunkDisposed>(_container.EventManager()->ChunkDisposed, _falls.get());
}

// --- Starting

void FallingManager::ProcessFallingBlocks(std::span<const BlockData> blocks,
                                          std::span<const BlockDataPosition> positions) {
  BlockChangedData changes;
  for (size_t i = 0; i < blocks.size(); ++i) {
    const BlockDataPosition& place = positions[i];
    if (!place.Chunk) continue;
    const BlockData block = blocks[i];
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
    const Vector3iD cells[] = {fall.At(), fall.At(1)};
    if (_container.MovingManager() && !_container.MovingManager()->RegisterPoints(cells, this)) continue;
    if (_container.TileEntityManager())
      _container.TileEntityManager()->UnregisterTileEntity(fall.Dimension, block, place.WorldPos);
    place.SetBlock(BlockDatas::AirBlock, true, false);
    changes.Add(BlockChangedDataItem(place, block, BlockDatas::AirBlock));
    _falls->Show(fall);
    _falls->All.push_back(std::move(fall));
  }
  if (changes.Count()) _container.World()->RiseOnBlockChanged(changes, true, true);
}

void FallingManager::Falls::Break(const BlockDataPosition& place, BlockData block, int index) {
  place.SetBlock(BlockDatas::AirBlock, true, false);
  if (index < PARTICLES && Container.ParticleManager())
    Container.ParticleManager()->ShowBlockDigParticles(place.WorldPos, block, false);
  const bool isDoor = Is::DoorType(block.ItemId());
  if (isDoor && block.DecorId() & 1) return;  // its lower half drops
  const Quarvo::Block& kind = block.Block();
  if (!kind.CanDrop(nullptr) && !Is::PressurePlate(block.ItemId()) && !isDoor) return;
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  if (Container.TileEntityManager())
    Container.TileEntityManager()->UnregisterTileEntity(dimension, block, place.WorldPos);
  if (Container.DropManager())
    Container.DropManager()->DropItem(dimension, place.WorldPos, block.ItemId(), block.DecorId(), true,
                                      kind.SilkTouch(), nullptr, block.AdditionalData());
}

void FallingManager::Falls::Show(Fall& fall) {
  ItemMeshBuilder* builder = Container.ItemMeshBuilder();
  if (!builder || !Container.WorldObjects()->BlockTextureMaterialsCurrent()) return;
  const Engine::MaterialPtr material = Engine::Material::Create(ShaderBox::ItemBlockOpaque);
  material->SetMainTexture(Container.WorldObjects()->BlockTextureMaterialsCurrent()->BlockTexture);
  fall.Look = Engine::DrawScene::Add({.Shape = builder->GetBlockMesh(fall.Block),
                                      .Materials = {material},
                                      .World = Engine::Pose(ToV3(fall.Start), Engine::NO_ROTATION, Vec3(SHOWN_SIZE)),
                                      .Visible = fall.Dimension == World().CurrentDimension()});
  const uint8_t light = LightAt(World(), Container.DayNightTime(), fall);
  Engine::DrawScene::SetProperties(fall.Look, {.Tint = Engine::Rgba8{light, light, light, 255}});
}

// --- On the way

void FallingManager::Falls::OnUpdate() {
  const float delta = std::min(Engine::Time::Delta(), LONGEST_FRAME);
  for (size_t i = 0; i < All.size();) {
    const size_t count = All.size();
    Step(i, delta);
    if (All.size() >= count) ++i;
  }
}

bool FallingManager::Falls::IsDone(const Fall& fall, Vector3i next) const {
  if (fall.IsLastStep || next.y <= 0) return true;
  const BlockData same = World().GetBlock(fall.Dimension, next);
  if (fall.Block.ItemId() == ItemId::Concrete_Powder && same.ItemId() == ItemId::Flowing_Water) return true;
  return FBI::IsStopsFalling(fall.Block, World().GetBlock(fall.Dimension, next + Vector3i::Down), same);
}

void FallingManager::Falls::Step(size_t index, float delta) {
  Fall& fall = All[index];
  fall.Distance += (fall.IsInCobweb ? IN_COBWEB : SPEED) * delta;
  const int reached = fall.Start.y - int(std::floor(fall.Distance));
  while (fall.Current.y > reached) {
    const Vector3i next = fall.Current + Vector3i::Down;
    const bool isDone = IsDone(fall, next);
    Enter(fall, next);
    if (!isDone) continue;
    Fall landed = std::move(fall);
    All.erase(All.begin() + long(index));
    return Land(std::move(landed));
  }
  const Vec3 shown = ToV3(fall.Start) - Vec3(0, fall.Distance, 0);
  Engine::DrawScene::SetWorld(fall.Look, Engine::Pose(shown, Engine::NO_ROTATION, Vec3(SHOWN_SIZE)));
}

void FallingManager::Falls::Enter(Fall& fall, Vector3i next) {
  fall.IsInCobweb = World().GetBlock(fall.Dimension, next).ItemId() == ItemId::Cobweb;
  if (fall.Block.ItemId() == ItemId::Anvil) Hurt(fall, next);
  const Vector3i from = std::exchange(fall.Current, next);
  if (IMovingManager* cells = Container.MovingManager()) {
    const Vector3iD left[] = {{from, fall.Dimension}}, ahead[] = {fall.At(1)};
    cells->UnRegisterPoints(left, &Manager);
    fall.IsLastStep = !cells->RegisterPoints(ahead, &Manager);
  }
  const uint8_t light = LightAt(World(), Container.DayNightTime(), fall);
  Engine::DrawScene::SetProperties(fall.Look, {.Tint = Engine::Rgba8{light, light, light, 255}});
  Manager.OnFallingBlockWPChange.Raise(from, next, fall.Block);
}

void FallingManager::Falls::Hurt(Fall& fall, Vector3i next) {
  const float damage = float(std::clamp(2 * (fall.Start.y - next.y - 1), 0, 40));
  const Engine::Bounds cell = Engine::Bounds::Around(ToV3(next), Vec3(1));
  const auto hit = [&](Entity& body) {
    if (std::ranges::count(fall.Met, &body) || !body.RealBoundBox().Overlaps(cell)) return;
    fall.Met.push_back(&body);
    body.ProduceImpact(damage, Vec3(0, -1, 0), nullptr, KitloCore::DamageType::Anvil, nullptr);
  };
  if (const Chunk* chunk = World().GetChunk(fall.Dimension, next))
    for (Entity* entity : std::vector<Entity*>(chunk->Entities)) hit(*entity);
  IPlayerController* player = Container.Network()->PlayerManager().GetLocalPlayer();
  if (player && player->PlayerMob() && fall.Dimension == World().CurrentDimension()) hit(*player->PlayerMob());
}

// --- Landing

void FallingManager::Falls::Write(const BlockDataPosition& place, BlockData old, BlockData block) {
  place.Chunk->SetBlock(place.InChunkPos, block, true);
  World().RiseOnBlockChanged(BlockChangedDataItem(place, old, block), true, true);
}

void FallingManager::Falls::Drop(const Fall& fall, BlockData block) {
  if (Container.DropManager())
    Container.DropManager()->DropItem(fall.Dimension, fall.Current, block.ItemId(), block.DecorId(), true, false,
                                      nullptr, block.AdditionalData());
}

void FallingManager::Falls::Land(Fall fall) {
  Engine::DrawScene::Remove(fall.Look);
  if (IMovingManager* cells = Container.MovingManager()) {
    const Vector3iD held[] = {fall.At(), fall.At(1)};
    cells->UnRegisterPoints(held, &Manager);
  }
  const BlockDataPosition place = World().GetBlockDataPosition(fall.Dimension, fall.Current);
  if (!IsStable(place.Chunk)) return;
  BlockData block = fall.Block, current = place.BlockData();
  block.SetIsFalling(false);
  IBuildManager* rules = Container.GeneralBuildManager();
  if (current.ItemId() == ItemId::Painting && rules) rules->RemovePainting(place, current);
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
    if (isPowder && (isWater(place) || std::ranges::any_of(place.Neighbors4(), isWater)))
      block.SetItemId(block.ItemId() == ItemId::Concrete_Powder ? ItemId::Concrete : ItemId::SlopeConcrete);
    if (current.ItemId() != ItemId::Air && !Is::Liquid(current.ItemId()) && rules &&
        !(block.ItemId() == ItemId::Snow && Is::OneOf<ItemId::Snow, ItemId::Flower>(current.ItemId()))) {
      EvolvedBlocks updated;
      rules->ProcessDestroy(place, nullptr, false, updated, true, false);
    }
    Write(place, current, block);
  }
  if (block.ItemId() == ItemId::Anvil && Container.TileEntityManager())
    if (Quarvo::Anvil* anvil = Container.TileEntityManager()->GetAnvil(fall.Dimension, fall.Current))
      anvil->ApplyFalling(std::clamp(5 * (fall.Start.y - fall.Current.y - 1), 0, 100));
  if (block.ItemId() == ItemId::Snow) LandSnow(place, current, block, grounded);
}

void FallingManager::Falls::LandSnow(const BlockDataPosition& place, BlockData current, BlockData block,
                                     BlockData grounded) {
  constexpr int FULL = 8;  // layers
  const auto layers = [](int count) {
    return BlockData(ItemId::Snow, 0).WithHeight(2 * count).WithAdditional(uint8_t(count));
  };
  if (current.ItemId() == ItemId::Snow) {
    const int count = current.AdditionalData() + block.AdditionalData();
    Write(place, current, count < FULL ? layers(count) : BlockData(ItemId::Snow_Block, 0));
    const BlockDataPosition above = place.Up();
    if (count > FULL && above.Chunk) Write(above, above.BlockData(), layers(count - FULL));
  } else if (current.ItemId() == ItemId::Flower) {
    Write(place, current, current.WithAdditional(1));
  } else if (grounded.ItemId() == ItemId::Glowstone) {
    if (Container.DropManager())
      Container.DropManager()->DropItem(place.Chunk->WorldPos().Dimension, place.WorldPos, block.ItemId(),
                                        block.DecorId(), true, false, nullptr, block.AdditionalData());
    Write(place, place.BlockData(), BlockDatas::AirBlock);
  }
}

void FallingManager::Falls::FinishAtOnce(Fall& fall) {
  while (fall.Current.y > 1) {
    const BlockData under = World().GetBlock(fall.Dimension, fall.Current + Vector3i::Down);
    if (under.Block().IsCollider() || under.ItemId() == ItemId::Ladder) break;
    fall.Current.y--;
  }
}

void FallingManager::FinishFalling() {
  std::deque<Fall> all = std::exchange(_falls->All, {});
  if (_container.MovingManager()) _container.MovingManager()->ResetId(this);
  for (Fall& fall : all) {
    _falls->FinishAtOnce(fall);
    _falls->Land(std::move(fall));
  }
}

void FallingManager::Falls::OnChunkDisposed(Chunk& chunk) {
  const bool isConcerned = std::ranges::any_of(All, [&](const Fall& fall) {
    return BlockHelper::WorldToChunk2iPosition(fall.Current, fall.Dimension) == chunk.WorldPos();
  });
  if (isConcerned) Manager.FinishFalling();
}

}  // namespace Qel::Quarvo

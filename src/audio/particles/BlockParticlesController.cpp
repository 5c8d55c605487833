#include "audio/particles/BlockParticlesController.h"

#include <algorithm>
#include <stdexcept>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/Template.h"
#include "helpers/values/Conversions.h"
#include "render/items/ItemMeshBuilder.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "simulation/DayNightTimeManager.h"
#include "world/BlockChangedData.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

namespace {

constexpr float DIG_CUBE_DECREASER_DELAY = 0.2f;  // s until the shrinking block is gone
constexpr const char* TEMPLATES[] = {"Particles/BlockDig", "Particles/BlockHit", "Particles/BlockPut"};
constexpr float DEEP = 2;  // blocks that crumbs fall where nothing is below

bool BlockAffectsLightInAnim(BlockData block) {
  return block.Block().IsTransparentForLight() ||
         Is::OneOf<ItemId::Flowing_Water, ItemId::Flowing_Lava>(block.ItemId());
}
bool IsGlass(BlockData block) {
  return Is::OneOf<ItemId::Glass, ItemId::Glass_Pane, ItemId::SlopeGlass>(block.ItemId());
}

}  // namespace

// --- The components of the particle templates

void BlockParticlesContainerBase::SetMaterial(const Engine::MaterialPtr& material) {
  if (CurrentMaterial) {
    CurrentMaterial->SetShader(material->ShaderName());
    CurrentMaterial->CopyPropertiesFrom(*material);
    return;
  }
  CurrentMaterial = material->Copy();
  UpdateMaterial();
}

void BlockParticlesContainerBase::SetStartColor(Engine::Color color) { CurrentMaterial->SetMainColor(color); }

bool BlockParticlesContainerBase::SetField(std::string_view name, std::string_view value) {
  if (name != "kind") return Component::SetField(name, value);
  const auto type = KitloCore::FromName<BlockParticleType>(value);
  if (!type) throw std::runtime_error("\"" + std::string(value) + "\" is Dig, Hit or Put");
  ParticleType = *type;
  return true;
}

void BlockParticlesContainerDig::OnCreate() {
  BlockParticlesContainerBase::OnCreate();
  for (const auto& system : Object().FindAll<Engine::ParticleSystem>(true)) {
    if (system->Object().Name == "Landing") DigWithCollision = system;
    if (system->Object().Name == "Shrinking") DigCubeDecreaser = system;
  }
}

void BlockParticlesContainerDig::SetMesh(const Engine::MeshPtr& mesh) {
  for (const auto& system : {MainSystem, DigWithCollision, DigCubeDecreaser}) system->SetMesh(mesh);
}
void BlockParticlesContainerDig::UpdateMaterial() {
  for (const auto& system : {MainSystem, DigWithCollision, DigCubeDecreaser}) system->SetMaterial(CurrentMaterial);
}

// --- Starting and stopping the effects

BlockParticlesController::BlockParticlesController(IServiceLocator& container, Engine::ObjectRef parent)
    : _container(container), _parent(parent) {
  _allBlockParticles.reserve(9);
  _phases.Add<&BlockParticlesController::OnInjectedGame>(container.InjectedGame, this);
  _phases.Add<&BlockParticlesController::OnEjectedGame>(container.EjectedGame, this);
}

void BlockParticlesController::OnInjectedGame() {
  _subscriptions.Clear();
  _subscriptions.Add<&BlockParticlesController::OnBlockChanged>(_container.World()->BlockChanged, this);
  _subscriptions.Add<&BlockParticlesController::OnUpdate>(_container.VantorEvents()->OnUpdate, this);
}

void BlockParticlesController::OnEjectedGame() {
  _subscriptions.Clear();
  for (const auto& container : _allBlockParticles)
    if (container) container->MainSystem->Stop(true, Engine::ParticleStop::Clear);
}

void BlockParticlesController::PlayDig(Vector3i worldPos, BlockData block, bool withSizeReducerAnimation) {
  _digging.push_back({worldPos, block, withSizeReducerAnimation});
}

void BlockParticlesController::OnUpdate() {
  std::swap(_digging, _starting);
  for (const Digging& dig : _starting) PlayDigNow(dig);
  _starting.clear();
}

void BlockParticlesController::PlayDigNow(const Digging& dig) {
  const auto base =
      InitAndGetBlockParticle(BlockParticleType::Dig, dig.WorldPos, dig.Block, LightAround(dig.WorldPos, false), false);
  auto* container = dynamic_cast<BlockParticlesContainerDig*>(base.Get());
  if (!container) return;
  const BlockData below = _container.World()->GetBlock(dig.WorldPos + Vector3i(0, -1, 0));
  const float ground = float(dig.WorldPos.y) - 1.5f + (below.Block().IsCollider() ? below.Height() : -DEEP);
  container->DigWithCollision->SetCollisionPlane(Engine::Plane::Through({0, ground, 0}, Engine::UP));
  const bool shrinks = dig.Shrinks && dig.Block.Block().BlockType() == BlockType::Regular;
  for (const auto& system : {container->MainSystem, container->DigWithCollision})
    system->SetStartDelay(shrinks ? DIG_CUBE_DECREASER_DELAY : 0);
  container->MainSystem->Play(shrinks);
  if (!shrinks) container->DigWithCollision->Play(false);
}

void BlockParticlesController::PlayHit(Vector3i worldPos, BlockData block) {
  if (const auto container =
          InitAndGetBlockParticle(BlockParticleType::Hit, worldPos, block, LightAround(worldPos, true), true))
    container->MainSystem->Play(true);
}

void BlockParticlesController::StopHit(Vector3i worldPos) {
  for (const auto& container : _allBlockParticles)
    if (container->ParticleType == BlockParticleType::Hit && container->WorldPos == worldPos &&
        container->MainSystem->IsAlive())
      return container->MainSystem->Stop(true);
}

bool BlockParticlesController::PutAnimRequired(BlockData block, Vector3i worldPos) const {
  if (block.IsBlueprint() || block.Block().BlockType() != BlockType::Regular) return false;
  if (block.Block().IsLiquid() || IsGlass(block)) return false;
  return block.Block().CanLevitate() ||
         _container.World()->GetBlock(worldPos + Vector3i(0, -1, 0)).Block().IsCollider();
}

void BlockParticlesController::PlayPut(Vector3i worldPos, BlockData block) {
  if (PutAnimRequired(block, worldPos)) _waitingForBlock = {worldPos, block.ItemId()};
}

void BlockParticlesController::OnBlockChanged(const BlockChangedData& changes) {
  if (!_waitingForBlock) return;
  for (const BlockChangedDataItem& change : changes)
    if (std::pair(change.WorldBlockPos, change.NewData.ItemId()) == *_waitingForBlock) {
      _waitingForBlock.reset();
      return PlayPutNow(change.WorldBlockPos, change.NewData);
    }
}

void BlockParticlesController::PlayPutNow(Vector3i worldPos, BlockData block) {
  if (!PutAnimRequired(block, worldPos)) return;
  if (const auto container =
          InitAndGetBlockParticle(BlockParticleType::Put, worldPos, block, LightAround(worldPos, false), false))
    container->MainSystem->Play(true);
}

// --- Light, mesh and material

// The visible light of the cells around a block: the mean of those that let light through, or only the first one's.
uint8_t BlockParticlesController::LightAround(Vector3i worldPos, bool firstOpening) const {
  const DayNightTimeManager* day = _container.DayNightTime();
  const VoxelPtr middle(*_container.World(), worldPos);
  const auto visible = [&](const VoxelPtr& cell) {
    return int(LightController::GetLightIntensity(cell).Visual(day->VisualSkyLightLevel()));
  };
  if (!day || !middle.HasValue()) return 255;
  int sum = 0, count = 0;
  for (const Vector3i step : Vector3i::Directions6) {
    const VoxelPtr cell = middle.GetToDirection(step);
    if (!cell.HasValue() || !BlockAffectsLightInAnim(cell.BlockData())) continue;
    sum += visible(cell);
    ++count;
    if (firstOpening) break;
  }
  return uint8_t(count > 0 ? sum / count : visible(middle));
}

Engine::Ref<BlockParticlesContainerBase> BlockParticlesController::InitAndGetBlockParticle(
    BlockParticleType type, Vector3i worldPos, BlockData block, uint8_t light, bool getAliveIfAvailable) {
  const auto find = [&](auto accepts) {
    const auto found = std::ranges::find_if(_allBlockParticles, [&](const auto& container) {
      return container->ParticleType == type && accepts(container->MainSystem->IsAlive());
    });
    return found == _allBlockParticles.end() ? Engine::Ref<BlockParticlesContainerBase>() : *found;
  };
  auto container = find([&](bool isAlive) { return isAlive == getAliveIfAvailable; });
  if (!container && getAliveIfAvailable) container = find([](bool) { return true; });
  if (!container) {
    const auto source = Engine::Resources::Load<Engine::Template>(TEMPLATES[size_t(type)]);
    if (!source) return {};
    container = Engine::Instantiate(*source, _parent)->Find<BlockParticlesContainerBase>();
    if (!container) return {};
    _allBlockParticles.push_back(container);
  }
  container->WorldPos = worldPos;
  container->Object().Pose.SetPosition(ToV3(worldPos));
  container->SetMesh(_container.ItemMeshBuilder()->GetBlockMesh(block));
  container->SetMaterial(GetMaterialFromBlockData(block));
  const float grey = float(light) / 255;
  container->SetStartColor({grey, grey, grey});
  return container;
}

Engine::MaterialPtr BlockParticlesController::GetMaterialFromBlockData(BlockData block) {
  const bool isGlass = IsGlass(block);
  Engine::MaterialPtr& material = isGlass ? _transparentBlockMaterial : _blockMaterial;
  if (!material)
    material = Engine::Material::Create(isGlass ? ShaderBox::ItemBlockTransparent : ShaderBox::ItemBlockOpaque);
  material->SetMainTexture(_container.WorldObjects()->BlockTextureMaterialsCurrent()->BlockTexture);
  return material;
}

}  // namespace Qel::Quarvo

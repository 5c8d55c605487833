/*
 * Moves, lights and draws the bodies of items in the world. A view joins the shared list
 * ActiveItems when the pool hands it out, gets its look and place in Init, and has its entry
 * nulled when it goes back. Once a frame ItemGOUpdater lets the listed views grow, move and read
 * their light, then removes the nulls and gathers the rest into groups of equal mesh and material,
 * drawn as instances. Callbacks may start another movement or return the view to the pool, so a
 * step checks after OnPosition that its movement is still the current one.
 */
#include "entities/drops/ItemGO.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/projectiles/Rockets.h"
#include "entities/views/BodyShadow.h"
#include "helpers/values/ColorExtra.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/ShaderProperties.h"
#include "helpers/values/VectorExtension.h"
#include "items/Item.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float SPEED = 7, COBWEB_SLOW_DOWN = 20, SUB_STEP = 0.3f;         // blocks a second, a divisor, blocks
constexpr float ARRIVED = 0.1f, FASTEST_FALL = 15, LONGEST_FRAME = 0.06f;  // squared blocks, blocks a second, seconds
constexpr float SMALL = 0.25f, TOOL = 0.75f, ICON_WIDTH = 4;               // scales; an icon is stretched in its plane
// Measured from the item's position. In the middle of a cell the floor is at -0.5, so GROUND lies
// 0.01 above it.
constexpr float SHADOW = -0.125f, GROUND = -0.49f;  // height of its shadow, blocks: on a campfire, on the ground
constexpr float HOVER = 0.06f, CLEARANCE = 0.03f;   // blocks: how far it bobs, and its least height
constexpr float SINKING = 3;                        // a second
constexpr float TURN = 120;                         // degrees a second
constexpr float RELIT = 0.1f;                       // s until light and ground are read again

// The 1 keeps black apart from 0, which means no dye. White gives 1 + 16777215 = 2^24, which a
// float still holds exactly.
float PackedDye(Engine::Rgba8 color) { return float(1 + color.R * 65536 + color.G * 256 + color.B); }

}  // namespace

BlockData ItemGO::BlockAt(Vector3i worldPos) const { return _container->World()->GetBlock(_dimension, worldPos); }

void ItemGO::Init(IServiceLocator& container, DimensionType dimension, Vec3 position, const Item& item, bool rotate,
                  Direction frameDirection, bool shadow) {
  _container = &container;
  _dimension = dimension;
  Root.Position = position;
  _moveSpeed = SPEED;
  // Both are set alike, so that appearing does not count as a change of block.
  _currentBlockPos = _previousBlockPos = RoundToV3i(position);
  _isInFrame = frameDirection != Direction::None;
  _isEnchanted = item.ItemProperties.Enchantment.IsActive();
  // A pooled view may still carry the group of its last look; -1 makes Draw search again and
  // measure the new mesh.
  _group = -1;
  if (ItemMeshBuilder* builder = container.ItemMeshBuilder())
    _look = _isInFrame ? builder->GetMeshForItemFrame(&item, frameDirection) : builder->GetMesh(&item);
  _color = item.ItemId == ItemId::Arrow ? Engine::Color(item.ItemProperties.Potion.Color()) : Engine::WHITE;
  const bool isLong = Is::OneOf<ItemId::Arrow, ItemId::Trident, ItemId::Rocket>(item.ItemId) && !_isInFrame;
  // A sprite gets 0.25 * 4 = 1 in its plane and 0.25 in depth.
  _mesh.Scale = isLong                           ? Vec3(1)
                : _look.Type == MeshType::Tool   ? Vec3(TOOL)
                : _look.Type == MeshType::Sprite ? Vec3(SMALL * ICON_WIDTH, SMALL * ICON_WIDTH, SMALL)
                                                 : Vec3(SMALL);
  const auto dye = item.ItemId == ItemId::Rocket ? Rockets::RocketDecorToColorId(item.DecorId) : std::nullopt;
  _dye = dye ? PackedDye(ColorExtra::ColorMap[size_t(*dye)]) : 0;
  _hasShadow = shadow && !_isInFrame && container.GameSettings()->GetPerformance() >= DevicePerformance::Medium;
  CheckShadow();
  SetFire(false);
  RotateAnim(rotate);
  // Gives a first light at once; UpdateLight takes over when the view is older than RELIT. It
  // needs the dimension and position set above.
  UpdateLightBySurround();
}

// The box around the turned mesh: each half side is rotated on its own and the absolute parts are
// added up. A cube with half sides of 0.5, turned by 45 degrees about y, reaches 0.354 + 0.354 =
// 0.707 in x and z. The bobbing and turning that Draw adds are not included.
Engine::Bounds ItemGO::MeshBounds() const {
  if (!_look.Mesh) return {};
  const Engine::Bounds local = _look.Mesh->LocalBounds();
  const Engine::Quat turn = Root.Rotation * _mesh.Rotation;
  Vec3 reach(0);
  for (int axis = 0; axis < 3; ++axis) {
    Vec3 side(0);
    side[axis] = local.Extents()[axis] * _mesh.Scale[axis];
    reach += glm::abs(turn * side);
  }
  const Vec3 center = Root.Position + Root.Rotation * _mesh.Position + turn * (local.Center() * _mesh.Scale);
  return Engine::Bounds::Around(center, reach * 2.0f);
}

// The upper end of the mesh along its own y axis, after scale and rotation. Without a mesh it is
// the position itself.
Vec3 ItemGO::Tip() const {
  if (!_look.Mesh) return Root.Position;
  const Engine::Bounds model = _look.Mesh->LocalBounds();
  const Vec3 end(0, (model.Center().y + model.Extents().y) * _mesh.Scale.y, 0);
  return Root.Position + Root.Rotation * (_mesh.Position + _mesh.Rotation * end);
}

void ItemGO::RotateAnim(bool on) { _isTurning = on; }

void ItemGO::MakeAsDrop() {
  _mesh.Scale = Vec3(1);
  RotateAnim(true);
}

// The flames are made when first needed and then only switched off, so a pooled view brings them
// along to its next item. Switching off what was never lit does nothing.
void ItemGO::SetFire(bool on) {
  if (on && !_flames) {
    const auto source = _container->WorldObjects()->Get(GameObject::EntityFireParticles);
    if (!source) return;
    _flames = Engine::Instantiate(*source);
    const auto flames = _flames->Find<Engine::ParticleSystem>(true);
    flames->SetStartSize(0.8f);
    flames->SetEmitterBox(Engine::Bounds::Around(Vec3(0), Vec3(0.2f)));
  }
  if (!_flames) return;
  _flames->SetActive(on);
  if (on) _flames->Find<Engine::ParticleSystem>(true)->Play();
}

// --- Light

void ItemGO::SetLight(uint8_t light) { _brightness = light; }

void ItemGO::UpdateLight() {
  const Vector3i block = RoundToV3i(Root.Position);
  // Reset before the early returns: while the column is not ready, the view keeps its old light
  // and tries again after RELIT or in another block, not on every frame.
  _lightAge = 0;
  _lastPos = block;
  const Chunk* chunk = _container->World()->GetChunk(_dimension, block);
  const DayNightTimeManager* day = _container->DayNightTime();
  if (!IsStable(chunk) || !day) return;
  Vector3i local = block - chunk->WorldPos().Pos;
  const BlockData own = chunk->GetBlock(local), under = chunk->GetBlock(local + Vector3i::Down);  // a slab may carry it
  if (own.ItemId() == ItemId::Flowing_Water) {  // it floats on the surface, unless there is more water above
    const bool isDeep = Is::Liquid(chunk->GetBlock(local + Vector3i::Up).ItemId());
    // Height of the surface relative to the view: at the middle of its cell and with a water
    // height of 0.8, that is -0.5 + 0.8 = 0.3.
    _ground = isDeep ? GROUND : float(block.y) - 0.5f + own.Height() - Root.Position.y;
  } else {
    const bool isCarried = under.Block().IsCollider() && own.ItemId() == ItemId::Air;
    const std::optional<Vec3> top =
        isCarried ? ShadowBelow(*_container->World(), Root.Position + Vec3(0, 0.5f, 0), SMALL / 2) : std::nullopt;
    // A floor at 63.5 below an item at 64 gives 63.5 + 0.5 - 0.49 - 64 = -0.49, the same as
    // GROUND; one half a block lower gives -0.99. The clamp stops at one block below GROUND.
    _ground = top ? std::clamp(top->y + 0.5f + GROUND - Root.Position.y, GROUND - 1, GROUND) : GROUND;
  }
  // Comes after the ground was found, because Draw needs that on slow devices too.
  if (_container->GameSettings()->GetPerformance() < DevicePerformance::Medium) {  // slow devices do not read the light
    constexpr LightController::RR OPEN_SKY{0, 255};
    _hue = OPEN_SKY.InShaders();
    return SetLight(OPEN_SKY.Visual(day->VisualSkyLightLevel()));
  }
  if (own.ItemId() != ItemId::Air && (Is::Liquid(own.ItemId()) || own.Block().IsCollider())) local.y++;  // dark inside
  // The step up may have left the column at its top; the last light then stays.
  if (!Chunk::IsInRange(local)) return;
  const LightController::RR light =
      LightController::GetLightIntensity(chunk->GetLightData(local), Direction::None, local, chunk, {}, {});
  _hue = light.InShaders();
  SetLight(light.Visual(day->VisualSkyLightLevel()));
}

// Takes the brightest light beside the block, less one step. The lower bound matters: -1 would
// turn into 255, full brightness, as a uint8_t.
void ItemGO::UpdateLightBySurround() {
  const DayNightTimeManager* day = _container->DayNightTime();
  if (!day) return SetLight(0);
  const float sky = day->VisualSkyLightLevel();
  const LightController::RR light =
      LightController::BrightestBeside(*_container->World(), _dimension, RoundToV3i(Root.Position), sky);
  _hue = light.InShaders();
  SetLight(uint8_t(std::max(light.Visual(sky) - 1, 0)));
}

// --- Movement

bool ItemGO::IsMoving() const { return _movement != nullptr; }

// A view at rest may have been placed elsewhere, so its blocks are read anew; one in motion keeps
// them. A movement that is replaced here ends without its OnFinish.
void ItemGO::Start(Movement movement) {
  if (!_movement) _currentBlockPos = _previousBlockPos = RoundToV3i(Root.Position);
  _movement = std::make_shared<Movement>(std::move(movement));
}

// Without a Target, UpdateCore treats the movement as free flight. The length of the direction
// counts towards the speed, and a given speed holds for this flight only, while MoveTo keeps it
// for later ones.
void ItemGO::Jump(Vec3 direction, Callback onPosition, Callback onFinish, float speed, float gravity) {
  Start({.Target = {},
         .Velocity = direction * (speed > 0 ? speed : _moveSpeed),
         .OnPosition = std::move(onPosition),
         .OnFinish = std::move(onFinish),
         .Gravity = gravity});
}

void ItemGO::MoveTo(Vec3 target, Callback onPosition, Callback onFinish, float speed) {
  if (speed > 0) _moveSpeed = speed;
  Start({.Target = [target] { return target; }, .OnPosition = std::move(onPosition), .OnFinish = std::move(onFinish)});
}

// The target is asked for on each step, so the item follows a player who walks. The reference is
// kept, so he must outlive the movement.
void ItemGO::MoveTo(IPlayerController& player, Callback onPosition, Callback onFinish, float speed) {
  if (speed > 0) _moveSpeed = speed;
  Start({.Target = [&player] { return ToV3(player.CurrentPosWorld()) + Vec3(0, 1.5f, 0); },
         .OnPosition = std::move(onPosition),
         .OnFinish = std::move(onFinish)});
}

// From 0.25 to 1 in half a second is 1.5 a second. UpdateCore sets the exact target size at the
// end, so rounding errors do not remain; with no time it applies at once.
void ItemGO::ChangeSizeTo(float seconds, float targetSize, float startSize) {
  _mesh.Scale = Vec3(seconds > 0 ? startSize : targetSize);
  _growTo = targetSize;
  _growTime = seconds;
  _grow = seconds > 0 ? (targetSize - startSize) / seconds : 0;
}

// The block event comes before the position event, and water and shadow are brought up to date
// before both.
void ItemGO::RaisePositionChanged() {
  if (_currentBlockPos != _previousBlockPos) {
    CheckWater();
    CheckShadow();
    OnBlockPositionChanged.Raise();
  }
  OnPositionChanged.Raise();
}

// Splashes only on the way down and only when coming from a block without water; drifting sideways
// or sinking deeper stays silent.
void ItemGO::CheckWater() {
  if (_currentBlockPos.y >= _previousBlockPos.y) return;
  if (BlockAt(_currentBlockPos).ItemId() != ItemId::Flowing_Water ||
      BlockAt(_previousBlockPos).ItemId() == ItemId::Flowing_Water)
    return;
  const Vec3 surface(Root.Position.x, float(_currentBlockPos.y), Root.Position.z);
  if (IParticleManager* particles = _container->ParticleManager()) particles->ShowWaterSplash(surface);
  if (ISoundManager* sounds = _container->SoundsManager()) sounds->PlayItemSplash(surface);
}

void ItemGO::CheckShadow() {
  _shadow.SetActive(_hasShadow && BlockAt(RoundToV3i(Root.Position)).ItemId() != ItemId::Flowing_Water);
}

// Only a moving item searches the world for the floor; one at rest uses the height that
// UpdateLight has found.
std::optional<Vec3> ItemGO::ShadowPlace() const {
  if (IsMoving()) return ShadowBelow(*_container->World(), Root.Position + Vec3(0, 0.5f, 0), SMALL / 2);
  return Root.Position + Vec3(0, _isTurning ? _ground : SHADOW, 0);
}

void ItemGO::Finish() {
  // Cleared before the callback, which may start the next movement; clearing afterwards would wipe
  // that out. The local pointer keeps the callback alive while it runs.
  const std::shared_ptr<Movement> ended = std::exchange(_movement, nullptr);
  if (ended->OnFinish) ended->OnFinish();
}

void ItemGO::UpdateCore(float delta) {
  _age += delta;
  if (_growTime > 0) {
    _growTime -= delta;
    _mesh.Scale = _growTime > 0 ? _mesh.Scale + Vec3(_grow * delta) : Vec3(_growTo);
  }
  if (_movement) {
    if (_movement->Target) {
      StepTo(delta);
    } else {
      // At 15 blocks a second a step is at most 15 * 0.06 = 0.9 blocks. After a long frame the
      // item flies slower instead of further.
      StepJump(std::min(delta, LONGEST_FRAME));
    }
  }
  _lightAge += delta;
  if (_age > RELIT && (_lightAge > RELIT || RoundToV3i(Root.Position) != _lastPos)) UpdateLight();
}

void ItemGO::StepTo(float delta) {
  const std::shared_ptr<Movement> movement = _movement;
  const Vec3 target = movement->Target();
  const Vec3 away = target - Root.Position;
  if (movement->HasArrived) return Finish();
  // Within about 0.32 blocks, the root of 0.1, it jumps to the target. OnFinish waits for the next
  // step, so that it is drawn there once.
  if (glm::dot(away, away) < ARRIVED) {
    Root.Position = target;
    movement->HasArrived = true;
    return;
  }
  for (float left = delta; left > 0;) {
    const float speed =
        BlockAt(_currentBlockPos).ItemId() == ItemId::Cobweb ? _moveSpeed / COBWEB_SLOW_DOWN : _moveSpeed;
    // At 7 blocks a second a frame of 0.1 s is split into 0.3, 0.3 and 0.1 blocks, so thin walls
    // are noticed. The speed is read anew for each part, as a cobweb may begin or end between
    // them.
    const float time = std::min(left, SUB_STEP / speed);
    left -= time;
    Root.Position = Engine::MoveTowards(Root.Position, target, speed * time);
    const Vector3i block = RoundToV3i(Root.Position);
    _previousBlockPos = _currentBlockPos;
    _currentBlockPos = block;
    if (_previousBlockPos == block) continue;
    // Only entering a solid block from a free one stops it, so an item that starts inside one can
    // get out. It goes back to the middle of the last free cell, and OnFinish runs though the
    // target was not reached.
    if (BlockAt(block).Block().IsCollider() && !BlockAt(_previousBlockPos).Block().IsCollider()) {
      _currentBlockPos = _previousBlockPos;
      Root.Position = ToV3(_previousBlockPos);
      return Finish();
    }
    if (movement->OnPosition) movement->OnPosition();
    if (_movement != movement) return;  // it was replaced, or the view has gone
  }
  RaisePositionChanged();
}

void ItemGO::StepJump(float delta) {
  const std::shared_ptr<Movement> movement = _movement;
  const Vec3 pull(0, -movement->Gravity * delta, 0), old = Root.Position;
  movement->Velocity += pull;
  // Shortens the whole vector, so the direction stays: a speed of 20 is multiplied by 0.75.
  if (const float speed = glm::length(movement->Velocity); speed > FASTEST_FALL)
    movement->Velocity *= FASTEST_FALL / speed;
  const Vec3 current = old + movement->Velocity * delta;
  // Looks one step beyond the new position, so that the flight ends in front of a block and not in
  // it. The view then stays where it was before this step.
  const Vector3i ahead = RoundToV3i(current + (movement->Velocity + pull) * delta);
  _previousBlockPos = RoundToV3i(old);
  _currentBlockPos = RoundToV3i(current);
  if (ahead != _previousBlockPos && BlockAt(ahead).Block().IsCollider()) {
    _currentBlockPos = _previousBlockPos;
    return Finish();
  }
  Root.Position = current;
  if (movement->OnPosition) movement->OnPosition();
  if (_movement == movement) RaisePositionChanged();
}

// --- Pool

void ItemGO::OnGetFromPool() {
  Root = {};
  _mesh = {.Scale = Vec3(SMALL)};
  _look = {};
  _movement = nullptr;
  _age = _lightAge = _growTime = _sunk = 0;
  _ground = GROUND;
  OnPositionChanged.Clear();
  OnBlockPositionChanged.Clear();
  ItemGOUpdater::ActiveItems.push_back(this);
}

// Dropping the movement also tells a step that is still running to stop. Its OnFinish is not
// called.
void ItemGO::OnPutToPool() {
  _movement = nullptr;
  _look = {};
  _shadow.SetActive(false);
  SetFire(false);
  auto& all = ItemGOUpdater::ActiveItems;
  if (const auto at = std::ranges::find(all, this); at != all.end()) *at = nullptr;  // the updater removes nulls
}

// --- All views

struct ItemGOUpdater::Group {
  const Engine::Mesh* Mesh;
  const Engine::Material* Material;
  bool IsEnchanted;
  Engine::DrawRef Entry;
  Vec3 Origin{0};
  std::vector<Engine::InstanceData> Instances;
};

ItemGOUpdater::ItemGOUpdater(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&ItemGOUpdater::OnUpdate>(container.VantorEvents()->OnUpdate, this);
}

ItemGOUpdater::~ItemGOUpdater() {
  for (const Group& group : _groups) Engine::DrawScene::Remove(group.Entry);
  ActiveItems.clear();
}

void ItemGOUpdater::OnUpdate() {
  const float delta = Engine::Time::Delta();
  // By index and with the size read anew, because a new view may reallocate the list. One that
  // fails is logged and does not hold up the others.
  for (size_t i = 0; i < ActiveItems.size(); ++i) {  // callbacks make new ones
    if (!ActiveItems[i] || !ActiveItems[i]->_container) continue;
    try {
      ActiveItems[i]->UpdateCore(delta);
    } catch (...) {
      Core::DebugQel::LogCaught("An item in the world");
    }
  }
  // Must precede Draw, which uses the entries without looking for nulls.
  std::erase(ActiveItems, nullptr);
  Draw();
}

int ItemGOUpdater::FindGroup(const ItemGO& item) {
  const Engine::Material* material = item._look.Materials.empty() ? nullptr : item._look.Materials[0].get();
  const auto known = std::ranges::find_if(_groups, [&](const Group& g) {
    return g.Mesh == item._look.Mesh.get() && g.Material == material && g.IsEnchanted == item._isEnchanted;
  });
  if (known != _groups.end()) return int(known - _groups.begin());
  std::vector<Engine::MaterialPtr> materials = item._look.Materials;
  if (materials.empty()) {
    materials.push_back(Engine::Material::Create(ShaderBox::ItemBlockOpaque));
    materials[0]->SetMainTexture(_container.WorldObjects()->BlockTextureMaterialsCurrent()->BlockTexture);
  }
  if (item._isEnchanted)
    for (Engine::MaterialPtr& shimmering : materials) {
      if (!shimmering) continue;
      // Copied, because plain items share the material and would shimmer too.
      shimmering = shimmering->Copy();
      shimmering->SetKeyword(Constants::EnchantmentKeyword, true);
    }
  // The key holds the material of the look, not the copy; otherwise the next enchanted item would
  // not find this group.
  _groups.push_back({item._look.Mesh.get(),
                     material,
                     item._isEnchanted,
                     Engine::DrawScene::Add({.Shape = item._look.Mesh, .Materials = std::move(materials)}),
                     Vec3(0),
                     {}});
  return int(_groups.size()) - 1;
}

void ItemGOUpdater::Draw() {
  const DimensionType dimension = _container.World()->CurrentDimension();
  const float delta = Engine::Time::Delta();
  for (Group& group : _groups) group.Instances.clear();
  for (ItemGO* item : ActiveItems) {
    if (!item->_look.Mesh || !item->_container || item->_dimension != dimension) continue;
    if (item->_group < 0) {
      item->_group = FindGroup(*item);
      const Engine::Bounds model = item->_look.Mesh->LocalBounds();
      item->_lowest = model.Center().y - model.Extents().y;
    }
    Group& group = _groups[size_t(item->_group)];
    const Vec3 place = item->Root.Position;
    // Instances are placed relative to the first item's rounded position, which keeps their
    // numbers small; SetWorld below adds it again.
    if (group.Instances.empty()) group.Origin = RoundToV3(place);
    if (item->_flames) item->_flames->Pose.SetPosition(place);

    const bool isAtRest = item->_isTurning && !item->IsMoving();
    // Goes from 0 to 1 in a third of a second once the item rests, and back when it moves, so it
    // sinks to its hovering height without a jerk.
    item->_sunk = std::clamp(item->_sunk + (isAtRest ? SINKING : -SINKING) * delta, 0.0f, 1.0f);
    float lift = 0;
    Engine::Quat turn = item->Root.Rotation;
    if (item->_isTurning) {
      const float phase = float(item->_previousBlockPos.x * 7 + item->_previousBlockPos.z * 13);
      // Half the angle in radians, as a quaternion needs: after one second 60 degrees, which turns
      // the item by 120. The phase keeps neighbours from turning in step.
      const float half = item->_age * TURN * std::numbers::pi_v<float> / 360 + phase;
      turn = turn * Engine::Quat(std::cos(half), 0, std::sin(half), 0);
      // Keeps the lowest point CLEARANCE above the ground even at the bottom of the bobbing. With
      // a lowest point of -0.5, a scale of 0.25 and ground at -0.49 this is -0.49 + 0.09 + 0.125 =
      // -0.275. The upper limit keeps tall models from being raised above their position, or above
      // the surface if that is higher.
      const float rest = std::min(item->_ground + CLEARANCE + HOVER - item->_lowest * item->_mesh.Scale.y,
                                  std::max(item->_ground, 0.0f));
      lift = item->_sunk * (rest + std::sin(item->_age * 2 + phase) * HOVER);
    }
    item->_shadow.SetPosition(item->ShadowPlace());

    Engine::InstanceData& instance = group.Instances.emplace_back();
    instance.Pose = Engine::Pose(place + Vec3(0, lift, 0) - group.Origin + turn * item->_mesh.Position,
                                 turn * item->_mesh.Rotation, item->_mesh.Scale);
    // Adding 0.5 rounds to the nearest: 0.25 of 255 is 63.75 and becomes 64.
    const auto shade = [&](float channel) { return uint8_t(channel * float(item->_brightness) + 0.5f); };
    instance.Tint = {shade(item->_color.R), shade(item->_color.G), shade(item->_color.B), 255};
    instance.Custom = item->_hue;
    // Must follow the line above, which would overwrite it.
    instance.Custom.z = item->_dye;
  }
  for (Group& group : _groups) {
    // An empty group is hidden, not removed, and serves again when such an item appears.
    Engine::DrawScene::SetVisible(group.Entry, !group.Instances.empty());
    if (group.Instances.empty()) continue;
    Engine::DrawScene::SetWorld(group.Entry, Engine::Pose(group.Origin, Engine::NO_ROTATION));
    Engine::DrawScene::SetInstances(group.Entry, group.Instances);
  }
}

}  // namespace Qel::Quarvo

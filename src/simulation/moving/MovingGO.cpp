/*
 * Shows a moving block as one entry of the draw scene, which its mover shifts and relights. The
 * entry belongs to the object and is removed with it, except after Arrive, when a routine takes it
 * over for a moment. Without a mesh builder or block materials the entry stays empty, and
 * UpdateLight and Arrive return at once.
 */
#include "simulation/moving/MovingGO.h"

#include <algorithm>

#include "engine/frame/Application.h"
#include "engine/gfx/Material.h"
#include "helpers/values/Conversions.h"
#include "render/items/ItemMeshBuilder.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "simulation/DayNightTimeManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

namespace {

constexpr float SHOWN_SIZE = 1.001f;        // a bit larger, to hide the block meshes at its start and end
constexpr float UNTIL_IT_IS_MESHED = 0.1f;  // s

Engine::Mat4 PoseAt(Engine::Vec3 position) {
  return Engine::Pose(position, Engine::NO_ROTATION, Engine::Vec3(SHOWN_SIZE));
}

// The look is taken by value, so it lives as long as the coroutine. When the wait ends it is
// destroyed, and that removes the entry.
Engine::Routine Linger([[maybe_unused]] MovingGO look) { co_await Engine::Seconds(UNTIL_IT_IS_MESHED); }

}  // namespace

MovingGO::MovingGO(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block) {
  ItemMeshBuilder* builder = container.ItemMeshBuilder();
  if (!builder || !container.WorldObjects()->BlockTextureMaterialsCurrent()) return;
  const Engine::MaterialPtr material = Engine::Material::Create(ShaderBox::ItemBlockOpaque);
  material->SetMainTexture(container.WorldObjects()->BlockTextureMaterialsCurrent()->BlockTexture);
  _entry = Engine::DrawScene::Add({.Shape = builder->GetBlockMesh(block),
                                   .Materials = {material},
                                   .World = PoseAt(ToV3(worldPos)),
                                   .Visible = dimension == container.World()->CurrentDimension()});
  UpdateLight(container, dimension, worldPos);
}

void MovingGO::SetPosition(Engine::Vec3 position) { Engine::DrawScene::SetWorld(_entry, PoseAt(position)); }

void MovingGO::UpdateLight(const IServiceLocator& container, DimensionType dimension, Vector3i cell) {
  const DayNightTimeManager* day = container.DayNightTime();
  if (!_entry || !day) return;
  const float sky = day->VisualSkyLightLevel();
  const LightController::RR light = LightController::BrightestBeside(*container.World(), dimension, cell, sky);
  // The lower bound matters because the value becomes a byte: a light of 0 would give -1 and wrap
  // round to 255, full brightness.
  const uint8_t grey = uint8_t(std::max(light.Visual(sky) - 1, 0));
  Engine::DrawScene::SetProperties(_entry, {.Tint = Engine::Rgba8{grey, grey, grey, 255}, .Custom = light.InShaders()});
}

void MovingGO::Arrive(Engine::Vec3 position) {
  if (!_entry) return;
  SetPosition(position);
  // The move leaves this object without an entry, so its own destructor does not take away the
  // lingering look.
  Engine::Application::Current().Routines().Start(Linger(std::move(*this)));
}

}  // namespace Qel::Quarvo

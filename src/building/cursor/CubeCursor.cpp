/*
 * Draws a box around one block and plays the progress of a dig on it. Show places the box and Dig
 * starts the clock; from then on OnUpdate picks the crack for the elapsed time and finally runs
 * the callback. Outline and cracks are two materials that take turns on a single renderer. Hide
 * ends a running dig and drops its callback.
 */
#include "building/cursor/CubeCursor.h"

#include <algorithm>
#include <utility>

#include "engine/frame/Time.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/Template.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/ShaderProperties.h"
#include "input/camera/CamType.h"
#include "render/objects/WorldObjects.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using Engine::Vec3;

Engine::Ref<CubeCursor> CubeCursor::Make(const WorldObjects& objects, const IGameSettings* settings) {
  Engine::RegisterComponent<CubeCursor>("CubeCursor");
  const Engine::TemplatePtr source = objects.Get(GameObject::CubeCursor);
  if (!source) return {};
  const Engine::Ref<CubeCursor> cursor = Engine::Instantiate(*source)->Find<CubeCursor>(true);
  if (!cursor) return {};
  cursor->_settings = settings;
  // The crack material exists because OnCreate has run by the time Instantiate returns; without it
  // this line would fail.
  cursor->_breakCursorMaterial->SetMainTexture(
      objects.BlockTextureMaterialsCurrent() ? objects.BlockTextureMaterialsCurrent()->BlockTexture : nullptr);
  cursor->SetEnabled(false);
  return cursor;
}

void CubeCursor::OnCreate() {
  _cubeCursorMaterial = Engine::Material::Create("Outline");
  _breakCursorMaterial = Engine::Material::Create("Cracks");
  Object().Layer = uint8_t(LayerType::Cursor);
  _meshRenderer =
      Object().Add<Engine::MeshRenderer>(Engine::Mesh::Box(), std::vector<Engine::MaterialPtr>{_cubeCursorMaterial});
}

void CubeCursor::Show(Vector3i pos, BlockData blockData) {
  LastShowPos = pos;
  if (const std::optional<BlockBox> box = BoxOf(blockData)) {
    Object().Pose.SetPosition(ToV3(pos) + box->Center);
    Object().Pose.SetLocalScale(box->Size);
  }
  // A running dig goes on when Show is called: the outline comes back here, and the next OnUpdate
  // puts the cracks on again.
  if (_meshRenderer->Material() != _cubeCursorMaterial) _meshRenderer->SetMaterials({_cubeCursorMaterial});
  SetEnabled(true);
}

void CubeCursor::Hide() {
  if (!Enabled()) return;
  SetEnabled(false);
  _isDigging = false;
  _onDig = nullptr;
  LastShowPos = Vector3i::Undefined;
}

void CubeCursor::Dig(bool isDestroyable, float breakTime, std::function<void()> onDig) {
  if (!isDestroyable) return;
  _isDigging = true;
  _onDig = std::move(onDig);
  _digStart = Engine::Time::Now();
  _breakTime = breakTime;
  ShowCracks(0);
}

void CubeCursor::ShowCracks(int step) {
  if (_settings && _settings->BlockDestructionIndicator()) return;  // the crosshair's ring shows the progress
  // The atlas has 32 tiles in a row, so step 0 starts at 16/32 = 0.5 and step 8 at 24/32 = 0.75.
  _breakCursorMaterial->SetTextureOffset(Constants::MainTexPropId, {float(X + step) / 32, Y / 32.0f});
  if (_meshRenderer->Material() != _breakCursorMaterial) _meshRenderer->SetMaterials({_breakCursorMaterial});
}

void CubeCursor::OnUpdate() {
  if (!_isDigging) return;
  const double elapsed = Engine::Time::Now() - _digStart;
  // With a break time of 1.5 s, 1 s gives step 6 of 0 to 8. A break time of 0 fails the
  // comparison, so the dig ends at once and nothing is divided by zero.
  if (elapsed < _breakTime) return ShowCracks(std::min(int(elapsed / _breakTime * SpriteCount), SpriteCount - 1));
  _isDigging = false;
  const std::function<void()> done = std::exchange(_onDig, nullptr);  // may hide the cursor, or start the next dig
  if (done) done();
}

}  // namespace Qel::Quarvo

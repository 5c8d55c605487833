/*
 * Compares the squared distance from the main camera with three limits at an update, hides the
 * system beyond the last one and otherwise picks one of three render modes.
 */
#include "audio/particles/ParticleLod.h"

#include <stdexcept>
#include <string>

#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"

namespace Qel::Quarvo {

bool ParticleLod::SetField(std::string_view name, std::string_view value) {
  // The last character is the index: lod1 gives 1. An empty name or another ending gives more than
  // 2, even a character below '0', where the subtraction wraps, and goes to the base class.
  const size_t lod = name.empty() ? 3 : size_t(name.back() - '0');
  if (lod > 2) return Component::SetField(name, value);
  if (name.substr(0, name.size() - 1) == "lod") {
    const int limit = Engine::Fields::Whole(value);
    if (limit < 0 || limit > 255) throw std::runtime_error("a squared distance is 0 to 255");
    _lodMaxDistanceSqr[lod] = uint8_t(limit);
  } else if (name.substr(0, name.size() - 1) == "mode") {
    _lodRenderMode[lod] = Engine::ReadRenderMode(value);
  } else {
    return Component::SetField(name, value);
  }
  return true;
}

void ParticleLod::OnCreate() { _system = Object().Find<Engine::ParticleSystem>(); }

void ParticleLod::OnUpdate() {
  const Engine::Ref<Engine::Camera> camera = Engine::Camera::Main();
  if (!camera || !_system) return;
  const Engine::Vec3 way = camera->Pose().Position() - Pose().Position();
  const float distance = glm::dot(way, way);
  _system->SetShown(distance <= float(_lodMaxDistanceSqr[2]));
  if (distance > float(_lodMaxDistanceSqr[2])) return;
  // At 10 blocks the square is 100, over 64 but not over 144, so the default limits give 1.
  const uint8_t lod = distance > float(_lodMaxDistanceSqr[1]) ? 2 : distance > float(_lodMaxDistanceSqr[0]) ? 1 : 0;
  if (lod == _currentLod) return;
  _currentLod = lod;
  _system->SetRenderMode(_lodRenderMode[lod]);
}

}  // namespace Qel::Quarvo

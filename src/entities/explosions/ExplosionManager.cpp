/*
 * Keeps a pool of explosion controllers that grows when no free one is left. A controller handed
 * out stays marked as busy until OnExploded gets the same one back, so a blast set off inside
 * another works with lists of its own.
 */
#include "entities/explosions/ExplosionManager.h"

#include <algorithm>

#include "input/camera/CamType.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/SoundEntityType.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

ExplosionController& ExplosionManager::ActivateController() {
  auto free = std::ranges::find(_controllers, false, &Entry::IsBusy);
  // Entries hold their controller through a unique_ptr, so growth of the vector leaves references
  // handed out earlier valid.
  if (free == _controllers.end())
    free = _controllers.insert(free, {std::make_unique<ExplosionController>(_container), false});
  free->IsBusy = true;
  return *free->Controller;
}

void ExplosionManager::OnExploded(ExplosionController& controller) {
  const auto found =
      std::ranges::find_if(_controllers, [&](const Entry& entry) { return entry.Controller.get() == &controller; });
  if (found != _controllers.end()) found->IsBusy = false;
}

void ExplosionManager::PlayExplosionEffect(Engine::Vec3 position, float power) {
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowTNT(position);
  const IGameSettings& settings = *_container.GameSettings();
  ISoundManager* sounds = _container.SoundsManager();
  if (!sounds || settings.SoundVolume() <= 0) return;
  // Power scales the reach: a power of 4 gives 60 for the FPC camera and 120 for others.
  const float reach = settings.CamType() == int(CamType::FPC) ? 15 : 30;
  sounds->PlayAudioClip(sounds->GetClip(SoundEntityType::Explode), position, {.MaxDistance = reach * power});
}

}  // namespace Qel::Quarvo

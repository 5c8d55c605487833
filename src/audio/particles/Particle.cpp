/*
 * Places one reusable effect, plays it and counts its time down in world ticks until it is hidden
 * and announced as finished.
 */
#include "audio/particles/Particle.h"

namespace Qel::Quarvo {

void Particle::SetParent(Engine::ObjectRef parent, Engine::Vec3 offset, std::string_view name) {
  Object->SetParent(parent, false);
  Object->Pose.SetLocal(offset, Engine::NO_ROTATION);
  if (parent) Engine::SetLayer(Object, parent->Layer, true);
  if (!name.empty()) Object->Name = name;
}

void Particle::StartParticle(Vector3i key, Engine::Vec3 actualPosition, float duration,
                             std::optional<Engine::Color> startColor) {
  if (startColor) ParticleSystem->SetStartColor(*startColor);
  WorldPos = key;
  Object->Pose.SetPosition(actualPosition);
  StartParticle(duration);
}

void Particle::StartParticle(float duration) {
  Duration = duration;
  if (duration > 0) ++Countdowns;
  Show();
}

void Particle::Show() {
  IsActive = true;
  ParticleSystem->Play(true);
}

void Particle::Hide() {
  IsActive = false;
  if (ParticleSystem) ParticleSystem->Stop(true, StopBehavior());
}

// An effect that was never started with a time has no countdown and plays on. Otherwise Duration
// falls on every 20th tick: 3 with two Countdowns goes to 1, then to -1, and ends. PlayFinished is
// raised last, since its handler may destroy this object.
void Particle::OnTick(int64_t tick) {
  if (Countdowns == 0) return;
  if (tick % 20 == 0) Duration -= float(Countdowns);
  if (Duration > 0) return;
  Hide();
  PlayFinished.Raise(*this);
}

}  // namespace Qel::Quarvo

/*
 * Runs lit TNT from its lighting to the blast. Init makes sure that there is a fuse, which lives
 * in AdditionalData, and gives the block a first push. OnUpdate then moves it each frame, while
 * OnTick blinks, burns one tick of the fuse, announces the new value and explodes at zero. The
 * dummy shares the blinking but burns no fuse.
 */
#include "entities/explosions/PrimedTNT.h"

#include <algorithm>

#include "engine/base/Color.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/movement/MovementController.h"
#include "entities/movement/MovementData.h"
#include "entities/views/EntityGo.h"
#include "entities/views/FireParticleSystemComponent.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/SoundEntityType.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

using Engine::Vec3;

PrimedTNT::PrimedTNT(IServiceLocator& container) : Entity(container, EntityId::PrimedTNT) {
  AddQelComponent(
      std::make_unique<FireParticleSystemComponent>(container, *this, EntityFireParticleSystemType::Disable), false);
}

void PrimedTNT::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  Entity::Init(chunk, data, loaded, manualContinuation);
  _movementController->EnableStepUp(false);
  // OnTick reads the first element unchecked, so the list must not stay empty. The default of 0
  // explodes on the first tick.
  if (AdditionalData.empty()) AdditionalData = {DEFAULT_FUSE_TIME};
  _ownerId = data.StrData;
  Fuse();
}

void PrimedTNT::Fuse() {
  _ticksCounter = 0;
  PlaySound(SoundEntityType::Fuse);
  Propel({1, 1, 1}, 0.2f);
}

void PrimedTNT::OnUpdate() {
  Input = Vec3(0);
  if (_movementController) _movementController->Move(MovementData());
}

void PrimedTNT::UpdateColor(Engine::Color color) {
  if (EntityGo* view = View()) view->SetAdditionalColor(color);
}

void PrimedTNT::Blink() {
  // Red at counts 0, 20 and 40, white at 10, 30 and 50.
  if (_ticksCounter % BlinkPeriodTicks == 0) UpdateColor({1, 0, 0, 1});
  if (_ticksCounter % BlinkPeriodTicks == BlinkPeriodTicks / 2) UpdateColor({1, 1, 1, 1});
  ++_ticksCounter;
}

void PrimedTNT::OnTick(int64_t tick) {
  Entity::OnTick(tick);
  Blink();
  int32_t& fuse = AdditionalData.front();
  // Clamping first keeps the result within 0 to 80: 80 becomes 79, 0 stays 0, and 500 becomes 80.
  fuse = std::clamp(fuse, 1, ExplosionManager::TNTFuse + 1) - 1;
  RaiseAdditionalDataChanged();
  if (fuse == 0) Explode();
}

void PrimedTNT::Explode() {
  const Vec3 position = Position();
  INetworkPlayer* causer =
      _ownerId.empty() ? nullptr : _container.Network()->PlayerManager().GetPlayer(std::string(_ownerId));
  RaiseDeathDisposedAction();
  _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
  _container.ExplosionManager()->ActivateController().Explosion(Dimension(), position, EXPLOSION_POWER, false, causer,
                                                                this);
}

void PrimedTNT::GetEntityData(EntityData& record) const {
  Entity::GetEntityData(record);
  record.StrData = _ownerId;
}

bool PrimedTNT::ProduceImpact(float, Vec3 direction, const std::shared_ptr<Item>&, DamageType type, Entity*) {
  // Blasts only push it, at a third of the strength; no impact shortens the fuse or counts as
  // damage.
  if (type == DamageType::Blast || type == DamageType::RocketBlast) Propel(direction, 1.0f / 3);
  return false;
}

void PrimedTNT::Moved(Vec3 position, bool isNewVoxelPosition) {
  // Height is held between 1 and 125, so TNT that drops to -3 is put back at 1.
  position.y = std::clamp(position.y, 1.0f, 125.0f);
  SetPosition(position);
  StepOnPlates();
  if (isNewVoxelPosition) OnVoxelPositionChanged(_movementController->FeetPtr().WorldPos());
}

// --- Driven by another device

void PrimedTNTDummy::OnUpdate() { EntityDummyBehaviour(*this).DummyUpdate(); }

void PrimedTNTDummy::PlayExplosion() {
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayExplosionSound(Position());
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowTNT(Position());
}

}  // namespace Qel::Quarvo

/*
 * Runs a small flying craft that the local player steers and that stays within a radius around
 * him. Init registers it with the copters' manager where this device decides for creatures, and
 * OnPutToPool takes it out again. Each frame OnUpdate turns the input into a move, unless that
 * would lead farther out. Harm and liquid both end in OnDead, which hands the craft back to the
 * player's inventory.
 */
#include "entities/vehicles/QuadCopter.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/damage/DamageController.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CamType.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "world/IWorld.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int DAMAGE_IMMUNITY_TIME = 10;  // ticks
constexpr float HIGHEST = 118;            // that it climbs to by itself

}  // namespace

void QuadCopter::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  DamageableEntity::Init(chunk, data, loaded, manualContinuation);
  _movementController->EnableStepUp(false);
  EnableFly(true);
  // Angles are saved as whole degrees, so 45.7 comes back as 45. Missing ones count as 0, and
  // whole turns are taken off: 370 becomes 10.
  const auto angle = [&](size_t i) { return i < AdditionalData.size() ? float(AdditionalData[i] % 360) : 0.0f; };
  _look = {angle(0), angle(1), 0};
  _curHealth = MaxHealth();
  // Just far enough back that the first hit counts: at time 0 the difference is 11, and hits are
  // refused up to 10.
  _lastDamageTick = -DAMAGE_IMMUNITY_TIME - 1;
  AutoPilotEnabled = false;
  QuadCoptersManager* copters = _container.QuadCoptersManager();
  if (copters && RulesOf(_container).DecidesForCreatures) copters->AddInstance(*this);  // else the host steers it
}

void QuadCopter::InitView() {
  DamageableEntity::InitView();
  if (EntityGo* view = View()) Engine::SetLayer(Engine::ObjectRef(&view->Object()), uint8_t(LayerType::QuadCopter));
}

void QuadCopter::OnPutToPool() {
  if (QuadCoptersManager* copters = _container.QuadCoptersManager()) copters->RemoveInstance(*this);
  DamageableEntity::OnPutToPool();
}

void QuadCopter::GetEntityData(EntityData& record) const {
  DamageableEntity::GetEntityData(record);
  record.AdditionalData = {int(_look.x), int(_look.y), 0};
}

void QuadCopter::Look(Vec3 angle) {
  SetLook(angle.x);
  _look = angle;
}

// The result looks into a member that the next call fills anew, so use it before asking again.
std::span<const SurroundingBlock> QuadCopter::GetDigBlocks(const Engine::Ray& ray, float dist) {
  AABBHelper::GetDigBlocks(*_container.World(), ray, dist, _digBlocks);
  return _digBlocks;
}

void QuadCopter::OnUpdate() {
  const QuadCoptersManager* copters = _container.QuadCoptersManager();
  const IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  if (IsDead() || !_movementController || !copters || !player) return;
  MovementUpdateData data = MovementData();
  const Vec3 home = ToV3(player->CurrentPosWorld()), away = Position() - home;
  const float radius = copters->FlyRadius();
  // The autopilot climbs until it is nearly a radius above the player: with a radius of 20 and the
  // player at 64 it rises to 83. Near the top of the world HIGHEST stops it.
  if (AutoPilotEnabled && std::clamp(radius + home.y - 1, 0.0f, HIGHEST) > Position().y) data.VerticalInput = 1;

  const Vec3 way = data.Rotation * Vec3(data.Input.x, data.VerticalInput, data.Input.y);
  // The dot product tells whether the way leads outward. At or beyond the radius, moves outward or
  // straight sideways are dropped, and those with a part toward the player pass.
  if (Engine::Dot(way, away) >= 0 && Engine::Length(away) >= radius) return;  // it may only fly back to the player
  _movementController->Move(data);
  if (EntityGo* view = View()) view->JumpToPosition();
  if (InLiquid()) OnDead();
}

void QuadCopter::Moved(Vec3 position, bool) {
  OnVoxelPositionChanged(_movementController->FeetPtr().WorldPos());
  SetPosition(position);
}

// --- Harm

bool QuadCopter::ProduceImpact(float value, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                               Entity* who) {
  if (EntityDummyBehaviour::TellHit(*this, value, direction, item, type)) return false;
  const int64_t now = _container.VantorEvents()->Time();
  // A value that is not finite is refused because it would spoil the health for good: NaN passes
  // through the clamp below.
  if (IsDead() || now - _lastDamageTick <= DAMAGE_IMMUNITY_TIME || !std::isfinite(value)) return false;
  auto* attacker = dynamic_cast<PlayerMob*>(who);
  const bool isPlayers = DamageCalculator::IsPlayersDoing(type, who);
  // In creative mode one hit by a player is enough, whatever its strength.
  if (isPlayers && _container.GameData()->IsCreative())
    value = MaxHealth();
  else
    value = DamageCalculator::CalculateDamageWithArmor(0, value, type,
                                                       attacker ? &attacker->PlayerController() : nullptr, *this);
  _curHealth = std::clamp(_curHealth - value, 0.0f, MaxHealth());
  _lastDamageTick = now;
  if (!IsDead()) return false;
  if (attacker && isPlayers)
    if (QuestsJournal* journal = attacker->PlayerController().QuestsJournal()) journal->ProcessKill(Id());
  OnDead();
  return false;
}

void QuadCopter::OnDead() {
  // Liquid leads here with health left, so it is set to 0; OnUpdate and ProduceImpact then leave
  // the craft alone.
  _curHealth = 0;
  DamageController().ResetParameters();
  RaiseDeathDisposedAction();
  if (QuadCoptersManager* copters = _container.QuadCoptersManager()) copters->ReturnToPlayerInventory(*this);
}

}  // namespace Qel::Quarvo

/*
 * Switches the player's body between flying, running and sneaking, and ends a sneak before either
 * of the others begins. Each switch compares the wish with the state that the body reports and
 * returns when they agree, so a repeated call changes nothing and raises no second event. A change
 * of vehicle ends flight first, then reports the new ride or, on foot again, turns the body to the
 * camera.
 */
#include "player/actions/PlayerMovementModes.h"

#include "engine/base/Vec.h"
#include "entities/movement/MovementController.h"
#include "entities/species/farm/Pig.h"
#include "entities/species/tame/Horse.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/hands/BaseHandController.h"
#include "items/Item.h"
#include "player/stats/ShieldController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IGenerator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

void PlayerMovementModes::EnableFly(bool enable) {
  PlayerMob& body = *_player.PlayerMob();
  // The lock refuses both directions, so under it flight can neither begin nor end here. A vehicle
  // only forbids taking off.
  if (_isFlyingDisabled || (enable && body.Vehicle()) || enable == body.InSoarState()) return;
  if (enable) EnableSneaking(false);
  body.EnableFly(enable);
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter(); statistic && enable) {
    // Counted only while there is a reporter; the first start is sent as "Start", later ones as
    // "InGame".
    ++_flyStarts;
    statistic->SendUserFlyStart(_flyStarts, _flyStarts == 1 ? "Start" : "InGame");
  }
  _player.FlyActivated.Raise(enable);
}

// The order matters in both branches, as EnableFly returns at once under the lock: it is cleared
// before taking off and set only after landing.
void PlayerMovementModes::ReanimateFlying() {
  if (std::exchange(_isFlyingDisabled, false)) return EnableFly(true);
  EnableFly(false);
  _isFlyingDisabled = true;
}

void PlayerMovementModes::EnableRun(bool enable) {
  PlayerMob& body = *_player.PlayerMob();
  // The wish is turned into a stop instead of being dropped, so this also ends a run that is under
  // way.
  if (_container.GameSettings()->GetPerformance() == DevicePerformance::ExtraLow) enable = false;
  if (enable == body.IsRunning()) return;
  if (enable) EnableSneaking(false);
  body.EnableRun(enable);
}

void PlayerMovementModes::EnableSneaking(bool enable) {
  PlayerMob& body = *_player.PlayerMob();
  // Only the beginning is refused in the air, in water and in lava; a sneak can be ended anywhere.
  if (enable && (body.InSoarState() || body.InWater() || body.InLava())) return;
  if (enable == body.IsSneaking()) return;
  body.MovementController()->EnableSneaking(enable);
  _player.SneakActivated.Raise(enable);
  if (BaseHandController* hand = _player.Hand()) hand->ShieldController().SetShieldActive(enable && !body.Vehicle());
}

void PlayerMovementModes::VehicleChanged() {
  PlayerMob& body = *_player.PlayerMob();
  if (body.InSoarState()) EnableFly(false);
  if (IVehicle* vehicle = body.Vehicle()) return ReportVehicle(*vehicle);
  SyncFaceDirectionOfPlayerMobAndCamera(IClientPlayerController::SyncDirType::PlayerMobDirToCameraDir);
}

void PlayerMovementModes::ReportVehicle(IVehicle& vehicle) const {
  IAnalyticsReporter* statistic = _container.AnalyticsReporter();
  if (!statistic) return;
  const ItemPtr held = _player.ItemInHand();
  const auto* pig = dynamic_cast<Pig*>(&vehicle);
  const auto* horse = dynamic_cast<Horse*>(&vehicle);
  const EntityId id = vehicle.Entity().Id();
  // A pig obeys only with a saddle and the carrot in the player's hand, a horse with a saddle
  // alone.
  const bool isObeyed = pig     ? pig->IsSaddled() && held && held->ItemId == ItemId::Carrot_On_A_Stick
                        : horse ? horse->IsSaddled()
                                : id == EntityId::Boat || id == EntityId::Cart;
  statistic->SendTransport(id,
                           isObeyed ? Analytics::TransportType::Controlled : Analytics::TransportType::Uncontrolled);
}

void PlayerMovementModes::SyncFaceDirectionOfPlayerMobAndCamera(IClientPlayerController::SyncDirType type) {
  PlayerMob& body = *_player.PlayerMob();
  CameraController* camera = _player.Camera();
  if (!camera) return;
  if (type == IClientPlayerController::SyncDirType::PlayerMobDirToCameraDir)
    body.SetLook(camera->GetLook());
  else
    camera->SetLook(body.Yaw());
}

void PlayerMovementModes::UpdateRotationIndex(bool update) {
  // Steps of 15 degrees: a yaw of 44 gives 2, 45 gives 3. The division cuts towards zero, so -14
  // to 14 all give 0.
  const int index = Engine::RoundToInt(_player.PlayerMob()->Yaw()) / 15;
  // The index is stored even without `update`, so a later call does not build for a turn already
  // made.
  if (std::exchange(_rotationIndex, index) == index || !update) return;
  if (IGenerator* generator = _container.Generator()) generator->BuildWorld(_player);
}

}  // namespace Qel::Quarvo

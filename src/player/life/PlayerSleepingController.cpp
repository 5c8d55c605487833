/*
 * Puts the player to bed, darkens the world around him frame by frame, and gets him up again.
 * Lying down saves his look, moves body, camera and figure onto the bed and sets a flag; getting
 * up uses that flag to restore them once. The darkening is a routine that the bed manager's event
 * starts, independent of the flag. Cancelling therefore stops the routine first, then frees the
 * player and his bed, and at last brings light, sky and camera back.
 */
#include "player/life/PlayerSleepingController.h"

#include <utility>

#include "core/DebugQel.h"
#include "engine/base/Maths.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/Transform.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/DirectionExtension.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/hands/HandsController.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/fixtures/Bed.h"
#include "player/life/SleepManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/environment/EnvironmentManager.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

float YawOf(const Bed& bed) {
  const KitloCore::Direction direction = bed.WorlDirection();
  // A wrong direction is only logged; the sleeper is still laid down with whatever rotation it
  // gives.
  if (direction > KitloCore::Direction::West)
    Core::DebugQel::LogError("Incorrect bed direction! Bed position - " + bed.WorldPos().ToString() + ", direction - " +
                             KitloCore::ToString(direction));
  return RotationY(direction);
}

}  // namespace

BedManager* PlayerSleepingController::Beds() const {
  ITileEntityManager* tiles = _container.TileEntityManager();
  return tiles ? dynamic_cast<BedManager*>(tiles->GetTileEntityManager(ItemId::Bed)) : nullptr;
}

void PlayerSleepingController::SleepInBed(Vector3i bedPos) {
  constexpr float MATTRESS = 0.3f;  // blocks from the middle of the bed's cell up to the sleeper
  PlayerMob& body = *_player.PlayerMob();
  if (IVehicle* vehicle = body.Vehicle()) vehicle->RemoveCreature(body);
  BedManager* beds = Beds();
  if (!beds || _inBed) return;
  // Cleared first, so that going to bed again does not subscribe twice. The subscription has to
  // stand before Sleep is called, or a start raised within that call would be missed.
  _subscriptions.Clear();
  _subscriptions.Add<&PlayerSleepingController::OnSleepStart>(beds->OnSleepStart, this);
  beds->Sleep(_player);
  Bed* bed = _container.TileEntityManager()->GetBed(_player.PlayerData().DimensionType, bedPos);
  // Without a bed at this place the player stays up and the flag unset, but the subscription
  // remains until CancelSleep.
  if (!bed) return;
  // Look and pitch are saved before the lines below turn the camera, as GetPlayerOutOfBed needs
  // the old values.
  _playerBeforeBedRotation = _player.Camera()->GetLook();
  _cameraBeforeBedRotation = _player.Camera()->Pitch();
  bed->PutPlayer(_player);
  if (HandsController* hands = _player.HandsController()) hands->SetIsShown(false);

  const float yaw = YawOf(*bed);
  const Vector3i foot = bed->WorldPos();
  const Vec3 place(float(foot.x), float(foot.y) + MATTRESS, float(foot.z));
  body.SetPosition(place);
  body.JumpToPosition();
  _player.Camera()->SetLook(yaw);
  _player.Camera()->SetPitch(0);
  if (PlayerGo* view = body.PlayerGo()) {
    view->ResetAnimations();
    // The figure's own update would overwrite the lying pose that is set by hand here, so it stays
    // off until the player gets up.
    view->EnableUpdate = false;
    view->Pose().SetPosition(place);
    view->Pose().SetRotation(Engine::FromEuler({270, yaw, 0}));
  }
  _inBed = true;
}

void PlayerSleepingController::OnSleepStart() {
  // A second start while the routine is running is ignored; two at once would darken everything
  // twice as fast.
  if (!_fallingAsleep.IsRunning())
    _fallingAsleep = Engine::Application::Current().Routines().Start(FallAsleep(), _life.Ref());
}

Engine::Routine PlayerSleepingController::FallAsleep() {
  DayNightTimeManager& day = *_container.DayNightTime();
  // The frame's time is taken off before the step, so the routine ends without a last step once
  // the time is used up.
  for (float left = SleepManager::SleepTime; (left -= Engine::Time::Delta()) > 0;) {
    day.FallAsleep();
    if (EnvironmentManager* environment = _player.EnvironmentManager()) {
      environment->Clouds.FallAsleep();
      environment->FogController.FallAsleep();
    }
    _player.Camera()->FallAsleep();
    // The body's light follows the darkening sky: a level of 0.5 gives 127 of 255.
    _player.PlayerMob()->SetLight(uint8_t(day.SkyLightLevelNormalized() * 255));
    co_await Engine::NextFrame();
  }
}

void PlayerSleepingController::CancelSleep() {
  // Must come first: a routine still running would go on darkening what is restored below.
  StopSleepCoroutine();
  _subscriptions.Clear();
  // GetPlayerOutOfBed clears the flag, so it is remembered here for the check further down.
  const bool wasInBed = _inBed;
  GetPlayerOutOfBed();
  if (BedManager* beds = Beds())
    for (const TileEntityPtr& entity : beds->Entities()) {
      IPlayerController* sleeper = entity->InteractPlayerController();
      // The bed is found by the id of the player who lies in it. He can have only one, so the
      // search ends there.
      if (!sleeper || sleeper->PlayerId() != _player.PlayerId()) continue;
      static_cast<Bed&>(*entity).GetUpPlayer();
      break;
    }
  if (!wasInBed) return;  // closing the sleep screen calls this a second time
  DayNightTimeManager& day = *_container.DayNightTime();
  _player.Camera()->CancelSleep();
  day.CancelSleep();
  if (EnvironmentManager* environment = _player.EnvironmentManager()) environment->CancelSleep(day.State());
  _player.PlayerMob()->SetLight(uint8_t(day.SkyLightLevelNormalized() * 255));
}

void PlayerSleepingController::GetPlayerOutOfBed() {
  if (!std::exchange(_inBed, false)) return;
  PlayerMob& body = *_player.PlayerMob();
  // Lifts the player by one block so that he does not stand inside the bed: with the bed at height
  // 64 he lay at 64.3 and gets up at 65.3.
  body.SetPosition(body.Position() + Vec3(0, 1, 0));
  body.JumpToPosition();
  _player.Camera()->SetLook(_playerBeforeBedRotation);
  _player.Camera()->SetPitch(_cameraBeforeBedRotation);
  if (PlayerGo* view = body.PlayerGo()) view->EnableUpdate = true;
  if (HandsController* hands = _player.HandsController()) hands->SetIsShown(true);
}

}  // namespace Qel::Quarvo

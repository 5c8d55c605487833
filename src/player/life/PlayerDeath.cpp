/*
 * Runs the player's death as a chain of steps that finish at different times. The death event
 * first strips the player of input, items in hand, leads, experience and effects, and saves him;
 * then the camera circles, the world is saved, and only after that the death screen appears. Its
 * buttons lead either out of the world or to a resurrection, which rebuilds the world around the
 * respawn point and resets the player in a callback. Both ways copy the respawn position into the
 * spawn position first.
 */
#include "player/life/PlayerDeath.h"

#include <algorithm>

#include "engine/text/UpperCase.h"
#include "entities/effects/IEffectManager.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "player/ClientPlayerController.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "player/stats/IPlayerStats.h"
#include "player/stats/ShieldController.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/IUIManager.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// The amount grows by 7 for each level up to the limit: level 10 leaves 70, while level 15 would
// give 105 and leaves 100.
constexpr int EXPERIENCE_PER_LEVEL = 7, MOST_EXPERIENCE = 100;  // experience that the dead player leaves behind

void PlayerDeath::Follow() { _subscriptions.Add<&PlayerDeath::OnDeath>(_player.PlayerStats()->PlayerDied, this); }

void PlayerDeath::OnDeath(DamageType cause) {
  if (QuadCoptersManager* copters = _container.QuadCoptersManager()) copters->DropAsItem();
  if (IUIManager* screens = _container.UIManager()) screens->TakeAway();  // the dead neither trade nor craft
  if (IInputController* input = _player.InputController()) {
    input->SetInGameplay(false);
    input->ResetInput();
  }
  _player.PointerUp();
  if (HandsController* hands = _player.HandsController()) {  // the hands stay empty until the player is resurrected
    hands->ShieldController().DeactivateShield();
    hands->SetItem(nullptr);
    hands->ShowShieldLeft(false);
  }
  PlayerMob& body = *_player.PlayerMob();
  body.OnDeath();
  _player.Leash()->UnleashAll();
  _player.Camera()->OnBow(false, 1);
  _player.UpdateActionButton();
  DropExperience();
  if (PositionMarkerManager* markers = _container.PositionMarkerManager())
    markers->CreateOrUpdateDeathMarker(_player.PlayerData().DimensionType, RoundToV3i(body.Position()));
  body.ResetFireState();
  body.Effects()->ResetAllEffects();
  // Experience and effects are gone by now, so the save cannot pick up their old values.
  _player.SavePlayer();

  // This runs after the camera flight and the save, when the player or the game may be gone.
  // `life` is therefore asked first, before anything is reached through `this`.
  const auto show = [this, life = _life.Ref(), cause] {
    if (!life.IsOver() && _container.GameInjected()) ShowScreen(cause);
  };
  _player.Camera()->SpiralMoveAroundPoint(_player.Head(), false, 5, true, true, false, [this, show] {
    IWorld* world = _container.World();
    // Without a world there is nothing to save, and the screen is shown at once.
    world ? world->SaveWorld(show) : show();
  });
}

void PlayerDeath::DropExperience() {
  IPlayerStats& stats = *_player.PlayerStats();
  const int amount = std::min(stats.Level() * EXPERIENCE_PER_LEVEL, MOST_EXPERIENCE);
  // At level 0 no orb is dropped. The experience is wiped even if nothing could be dropped, so it
  // never outlasts the death.
  if (IDropManager* drops = _container.DropManager(); drops && amount > 0)
    drops->DropItem(_player.PlayerData().DimensionType, _player.CurrentPosWorld(), ItemSet::GetXpOrbItem(amount));
  stats.WipeExperience();
}

void PlayerDeath::ShowScreen(DamageType cause) {
  IUIManager* screens = _container.UIManager();
  ILocalizationController* texts = _container.LocalizationController();
  if (!screens || !texts) return;
  DeathPanelOptions death;
  death.MessageText = GetCauseOfDeath(*texts, cause);
  death.OkButtonText = Engine::ToCapitals(texts->GetDescription(UIElement::RespawnButton));
  death.OkButtonAction = [this] {
    // The blocker goes up before the panel closes, so that the world is covered while it is torn
    // down and built again.
    if (ILoadingScreen* loading = _container.LoadingScreen()) loading->OpenBlocker();
    _container.UIManager()->CloseIfActive(PanelType::DeathPanel);
    Resurrect();
  };
  death.CancelButtonText = texts->GetDescription(UIElement::MainMenuButton);
  death.CancelButtonAction = [this] { LeaveWorld(); };
  // Closes whatever has opened during the camera flight, so that the death screen stands alone.
  screens->TakeAway();
  screens->Show(PanelType::DeathPanel, std::move(death));
}

// The record gets its new start and dimension before the request to leave, so that whatever the
// request sets off finds the player at his respawn point and no longer at the place of his death.
void PlayerDeath::LeaveWorld() {
  _player.PlayerMob()->Effects()->ResetAllEffects();  // those of beacons also reach the dead
  KitloCore::PlayerData& record = _player.PlayerData();
  record.SpawnPosition = record.RespawnPosition;
  _player.SetDimension(DimensionType::Upper);
  _container.LeaveWorldRequest();
}

void PlayerDeath::Resurrect() {
  KitloCore::PlayerData& record = _player.PlayerData();
  const WorldData& world = _container.GameData()->WorldData;
  // Under this rule the world's spawn point overwrites the player's own respawn position, so a bed
  // he has slept in no longer counts.
  if (RulesOf(_container).StartsAtWorldSpawn) record.RespawnPosition = world.WorldSpawnPosition;
  record.SpawnPosition = record.RespawnPosition;
  _player.EnableFly(false);  // for whoever flies no ground is searched below a start high in the air
  const Vector3i place = record.RespawnPosition;
  // The stats are reset in the callback and not here: until then the player still counts as dead.
  _player.DestroyWorld(BlockHelper::WorldToChunk2iPosition(place, DimensionType::Upper), false,
                       [this] { ResetStats(); });
}

void PlayerDeath::ResetStats() {
  _player.PlayerMob()->OnResurrect();
  _player.PlayerStats()->RestoreParametersAfterDeath();
  _player.TakeItemInHand(nullptr);  // ends the effects that the held item had
  _player.TakeItemInHand(_player.Hotbar()->SelectedItem());
  // Death has hidden the left shield without taking it off, so whether it is shown again depends
  // on what is still equipped.
  if (HandsController* hands = _player.HandsController())
    hands->ShowShieldLeft(hands->ShieldController().IsEquiped(ShieldType::ShieldLeft));
  // Death switched the gameplay input off. It comes back here only if the world is already built;
  // otherwise this method leaves it off.
  if (_container.World()->IsWorldBuilded()) _player.InputController()->SetInGameplay(true);
}

}  // namespace Qel::Quarvo

/*
 * Switches the local player between ordinary play and special states: a mini-game round, being
 * dead in it, a shared game, or control of another camera or a quadcopter. Each switch changes the
 * body, the hands, the input and the view together, and the way back undoes the same things. A
 * round is followed through a subscription that is renewed at each preparation and dropped when
 * the game ends.
 */
#include "player/life/PlayerSessionModes.h"

#include "building/BuildManager.h"
#include "engine/scene/SceneObject.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/Item.h"
#include "kitlo/records/MinigameMap.h"
#include "player/ClientPlayerController.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IUIManager.h"
#include "simulation/environment/EnvironmentManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// --- Mini-games

void PlayerSessionModes::SetDeceased(bool value) {
  // The new value is stored at once, and a repeated one ends here, so listeners hear only real
  // changes and the hands are not emptied twice.
  if (std::exchange(_deceased, value) == value) return;
  HandsController* hands = _player.HandsController();
  if (value) {
    _player.StopDig();
    _player.BuildManager()->ProcessShowCursor({}, false);
    if (hands) hands->CurrentHand().SetItem(nullptr);
  }
  if (hands) hands->SetIsShown(!value);
  _player.DeceasedChanged.Raise(value);
}

void PlayerSessionModes::PrepareForMultiplayerMiniGame() {
  // Starts the round from a clean state: the player is alive, cannot fly, has an empty inventory
  // and visible hands.
  EnterMinigameAfterDeathMode(false);
  if (!_container.World()->IsWorldBuilded()) _player.PlayerMob()->MovementController()->EnableFly(false);
  EnvironmentManager& sky = *_player.EnvironmentManager();
  sky.Moon.Hide();
  // Drops the subscription of an earlier round, since a second preparation would otherwise hear
  // each state twice.
  _round.Clear();
  if (IMultiplayerMode* mode = _container.Network()->MultiplayerManager())
    _round.Add<&PlayerSessionModes::OnMinigameStateChanged>(mode->MinigameStateChanged, this);
  // What follows is only for worlds that are loaded whole, where fog need not hide a loading edge
  // and distant parts are to stay drawn.
  if (!_container.GameData()->WorldData.LoadWholeWorld) return;
  sky.FogController.DisableFog();
  if (WorldCuller* culler = _container.WorldCuller()) culler->SetCullingIsOn(false);
}

void PlayerSessionModes::OnMinigameStateChanged(KitloCore::WorldState state) {
  if (state == KitloCore::WorldState::InGame) _isSpendingInRound = RulesOf(_container).RoundsSpendItems;
  // Later states are ignored until the next preparation subscribes again.
  if (state == KitloCore::WorldState::GameEnded) _round.Clear();
}

void PlayerSessionModes::ShowStats(MinigameStatsState state) const {
  IUIManager* screens = _container.UIManager();
  // Not every set of screens has this panel, so its absence is normal and nothing is shown.
  if (!screens || !screens->Has(PanelType::MinigameStatsPanel)) return;
  MinigameStatsPanelOptions options;
  options.State = state;
  screens->Show(PanelType::MinigameStatsPanel, std::move(options));
}

void PlayerSessionModes::EnterMinigameAfterDeathMode(bool activate) {
  PlayerMob& body = *_player.PlayerMob();
  body.OnResurrect();
  // The ban on flying is lifted first so that it cannot stand in the way of EnableFly, and is then
  // set to the opposite of `activate`: a watcher flies and may go on flying, while a player who
  // returns is on foot and stays there.
  _player.SetIsFlyingDisabled(false);
  _player.EnableFly(activate);
  _player.SetIsFlyingDisabled(!activate);
  if (activate) {
    body.ResetFireState();
    body.Effects()->ResetAllEffects();
  }
  ShowStats(activate ? MinigameStatsState::Empty : MinigameStatsState::Stats);
  _player.ClearInventory();
  if (HandsController* hands = _player.HandsController()) {
    hands->ResetCamType();
    hands->SetIsShown(!activate);
  }
}

void PlayerSessionModes::InitializeDistributorUpgrade(const KitloCore::DistributorData& data) {
  ItemsHolder<Item>& backpack = *_player.Backpack();
  const auto pays = [&data](const Item& item) { return item.ItemId == data.Item && item.DecorId == data.DecorId; };
  // Takes the price from one stack after another. With a cost of 10 and stacks of 6 and 8, the
  // first gives 6 and the second the remaining 4. The loop also ends when no matching stack is
  // left, and the event is raised either way.
  for (int left = data.UpgradeCost, slot; left > 0 && (slot = backpack.GetFirstIndexWithSameItem(pays)) >= 0;)
    left -= backpack.RemoveByIndex(slot, left, true);
  _player.UpgradeInitialized.Raise(data);
}

// --- Playing with others

void PlayerSessionModes::PrepareForPeer2Peer() {
  PlayerMob& body = *_player.PlayerMob();
  if (IVehicle* vehicle = body.Vehicle()) vehicle->RemoveCreature(body);
  _player.Leash()->UnleashAll();
}

// --- Cameras and quadcopters that are controlled instead of the player

void PlayerSessionModes::SetIsSeenByOwnCamera(bool value) {
  // Fog goes along with the player's own camera: both are off while another camera shows the
  // world.
  _player.Camera()->SetEnabled(value);
  _player.Camera()->SetIsDrawn(value);
  FogController& fog = _player.EnvironmentManager()->FogController;
  value ? fog.EnableFog() : fog.DisableFog();
}

// DetachBlueprintCamera is the counterpart and must follow; until then the player's own camera
// stays dark and his input goes to `controls`, which therefore has to live that long. The input
// controller must exist for both.
void PlayerSessionModes::AttachBlueprintCamera(IControllable& controls, Engine::ObjectRef camera) {
  SetIsSeenByOwnCamera(false);
  _player.BuildManager()->ProcessShowCursor({}, false);
  _player.SetCameraTr(camera);
  _player.InputController()->SetControllee(&controls);
  if (HandsController* hands = _player.HandsController()) hands->SetCamTypeTp();
}

void PlayerSessionModes::DetachBlueprintCamera() {
  _player.SetCameraTr(Engine::ObjectRef(&_player.Camera()->Object()));
  SetIsSeenByOwnCamera(true);
  _player.InputController()->SetControllee(_player.Controls());
  if (HandsController* hands = _player.HandsController()) hands->ResetCamType();
}

void PlayerSessionModes::PlayerSwitchedToQuadCopter() {
  if (IInputController* input = _player.InputController())
    input->SetControllee(&_container.QuadCoptersManager()->QuadCopterControls());
  // Comes after the change of control, so that the button can follow what is now being steered.
  _player.UpdateActionButton();
}

void PlayerSessionModes::QuadCopterSwitchedToPlayer() {
  if (IInputController* input = _player.InputController()) input->SetControllee(_player.Controls());
  _player.UpdateActionButton();
}

}  // namespace Qel::Quarvo

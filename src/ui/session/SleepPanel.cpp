/*
 * Runs a five-second picture of the night while the BedManager handles the sleep itself. Open
 * resets the picture, starts Animate and sends the player to bed. The animation does not close the
 * panel: that takes the GetUp button, a successful OnSleepFinish or a call of Close from
 * elsewhere. Close cancels the sleep too, so the player does not stay in bed without this screen.
 */
#include "ui/session/SleepPanel.h"

#include <cmath>

#include "engine/frame/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "mechanics/fixtures/Bed.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "ui/framework/UIManager.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using Engine::Color;

namespace {

constexpr float FULL_SLEEP = 5, CAN_GET_UP = 2;  // s
constexpr float NIGHT = -20, MORNING = 20;       // degrees of the dial
constexpr Color BACKGROUND_SLEEP{0.43137255f, 0, 0.47058824f}, BACKGROUND_AWAKE{1, 0.7529412f, 0};
constexpr Color HIGHLIGHT_SLEEP{1, 0.27450982f, 0.78431374f}, HIGHLIGHT_AWAKE{1, 0.9019608f, 0.5294118f};

}  // namespace

float SleepPanel::QuarticEaseInOut(float p) {
  const float a = p - 1;
  // The halves meet at 0.5, where both give 0.5. 0.25 gives 0.03125 and 0.75 gives 0.96875, so the
  // dial starts and ends slowly.
  return p < 0.5f ? 8 * p * p * p * p : 1 - 8 * a * a * a * a;
}

void SleepPanel::OnCreate() {
  Bind("Dial", _dial);
  Bind("Sky", _sky);
  Bind("Light", _light);
  Bind("GetUp", _getUp);
  OnClick("GetUp", [this] { OnCancelSleepButtonClicked(); });
  if (BedManager* beds = Beds())
    WhileThere(beds->OnSleepFinish.Subscribe([this](bool success) { OnSleepFinished(success); }));
}

BedManager* SleepPanel::Beds() const {
  ITileEntityManager* contents = _container.TileEntityManager();
  // Null without a tile entity manager, and also when the one for beds is of another type; callers
  // have to test it.
  return contents ? dynamic_cast<BedManager*>(contents->GetTileEntityManager(ItemId::Bed)) : nullptr;
}

void SleepPanel::OnCancelSleepButtonClicked() {
  _sleeping.Stop();
  // Done here as well as in Close, because CloseIfActive may leave the panel open when another one
  // lies above it.
  CancelSleep();
  UIManager::Instance().CloseIfActive(TYPE);
}

void SleepPanel::OnSleepFinished(bool success) {
  if (success) UIManager::Instance().CloseIfActive(TYPE);  // unless a finished quest has opened its screen above
}

void SleepPanel::Open(PanelParams options) {
  // The options are copied and not moved, since the next line still reads them.
  Panel::Open(options);
  _options = As<SleepPanelOptions>(options);
  _getUp->SetInteractable(true);
  Marked = {};  // so that keys and pads do not get up by habit, also after a night in which they did
  // Sets the night before the first frame, as the dial may still stand at the last morning.
  Show(0);
  // Two runs at once would both turn the dial.
  _sleeping.Stop();
  _sleeping = StartRoutine(Animate());
  if (_options && _options->PlayerController) _options->PlayerController->SleepInBed(_options->BlockWorldPos);
}

void SleepPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  _sleeping.Stop();
  CancelSleep();
  Panel::Close(bySystemButton);
}

void SleepPanel::CancelSleep() {
  BedManager* beds = Beds();
  INetworkContainer* network = _container.Network();
  // Network and player can be missing, and then there is nothing to cancel.
  IPlayerController* player = network ? network->PlayerManager().GetLocalPlayer() : nullptr;
  if (beds && player) beds->CancelSleep(*player);
}

void SleepPanel::Show(float share) {
  // From -20 to 20 degrees: share 0.25 gives -18.75, 0.5 gives 0. The colours below change evenly,
  // without the easing.
  _dial->Pose.SetLocalEuler({0, 0, NIGHT + (MORNING - NIGHT) * QuarticEaseInOut(share)});
  _sky->SetTint(Engine::Lerp(BACKGROUND_SLEEP, BACKGROUND_AWAKE, share));
  _light->SetTint(Engine::Lerp(HIGHLIGHT_SLEEP, HIGHLIGHT_AWAKE, share));
}

Engine::Routine SleepPanel::Animate() {
  for (float passed = 0; passed < FULL_SLEEP;) {
    // Tested before the time is added, so the button goes off in the first frame that begins after
    // more than two seconds.
    if (passed > CAN_GET_UP) _getUp->SetInteractable(false);
    passed += Engine::Time::Delta();
    // The last step may go slightly past the end: 4.99 s and a frame of 0.03 s give a share of
    // 1.004, where the easing is still practically 1.
    Show(passed / FULL_SLEEP);
    co_await Engine::EndOfFrame();
  }
}

}  // namespace Qel::Quarvo

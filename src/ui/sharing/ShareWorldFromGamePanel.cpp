/*
 * Lets the player name and share the world he is in. Open stops the creatures and asks the camera
 * for a picture, which arrives later and is shown both still and settling into place. Share saves
 * that picture, waits for the writing, applies the name and hands a copy of the world to the
 * upload. Close undoes the stop and ends both routines, but the upload's callback may come after
 * it, so it checks that the panel is still there and open.
 */
#include "ui/sharing/ShareWorldFromGamePanel.h"

#include <algorithm>

#include "content/transfer/OnWorker.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Texture.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/RectNode.h"
#include "helpers/game/LocalPlayer.h"
#include "input/camera/CameraController.h"
#include "input/camera/ScreenshotCamera.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IUserData.h"
#include "ui/framework/UIManager.h"
#include "ui/sharing/Sharing.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

namespace {

constexpr float MAX_T = 5;  // s until the picture has settled

}  // namespace

void ShareWorldFromGamePanel::OnCreate() {
  Bind("Picture", _screenshotImage);
  Bind("Moving", _screenshotAnimated);
  Bind("Name/Input", _worldName);
  ShapePictures(Root());
  SetText("Name/Error", "@WorldNameErrorVantor");
  Engine::ObjectRef sign;
  Bind("Wait", sign);
  _loadingAnimation = sign->Add<Spinner>();
  WorldSharing::RefuseRareLetters(*_worldName);
  WhileThere(_worldName->TextChanged.Subscribe([this](const std::string&) { SetShown("Name/Error", false); }));
  WhileThere(_worldName->EditEnded.Subscribe([this](const std::string& name) { OnWorldNameEndEdit(name); }));
  OnClick("Share", [this] { OnShareButtonPressed(); });
}

void ShareWorldFromGamePanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  // Counted before the picture is asked for, so that TakeScreenshot hands the new number to its
  // callback.
  ++_opened;
  _newWorldName = PureWorldNameHelper::GetPureWorldName(_container.GameData()->WorldData);
  _worldName->SetSilently(_newWorldName);
  SetShown("Name/Error", false);
  TakeScreenshot();
  _container.EntityLifeCycleSystem()->Stop();
}

void ShareWorldFromGamePanel::Close(bool bySystemButton) {
  // A panel that is not open has stopped nothing, so it must not start the creatures or touch the
  // camera.
  if (!IsOpen()) return;
  if (const auto camera = Camera()) camera->Disable(true);
  _container.EntityLifeCycleSystem()->Start();
  _placeScreenshotTask.Stop();
  // Ends Share if it is still waiting for the picture to be written; the world is then not
  // uploaded.
  _shareTask.Stop();
  _screenshotImage->SetTexture(nullptr);
  _screenshotAnimated->SetTexture(nullptr);
  Panel::Close(bySystemButton);
}

// --- The picture

Engine::Ref<ScreenshotCamera> ShareWorldFromGamePanel::Camera() const {
  // Empty while there is no local player, or he has no camera. Callers must test the result.
  IClientPlayerController* player = LocalPlayer(_container);
  return player && player->Camera() ? player->Camera()->Object().Find<ScreenshotCamera>()
                                    : Engine::Ref<ScreenshotCamera>();
}

void ShareWorldFromGamePanel::TakeScreenshot() {
  _screenshotAnimated->Object().SetActive(false);
  _screenshotImage->Object().SetActive(false);
  _loadingAnimation->SetState(true);
  _loadingAnimation->Rotate();
  const auto camera = Camera();
  // Without a camera the same path is taken as for a failed picture: the waiting sign goes off and
  // both images stay hidden.
  if (!camera) return OnScreenshotIsReady(nullptr);
  const auto picture = camera->TakeManualScreenshot(true);
  // The root is captured beside `this` and tested first, because the panel may have gone before
  // the picture comes. The number tells a picture for this opening from one asked for before the
  // panel was closed and opened again.
  picture->Execute([this, self = Root(), opened = _opened](ScreenshotCamera::ScreenshotData& data) {
    if (!self || !IsOpen() || opened != _opened) return;
    OnScreenshotIsReady(data.HasTexture() ? Engine::Texture::Create(data.Texture, {.Magnify = Engine::Filter::Linear})
                                          : nullptr);
  });
}

void ShareWorldFromGamePanel::OnScreenshotIsReady(const Engine::TexturePtr& picture) {
  _loadingAnimation->SetState(false);
  if (!picture) return;
  _screenshotImage->SetTexture(picture);
  _screenshotImage->Object().SetActive(true);
  _screenshotAnimated->SetTexture(picture);
  // An earlier run would move the same image, so it is ended before the new one begins.
  _placeScreenshotTask.Stop();
  _placeScreenshotTask = StartRoutine(PlaceScreenshot());
}

// Lets the picture settle from a little above its place, as if somebody had put it there.
Engine::Routine ShareWorldFromGamePanel::PlaceScreenshot() {
  Engine::Ref<Engine::RectNode> from, to;
  Bind("From", from);
  Bind("To", to);
  _screenshotAnimated->Object().SetActive(true);
  // The offsets go evenly from those of "From" to those of "To": after 2.5 s the share is 0.5 and
  // the picture is halfway. Time is added per frame, so the length does not depend on the frame
  // rate.
  for (float t = 0; t < MAX_T; t += Engine::Time::Delta()) {
    const float share = t / MAX_T;
    _screenshotAnimated->Node().SetOffsets(Engine::Lerp(from->OffsetMin(), to->OffsetMin(), share),
                                           Engine::Lerp(from->OffsetMax(), to->OffsetMax(), share));
    co_await Engine::NextFrame();
  }
  // The moving copy has done its work; the still image, shown since the picture came, remains.
  _screenshotAnimated->Object().SetActive(false);
}

// --- The name of the world

void ShareWorldFromGamePanel::OnWorldNameEndEdit(std::string worldName) {
  // An emptied field gets a random name, which then goes through the same check as a typed one.
  if (worldName.empty()) _worldName->SetSilently(worldName = _container.LocalizationController()->GetRandomWorldName());
  const bool isFine = WorldHelper::CheckName(worldName);
  // Kept even if it is refused, so that Share finds it, checks it again and shows the error.
  _newWorldName = worldName;
  if (isFine) WorldSharing::RenameWorld(_container, *_container.GameData(), _newWorldName);
}

// --- Sharing

void ShareWorldFromGamePanel::OnShareButtonPressed() {
  // A second press starts over instead of letting two runs go side by side.
  _shareTask.Stop();
  _shareTask = StartRoutine(Share());
}

Engine::Routine ShareWorldFromGamePanel::Share() {
  if (const auto camera = Camera()) camera->SaveScreenshotWorld(true);
  const Engine::Async<bool> written = RunOnWorker([] {}, Core::Priority::Low);  // waits until the picture is written
  co_await written;

  GameData& game = *_container.GameData();
  // Set before the world is copied below, so that the copy for the upload carries the owner's key.
  game.WorldData.SharedInfo.OwnerPublicKey = _container.UserData()->PlayerPublicKey();
  const std::string name = PureWorldNameHelper::GetPureWorldName(game.WorldData);
  // Upper and lower case count as equal here: "My World" against "my world" asks for no new name.
  if (!_newWorldName.empty() && Engine::ToCapitals(_newWorldName) != Engine::ToCapitals(name)) {
    // A refused name ends the routine before the clock is held, so there is no pause to release on
    // this way out.
    if (!WorldHelper::CheckName(_newWorldName)) {
      SetShown("Name/Error", true);
      UIManager::Instance().ShowNotice(UIElement::WorldNameErrorVantor);
      _container.EntityLifeCycleSystem()->Start();
      co_return;
    }
    WorldSharing::RenameWorld(_container, game, _newWorldName);
  }
  // The clock is held until the upload has ended, also when this screen has gone by then.
  const auto pause = std::make_shared<Engine::Hold>(_container.VantorEvents()->Pause("the world is being shared"));
  // Runs when the upload has ended. The pause is released before the test for the panel, or the
  // clock would stay held after the player has left. A failure leaves the screen open and lets the
  // creatures move again.
  auto leave = [this, self = Root(), pause](bool success) {
    pause->Release();
    if (!self || !IsOpen()) return;
    if (!success) return _container.EntityLifeCycleSystem()->Start();
    UIManager::Instance().RaiseBackClicked();  // closes this screen
    UIManager::Instance().RaiseBackClicked();  // closes the menu below it
  };
  // The upload gets a copy made at this moment and not the GameData that the game goes on using.
  WorldSharing::Upload(_container, std::make_shared<GameData>(game.Copy()), true, leave);
}

}  // namespace Qel::Quarvo

#include "ui/menu/WorldPreviewPanel.h"

#include <stdexcept>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

namespace {

constexpr int CARD_PICTURE_WIDTH = 640;  // pixels, as it was taken

}  // namespace

void WorldPreviewPanel::OnCreate() {
  Bind("Picture", _screenImage);
  Engine::ObjectRef sign;
  Bind("Wait", sign);
  _spinner = sign->Add<Spinner>();
  OnClick("Play", [this] { PlayClicked(); });
  OnClick("Beside", [] { UIManager::Instance().RaiseBackClicked(); });
}

void WorldPreviewPanel::Open(PanelParams options) {
  _panelOptions = As<WorldPreviewPanelOptions>(options);
  if (!_panelOptions || !_panelOptions->GameData) throw std::invalid_argument("This card needs a world");
  Panel::Open(std::move(options));
  Init();
}

void WorldPreviewPanel::Init() {
  const WorldData& world = _panelOptions->GameData->WorldData;
  Engine::Ref<Engine::Label> name;
  Bind("Name", name);
  name->SetPlainText(PureWorldNameHelper::GetPureWorldName(world));
  SetShown("When", world.LastTimePlayed != 0);
  if (world.LastTimePlayed != 0) SetText("When", MenuWorlds::WhenPlayed(world.LastTimePlayed));

  _spinner->SetState(true);
  _spinner->Rotate();
  _downloadIconTask = MenuWorlds::LoadPicture(world.WorldId, CARD_PICTURE_WIDTH, [this](Engine::TexturePtr picture) {
    _spinner->SetState(false);
    _screenImage->SetTexture(picture);
    _screenImage->Object().SetActive(picture != nullptr);
  });
}

void WorldPreviewPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  _downloadIconTask.Cancel();
  _spinner->SetState(false);
  _screenImage->SetTexture(nullptr);
  _screenImage->Object().SetActive(false);
}

void WorldPreviewPanel::PlayClicked() { MenuWorlds::EnterSaved(_container, *_panelOptions->GameData); }

}  // namespace Qel::Quarvo

#include "ui/screens/NewWorldScreen.h"

#include "engine/assets/Resources.h"
#include "engine/base/Numbers.h"
#include "engine/gfx/Sprite.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "ui/UIManager.h"
#include "ui/screens/ScreenKeys.h"

namespace Qel::Quarvo {

using Engine::Ref;

namespace {

constexpr Engine::Color ON_GOLD = Engine::Rgba8{52, 34, 14, 255};

}  // namespace

void NewWorldScreen::OnMade() {
  auto listen = [this](const char* path, auto action) {
    Ref<Engine::Button> button;
    Engine::Bind(Root(), path, button);
    _buttons.push_back(button->Clicked.Subscribe(action));
    return button;
  };
  Engine::Bind(Root(), "Frame/List/Name", _name);
  Engine::Bind(Root(), "Frame/List/Seed", _seed);
  listen("Frame/List/Land/Endless", [this] { Choose(WorldType::Endless); });
  listen("Frame/List/Land/Flat", [this] { Choose(WorldType::Flat); });
  listen("Frame/List/Buttons/Back", [] { UIManager::Instance().RaiseBackClicked(); });
  Root()->Add<ScreenKeys>(*this)->SetMain(listen("Frame/List/Buttons/Create", [this] { Create(); }));
}

void NewWorldScreen::OnShow(const std::any&) {
  _proposal = _container.LocalizationController()->GetRandomWorldName();
  _name->SetSilently({});
  _name->SetPlaceholder(_proposal);
  _seed->SetSilently({});
  Root()->Child("Frame/Header")->Find<Engine::Label>()->SetText("@NewWorldHeader");
  Choose(WorldType::Endless);
}

void NewWorldScreen::OnShown() { _name->Focus(); }

void NewWorldScreen::Choose(KitloCore::WorldType type) {
  _type = type;
  for (const auto& [path, value] :
       {std::pair("Frame/List/Land/Endless", WorldType::Endless), std::pair("Frame/List/Land/Flat", WorldType::Flat)}) {
    const Engine::ObjectRef button = Root()->Child(path);
    const bool isChosen = value == type;
    button->Find<Engine::Image>()->SetPicture(
        Engine::Resources::Load<Engine::Sprite>(isChosen ? "Ui/ButtonGold" : "Ui/Button"));
    button->Find<Engine::Label>(true)->SetTint(isChosen ? ON_GOLD : Engine::WHITE);
  }
}

void NewWorldScreen::Create() {
  std::string name = _name->Text().empty() ? _proposal : _name->Text();
  if (!WorldHelper::CheckName(name)) {
    Root()->Child("Frame/Header")->Find<Engine::Label>()->SetText("@WorldNameError");
    return;
  }
  WorldEntry::Enter(_container, WorldEntry::MakeNew(_container, {.Name = name,
                                                                 .FallbackName = {},
                                                                 .GameType = GameType::Creative,
                                                                 .WorldType = _type,
                                                                 .Seed = Engine::ReadNumber<int64_t>(_seed->Text())}));
}

}  // namespace Qel::Quarvo

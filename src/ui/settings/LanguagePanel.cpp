#include "ui/settings/LanguagePanel.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/LocalizationController.h"

namespace Qel::Quarvo {

namespace {

// The text that holds its name, which is the same in all languages.
std::string NameOf(KitloCore::SystemLanguage language) {
  return language == KitloCore::SystemLanguage::Thai ? ToString(UIElement::Thailand) : KitloCore::ToString(language);
}

}  // namespace

void LanguagePanel::OnCreate() {
  Engine::ObjectRef grid;
  Bind("Grid", grid);
  const auto banner = Engine::Resources::Load<Engine::Template>("WorldObjects/Menu/LanguageBanner");
  for (KitloCore::SystemLanguage language : LocalizationController::AvailableLanguages()) {
    const Engine::ObjectRef shown = Engine::Instantiate(*banner, grid);
    Engine::Ref<Engine::Label> name;
    Engine::Ref<Engine::Image> flag;
    Engine::Bind(shown, "Name", name);
    Engine::Bind(shown, "Flag", flag);
    name->SetText("@" + NameOf(language));
    flag->SetPicture(Engine::Resources::Load<Engine::Sprite>("Flags/" + KitloCore::ToString(language)));
    const auto toggle = shown->Find<Engine::Toggle>();
    WhileThere(toggle->Changed.Subscribe([this, language](bool on) {
      if (on) _container.LocalizationController()->ChangeLanguage(language);
    }));
    _languageBanners[language] = toggle;
  }
}

void LanguagePanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  _languageBanners.at(_container.LocalizationController()->SystemLanguage())->SetSilently(true);
}

}  // namespace Qel::Quarvo

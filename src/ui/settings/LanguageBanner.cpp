/*
 * Makes a toggle stand for one language: turning it on changes the game's language, turning it off
 * does nothing. OnCreate must have run before SetLanguageData, which uses the toggle and the text
 * component found there.
 */
#include "ui/settings/LanguageBanner.h"

#include "engine/ui/Image.h"
#include "engine/ui/Ui.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

void LanguageBanner::OnCreate() {
  _toggle = Object().Find<Engine::Toggle>();
  _localization = Object().Add<ButtonLocalization>();
  _click = _toggle->Changed.Subscribe([this](bool on) {
    if (on) IServiceLocator::Instance->LocalizationController()->ChangeLanguage(Language);
  });
}

void LanguageBanner::SetLanguageData(KitloCore::SystemLanguage language, UIElement name, Engine::SpritePtr flag) {
  Language = language;
  _localization->SetUiElement(name);
  Engine::Ref<Engine::Image> picture;
  Engine::Bind(Engine::ObjectRef(&Object()), "Flag", picture);
  picture->SetPicture(std::move(flag));
  // Set silently, so marking the current language does not ask for a change of language.
  _toggle->SetSilently(language == IServiceLocator::Instance->LocalizationController()->SystemLanguage());
}

void LanguageBanner::ClickOnToggle() { _toggle->SetOn(!_toggle->IsOn()); }

}  // namespace Qel::Quarvo

/*
 * Fills the grid with one banner for each available language and does so anew at every opening.
 * The banners are borrowed from a pool: the list of loans holds them, and the map only finds them
 * by language for scripted play. Both are emptied together, so the map keeps no banner whose loan
 * has ended.
 */
#include "ui/settings/LanguagePanel.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "shell/UIElement.h"
#include "shell/localization/LocalizationController.h"

namespace Qel::Quarvo {

namespace {

// The id of the text with a language's own name, which is the same in all languages.
UIElement LocalizationMapping(KitloCore::SystemLanguage language) {
  // The one language whose text id differs from its own name; the others are matched by name, and
  // one without a match gets None.
  if (language == KitloCore::SystemLanguage::Thai) return UIElement::Thailand;
  return KitloCore::FromName<UIElement>(KitloCore::ToString(language)).value_or(UIElement::None);
}

}  // namespace

void LanguagePanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  Clear();
  for (const KitloCore::SystemLanguage language : LocalizationController::AvailableLanguages())
    _languageBanners[language] = InitBanner(language);
}

void LanguagePanel::Clear() {
  _languageBanners.clear();
  _borrowed.clear();
}

Engine::Ref<LanguageBanner> LanguagePanel::InitBanner(KitloCore::SystemLanguage language) {
  _borrowed.push_back(PooledBanner<LanguageBanner>::Take(_container, _grid));
  const Engine::Ref<LanguageBanner>& banner = _borrowed.back()->Get();
  banner->SetLanguageData(language, LocalizationMapping(language),
                          Engine::Resources::Load<Engine::Sprite>("Flags/" + KitloCore::ToString(language)));
  return banner;
}

}  // namespace Qel::Quarvo

// A language to choose, by its flag and its own name. On a toggle. Main thread.
#pragma once

#include "engine/gfx/Pointers.h"
#include "engine/ui/Toggle.h"
#include "kitlo/enums/SystemLanguage.h"
#include "render/objects/WorldObjectNames.h"
#include "ui/widgets/SmallControls.h"

namespace Qel::Quarvo {

class LanguageBanner : public Engine::Component {
 public:
  static constexpr MenuObject KIND = MenuObject::LanguageBanner;
  static constexpr const char* CONTAINER = "LanguageBannerContainer";

  KitloCore::SystemLanguage Language{};

  void SetLanguageData(KitloCore::SystemLanguage language, UIElement name, Engine::SpritePtr flag);
  void ClickOnToggle();
  bool IsOn() const { return _toggle->IsOn(); }

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<Engine::Toggle> _toggle;
  Engine::Ref<ButtonLocalization> _localization;
  Engine::Subscription _click;
};

}  // namespace Qel::Quarvo

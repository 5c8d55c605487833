// The languages that the game speaks, each with its flag and its own name. Choosing one changes every screen at once.
// Main thread.
#pragma once

#include <map>

#include "engine/ui/Toggle.h"
#include "kitlo/enums/SystemLanguage.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class LanguagePanel final : public Panel {
 public:
  using LanguageBanners = std::map<KitloCore::SystemLanguage, Engine::Ref<Engine::Toggle>>;

  static constexpr PanelType TYPE = PanelType::LanguagePanel;
  explicit LanguagePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;

  const LanguageBanners& GetLanguageBanners() const { return _languageBanners; }  // for scripted play

 protected:
  void OnCreate() override;

 private:
  IServiceLocator& _container;
  LanguageBanners _languageBanners;
};

}  // namespace Qel::Quarvo

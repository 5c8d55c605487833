// The languages that the game speaks, each with its flag and its own name. Choosing one changes every screen at once.
// Main thread.
#pragma once

#include <map>
#include <vector>

#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/settings/LanguageBanner.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

class IServiceLocator;

class LanguagePanel final : public Panel, public IPlayTestLanguagePanel {
 public:
  using LanguageBanners = std::map<KitloCore::SystemLanguage, Engine::Ref<LanguageBanner>>;

  static constexpr PanelType TYPE = PanelType::LanguagePanel;
  explicit LanguagePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;

  const LanguageBanners& GetLanguageBanners() const override { return _languageBanners; }  // for scripted play

 protected:
  void OnCreate() override { Bind("Grid", _grid); }

 private:
  void Clear();
  Engine::Ref<LanguageBanner> InitBanner(KitloCore::SystemLanguage language);

  IServiceLocator& _container;
  Engine::ObjectRef _grid;
  LanguageBanners _languageBanners;
  std::vector<Core::Pooled<PooledBanner<LanguageBanner>>> _borrowed;
};

}  // namespace Qel::Quarvo

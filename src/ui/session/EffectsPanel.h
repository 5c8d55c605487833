// All effects on the player's body, each with the time that is left. Main thread.
#pragma once

#include <vector>

#include "mechanics/potions/Potion.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class ProgressBar;

class EffectBanner final : public Engine::Component {
 public:
  const PotionPtr& Potion() const { return _potion; }     // null while it is hidden
  void Show(PotionPtr potion, Engine::SpritePtr sprite);  // without a sprite: that of its item
  void Hide();

  std::string GetDescription() const;
  static std::string GetTime(int64_t ticks);  // "1:03"

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Refresh();
  void UpdateDuration();

  PotionPtr _potion;
  Engine::Ref<ProgressBar> _progressBar;
};

class EffectsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::EffectsPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  void Open(PanelParams options) override;  // EffectsPanelOptions
  void Close(bool bySystemButton) override;

 private:
  void ShowBanner(const PotionPtr& potion);
  void HideBanner(const Potion& potion);
  void OnPotionEffectChanged(Potion& potion, bool active, int activeCount);
  void ShowWhetherEmpty() const;

  std::vector<Engine::Ref<EffectBanner>> _banners;  // used again, never destroyed
};

}  // namespace Qel::Quarvo

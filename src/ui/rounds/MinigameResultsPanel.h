// How a round has ended: the player's own place, then all others. Only its button leads on. Main thread.
#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "ui/framework/Panel.h"

namespace Qel::KitloCore {
// Declared only by name, which is enough here because this header uses the record through
// references and pointers; code that reads its fields needs the full definition.
struct PlayerResultData;
}
namespace Qel::Engine {
class Image;
}

namespace Qel::Quarvo {

class IServiceLocator;

// One row of the results. It declares no fields: data, place and whether the row is the player's
// own all come with Show.
class MinigameResultsPlayerBanner final : public Engine::Component {
 public:
  void Show(const KitloCore::PlayerResultData& data, int position, bool isPlayer);
};

class MinigameResultsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::MinigameResultsPanel;
  // Keeps a reference, so the container must outlive the panel.
  explicit MinigameResultsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  bool SystemBackButtonEnabled() const override { return false; }
  std::string TextForSocialSharing() const override;
  bool ComesByItself() const override { return true; }
  void Open(PanelParams options) override;  // MinigameResultsPanelOptions

  // Both colour methods are static: their result can't depend on a panel's fields, and they can be
  // called without a panel.
  static Engine::Rgba8 GetCupColor(int place);
  static Engine::Rgba8 GetStripColor(int place, bool winner);

 protected:
  void OnCreate() override;

 private:
  void ShowOwn(const KitloCore::PlayerResultData* own, int place);  // null: he is not among them

  IServiceLocator& _container;
  Engine::ObjectRef _grid;
  Engine::Ref<Engine::Image> _background, _leftStrip, _rightStrip, _cup;
  std::vector<Engine::Ref<MinigameResultsPlayerBanner>> _playerBanners;
};

}  // namespace Qel::Quarvo

// The mini-games, each with a picture. Which ones are played now is the service's to say; until it has answered those
// are shown that usually are. Main thread.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/base/Color.h"
#include "engine/ui/Button.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/menu/MenuOptions.h"
#include "ui/widgets/InfiniteGridAdapter.h"

namespace Qel::Quarvo {

class IServiceLocator;
namespace Analytics {
// Declaring the enum is enough to hold it by value, because an enum class has int as its
// underlying type unless told otherwise. The values themselves need the full header.
enum class MainButtons;
}

// How each game is shown, in their order.
struct MinigameModeBannersProperties {
  // One row of the table. The text and picture are kept as keys and are resolved when a banner is
  // set up.
  struct Property {
    KitloCore::SharedWorldSortType Type;
    const char* PreviewSprite;
    UIElement ButtonLocalization;
    Engine::Rgba8 ButtonColor;
    Analytics::MainButtons AnalyticsType;
    // Counts until the service has answered, and for good if the request fails.
    bool EnabledByDefault;
  };
  static std::span<const Property> Properties();
};

// What the grid keeps for an item: the type as the key into the table, and the button to report
// when it is pressed.
struct MinigameModeData {
  KitloCore::SharedWorldSortType GameType = KitloCore::SharedWorldSortType::None;
  Analytics::MainButtons AnalyticsType{};
};

class MinigameModeBanner : public Engine::Component, public IPlayTestMinigameModeBanner {
 public:
  void Init(const MinigameModeData& data, const MinigameModeBannersProperties::Property& property);
  // There is nothing to give back, as the next Init overwrites the look. The panel calls it before
  // each Init and when the grid lets a banner go.
  void Dispose() {}

  // For scripted play.
  KitloCore::SharedWorldSortType Type() const override { return _data.GameType; }
  // Takes the same way as a player's press, including the analytics. OnCreate must have bound the
  // button.
  void Click() override { _button->Press(); }

 protected:
  void OnCreate() override;

 private:
  MinigameModeData _data;
  Engine::Ref<Engine::Button> _button;
  // Kept with the banner because the handler uses `this`.
  Engine::Subscription _click;
};

class MinigameModePanel final : public Panel, public IPlayTestMiniGameModePanel {
 public:
  enum class GridOrientation { Horizontal, Vertical };  // the direction in which it scrolls

  static constexpr PanelType TYPE = PanelType::MinigameModePanel;
  explicit MinigameModePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }
  void Open(PanelParams options) override;

  // Open calls this each time, so the screen scrolls sideways unless UpdateLayoutByOrientation is
  // called afterwards.
  void ApplyGridOrientation() { UpdateLayoutByOrientation(GridOrientation::Horizontal); }
  void UpdateLayoutByOrientation(GridOrientation orientation);

  // Rebuilt on opening and again with the service's answer; changes made from outside are lost
  // then.
  std::vector<MinigameModeData> AvailableModes;  // that are shown, in their order

  // For scripted play.
  void ClickSnowBallFight() override { Click(KitloCore::SharedWorldSortType::SnowballFight); }
  void ClickEggWars() override { Click(KitloCore::SharedWorldSortType::EggWars); }
  void ClickBedWars() override { Click(KitloCore::SharedWorldSortType::BedWars); }
  void ClickSkyWars() override { Click(KitloCore::SharedWorldSortType::SkyWars); }

 protected:
  void OnCreate() override;

 private:
  using MinigameModeGrid = InfiniteGridAdapter<MinigameModeData, MinigameModeBanner>;
  using Property = MinigameModeBannersProperties::Property;

  // The scrollbar is the name of a part in the layout and must go with the direction in Layout.
  struct GridPreset {
    const char* Scrollbar;
    Engine::GridParams Layout;
  };
  // Shared by all instances and constant, so `_preset` can point at them without owning anything.
  static const GridPreset _horizontalGridParams, _verticalGridParams;

  static void BannerUpdatedCallback(const MinigameModeGrid::Holder& holder, const MinigameModeData& data, int order);
  static void BannerDisposedCallback(const MinigameModeGrid::Holder& holder) { holder.Banner->Dispose(); }
  void RequestRemoteAvailableModes();
  void UpdateAvailableModes(const std::function<bool(const Property&)>& isWanted);
  void Click(KitloCore::SharedWorldSortType type);

  IServiceLocator& _container;
  MinigameModeGrid _grid;
  // Null until the first opening. Remembers which scrollbar has to be hidden at the next change.
  const GridPreset* _preset = nullptr;  // that the grid has now
};

}  // namespace Qel::Quarvo

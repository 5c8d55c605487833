/*
 * Shows the mini-games as banners in a scrolling grid and opens the shared worlds of the one that
 * is pressed. One table holds the look, order and default state of each game. Open fills the grid
 * from the defaults at once and then asks the service, whose answer filters the same table again.
 * The grid's items carry just the type and the analytics button; when a banner is bound, the rest
 * is looked up in the table by type.
 */
#include "ui/menu/MinigameModePanel.h"

#include <algorithm>

#include "engine/gfx/Sprite.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IRestApiClient.h"
#include "ui/menu/MultiplayerModePanel.h"
#include "ui/widgets/ColoursDatabase.h"

namespace Qel::Quarvo {

using Analytics::MainButtons;

std::span<const MinigameModeBannersProperties::Property> MinigameModeBannersProperties::Properties() {
  using enum KitloCore::SharedWorldSortType;
  // The order of rows is the order on screen. The array is static, so the returned span stays
  // valid after the call. A new game needs a row here and a case in RequestRemoteAvailableModes.
  static constexpr Property PROPERTIES[] = {
      {SnowballFight,
       "Art/Menu/Garden",
       UIElement::SnowballFightHeader,
       {79, 127, 184, 255},
       MainButtons::SnowBallFight,
       true},
      {EggWars, "Art/Menu/Islands", UIElement::EggWarsHeader, {192, 122, 34, 255}, MainButtons::EggWars, true},
      {BedWars, "Art/Menu/Castles", UIElement::BedWarsHeader, {47, 111, 96, 255}, MainButtons::BedWars, true},
      {SkyWars, "Art/Menu/Ruins", UIElement::SkyWarsHeader, {75, 31, 115, 255}, MainButtons::SkyWars, true},
  };
  return PROPERTIES;
}

// --- A banner

void MinigameModeBanner::OnCreate() {
  Engine::Bind(Engine::ObjectRef(&Object()), "Card", _button);
  _click = _button->Clicked.Subscribe([this] {
    // The copy keeps both values usable to the end, even if opening the worlds gives this banner
    // other data or takes it away.
    const MinigameModeData data = _data;
    MultiplayerModePanel::OnWorldsClicked(GameMode::Multiplayer, data.GameType);
    IServiceLocator::Instance->AnalyticsReporter()->SendButtonType(data.AnalyticsType);
  });
}

// A banner can be bound to one game after another, so everything that differs between games must
// be set here, or it would keep the look of the one before.
void MinigameModeBanner::Init(const MinigameModeData& data, const MinigameModeBannersProperties::Property& property) {
  _data = data;
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Image> picture, frame, button;
  Engine::Ref<Engine::Label> name;
  Engine::Bind(self, "Picture", picture);
  Engine::Bind(self, "Frame", frame);
  Engine::Bind(self, "ModeButton", button);
  Engine::Bind(self, "Text", name);
  frame->SetTint(IServiceLocator::Instance->ColoursDatabase()->Get(ColourType::BigBannerFrame));
  button->SetTint(property.ButtonColor);
  picture->SetPicture(Engine::Resources::Load<Engine::Sprite>(property.PreviewSprite));
  name->SetText("@" + ToString(property.ButtonLocalization));
}

// --- The screen

const MinigameModePanel::GridPreset MinigameModePanel::_horizontalGridParams{
    "HorizontalScrollbar", {.IsHorizontal = true, .Gravity = 0.5f, .Spacing = {16, 0}, .CellsPerGroup = 1}};
// Sets no direction and no cells per group, so those keep the defaults of GridParams.
const MinigameModePanel::GridPreset MinigameModePanel::_verticalGridParams{"VerticalScrollbar",
                                                                           {.Gravity = 0.5f, .Spacing = {16, 16}}};

void MinigameModePanel::OnCreate() {
  Engine::Ref<Engine::RecyclingGrid> grid;
  Bind("Grid", grid);
  _grid.Bind(grid, "UI/MinigameModeBanner");
  WhileThere(_grid.BannerUpdated.Subscribe(&BannerUpdatedCallback));
  WhileThere(_grid.BannerDisposed.Subscribe(&BannerDisposedCallback));
}

void MinigameModePanel::BannerUpdatedCallback(const MinigameModeGrid::Holder& holder, const MinigameModeData& data,
                                              int) {
  const auto properties = MinigameModeBannersProperties::Properties();
  holder.Banner->Dispose();
  // The search result is used without a test, so the type must be in the table. That holds because
  // UpdateAvailableModes takes the items from the same table.
  holder.Banner->Init(data, *std::ranges::find(properties, data.GameType, &Property::Type));
}

void MinigameModePanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  // The layout is set before the items come, and the default list before the request, so that the
  // answer has the last word.
  ApplyGridOrientation();
  UpdateAvailableModes([](const Property& game) { return game.EnabledByDefault; });
  RequestRemoteAvailableModes();
}

void MinigameModePanel::UpdateLayoutByOrientation(GridOrientation orientation) {
  // Null at the first opening, when there is no earlier scrollbar to hide. Hiding the old one
  // before showing the new also works when both are the same.
  if (_preset) SetShown(_preset->Scrollbar, false);
  _preset = orientation == GridOrientation::Horizontal ? &_horizontalGridParams : &_verticalGridParams;
  SetShown(_preset->Scrollbar, true);
  _grid.Grid()->SetParams(_preset->Layout);
}

void MinigameModePanel::RequestRemoteAvailableModes() {
  // On an error nothing happens, and the default games stay on screen.
  _container.RestApiClient()->RequestMultiplayerVisibility(
      [this, self = Root()](int64_t, const MultiplayerVisibilityViewModel& answer) {
        if (!self || !IsOpen()) return;
        UpdateAvailableModes([&](const Property& game) {
          switch (game.Type) {
            case SharedWorldSortType::SnowballFight:
              return answer.SnowballFightEnabled;
            case SharedWorldSortType::EggWars:
              return answer.EggWarsEnabled;
            case SharedWorldSortType::BedWars:
              return answer.BedWarsEnabled;
            case SharedWorldSortType::SkyWars:
              return answer.SkyWarsEnabled;
            // A game without a case vanishes as soon as the service answers, even if it is on by
            // default.
            default:
              return false;
          }
        });
      },
      [](int64_t, const ErrorViewModel&) {});
}

void MinigameModePanel::UpdateAvailableModes(const std::function<bool(const Property&)>& isWanted) {
  // Starting empty makes the answer replace the defaults rather than add to them. If just EggWars
  // and SkyWars are enabled, four entries become two, still in the table's order.
  AvailableModes.clear();
  for (const Property& game : MinigameModeBannersProperties::Properties())
    if (isWanted(game)) AvailableModes.push_back({game.Type, game.AnalyticsType});
  _grid.Init();
  _grid.AddItems(AvailableModes);
}

void MinigameModePanel::Click(SharedWorldSortType type) {
  // Looks at the banners now in view; for a game that is scrolled away or not offered, nothing is
  // pressed.
  for (const MinigameModeGrid::Holder& holder : _grid.GetVisibleHolders())
    if (holder.Banner->Type() == type) return holder.Banner->Click();
}

}  // namespace Qel::Quarvo

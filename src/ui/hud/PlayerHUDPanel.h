// The screen that lies over the world while the player plays: it binds him to the bars, controls and buttons, which
// follow what happens by themselves, and places the parts that slide. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/blueprints/BlueprintsProgressPanel.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/hud/CompassViewer.h"
#include "ui/hud/ControlsPanel.h"
#include "ui/hud/HudCompany.h"
#include "ui/hud/Pickers.h"
#include "ui/hud/PlayerFocus.h"
#include "ui/hud/SeasonEventsTradeButton.h"
#include "ui/hud/SlidingGroup.h"
#include "ui/hud/StatsPanel.h"

namespace Qel::Engine {
class Image;
class Toggle;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class Horse;
class IServiceLocator;
class IVehicle;
class PositionMarkersViewManager;
class QuestButton;
enum class BuildMode : int32_t;

class PlayerHUDPanel final : public Panel, public IPlayTestPlayerHUDPanel {
 public:
  static constexpr PanelType TYPE = PanelType::PlayerHUDPanel;
  explicit PlayerHUDPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Empty; }
  bool PlayerCanMoveWhileOpen() const override { return true; }

  void Open(PanelParams options) override;  // PlayerHUDPanelOptions
  void Close(bool bySystemButton) override;
  void OpenInnerPanels() override {}  // each inner panel opens when it is wanted
  void AdjustForScreen() override;
  bool OnSystemBack() override;  // drops a line or box that was begun

  ControlsPanel& Controls() const { return *_controls; }

  // For scripted play: as touches do.
  IPlayTestPlayerStatsPanel& Stats() const override;
  IPlayTestPlayerHUDBuildPanel& BuildModePanel() const override;
  IPlayTestBlueprintsProgressPanel& BlueprintsProgress() const override;
  IPlayTestPlayerHUDWeatherPanel& WeatherPanel() const override;
  IPlayTestPlayerHUDQuestJournalButton& QuestJournalButton() const override;
  IPlayTestFreeCoinsButton& FreeCoinsButton() const override;
  void ClickMove(Engine::Vec3 direction, bool state) override;
  void UseJoystick(bool state) override;
  void ClickJump() override;
  void ClickFlyUp(bool state) override { Press(MoveButton::Up, state); }
  void ClickFlyDown(bool state) override { Press(MoveButton::Down, state); }
  void ToggleSneaking() override;
  void ToggleRightPanel(bool state) override;
  void ToggleCompass(bool state) override;
  void Click(std::string_view button) const override;  // "Menu", "Map" and so on, see HudButtons

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  using Toggle = Engine::Ref<Engine::Toggle>;

  void BindPlayer();
  void Press(MoveButton button, bool state) const;
  void CheckButtons();
  void CheckCrosshair();
  void ShowMode();
  void ShowKeys();  // on the buttons, unless fingers are in use
  void ShowHotbar();
  bool IsViewOnQuadCopter() const;
  void FollowQuadCopters();
  void ShowQuadCopters();
  void OnVehicleChanged(IVehicle* before, IVehicle* now);
  void OnSaddleChanged(Horse&, bool isSaddled) { ShowJumpBar(isSaddled); }
  void OnJumpCharged(Horse&, float strength);
  void ShowJumpBar(bool show);  // shows it empty
  void FollowDigging();
  void OnActionButton(ActionButtonPanelOptions& action);
  void PlaceTopRight();
  void TurnArrow();
  void OnStateToggled(bool state);
  void PlaceCompass();
  void OnCompassToggled(bool state);
  void OpenPlans() const;
  Engine::Routine Watch();

  IServiceLocator& _container;
  IClientPlayerController* _player = nullptr;
  Engine::Ref<StatsPanel> _stats;
  Engine::Ref<ControlsPanel> _controls;
  Engine::Ref<CompassViewer> _compass;
  Engine::Ref<HudCompany> _company;
  Engine::Ref<PlayerFocus> _focus;
  Engine::Ref<SeasonEventsTradeButton> _season;
  Engine::Ref<BlueprintsProgressPanel> _progress;
  Engine::Ref<QuestButton> _quests;
  Engine::Ref<PositionMarkersViewManager> _markers;
  Engine::Ref<Quarvo::BuildModePanel> _buildMode;
  Engine::Ref<Quarvo::WeatherPanel> _weather;
  Engine::Ref<SlidingGroup> _topRight, _topCenter;
  Engine::Ref<Engine::Image> _crosshair, _modeSign;
  BuildMode _mode{};  // the build mode whose icon is shown
  Toggle _stateToggle, _compassToggle;
  Engine::Vec2 _stateStart{0};  // place of the group at the upper right in the template
  Engine::Ref<Engine::Image> _jumpStrength;
  Core::Subscriptions _horse;  // events of the horse that he rides
  Core::Subscriptions _world;  // while the screen is open
};

}  // namespace Qel::Quarvo

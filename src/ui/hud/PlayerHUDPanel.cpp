/*
 * Runs the main HUD: it builds its parts from the template, ties them to the player while open,
 * and keeps buttons, hotbar, crosshair and compass in step with the game. OnCreate binds the parts
 * once; Open takes the player, subscribes to signals of the player, the settings and the world,
 * and starts Watch, which checks the crosshair and the keys frame by frame. Signals lead to a few
 * methods that work out the state afresh, above all CheckButtons, PlaceTopRight and ShowHotbar, so
 * these do not depend on what a signal carried.
 */
#include "ui/hud/PlayerHUDPanel.h"

#include <stdexcept>

#include "building/BuildManager.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Toggle.h"
#include "entities/effects/IEffectManager.h"
#include "entities/species/tame/Horse.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "kitlo/records/PlayerData.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "player/stats/IPlayerStats.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "simulation/seasons/SeasonEventsController.h"
#include "simulation/weather/WeatherController.h"
#include "ui/chat/Chat.h"
#include "ui/developer/DeveloperFigures.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/HudButtons.h"
#include "ui/markers/PositionMarkersViewManager.h"
#include "ui/online/FreeCoinsButton.h"
#include "ui/quests/QuestButton.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec2;
namespace Input = Engine::Input;

namespace {

constexpr Vec2 RIGHT_TOP_OFFSET{-20, -20}, CENTER_TOP_OFFSET{0, -20};
constexpr float TOP_RIGHT_SPEED = 1.2f;

}  // namespace

void PlayerHUDPanel::OnCreate() {
  // The hotbar, the action button and the quadcopter preview must stay in this list: FindInner's
  // result for them is used further down without a test for null.
  for (const PanelType inner :
       {PanelType::HotbarPanel, PanelType::ActionButtonPanel, PanelType::TeamsPanel, PanelType::DamagePanel,
        PanelType::MinigameResurrectPanel, PanelType::MinigameStatsPanel, PanelType::MiniChatPanel,
        PanelType::QuadCopterPreviewPanel, PanelType::SetupMinigamePanel})
    InnerPanels.emplace_back(inner, InnerPanelContainer());

  // The template must have these parts, since components are added to them below without a check.
  // Parts that a template may lack are looked up with FindPart and tested.
  Engine::ObjectRef stats, controls, compass, topLeft, topRight, topCenter, buildMode, weather, season;
  Bind("Stats", stats);
  Bind("Controls", controls);
  Bind("Compass", compass);
  Bind("BuildMode", buildMode);
  Bind("Weather", weather);
  Bind("SeasonTrade", season);
  Bind("TopLeft", topLeft);
  Bind("TopRight", topRight);
  Bind("TopCenter", topCenter);
  Bind("Crosshair", _crosshair);
  Bind("Crosshair/Mode", _modeSign);
  Bind("HorseJump/Fill", _jumpStrength);
  Bind("StateToggle", _stateToggle);
  Bind("CompassToggle", _compassToggle);
  _stats = stats->Add<StatsPanel>();
  _controls = controls->Add<ControlsPanel>(_container);
  _compass = compass->Add<CompassViewer>(_container);
  _company = topLeft->Add<HudCompany>(_container);
  _buildMode = buildMode->Add<Quarvo::BuildModePanel>(_container);
  _weather = weather->Add<Quarvo::WeatherPanel>(_container);
  _season = season->Add<SeasonEventsTradeButton>(_container);
  _focus = _crosshair->Object().Add<PlayerFocus>();
  _topRight = topRight->Add<SlidingGroup>();
  _topRight->Speed = TOP_RIGHT_SPEED;
  _topCenter = topCenter->Add<SlidingGroup>();
  // The folded place is read once, before anything moves the group. PlaceTopRight adds its offset
  // to this value, so reading it again later would add the offset twice.
  _stateStart = Engine::RectNode::Of(*topRight).AnchoredPosition();

  if (const Engine::ObjectRef progress = Engine::FindPart(Root(), "BlueprintsProgress"))
    _progress = progress->Add<BlueprintsProgressPanel>(_container);
  ShowDeveloperFigures(Root());
  if (const Engine::ObjectRef markers = Engine::FindPart(Root(), "Markers"))
    _markers = markers->Add<PositionMarkersViewManager>();
  const GameData& game = *_container.GameData();
  const bool isAlone = game.WorldData.MultiplayerType == MultiplayerType::None;
  // One of the two is added whatever the mode, so the calls to _quests elsewhere need not ask
  // whether this world has quests.
  if (const Engine::ObjectRef quests = Engine::FindPart(Root(), "Quests")) {
    if (isAlone && game.IsSurvival() && !game.WorldData.SharedInfo.IsShared())
      _quests = quests->Add<QuestButton>();
    else
      _quests = quests->Add<QuestButtonDummy>();
  }
  for (const HudButton& button : HudButtons()) {
    // The reference to the row may be kept, as the table is static. The player is read at the
    // click, not here, because no HUD has been opened yet; without a player the screen gets no
    // options.
    const auto options = [this, &button] { return button.Options && _player ? button.Options(*_player) : nullptr; };
    OnClickShow(button.Node, button.Screen, options);
  }
  WhileThere(_stateToggle->Changed.Subscribe([this](bool state) { OnStateToggled(state); }));
  SetShown("CompassToggle", !_company->IsRound());
  // In a round the compass starts switched off. This is set silently and before the subscription
  // below, so the player's saved choice is not overwritten by it.
  _compassToggle->SetSilently(!_company->IsRound() && PrefsManager::I().ShowCompass.Get());
  WhileThere(_compassToggle->Changed.Subscribe([this](bool state) { OnCompassToggled(state); }));
  OnClick("HideCompass", [this] { _compassToggle->SetOn(false); });
  OnClick("CancelBuilding", [this] {
    if (_player && _player->SpecialBuildManager()) _player->SpecialBuildManager()->CancelBuilding();
  });
  // In games with others the buttons at the upper right stay unfolded, and the camera has a button of its own.
  if (!isAlone) _stateToggle->SetSilently(true);
  OnClick("CameraView", [this] {
    IGameSettings& settings = *_container.GameSettings();
    // Steps through the three views and round again: 0, 1, 2, then (2 + 1) % 3 = 0.
    settings.SetCamType((settings.CamType() + 1) % 3);
  });
}

void PlayerHUDPanel::OnDestroy() {
  if (_stats) _stats->Forget();
  if (_controls) _controls->Forget();
}

// --- Opening

void PlayerHUDPanel::Open(PanelParams options) {
  const auto hud = As<PlayerHUDPanelOptions>(options);
  // Thrown before the base class opens, so a wrong call leaves the panel as it was.
  if (!hud) throw std::invalid_argument("The HUD needs its player");
  Panel::Open(std::move(options));
  _player = hud->Player;
  // The options may carry no player. Then the parts that need one stay unbound, and CheckButtons
  // hides the buttons that have a condition.
  if (_player) BindPlayer();
  FollowQuadCopters();
  PlaceTopRight();
  PlaceCompass();
  ShowKeys();
  WhileOpen(Input::DeviceChanged.Subscribe([this](Engine::InputDevice) { ShowKeys(); }));
  WhileOpen(_container.EventManager()->GameRulesChanged.Subscribe([this] { PlaceTopRight(); }));
  // Building the world can change what the conditions of the buttons read, so the group is placed
  // anew when it is done.
  if (IWorld* world = _container.World()) _world.Add<&PlayerHUDPanel::PlaceTopRight>(world->WorldBuilded, this);
  StartRoutine(Watch());
}

void PlayerHUDPanel::BindPlayer() {
  _controls->Open(*_player);
  ShowHotbar();  // after the controls, beside which it has to fit
  // A round hides the survival figures even where the game data says survival; HudCompany shows
  // the round's own panels instead.
  const bool isSurvival = !_company->IsRound() && _container.GameData()->IsSurvival();
  _stats->Object().SetActive(isSurvival && _player->PlayerStats());
  if (isSurvival) _stats->Open(_player->PlayerStats());
  if (!_company->IsRound()) _compass->Model().Init(_player);
  _markers->Init(_container, *_player);
  if (QuestsJournal* journal = isSurvival ? _player->QuestsJournal() : nullptr) _quests->Init(*journal);
  _company->Open(*_player);
  WhileOpen(_container.GameSettings()->OnChatStatusChange.Subscribe([this] {
    CheckButtons();
    _company->OnChatStatusChange();
  }));
  FollowDigging();
  if (SpecialBuildManager* shapes = _player->SpecialBuildManager()) {
    // The signal tells only of later changes, so the present state is shown right after
    // subscribing. A building begun before the HUD opened thus has its cancel button too.
    WhileOpen(shapes->FirstPointSet.Subscribe([this](bool hasStart) { SetShown("CancelBuilding", hasStart); }));
    SetShown("CancelBuilding", shapes->IsFirstPointSet());
  }
  _season->Init(*_player);
  // The seasons may become ready after the HUD has opened; the trade button is then set up a
  // second time with the same player.
  if (SeasonEventsController* seasons = _container.SeasonEvents())
    WhileOpen(seasons->Initialized.Subscribe([this](KitloCore::SeasonEventType) { _season->Init(*_player); }));

  WhileOpen(_player->DeceasedChanged.Subscribe([this](bool) { ShowHotbar(); }));
  WhileOpen(_player->DimensionChanged.Subscribe([this](DimensionType) { CheckButtons(); }));
  WhileOpen(_player->ActionButtonStateChanged.Subscribe(
      [this](ActionButtonPanelOptions& action) { OnActionButton(action); }));
  // An action that was already on offer when the HUD opened sends no new signal, so it is fetched
  // here.
  if (ActionButtonPanelOptions* action = _player->ActionButtonPanelOptions()) OnActionButton(*action);
  PlayerMob* body = _player->PlayerMob();
  // What follows needs a body. Anything that must also work without one belongs above this line.
  if (!body) return;
  WhileOpen(body->VehicleChanged.Subscribe([this](IVehicle* before, IVehicle* now) { OnVehicleChanged(before, now); }));
  // Runs the handler once for the present vehicle. With none it still has work to do: it hides the
  // jump bar and checks the sneak control.
  OnVehicleChanged(nullptr, body->Vehicle());
  if (body->Effects())
    WhileOpen(body->Effects()->PotionEffectChanged.Subscribe([this](Potion&, bool, int) { CheckButtons(); }));
}

void PlayerHUDPanel::FollowDigging() {
  _focus->ForceStopDig();
  BuildManager* building = _player->BuildManager();
  // In creative play nothing is subscribed, so the bar stays hidden as ForceStopDig has left it.
  if (!building || _container.GameData()->IsCreative()) return;
  WhileOpen(building->OnDigStart.Subscribe([this](float duration) {
    // The setting is read at the start of a dig, so a change takes effect with the next block and
    // needs no signal.
    if (_container.GameSettings()->BlockDestructionIndicator())
      _focus->StartDig(duration, _player->InputController()->PointerPosition());
  }));
  WhileOpen(building->OnDigStop.Subscribe([this] { _focus->StopDig(); }));
  // Death takes the bar away at once, while an ordinary stop lets it fade.
  if (IPlayerStats* stats = _player->PlayerStats())
    WhileOpen(stats->PlayerDied.Subscribe([this](DamageType) { _focus->ForceStopDig(); }));
}

void PlayerHUDPanel::Close(bool bySystemButton) {
  // A second call must not close the parts again, so only an open HUD goes on.
  if (!IsOpen()) return;
  // Whoever draws a bow lets it sink.
  if (_player && _player->PlayerMob()) _player->StopShooting();
  // These two lists are not tied to the panel by WhileOpen and have to be emptied by hand. Left
  // alone, they would still call into the closed HUD, and the next Open would add to _world again.
  _horse.Clear();
  _world.Clear();
  _focus->ForceStopDig();
  _topRight->Stop();
  _topCenter->Stop();
  _season->Forget();
  _company->Close(bySystemButton);
  _quests->Dispose();
  _markers->Dispose();
  Panel::Close(bySystemButton);
}

void PlayerHUDPanel::AdjustForScreen() {
  Panel::AdjustForScreen();
  _controls->ShiftControls();
  const float banner = UIManager::Instance().BannerSizeInCanvasPixels();
  Engine::RectNode& crosshair = Engine::RectNode::Of(_crosshair->Object());
  // Only the height changes; a banner of 100 units gives y = 50.
  crosshair.SetAnchoredPosition({crosshair.AnchoredPosition().x, banner / 2});  // the middle of the whole screen
}

bool PlayerHUDPanel::OnSystemBack() {
  SpecialBuildManager* shapes = _player ? _player->SpecialBuildManager() : nullptr;
  // True is returned only if there was a begun shape to drop. Otherwise nothing is done here and
  // false goes back to the caller.
  if (!shapes || !shapes->IsFirstPointSet()) return false;
  shapes->CancelBuilding();
  return true;
}

// --- The hotbar

void PlayerHUDPanel::ShowHotbar() {
  const InnerPanelContainer* hotbar = FindInner(PanelType::HotbarPanel);
  // The hotbar is for a living player who sees through their own eyes. Death, a switch of view and
  // the opening of the HUD all lead here, and the full condition is tested afresh. Its panel may
  // not have been made yet, so closing tests for null.
  if (_player->Hotbar() && !_player->Deceased() && !IsViewOnQuadCopter())
    UIManager::Instance().Show(PanelType::HotbarPanel, Options());
  else if (hotbar->Panel)
    hotbar->Panel->Close(false);
}

// --- Quadcopters

bool PlayerHUDPanel::IsViewOnQuadCopter() const {
  const QuadCoptersManager* copters = _container.QuadCoptersManager();
  return copters && copters->IsViewOnQuadCopter();
}

void PlayerHUDPanel::FollowQuadCopters() {
  QuadCoptersManager* copters = _container.QuadCoptersManager();
  if (!copters) return;
  WhileOpen(copters->ViewportChanged.Subscribe([this] { ShowQuadCopters(); }));
  // One handler serves both directions, because ShowHotbar asks for the current view itself.
  const auto onSwitch = [this] {
    ShowHotbar();
    _controls->CheckFly();
  };
  WhileOpen(copters->SwitchedToPlayer.Subscribe(onSwitch));
  WhileOpen(copters->SwitchedToQuadCopter.Subscribe(onSwitch));
  ShowQuadCopters();
}

void PlayerHUDPanel::ShowQuadCopters() {
  const Panel* preview = FindInner(PanelType::QuadCopterPreviewPanel)->Panel;
  // The preview is there as long as at least one quadcopter exists. It is shown or closed only
  // where wish and state differ, since this also runs on changes that leave the number as it was.
  const bool isWanted = _container.QuadCoptersManager()->InstancesCount() > 0, isOpen = preview && preview->IsOpen();
  if (isWanted && !isOpen) UIManager::Instance().Show(PanelType::QuadCopterPreviewPanel);
  if (!isWanted && isOpen) FindInner(PanelType::QuadCopterPreviewPanel)->Panel->Close(false);
  // Seen from a quadcopter, the buttons are folded. In games with others, which have no switch to unfold them, they
  // come back with the player's own view.
  const bool isAway = IsViewOnQuadCopter(), isOut = _stateToggle->IsOn();
  const bool staysOut = _container.GameData()->WorldData.MultiplayerType != MultiplayerType::None;
  // Away and unfolded: fold. Back in a game with others and folded: unfold. Back in a game alone:
  // the buttons stay as they are, since the player has the switch. In the remaining cases the
  // state already fits.
  if (isAway ? isOut : staysOut && !isOut) {
    // Silently, because OnStateToggled would start a slide; here the group is to stand at its new
    // place at once. PlaceTopRight below does that, after running slides have been stopped.
    _stateToggle->SetSilently(!isAway);
    _topRight->Stop();
    _topCenter->Stop();
    TurnArrow();
  }
  PlaceTopRight();
}

void PlayerHUDPanel::OnVehicleChanged(IVehicle*, IVehicle* now) {
  // The horse left behind must no longer move the bar, so its signals go before the new vehicle is
  // looked at.
  _horse.Clear();
  // Gives null both for no vehicle and for one that is not a horse; either way the bar is hidden.
  auto* horse = dynamic_cast<Horse*>(now);
  if (horse) {
    _horse.Add<&PlayerHUDPanel::OnSaddleChanged>(horse->IsSaddledChanged, this);
    _horse.Add<&PlayerHUDPanel::OnJumpCharged>(horse->JumpStrengthChanged, this);
  }
  ShowJumpBar(horse && horse->IsSaddled());
  _controls->CheckSneak();
}

void PlayerHUDPanel::OnJumpCharged(Horse&, float strength) { _jumpStrength->SetFillAmount(strength); }

void PlayerHUDPanel::ShowJumpBar(bool show) {
  // Emptied also when it is shown, or the charge of the last jump would be seen on the next mount.
  _jumpStrength->SetFillAmount(0);
  SetShown("HorseJump", show);
}

void PlayerHUDPanel::OnActionButton(ActionButtonPanelOptions& action) {
  const InnerPanelContainer* container = FindInner(PanelType::ActionButtonPanel);
  // The button is described by the options: any element but None shows the panel with a copy of
  // them, and None closes it if it has been made.
  if (action.UIElement != UIElement::None)
    UIManager::Instance().Show(PanelType::ActionButtonPanel, ActionButtonPanelOptions(action));
  else if (container->Panel)
    container->Panel->Close(false);
}

void PlayerHUDPanel::CheckButtons() {
  const GameData& game = *_container.GameData();
  // A button whose screen is not registered is left untouched. One without a condition is shown;
  // one with a condition also needs a player, so without one it is hidden.
  for (const HudButton& button : HudButtons())
    if (UIManager::Instance().Has(button.Screen))
      SetShown(button.Node, !button.IsShown || (_player && button.IsShown(game, *_player)));
  const bool isOut = _stateToggle->IsOn(), isAlone = game.WorldData.MultiplayerType == MultiplayerType::None;
  // The three rows follow the switch as a whole, independently of the conditions of the single
  // buttons within them.
  for (const char* row : {"More", "Common", "Tools"}) SetShown(row, isOut);
  _quests->OnScreenAppearanceChanged(isAlone && game.IsSurvival());
  // The switch counts here as well, so a folded group takes the two pickers with it.
  _buildMode->Activate(isOut && isAlone && game.IsCreative() && _player && _player->SpecialBuildManager());
  const WeatherController* weather = _container.WeatherController();
  _weather->Activate(isOut && isAlone && weather && weather->CreativeMode() && !weather->IsWeatherDisabledOnDevice() &&
                     _player && _player->PlayerData().DimensionType == DimensionType::Upper);
}

// Shows the crosshair: while fingers play, where split controls aim; else as long as the pointer is captured.
void PlayerHUDPanel::CheckCrosshair() {
  const CameraController* camera = _player ? _player->Camera() : nullptr;
  // Without a camera the first-person case is assumed, so the crosshair does not depend on the
  // camera being there already.
  const CamType type = camera ? camera->CamType() : CamType::FPC;
  const bool isAimed = Input::ActiveDevice() == Engine::InputDevice::Touch
                           ? type == CamType::FPC &&
                                 (_container.GameSettings()->SplitControls() || (_player && _player->EnableCrosshair()))
                           : type != CamType::SC && Engine::Mouse::IsCaptured();
  _crosshair->SetEnabled(isAimed && !IsViewOnQuadCopter());
  ShowMode();
}

// Shows the sign of the build mode. Lines and boxes are built until the player goes back to single blocks, so the sign
// stays in sight.
void PlayerHUDPanel::ShowMode() {
  // Seen from a quadcopter the mode counts as single blocks. That hides the sign, and on return
  // the difference from _mode brings it back.
  const SpecialBuildManager* shapes = _player && !IsViewOnQuadCopter() ? _player->SpecialBuildManager() : nullptr;
  const BuildMode mode = shapes ? shapes->Mode() : BuildMode::SingleBlock;
  // This runs every frame through CheckCrosshair. The exchange stores the new mode and yields the
  // old one, so the picture is loaded only on a change: from Line to Rectangle it is loaded once,
  // and the next frame returns here.
  if (std::exchange(_mode, mode) == mode) return;
  _modeSign->Object().SetActive(mode != BuildMode::SingleBlock);
  if (mode != BuildMode::SingleBlock)
    _modeSign->SetPicture(
        Engine::Resources::Load<Engine::Sprite>(mode == BuildMode::Line ? "Ui/HudLine" : "Ui/HudRectangle"));
}

void PlayerHUDPanel::ShowKeys() {
  const auto show = [&](std::string_view node, std::string_view action) {
    const Engine::ObjectRef cap = Engine::FindPart(Engine::FindPart(Root(), node), "Key");
    if (!cap) return;
    const std::string key = KeyFor(action);
    // No key, as on touch devices or for an unbound action, hides the cap altogether instead of
    // leaving it empty.
    cap->SetActive(!key.empty());
    if (const auto label = cap->Find<Engine::Label>(true)) label->SetText(key);
  };
  // The table gives most of the caps. The backpack and the switch are not in it, as they open no
  // screen from there, and follow by name.
  for (const HudButton& button : HudButtons())
    if (!button.Action.empty()) show(button.Node, button.Action);
  show("Backpack", "Inventory");
  show("StateToggle", "HudFocus");  // while the pointer is captured, nobody can click the arrow
}

// Shows the building plans, or tells why there are none now.
void PlayerHUDPanel::OpenPlans() const {
  const GameData& game = *_container.GameData();
  // Outside creative play neither notice fits. The press then goes to Click, which ignores a
  // button that is hidden.
  if (game.IsCreative() && !RulesOf(game).MayUseBlueprints)
    UIManager::Instance().ShowNotice(UIElement::CannotBuildInSpectatorMode);
  else if (game.IsCreative() && _container.GameSettings()->GetPerformance() == DevicePerformance::ExtraLow)
    UIManager::Instance().ShowNotice(UIElement::BlueprintsNeedQuality);
  else
    Click("Blueprints");
}

Engine::Routine PlayerHUDPanel::Watch() {
  // The actions are looked up once, before the loop, and only their ids are used in each frame.
  const Engine::ActionId journal = Input::Action("Journal"), inventory = Input::Action("Inventory"),
                         map = Input::Action("Map"), chat = Input::Action("Chat"), plans = Input::Action("Blueprints");
  for (;;) {
    // Stands before the wait and the tests below: the crosshair is right as soon as the HUD opens,
    // and is still checked in frames in which the keys are ignored.
    CheckCrosshair();
    co_await Engine::NextFrame();                            // the press that has closed a screen opens none
    if (!Root()->Find<Engine::Canvas>()->Enabled) continue;  // keys press no hidden buttons
    if (!UIManager::Instance().DoKeysOpenScreens()) continue;
    if (Input::WentDown(inventory)) Click("Backpack");
    if (Input::WentDown(map)) Click("Map");
    // While the buttons of the HUD are chosen, the cross of a pad moves the mark.
    if (Input::ActiveDevice() == Engine::InputDevice::Pad && !UIManager::Instance().IsInGameplay()) continue;
    // Only the journal, the plans and the chat are held back from a pad in that state; the
    // backpack and the map, tested above, still open.
    if (Input::WentDown(journal)) Click("Quests");
    if (Input::WentDown(plans)) OpenPlans();
    if (Input::WentDown(chat)) OpenChat(_container);
  }
}

// --- The group at the upper right

void PlayerHUDPanel::PlaceTopRight() {
  // The order matters: the buttons shown decide the width of the group, RebuildNow brings the
  // layout up to date, and only then is the width read for the place.
  CheckButtons();
  // From a quadcopter only the menu is within reach.
  const bool isAway = IsViewOnQuadCopter();
  const bool isAlone = _container.GameData()->WorldData.MultiplayerType == MultiplayerType::None;
  SetShown("StateToggle", !isAway && isAlone);
  SetShown("CameraView", !isAway && !isAlone);
  Engine::RectNode& group = Engine::RectNode::Of(_topRight->Object());
  Engine::Ui::RebuildNow(group);
  // Unfolded, a group 300 units wide stands at (-300 - 20, -20) = (-320, -20). Folded, it stands
  // at its first position plus the same offset.
  _topRight->Place(RIGHT_TOP_OFFSET + (_stateToggle->IsOn() ? Vec2(-group.LocalRect().Width, 0) : _stateStart));
}

// Turns the arrow of the switch to where the group slides next.
void PlayerHUDPanel::TurnArrow() {
  if (const Engine::ObjectRef arrow = Engine::FindPart(Engine::ObjectRef(&_stateToggle->Object()), "Icon"))
    arrow->Pose.SetLocalEuler({0, 0, _stateToggle->IsOn() ? 180.0f : 0.0f});
}

void PlayerHUDPanel::OnStateToggled(bool state) {
  Engine::RectNode& group = Engine::RectNode::Of(_topRight->Object());
  TurnArrow();
  // Before unfolding, the rows are shown and measured, since the width below is where the slide
  // ends. Before folding they are left alone, so that they stay visible on the way; the
  // PlaceTopRight at the end of the slide hides them.
  if (state) PlaceTopRight();
  const Vec2 in = _stateStart + RIGHT_TOP_OFFSET, out = Vec2(-group.LocalRect().Width, 0) + RIGHT_TOP_OFFSET;
  _topRight->Slide(in, out, state, [this] { PlaceTopRight(); });
}

// --- The compass

void PlayerHUDPanel::PlaceCompass() {
  const bool isOn = _compassToggle->IsOn();
  const float height = Engine::RectNode::Of(_topCenter->Object()).LocalRect().Height;
  // Out of sight means moved up by its own height: a group 80 units high goes to y = 80.
  _topCenter->Place(isOn ? CENTER_TOP_OFFSET : Vec2(0, height));
  SetShown("HideCompass", isOn);
  _compass->Activate(isOn);
}

void PlayerHUDPanel::OnCompassToggled(bool state) {
  // Saved at each change, whether it comes from the switch, the hide button or a script.
  PrefsManager::I().ShowCompass.Set(state);
  const Vec2 hidden(0, Engine::RectNode::Of(_topCenter->Object()).LocalRect().Height);
  // Coming in, the compass must work before the slide starts. Going out, it stays until
  // PlaceCompass switches it off at the end, so it does not vanish halfway.
  if (state) {
    SetShown("HideCompass", true);
    _compass->Activate(true);
  }
  _topCenter->Slide(hidden, CENTER_TOP_OFFSET, state, [this] { PlaceCompass(); });
}

// --- Scripted play

IPlayTestPlayerStatsPanel& PlayerHUDPanel::Stats() const { return *_stats; }
IPlayTestBlueprintsProgressPanel& PlayerHUDPanel::BlueprintsProgress() const { return *_progress; }
IPlayTestPlayerHUDBuildPanel& PlayerHUDPanel::BuildModePanel() const { return *_buildMode; }
IPlayTestPlayerHUDWeatherPanel& PlayerHUDPanel::WeatherPanel() const { return *_weather; }
IPlayTestPlayerHUDQuestJournalButton& PlayerHUDPanel::QuestJournalButton() const { return *_quests; }
IPlayTestFreeCoinsButton& PlayerHUDPanel::FreeCoinsButton() const {
  return *Engine::FindPart(Root(), "FreeCoins")->Find<Quarvo::FreeCoinsButton>();
}
void PlayerHUDPanel::Press(MoveButton button, bool state) const {
  state ? _controls->ControlButtons()->RaiseDown(button) : _controls->ControlButtons()->RaiseUp(button);
}
void PlayerHUDPanel::ClickMove(Engine::Vec3 direction, bool state) {
  constexpr std::pair<Engine::Vec3, MoveButton> BUTTONS[] = {{{-1, 0, 0}, MoveButton::Left},
                                                             {{0, 0, 1}, MoveButton::Forward},
                                                             {{1, 0, 0}, MoveButton::Right},
                                                             {{0, 0, -1}, MoveButton::Back}};
  // The direction must equal one of the four unit vectors; a diagonal or a longer vector presses
  // nothing.
  for (const auto& [way, button] : BUTTONS)
    if (Engine::Same(way, direction)) Press(button, state);
}
// On pushes the stick fully forward, off brings it back to the middle.
void PlayerHUDPanel::UseJoystick(bool state) { _controls->ControlButtons()->SetStick({0, state ? 1.0f : 0.0f}); }
void PlayerHUDPanel::ClickJump() {
  _controls->ControlButtons()->RaiseJumpDown();
  _controls->ControlButtons()->RaiseJumpUp();
}
void PlayerHUDPanel::ToggleSneaking() { _controls->ControlButtons()->RaiseSneakClicked(); }
// SetOn, unlike SetSilently, lets the listeners run, so the script gets the same slide as a tap.
void PlayerHUDPanel::ToggleRightPanel(bool state) { _stateToggle->SetOn(state); }
void PlayerHUDPanel::ToggleCompass(bool state) { _compassToggle->SetOn(state); }

// Presses a button by its name in the template, for the keys and OpenPlans as well. A missing or
// hidden one is ignored, so the conditions in CheckButtons also decide which keys work.
void PlayerHUDPanel::Click(std::string_view name) const {
  const Engine::ObjectRef part = Engine::FindPart(Root(), name);
  const auto button = part ? part->Find<Engine::Button>() : nullptr;
  if (button && button->Object().IsActive()) button->Press();
}

}  // namespace Qel::Quarvo

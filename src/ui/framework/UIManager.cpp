/*
 * Decides which screen is open and hears the keys, and keeps the way back. Show gets a panel from
 * its factory, then places it in a host or makes it the active screen, with the one before noted
 * in _history; GoBack closes the active screen, and Reopen takes the last entry of that history or
 * else the main screen. _changes goes up when a screen becomes active or is closed as the active
 * one, so a call can tell that a panel has meanwhile shown another. Follow then passes the active
 * screen on to input, background and mark.
 */
#include "ui/framework/UIManager.h"

#include <algorithm>
#include <cassert>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/base/Log.h"
#include "engine/frame/Application.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/platform/Screen.h"
#include "engine/platform/ports/IRemoteConfig.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/RectNode.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/RemoteKeys.h"
#include "shell/ports/IInputController.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/Background.h"
#include "ui/framework/PointedName.h"
#include "ui/framework/ScreenKeys.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::ObjectRef;

static UIManager* instance = nullptr;

namespace {

// Sort orders of the layers, from the bottom up; the loading screen lies between the screens and the questions.
constexpr int SCREENS = 0, DIALOGS = 1100, NOTICES = 1200;
constexpr double LATE_KEY = 0.5;  // s in which a key may still be meant for a screen that was taken away
constexpr int MOST_CHANGES = 16;  // screens that one call may lead to: each may show another while it closes

ObjectRef AddLayer(const char* name, int order) {
  const ObjectRef layer = Engine::SceneObject::Create(name);
  // The layers outlive their scenes, so the destructor has to destroy them itself.
  layer->KeepAcrossScenes();
  layer->Add<Engine::Canvas>()->SortOrder = order;
  return layer;
}

}  // namespace

UIManager::UIManager(IServiceLocator& container) : LoadingScreenPanel(container), _container(container) {
  assert(!instance);
  // LoadingScreenPanel is built before this line, so its constructor must not call Instance(),
  // which would throw.
  instance = this;
  _root = AddLayer("Screens", SCREENS);
  _area = Engine::SceneObject::Create("Area", _root);
  Engine::RectNode::Of(*_area).Stretch();
  _area->IsNewestOnTop = true;
  _dialogs = AddLayer("Dialogs", DIALOGS);
  _notices = AddLayer("Notices", NOTICES);
  _background = std::make_unique<Background>(_area);
  _keys = std::make_unique<ScreenKeys>();
  _pointed = std::make_unique<PointedName>();

  _subscriptions.Add<&UIManager::OnInjectedMenu>(_container.InjectedMenu, this);
  _subscriptions.Add<&UIManager::OnEjectedMenu>(_container.EjectedMenu, this);
  _subscriptions.Add<&UIManager::OnEjected>(_container.EjectedGame, this);
  Engine::FrameLoop& frames = Engine::Application::Current().Frames();
  _subscriptions.Add(frames.AddHook(Engine::Step::Update, Delegate<>::Bind<&UIManager::OnUpdate>(this)));
  _subscriptions.Add(frames.AddHook(Engine::Step::Late, Delegate<>::Bind<&UIManager::OnFrame>(this)));
  // Goes up by one for each manager that is made, whatever is shown later.
  IntPrefComponent& shown = PrefsManager::I().RateUsShowed;
  shown.Set(shown.Get() + 1);
}

UIManager::~UIManager() {
  // The hooks go first, so that no frame or scene event reaches panels that are being destroyed.
  // The panels, the mark and the background go before the layers in which their objects lie. The
  // instance is cleared last, so code that runs meanwhile can still call Instance().
  _subscriptions.Clear();
  for (auto& [type, panel] : _panels) panel->Destroy();
  _panels.clear();
  _gone.clear();
  _keys.reset();
  _background.reset();
  for (const ObjectRef& layer : {_root, _dialogs, _notices})
    if (layer) Engine::DestroyNow(layer);
  instance = nullptr;
}

UIManager& UIManager::Instance() {
  if (!instance) throw std::logic_error("There are no screens yet");
  return *instance;
}

// --- Screens

void UIManager::Register(PanelType type, Factory make) { _factories[type] = std::move(make); }

// What is neither a dialog nor a notice lies in the area, the part of the lowest layer that is
// fitted to the banner.
ObjectRef UIManager::LayerOf(const Panel& panel) const {
  if (panel.Layer() == PanelLayer::Dialogs) return _dialogs;
  return panel.Layer() == PanelLayer::Notices ? _notices : _area;
}

// Null if the panel does not exist and either createNewIfNull is false or no factory is registered
// for the type.
Panel* UIManager::GetPanel(PanelType type, bool createNewIfNull) {
  if (const auto found = _panels.find(type); found != _panels.end()) return found->second.get();
  const auto factory = _factories.find(type);
  if (!createNewIfNull || factory == _factories.end()) return nullptr;
  // The panel stands in _panels before Create runs, so a call from there finds it instead of
  // making a second one.
  Panel* panel = (_panels[type] = factory->second()).get();
  panel->Create(LayerOf(*panel));
  // SetHudVisible may have been called before there was a HUD; the new one takes over that state
  // here.
  if (type == PanelType::PlayerHUDPanel) ShowHud();
  return panel;
}

void UIManager::Show(PanelType type, PanelParams options) {
  Panel* panel = GetPanel(type, true);
  if (!panel) return Engine::Log::Warning("There is no screen " + ToString(type) + " yet");
  panel->IsInnerPanel() ? ShowInner(*panel, std::move(options)) : ShowNormal(*panel, std::move(options));
}

// A panel may still be noted in the host where it was shown last. Clearing these entries first
// leaves it in one host at most.
void UIManager::LeaveContainers(const Panel& panel) {
  for (auto& [type, host] : _panels)
    if (InnerPanelContainer* container = host->FindInner(panel.Type()); container && container->Panel == &panel)
      container->Panel = nullptr, container->Show = false;
}

// Opens an inner panel in its host: the active screen, else the next open one below it that has a place for the panel.
void UIManager::ShowInner(Panel& panel, PanelParams options) {
  const PanelType type = panel.Type();
  Panel* host = _active && _active->FindInner(type) ? _active : nullptr;
  // From the newest entry down, and only among open screens: those are the ones that still lie
  // under an overlay.
  for (auto below = _history.rbegin(); !host && below != _history.rend(); ++below)
    if (Panel* open = GetPanel(below->Type); open && open->IsOpen() && open->FindInner(type)) host = open;

  LeaveContainers(panel);
  ObjectRef parent = LayerOf(panel);
  InnerPanelContainer* container = host ? host->FindInner(type) : nullptr;
  if (container) {
    container->Panel = &panel;
    container->Show = true;
    // The place is the part of the host that is named like the type. If the search finds the root
    // of the panel itself, that would become its own parent, so the host's root is taken instead.
    const ObjectRef place = Engine::FindPart(host->Root(), ToString(type));
    parent = place && place != panel.Root() ? place : host->Root();
  }
  if (panel.Root()->Parent() != parent) panel.Root()->SetParent(parent, false);
  // Without ParentalPermission the panel is still opened, but closed again at once. A panel
  // without a host needs no permission.
  const bool isPermitted = !container || container->ParentalPermission;
  OpenBelow(panel, std::move(options));
  if (!isPermitted) panel.CloseAnyway();
}

// Only an overlay above a screen that is none leaves that screen open; otherwise the active one is
// closed first. Say A is active and the overlays D and E follow: A is noted and stays open, D is
// closed when E comes, and A still lies below. A full screen B then closes E, and the loop over
// _panels closes A. The history is now A, D, E, if both overlays want to be in it.
void UIManager::ShowNormal(Panel& panel, PanelParams options) {
  for (int i = 0; _active && i < MOST_CHANGES; ++i) {
    Panel& before = *_active;
    const bool covers = panel.CanOverlay() && !before.CanOverlay();
    if (&before != &panel && (covers || before.AddToOpeningHistory()))
      _history.push_back({before.Type(), before.Options()});
    if (covers) break;
    CloseActive(false);
  }
  if (!panel.CanOverlay())
    for (auto& [type, other] : _panels)
      if (other->IsOpen() && !other->IsInnerPanel() && other.get() != &panel) other->CloseAnyway();
  // The panel may be open already, for example below an overlay. It is closed so that it starts
  // anew with the new options.
  panel.CloseAnyway();
  OpenActive(panel, std::move(options));
}

// Opens a screen. It is the active one already while it opens, and may itself show another.
void UIManager::OpenActive(Panel& panel, PanelParams options) {
  // Kept so that Reopen can bring the HUD back with the same options when the history is empty.
  if (panel.Type() == PanelType::PlayerHUDPanel) _hudOptions = options;
  if (panel.Layer() == PanelLayer::Dialogs && !LoadingScreenPanel.IsCounting())
    LoadingScreenPanel.Advance(LoadingScreenType::Blocker);  // unblocks input, since the dialog needs an answer
  _active = &panel;
  // If the number differs after Open, the panel has shown or closed a screen itself, and the rest
  // belongs to that later change.
  const uint32_t change = ++_changes;
  try {
    panel.Open(std::move(options));
  } catch (const std::exception& failure) {
    // SubjectGone ends the opening too, but is not logged.
    if (!dynamic_cast<const SubjectGone*>(&failure)) Core::DebugQel::LogException(failure);
    // A screen that fails gives way to the one before it. The main screen must not: with an empty
    // history Reopen would open it again, and fail again, without end.
    if (change == _changes && panel.Type() != MainType()) return GoBack(false);
  }
  if (change != _changes) return;
  Engine::Ui::RebuildOpened(Engine::RectNode::Of(*panel.Root()));  // else the first picture shows one row of a list
  Follow();
}

// Closes the active screen. Meanwhile no screen is active: one that it shows then does not lead back to it.
void UIManager::CloseActive(bool bySystemButton) {
  Panel& closed = *std::exchange(_active, nullptr);
  ++_changes;
  closed.CloseAnyway(bySystemButton);
}

// Has to run after a change of _active, also when no screen is left: then the player gets no
// gameplay input, and the mark has no screen.
void UIManager::Follow() {
  const bool isPlaying = _active && _active->PlayerCanMoveWhileOpen();
  SetInGameplay(isPlaying);
  // The same choice that Reopen would make, so the way out shows where the way back really leads.
  const PanelType next = _history.empty() ? MainType() : _history.back().Type;
  if (_active) _active->ShowWayOut(next == PanelType::PlayerHUDPanel);
  _background->Follow(_active, _container.GameInjected());
  _keys->Follow(_active);
  Engine::Ui::SetFront(_active ? _active->Root() : ObjectRef(), isPlaying);
  Engine::Input::SwallowHeld();  // the press that has opened or closed a screen does nothing else
}

void UIManager::SetInGameplay(bool on) {
  if (IInputController* input = _container.InputController()) input->SetInGameplay(on);
}

bool UIManager::IsInGameplay() const {
  const IInputController* input = _container.InputController();
  return input && input->InGameplay();
}

void UIManager::MarkControl(const Engine::Ref<Engine::Control>& control) { _keys->MarkControl(control); }
void UIManager::LeaveHud() { _keys->LeaveHud(); }
void UIManager::SetBeside(const ObjectRef& object) { _keys->Beside = object; }
bool UIManager::HasSeenMark() const { return bool(_keys->SeenMark()); }

// Does not tell whether the keys are lent to the HUD: that only changes IsInGameplay.
bool UIManager::PlayerCanMove() const {
  return _active && _active->PlayerCanMoveWhileOpen() && LoadingScreenPanel.Pending() == 0;
}

// --- The way back

void UIManager::RaiseBackClicked(bool bySystemButton) {
  // A press of the system button does one thing at most: it closes an open list, or takes the keys
  // back from the HUD, or goes to the screen. The button on a screen skips all these checks.
  if (bySystemButton) {
    if (Engine::DropDown::CloseOpen() || HasToWait()) return;
    if (_keys->LeaveHud()) return Engine::Ui::EndPause();
    // Shortly after TakeAway a press may have been meant for the screen that is gone; on the main
    // screen it would open the menu or the question whether to quit.
    if (_active && _active->Type() == MainType() && !DoKeysOpenScreens()) return;
    // OnSystemBack returning true means that the screen has used the press itself.
    if (_active && (!_active->Answers() || !_active->SystemBackButtonEnabled() || _active->OnSystemBack())) return;
  }
  if (_active && !HandleMainBack()) GoBack(bySystemButton);
}

void UIManager::GoBack(bool bySystemButton) {
  CloseActive(bySystemButton);
  if (!_active) Reopen();                      // else the closed screen has opened another
  if (bySystemButton) Engine::Ui::EndPause();  // that is for clicks which have closed a screen
}

void UIManager::Reopen() {
  Shown next{MainType(), _hudOptions};
  if (!_history.empty()) {
    next = _history.back();
    _history.pop_back();
  } else if (next.Type != PanelType::PlayerHUDPanel) {
    // The saved options are those of the HUD; another main screen opens without any.
    next.Options = nullptr;
  }
  Panel* panel = GetPanel(next.Type, true);
  // If there is no such panel, no screen is active, and the others are told so.
  if (!panel) return Follow();
  // Below an overlay, the nearest screen that is no overlay opens, too.
  if (panel->CanOverlay()) {
    // Say the history was A, D, E, with D and E as overlays: E has been taken out by now, D is
    // passed over, and A opens with its old options before E does.
    const auto below = std::find_if(_history.rbegin(), _history.rend(), [this](const Shown& shown) {
      const Panel* other = GetPanel(shown.Type, true);
      return other && !other->CanOverlay();
    });
    if (below != _history.rend())
      if (Panel* other = GetPanel(below->Type); !other->IsOpen()) OpenBelow(*other, below->Options);
  }
  // A screen that an overlay has covered is still open. It only becomes active again, and the
  // options from the history are not applied to it.
  if (!panel->IsOpen()) return OpenActive(*panel, std::move(next.Options));
  _active = panel;
  ++_changes;
  Follow();
}

// Opens a panel without making it the active one, for inner panels and for the screen under an
// overlay. If that fails, the panel is closed and the caller goes on.
void UIManager::OpenBelow(Panel& panel, PanelParams options) {
  try {
    panel.Open(std::move(options));
  } catch (const std::exception& failure) {
    if (!dynamic_cast<const SubjectGone*>(&failure)) Core::DebugQel::LogException(failure);
    panel.CloseAnyway();
  }
}

// A world comes before the menu; None while neither is injected.
PanelType UIManager::MainType() const {
  return _container.GameInjected()   ? PanelType::PlayerHUDPanel
         : _container.MenuInjected() ? PanelType::GameModePanel
                                     : PanelType::None;
}

// Needs an active screen. True means that the press is used up and nothing is closed by GoBack.
// Without a dialog or texts the question cannot be asked, so the program quits at once.
bool UIManager::HandleMainBack() {
  if (_active->Type() == PanelType::PlayerHUDPanel && Has(PanelType::GameMenuPanel)) {
    Show(PanelType::GameMenuPanel);
    return true;
  }
  if (_active->Type() != PanelType::GameModePanel) return false;
  auto quit = [] { Engine::Application::Current().Quit(); };
  ILocalizationController* texts = _container.LocalizationController();
  if (!Has(PanelType::DialogPanel) || !texts) {
    quit();
    return true;
  }
  TwoButtonPanelOptions question;
  question.MessageText = texts->GetDescription(UIElement::QuitText);
  question.OkButtonText = texts->GetDescription(UIElement::YesButton);
  question.OkButtonAction = quit;
  question.CancelButtonText = texts->GetDescription(UIElement::CancelButton);
  Show(PanelType::DialogPanel, question);
  return true;
}

// Also closes a screen that lies open further down, with everything above it. With A, D in the
// history and E active, closing A takes E, D and A away, and Reopen leads to what came before A.
// An inner panel or a screen that is closed already gives false.
bool UIManager::CloseIfActive(PanelType type) {
  if (!_active) return false;
  if (_active->Type() == type) {
    GoBack(false);
    return true;
  }
  Panel* panel = GetPanel(type);
  const auto entry =
      std::find_if(_history.rbegin(), _history.rend(), [type](const Shown& s) { return s.Type == type; });
  if (!panel || !panel->IsOpen() || panel->IsInnerPanel() || entry == _history.rend()) return false;
  std::vector<Shown> above(entry.base(), _history.end());
  // The base of a reverse iterator lies one past its element: the copy above begins after the
  // entry, while the erased range includes it. The history is cut before anything closes, so no
  // way leads back to these screens.
  _history.erase(entry.base() - 1, _history.end());
  CloseActive(false);
  for (const Shown& covering : above)
    if (Panel* other = GetPanel(covering.Type)) other->CloseAnyway();
  panel->CloseAnyway();
  if (!_active) Reopen();
  return true;
}

void UIManager::ReturnToMainPanel() {
  const PanelType main = MainType();
  if (!_active || _active->Type() == main || main == PanelType::None) return;
  _history.clear();
  CloseActive(false);
  for (auto& [type, panel] : _panels)
    if (type != main && !panel->IsInnerPanel()) panel->CloseAnyway();
  // A screen that was shown while the others closed may have put an entry into the history again.
  _history.clear();
  if (!_active) Reopen();
}

void UIManager::TakeAway(PanelType type) {
  // Asked before the screen closes, as its text field may lose the cursor with it.
  const bool isWriting = Engine::Input::TextTarget();
  const uint32_t before = _changes;
  // None stands for everything above the main screen.
  type == PanelType::None ? ReturnToMainPanel() : void(CloseIfActive(type));
  if (_changes == before) return;  // there was none
  // A screen taken away at 20.0 s keeps keys from opening others until 20.5 s.
  _keysOpenFrom = Engine::Time::Real() + LATE_KEY;
  if (isWriting) Engine::Input::InterruptTyping();
}

bool UIManager::DoKeysOpenScreens() const { return Engine::Time::Real() >= _keysOpenFrom; }

// Shortens the way back by one step. The screen may still be open below an overlay and is then
// closed too, unless it is also the active one.
void UIManager::SkipPreviousPanel() {
  if (_history.empty()) return;
  Panel* skipped = GetPanel(_history.back().Type);
  _history.pop_back();
  if (skipped && skipped != _active) skipped->CloseAnyway();
}

void UIManager::SetHudVisible(bool on) {
  _isHudVisible = on;
  ShowHud();
}

// Switches only the Canvas, so a hidden HUD remains open and can remain the active screen.
void UIManager::ShowHud() {
  const Panel* hud = GetPanel(PanelType::PlayerHUDPanel);
  if (const Engine::Ref<Engine::Canvas> canvas = hud ? hud->Root()->Find<Engine::Canvas>() : nullptr)
    canvas->Enabled = _isHudVisible;
}

// --- The size of the screen

float UIManager::ScaleFactor() const { return Engine::Ui::ScaleFactor(); }

void UIManager::SetBannerHeight(float units) {
  if (_bannerHeight == units) return;
  _bannerHeight = units;
  _screenSize = Engine::Vec2(0);  // forces a new layout in the next update
}

void UIManager::OnUpdate() {
  // The keys come first, so that the name belongs to the mark of this frame.
  _keys->Update();
  _pointed->Update(_keys->SeenMark());
}

void UIManager::OnFrame() {
  // Frees the panels that OnEjected has destroyed. Until now their memory had to last, in case one
  // of their own methods had led there.
  _gone.clear();
  _background->Update();
  const Engine::PixelSize pixels = Engine::Screen::Size();
  const Engine::Vec2 size(pixels.Width, pixels.Height);
  // What follows runs only for a new size, or after SetBannerHeight has set the stored one to
  // zero.
  if (size == _screenSize) return;
  _screenSize = size;
  Engine::DropDown::CloseOpen();  // its list would stay where the control was
  // The area is fitted before the layers are laid out, and both before the panels adjust
  // themselves to the result.
  AdjustRectTransformForBanner(Engine::RectNode::Of(*_area));
  for (const ObjectRef& layer : {_root, _dialogs, _notices}) Engine::Ui::RebuildNow(Engine::RectNode::Of(*layer));
  for (size_t i = 0; i < 2; ++i)  // first the screens, then the inner panels that lie in them
    for (auto& [type, panel] : _panels)
      if (panel->IsOpen() && panel->IsInnerPanel() == (i == 1)) panel->AdjustForScreen();
  _background->TakeAgain();
  ParentSizeChanged.Raise(_area);
}

// --- Scenes

void UIManager::OnInjectedMenu() {
  const auto due = [](const std::function<bool()>& show) { return show && show(); };
  // A function that is not set counts as not due. If the comics are shown, the question about
  // rating is not even asked for.
  const bool hasComics = _hasComics && due(MenuEntry.ShowComicsIfDue);
  if (!hasComics && !due(MenuEntry.ShowRateUsIfDue)) {
    // The way back from when the menu was left. Reopen opens its last entry, after the types that
    // no longer exist here are removed.
    _history = std::exchange(_menuHistory, {});
    std::erase_if(_history, [this](const Shown& shown) { return !Has(shown.Type); });
    if (_history.empty() && Has(PanelType::GameModePanel))
      Show(PanelType::GameModePanel);
    else
      Reopen();
  }
  LoadingScreenPanel.Advance(LoadingScreenType::LoadMenu);
  // The comics put off signing in; the question about rating does not.
  if (!hasComics && MenuEntry.SignIn) MenuEntry.SignIn();
}

void UIManager::GetComicsStatus() {
  // OnInjectedMenu reads the result, so this has to run before it. Any value other than the exact
  // text "true" leaves the comics off.
  _hasComics = Engine::Application::Current().Ports().RemoteConfig->TryGet(RemoteKeys::ComicsEnabled) == "true";
}

void UIManager::OnEjectedMenu() {
  // Saved before OnEjected clears the history.
  _menuHistory = _history;
  OnEjected();
}

// Closes all screens when a world or the menu is left, and destroys most: several decide on their buttons once for each
// world.
void UIManager::OnEjected() {
  Engine::DropDown::CloseOpen();
  SpinnerPanel.Close();
  // A screen may show another while it closes, hence the loop. After 16 rounds the next loop
  // closes whatever is left.
  for (int i = 0; _active && i < MOST_CHANGES; ++i) CloseActive(false);
  for (auto& [type, panel] : _panels) panel->CloseAnyway();
  _active = nullptr;
  _history.clear();
  _hudOptions = nullptr;
  _isHudVisible = true;
  for (auto& [type, panel] : _panels)  // screens that are kept may have a parent that is destroyed
    if (!panel->IsDestroyable()) panel->Root()->SetParent(LayerOf(*panel), false);
  for (auto panel = _panels.begin(); panel != _panels.end();) {
    if (!panel->second->IsDestroyable()) {
      ++panel;
      continue;
    }
    panel->second->Destroy();
    // Destroyed now, but freed only in the next OnFrame.
    _gone.push_back(std::move(panel->second));
    panel = _panels.erase(panel);
  }
  // No screen is active now, so this takes the keys and the front from the last one.
  Follow();
}

}  // namespace Qel::Quarvo

/*
 * Keeps one screen active and a stack of those it came from. Show makes a screen through its
 * factory when needed, puts the old one on _history and opens the new; RaiseBackClicked takes the
 * last one off again. _panels owns the screens, while _active and _history only point into it, so
 * the three are emptied together when a scene goes. Leaving the menu first notes its stack as
 * types and options, and the next menu begins with the last of them.
 */
#include "ui/UIManager.h"

#include <cassert>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/frame/Application.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/PanelOptions.h"

namespace Qel::Quarvo {

using Engine::Delegate;

static UIManager* instance = nullptr;

void Panel::Open(std::any options) {
  _options = std::move(options);
  _isOpen = true;
  OnOpen(_options);
}

void Panel::Close(bool bySystemButton) {
  // The flag falls before OnClose runs, so closing again, even from inside OnClose, does nothing.
  if (std::exchange(_isOpen, false)) OnClose(bySystemButton);
}

UIManager::UIManager(IServiceLocator& container) : LoadingScreenPanel(container), _container(container) {
  assert(!instance);
  instance = this;
  _container.InjectedMenu.Subscribe(Delegate<>::Bind<&UIManager::OnInjectedMenu>(this));
  _container.EjectedMenu.Subscribe(Delegate<>::Bind<&UIManager::OnEjectedMenu>(this));
  _container.EjectedGame.Subscribe(Delegate<>::Bind<&UIManager::OnEjected>(this));
}

UIManager::~UIManager() {
  _container.InjectedMenu.Unsubscribe(Delegate<>::Bind<&UIManager::OnInjectedMenu>(this));
  _container.EjectedMenu.Unsubscribe(Delegate<>::Bind<&UIManager::OnEjectedMenu>(this));
  _container.EjectedGame.Unsubscribe(Delegate<>::Bind<&UIManager::OnEjected>(this));
  instance = nullptr;
}

UIManager& UIManager::Instance() {
  if (!instance) throw std::logic_error("There are no screens yet");
  return *instance;
}

// --- Screens

void UIManager::Register(PanelType type, Factory make) { _factories[type] = std::move(make); }

Panel* UIManager::GetPanel(PanelType type, bool createNewIfNull) {
  if (auto found = _panels.find(type); found != _panels.end()) return found->second.get();
  auto factory = _factories.find(type);
  // Factories outlive a scene: after OnEjected has dropped the screens, they are made anew from
  // here.
  if (!createNewIfNull || factory == _factories.end()) return nullptr;
  return (_panels[type] = factory->second()).get();
}

void UIManager::Show(PanelType type, std::any options) {
  Panel* panel = GetPanel(type, true);
  if (!panel) return Engine::Log::Warning("There is no screen " + ToString(type) + " yet");
  if (_active && _active != panel) {
    if (_active->AddToOpeningHistory()) _history.push_back(_active);
    // An overlay shown on a plain screen leaves that one open; a second overlay closes the first.
    if (!panel->CanOverlay() || _active->CanOverlay()) _active->Close();
  }
  _active = panel;
  panel->Open(std::move(options));
}

// --- The way back

void UIManager::RaiseBackClicked(bool bySystemButton) {
  // _active is tested first, since HandleMainBack uses it unchecked.
  if (!_active || (bySystemButton && !_active->SystemBackButtonEnabled()) || HandleMainBack()) return;
  Panel* closed = _active;
  _active = _history.empty() ? nullptr : _history.back();
  if (_active) _history.pop_back();
  closed->Close(bySystemButton);
  // A screen that stayed open under an overlay is left alone. One that Show had closed opens with
  // its old options; Open takes them by value, so the copy is made before _options is overwritten.
  if (_active && !_active->IsOpen()) _active->Open(_active->PanelParams());
}

bool UIManager::HandleMainBack() {
  if (_active->Type() == PanelType::PlayerHUDPanel && Has(PanelType::GameMenuPanel)) {
    Show(PanelType::GameMenuPanel);
    return true;
  }
  if (_active->Type() != PanelType::GameModePanel) return false;
  auto quit = [] { Engine::Application::Current().Quit(); };
  ILocalizationController* texts = _container.LocalizationController();
  // Without a dialog or texts nobody could be asked, so the game quits at once.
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

void UIManager::SkipPreviousPanel() {
  if (_history.empty()) return;
  Panel* skipped = _history.back();
  // The active screen stays as it is; going back now leads one step further.
  _history.pop_back();
  skipped->Close();
}

void UIManager::ReturnToMainPanel() {
  while (!_history.empty()) RaiseBackClicked();
}

bool UIManager::PlayerCanMove() const {
  return _active && _active->PlayerCanMoveWhileOpen() && LoadingScreenPanel.Pending() == 0;
}

// --- Scenes

void UIManager::OnInjectedMenu() {
  std::vector<Shown> shown = std::exchange(_menuHistory, {});
  if (!shown.empty() && Has(shown.back().Type))
    Show(shown.back().Type, std::move(shown.back().Options));
  else if (Has(PanelType::GameModePanel))
    Show(PanelType::GameModePanel);
  LoadingScreenPanel.Advance(LoadingScreenType::LoadMenu);
}

void UIManager::OnEjectedMenu() {
  // The screens are about to be destroyed, so types and options are copied, and before OnEjected,
  // which empties _history.
  for (const Panel* panel : _history) _menuHistory.push_back({panel->Type(), panel->PanelParams()});
  OnEjected();
}

void UIManager::OnEjected() {
  if (_active) _active->Close();
  _active = nullptr;
  _history.clear();
  _panels.clear();
}

}  // namespace Qel::Quarvo

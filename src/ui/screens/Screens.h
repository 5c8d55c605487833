// The plain screens of the game: gives them to the manager, lets the Back key reach it, and translates their texts. One
// at a time, for as long as the manager lives. Main thread.
#pragma once

#include <string>

#include "core/signals/Subscriptions.h"
#include "engine/scene/Ref.h"
#include "engine/ui/Ui.h"
#include "ui/tutorial/Tutorial.h"

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

class Screens final : private Engine::ITextSource {
 public:
  Screens(IServiceLocator& container, UIManager& manager);
  ~Screens() override;
  Screens(const Screens&) = delete;

 private:
  std::string Text(std::string_view id) override;
  void OnClicked(Engine::Control& control);
  void OnBack();
  void OnInjectedGame();
  void OnLanguageChanged();
  void OnBannerAppearingChanged();

  IServiceLocator& _container;
  UIManager& _manager;
  Engine::ObjectRef _loading;
  Tutorial _tutorial;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

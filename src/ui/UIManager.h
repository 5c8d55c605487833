// Which screens are shown, in what order, and the way back. Main thread.
//
// A screen is registered once by its owner; showing one that nobody has registered does nothing but leave a line in the
// log. Who waits for an answer of the player asks Has() first.
#pragma once

#include <any>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "shell/ports/IUIManager.h"
#include "ui/LoadingScreenPanel.h"
#include "ui/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class UIManager final : public IUIManager {
 public:
  using Factory = std::function<std::unique_ptr<Panel>()>;

  explicit UIManager(IServiceLocator& container);
  ~UIManager() override;
  static UIManager& Instance();  // std::logic_error when there is none

  void Register(PanelType type, Factory make);
  bool Has(PanelType type) const { return _factories.contains(type); }

  void Show(PanelType type, std::any options = {}) override;
  void RaiseBackClicked(bool bySystemButton = false) override;
  void ReturnToMainPanel() override;
  bool PlayerCanMove() const override;
  void SkipPreviousPanel();

  Panel* ActivePanel() const { return _active; }  // null: only the world is seen
  Panel* GetPanel(PanelType type, bool createNewIfNull = false);

  Quarvo::LoadingScreenPanel LoadingScreenPanel;

 private:
  struct Shown {
    PanelType Type;
    std::any Options;
  };

  void OnInjectedMenu();
  void OnEjected();  // the screens of a scene go with it
  void OnEjectedMenu();
  bool HandleMainBack();

  IServiceLocator& _container;
  std::map<PanelType, Factory> _factories;
  std::map<PanelType, std::unique_ptr<Panel>> _panels;
  std::vector<Panel*> _history;     // below the active one
  std::vector<Shown> _menuHistory;  // as the menu was left
  Panel* _active = nullptr;
};

}  // namespace Qel::Quarvo

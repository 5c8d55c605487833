// The choices of the editor that makes a map for rounds out of the loaded world. The editor works while this is open.
// Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/framework/Panel.h"
#include "ui/widgets/SmallControls.h"

namespace Qel::Quarvo {

class IServiceLocator;
class ISetupMinigame;

class SetupMinigamePanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::SetupMinigamePanel;
  explicit SetupMinigamePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  struct Choice {
    Engine::ObjectRef Object;
    Engine::Subscription Change;
  };
  using Choices = std::vector<Choice>;

  ISetupMinigame& Editor() const;
  void CreateDropDown(Choices& to, const std::string& title, std::vector<std::string> variants, int selectedIndex,
                      std::function<void(int index, const std::string& text)> onChosen);
  template <class E>
  void CreateDropDown(Choices& to, const std::string& title, E& value, bool rebuilds = false);  // lists an enum's names
  void CreateEntityDropDown(std::string_view begin, std::string_view without);
  void BuildActionDropDowns();
  void RebuildLater();
  static void Remove(Choices& choices);

  IServiceLocator& _container;
  Choices _dropDowns, _actionDropDowns;
};

}  // namespace Qel::Quarvo

// Asks for the name and the land of a new world, makes it and enters it. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/WorldTypes.h"
#include "ui/screens/TemplatePanel.h"

namespace Qel::Engine {
class InputField;
}

namespace Qel::Quarvo {

class IServiceLocator;

class NewWorldScreen final : public TemplatePanel {
 public:
  explicit NewWorldScreen(IServiceLocator& container) : TemplatePanel("UI/NewWorldScreen"), _container(container) {}

  PanelType Type() const override { return PanelType::WorldSettingsPanel; }

 protected:
  void OnMade() override;
  void OnShow(const std::any& options) override;
  void OnShown() override;

 private:
  void Choose(KitloCore::WorldType type);
  void Create();

  IServiceLocator& _container;
  std::vector<Engine::Subscription> _buttons;
  Engine::Ref<Engine::InputField> _name, _seed;
  std::string _proposal;  // the name that stands while none is typed
  KitloCore::WorldType _type = KitloCore::WorldType::Endless;
};

}  // namespace Qel::Quarvo

// Asks for the name of a new world, how it is played and its land, makes it and enters it. Main thread.
#pragma once

#include "kitlo/enums/WorldTypes.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class InputField;
class Label;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IServiceLocator;

class NewWorldScreen final : public Panel {
 public:
  explicit NewWorldScreen(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return PanelType::WorldSettingsPanel; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;

 protected:
  void OnCreate() override;

 private:
  void Choose(KitloCore::GameType mode);
  void Choose(KitloCore::WorldType type);
  void Mark(const char* path, bool isChosen);
  void Create();

  IServiceLocator& _container;
  Engine::Ref<Engine::InputField> _name, _seed;
  Engine::Ref<Engine::Label> _about;
  std::string _proposal;  // the name that stands while none is typed
  KitloCore::GameType _mode = KitloCore::GameType::Survival;
  KitloCore::WorldType _type = KitloCore::WorldType::Endless;
};

}  // namespace Qel::Quarvo

// Shares one of the player's worlds from the list, where he can also rename, play or delete it. Main thread.
#pragma once

#include <memory>
#include <string>

#include "core/jobs/IThreadTask.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class InputField;
class RawImage;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

class ShareWorldFromMenuPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::ShareWorldFromMenuPanel;
  explicit ShareWorldFromMenuPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;  // ValueOptions<std::shared_ptr<GameData>>
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void ShowScreenshot();
  void OnWorldNameEndEdit(std::string worldName);
  bool RenameWorld(std::string& worldName);  // false: the name is refused
  void TrySaveWorld();
  void OnShareWorldButtonPressed();
  void OnDeletePressed();

  IServiceLocator& _container;
  Engine::Ref<Engine::RawImage> _screenshot;
  Engine::Ref<Engine::InputField> _worldName;
  std::shared_ptr<GameData> _gameData;
  std::string _newWorldName;
  bool _noScreenshot = false, _hasPicture = false;
  Core::JobRef _loading;
};

}  // namespace Qel::Quarvo

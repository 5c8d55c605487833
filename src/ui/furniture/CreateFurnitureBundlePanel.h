// Where a new pack of furniture gets its name, is kept on this device, and may be shared. Main thread.
#pragma once

#include <memory>
#include <string>

#include "content/packs/FurnitureBundle.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct CreateFurnitureBundlePanelOptions : PanelOptions {
  std::shared_ptr<InventoryPanelOptions::FurnitureOptions> FurnitueOptions;  // what goes into it
};

class CreateFurnitureBundlePanel final : public Panel, public IPlayTestCreateFurniturePanel {
 public:
  static constexpr PanelType TYPE = PanelType::CreateFurnitureBundlePanel;
  explicit CreateFurnitureBundlePanel(IServiceLocator& container) : _container(container) {}
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Empty; }
  bool SystemBackButtonEnabled() const override { return _systemBackButtonEnabled; }
  std::string TextForSocialSharing() const override;

  void Open(PanelParams options) override;  // CreateFurnitureBundlePanelOptions
  void Close(bool bySystemButton) override;

  // For scripted play.
  void InputName(const std::string& name) override { _nameInputField->SetText(name); }
  void ClickConfirm() override;
  void ClickSoshialSharing() override { PressPart("SocialSharing"); }

 protected:
  void OnCreate() override;

 private:
  bool CheckName();
  bool SaveLocally();
  void Upload();
  void Leave();

  IServiceLocator& _container;
  Engine::Ref<Engine::InputField> _nameInputField;
  Engine::Ref<Engine::RawImage> _picture;
  std::shared_ptr<InventoryPanelOptions::FurnitureOptions> _options;
  FurnitureBundlePtr _furniture;
  std::string _furnitureName;  // that was typed; kept while the player goes back to choose others
  bool _systemBackButtonEnabled = true;
};

}  // namespace Qel::Quarvo

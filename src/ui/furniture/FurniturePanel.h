// Where a group of blocks becomes a piece of furniture: it is moved, turned and mirrored in its box, gets a name and is
// built. Whoever changes a finished piece gets a second one. Main thread.
#pragma once

#include <memory>
#include <string>

#include "engine/ui/InputField.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class FurniturePreview;
class IServiceLocator;

class FurniturePanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::FurniturePanel;
  using InfoData = FurniturePanelOptions::InfoData;
  enum class ModeType { None, Create, Edit };  // a new model; one that is finished, as long as nothing is changed

  explicit FurniturePanel(IServiceLocator& container) : _container(container) {}
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  void Open(PanelParams options) override;  // FurniturePanelOptions
  void Close(bool bySystemButton) override;

  ModeType Mode() const { return _item ? ModeType::Edit : _info ? ModeType::Create : ModeType::None; }
  const FurnitureInfo* Info() const { return _info.get(); }

 protected:
  void OnCreate() override;

 private:
  void Init(const FurniturePanelOptions& options);
  void OnIncreaseSizeButtonClicked();
  void OnDecreaseSizeButtonClicked();
  void OnFlipButtonClicked();
  void OnRotateButtonClicked();
  void ChangeOffset(int x, int z);  // from North to South, and from West to East
  void Change();                    // the model is no longer the finished one
  void OnNameChangedClick();
  void OnValuesUpdate();
  void ShowMode();
  void OnChangeViewButtonClicked();
  void UpdateView();
  void OnBuildButtonClicked();
  void SaveChanges() const;
  bool CheckSlotsOverflow();  // true: there is no room, and the player is asked to make some
  void OnRemoveButtonClicked();
  void OnRulesChanged();
  std::string DefaultName() const;

  IServiceLocator& _container;
  std::shared_ptr<FurnitureInfo> _info;
  std::shared_ptr<Item> _item;
  int _currentViewIndex = 0;
  Engine::Ref<FurniturePreview> _furniturePreview;
  Engine::Ref<Engine::InputField> _itemName;
};

}  // namespace Qel::Quarvo

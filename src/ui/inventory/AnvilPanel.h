// The anvil: what is mended, combined or renamed, what is spent on it, and what would come of it for how much
// experience. A tap on that, or on the mark beside it, takes it. Main thread.
#pragma once

#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "ui/inventory/StationScreen.h"

namespace Qel::Quarvo {

class Anvil;

class AnvilPanel final : public CombiningScreen {
 public:
  static constexpr PanelType TYPE = PanelType::AnvilPanel;
  using CombiningScreen::CombiningScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // AnvilOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  static constexpr float SuccessMarkActive = 1, SuccessMarkInactive = 0.3f;

  void OnNameChanged();
  void InitResultSlot();
  void OnResultClicked();
  bool IsEnoughExp() const;

  std::vector<ItemPtr> TakeUnsaved() override;
  bool HasUnsaved() const override;
  bool IsSwapped(const Item& item, bool isHeld) const override;
  int Put(const ItemPtr& item, int count, bool isHeld) override;
  ItemPtr TakeOut() override;
  void ShowSlots() override;

  Engine::Ref<Engine::Label> _targetDescription, _sacrificeDescription, _resultDescription, _costText;
  Engine::Ref<Engine::InputField> _inputField;
  Engine::Ref<Engine::Image> _successMark;
  int _cost = 0;                   // levels
  bool _showsTargetsName = false;  // after a hold only the target's name stands below it, not its description
  std::shared_ptr<Anvil> _anvil;
};

}  // namespace Qel::Quarvo

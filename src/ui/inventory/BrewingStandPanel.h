// The brewing stand: three bottles, and above them what is brewed into all of them. Main thread.
#pragma once

#include <array>

#include "ui/inventory/StationScreen.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {

class BrewingStand;

class BrewingStandPanel final : public StationScreen {
 public:
  static constexpr PanelType TYPE = PanelType::BrewingStandPanel;
  using StationScreen::StationScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // BrewingStandOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  static bool IsBottleComponent(const Item& item);  // something can be brewed in it
  static bool IsIngredient(const Item& item);
  void UpdateProgressbars();
  int CurrentBottle() const;  // its number; 3: the ingredient is the current one

  bool Takes(const Item& item) const override;
  int Put(const ItemPtr& item, int count, bool isHeld) override;
  ItemPtr TakeOut() override;
  void ShowSlots() override;

  std::array<Slot, 3> _bottleSlots;  // from left to right
  Slot _ingredientSlot;
  std::array<Engine::Ref<ProgressBar>, 3> _progressBars;
  std::shared_ptr<BrewingStand> _brewingStand;
};

}  // namespace Qel::Quarvo

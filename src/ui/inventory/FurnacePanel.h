// The furnace: what it smelts, what burns below it, and what has become of it. Main thread.
#pragma once

#include "ui/inventory/StationScreen.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {

class Furnace;

class FurnacePanel final : public StationScreen {
 public:
  static constexpr PanelType TYPE = PanelType::FurnacePanel;
  using StationScreen::StationScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // FurnacePanelOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void Follow();                                 // listens to the furnace
  void UpdateDecor();                            // shows whether the furnace burns, or is about to
  bool IsSameProduct(const Item& source) const;  // `source` smelts to what the result slot holds, or that is empty

  bool Takes(const Item& item) const override;
  bool StandsLast(const Item& item) const override;
  int Put(const ItemPtr& item, int count, bool isHeld) override;
  ItemPtr TakeOut() override;
  void ShowSlots() override;

  Engine::Ref<FurnaceSelectableItemViewer> _ingredient, _fuel, _result;
  Engine::Ref<ProgressBar> _burning, _cooking;
  std::shared_ptr<Furnace> _furnace;
};

}  // namespace Qel::Quarvo

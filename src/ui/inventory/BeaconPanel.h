// The beacon: the powers that its pyramid allows, and the piece of metal or the gem that pays for them. Main thread.
#pragma once

#include <array>

#include "core/signals/Subscriptions.h"
#include "engine/ui/Image.h"
#include "engine/ui/Toggle.h"
#include "shell/ports/IBeaconManager.h"
#include "ui/inventory/StationScreen.h"

namespace Qel::Quarvo {

class BeaconPanel final : public StationScreen {
 public:
  static constexpr PanelType TYPE = PanelType::BeaconPanel;
  using StationScreen::StationScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // BeaconPanelOptions
  void Close(bool bySystemButton) override;
  void AdjustForScreen() override;

 protected:
  void OnCreate() override;

 private:
  using Toggles = std::vector<Engine::Ref<Engine::Toggle>>;

  void Watch(std::shared_ptr<BeaconInfo> info);
  void OnBeaconParametersChanged();
  void InitToggles();
  void CheckBeaconLevel(int level);
  static void SetToggleInteractability(const Engine::Ref<Engine::Toggle>& toggle, bool on);
  void ShowPowers();
  void OnPrimaryToggleClicked(bool active, int number);
  void OnSecondaryToggleClicked(bool active, int number);
  void OnEnableButtonClick();
  void OnDisableButtonClick();
  void Leave(UIElement message);
  std::string NameOf(BeaconStatusEffectType effect) const;

  std::vector<ItemPtr> TakeUnsaved() override;
  bool HasUnsaved() const override { return _payment != nullptr; }
  bool Takes(const Item& item) const override;
  int Put(const ItemPtr& item, int count, bool isHeld) override;
  ItemPtr TakeOut() override { return std::exchange(_payment, nullptr); }
  void ShowSlots() override;

  Slot _consumableItem;
  ItemPtr _payment;                            // at most one piece
  Toggles _primaryToggles, _secondaryToggles;  // secondary toggle 1: the second level of the primary power
  Engine::Ref<Engine::Image> _imageFromPrimary;
  BeaconStatusEffectType _activePrimaryEffect = BeaconStatusEffectType::None;
  BeaconStatusEffectType _activeSecondaryEffect = BeaconStatusEffectType::None;
  std::shared_ptr<BeaconInfo> _beaconInfo, _infoBefore;  // the old one is kept while it raises its event
  Core::Subscriptions _changes;
};

}  // namespace Qel::Quarvo

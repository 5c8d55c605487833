// The places that are marked in the player's dimension. One can be chosen, and then changed or removed; each has a
// switch for its sign over the world. Main thread.
#pragma once

#include <vector>

#include "mechanics/markers/PositionMarkerManager.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class ButtonLocalization;
class IPlayerController;

class PositionMarkerBanner final : public Engine::Component {
 public:
  using MarkerPtr = PositionMarkerManager::MarkerPtr;

  Engine::Event<PositionMarkerBanner&, bool> OnStateChanged, OnSliderClicked;  // chosen; shown over the world

  const MarkerPtr& Marker() const { return _marker; }
  void Init(MarkerPtr marker);  // raises no event
  void SetState(bool selected);

 protected:
  void OnCreate() override;

 private:
  MarkerPtr _marker;
  std::vector<Engine::Subscription> _events;
};

class PositionMarkerManagerPanel final : public Panel, public IPlayTestPositionMarkerPanel {
 public:
  explicit PositionMarkerManagerPanel(IServiceLocator& container) : _container(container) {}

  static constexpr PanelType TYPE = PanelType::PositionMarkerManagerPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  void Open(PanelParams options) override;  // PositionMarkerManagerPanelOptions
  void Close(bool bySystemButton) override;
  void ClickAddButton() override { PressPart("Add"); }
  bool ClickRemove(int index) override;

 protected:
  void OnCreate() override;

 private:
  using MarkerPtr = PositionMarkerManager::MarkerPtr;

  PositionMarkerManager& Markers() const;
  IPlayerController& Player() const;
  DimensionType CurrentDimension() const;
  void ShowBanners();
  void UpdateButtons();
  void OnSelectionChanged(const MarkerPtr& marker, bool selected);
  void OnAddButtonClick();
  void Edit(const MarkerPtr& marker);
  void OnRemoveButtonClick();
  void Remove(const MarkerPtr& removed);

  IServiceLocator& _container;
  std::vector<Engine::Ref<PositionMarkerBanner>> _banners;  // used again, never destroyed
  Engine::Ref<ButtonLocalization> _addButtonLocalization;
  MarkerPtr _selected;
};

}  // namespace Qel::Quarvo

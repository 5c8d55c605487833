// The name, place and colour of one marked place. Main thread.
#pragma once

#include "mechanics/markers/PositionMarkerManager.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class InputField;
}

namespace Qel::Quarvo {

// Edits one marker at a time; what the player enters stays in the fields and in _color until Ok.
class PositionMarkerEditorPanel final : public Panel {
 public:
  static constexpr int MaxWaypointPosition = 10000;  // blocks from the origin, in each direction
  explicit PositionMarkerEditorPanel(IServiceLocator& container) : _container(container) {}

  static constexpr PanelType TYPE = PanelType::PositionMarkerEditorPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  void Open(PanelParams options) override;  // PositionMarkerEditorPanelOptions

  // Gives the default for text that is no number or not within MaxWaypointPosition.
  static int GetPosition(const std::string& value, int defaultPosition);

 protected:
  void OnCreate() override;

 private:
  // Wires the field of one coordinate: 0, 1 and 2 for x, y and z.
  void Listen(int axis);
  // Wires the field and the two step buttons of one part of the colour.
  void Listen(const char* node, float Engine::Color::*channel, int index);
  void UpdateColor(Engine::Color color);
  void OnOkButtonClick();

  IServiceLocator& _container;
  // Shared with whoever opened the panel, so Ok changes the same object.
  PositionMarkerManager::MarkerPtr _marker;
  // The player's when the panel was opened; Ok passes it to the manager.
  DimensionType _currentDimension{};
  Engine::Color _color;
  Engine::Ref<Engine::InputField> _name, _place[3], _channels[3];
};

}  // namespace Qel::Quarvo

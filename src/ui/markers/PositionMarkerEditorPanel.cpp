/*
 * Lets the player change the name, place and colour of one marker. OnCreate wires the fields and
 * buttons once; Open then fills them from the marker, which the handlers for places also read.
 * Changes of colour go through UpdateColor, which keeps field, buttons and sample alike. The
 * marker itself is left alone until OnOkButtonClick writes everything to it and tells the manager.
 */
#include "ui/markers/PositionMarkerEditorPanel.h"

#include <optional>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/input/Input.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "helpers/values/ColorExtensions.h"
#include "kitlo/records/PlayerData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IPlayerController.h"
#include "ui/framework/UIManager.h"
#include "ui/markers/MarkerColors.h"

namespace Qel::Quarvo {

namespace {

constexpr const char* AXES[] = {"X", "Y", "Z"};
constexpr const char* CHANNELS[] = {"Red", "Green", "Blue"};
// In the same order as CHANNELS, since one index serves both and the fields in _channels.
constexpr float Engine::Color::*PARTS[] = {&Engine::Color::R, &Engine::Color::G, &Engine::Color::B};

// Gives a reference, so that callers can also write the coordinate.
int& Axis(Vector3i& place, int axis) { return axis == 0 ? place.x : axis == 1 ? place.y : place.z; }

}  // namespace

int PositionMarkerEditorPanel::GetPosition(const std::string& value, int defaultPosition) {
  // The limits themselves are refused: 9999 is taken, while 10000, -10000 and text that is no
  // number give the default.
  const std::optional<int> number = Engine::ReadNumber<int>(value);
  return number && *number > -MaxWaypointPosition && *number < MaxWaypointPosition ? *number : defaultPosition;
}

void PositionMarkerEditorPanel::OnCreate() {
  Bind("Name/Input", _name);
  for (int i = 0; i < 3; ++i) Listen(i);
  for (int i = 0; i < 3; ++i) Listen(CHANNELS[i], PARTS[i], i);
  OnClick("Ok", [this] { OnOkButtonClick(); });
}

void PositionMarkerEditorPanel::Listen(int axis) {
  Engine::Ref<Engine::InputField>& field = _place[axis];
  Bind(std::string(AXES[axis]) + "/Input", field);
  WhileThere(field->EditEnded.Subscribe([this, axis](const std::string& text) {
    // An emptied field becomes 0, but "abc" brings back the marker's own coordinate.
    const int position = Engine::IsBlank(text) ? 0 : GetPosition(text, Axis(_marker->Position, axis));
    _place[axis]->SetSilently(std::to_string(position));
  }));
}

void PositionMarkerEditorPanel::Listen(const char* node, float Engine::Color::*channel, int index) {
  const std::string name = node;
  Bind(name + "/Input", _channels[index]);
  WhileThere(_channels[index]->TextChanged.Subscribe([this, channel](const std::string& text) {
    Engine::Color color = _color;
    // Text that is no number counts as 0. UpdateColor then writes the value back into the field,
    // so an emptied one shows 0 at once.
    color.*channel = ConvertToFloatScale(Engine::ReadNumber<int>(text).value_or(0));
    color.A = 1;
    UpdateColor(color);
  }));
  OnClick(name + "/Less", [this, channel] { UpdateColor(StepChannel(_color, channel, -1)); });
  OnClick(name + "/More", [this, channel] { UpdateColor(StepChannel(_color, channel, 1)); });
}

void PositionMarkerEditorPanel::Open(PanelParams options) {
  const auto shown = As<PositionMarkerEditorPanelOptions>(options);
  // Checked before the panel opens, so that the handlers find a marker.
  if (!shown || !shown->Player || !shown->Marker) throw std::invalid_argument("There is no place to change");
  Panel::Open(std::move(options));
  _marker = shown->Marker;
  _currentDimension = shown->Player->PlayerData().DimensionType;
  _name->SetSilently(_marker->Name);
  for (int i = 0; i < 3; ++i) {
    _place[i]->SetSilently(std::to_string(Axis(_marker->Position, i)));
    _place[i]->SetInteractable(_marker->CanBeFullyEdited());
  }
  // A death place that is still red appears white here, and Ok passes that white on as its colour.
  UpdateColor(ColorOf(*_marker));
  if (Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard) _name->Focus();
}

void PositionMarkerEditorPanel::UpdateColor(Engine::Color color) {
  _color = color;
  Engine::Ref<Engine::Image> indicator;
  Bind("Colour", indicator);
  indicator->SetTint(color);
  for (int i = 0; i < 3; ++i) {
    const float value = color.*PARTS[i];
    SetInteractable(std::string(CHANNELS[i]) + "/Less", value > 0);
    SetInteractable(std::string(CHANNELS[i]) + "/More", value < 1);
    // Half a step is added so that a share which comes out at 99.99 steps still reads 100. Set
    // silently, or the text would raise TextChanged and lead back here.
    _channels[i]->SetSilently(std::to_string(ConvertToByteScale(value + 0.5f / 255)));
  }
}

void PositionMarkerEditorPanel::OnOkButtonClick() {
  Vector3i place = _marker->Position;
  // Starts from the marker's place, so a field that cannot be read keeps its old coordinate.
  for (int i = 0; i < 3; ++i) Axis(place, i) = GetPosition(_place[i]->Text(), Axis(place, i));
  _marker->UpdateMetaData(_name->Text(), _color, place);
  // The marker is changed first, so that the manager is told about the new values.
  _container.PositionMarkerManager()->Update(_currentDimension, _marker);
  UIManager::Instance().RaiseBackClicked(false);
}

}  // namespace Qel::Quarvo

#include "entities/views/BlueprintArrowComponent.h"

#include "engine/base/Maths.h"
#include "helpers/values/Conversions.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

bool BlueprintArrowComponent::Enabled() const { return _arrow && _arrow->IsActive(); }

void BlueprintArrowComponent::SetEnabled(bool on) {
  if (!_arrow && on && _arrowPrefab && _selection) _arrow = Engine::Instantiate(*_arrowPrefab, _selection);
  if (_arrow) _arrow->SetActive(on);
}

void BlueprintArrowComponent::SetSelection(Engine::ObjectRef selection, IPlayerController& player) {
  if (_arrow) _arrow->SetParent(selection, false);
  _selection = selection;
  _player = &player;
}

void BlueprintArrowComponent::UpdateSelectionPosition(Vector3i selectionPos) {
  if (_selection) _selection->Pose.SetLocalPosition(ToV3(selectionPos));
}

void BlueprintArrowComponent::Update() {
  if (!_arrow || !_player) return;
  Vec3 way = _player->TrPosition() - _arrow->Pose.Position();
  way.y = 0;
  if (way != Vec3(0)) _arrow->Pose.SetRotation(Engine::LookRotation(way));
}

void BlueprintArrowComponent::ReleaseSelection() {
  SetEnabled(false);
  if (_arrow) _arrow->SetParent({}, false);
  _selection = {};
}

void BlueprintArrowComponent::Dispose() {
  if (_arrow) Engine::Destroy(_arrow);
  _arrow = _selection = {};
  _arrowPrefab.reset();
  _player = nullptr;
}

}  // namespace Qel::Quarvo

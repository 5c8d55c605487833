/*
 * Makes an arrow from a template, hangs it on the selection and turns it towards the player.
 * SetSelection has to come before SetEnabled(true), which needs a parent for the new arrow, and
 * before Update, which needs the player. ReleaseSelection unhooks the arrow so that it can be hung
 * on another selection later.
 */
#include "entities/views/BlueprintArrowComponent.h"

#include "engine/base/Maths.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Material.h"
#include "helpers/values/Conversions.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

bool BlueprintArrowComponent::Enabled() const { return _arrow && _arrow->IsActive(); }

void BlueprintArrowComponent::MakeArrow() {
  constexpr int AFTER_FAINT = 2470;  // render queue of the solid arrow: drawn after the faint one
  _arrow = Engine::Instantiate(*_arrowPrefab, _selection);
  // Looked up before the second arrow hangs below this one, so that the search cannot end at the
  // faint one's renderer.
  const auto solid = _arrow->Find<Engine::BodyRenderer>(true);
  const Engine::ObjectRef behind = Engine::Instantiate(*_arrowPrefab, _arrow);
  behind->Pose.SetLocalPosition({});
  const auto faint = behind->Find<Engine::BodyRenderer>(true);
  if (!solid || !faint) return;
  solid->SetRenderQueue(AFTER_FAINT);
  // The shader is changed on a copy, so the material that the piece came with keeps its own.
  const Engine::MaterialPtr look = faint->Piece().Material()->Copy();
  look->SetShader("FigureBehind");
  faint->Piece().SetMaterial(look);
}

void BlueprintArrowComponent::SetEnabled(bool on) {
  if (!_arrow && on && _arrowPrefab && _selection) MakeArrow();
  if (_arrow) _arrow->SetActive(on);
}

void BlueprintArrowComponent::SetSelection(Engine::ObjectRef selection, IPlayerController& player) {
  if (_arrow) _arrow->SetParent(selection, false);
  _selection = selection;
  _player = &player;
}

void BlueprintArrowComponent::UpdateSelectionPosition(Vector3i selectionPos) {
  if (_selection) _selection->Pose.SetLocalPosition(ToV3(selectionPos));
  _turnedTo.reset();
}

void BlueprintArrowComponent::Update() {
  if (!_arrow || !_player || _turnedTo == _player->TrPosition()) return;
  _turnedTo = _player->TrPosition();
  Vec3 way = *_turnedTo - _arrow->Pose.Position();
  way.y = 0;
  // With the height left out the arrow stays upright. A player straight above or below gives no
  // direction, so the old rotation stays.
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

// The arrow over the next block of a building plan: it points to the player. Hangs on the mark of the chosen block.
// Behind hills and walls it is still seen, faintly. Main thread.
#pragma once

#include <optional>

#include "engine/base/Vec.h"
#include "engine/scene/Template.h"
#include "entities/IQelComponent.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IPlayerController;

class BlueprintArrowComponent final : public IQelComponent {
 public:
  explicit BlueprintArrowComponent(Engine::TemplatePtr arrow) : _arrowPrefab(std::move(arrow)) {}

  bool Enabled() const;
  void SetEnabled(bool on);  // the arrow is made when it is first wanted
  void SetSelection(Engine::ObjectRef selection, IPlayerController& player);
  void UpdateSelectionPosition(Vector3i selectionPos);
  void Update();            // every frame while the plan is looked at
  void ReleaseSelection();  // whoever owns the mark may destroy it: the arrow stays, hidden
  void Dispose() override;

 private:
  void MakeArrow();

  Engine::TemplatePtr _arrowPrefab;
  Engine::ObjectRef _arrow, _selection;
  IPlayerController* _player = nullptr;
  std::optional<Engine::Vec3> _turnedTo;  // the player's place; none: the arrow must be turned
};

}  // namespace Qel::Quarvo

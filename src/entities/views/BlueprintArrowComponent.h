// The arrow over the next block of a building plan: it points to the player. Hangs on the mark of the chosen block.
// Main thread.
#pragma once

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
  Engine::TemplatePtr _arrowPrefab;
  Engine::ObjectRef _arrow, _selection;
  IPlayerController* _player = nullptr;
};

}  // namespace Qel::Quarvo

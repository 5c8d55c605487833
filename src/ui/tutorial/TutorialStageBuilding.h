// The part of the course in which the player takes a block from his backpack, sets it down at a marked place and digs
// it out again. Main thread.
#pragma once

#include <optional>

#include "building/cursor/CubeCursor.h"
#include "core/signals/Subscriptions.h"
#include "kitlo/math/Vector3i.h"
#include "ui/tutorial/TutorialSteps.h"

namespace Qel::Quarvo {

class IWorld;
struct BlockChangedData;

class TutorialStageBuilding final : public TutorialStageBase {
 public:
  void Begin() override;
  void Finish(bool notifyFinish, bool isSkipped) override;

  // A free cell on solid ground beside `centerStart`.
  static std::optional<Vector3i> GetSuitableAdjacentPos(IWorld& world, Vector3i centerStart, int maxIters);

 protected:
  void OnCreate() override;
  void OnDestroy() override;
  void OnStepStarted(TutorialStepBase& step) override;
  void OnStepFinished(TutorialStepBase& step) override;
  void OnUpdate() override;

 private:
  bool IsAt(std::string_view step) const;
  void GiveBlock();
  void TakeBlock();     // into the first quick slot
  void PointToBlock();  // in the backpack
  void ChoosePlace();
  void MarkPlace(bool isBuilt);
  void PlaceIcon(const char* name, float height);
  void OnWorldBlockChanged(const BlockChangedData& changes);

  Engine::Ref<CubeCursor> _cubeCursor;
  Engine::ObjectRef _background;  // covers the screen until the block is in the hand
  Vector3i _buildTargPos;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

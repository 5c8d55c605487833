// Lines and boxes instead of single blocks, as the setting says: two taps name the ends. Only in creative worlds that
// nobody shares; elsewhere it rests. Main thread.
#pragma once

#include <array>
#include <memory>

#include "building/BaseBuildController.h"
#include "building/shapes/BuildCursor.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

class BaseShapeBuilder;

QEL_ENUM(BuildMode, int32_t, SingleBlock = 0, Line = 1, Rectangle = 2)

class SpecialBuildManager final : public BaseBuildController {
 public:
  SpecialBuildManager(IClientPlayerController& player, IServiceLocator& container);
  ~SpecialBuildManager() override;

  bool IsActive() const { return Mode() != BuildMode::SingleBlock; }
  BuildMode Mode() const;  // with what he holds: items that are no blocks are used as ever
  bool IsFirstPointSet() const;
  void FollowHand();  // every frame
  void ProcessUp(Engine::Vec2 screen);          // a tap
  void ProcessShowCursor(Engine::Vec2 screen);  // every frame
  void CancelBuilding();

  Engine::Event<bool> FirstPointSet;  // is there one now? Raised with every update of the cursors

 private:
  void SetBuildMode();
  void UpdateCursors();
  BaseShapeBuilder& GetBuilder() const { return *_builders[_buildMode == BuildMode::Line ? 0 : 1]; }
  AABBRaycastResult GetHit(Engine::Vec2 screen) const;  // there always is one
  Vector3i GetPoint(Engine::Vec2 screen) const;

  const bool _canBeActivated;
  std::array<std::unique_ptr<BaseShapeBuilder>, 2> _builders;
  Engine::Ref<BuildCursor> _buildCursor1, _buildCursor2;
  BuildMode _buildMode = BuildMode::SingleBlock;
  bool _wasActive = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

// Builds lines and boxes of blocks, if the setting says so: the player taps both ends. Only in creative worlds without
// other players. Main thread.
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
  BuildMode Mode() const;  // SingleBlock while the player holds an item that is no block
  bool IsFirstPointSet() const;
  void FollowHand();  // checks the held item in every frame
  void ProcessUp(Engine::Vec2 screen);          // a tap
  void ProcessShowCursor(Engine::Vec2 screen);  // every frame
  void CancelBuilding();

  Engine::Event<bool> FirstPointSet;  // with every update of the cursors; true: a start is set

 private:
  void SetBuildMode();
  void UpdateCursors();
  BaseShapeBuilder& GetBuilder() const { return *_builders[_buildMode == BuildMode::Line ? 0 : 1]; }
  AABBRaycastResult GetHit(Engine::Vec2 screen) const;  // in the air if there is no block
  Vector3i GetPoint(Engine::Vec2 screen) const;
  bool Floats(Engine::Vec2 screen, Vector3i point) const;

  const bool _canBeActivated;
  std::array<std::unique_ptr<BaseShapeBuilder>, 2> _builders;
  Engine::Ref<BuildCursor> _buildCursor1, _buildCursor2;
  BuildMode _buildMode = BuildMode::SingleBlock;
  bool _wasActive = false, _startFloats = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

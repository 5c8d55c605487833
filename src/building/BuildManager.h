// Builds and digs single blocks for the player: a tap uses the block at which he aims, or places the held one, a hold
// digs, and the cursor shows the block. The rules for changing the world are those of IBuildManager. Main thread.
//
// Does nothing while lines or boxes are built; see SpecialBuildManager.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <unordered_set>

#include "building/BaseBuildController.h"
#include "building/cursor/CubeCursor.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class DigRhythm;
class IMultiplayerMode;
enum class UIElement : int32_t;

class BuildManager final : public BaseBuildController {
 public:
  // What a tap has used; one that only places a block uses nothing. A second one would undo a toggle: shut the door
  // again, or empty the bucket.
  enum class Tapped { Nothing, Block, Toggle, Plan };

  static constexpr float ShowDelay = 3;  // s between two notices that the connection is lost

  BuildManager(IClientPlayerController& player, Engine::Ref<Quarvo::CubeCursor> cubeCursor, IServiceLocator& container);
  ~BuildManager() override;

  Tapped ProcessUp(Engine::Vec2 screen);  // for a tap
  // Every frame of a hold. A new one digs after so many seconds, because it may be a tap, unless SkipFirstWait was
  // called, as by buttons.
  void ProcessHold(Engine::Vec2 screen, float firstWait);
  void SkipFirstWait();
  void EndPress();                                         // finger or button is lifted
  void ProcessShowCursor(Engine::Vec2 screen, bool show);  // every frame
  void StopDig(bool changeDiggingState);
  bool HasDug() const;                         // whether the press digs, or has dug before
  bool IsOperable(Engine::Vec2 screen) const;  // whether a tap there uses a block, such as a door
  bool IsPlan(Engine::Vec2 screen) const;      // whether a tap there builds a block of a building plan

  // For the lessons in new worlds: blocks cannot be built on, dug or aimed at, except those at `exceptions`.
  void DisableBuilding(bool toDisable, std::span<const Vector3i> exceptions = {});
  bool BuildingDisabled() const { return _buildingDisabled; }

  Engine::Ref<Quarvo::CubeCursor> CubeCursor() const { return _cubeCursor; }

  Engine::Event<float> OnDigStart;  // with the seconds that digging will take
  Engine::Event<> OnDigStop;        // raised even if no block was being dug

 private:
  bool IsSpecialBuildModeEnabled() const;
  IMultiplayerMode* Mode() const;  // null: not a world on a server
  bool IsConnected();
  void Alert(UIElement text) const;
  void SetBuildMode();
  AABBRaycastResult FindTapped(Engine::Vec2 screen, AabbRaycastResultGetterType mode) const;
  bool Use(const AABBRaycastResult& hit);
  void Build(Engine::Vec2 screen);
  void ProcessDig(const AABBRaycastResult& hit);
  void CompleteDig(Vector3i place, BlockData block);
  bool CheckAirAndLiquidSurrounding(const AABBRaycastResult& hit) const;
  void ChangeDiggingState(bool active);
  bool IsAllowed(Vector3i place) const { return !_buildingDisabled || _allowed.contains(place); }

  Engine::Ref<Quarvo::CubeCursor> _cubeCursor;
  double _lastTimeShowAlert = 0;         // of the game's clock, s
  std::optional<Vector3i> _digBlockPos;  // the block that is being dug
  std::unique_ptr<DigRhythm> _rhythm;
  std::optional<Vector3i> _lastBlockHitParticlesPos;
  bool _isDigging = false, _buildingDisabled = false;
  int _buildMode = 0;
  std::unordered_set<Vector3i> _allowed;  // blocks that can be used while building is disabled
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

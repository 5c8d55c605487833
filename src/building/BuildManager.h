// The player's hand on the world, one block at a time: a tap uses the block that is aimed at or sets the held one, a
// hold digs, and the cursor shows where. The rules of the world are those of IBuildManager. Main thread.
//
// While lines or boxes are built it rests.
#pragma once

#include <optional>
#include <span>
#include <unordered_set>

#include "building/BaseBuildController.h"
#include "building/cursor/CubeCursor.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IMultiplayerMode;
enum class UIElement : int32_t;

class BuildManager final : public BaseBuildController {
 public:
  BuildManager(IClientPlayerController& player, Engine::Ref<Quarvo::CubeCursor> cubeCursor, IServiceLocator& container);
  ~BuildManager() override;

  bool ProcessUp(Engine::Vec2 screen);                     // a tap; true: it used a block
  void ProcessHold(Engine::Vec2 screen);                   // every frame of a hold
  void ProcessShowCursor(Engine::Vec2 screen, bool show);  // every frame
  void StopDig(bool changeDiggingState);
  // The first block of a hold waits a quarter of a second, in which a finger may turn out to tap. A button need not.
  void SkipFirstWait();

  // Of the first steps in the game: nothing but the exceptions can be built on, dug or aimed at.
  void DisableBuilding(bool toDisable, std::span<const Vector3i> exceptions = {});
  bool BuildingDisabled() const { return _buildingDisabled; }

  Engine::Ref<Quarvo::CubeCursor> CubeCursor() const { return _cubeCursor; }

  Engine::Event<float> OnDigStart;  // how many seconds it will take
  Engine::Event<> OnDigStop;        // also when nothing was being dug

 private:
  bool IsSpecialBuildModeEnabled() const;
  IMultiplayerMode* Mode() const;  // null: no server keeps this world
  bool IsConnected();
  void Alert(UIElement text) const;
  void SetBuildMode();
  bool Use(const AABBRaycastResult& hit);
  void Build(Engine::Vec2 screen);
  void ProcessDig(const AABBRaycastResult& hit);
  void CompleteDig(Vector3i place, BlockData block);
  bool CheckAirAndLiquidSurrounding(const AABBRaycastResult& hit) const;
  void ChangeDiggingState(bool active);
  bool IsAllowed(Vector3i place) const { return !_buildingDisabled || _allowed.contains(place); }

  Engine::Ref<Quarvo::CubeCursor> _cubeCursor;
  double _lastTimeShowAlert = 0, _lastDigTime = 0;  // of the game's clock, s
  std::optional<Vector3i> _digBlockPos;             // being dug
  std::optional<Vector3i> _lastBlockHitParticlesPos;
  bool _isDigging = false, _buildingDisabled = false;
  int _buildMode = 0;
  std::unordered_set<Vector3i> _allowed;  // although building is disabled
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

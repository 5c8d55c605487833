/*
 * Turns taps and the player's aim into calls on one of two shape builders, chosen by the build
 * mode. A first tap sets the start and a later one builds, while each frame between them moves the
 * cursors and renews the preview. The builder keeps the start point; the mode, the cursors and
 * whether the start seemed to float are kept here. Where shapes are not allowed, no builder
 * exists, so a check of IsActive or _canBeActivated has to come before GetBuilder is used.
 */
#include "building/shapes/SpecialBuildManager.h"

#include "blocks/Block.h"
#include "building/shapes/ShapeBuilder.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/VectorExtension.h"
#include "items/Hotbar.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

bool IsForShapes(const GameData& game) { return game.IsCreative() && RulesOf(game).MayBuildShapes; }

}  // namespace

// Whether shapes are allowed is decided once, here; a later change of the rules does not reach
// this object.
SpecialBuildManager::SpecialBuildManager(IClientPlayerController& player, IServiceLocator& container)
    : BaseBuildController(player, container), _canBeActivated(IsForShapes(*container.GameData())) {
  if (!_canBeActivated) return;
  _builders = {std::make_unique<LineBuilder>(player, container), std::make_unique<RectBuilder>(player, container)};
  if (container.WorldObjects()) {
    _buildCursor1 = BuildCursor::Make(*container.WorldObjects());
    _buildCursor2 = BuildCursor::Make(*container.WorldObjects());
  }
  // Takes over the present setting, as the event reports just later changes. Builders and cursors
  // must exist by now, because both are reset or updated.
  SetBuildMode();
  _subscriptions.Add<&SpecialBuildManager::SetBuildMode>(container.GameSettings()->OnBuildModeChange, this);
}

SpecialBuildManager::~SpecialBuildManager() {
  for (const Engine::Ref<BuildCursor>& cursor : {_buildCursor1, _buildCursor2})
    if (cursor) Engine::Destroy(Engine::ObjectRef(&cursor->Object()));
}

void SpecialBuildManager::SetBuildMode() {
  _buildMode = BuildMode(_container.GameSettings()->BuildMode());
  // Both are reset, not just the chosen one: a line begun before a change to Rectangle would
  // otherwise still have its start when the player returns to Line.
  for (const auto& builder : _builders) builder->Reset();
  UpdateCursors();
}

BuildMode SpecialBuildManager::Mode() const {
  const ItemPtr held = _canBeActivated ? Player.ItemInHand() : nullptr;
  // An empty hand keeps the mode, and a held item that is no block suspends it. _buildMode itself
  // is untouched, so the mode returns with the next block.
  return _canBeActivated && (!held || held->IsBlock) ? _buildMode : BuildMode::SingleBlock;
}

void SpecialBuildManager::FollowHand() {
  // Acts just in the frame where the state flips. Without builders both sides stay false, so
  // GetBuilder is not reached.
  if (_wasActive == IsActive()) return;
  // The start survives, so a player can take a tool in hand, go back to a block and finish the
  // shape.
  GetBuilder().ResetPreview();
  UpdateCursors();
}

bool SpecialBuildManager::IsFirstPointSet() const { return IsActive() && GetBuilder().IsFirstPointSet(); }

void SpecialBuildManager::UpdateCursors() {
  const bool hasStart = IsFirstPointSet();
  _wasActive = IsActive();
  if (_buildCursor1) _buildCursor1->SetEnabled(IsActive());
  if (_buildCursor2) _buildCursor2->SetEnabled(hasStart);
  FirstPointSet.Raise(hasStart);
}

void SpecialBuildManager::CancelBuilding() {
  if (!_canBeActivated) return;
  GetBuilder().Reset();
  UpdateCursors();
}

AABBRaycastResult SpecialBuildManager::GetHit(Engine::Vec2 screen) const {
  AABBRaycastResult hit = GetNearestNonLiquid(screen, false);
  if (hit != AABBRaycastResult::None) return hit;
  hit = {};  // in the air, at the end of the player's reach
  hit.Distance = GetDigDistance();
  // Rounded to whole blocks: an end at (4.6, 70.2, 8.9) becomes (5, 70, 9).
  const Vector3i end = RoundToV3i(GetCameraRay(screen).At(hit.Distance));
  hit.Point = {end.x, end.y, end.z};
  return hit;
}

// The cell in front of the face at which the player aims.
Vector3i SpecialBuildManager::GetPoint(Engine::Vec2 screen) const {
  return _container.World()->GetWorldBlockPos(GetHit(screen), true);
}

// Whether a point only seems to stand on the land below it, which is out of reach.
bool SpecialBuildManager::Floats(Engine::Vec2 screen, Vector3i point) const {
  // All three must hold: no block in reach, a view that goes downwards, and no collider right
  // under the point. A look at the horizon or the sky never counts as floating.
  return GetNearestNonLiquid(screen, false) == AABBRaycastResult::None && GetCameraRay(screen).Direction.y < 0 &&
         !_container.World()->GetBlock(point + Vector3i::Down).Block().IsCollider();
}

void SpecialBuildManager::ProcessUp(Engine::Vec2 screen) {
  if (!IsActive()) return;
  // The first tap needs no item, since it just marks a place; from then on there must be something
  // to build with.
  if (GetBuilder().IsFirstPointSet() && !Player.Hotbar()->SelectedItem()) {
    if (_container.UIManager()) _container.UIManager()->ShowNotice(UIElement::ItemIsNotSelected);
    return;
  }
  if (CanDig({}, Player, false)) {
    const Vector3i point = GetPoint(screen);
    // Has to be noted before SetPoint, after which the start counts as set. It cannot be worked
    // out later, when the player aims elsewhere.
    if (!GetBuilder().IsFirstPointSet()) _startFloats = Floats(screen, point);
    GetBuilder().SetPoint(point, false);
  }
  UpdateCursors();
}

void SpecialBuildManager::ProcessShowCursor(Engine::Vec2 screen) {
  if (!IsActive() || !CanDig({}, Player, false)) return;
  const Vector3i point = GetPoint(screen);
  BaseShapeBuilder& builder = GetBuilder();
  const bool floats = Floats(screen, point);
  // This return also protects the start: SetPoint takes its first call as the start, so a preview
  // call here would set one without a tap.
  if (!builder.IsFirstPointSet()) {
    if (_buildCursor1) _buildCursor1->Show(point, !floats);
    return;
  }
  if (_buildCursor1) _buildCursor1->Show(builder.StartPoint(), !_startFloats);
  UIElement error;
  // The reason for a refusal is not used here; the cursor gets just the verdict.
  const bool isValid = builder.IsValidPosition(point, error);
  if (_buildCursor2) _buildCursor2->Show(point, isValid && !floats);
  builder.SetPoint(point, true);
}

}  // namespace Qel::Quarvo

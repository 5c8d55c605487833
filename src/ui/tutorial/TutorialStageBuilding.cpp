/*
 * Leads the player through taking a grass block, building with it on a marked cell and digging it
 * out again. OnStepStarted() prepares each step, OnUpdate() keeps icons, cover and distance up to
 * date every frame, and OnWorldBlockChanged() ends the build and dig steps once the cell has
 * changed. They share _buildTargPos, which ChoosePlace() sets when the build step starts; the dig
 * step reuses it and so has to come later. Finish() clears marker and forced look however the
 * stage ends.
 */
#include "ui/tutorial/TutorialStageBuilding.h"

#include "blocks/Block.h"
#include "building/BuildManager.h"
#include "core/RandomManager.h"
#include "engine/gfx/Camera.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "helpers/values/Conversions.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/life/PlayerTeleportationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/tutorial/TutorialBasic.h"
#include "world/BlockChangedData.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float PULSE_SPEED = 5, PULSE = 0.05f;
constexpr int SEARCHES = 15;
// Up to IN_REACH from the target the player keeps his place; beyond TOO_FAR the step is begun
// again or ended.
constexpr float IN_REACH = 2, TOO_FAR = 5;  // blocks
constexpr std::string_view TAKE = "StepClickBlock", BUILD = "StepBuildBlock", DIG = "StepDestroyBlock";

}  // namespace

void TutorialStageBuilding::OnCreate() {
  TutorialStageBase::OnCreate();
  IServiceLocator& services = *IServiceLocator::Instance;
  _cubeCursor = CubeCursor::Make(*services.WorldObjects(), services.GameSettings());
  _cubeCursor->Object().Name = "CubeCursorTutorial";
  _cubeCursor->SetEnabled(false);
  Engine::Bind(Engine::ObjectRef(&Object()), "Background", _background);
  _subscriptions.Add<&TutorialStageBuilding::OnWorldBlockChanged>(services.World()->BlockChanged, this);
}

void TutorialStageBuilding::OnDestroy() {
  _subscriptions.Clear();
  // The cursor was made among the world's objects and not under this stage, so it has to be
  // destroyed separately.
  if (_cubeCursor) Engine::Destroy(Engine::ObjectRef(&_cubeCursor->Object()));
}

// A step can be the current one while its object is inactive; it does not count then, so nothing
// is drawn or finished for it.
bool TutorialStageBuilding::IsAt(std::string_view step) const {
  const TutorialStepBase* current = CurrentStep();
  return current && current->Object().Name == step && current->Object().IsActiveInTree();
}

// --- The block to build with

void TutorialStageBuilding::GiveBlock() {
  LocalPlayer()->Backpack()->Add(ItemSet::GetItemClone(ItemId::Grass_Block, 0, 1), 1, true);
}

// Puts the block into the first quick slot. It is the very stack of the backpack: for a copy another slot would have to
// pay.
void TutorialStageBuilding::TakeBlock() {
  IClientPlayerController& player = *LocalPlayer();
  const auto find = [&] {
    return player.Backpack()->GetFirstIndexWithSameItem(
        [](const Item& item) { return item.ItemId == ItemId::Grass_Block; });
  };
  if (find() < 0) GiveBlock();
  // Searched again, because the index is unknown until the block has been added.
  player.Hotbar()->SetInSlot(player.Backpack()->GetByIndex(find()), 0);
  player.Hotbar()->Select(0);
}

void TutorialStageBuilding::PointToBlock() {
  auto* step = dynamic_cast<TutorialStepClick*>(CurrentStep());
  auto* inventory = dynamic_cast<InventoryPanel*>(UIManager::Instance().GetPanel(PanelType::InventoryPanel));
  // Runs every frame of the step: it waits until the inventory is open, and stops once the step
  // has a target. If no cell shows the block yet, the next frame tries again.
  if (!step || !step->TargetSelectables().empty() || !inventory || !inventory->IsOpen()) return;
  inventory->PressTab("Backpack");
  const Engine::ObjectRef page = Engine::FindPart(inventory->Root(), "BackpackPage");
  for (const auto& cell : page->FindAll<BaseItemViewer>(false))
    if (cell->Item() && cell->Item()->ItemId == ItemId::Grass_Block)
      return step->AimAt({cell->Object().Find<Engine::Control>()});
}

// --- The place to build at

std::optional<Vector3i> TutorialStageBuilding::GetSuitableAdjacentPos(IWorld& world, Vector3i centerStart,
                                                                      int maxIters) {
  constexpr int NEIGHBOURS[][2] = {{-1, 1}, {0, 1}, {1, 1}, {-1, 0}, {1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  const auto isSolid = [&](Vector3i place) { return world.GetBlock(place).Block().IsCollider(); };
  Vector3i center = centerStart;
  // The first round looks around the start itself, later ones around a random cell near it. With
  // 15 rounds of 8 neighbours at most 120 cells are tested, repeats included.
  for (int i = 0; i < maxIters; ++i) {
    for (const auto& [x, z] : NEIGHBOURS) {
      const Vector3i place = center + Vector3i(x, 0, z);
      // A place must be free, stand on something solid and not be the start, where the player or
      // the target is.
      if (place != centerStart && !isSolid(place) && isSolid(place + Vector3i::Down)) return place;
    }
    const int x = Core::RandomManager::Next(-1, 2), z = Core::RandomManager::Next(-1, 2);
    // Counted from the start and not from the last center, so the search does not drift away.
    center = centerStart + Vector3i(x, 0, z);
  }
  return std::nullopt;
}

// Digs out what grows on the place and around it: from whichever side he taps, plants would take the tap.
static void DigPlants(Vector3i place) {
  IServiceLocator& services = *IServiceLocator::Instance;
  IWorld& world = *services.World();
  for (int x = -1; x <= 1; ++x)
    for (int z = -1; z <= 1; ++z) {
      const Vector3i cell = place + Vector3i(x, 0, z);
      if (world.GetBlock(cell).Block().BlockType() == BlockType::Cross)
        services.GeneralBuildManager()->Dig(world.CurrentDimension(), cell, LocalPlayer(), false);
    }
}

void TutorialStageBuilding::ChoosePlace() {
  IWorld& world = *IServiceLocator::Instance->World();
  IClientPlayerController& player = *LocalPlayer();
  const Vector3i here = player.CurrentPosWorld();
  const std::optional<Vector3i> beside = GetSuitableAdjacentPos(world, here, SEARCHES);
  // Without a fitting neighbour the nearest empty block has to do. That, or the way down to the
  // floor, may lead farther off, so the distance is measured only afterwards.
  _buildTargPos = BlockHelper::FindNearestFloor(
      world, beside ? *beside : BlockHelper::GetNearestEmptyBlock(world, here, true, false));
  const bool isNear = (_buildTargPos - here).magnitude() <= IN_REACH;
  // A target at (1, 0, 1) is about 1.41 away, and he stays on his cell. At (3, 0, 0) it is 3, more
  // than IN_REACH, and he is moved to a free cell beside the target.
  const std::optional<Vector3i> stand = isNear ? here : GetSuitableAdjacentPos(world, _buildTargPos, SEARCHES);
  // With nowhere to stand the whole stage ends, not just the step.
  if (!stand) return Finish(true, false);
  DigPlants(_buildTargPos);
  player.Teleportation()->TryTeleportTo(*stand, false, true);
}

// Marks the place. Before the block is there the player looks at the ground below it: through the empty cell he would
// aim at what lies behind.
void TutorialStageBuilding::MarkPlace(bool isBuilt) {
  IClientPlayerController& player = *LocalPlayer();
  // The cursor needs a block to enclose: the built one when digging, the ground under the empty
  // cell when building.
  const Vector3i marked = isBuilt ? _buildTargPos : _buildTargPos + Vector3i::Down;
  player.Camera()->StartForceLookingAt(ToV3(_buildTargPos) - Vec3(0, isBuilt ? 0 : 0.5f, 0));
  _cubeCursor->SetEnabled(true);
  _cubeCursor->Show(marked, IServiceLocator::Instance->World()->GetBlock(marked));
  StartResizeAnim(Engine::ObjectRef(&_cubeCursor->Object()), PULSE_SPEED, PULSE);
  // Building stays off but for this one cell. Finish() makes the call without a cell and so
  // withdraws the exception.
  player.BuildManager()->DisableBuilding(true, {&_buildTargPos, 1});
}

void TutorialStageBuilding::PlaceIcon(const char* name, float height) {
  const Engine::ObjectRef icon = Engine::FindPart(Engine::ObjectRef(&Object()), name);
  const Engine::Ref<Engine::Camera> camera = LocalPlayer()->Camera()->MainCamera();
  if (!icon || !camera) return;
  const Vec3 seen = camera->WorldToScreen(_cubeCursor->Object().Pose.Position() + Vec3(0, height, 0));
  // A point behind the camera has no meaningful place on the screen, so its icon is hidden.
  icon->SetActive(seen.z > 0);
  // Pixels become canvas units: pixel 960 at a scale factor of 1.5 lies at 640.
  Engine::RectNode::Of(*icon).SetAnchoredPosition(Engine::Vec2(seen) / UIManager::Instance().ScaleFactor());
}

// --- The steps

void TutorialStageBuilding::Begin() {
  TutorialStageBase::Begin();
  _background->SetActive(true);
}

void TutorialStageBuilding::OnStepStarted(TutorialStepBase& step) {
  if (!LocalPlayer()) return;
  if (step.Object().Name == TAKE) GiveBlock();
  if (step.Object().Name == DIG) MarkPlace(true);
  if (step.Object().Name != BUILD) return;
  _background->SetActive(false);
  TakeBlock();
  ChoosePlace();
  // ChoosePlace() may have finished the stage. Marking the cell then would bring back the cursor
  // and the forced look that Finish() has just cleared.
  if (StageInProcess()) MarkPlace(false);
}

void TutorialStageBuilding::OnStepFinished(TutorialStepBase& step) {
  if (step.Object().Name == BUILD || step.Object().Name == DIG) {
    StopResizeAnim(Engine::ObjectRef(&_cubeCursor->Object()));
    _cubeCursor->Hide();
    // After building the look stays fixed, as digging aims at the same cell.
    if (step.Object().Name == DIG && LocalPlayer()) LocalPlayer()->StopForcedLookingAtPos();
  }
  // Comes last, so that the clean-up above cannot hide the marker of a step that the base may
  // start next.
  TutorialStageBase::OnStepFinished(step);
}

void TutorialStageBuilding::OnUpdate() {
  IClientPlayerController* player = LocalPlayer();
  if (!player) return;
  if (IsAt(TAKE)) PointToBlock();
  // The cover stops touches, so it lies there only while something above it can be pressed.
  const auto* step = dynamic_cast<const TutorialStepClick*>(CurrentStep());
  _background->SetActive(step && step->IsPointing());
  const bool isBuilding = IsAt(BUILD), isDigging = IsAt(DIG);
  // The cursor lies on the ground cell while building, so half a block up puts the icon on its
  // upper face; for digging it sits in the middle of the block.
  if (isBuilding) PlaceIcon("BuildIcon", 0.5f);
  if (isDigging) PlaceIcon("DestroyIcon", 0);
  // While he is dead his position tells nothing; the distance is checked once he lives again.
  if ((!isBuilding && !isDigging) || player->Deceased()) return;
  // He has wandered off, or died and come back elsewhere.
  if ((_buildTargPos - player->CurrentPosWorld()).magnitude() <= TOO_FAR) return;
  // Six blocks away, for instance, building begins anew, while digging counts as done.
  if (isBuilding) return CurrentStep()->StartOver();
  CurrentStep()->Finish(true, false);
}

void TutorialStageBuilding::OnWorldBlockChanged(const BlockChangedData& changes) {
  const bool isBuilding = IsAt(BUILD);
  if (!isBuilding && !IsAt(DIG)) return;
  for (const BlockChangedDataItem& change : changes) {
    const bool wasSolid = change.OldData.Block().IsCollider(), isSolid = change.NewData.Block().IsCollider();
    // Building needs a change from passable to solid, digging the reverse. A plant that vanishes
    // from the cell is passable before and after, and ends neither. The return matters, as
    // finishing may change the current step.
    if (change.WorldBlockPos == _buildTargPos && wasSolid != isSolid && isSolid == isBuilding)
      return CurrentStep()->Finish(true, false);
  }
}

void TutorialStageBuilding::Finish(bool notifyFinish, bool isSkipped) {
  if (IsFinished()) return;
  // The stage can end in the middle of a step, by a skip or for want of a place, so
  // OnStepFinished() alone would not be enough to clear the marker.
  if (_cubeCursor) _cubeCursor->Hide();
  if (IClientPlayerController* player = LocalPlayer()) {
    player->BuildManager()->DisableBuilding(true);  // as in the rest of the course
    player->StopForcedLookingAtPos();
  }
  TutorialStageBase::Finish(notifyFinish, isSkipped);
}

}  // namespace Qel::Quarvo

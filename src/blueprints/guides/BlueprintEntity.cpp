/*
 * Ties a guide to an entity in the world that points out the next ghost and notices when the
 * building is done. Init finds the guide by dimension and corner and claims it through Mark.
 * OnUpdate compares the guide's Version with the one seen last and checks the selection again
 * after a change. A search ends in a new selection, in waiting for the player to step away, or in
 * handing the guide to BlueprintManager. The ray functions read the static list that Init fills.
 */
#include "blueprints/guides/BlueprintEntity.h"

#include <algorithm>

#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "blueprints/model/BoxCells.h"
#include "core/DebugQel.h"
#include "engine/scene/SceneObject.h"
#include "entities/views/BlueprintArrowComponent.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "native/BlockDatas.h"
#include "render/objects/WorldObjects.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

namespace {

// Puts three numbers of 0 to 255 into one word, as AdditionalData holds them: {5, 4, 3} becomes
// 327680 + 1024 + 3 = 328707, and Unpack gives {5, 4, 3} back. A negative or larger number would
// spill into its neighbours, so pack only box sizes and offsets from the corner.
int32_t Pack(Vector3i v) { return v.x << 16 | v.y << 8 | v.z; }
Vector3i Unpack(int32_t word) { return {word >> 16 & 255, word >> 8 & 255, word & 255}; }

}  // namespace

BlueprintEntity::BlueprintEntity(IServiceLocator& container) : Entity(container, EntityId::Blueprint) {
  const WorldObjects* objects = container.WorldObjects();
  auto arrow = std::make_unique<BlueprintArrowComponent>(objects ? objects->Get(GameObject::BlueprintArrow) : nullptr);
  _arrow = arrow.get();
  AddQelComponent(std::move(arrow), true);
}

BlueprintEntity::~BlueprintEntity() { std::erase(_activeEntities, this); }

void BlueprintEntity::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  _size = _selectionPos = {};
  _hasSelection = false;
  _checkSelectionEnabled = true;
  _seen = 0;
  Entity::Init(chunk, data, loaded, manualContinuation);
  Uid = data.StrData;
  // The record that MakeMark writes has just the size in slot 0. Slot 1 is added here because
  // SetSelectionPos writes to it without a check.
  AdditionalData.resize(2);
  _size = Unpack(AdditionalData[0]);
  _activeEntities.push_back(this);
  BlueprintManager* manager = _container.BlueprintManager();
  BlueprintData* guide = manager ? manager->FindAt(Dimension(), VoxelPosition()) : nullptr;
  // The first mark at this corner keeps the guide. A second one finds Mark taken and goes away
  // when OnUpdate compares the two.
  if (guide && !guide->Mark) guide->Mark = this;
}

void BlueprintEntity::InitView() {
  Entity::InitView();
  IClientPlayerController* player = LocalPlayer(_container);
  if (View()) View()->SetEnabled(false);  // it never moves, and shines by itself
  if (Frame() && player) _arrow->SetSelection(Frame(), *player);
  HideSelection();
}

Engine::ObjectRef BlueprintEntity::Frame() const { return View() ? View()->Object().ChildAt(0) : Engine::ObjectRef(); }

void BlueprintEntity::OnPutToPool() {
  _arrow->ReleaseSelection();
  std::erase(_activeEntities, this);
  Entity::OnPutToPool();
}

void BlueprintEntity::GetEntityData(EntityData& record) const {
  Entity::GetEntityData(record);
  record.StrData = Uid;
}

// --- Every frame

void BlueprintEntity::OnUpdate() {
  BlueprintManager* manager = _container.BlueprintManager();
  const GameData& game = *_container.GameData();
  if (!manager) return;
  if (game.IsCreative() && !BlueprintWorldExtention::MayUsePlans(game)) {  // guides rest while others play along
    if (_hasSelection) HideSelection();
    return;
  }
  BlueprintData* guide = manager->FindAt(Dimension(), VoxelPosition());
  if (!guide || game.IsSurvival()) {
    // The guide of this mark may be among the records that could not be read, so its ghosts are
    // kept.
    if (!guide && manager->HasUnreadGuides()) return;
    // The guide has to go first: Destroy spares ghosts for which IsOfAGuide still finds an owner.
    // The pointer must not be used after this call.
    if (guide) manager->BlueprintDestroyedAtPos(Dimension(), VoxelPosition());
    return Destroy();
  }
  if (guide->Mark.Get() != this) return Go();  // the guide has got another mark
  if (!_checkSelectionEnabled || guide->IsCelebrated || guide->IsStale) return;
  if (_seen != guide->Version && guide->IsLoaded()) {
    // Noted before the check, since that may finish the building and delete the guide. While the
    // box is not loaded the old number stays, so the change is not lost.
    _seen = guide->Version;
    CheckSelectionPosition(*guide);
  }
  if (_hasSelection) _arrow->Update();
}

void BlueprintEntity::CheckSelectionPosition(BlueprintData& guide) {
  const BlockData block = _container.World()->GetBlock(Dimension(), WorldSelectionPos());
  if (!_hasSelection || !block.IsVisibleBlueprint()) FindNextBlock(guide);
}

// Marks the first ghost that is visible and can be built, or else the first one that can be built.
void BlueprintEntity::FindNextBlock(BlueprintData& guide) {
  HideSelection();
  IWorld& world = *_container.World();
  IPlayerController* player = LocalPlayer(_container);
  if (!player) return;
  std::optional<Vector3i> next, fallback;
  // A ghost in the player's own cells puts off the finish. When he moves, OnPlayerWorldPosChange
  // raises Version and the search runs again.
  bool isPlayerInTheWay = false;
  ForEachCell(world, Dimension(), guide.Pos, guide.Size, [&](const BlockDataPosition& place, size_t index) {
    if (next || guide.Cells()[index] != BlueprintData::Cell::Missing) return;
    const BlockData block = place.BlockData();
    const Vector3i at = place.WorldPos;
    if (!block.IsBlueprint() || (fallback && !block.IsVisible())) return;
    if (BlueprintWorldExtention::IsPlayerThere(*player, Dimension(), at))
      isPlayerInTheWay = true;
    else if (BlueprintWorldExtention::CanBuildBlock(_container, Dimension(), at))
      (block.IsVisible() ? next : fallback) = at;
  });
  if (next) return SetSelectionPos(*next);
  if (fallback) {
    const BlockDataPosition place = world.GetBlockDataPosition(Dimension(), *fallback);
    BlockData ghost = place.BlockData();
    // CheckSelectionPosition accepts a visible ghost only; left hidden, this one would be searched
    // for again at the next change.
    ghost.SetIsVisible(true);
    place.SetBlock(ghost, true, false, true);
    SetSelectionPos(*fallback);
  } else if (!isPlayerInTheWay) {
    // Ghosts may still stand here if none of them can be built. The manager's Complete tries them
    // again and writes the rest.
    DoOnFinishActions(guide);
  }
}

void BlueprintEntity::SetSelectionPos(Vector3i worldPos) {
  // Relative to the mark: with the corner at (100, 64, 200), the ghost at (103, 65, 202) gives (3,
  // 1, 2), packed as 196866. Init does not read the packed value back; the selection is searched
  // for anew.
  _selectionPos = worldPos - VoxelPosition();
  _hasSelection = true;
  AdditionalData[1] = Pack(_selectionPos);
  _arrow->UpdateSelectionPosition(_selectionPos);
  _arrow->SetEnabled(true);
  if (Frame()) Frame()->SetActive(true);
}

void BlueprintEntity::HideSelection() {
  // _selectionPos keeps its old value, so WorldSelectionPos means something only while
  // HasSelection is true.
  _hasSelection = false;
  _arrow->SetEnabled(false);
  if (Frame()) Frame()->SetActive(false);
}

// --- Finishing the building, and removing the mark

void BlueprintEntity::DoOnFinishActions(BlueprintData& guide) {
  BlueprintWorldExtention::MergeWithWorld(_container, Dimension(), guide.Pos, guide.Size, Blueprint::Rotation::Degree0);
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendBlueprintBuildFinish({guide.BpCategory(), Uid}, guide.InitialBlockCount(), guide.TotalBlockCount(),
                                       "Manual", Blueprint::InstantPlacePrice);
  BlueprintWorldExtention::BlueprintWasBuilt();
  // Last, because without a show this call can build the rest and delete the guide, whose counts
  // the report above needs.
  _container.BlueprintManager()->CompleteBlueprintFromEntity(guide);
}

void BlueprintEntity::Destroy() {
  const BlueprintManager& manager = *_container.BlueprintManager();
  const IWorld& world = *_container.World();
  BlueprintBatch batch(_container);
  int seen = 0;
  ForEachCell(world, Dimension(), VoxelPosition(), _size, [&](const BlockDataPosition& place, size_t) {
    // Counts the cells that were reached: a box of 2 x 3 x 4 must give 24. With fewer, nothing is
    // applied, and as the guide is gone, OnUpdate comes here again.
    ++seen;
    if (place.BlockData().IsBlueprint() && !manager.IsOfAGuide(Dimension(), place.WorldPos))
      batch.Write(place, BlockDatas::AirBlock);
  });
  if (seen < _size.x * _size.y * _size.z) return;  // tried again when the whole box is loaded
  batch.Apply();
  Go();
}

void BlueprintEntity::Go() {
  HideSelection();
  try {
    RaiseDeathDisposedAction();
  } catch (const std::exception& failure) {  // a listener's error must not keep the entity alive
    Core::DebugQel::LogException(failure);
  }
  _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
}

// --- Aiming at the marked ghost

namespace {

Engine::Bounds MarkedCell(const BlueprintEntity& mark) {
  return Engine::Bounds::Around(ToV3(mark.WorldSelectionPos()), Engine::Vec3(1));
}

std::optional<float> HitMark(const BlueprintEntity& mark, const Engine::Ray& ray, float distance) {
  if (!mark.HasSelection() || mark.Dimension() != mark.Container().World()->CurrentDimension()) return {};
  const std::optional<float> hit = MarkedCell(mark).Hit(ray);
  return hit && *hit > 0 && *hit <= distance ? hit : std::nullopt;  // 0: the player stands in the marked cell
}

}  // namespace

BlueprintEntity* AABBGetFirstBlueprintSelectionHitEntity(const Engine::Ray& ray, float distance) {
  for (BlueprintEntity* mark : BlueprintEntity::ActiveEntities())
    if (HitMark(*mark, ray, distance)) return mark;
  return nullptr;
}

AABBRaycastResult AABBGetFirstBlueprintSelectionHit(const Engine::Ray& ray, float distance) {
  AABBRaycastResult nearest = AABBRaycastResult::None;
  for (const BlueprintEntity* mark : BlueprintEntity::ActiveEntities()) {
    const std::optional<float> hit = HitMark(*mark, ray, distance);
    if (!hit) continue;
    // Shortens the reach for the marks that follow. With hits at 6, 3 and 5 and a reach of 8, the
    // first two are taken in turn and 5 is refused.
    distance = *hit;
    const Vector3i place = mark->WorldSelectionPos();
    const Engine::Vec3 point = ray.Origin + ray.Direction * *hit;
    const BlockData block = mark->Container().World()->GetBlock(place);
    nearest = {.SurroundingBlock = SurroundingBlock(place, block, false, false),
               .Normal = AABBHelper::CalculateNormal(MarkedCell(*mark), point),
               .Point = point,
               .Distance = *hit};
  }
  return nearest;
}

}  // namespace Qel::Quarvo

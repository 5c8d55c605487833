/*
 * Turns taps into uses and placed blocks, and holds into digging, by the rules of the current
 * game. ProcessUp() finds the tapped block, lets Use() try it and calls Build() if that did
 * nothing. ProcessHold() picks a target and, when the rhythm allows, passes it to ProcessDig(),
 * which breaks it at once or has the cube cursor run for the digging time and then call
 * CompleteDig(). `_digBlockPos` and `_isDigging` tie the calls of one hold together. While lines
 * or boxes are built, the tap, hold and cursor calls return early.
 */
#include "building/BuildManager.h"

#include <utility>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "blueprints/guides/BlueprintManager.h"
#include "building/kinds/FarmHelper.h"
#include "engine/frame/Time.h"
#include "entities/drops/ItemHelper.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/Ladders.h"
#include "entities/movement/MovementController.h"
#include "furniture/FurnitureInfo.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/devices/DigRhythm.h"
#include "items/Item.h"
#include "kitlo/messages/WorldChangesRepository.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/looks/PlayerAnimationController.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/IGameSettings.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;
using Search = BaseBuildController::AabbRaycastResultGetterType;

namespace {

constexpr float CLIMB_SLOWNESS = 2;  // digging takes this many times as long on a ladder

DiggingEffects EffectsOf(const PlayerMob& body) {
  const IEffectManager& effects = *body.Effects();
  // MovementController::IsHeadInWater() also counts a block around his head with water below, and he digs his way out
  // of that at the usual speed.
  return {.IsHeadInWater = body.MovementController()->HeadPtr().BlockData().ItemId() == ItemId::Flowing_Water,
          .AquaAffinity = effects.AquaAffinity(),
          .DigMultiplayer = effects.DigMultiplayer(),
          .HasteFactor = effects.HasteFactor()};
}

}  // namespace

BuildManager::BuildManager(IClientPlayerController& player, Engine::Ref<Quarvo::CubeCursor> cubeCursor,
                           IServiceLocator& container)
    : BaseBuildController(player, container), _cubeCursor(cubeCursor), _rhythm(std::make_unique<DigRhythm>(container)) {
  // The event tells of later changes only, so the setting is read once here.
  SetBuildMode();
  _subscriptions.Add<&BuildManager::SetBuildMode>(container.GameSettings()->OnBuildModeChange, this);
}

BuildManager::~BuildManager() {
  if (_cubeCursor) Engine::Destroy(Engine::ObjectRef(&_cubeCursor->Object()));
}

void BuildManager::SetBuildMode() {
  _buildMode = _container.GameSettings()->BuildMode();
  // Must happen here: in this mode StopDig() and ProcessShowCursor() return before they could hide
  // it.
  if (_cubeCursor && IsSpecialBuildModeEnabled()) _cubeCursor->Hide();
}

// Whether lines or boxes are built. Where that is not allowed, single blocks are built whatever the setting says.
bool BuildManager::IsSpecialBuildModeEnabled() const {
  const ItemPtr held = Player.ItemInHand();
  return Player.SpecialBuildManager() && _buildMode != 0 && (!held || held->IsBlock) &&
         _container.GameData()->IsCreative() && RulesOf(_container).MayBuildShapes;
}

IMultiplayerMode* BuildManager::Mode() const { return _container.Network()->MultiplayerManager(); }

// True also where the rules need no connection. Where they do, a missing multiplayer mode counts
// as disconnected.
bool BuildManager::IsConnected() {
  if (!RulesOf(_container).NeedsConnection) return true;
  if (const IMultiplayerMode* mode = Mode(); mode && mode->IsConnected()) return true;
  const double now = Engine::Time::Now();
  // Answers false without a new notice. The time is not renewed here, so repeated taps do not put
  // off the next one.
  if (now - _lastTimeShowAlert <= ShowDelay) return false;
  _lastTimeShowAlert = now;
  if (_container.UIManager()) _container.UIManager()->ShowNotice(UIElement::ImpossibleToBuildDueToDisconnect);
  return false;
}

void BuildManager::Alert(UIElement text) const {
  if (!_container.UIManager()) return;
  _container.UIManager()->Show(PanelType::AlertPanel,
                               AlertPanelOptions(_container.LocalizationController()->GetDescription(text)));
}

// --- A tap

// The block that a tap means. On a meadow plants stand everywhere: a ghost of a building plan comes before them, and so
// does a door or gate, unless he sneaks to build there or holds bone meal. Who digs still gets the plant.
AABBRaycastResult BuildManager::FindTapped(Vec2 screen, Search mode) const {
  const AABBRaycastResult hit = GetNearest(screen, mode, true);
  if (hit.SurroundingBlock.BlockData().Block().BlockType() != Native::BlockType::Cross) return hit;
  const AABBRaycastResult behind = GetNearestCollider(screen, true);
  const BlockData block = behind.SurroundingBlock.BlockData();
  const bool isDoor = BlockHelper::IsDoor(block) || BlockHelper::IsFenceGate(block);
  const bool isPlantMeant = Player.PlayerMob()->IsSneaking() || FarmHelper::IsBoneMeal(Player.ItemInHand().get());
  // Stone behind grass gives the grass, a gate behind grass gives the gate, and a ghost behind
  // grass gives the ghost even while he sneaks.
  return block.IsBlueprint() || (isDoor && !isPlantMeant) ? behind : hit;
}

bool BuildManager::IsOperable(Vec2 screen) const {
  const AABBRaycastResult hit = FindTapped(screen, Search::NearestNonLiquid);
  return !Player.PlayerMob()->IsSneaking() && hit != AABBRaycastResult::None &&
         Is::Operable(hit.SurroundingBlock.BlockData().ItemId());
}

bool BuildManager::IsPlan(Vec2 screen) const {
  const AABBRaycastResult hit = FindTapped(screen, Search::NearestNonLiquid);
  return hit != AABBRaycastResult::None && hit.SurroundingBlock.BlockData().IsBlueprint();
}

// Refusals come first, then sacred objects, then use, then building. Tapped::Nothing also comes
// back when an item was placed against an ordinary block, so it does not mean that the world is
// unchanged.
BuildManager::Tapped BuildManager::ProcessUp(Vec2 screen) {
  using enum KitloCore::ItemId;
  if (IsSpecialBuildModeEnabled()) return Tapped::Nothing;
  const ItemPtr item = Player.ItemInHand();
  const ItemId held = item ? item->ItemId : Air;
  // A boat may hit anything, even flowing water; a bucket, bottle or lily pad passes through
  // flowing liquid to a source; other things pass through all liquid.
  const AABBRaycastResult hit =
      FindTapped(screen, held == Boat                                      ? Search::Nearest
                         : Is::OneOf<Bucket, Glass_Bottle, Lily_Pad>(held) ? Search::NearestSourceLiquid
                                                                           : Search::NearestNonLiquid);
  if (!IsConnected()) return Tapped::Nothing;
  const GameRules& rules = RulesOf(_container);
  if (!rules.MayPlace || hit == AABBRaycastResult::None) return Tapped::Nothing;
  if (!rules.MayPlaceHazards && Is::OneOf<Water_Bucket, Lava_Bucket, Bucket, TNT>(held)) return Tapped::Nothing;
  const Vector3i place = hit.SurroundingBlock.Position();
  const BlockData aimed = hit.SurroundingBlock.BlockData();
  // Comes before the reach check and in place of use and building: a tap is enough to dig such an
  // object.
  if (Mode() && Mode()->IsDestroyableSacredObject(place, aimed.ItemId(), aimed.DecorId())) {
    _container.GeneralBuildManager()->Dig(_container.World()->CurrentDimension(), place, &Player, false);
    return Tapped::Nothing;
  }
  if (!CanDig(hit.Point, Player, true)) return Tapped::Nothing;
  if (_container.BlueprintManager()) _container.BlueprintManager()->BlueprintBlockSelected(place, false);
  const bool isUsed = Use(hit);
  if (!isUsed) Build(screen);
  // Read again, since use or building may have changed the hand: a water bucket that has become an
  // empty one gives Toggle.
  const ItemPtr left = Player.ItemInHand();
  const bool isBucket = Is::OneOf<Bucket, Water_Bucket, Lava_Bucket>(held);
  if (isBucket && (!left || left->ItemId != held)) return Tapped::Toggle;
  // `aimed` was copied before the use, so this judges the block as it was when tapped.
  if (isUsed) return Is::Toggled(aimed.ItemId()) ? Tapped::Toggle : Tapped::Block;
  return aimed.IsBlueprint() ? Tapped::Plan : Tapped::Nothing;
}

// Uses the block that was tapped. True: the tap must do nothing else.
bool BuildManager::Use(const AABBRaycastResult& hit) {
  const BlockData block = hit.SurroundingBlock.BlockData();
  const Vector3i place = hit.SurroundingBlock.Position();
  // Both refusals return true, or ProcessUp() would go on to build after the alert.
  if (!_container.World()->CanChangeBlock(place)) {
    Alert(UIElement::CanNotUse);
    return true;
  }
  if (!Player.IsCanWrite()) {
    Alert(UIElement::CanNotEdit);
    return true;
  }
  // While building is disabled, other blocks are not used. False passes the tap on to Build(),
  // which checks the allowed places itself.
  if (_buildingDisabled && !BlockHelper::IsDoor(block) && !BlockHelper::IsFenceGate(block)) return false;
  // A clone, because the use may change the held item and the journal needs it as it was. An empty
  // hand gives a default Item.
  const ItemPtr held = Player.ItemInHand() ? Player.ItemInHand()->Clone() : std::make_shared<Item>();  // before the use
  if (!block.Block().Use(&Player, _container.World()->CurrentDimension(), place, hit.Normal, _container)) return false;
  if (Player.Animator()) Player.Animator()->PlayPutAnimation();
  if (QuestsJournal* journal = Player.QuestsJournal()) journal->ProcessUseOnBlock(*held, block);
  return true;
}

void BuildManager::Build(Vec2 screen) {
  const ItemPtr item = Player.ItemInHand();  // a copy, because building may empty the slot
  const ItemId id = item ? item->ItemId : ItemId::Void;
  const uint8_t decor = item ? item->DecorId : uint8_t(0);
  // Raised twice for furniture: with false before the attempt, even if that then fails, and with
  // true once the piece stands.
  const auto tellOfPiece = [&](bool isPlaced) {
    IFurnitureManager* furniture = id == ItemId::Furniture ? _container.FurnitureManager() : nullptr;
    const FurnitureInfo* piece = furniture ? furniture->GetFurnitureInfo(decor) : nullptr;
    if (piece) furniture->PieceUsed.Raise(*piece, isPlaced);
  };
  tellOfPiece(false);
  // Searched anew, as ProcessUp() may have aimed at liquid for a bucket or lily pad; here only a
  // boat does.
  AABBRaycastResult hit = FindTapped(screen, id == ItemId::Boat ? Search::Nearest : Search::NearestNonLiquid);
  if (hit == AABBRaycastResult::None || !CanDig(hit.Point, Player, true)) return;
  if (id == ItemId::Ladder) hit = AtNextRung(hit, Player.PlayerMob()->MovementController()->FeetPtr());
  const Vec3 look = GetLookDirection(Player);
  IBuildManager& rules = *_container.GeneralBuildManager();
  auto build = [&](bool checkOnly) {
    return rules.Build(hit, &Player, look, id, decor, item && item->IsBlock, item, checkOnly);
  };
  // A check without building finds the cell where the block would go, because that cell must be
  // allowed, not the block that was tapped.
  if (_buildingDisabled && !IsAllowed(build(true).WorldPos)) return;
  const NetBuildResult result = build(false);
  if (!result.Success) return;
  if (Player.Animator()) Player.Animator()->PlayPutAnimation();
  if (QuestsJournal* journal = Player.QuestsJournal()) journal->ProcessBuild(id, decor);
  tellOfPiece(true);
  if (IParticleManager* particles = _container.ParticleManager())
    particles->ShowBlockPutParticles(result.WorldPos, _container.World()->GetBlock(result.WorldPos));
}

// --- A hold

void BuildManager::SkipFirstWait() { _rhythm->SkipFirstWait(); }
void BuildManager::EndPress() { _rhythm->End(); }
bool BuildManager::HasDug() const { return _digBlockPos || _rhythm->HasDug(); }

void BuildManager::ProcessHold(Vec2 screen, float firstWait) {
  if (IsSpecialBuildModeEnabled()) return;
  const AABBRaycastResult solid = GetNearestNonLiquid(screen, true), collider = GetNearestCollider(screen, true);
  const AABBRaycastResult* hit = nullptr;
  // Something without a collider, such as a plant, wins unless it is farther than the collider. If
  // it is out of reach, or gas or liquid, the collider gets its chance.
  if (solid != AABBRaycastResult::None && (collider == AABBRaycastResult::None || solid <= collider) &&
      CheckAirAndLiquidSurrounding(solid))
    hit = &solid;
  else if (collider != AABBRaycastResult::None && CheckAirAndLiquidSurrounding(collider))
    hit = &collider;
  if (!hit) return StopDig(true);
  if (_rhythm->IsNext(*hit, AimAt(screen).Ray, firstWait)) ProcessDig(*hit);
}

bool BuildManager::CheckAirAndLiquidSurrounding(const AABBRaycastResult& hit) const {
  return CanDig(hit.Point, Player, true) && !Is::GasOrLiquid(hit.SurroundingBlock.BlockData().ItemId());
}

void BuildManager::ProcessDig(const AABBRaycastResult& hit) {
  if (!IsConnected()) return;
  const WorldData& world = _container.GameData()->WorldData;
  const Vector3i place = hit.SurroundingBlock.Position();
  const BlockData data = hit.SurroundingBlock.BlockData();
  const Block& block = data.Block();
  const bool isSurvival = world.GameType == GameType::Survival;
  const GameRules& rules = RulesOf(_container);
  if (!IsAllowed(place) || !rules.MayDig) return;
  if (Mode() && Mode()->IsDestroyableSacredObject(place, data.ItemId(), data.DecorId()))
    return CompleteDig(place, data);  // at once, since a mouse digs with another button than it taps
  // On a kept map in multiplayer only blocks listed among the world's changes can be dug; others
  // are refused without a notice.
  if (rules.MapIsKept && Mode() &&
      !Mode()->WorldChangesRepository().ContainsBlock(place, _container.World()->CurrentDimension()))
    return;
  if (!_container.World()->CanChangeBlock(place)) return Alert(UIElement::CanNotDig);
  if (!Player.IsCanWrite()) return Alert(UIElement::CanNotEdit);
  if (isSurvival && data.ItemId() == ItemId::Portal) return;

  // A hold comes here again and again. On the same block the running dig goes on; on another one
  // this call just ends the old dig, and a later call starts the new one. In creative `_isDigging`
  // stays set between blocks, so it must not count there.
  if (_isDigging && isSurvival) {
    if (_digBlockPos == place) return;  // still the same block
    return StopDig(true);
  }
  ChangeDiggingState(true);
  _digBlockPos = place;
  if (_cubeCursor) _cubeCursor->Show(place, data);

  const ToolType tool = Helper::GetToolType(&Player);
  const WeaponType weapon = Helper::GetWeaponType(&Player);
  const ItemMaterial material = Helper::GetMaterialType(&Player);
  const PlayerMob& body = *Player.PlayerMob();
  const DiggingEffects effects = EffectsOf(body);
  ISoundManager* sounds = _container.SoundsManager();
  // Broken at once, without the cursor's timer. Creative tells the listeners a length of PAUSE;
  // elsewhere an instant break raises no OnDigStart.
  if (world.GameType == GameType::Creative || block.IsBreakingInstantly(&effects, tool, weapon, material)) {
    if (world.GameType == GameType::Creative) OnDigStart.Raise(DigRhythm::PAUSE);
    CompleteDig(place, data);
    // Played after CompleteDig(), since StopDig() inside it ends the digging sound.
    if (sounds) sounds->PlaySingleDig(block, hit.Point);
    return;
  }
  float time = block.DiggingTime(&effects, tool, weapon, material);
  // 1.5 seconds become 3 on a ladder.
  if (body.MovementController()->State() == StateKind::Climb) time *= CLIMB_SLOWNESS;
  if (isSurvival && _container.ParticleManager()) {
    _container.ParticleManager()->ShowBlockHitParticles(place, data);
    _lastBlockHitParticlesPos = place;
  }
  OnDigStart.Raise(time);
  // May run after this call has returned, hence the copies of `place` and `data`. The cursor must
  // not call it once this manager is gone.
  if (_cubeCursor) _cubeCursor->Dig(block.IsDestroyable(), time, [this, place, data] { CompleteDig(place, data); });
  if (sounds) sounds->PlayDig(block, hit.Point);
}

// Ends a timed dig as well as an instant one. `block` is the block as it was before: Dig() changes
// the world, and the item in hand still needs the old kind afterwards.
void BuildManager::CompleteDig(Vector3i place, BlockData block) {
  _rhythm->Dig(place, block);
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowBlockDigParticles(place, block, true);
  _container.GeneralBuildManager()->Dig(_container.World()->CurrentDimension(), place, &Player, false);
  Player.UseItemInHand(false, ItemAction::Breaking, block);
  StopDig(false);  // the arm keeps digging as long as the hold lasts
  // Lets ProcessDig() take the next block as a new dig. The flag is cleared directly, because
  // ChangeDiggingState() would also stop the animation.
  if (_container.GameData()->IsSurvival()) _isDigging = false;
}

// May be called when no dig is running. OnDigStop is raised then too, so listeners must bear
// repeated calls. With false, the arm and `_isDigging` stay as they are.
void BuildManager::StopDig(bool changeDiggingState) {
  if (IsSpecialBuildModeEnabled()) return;
  _digBlockPos.reset();
  if (_cubeCursor) _cubeCursor->Hide();
  // Emptied while it is read, so the particles of one block are stopped once.
  const std::optional<Vector3i> crumbs = std::exchange(_lastBlockHitParticlesPos, {});
  if (crumbs && _container.ParticleManager()) _container.ParticleManager()->StopShowingBlockHitParticles(*crumbs);
  if (_container.SoundsManager()) _container.SoundsManager()->StopPlayingDig();
  if (changeDiggingState) ChangeDiggingState(false);
  OnDigStop.Raise();
}

void BuildManager::ChangeDiggingState(bool active) {
  _isDigging = active;
  if (Player.Animator()) Player.Animator()->PlayDigAnimation(active);
}

// --- The cursor

void BuildManager::ProcessShowCursor(Vec2 screen, bool show) {
  if (IsSpecialBuildModeEnabled()) return;
  if (!show) {
    ChangeDiggingState(false);
    if (!_cubeCursor || !_cubeCursor->Enabled()) return;
  }
  const AABBRaycastResult hit = GetNearestNonLiquid(screen, true);
  if (!RulesOf(_container).MayDig) return;
  const Vector3i place = hit.SurroundingBlock.Position();
  if (!IsAllowed(place)) return;
  if (!show || hit == AABBRaycastResult::None || !CanDig(hit.Point, Player, true)) return StopDig(true);
  // Skipped only if the cursor already stands on the block being dug. When no dig is running,
  // `_digBlockPos` is empty and Show() is called each time.
  if (_cubeCursor && (_digBlockPos != place || _cubeCursor->LastShowPos != place))
    _cubeCursor->Show(place, hit.SurroundingBlock.BlockData());
  if (_container.BlueprintManager()) _container.BlueprintManager()->BlueprintBlockSelected(place, false);
}

void BuildManager::DisableBuilding(bool toDisable, std::span<const Vector3i> exceptions) {
  _buildingDisabled = toDisable;
  // Replaces the former exceptions, also when building is enabled again. The places are copied, so
  // the caller's span need not last.
  _allowed = {exceptions.begin(), exceptions.end()};
}

}  // namespace Qel::Quarvo

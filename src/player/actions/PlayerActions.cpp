#include "player/actions/PlayerActions.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "blocks/DropSet.h"
#include "blocks/Is.h"
#include "building/placing/EntityPlacement.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "entities/Entity.h"
#include "entities/EntityEnumerator.h"
#include "entities/EntityRays.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/drops/ItemHelper.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "entities/movement/MovementController.h"
#include "entities/projectiles/Bobber.h"
#include "entities/spectators/Spectator.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/devices/DigRhythm.h"
#include "input/devices/FingerTimes.h"
#include "items/Hotbar.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/looks/PlayerAnimationController.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IUIManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/AABBRaycastResult.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;
using Search = BuildManager::AabbRaycastResultGetterType;
using Tapped = BuildManager::Tapped;

namespace {

constexpr float CLICK = 0.25f;        // s; whoever holds the button longer means what he digs
constexpr float LONGEST_OFFSET = 20;  // blocks between camera and head, up to which reach grows
constexpr float BEHIND = -0.2f;       // cosine: in third person creatures behind the player are passed
constexpr float SELECT_REACH = 5;     // blocks
constexpr float CLOSE = 20;           // degrees: height of the view in which he looks at a creature

Vec2 Middle() {
  const Engine::PixelSize size = Engine::Screen::Size();
  return Vec2(size.Width, size.Height) * 0.5f;
}

// Whether a short press may be meant for a screen that has just been taken from him. It strikes, but changes no block.
bool IsForScreen(const IServiceLocator& container) {
  const IUIManager* screens = container.UIManager();
  return screens && !screens->DoKeysOpenScreens();
}

}  // namespace

PlayerActions::PlayerActions(IClientPlayerController& player, IServiceLocator& container)
    : _player(player), _container(container), _nearby(std::make_unique<EntityEnumerator>(container)) {
  Engine::Ref<CubeCursor> cursor;
  if (_container.WorldObjects()) cursor = CubeCursor::Make(*_container.WorldObjects(), _container.GameSettings());
  _building = std::make_unique<Quarvo::BuildManager>(player, cursor, container);
  _shapes = std::make_unique<Quarvo::SpecialBuildManager>(player, container);
}
PlayerActions::~PlayerActions() = default;

// The point of the screen at which the player aims: its middle with split controls and while lines or boxes are built,
// else that of the finger.
Vec2 PlayerActions::Point(Vec2 screen) const {
  const bool isFirstPerson = !_player.Camera() || _player.Camera()->CamType() == CamType::FPC;
  if (!_shapes->IsActive() && (!_container.GameSettings()->SplitControls() || !isFirstPerson)) return screen;
  return Middle();
}

// --- The creature that the player aims at

Entity* PlayerActions::CheckHitTarget(Vec2 screen, float& distance, float angle, Entity* target, float maxDistance,
                                      bool onlyHead) {
  distance = 0;
  if (!_player.Camera() || (target && target == _player.PlayerMob())) return nullptr;
  BuildManager::Aim& aim = _building->AimAt(screen);
  const bool isUsual = angle <= 0 && !target && maxDistance < 0 && !onlyHead;
  if (!isUsual || !aim.Creature) {
    const EntityRays::Hit hit = FindHitTarget(aim.Ray, angle, target, maxDistance, onlyHead);
    if (!isUsual) return distance = hit.Distance, hit.Entity;
    aim.Creature = hit;
  }
  if (aim.Creature->Entity) _hitPoint = aim.Creature->Point;
  distance = aim.Creature->Distance;
  return aim.Creature->Entity;
}

// The nearest creature that the ray hits; none: an empty hit with distance 0.
EntityRays::Hit PlayerActions::FindHitTarget(const Engine::Ray& ray, float angle, Entity* target, float maxDistance,
                                             bool onlyHead, const std::function<bool(Entity&)>& skips) const {
  _nearby->Reset();
  target ? _nearby->Set(target) : _nearby->Set(RoundToV3i(ray.Origin));

  const bool isFirstPerson = _player.Camera()->CamType() == CamType::FPC;
  const auto isBehind = [&](const Entity& entity) {
    const Vec3 way = entity.Position() - _player.TrPosition();
    return !isFirstPerson && Engine::SquaredLength(way) > 0 &&
           glm::dot(_player.TrForward(), Engine::Normalize(way)) < BEHIND;
  };
  _nearby->Skip([&](Entity& entity) { return isBehind(entity) || (skips && skips(entity)); });
  float reach = maxDistance < 0 ? float(_player.PlayerStats()->MeleeAttackDistance()) : maxDistance;
  if (!isFirstPerson && _player.Head()) {
    const float offset = glm::length(_player.CameraStart() - _player.Head()->Pose.Position());
    if (offset < LONGEST_OFFSET) reach += offset;
  }
  EntityRays::Hit hit;
  if (angle > 0) {
    const Engine::PixelSize size = Engine::Screen::Size();
    hit = EntityRays::AabbEntityRaycastWithAngle(ray, reach, angle, float(size.Width) / float(size.Height), *_nearby);
  } else {
    hit = EntityRays::AabbEntityRaycast(ray, reach, *_nearby, onlyHead);
  }
  return hit.Entity && !isBehind(*hit.Entity) ? hit : EntityRays::Hit();
}

Entity* PlayerActions::EntitySelected() const { return FindEntity(_selected); }
void PlayerActions::Select(Entity* entity) { _selected = entity ? entity->Handle() : Engine::Handle<Entity>(); }
bool PlayerActions::IsRidden(const Entity& entity) const {
  IVehicle* vehicle = _player.PlayerMob()->Vehicle();
  return vehicle && &vehicle->Entity() == &entity;
}

// Whether a block that is as near hides the creature at that distance. Blows and the action button pass open doors and
// gates (NearestWall); other presses may also mean to shut them.
bool PlayerActions::IsHidden(float distance, Vec2 screen, Search cover) const {
  const AABBRaycastResult block = _building->GetNearest(screen, cover, false);
  return block != AABBRaycastResult::None && block.Distance <= distance;
}

void PlayerActions::ShowCursor(Vec2 screen, bool show) {
  _presses.Follow();
  if (!_player.Camera() || _player.Deceased()) return;
  screen = Point(screen);
  _shapes->FollowHand();
  if (_shapes->IsActive()) return _shapes->ProcessShowCursor(screen);
  const Vec3 place = _player.TrPosition();
  auto isNear = [&](const Entity& entity) {
    return Engine::SquaredLength(entity.Position() - place) <= SELECT_REACH * SELECT_REACH;
  };
  const auto coverOf = [](const Entity* entity) {  // over a counter only the upper half is seen
    return dynamic_cast<const LivingCreature*>(entity) ? Search::NearestCover : Search::NearestWall;
  };
  auto isCovered = [&](const Entity& entity, float distance) {
    const Vec3 seen = _player.Camera()->MainCamera()->WorldToScreen(entity.Position());
    return IsHidden(distance, {seen.x, seen.y}, coverOf(&entity));
  };
  if (const Entity* selected = EntitySelected(); selected && !isNear(*selected)) Select(nullptr);

  float distance = 0;
  Entity* entity = CheckHitTarget(screen, distance);
  const auto* creature = dynamic_cast<const LivingCreature*>(entity);
  const bool isMet = entity && !IsHidden(distance, screen, coverOf(entity));
  if (const IVehicle* vehicle = _player.PlayerMob()->Vehicle()) {
    // The action button lets him get off, unless the crosshair itself meets somebody who is not aboard.
    if (!isMet || (creature && creature->Vehicle() == vehicle)) entity = nullptr;
  } else if (!entity) {
    const Vec2 middle = Middle();
    const float angle = _container.GameSettings()->FieldOfView();
    // Who looks roughly at a hungry hen means her, also when one that he has fed stands nearer, or his dog beside him.
    const auto offersNothing = [&](Entity& other) {
      return !isNear(other) || other.GetUsableAction(_player.ItemInHand(), &_player) == UIElement::None;
    };
    const Engine::Ray ray = _building->AimAt(middle).Ray;
    EntityRays::Hit hit = FindHitTarget(ray, CLOSE, nullptr, -1, false, offersNothing);
    if (!hit.Entity || isCovered(*hit.Entity, hit.Distance))
      hit = FindHitTarget(ray, angle, nullptr, -1, false, offersNothing);
    distance = hit.Distance;
    entity = hit.Entity ? hit.Entity : CheckHitTarget(middle, distance, angle);
  }
  _met = {};
  if (!entity) {
    Select(nullptr);
  } else if (isNear(*entity)) {
    if (isMet || !isCovered(*entity, distance)) {
      _met = entity->Handle();
      Select(entity->GetUsableAction(_player.ItemInHand(), &_player) != UIElement::None ? entity : nullptr);
    }
  }
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter(); statistic && !EntitySelected())
    statistic->ResetMobTameCounter();
  _player.UpdateActionButton();
  _building->ProcessShowCursor(screen, show);
}

// --- The action button

// Whether the player looks at the creature: the ray from the crosshair hits it, or passes close by.
bool PlayerActions::IsLookedAt(Entity& entity) {
  const Vec2 middle = Middle();
  float distance = 0;
  return (CheckHitTarget(middle, distance, -1, &entity) || CheckHitTarget(middle, distance, CLOSE, &entity)) &&
         !IsHidden(distance, middle, Search::NearestWall);
}

// Whether the action button offers to fish. Only touch screens need it to cast; on other devices it only shows when the
// bobber lies in water.
bool PlayerActions::OffersFishing() const {
  const Bobber* bobber = _player.Bobber();
  return Engine::Input::ActiveDevice() == Engine::InputDevice::Touch || (bobber && bobber->IsInWater);
}

void PlayerActions::UpdateActionButton() {
  ActionButtonPanelOptions next;
  next.UIElement = UIElement::None;
  const ItemPtr held = _player.ItemInHand();
  const QuadCoptersManager* copters = _container.QuadCoptersManager();
  const bool isSteering = copters && copters->IsViewOnQuadCopter();
  const bool isOffered = RulesOf(_container).CreaturesServe && !isSteering;
  if (isOffered && !_player.PlayerStats()->IsDead() && !_player.Deceased()) {
    if (!EntitySelected())
      if (IVehicle* vehicle = _player.PlayerMob()->Vehicle()) Select(&vehicle->Entity());
    Entity* selected = EntitySelected();
    if (held && held->ItemId == ItemId::Fishing_Rod && OffersFishing())
      next.UIElement = UIElement::FishButton;
    else if (selected)
      next.UIElement = selected->GetUsableAction(held, &_player);
    if (next.UIElement == UIElement::UseMobTrade && !IsLookedAt(*selected)) next.UIElement = UIElement::None;
    if (next.UIElement == UIElement::FishButton)
      next.Action = [this] {
        if (BeginsUse(UIElement::FishButton, nullptr)) _player.UseFishingRod();
      };
    else if (next.UIElement != UIElement::None)
      next.Action = [this] { _player.UseEntity(); };
  }
  if (next.UIElement == _actionButton.UIElement) return;
  _actionButton = std::move(next);
  _player.ActionButtonStateChanged.Raise(_actionButton);
}

void PlayerActions::RunActionButton() {
  if (const std::function<void()> action = _actionButton.Action) return action();  // a copy: it may replace the button
  if (RulesOf(_container).CreaturesServe || _player.Deceased()) return;
  EntitySelected() ? UseEntity() : TellIfItRests(FindEntity(_met));
}

// In worlds shared with friends nobody can feed, ride or untie a creature, and a notice says so. For vehicles IVehicle
// shows it.
void PlayerActions::TellIfItRests(const Entity* creature) {
  if (!creature || RulesOf(_container).CreaturesServe || !_container.UIManager()) return;
  const ItemPtr held = _player.ItemInHand();
  const auto* living = dynamic_cast<const LivingCreature*>(creature);
  if ((living && living->LeadKnot) ||
      SpawnManagerExtentions::IsUsedWith(creature->Id(), held ? held->ItemId : ItemId::Air))
    _container.UIManager()->ShowNotice(UIElement::RestsTogether);
}

UsePresses::Use PlayerActions::UseOf(Vec2 point) const {
  UsePresses::Use use{.Slot = _player.Hotbar()->SelectedSlot(), .Look = _building->GetCameraRay(point).Direction};
  const AABBRaycastResult hit = _building->GetNearestNonLiquid(point, true);
  if (Is::Toggled(hit.SurroundingBlock.BlockData().ItemId())) use.Toggle = hit.SurroundingBlock.Position();
  if (_shapes->IsActive()) use.Turn = 2;  // the corners of a short line lie close together
  return use;
}

bool PlayerActions::BeginsUse(UIElement what, const Entity* whom) {
  UsePresses::Use use = UseOf(Middle());
  use.What = what;
  if (whom) use.Whom = whom->Handle();
  return _presses.Begins(use);
}

// Whether a press there only repeats the one before it. The other blocks of a building plan count.
bool PlayerActions::IsSecondHalf(Vec2 point, float held) const {
  return _presses.IsSecondHalf(UseOf(point), held) && !_building->IsPlan(point);
}

void PlayerActions::UseEntity() {
  Entity* entity = EntitySelected();
  if (!entity) return;
  const UIElement use = entity->GetUsableAction(_player.ItemInHand(), &_player);
  if (!BeginsUse(use, entity)) return;
  if (use == UIElement::None) TellIfItRests(entity);
  entity->DoUsableAction(_player.ItemInHand(), &_player);
  if (use != UIElement::None) _player.Animator()->PlayPutAnimation();
  entity = EntitySelected();
  if (entity && entity->GetUsableAction(_player.ItemInHand(), &_player) == UIElement::None) Select(nullptr);
  _player.UpdateActionButton();
}

// --- Taps and holds of a finger

// What keeps a finger from somebody. Whoever taps the leaf of an open door shuts it, and whoever taps an open gate
// harms no cow behind it.
Search PlayerActions::CoverOfTap(const Entity& entity) const {
  return IsFoe(entity) ? Search::NearestLeaf : Search::NearestDrawn;
}

// Whether a tap there would use a block, or build one of a building plan.
bool PlayerActions::MayUse(Vec2 screen) {
  screen = Point(screen);
  float distance = 0;
  const Entity* entity = CheckHitTarget(screen, distance);
  if (entity && !IsHidden(distance, screen, CoverOfTap(*entity))) return false;
  return _building->IsOperable(screen) || _building->IsPlan(screen);
}

bool PlayerActions::IsFoe(const Entity& entity) const {
  return SpawnManagerExtentions::IsHostileMob(entity.Id()) ||
         (RulesOf(_container).PlayersHarmEachOther && dynamic_cast<const Spectator*>(&entity));
}

// Whether a finger that rests there can only mean a blow.
bool PlayerActions::MeetsFoe(Vec2 screen) {
  float distance = 0;
  Entity* entity = CheckHitTarget(screen, distance);
  return entity && IsFoe(*entity) && !IsHidden(distance, screen, CoverOfTap(*entity)) &&
         entity->GetUsableAction(_player.ItemInHand(), &_player) == UIElement::None;
}

bool PlayerActions::BuildBlock(Vec2 screen, float held) {
  if (_player.Deceased()) return false;
  const bool wasHold = Engine::Time::Now() - _lastHold <= held;
  const bool isTap = held < FingerTimes::TAP || !wasHold;
  // A loaded crossbow shoots when a slow press ends, but not when that opens a door.
  const bool isForBlock = isTap && (MayUse(screen) || IsSecondHalf(Point(screen), held));
  _player.ReleaseItem(screen, isForBlock ? 0 : held);
  const bool hasActed = isTap && Tap(screen, held);
  _used = {};  // the finger is gone
  return hasActed || wasHold;
}

bool PlayerActions::Tap(Vec2 screen, float held) {
  if (IsSecondHalf(Point(screen), held) && !MeetsFoe(Point(screen))) return _presses.Skip(), true;
  const bool mayStrike = RulesOf(_container).BlowsHurtPlayers;  // not in a snowball fight
  return (mayStrike && (TryAttack(screen, true) || MeetsKilled(Point(screen), true))) || IsForScreen(_container) ||
         UseBlock(screen);
}

bool PlayerActions::DigBlock(Vec2 screen, float held) {
  if (_player.Deceased() || !Hold(screen, held)) return false;
  _lastHold = Engine::Time::Now();
  return true;
}

// False: nothing has come of it yet, and the finger may still be that of somebody who taps slowly.
bool PlayerActions::Hold(Vec2 screen, float held) {
  if (HasUsedBlock()) return true;
  if (_shapes->IsActive()) return held >= FingerTimes::DIG;
  const bool mayBeTap = held < FingerTimes::DIG;
  if (mayBeTap && IsSecondHalf(Point(screen), held)) return false;
  if (!(mayBeTap && MayUse(screen)) && _player.HoldItem(screen, held)) return true;
  if (mayBeTap && MeetsFoe(Point(screen))) return false;
  // Digging waits for whoever taps very slowly, except in rounds, where every moment counts.
  if (held < FingerTimes::SLOW_USE && MayUse(screen) && !RulesOf(_container).PlayersHarmEachOther) return false;
  if (std::exchange(_player.CanHitVehicle, false) && !_player.PlayerMob()->IsSneaking() &&
      CheckHitVehicle(Point(screen))) {
    _used = Tapped::Block;  // else it would dig the rails below him
    return true;
  }
  _building->ProcessHold(Point(screen), FingerTimes::DIG - FingerTimes::HOLD);
  return !mayBeTap || _building->HasDug();
}

void PlayerActions::PointerUp() {
  _hasTried = false;
  _building->EndPress();
  _player.CanHitVehicle = true;
  _used = {};
}

bool PlayerActions::CheckHitVehicle(Vec2 screen) {
  float distance = 0;
  Entity* entity = CheckHitTarget(screen, distance);
  if (!entity || IsRidden(*entity) || distance > MaxHitVehicleDistance || IsHidden(distance, screen)) return false;
  Select(entity);
  UseEntity();
  return true;
}

// --- Buttons

// Whom a blow meets. It goes on past the animal or vehicle that carries the player.
Entity* PlayerActions::FindVictim(Vec2 screen, float& distance) {
  Entity* entity = CheckHitTarget(screen, distance);
  if (!entity || !IsRidden(*entity)) return entity;
  const EntityRays::Hit hit = FindHitTarget(_building->AimAt(screen).Ray, -1, nullptr, -1, false,
                                            [&](const Entity& other) { return &other == entity; });
  if (hit.Entity) _hitPoint = hit.Point;
  distance = hit.Distance;
  return hit.Entity;
}

// Whether a press there meets the body of the creature that he has just killed. Who strikes on has not seen yet that it
// is dead, so the press neither digs nor uses the block behind the body.
bool PlayerActions::MeetsKilled(Vec2 screen, bool isTap) {
  constexpr int LATE = 14;  // ticks
  if (_container.VantorEvents()->Time() - _lastAttackTime > LATE) return false;
  if (_player.Hotbar()->SelectedSlot() != _lastAttackSlot) return false;  // he has chosen another thing for it
  Entity* victim = FindEntity(_lastVictim);
  float distance = 0;
  return victim && victim->IsFallen() && CheckHitTarget(screen, distance, -1, victim) &&
         !IsHidden(distance, screen, isTap ? CoverOfTap(*victim) : Search::NearestWall);
}

bool PlayerActions::TryAttack(Vec2 screen, bool isTap) {
  if (_player.Deceased() || _shapes->IsActive()) return false;
  screen = Point(screen);
  float distance = 0;
  Entity* entity = FindVictim(screen, distance);
  if (!entity) return false;
  const AABBRaycastResult block =
      _building->GetNearest(screen, isTap ? CoverOfTap(*entity) : Search::NearestWall, false);
  const bool isInBlock = block.SurroundingBlock.Position() == RoundToV3i(entity->Position()) &&
                         !BlockHelper::IsDoor(block.SurroundingBlock.BlockData());
  if (block != AABBRaycastResult::None && block.Distance <= distance && !isInBlock) return false;
  return Strike(*entity, screen);
}

bool PlayerActions::Strike(Entity& victim, Vec2 screen) {
  const int64_t now = _container.VantorEvents()->Time();
  // Not sooner than the victim can be hurt again: else the blow would be lost, and the time until the next one, too.
  if (now - _lastAttackTime <= _player.PlayerMob()->AttackCooldown()) return true;
  _player.EnableRun(false);
  _player.Animator()->PlayAttackAnimation();
  _lastAttackTime = now;
  _lastAttackSlot = _player.Hotbar()->SelectedSlot();
  _lastVictim = victim.Handle();
  if (const auto* other = dynamic_cast<const Spectator*>(&victim); other && uint8_t(other->Team()) == _player.Team())
    return true;  // team mates do not hurt each other
  if (Dress(victim)) return true;
  const ItemPtr held = _player.ItemInHand();
  _player.IncreaseExhaustionInternal(ExhaustionType::AttackingAnEnemy);
  victim.ProduceImpact(_player.PlayerStats()->Damage(), _building->GetCameraRay(screen).Direction, held,
                       DamageType::Player, _player.PlayerMob());
  if (held) _player.UseItemInHand(false, ItemAction::Hitting, BlockData());
  return true;
}

// Puts the held piece of armour on, or with an empty hand takes off the piece that the last ray has hit.
bool PlayerActions::Dress(Entity& stand) {
  const ItemPtr held = _player.ItemInHand();
  ItemPtr removed;
  if (!stand.UseEntityPart(held, removed, _hitPoint)) return false;
  if (held) _player.Backpack()->RemoveByIndex(held->BackpackId(), 1, true);
  if (removed) Helper::TakeItemToBackpack(_player, removed, _container);
  return true;
}

bool PlayerActions::TryDress(Vec2 screen) {
  if (_player.Deceased() || _shapes->IsActive()) return false;
  screen = Point(screen);
  float distance = 0;
  Entity* entity = CheckHitTarget(screen, distance);
  if (!entity || IsHidden(distance, screen) || IsSecondHalf(screen, 0) || !Dress(*entity)) return false;
  _presses.End(UseOf(screen), Tapped::Toggle);  // else the second half of a double press would undress it again
  _player.Animator()->PlayPutAnimation();
  return true;
}

bool PlayerActions::UseBlock(Vec2 screen) {
  if (_player.Deceased()) return false;
  if (!HasUsedBlock() && (_isSecondHalf = IsSecondHalf(Point(screen), 0))) {
    _presses.Skip();
    _used = Tapped::Block;
  }
  if (_shapes->IsActive()) {  // a press names one corner, however long it lasts
    if (std::exchange(_used, Tapped::Toggle) == Tapped::Nothing) {
      _shapes->ProcessUp(Point(screen));
      _presses.End(UseOf(Point(screen)), _used);
    }
    return true;
  }
  if (_presses.HasJustBoarded(_player.Hotbar()->SelectedSlot())) return false;
  const ItemPtr held = _player.ItemInHand();
  if (held && held->ItemId == ItemId::Picker && _container.GameData()->IsCreative())
    return _player.PickSameBlock(screen), true;
  screen = Point(screen);
  float distance = 0;
  const Entity* entity = CheckHitTarget(screen, distance);
  if (entity && !IsHidden(distance, screen) &&
      (entity->Id() == EntityId::Boat || (entity->Id() == EntityId::PrimedTNT && held)))
    return false;
  // A button that is held at a building plan goes on to its other blocks, and sets nothing before them.
  if (_used == Tapped::Nothing) {
    const UsePresses::Use use = UseOf(screen);  // before a door opens
    _used = _building->ProcessUp(screen);
    const UsePresses::Use next = UseOf(screen);
    if (HasUsedBlock())
      _presses.End(use, _used);
    else if (next.Toggle && !use.Toggle && _building->IsOperable(screen))
      _presses.End(next, _used);  // he has placed a door
  } else if (_used == Tapped::Plan && _building->IsPlan(screen)) {
    _building->ProcessUp(screen);
  }
  return HasUsedBlock();
}

// Who opens a door throws no snowball. But a press that lasts is no half of a double one: he eats, or draws his bow.
bool PlayerActions::IsForBlock(float held) const {
  return HasUsedBlock() && !(_isSecondHalf && held >= FingerTimes::DIG);
}

// A press of the build button has had no effect. If it has met a creature that rests among friends, a notice says so.
// Not with a block, a boat or the like in hand: that has found no place here, and was not meant for the creature.
void PlayerActions::UseNothing(Vec2 screen) {
  const ItemPtr held = _player.ItemInHand();
  const bool isBuilding = held && (held->IsBlock || StaysSetOut(held->ItemId));
  if (_player.Deceased() || std::exchange(_hasTried, true) || isBuilding) return;
  screen = Point(screen);
  float distance = 0;
  const Entity* entity = CheckHitTarget(screen, distance);
  if (entity && !IsHidden(distance, screen)) TellIfItRests(entity);
}

void PlayerActions::HoldDig(Vec2 screen, float held) {
  if (_player.Deceased()) return;
  if (held <= 0) {  // the press: the arm strikes, at the air too
    _building->SkipFirstWait();
    _player.Animator()->PlayAttackAnimation();
  }
  // Whoever clicks on and on after a screen has closed, or a foe has died, does not mean the block that he sees now.
  if (held < CLICK && (Engine::Mouse::ClicksOn() || IsForScreen(_container))) return;
  screen = Point(screen);
  if (held < CLICK && MeetsKilled(screen, false)) return _building->SkipFirstWait();
  _building->ProcessHold(screen, DigRhythm::PAUSE);
}

void PlayerActions::StopDig() {
  _building->EndPress();
  _building->StopDig(true);
}

void PlayerActions::PickSameBlock(Vec2 screen) {
  using enum KitloCore::ItemId;
  if (_container.GameData()->IsSurvival()) return;
  screen = Point(screen);
  const bool isDiving = _player.PlayerMob()->MovementController()->IsHeadInLiquid();  // then blocks count, not water
  float distance = 0;
  ItemId id = Air;
  uint8_t decor = 0;
  if (const Entity* entity = CheckHitTarget(screen, distance)) {
    id = entity->Id() == EntityId::Boat         ? Boat
         : entity->Id() == EntityId::Cart       ? Minecart
         : entity->Id() == EntityId::CartChest  ? CartChest
         : entity->Id() == EntityId::CartHopper ? CartHopper
         : entity->Id() == EntityId::CartTNT    ? CartTNT
                                                : Spawn_Egg;
    if (id == Spawn_Egg && (decor = SpawnEgg::GetDecorId(entity->Id())) == SpawnEgg::NO_EGG) return;
  } else if (const AABBRaycastResult hit = isDiving ? _building->GetNearestNonLiquid(screen, false)
                                                    : _building->GetNearestSourceLiquid(screen, false);
             hit != AABBRaycastResult::None) {
    const BlockData block = hit.SurroundingBlock.BlockData();
    switch (block.ItemId()) {
      case Portal:
      case Void:
        return;
      case Flowing_Water:
        id = Water_Bucket;
        break;
      case Flowing_Lava:
        id = Lava_Bucket;
        break;
      case Fire:
        id = Flint_and_Steel;
        break;
      case Burning_Furnace:
        id = Furnace;
        break;
      case Nether_Wart:
        id = Nether_Wart_Item;
        break;
      case Tripwire:
        id = String;
        break;
      default:
        id = block.ItemId();
        decor = uint8_t(DropSet::ItemVariant(id, block.DecorId()));
    }
  }
  if (ItemSet::HasItem(id, decor)) _player.SelectItemInCreativeBackpack(ItemSet::GetItemClone(id, decor, -1));
}

// --- Using up the held item

void PlayerActions::UseItemInHand(bool build, ItemAction action, BlockData onWhichUsed) {
  const ItemPtr held = _player.ItemInHand();
  if (!held || (!build && _player.PlayerMob()->IsBoatDriving())) return;  // a bucket is emptied aboard, too
  const WorldData& world = _container.GameData()->WorldData;
  if (build) {
    const bool isFull = held->ItemId == ItemId::Water_Bucket || held->ItemId == ItemId::Lava_Bucket;
    if (!isFull || world.GameType == GameType::Creative) return;
    _player.Backpack()->RemoveByIndex(held->BackpackId(), 1, true);
    return Helper::TakeItemToBackpack(_player, ItemSet::GetItemClone(ItemId::Bucket, 0, 1), _container);
  }
  const ItemPtr used = held->Clone();  // a copy, because the last use can break the item
  held->Use(action, onWhichUsed, *_container.GameData());
  if (QuestsJournal* journal = _player.QuestsJournal()) journal->ProcessUseItem(*used);
}

}  // namespace Qel::Quarvo

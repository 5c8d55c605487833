// What a lead does to a creature: it is pulled after the far end, is tied and set free, and the rope breaks.
#include <limits>

#include "blocks/Is.h"
#include "building/kinds/BlockFence.h"
#include "engine/frame/Time.h"
#include "entities/CreatureInfo.h"
#include "entities/LeadLine.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureAction.h"
#include "entities/drops/ItemHelper.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "input/hands/BaseHandController.h"
#include "items/ItemSet.h"
#include "player/life/PlayerLeashController.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/LeadData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr float LONGEST = 10;                     // blocks; beyond it the rope breaks
constexpr float BY_HAND = 4.9f, BY_FENCE = 3.5f;  // blocks that a creature may stray before it is pulled
constexpr float COMES_BACK = 5.0f / 7;            // share of that: so near it comes to its fence
constexpr float COMES_ALONG = 0.4f;               // and to the player, or it would stop in the gate behind him
constexpr float SHORTER = 0.94f;                  // each rope in his hand, as a share of the one before
constexpr int SEARCH_PAUSE = 5;                   // ticks

}  // namespace

Vec3 LivingCreature::LeadPos() const {
  if (!LeadKnot) return Position();
  if (LeadKnot->PlayerId.empty()) return LeadKnot->Pos;
  INetworkPlayer* player = _container.Network()->PlayerManager().GetPlayer(LeadKnot->PlayerId);
  if (!player) return LeadKnot->Pos;
  auto* person = dynamic_cast<IPlayerController*>(player);
  const BaseHandController* hand = person ? person->Hand() : nullptr;
  return hand ? hand->HandItemPos() : player->TrPosition() + Vec3(0, 0.6f, 0);
}

// The fence that the lead was tied to may have gone while the creature's column was not loaded.
bool LivingCreature::IsTiedToNothing() const {
  if (!LeadKnot->PlayerId.empty()) return false;
  const ItemId post = _container.World()->GetBlock(Dimension(), RoundToV3i(LeadKnot->Pos)).ItemId();
  return post != ItemId::Void && !Is::FenceWall(post);
}

PlayerMob* LivingCreature::Holder() const {
  INetworkPlayer* player = _container.Network()->PlayerManager().GetPlayer(LeadKnot->PlayerId);
  auto* person = dynamic_cast<IPlayerController*>(player);
  return person ? person->PlayerMob() : nullptr;
}

// Ten animals on ropes of one length would look like one.
float LivingCreature::RopeLength() const {
  float length = BY_HAND;
  PlayerLeashController* leash = LeadHolder();
  if (!leash) return length;
  for (const EntityRef<LivingCreature>& led : leash->LeashedCreatures()) {
    if (led.Get() == this) break;
    length *= SHORTER;
  }
  return length;
}

// The rope pulls it straight to its holder, but he may have gone through a gate or around a corner. It makes no detour
// on which the rope would break.
Vec3 LivingCreature::StepTo(PlayerMob& holder) {
  const int64_t now = _container.VantorEvents()->Time();
  if (!_wayToHolder || now >= _nextSearch) {
    if (!_wayToHolder) _wayToHolder = std::make_unique<CreatureActionPathBlock>();
    _wayToHolder->CreateNewPathAsync(*this, holder, true);
    _nextSearch = now + SEARCH_PAUSE;
  }
  const Vec3 next = ToV3(_wayToHolder->GetFollowPoint());
  const bool isStraight = _wayToHolder->NoNextPoint() || Engine::Length(next - holder.Position()) > LONGEST - 1;
  const Vec3 goal = isStraight ? holder.Position() : next;
  return Position() + PastOthers(*this, goal - Position(), &holder);
}

bool LivingCreature::CheckLead() {
  if (!LeadKnot && !_isPulledByLead) return false;
  PlayerMob* holder = LeadKnot ? Holder() : nullptr;
  const Vec3 knot = holder ? holder->Position() : LeadPos(), way = knot - Position();
  const float distance = Engine::Length(way), reach = holder ? RopeLength() : BY_FENCE;
  if (LeadKnot && (distance > LONGEST || IsTiedToNothing())) {
    RemoveLeadLine(true);
  } else if (_controller && _controller->WillFollowLeash()) {
    const bool isPulled = distance > reach;
    if (isPulled || (distance > reach * (holder ? COMES_ALONG : COMES_BACK) && _isPulledByLead)) {
      _isPulledByLead = true;
      const bool isLifted = isPulled && way.y > 0.9f * distance;  // the rope hangs straight down
      MoveOnTarget(holder && !isLifted ? StepTo(*holder) : knot, isPulled, false, 1);
      if (isLifted) {
        if (_movementController) _movementController->EnableFly(true);
        MoveVertical(1);
      } else if (!isPulled && _movementController) {
        _movementController->EnableFly(CanSoar());
      }
      return true;
    }
  }
  _wayToHolder = nullptr;
  if (std::exchange(_isPulledByLead, false)) {  // else it would go back to where it was heading before
    if (_controller) _controller->PlanAction();
    if (_movementController) _movementController->EnableFly(CanSoar());
  }
  return false;
}

void LivingCreature::CreateLeadLine() {
  if (!LeadKnot) return;
  _leadLine = std::make_unique<LeadLine>();
  if (LeadKnot->PlayerId.empty()) BlockFence::AddLeadKnot(WithDim(RoundToV3i(LeadKnot->Pos), Dimension()), _container);
  UpdateLeadLine();
  if (PlayerLeashController* leash = LeadHolder()) leash->LeadKnotUpdated(*this);
}

PlayerLeashController* LivingCreature::LeadHolder() const {
  if (!LeadKnot || LeadKnot->PlayerId.empty()) return nullptr;
  IClientPlayerController* player = LocalPlayer(_container);
  return player && player->PlayerId() == LeadKnot->PlayerId ? player->Leash() : nullptr;
}

void LivingCreature::UpdateLeadLine() {
  if (!_leadLine) return;
  _leadLine->Draw(Position() - Vec3(0, IsAdult() ? 0.0f : 0.25f, 0), LeadPos());
  if (const EntityGo* view = View()) _leadLine->SetLight(view->LastLightLevel(), view->CellLight());
}

void LivingCreature::RemoveLeadLine(bool drop) {
  _leadLine.reset();
  _wayToHolder.reset();
  if (!LeadKnot) return;
  if (PlayerLeashController* leash = LeadHolder()) leash->LeadKnotRemove(*this);
  const KitloCore::Vector3iD fence = WithDim(RoundToV3i(LeadKnot->Pos), Dimension());
  const bool wasTied = std::exchange(LeadKnot, nullptr)->PlayerId.empty();
  if (wasTied && BlockFence::LeadKnotIsEmpty(fence, _container)) BlockFence::RemoveLeadKnot(fence, _container);
  IDropManager* drops = _container.DropManager();
  const bool isOwn = RulesOf(_container).DecidesForCreatures;  // else the host drops the lead item: never two
  if (drop && drops && isOwn && _container.GameData()->IsSurvival())
    drops->DropItem(Dimension(), VoxelPosition(), ItemSet::GetItem(ItemId::Lead, 0)->Clone());
  if (_movementController) _movementController->EnableFly(CanSoar());
}

bool LivingCreature::CanLeash(IPlayerController* player) const {
  if (Id() == EntityId::Wolf && !HasOwner()) return false;
  IVehicle* ridden = player && player->PlayerMob() ? player->PlayerMob()->Vehicle() : nullptr;
  if (ridden && &ridden->Entity() == this) return false;
  if (Id() == EntityId::Wolf) return true;
  return !SpawnManagerExtentions::IsTrader(Id()) && !SpawnManagerExtentions::IsHostileMob(Id()) &&
         !SpawnManagerExtentions::IsAggressiveAnimal(Id()) && !CanSoar();
}

UIElement LivingCreature::GetUsableActionCore(const ItemPtr& item, IPlayerController* player) {
  if (!RulesOf(_container).CreaturesServe) return UIElement::None;
  if (LeadKnot) return UIElement::Unleash;
  if (item && item->ItemId == ItemId::Lead && CanLeash(player)) return UIElement::Leash;
  return _controller ? _controller->GetUsableActionCore(item, player) : UIElement::None;
}

void LivingCreature::DoUsableActionCore(const ItemPtr& item, IPlayerController* player) {
  if (!RulesOf(_container).CreaturesServe) return;
  const bool isSurvival = _container.GameData()->IsSurvival();
  ISoundManager* sounds = _container.SoundsManager();
  switch (GetUsableActionCore(item, player)) {
    case UIElement::Unleash:
      if (isSurvival && player)
        Helper::TakeItemToBackpack(*player, ItemSet::GetItem(ItemId::Lead, 0)->Clone(), _container);
      RemoveLeadLine(false);
      if (sounds && player) sounds->PlayUnleash(player->TrPosition());
      return;
    case UIElement::Leash:
      if (isSurvival && player->Backpack()) player->Backpack()->RemoveByIndex(item->BackpackId(), 1, true);
      LeadKnot = std::make_shared<LeadData>(LeadData{player->PlayerId(), player->TrPosition()});
      CreateLeadLine();
      if (sounds) sounds->PlayLeash(player->TrPosition());
      if (Vehicle()) SetVehicle(nullptr);
      return;
    default:
      if (_controller) _controller->DoUsableActionCore(item, player);
  }
}

}  // namespace Qel::Quarvo

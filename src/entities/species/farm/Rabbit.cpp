/*
 * Makes a rabbit flee when a player or wolf comes too near. Position updates of other creatures
 * and changes of the local player's held item both end in OnEntityPositionUpdated, which either
 * starts the flight or leaves the matter to CreatureBrains. Init subscribes to the held item and
 * Dispose ends that, so the handler is not called on a rabbit that is gone.
 */
#include "entities/species/farm/Rabbit.h"

#include <algorithm>

#include "engine/base/Maths.h"
#include "entities/CreatureInfo.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/Habits.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

using SpawnManagerExtentions::RABBIT_FOOD;
constexpr float FEARS_PLAYERS = 8, FEARS_WOLVES = 10, RUNS = 5;  // blocks

void Rabbit::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  // Clearing first means that a second Init on the same object does not leave two handlers behind.
  _subscriptions.Clear();
  if (IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer())
    _subscriptions.Add<&Rabbit::OnItemInHandChange>(player->OnItemInHandChange, this);
  CreatureBrains::Init(chunk, data, loaded);
}

void Rabbit::Dispose() {
  _subscriptions.Clear();
  CreatureBrains::Dispose();
}

// It runs as soon as the player puts away what it likes, also when his hand is empty then.
void Rabbit::OnItemInHandChange(const ItemPtr&, const ItemPtr&) {
  if (PlayerMob* body = LocalBody(_container)) OnEntityPositionUpdated(body->VoxelPosition(), *body);
}

// Only the local player's hand is looked at. The distance comes in squared, so the limit is
// squared as well and no root is needed.
bool Rabbit::IsLured(float squaredDistance) {
  PlayerMob* body = LocalBody(_container);
  const auto farthest = float(Info().MaxFollowDistance);
  return body && body->ItemInHand && IsItemAttracted(*body, body->ItemInHand->ItemId) &&
         squaredDistance < farthest * farthest;
}

void Rabbit::OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) {
  // Other creatures get 0, and since no squared distance is below 0, they always go to the base
  // class. A player 6 blocks away gives 36, less than 64, and the rabbit runs; at 9 blocks 81 is
  // too far for a player but still within the 100 of a wolf.
  const float feared = entity.Id() == EntityId::Player ? FEARS_PLAYERS
                       : entity.Id() == EntityId::Wolf ? FEARS_WOLVES
                                                       : 0;
  const Engine::Vec3 way = entity.Position() - Position();
  const float distance = Engine::SquaredLength(way);
  if (entity.Dimension() != Creature()->Dimension() || entity.IsDead() || distance >= feared * feared ||
      IsLured(distance))
    return CreatureBrains::OnEntityPositionUpdated(pos, entity);
  // The way points from the rabbit to the creature, so its negative leads straight away from it.
  CreatureActions::Play<RunAwayCreatureAction>(*this, -Engine::Normalize(way), RUNS);
}

bool Rabbit::IsItemAttracted(PlayerMob&, ItemId item) { return std::ranges::count(RABBIT_FOOD, item) > 0; }

UIElement Rabbit::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController*) {
  return Habits::OfferFood(*this, item.get(), RABBIT_FOOD, _container);
}

void Rabbit::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  if (player && GetUsableActionCore(item, player) == UIElement::UseMobFeed) Habits::Feed(*this, *item, *player);
}

}  // namespace Qel::Quarvo

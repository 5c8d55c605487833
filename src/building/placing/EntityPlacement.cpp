/*
 * Turns the item in hand into an entity in the world. `PlaceEntity` picks a case by item id, fills
 * one `EntityData` with place, turn and extras, and checks that the spot is free where the kind
 * needs it. Boats, carts and rockets then go through `Spawn`, while eggs, armour stands and
 * quadcopters have spawn calls of their own. The result is true only if an entity really came, so
 * callers can rely on it when they take the item away.
 */
#include "building/placing/EntityPlacement.h"

#include <algorithm>
#include <cstdlib>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "entities/Entity.h"
#include "entities/lifecycle/EntitySpawnProvider.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "kitlo/Utils.h"
#include "player/looks/PlayerAnimationController.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/AABBRaycastResult.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// For boats, carts and rockets. The armour stand passes `SendToServer` alone.
constexpr auto RULES = EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer;

// The first limit above the yaw wins, so the table must stay in ascending order. A yaw of 100 is
// below 112 and gives 90; 355 passes the last limit and gives 0, as does anything negative.
float SnapYaw(float yaw) {  // to one of eight directions
  constexpr struct {
    float Below, Yaw;
  } STEPS[] = {{23, 0}, {78, 45}, {112, 90}, {157, 135}, {203, 180}, {250, 225}, {290, 270}, {350, 315}};
  for (const auto& step : STEPS)
    if (yaw < step.Below) return step.Yaw;
  return 0;
}

// Null if the chunk is not there or the spawn is refused. The chunk is found from `data.Pos`, so
// the place must be final before the call.
Entity* Spawn(const EntityData& data, IServiceLocator& container) {
  Chunk* chunk = container.World()->GetChunk(data.Dimension, data.Pos);
  if (!chunk) return nullptr;
  const auto [entity, allowance] =
      container.EntityLifeCycleSystem()->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks, RULES);
  TellRefusal(allowance, container);
  // The cast of a null entity is null too, so a refused spawn skips this just like an entity that
  // is no vehicle.
  if (auto* vehicle = dynamic_cast<IVehicle*>(entity)) vehicle->SetOutAt = Engine::PressMoment::Now();
  return entity;
}

// Taken means less than one block away in the same dimension; exactly one block is still free.
// `isSame` is a plain function pointer, so the lambdas passed here cannot capture anything.
bool IsTakenByVehicle(const EntityData& data, bool (*isSame)(EntityId), IServiceLocator& container) {
  const Vec3 place = ToV3(data.Pos);
  return std::ranges::any_of(container.EntityLifeCycleSystem()->GetEntities(), [&](const Entity* other) {
    return isSame(other->Id()) && other->Dimension() == data.Dimension &&
           Engine::SquaredLength(other->Position() - place) < 1;
  });
}

// Whether an armour stand would come to rest inside another one. It falls to the ground below that place.
bool IsTakenByStand(const EntityData& data, IServiceLocator& container) {
  // Works on a copy: the stand itself still spawns at `data.Pos`. With ground at height 64 and a
  // target at 70, `rest` ends at 65. The walk stops at height 1 if there is no ground.
  Vector3i rest = data.Pos;
  while (rest.y > 1 && !container.World()->GetBlock(data.Dimension, rest + Vector3i::Down).Block().IsCollider())
    --rest.y;
  return std::ranges::any_of(container.EntityLifeCycleSystem()->GetEntities(), [&](const Entity* other) {
    if (other->Id() != EntityId::ArmorStand || other->Dimension() != data.Dimension) return false;
    const Vector3i way = RoundToV3i(other->Position()) - rest;
    // For a rest height of 65, a stand at 66 in the same column is in the way, but one at 67 is
    // not.
    return way.x == 0 && way.z == 0 && std::abs(way.y) < 2;
  });
}

}  // namespace

bool StaysSetOut(ItemId item) {
  using enum KitloCore::ItemId;
  return Is::OneOf<Spawn_Egg, Boat, Minecart, CartChest, CartTNT, CartHopper, Armor_Stand>(item);
}

bool PlaceEntity(const AABBRaycastResult& hit, Vector3i target, IPlayerController& player, Vec3 lookDirection,
                 const Item& item, IServiceLocator& container) {
  // The cases below and their helpers use this system without asking again.
  if (!container.EntityLifeCycleSystem()) return false;
  const Vector3i hitPos = hit.SurroundingBlock.Position(), normal = ToV3i(hit.Normal);
  EntityData data;
  data.Pos = target;
  data.Dimension = container.World()->CurrentDimension();
  const BlockData hitBlock = container.World()->GetBlock(data.Dimension, hitPos);
  ISoundManager* sounds = container.SoundsManager();
  switch (item.ItemId) {
    case ItemId::Spawn_Egg: {
      const auto [creature, allowance] =
          SpawnEgg::EggSpawn(item.DecorId, data.Dimension, target, ToDirection6(lookDirection), normal, container);
      TellRefusal(allowance, container);
      return creature;
    }
    case ItemId::Boat: {
      if (normal != Vector3i::Up) return false;
      data.Id = EntityId::Boat;
      // A boat goes on top of the block that was hit, or into that very cell if it reads as air.
      // `target` is not used for it.
      data.Pos = hitBlock.ItemId() == ItemId::Air ? hitPos : hitPos + Vector3i::Up;
      data.Rotation = player.PlayerMob()->Yaw();
      if (IsTakenByVehicle(
              data, [](EntityId id) { return id == EntityId::Boat; }, container))
        return false;
      if (!Spawn(data, container)) return false;
      if (auto* client = dynamic_cast<IClientPlayerController*>(&player); client && client->InputController())
        client->ShowCursor(client->InputController()->PointerPosition(), true);  // aims again: the next press boards it
      return true;
    }
    case ItemId::Minecart:
    case ItemId::CartChest:
    case ItemId::CartTNT:
    case ItemId::CartHopper: {
      // The cart takes the cell of the rail itself, whichever face was hit.
      if (!IsRail(hitBlock.ItemId())) return false;
      data.Id = CartItemIdToEntityId(item.ItemId);
      data.Pos = hitPos;
      if (data.Id == EntityId::CartTNT) data.StrData = player.PlayerId();  // the player is blamed for its explosion
      // A cart of one kind also blocks the others, while boats are only compared with boats.
      if (IsTakenByVehicle(
              data, [](EntityId id) { return IsCart(id); }, container))
        return false;
      Entity* cart = Spawn(data, container);
      if (cart && sounds) sounds->PlayStep(hitBlock, cart->Position(), cart, false);
      return cart;
    }
    case ItemId::Armor_Stand: {
      // Needed first, as the spawn call below takes the chunk by reference.
      Chunk* chunk = container.World()->GetChunk(data.Dimension, target);
      if (!chunk) return false;
      data.Id = EntityId::ArmorStand;
      // Half a turn from the player's own snapped yaw: 100 snaps to 90 and gives 270.
      data.Rotation = SnapYaw(player.PlayerMob()->Yaw()) + 180;
      if (IsTakenByStand(data, container)) return false;
      const auto [stand, allowance] =
          container.EntityLifeCycleSystem()->SpawnEntityByPlayer(*chunk, data, normal, EntitySpawnRules::SendToServer);
      TellRefusal(allowance, container);
      if (stand && sounds) sounds->PlayAudioClip("build_armorStand", ToV3(target), {.MaxDistance = 30});
      return stand;
    }
    case ItemId::QuadCopter: {
      // The spawner reports success through the callback. It writes to this local and the value is
      // read straight after the call, so it must run before `Spawn` returns.
      bool hasCome = false;
      SpawnQuadCopter::Spawn(
          player, target, normal, [&] { hasCome = true; }, container);
      return hasCome;
    }
    // The animation plays before the spawn is tried, so it does not depend on the outcome.
    case ItemId::Rocket:
      if (auto* client = dynamic_cast<IClientPlayerController*>(&player); client && client->Animator())
        client->Animator()->PlayPutAnimation();
      data.Id = EntityId::Rocket;
      data.AdditionalData = {item.DecorId};
      data.VectorsData = {{0, 1, 0}};
      return Spawn(data, container);
    default:
      return false;
  }
}

}  // namespace Qel::Quarvo

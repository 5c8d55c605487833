/*
 * Uses a randomly chosen item on the cell in front, and throws it out when it has no use there.
 * Eject chooses, Use picks the action by the kind of item, and its answer decides whether the
 * inherited EjectItem still runs. The actions take what they consume out of the slot themselves,
 * through TakeOne, and put what they get in return back through Keep. Tools stay in their slot and
 * go through Worn instead.
 */
#include "mechanics/containers/Dispenser.h"

#include "blocks/Block.h"
#include "blocks/BlockBox.h"
#include "blocks/Is.h"
#include "building/kinds/FarmHelper.h"
#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "entities/LivingCreature.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "kitlo/Utils.h"
#include "mechanics/fixtures/Cells.h"
#include "player/stats/IArmor.h"
#include "shell/EventManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

namespace {

constexpr int BONE_MEAL = 15;  // its variant as a dye

}  // namespace

void Dispenser::Eject() {
  if (InteractPlayerController()) return;
  _ejectedItem = ChooseItem();
  // EjectItem reads the choice from _ejectedItem, so it stays set when Use declines. After a use
  // it is cleared, or the member would go on holding an item that may have left its slot.
  if (_ejectedItem && Use(_ejectedItem))
    _ejectedItem = nullptr;
  else
    EjectItem();
}

// True means that the matter is settled, not that something happened: an armour stand before a
// solid block gives true and stays inside. False hands the item to EjectItem: a minecart with no
// rail in front is thrown out, and so is a full bucket before a solid block.
bool Dispenser::Use(const ItemPtr& item) {
  using Id = KitloCore::ItemId;
  const BlockDataPosition front = _container.World()->GetBlockDataPosition(Dimension(), FacePoint());
  const BlockData block = front.BlockData();
  const bool isSolid = block.Block().IsCollider(), isWater = block.ItemId() == Id::Flowing_Water;
  switch (item->ItemId) {
    case Id::Arrow:
    case Id::Snowball:
    case Id::Egg:
    case Id::Splash_Potion:
    case Id::Trident:
      return (isSolid && !block.GetBoundBox().IsThin()) || ShootProjectile(item);  // it flies over a plate
    case Id::Armor_Stand:
      return isSolid || Spawn(KitloCore::EntityId::ArmorStand, item);
    case Id::Rocket:
      return isSolid || Spawn(KitloCore::EntityId::Rocket, item);
    case Id::Spawn_Egg: {
      const Vector3i normal = FacePoint() - WorldPos();
      const Direction facing = ToDirection6(ToV3(normal));
      // The egg is used up if the spawn succeeds, but the answer is true either way, so a failed
      // egg stays inside.
      if (SpawnEgg::EggSpawn(item->DecorId, Dimension(), FacePoint(), facing, normal, _container)) TakeOne(item);
      return true;
    }
    case Id::Minecart:
    case Id::CartChest:
    case Id::CartTNT:
    case Id::CartHopper:
      return IsRail(block.ItemId()) && Spawn(CartItemIdToEntityId(item->ItemId), item);
    case Id::Boat:
      // The boat may stand in the water cell itself or in the cell above water.
      return (isWater || front.Down().BlockData().ItemId() == Id::Flowing_Water) &&
             Spawn(KitloCore::EntityId::Boat, item);
    case Id::Bucket:
      return (isWater || block.ItemId() == Id::Flowing_Lava) && Scoop(item);
    case Id::TNT:
      return isSolid || Explode(item);
    case Id::Flint_and_Steel:
      return Ignite(item);
    case Id::Shears:
      return Shear(item);
    case Id::Dye:  // other dyes stay inside
      if (item->DecorId == BONE_MEAL && FarmHelper::ApplyBoneMeal(Dimension(), FacePoint(), _container)) TakeOne(item);
      return true;
    case Id::Glass_Bottle:
      return isWater && Scoop(item);
    case Id::Water_Bucket:
    case Id::Lava_Bucket:
      return !isSolid && Pour(item);
    default:
      // A shield counts as armour by its properties but is not put on anyone, so it is thrown out.
      return item->ItemProperties.Armor.ArmorType != ArmorType::None && item->ItemId != Id::Shield && Dress(item);
  }
}

bool Dispenser::ShootProjectile(const ItemPtr& item) {
  // With BowMaxDamage at 2 this is 60 blocks a second, and 12 for a splash potion.
  constexpr float SPEED = 30 * BowMaxDamage, POTION_SPEED = SPEED / 5;  // blocks a second
  const Vector3i start = FacePoint(), way = start - WorldPos();
  ProjectileHelper::Shot shot;
  // Item and Weapon share one clone, so the count of 1 holds for both and the stack in the slot is
  // not touched. The clone must come before TakeOne, which may empty the stack.
  shot.Item = shot.Weapon = item->Clone();
  shot.Item->SetStackCount(1);
  shot.DamageType = DamageType::PlayerProjectile;
  shot.Dimension = Dimension();
  shot.Position = ToV3(start);
  shot.ShootDirection = shot.DamageDirection = ToV3(way);
  // The pitch comes from the vertical step alone: up gives 1 * -90 = -90, down gives 90, and the
  // four sideways facings give 0.
  shot.Angle = {float(way.y) * -90, Engine::ToEuler(Engine::LookRotation(shot.ShootDirection)).y, 0};
  shot.Speed = item->ItemId == ItemId::Splash_Potion ? POTION_SPEED : SPEED;
  if (item->ItemId == ItemId::Arrow) shot.Damage = Core::RandomManager::Next(100) <= 3 ? BowCritDamage : BowMaxDamage;
  TakeOne(item);
  ProjectileHelper::ShootProjectile(shot, _container);
  return true;
}

bool Dispenser::Spawn(EntityId id, const ItemPtr& item) {
  IEntityLifeCycleSystem* life = _container.EntityLifeCycleSystem();
  Chunk* column = _container.World()->GetChunk(Dimension(), FacePoint());
  // Nothing has been taken yet, so on false the item is still in its slot and EjectItem can throw
  // it out.
  if (!life || !IsStable(column)) return false;
  EntityData data;
  data.Id = id;
  data.Pos = FacePoint();
  data.Dimension = Dimension();
  if (id == KitloCore::EntityId::Rocket) {
    // A rocket needs two things the others don't: its variant, and the direction in which it was
    // launched.
    const Vector3i direction = FacePoint() - WorldPos();
    data.AdditionalData = {item->DecorId};
    data.VectorsData = {{direction.x, direction.y, direction.z}};
  }
  life->SpawnEntity(*column, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                    EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer);
  TakeOne(item);  // used up even if there are too many entities for a new one
  return true;
}

bool Dispenser::Explode(const ItemPtr& tnt) {
  const BlockDataPosition front = _container.World()->GetBlockDataPosition(Dimension(), FacePoint());
  // True keeps the TNT inside while the land in front is not ready; false would throw it out as an
  // item.
  if (!IsStable(front.Chunk) || !_container.EntityLifeCycleSystem()) return true;
  TakeOne(tnt);
  MakeRoom(front, _container);
  // The block comes first, because it stays where a crowded shared world takes no more lit TNT.
  _container.World()->Apply(BlockChangedDataItem(front, BlockData(ItemId::TNT, 0)));
  Block::IgniteTNT(Dimension(), FacePoint(), _container, nullptr);
  return true;
}

// Flint and steel lights TNT in front, or the air there from everything around it.
bool Dispenser::Ignite(const ItemPtr& flint) {
  const IWorld& world = *_container.World();
  const KitloCore::ItemId front = world.GetBlock(Dimension(), FacePoint()).ItemId();
  if (front == ItemId::TNT) {
    Block::IgniteTNT(Dimension(), FacePoint(), _container, nullptr);
  } else if (front == ItemId::Air) {
    for (Vector3i step : Vector3i::Directions6) {
      const Vector3i beside = FacePoint() + step;
      const BlockData block = world.GetBlock(Dimension(), beside);
      // The cell in front has the dispenser itself among its six neighbours, and that one is
      // skipped. The side passed on is -step, the one that looks back at the cell in front.
      if (beside != WorldPos()) block.Block().Ignite(nullptr, block, Dimension(), beside, ToV3(-step), _container);
    }
  } else {
    // Before any other block the tool stays inside and does not wear.
    return true;
  }
  // One use is charged even if none of the neighbours caught fire.
  flint->ChangeDurability(-1);
  Worn(flint);
  return true;
}

// Shears the first grown sheep within two blocks. One on a lead would only be let loose.
bool Dispenser::Shear(const ItemPtr& shears) {
  // The second cell is one step further the same way: from a dispenser at x = 10 facing plus, near
  // is 11 and far is 12.
  const Vector3i near = FacePoint(), far = near + near - WorldPos();
  const Chunk* column = _container.World()->GetChunk(Dimension(), near);
  if (!column) return true;
  for (Entity* entity : column->Entities) {
    const Vector3i place = entity->VoxelPosition();
    if (entity->Id() != KitloCore::EntityId::Sheep || (place != near && place != far)) continue;
    auto* sheep = dynamic_cast<LivingCreature*>(entity);
    if (!sheep || !sheep->IsAdult() || sheep->LeadKnot) continue;
    sheep->DoUsableAction(shears, nullptr);
    // Reached for a shorn sheep alone, after the action, so that Worn sees the durability the
    // action has left. The loop then ends: one sheep for each trigger.
    Worn(shears);
    break;
  }
  return true;
}

// Taking the tool out already raises StateChanged, by way of RaiseRemoved. A mere loss of
// durability moves no item, so the other branch has to raise it here.
void Dispenser::Worn(const ItemPtr& tool) {
  if (tool->ItemProperties.Durability() <= 0)
    TakeOne(tool);
  else
    StateChanged.Raise(*this);
}

void Dispenser::Keep(const ItemPtr& item) {
  // Callers take the used item out first. The last bucket of a stack thus frees its slot, and even
  // a full dispenser has room for what comes back.
  if (Add(item, 1, true) == 0 && _container.DropManager())
    _container.DropManager()->DropItem(Dimension(), FacePoint(), item);
}

// A bucket takes the liquid away; a bottle leaves the water where it is.
bool Dispenser::Scoop(const ItemPtr& item) {
  const BlockDataPosition front = _container.World()->GetBlockDataPosition(Dimension(), FacePoint());
  // Read before the cell is turned to air, because the sound and the choice between a lava and a
  // water bucket depend on it.
  const KitloCore::ItemId liquid = front.BlockData().ItemId();
  const bool isBucket = item->ItemId == ItemId::Bucket;
  if (isBucket) _container.World()->Apply(BlockChangedDataItem(front, BlockDatas::AirBlock));
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayScoopWater(ToV3(FacePoint()), liquid);
  TakeOne(item);
  Keep(ItemSet::GetItemClone(!isBucket                        ? ItemId::Potion
                             : liquid == ItemId::Flowing_Lava ? ItemId::Lava_Bucket
                                                              : ItemId::Water_Bucket,
                             0));
  return true;
}

// Pours out a bucket. In the second dimension water boils away.
bool Dispenser::Pour(const ItemPtr& item) {
  const BlockDataPosition front = _container.World()->GetBlockDataPosition(Dimension(), FacePoint());
  const bool isWater = item->ItemId == ItemId::Water_Bucket;
  ISoundManager* sounds = _container.SoundsManager();
  TakeOne(item);
  Keep(ItemSet::GetItemClone(ItemId::Bucket, 0));
  // The bucket has been emptied by now, so the water is lost here without a block being placed.
  if (isWater && Dimension() == DimensionType::Nether) {
    if (sounds) sounds->PlayExtinguish(ToV3(FacePoint()));
    return true;
  }
  if (!IsStable(front.Chunk)) return true;
  // Kept from before the change, since the event below has to name the block that the liquid
  // replaced.
  const BlockData old = front.BlockData();
  // The liquid faces back towards the dispenser.
  const BlockData liquid = BlockData(isWater ? ItemId::Flowing_Water : ItemId::Flowing_Lava, 0)
                               .WithFace(BlockHelper::GetOppositeDirection(FaceDirection()));
  _container.World()->Apply(BlockChangedDataItem(front, liquid));
  if (EventManager* events = _container.EventManager(); events && !Is::GasOrLiquid(old.ItemId()))
    events->RaiseNonSolidBlockDestroyedByWater(Dimension(), FacePoint(), old, false);  // the liquid destroys a plant
  if (sounds) sounds->PlayPoorWater(ToV3(FacePoint()), item->ItemId);
  return true;
}

// A player in front puts the armour on, or takes it into his backpack.
bool Dispenser::Dress(const ItemPtr& item) {
  for (PlayerMob* body : PlayerBodies(_container)) {
    IPlayerController& player = body->PlayerController();
    if (player.CurrentPosWorld() != FacePoint()) continue;
    IArmor& armor = *body->Armor();
    const int slot = armor.GetSlotByType(*item);
    // A negative slot means that the armour has no place for this piece. Then, or when the place
    // is taken, the backpack is tried, and after it the next player in the same cell.
    if (slot >= 0 && !armor.ArmorItems()[size_t(slot)]) {
      ItemPtr piece = item->Clone();
      piece->SetStackCount(1);
      piece->SetBackpackId(-1);  // it does not come from the player's backpack
      TakeOne(item);
      armor.EquipArmor(piece, false, true);
      return true;
    }
    // Taken out after the backpack has accepted it, so a full one costs nothing.
    if (player.Backpack() && player.Backpack()->Add(item, 1, true) == 1) {
      TakeOne(item);
      return true;
    }
  }
  // Nobody in front could take it, so it is thrown out like any other item.
  return false;
}

TileEntityPtr DispenserManager::Make(DimensionType dimension, Vector3i worldPos, BlockData block,
                                     const std::string& name) {
  return std::make_shared<Dispenser>(_container, dimension, worldPos, block.FaceDirection(), name);
}

}  // namespace Qel::Quarvo

/*
 * Keeps the held item, the hotbar, the backpack and the worn armour in step with one another, and
 * takes in what the player picks up. Follow subscribes to the events of those parts, and the
 * handlers answer them. A change of the held item made here goes through TakeItemInHand, so that
 * damage, hands, listeners and the action button learn of it together. _held remembers that item
 * between events, and the handlers compare against it to tell whether a change concerns the hand.
 * Picking up, throwing out, breaking and the creative choice all work on the backpack's stacks and
 * act on the number that it really took or gave.
 */
#include "player/actions/PlayerBelongings.h"

#include <algorithm>
#include <array>

#include "building/BuildManager.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/effects/IEffectManager.h"
#include "entities/views/EquipmentManager.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "input/hands/HandsController.h"
#include "items/DropType.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "player/stats/ShieldController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/ISoundManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

bool IsTool(const ItemPtr& item) {  // or a weapon, which digs some blocks faster, too
  return item && (item->ItemProperties.Tool.ToolType != ToolType::None ||
                  item->ItemProperties.Weapon.WeaponType != WeaponType::None);
}

}  // namespace

// Needs the backpack, the hotbar and the player's body to exist already, since it uses them
// unchecked. Without a hands controller at this moment, broken shields are not followed. A second
// call would add the handlers again.
void PlayerBelongings::Follow() {
  _subscriptions.Add<&PlayerBelongings::OnItemRemoved>(_player.Backpack()->ItemRemoved, this);
  _subscriptions.Add<&PlayerBelongings::OnSlotSelected>(_player.Hotbar()->SlotSelected, this);
  _subscriptions.Add<&PlayerBelongings::OnItemThrown>(_player.Hotbar()->ThrownOut, this);
  _subscriptions.Add<&PlayerBelongings::OnArmorEquiped>(_player.PlayerMob()->Armor()->OnArmorEquip, this);
  if (HandsController* hands = _player.HandsController())
    _subscriptions.Add<&PlayerBelongings::OnShieldBroken>(hands->ShieldController().ShieldBroke, this);
}

// --- The held item

void PlayerBelongings::TakeItemInHand(const ItemPtr& item) {
  PlayerMob& body = *_player.PlayerMob();
  const ItemPtr old = body.ItemInHand, current = item;  // copies: `item` may be the very pointer that changes
  if (old == current) return;                           // also after some of it was used: its use goes on
  // Shooting ends while the old item is still in the hand, before anything below switches to the
  // new one.
  _player.StopShooting();
  _player.PlayerStats()->ChangeDamage(old, current);
  // Drops the subscription to the old item, so that its breaking later is no longer taken for that
  // of the held one.
  _heldEvents.Clear();
  // Both pointers change together and before the calls below, so creatures, hands and listeners
  // already find the new item. With an empty hand both are null.
  _held = body.ItemInHand = current;
  if (current) {
    _heldEvents.Add<&PlayerBelongings::OnItemBroken>(current->OnItemBroken, this);
    if (IEntityLifeCycleSystem* creatures = _container.EntityLifeCycleSystem())
      creatures->UpdateEntityPosition(body.VoxelPosition(), body);  // animals that like the item come
  }
  if (HandsController* hands = _player.HandsController()) hands->SetItem(current);
  const auto isRod = [](const ItemPtr& thing) { return thing && thing->ItemId == ItemId::Fishing_Rod; };
  // The count ends when he puts a rod away, but not when one rod replaces another, nor while his
  // bobber still exists.
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter();
      statistic && isRod(old) && !isRod(current) && !_player.Bobber())
    statistic->ResetFishingCounter();
  _player.OnItemInHandChange.Raise(old, current);
  _player.UpdateActionButton();
}

// With another tool a dig begins anew, because each digs at its own speed. Anything else digs as the bare hand does:
// the first block that he has dug may just have come into it.
void PlayerBelongings::OnSlotSelected(const ItemPtr& item, int) {
  // Must come before the change of item: _held is still the old one here, and the test needs both.
  // From pickaxe to dirt the dig stops, from dirt to planks it goes on.
  if (item != _held && (IsTool(item) || IsTool(_held))) _player.BuildManager()->StopDig(true);  // the press goes on
  _player.TakeItemInHand(item);
}

void PlayerBelongings::OnItemRemoved(const ItemPtr& item, int, bool) {
  // Compares pointers, not kinds, so another stack of the same item leaves the hand alone. A held
  // stack that has merely shrunk, say from 5 to 4, stays in the hand.
  if (item == _held && item->StackCount() < 1) _player.TakeItemInHand(nullptr);
}

void PlayerBelongings::OnItemBroken(Item& broken) {
  // A trident stays where it is: none is removed, and no sound is played.
  if (broken.ItemId == ItemId::Trident) return;
  const ItemPtr item = _held;  // keeps the item alive until this function ends
  // Index and kind are read before the removal, because the rod that is left over goes into the
  // same place.
  const int index = broken.BackpackId();
  const bool wasRod = broken.ItemId == ItemId::Carrot_On_A_Stick;
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayItemBroken(_player.TrPosition());
  ItemsHolder<Item>& backpack = *_player.Backpack();
  backpack.RemoveByIndex(index, 1, true);
  // The stick gives a fishing rod back. It enters the selected slot only if the backpack really
  // took it.
  if (wasRod && backpack.AddByIndex(ItemSet::GetItemClone(ItemId::Fishing_Rod, 0, 1), 1, index, true) == 1)
    _player.Hotbar()->SetInSelectedSlot(backpack.GetByIndex(index));
  // Takes whatever the slot holds now: the rod, the rest of a stack, or nothing.
  _player.TakeItemInHand(_player.Hotbar()->SelectedItem());
}

void PlayerBelongings::OnShieldBroken(ShieldType type, const ItemPtr& item) {
  // A copy of the pointer, because taking the shield off can change the very one that `item`
  // refers to.
  const ItemPtr shield = item;
  if (type == ShieldType::ShieldLeft) _player.PlayerMob()->Armor()->Disarm(shield, true, false);
  if (type == ShieldType::ShieldRight && shield && shield == _held) OnItemBroken(*shield);  // unless removed before
}

void PlayerBelongings::OnItemThrown(const ItemPtr& item, int count) {
  const ItemPtr thrown = item;
  // Only what really left the backpack is thrown: asked for 10 of a stack of 6, it drops as many
  // as the removal reports.
  const int removed = _player.Backpack()->RemoveByIndex(thrown->BackpackId(), count, true);
  if (removed < 1) return;
  Helper::ThrowAway(_player, *thrown, _container, removed, true);
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayDrop(_player.TrPosition());
}

// --- Armour

void PlayerBelongings::OnArmorEquiped(const ItemPtr& removed, const ItemPtr& equiped, bool fromSave, bool send) {
  // Adds the points up anew from all worn pieces instead of applying a difference, so repeated
  // events cannot make the sum drift. Pieces of 3 and 8 points give 11.
  int points = 0;
  for (const ItemPtr& piece : _player.PlayerMob()->Armor()->ArmorItems())
    if (piece) points += piece->ItemProperties.Armor.DefensePoints;
  _player.PlayerStats()->SetArmor(points);
  if (EquipmentManager* worn = _player.PlayerMob()->PlayerGo()->EquipmentManager) {
    auto show = [&](const ItemPtr& piece, bool on) {
      if (!piece) return;
      const ArmorProperties& armor = piece->ItemProperties.Armor;
      worn->EnableArmor(armor.ArmorType, armor.ItemMaterial, on && piece->ItemProperties.Enchantment.IsActive(), on);
    };
    // The old piece is switched off first; a null piece, as when he only puts armour on or takes
    // it off, is skipped.
    show(removed, false);
    show(equiped, true);
    if (HandsController* hands = _player.HandsController())
      hands->FpHand().SetArmorMaterial(worn->ChestplateArmorMaterial());
  }
  // Armour that comes from a save leaves the backpack untouched: nothing is taken out for it or
  // put back.
  if (!fromSave) UpdateBackpackOnEquipArmor(removed, equiped);
  if (HandsController* hands = _player.HandsController()) {
    ShieldController& shields = hands->ShieldController();
    if (removed && removed->ItemId == ItemId::Shield) shields.UnequipShield(ShieldType::ShieldLeft);
    // Called for any piece, also for none; the shield that came off has been taken from the hand
    // before.
    shields.TryEquipShield(ShieldType::ShieldLeft, equiped);
  }
  _player.ArmorEquiped.Raise(removed, equiped, fromSave, send);
}

void PlayerBelongings::UpdateBackpackOnEquipArmor(const ItemPtr& removed, const ItemPtr& equiped) {
  ItemsHolder<Item>& backpack = *_player.Backpack();
  if (equiped) {
    // The piece goes out only if its index still holds the same kind of item, or else something
    // unrelated would vanish. This comes first because it can free the place that the old piece
    // needs.
    const ItemPtr source = backpack.GetByIndex(equiped->BackpackId());
    if (source && source->IsSameItem(*equiped)) backpack.RemoveByIndex(equiped->BackpackId(), 1, true);
  }
  // A piece that is worn out does not come back.
  if (!removed || removed->ItemProperties.Durability() <= 0) return;
  // If the backpack takes none of it, the piece falls to the ground, but only in survival and
  // while he lives. Otherwise it is gone.
  if (backpack.Add(removed, removed->StackCount(), true) > 0) return;
  if (_container.GameData()->IsSurvival() && !_player.PlayerStats()->IsDead())
    Helper::ThrowItem(_player, *removed, _container, 0, true);
}

// --- The whole backpack

void PlayerBelongings::ThrowItemsFromInventory() {
  constexpr int SIDE = 5;  // cells along each side of the square on which the items fall
  ItemsHolder<Item>& backpack = *_player.Backpack();
  IDropManager* drops = _container.DropManager();
  IWorld& world = *_container.World();
  const DimensionType dimension = _player.PlayerData().DimensionType;
  const Vector3i middle = _player.CurrentPosWorld();
  int cell = 0;
  for (const ItemPtr item : backpack.Items()) {
    // Cloned before the removal, so the drop keeps the full count. The stack leaves the backpack
    // even if there is no drop manager or an effect forbids the drop.
    const ItemPtr thrown = item->Clone();
    backpack.RemoveByIndex(item->BackpackId(), item->StackCount(), true);
    if (!drops || !_player.PlayerMob()->Effects()->CanDrop(*thrown)) continue;
    // Walks the square row by row around the player, with offsets from -2 to 2. Cell 7 gives x = 7
    // % 5 - 2 = 0 and z = 7 / 5 - 2 = -1; cell 25 starts again at the first corner.
    const int i = cell % (SIDE * SIDE);
    const Vector3i place =
        Helper::GetDropPosition(world, dimension, middle + Vector3i(i % SIDE - SIDE / 2, 0, i / SIDE - SIDE / 2));
    if (world.GetBlock(dimension, place).ItemId() == ItemId::Flowing_Lava) continue;  // lava would burn the item
    drops->Drop(dimension, ToV3(place), thrown, DropType::InstantPlace, {}, true);
    ++cell;
  }
}

void PlayerBelongings::ClearInventory() {
  IArmor& armor = *_player.PlayerMob()->Armor();
  // Goes through a copy of the array, because Disarm changes the armour during the loop.
  for (const ItemPtr& piece : std::array(armor.ArmorItems())) armor.Disarm(piece, false, false);
  _player.Backpack()->Clear(true);
}

void PlayerBelongings::SelectItemInCreativeBackpack(const ItemPtr& item) {
  if (!item) return;
  ItemsHolder<Item>& backpack = *_player.Backpack();
  Hotbar& hotbar = *_player.Hotbar();
  const int full = item->MaxStackCount();
  const auto find = [&] {
    return backpack.GetFirstIndexWithSameItem([&](const Item& own) { return own.IsSameItem(*item); });
  };
  int index = find();
  if (index >= 0) {
    // Fills the stack that he has: with 10 of at most 64 it adds 54.
    backpack.AddByIndex(item, full - backpack.GetByIndex(index)->StackCount(), index, true);
  } else {
    if (backpack.CanHoldCount(*item) < full) {
      // Makes room: the held item goes, or with an empty hand the first one that is in no quick slot.
      ItemPtr spare = _player.ItemInHand();
      if (!spare)
        for (const ItemPtr own : backpack.Items())
          if (!spare && hotbar.GetSlotById(own->BackpackId()) < 0) spare = own;
      if (spare) backpack.RemoveByIndex(spare->BackpackId(), spare->StackCount(), true);
    }
    if (backpack.Add(item, full, true) < 1) return;
    index = find();
    // The new stack went to the first free quick slot. It replaces the held item instead, which stays in the backpack.
    if (const int slot = hotbar.GetSlotById(index); slot != hotbar.SelectedSlot()) hotbar.ClearSlot(slot);
  }
  if (const ItemPtr stack = backpack.GetByIndex(index)) hotbar.SetInSelectedSlot(stack);
  _player.TakeItemInHand(hotbar.SelectedItem());
}

// Returns one projectile to shoot, or null if he has none. It is a clone, so changing it leaves
// the stack alone, and nothing is taken from the backpack here. A trident is the exception: that
// is the held item itself.
PlayerBelongings::ItemPtr PlayerBelongings::GetShootingItem(ItemId projectile, ItemId other) {
  if (projectile == ItemId::Trident) return _player.ItemInHand();
  const auto fits = [&](const ItemPtr& item) { return item && (item->ItemId == projectile || item->ItemId == other); };
  ItemPtr found;
  const Hotbar& hotbar = *_player.Hotbar();
  // Quick slots win over the rest of the backpack, the leftmost first; either of the two kinds
  // will do.
  for (int slot = 0; slot < hotbar.Size() && !found; ++slot)
    if (fits(hotbar.GetItemInSlot(slot))) found = hotbar.GetItemInSlot(slot);
  for (const ItemPtr item : _player.Backpack()->Items())
    if (!found && fits(item)) found = item;
  // In creative he can shoot without owning any: one of the first kind is made for him.
  if (!found && _container.GameData()->IsCreative()) found = ItemSet::GetItemClone(projectile, 0, 1);
  if (!found) return nullptr;
  found = found->Clone();
  found->SetStackCount(1);
  return found;
}

// --- Picking things up

void PlayerBelongings::PickUp(DropableItem& item, const std::string& playerId) {
  IPlayerStats* stats = _player.PlayerStats();
  if (!stats || stats->IsDead() || !_player.Backpack()) return;
  if (!item.CanBeAddedToInventory || item.ItemProperties.Durability() <= 0) return item.Dispose();
  if (const IFurnitureManager* furniture = _container.FurnitureManager();
      item.ItemId == ItemId::Furniture && furniture && !furniture->IsKnown(item.DecorId))
    return item.Dispose();  // the model of this furniture was deleted
  ISoundManager* sounds = _container.SoundsManager();
  const Engine::Vec3 place = _player.TrPosition();
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter()) statistic->UpdatePickItemCounter(item);

  if (item.ItemId == ItemId::Coin) {
    if (CoinsController* coins = _container.CoinsController()) coins->GrantCoins(item.StackCount());
    return item.Pickup(item.StackCount(), playerId);
  }
  if (item.ItemId == ItemId::XpOrb) {
    // Read before Pickup, which may do away with the orb.
    const int experience = item.ExperienceCount;
    IEffectManager* effects = _player.PlayerMob() ? _player.PlayerMob()->Effects() : nullptr;
    // Experience that mends an item is used up by it and does not reach his level.
    const bool hasMended = effects && effects->ApplyMending(experience);
    item.Pickup(1, playerId);
    if (hasMended) return;
    stats->ChangeExperience(experience);
    if (sounds) sounds->PlayExperienceOrb(place);
    return;
  }
  const ItemsHolder<Item>& backpack = *_player.Backpack();
  const bool hasIt = backpack.GetFirstIndexWithSameItem([&](const Item& own) { return own.IsSameItem(item); }) >= 0;
  // In creative a second trident vanishes from the ground without being added.
  if (item.ItemId == ItemId::Trident && _container.GameData()->IsCreative() && hasIt)
    return item.Pickup(item.StackCount(), playerId);

  // Takes only what fits: of 10 on the ground with room for 4, it takes 4.
  const int count = std::min(Helper::CanSwapCount(item, backpack), item.StackCount());
  if (count < 1) return;
  // The qualified call copies only the plain item, without the part that makes it a thing lying in
  // the world.
  const ItemPtr taken = item.Item::Clone();
  taken->SetStackCount(count);
  const int added = _player.Backpack()->Add(taken, count, true);
  if (added < 1) return;
  // Reports the number that the backpack accepted, not the number offered, so that nothing is
  // doubled or lost.
  item.Pickup(added, playerId);
  if (item.ItemId == ItemId::Wood && _container.GameServicesController())
    _container.GameServicesController()->UnlockAchievement(AchievementName::CollectWood,
                                                           _container.GameData()->WorldData.WasCreative);
  if (sounds) sounds->PlayPickUp(place);
}

}  // namespace Qel::Quarvo

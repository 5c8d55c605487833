/*
 * Gives stacks to players, drops what finds no room, looks for cells where a drop can rest, and
 * turns items into records and back. A surplus passes from TakeItemToBackpack to ThrowItem, which
 * either sets it down on the ground itself or leaves the throw to ThrowAway. Both hand the drop
 * manager a clone, so the caller's item keeps its own count. The counting functions share Match as
 * their one idea of equal items, and CreateItem builds through ToItem. Nothing is remembered
 * between calls.
 */
#include "entities/drops/ItemHelper.h"

#include <cstdlib>
#include <optional>
#include <stdexcept>

#include "blocks/Block.h"
#include "engine/scene/SceneObject.h"
#include "entities/drops/DropableItem.h"
#include "entities/movement/MovementController.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/CrossbowHelper.h"
#include "items/DropType.h"
#include "items/ItemSet.h"
#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IUIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::Helper {

namespace {

constexpr int TOP = 127;  // the highest layer of the world

// Stack count, backpack slot and enchantments are not compared, so two items that differ only in
// these still match.
bool Match(const Item& a, const Item& b) {
  return a.ItemId == b.ItemId && a.DecorId == b.DecorId && a.ItemName == b.ItemName && a.IsPotionsEqual(b);
}

// Whether lava lies open where something that a player throws may land.
bool IsLavaNear(IWorld& world, DimensionType dimension, Vector3i feet) {
  // The square reaches FAR to each side, 17 by 17 columns, and each column is read from two blocks
  // above the feet downwards.
  constexpr int FAR = 8, HEAD = 2;  // blocks
  for (int x = -FAR; x <= FAR; ++x)
    for (int z = -FAR; z <= FAR; ++z)
      for (int y = feet.y + HEAD; y >= 0; --y) {
        const BlockData block = world.GetBlock(dimension, {feet.x + x, y, feet.z + z});
        if (block.ItemId() == ItemId::Flowing_Lava) return true;
        // Only a collider below the feet ends a column, since it covers whatever lies deeper. With
        // feet at 64, a block at 65 is passed and the search goes on beneath it, while one at 63
        // stops it.
        if (y < feet.y && block.Block().IsCollider()) break;
      }
  return false;
}

// The block that carries the player, or that he would fall on; none: he would fall into lava.
std::optional<Vector3i> GroundOf(IPlayerController& player, IWorld& world, DimensionType dimension) {
  const PlayerMob* body = player.PlayerMob();
  if (!body || !body->MovementController()) return {};
  // Starts at the block that the movement controller names as ground and goes down through
  // everything that is no collider. Lava on the way and a column without any collider both give an
  // empty result.
  for (Vector3i cell = body->MovementController()->GroundPtr().WorldPos(); cell.y >= 0; --cell.y) {
    const BlockData block = world.GetBlock(dimension, cell);
    if (block.ItemId() == ItemId::Flowing_Lava) return {};
    if (block.Block().IsCollider()) return cell;
  }
  return {};
}

}  // namespace

void TakeItemToBackpack(IPlayerController& player, const ItemPtr& item, IServiceLocator& container) {
  if (!item) return;
  // Without a backpack nothing is taken and the whole stack is thrown.
  const int taken = player.Backpack() ? player.Backpack()->Add(item, item->StackCount(), true) : 0;
  if (taken == item->StackCount()) return item->SetStackCount(0);
  // The count must be lowered before the throw, because ThrowItem without a count clones the stack
  // as it stands. Of 10 with 7 taken, 3 remain and 3 are thrown; the item itself still says 3
  // afterwards.
  item->SetStackCount(item->StackCount() - taken);
  ThrowItem(player, *item, container);
}

void ThrowItem(IPlayerController& player, const Item& item, IServiceLocator& container, int count, bool fromBackpack) {
  IWorld& world = *container.World();
  const DimensionType dimension = player.PlayerData().DimensionType;
  std::optional<Vector3i> ground;
  // An empty ground stands for two cases, no lava near or no block to carry the item, and both
  // lead to the ordinary throw.
  if (IsLavaNear(world, dimension, player.CurrentPosWorld())) ground = GroundOf(player, world, dimension);
  if (!container.DropManager()) return;
  std::shared_ptr<DropableItem> thrown;
  if (ground) {
    const ItemPtr copy = item.Clone();
    if (count != 0) copy->SetStackCount(count);
    // The ground is the carrying block itself, so the item is placed one cell above it.
    thrown = container.DropManager()->Drop(dimension, ToV3(*ground + Vector3i::Up), copy, DropType::InstantPlace, {},
                                           fromBackpack);
  } else {
    thrown = ThrowAway(player, item, container, count, fromBackpack);
  }
  // The result may be null, for instance without a local drop; the player is told all the same.
  if (thrown) thrown->IsLeftover = true;
  // Other players' surplus passes through here too, but the alert belongs only on the screen of
  // the one who plays on this device.
  if (&player != LocalPlayer(container) || !container.UIManager()) return;
  container.UIManager()->Show(
      PanelType::AlertPanel,
      AlertPanelOptions(container.LocalizationController()->GetDescription(UIElement::ProductLiesInFront)));
}

// Items are thrown from a little above and behind the player's head, so that they fly past his eyes. In mini-games they
// land in front of him.
std::shared_ptr<DropableItem> ThrowAway(IPlayerController& player, const Item& item, IServiceLocator& container,
                                        int count, bool fromBackpack) {
  if (!container.DropManager()) return nullptr;
  const ItemPtr thrown = item.Clone();
  if (count != 0) thrown->SetStackCount(count);
  const auto faces = [](IClientPlayerController& local) {  // whether the camera shows the player from the front
    return local.Camera() && local.Camera()->CamType() == CamType::SC;
  };
  Engine::Vec3 forward = player.TrForward();
  // A camera that shows the player from the front looks against his view, so its direction is
  // turned round. A player without a local camera keeps the direction of his body.
  if (auto* local = dynamic_cast<IClientPlayerController*>(&player); local && local->CameraTr())
    forward = local->CameraTr()->Pose.Forward() * (faces(*local) ? -1.0f : 1.0f);
  const Engine::Vec3 head = player.Head() ? player.Head()->Pose.Position() : player.TrPosition();
  // A level view along (0, 0, 1) gives (0, 0.2, -0.2): a little up and a little back.
  Engine::Vec3 offset = (Engine::Vec3(0, 1, 0) - forward) * 0.2f;
  // The height is dropped before normalizing, so looking up or down does not shorten the distance:
  // (0.6, -0.8, 0) becomes (3, 0, 0). The direction passed to Drop keeps its height.
  if (RulesOf(container).ServerDecidesPickUps) offset = Engine::Normalize(Engine::Vec3(forward.x, 0, forward.z)) * 3.0f;
  const DimensionType dimension = player.PlayerData().DimensionType;
  return container.DropManager()->Drop(dimension, head + offset, thrown, DropType::Throw, {}, fromBackpack, forward);
}

// The item falls through everything that is no collider. In a closed place cells up to three blocks away are tried, and
// then one layer higher.
Vector3i GetDropPosition(IWorld& world, DimensionType dimension, Vector3i position) {
  auto isSolid = [&](Vector3i p) { return world.GetBlock(dimension, p).Block().IsCollider(); };
  // After a step up, the solid cell just left lies right below, so the inner loop does not sink
  // back and the search climbs layer by layer.
  for (Vector3i cell = position; cell.y <= TOP; ++cell.y) {
    while (!isSolid(cell - Vector3i(0, 1, 0))) --cell.y;
    if (!isSolid(cell)) return cell;
    for (int radius = 1; radius <= 3; ++radius)
      for (int x = -radius; x <= radius; ++x)
        for (int z = -radius; z <= radius; ++z) {
          // Rings are counted as |x| + |z|, nearest first: for radius 2, (2, 0) and (1, 1) are
          // tried and (2, 2) is not. A cell beside must be free and have a collider under it, as
          // nothing sinks any further from there.
          const Vector3i beside = cell + Vector3i(x, 0, z);
          if (std::abs(x) + std::abs(z) == radius && !isSolid(beside) && isSolid(beside - Vector3i(0, 1, 0)))
            return beside;
        }
  }
  // Reached when no layer up to TOP offered a free cell; the caller gets his own position back,
  // which may be solid.
  return position;
}

Vector3i GetDropPosition(IWorld& world, DimensionType dimension, Engine::Vec3 start, Engine::Vec3 end) {
  constexpr float STEP = 0.3f;  // blocks
  const auto at = [&](Vector3i p) { return world.GetBlock(dimension, p); };
  const Engine::Vec3 step = Engine::Normalize(end - start) * STEP;
  const float length = Engine::Length(end - start);
  Engine::Vec3 point = start;
  Vector3i cell = RoundToV3i(start);
  // The end itself is not sampled: a way of length 1 is tested at 0, 0.3, 0.6 and 0.9.
  for (float travelled = 0; travelled < length; travelled += STEP, point += step) {
    const Vector3i next = RoundToV3i(point);
    // Leaving the world at the top or entering a chunk that is not there ends the flight in the
    // last cell, without the descent below.
    if (next.y > TOP || !world.GetChunk(dimension, next)) return cell;
    // Must come before the collider test, which would otherwise answer with the cell beside a
    // cactus that counts as a collider. Callers have to compare the result with Vector3i::Down
    // before using it as a place.
    if (at(next).ItemId() == ItemId::Cactus) return Vector3i::Down;
    if (at(next).Block().IsCollider()) return cell;
    cell = next;
  }
  while (!at(cell + Vector3i::Down).Block().IsCollider()) {
    --cell.y;
    if (at(cell + Vector3i::Down).ItemId() == ItemId::Cactus) return Vector3i::Down;
  }
  return cell;
}

int CanStackCount(const Item& item, const Item& stack) {
  // For 20 onto a stack of 50 with a limit of 64, the answer is min(20, 14) = 14.
  return Match(item, stack) ? std::min(item.StackCount(), stack.MaxStackCount() - stack.StackCount()) : 0;
}

int CanSwapCount(const Item& item, const KitloCore::ItemsHolder<Item>& receiver) {
  int room = receiver.FreeSlots() * item.MaxStackCount();
  // An overfull stack counts as no room instead of eating up the room of others. One free slot and
  // a matching stack of 60, with a limit of 64, make 64 + 4 = 68; of 40 items all 40 fit.
  for (const ItemPtr& slot : receiver.Items())
    if (Match(item, *slot)) room += std::max(slot->MaxStackCount() - slot->StackCount(), 0);
  return std::min(room, item.StackCount());
}

KitloCore::MinigameItem ToMinigameItem(const Item& item) {
  KitloCore::MinigameItem record;
  record.ItemId = item.ItemId;
  record.DecorId = item.DecorId;
  record.SetStackCount(item.StackCount());
  record.SetMaxStackCount(item.MaxStackCount());
  // The slot is narrowed to one byte, so -1 is passed on as 255.
  record.SetBackpackId(uint8_t(item.BackpackId()));
  record.PotionLvl = uint8_t(item.ItemProperties.Potion.Lvl);
  for (const EnchantElement& enchantment : item.ItemProperties.Enchantment.Enchantments) {
    uint8_t& level = record.Enchants[enchantment.EnchantmentType];
    // The record has one level for each type, so of two entries with levels 2 and 3 the higher
    // stays, whatever their order.
    level = std::max(level, uint8_t(enchantment.Level));
  }
  return record;
}

// The try spans the whole body: std::out_of_range from any call in it ends in null, while other
// exceptions go on to the caller. Furniture skips the catalogue test, so for it the clone decides.
ItemPtr ToItem(const KitloCore::MinigameItem& record) try {
  // Other devices may send items that do not exist: that is no fault of this game, and no line in its log.
  if (record.ItemId != ItemId::Furniture && !ItemSet::HasItem(record.ItemId, record.DecorId, record.PotionLvl))
    return nullptr;
  // The record's stack limit is not read; the clone brings its own.
  ItemPtr item = ItemSet::GetItemClone(record.ItemId, record.DecorId, record.StackCount(), record.PotionLvl);
  if (!item) return nullptr;
  item->SetBackpackId(record.BackpackId());
  for (auto [type, level] : record.Enchants)
    item->ItemProperties.Enchantment.Enchantments.push_back({.Level = level, .EnchantmentType = type});
  CrossbowHelper::Reload(*item);
  return item;
} catch (const std::out_of_range&) {  // there is no such variant
  return nullptr;
}

// The record comes by value, so changing count and slot leaves the caller's untouched. Null is
// possible, as from ToItem.
ItemPtr CreateItem(KitloCore::MinigameItem data, int count) {
  data.SetStackCount(count);
  data.SetBackpackId(-1);
  return ToItem(data);
}

SortedItem GetSortedItemFromItem(const Item& item, bool considerDecor) {
  return {.StackCount = item.StackCount(),
          .ItemId = item.ItemId,
          .DecorId = item.DecorId,
          .PotionLevel = item.ItemProperties.Potion.Lvl,
          .ConsiderDecor = considerDecor};
}

// Built without asking the catalogue, so the potion level is not carried over and the limit of 64
// holds for whatever the id is.
ItemPtr GetItemFromSortedItem(const SortedItem& sorted) {
  auto item = std::make_shared<Item>();
  item->ItemId = sorted.ItemId;
  item->DecorId = sorted.DecorId;
  item->Height = item->Width = 15;
  item->SetMaxStackCount(64);
  item->SetStackCount(sorted.StackCount);
  return item;
}

int GetSlotForIngredientIndex(int ingredientIndex, int inputItemsAmount, CraftMode craftMode) {
  constexpr int CORNER[] = {0, 1, 3, 4};  // a small recipe lies in the upper left of the table's grid
  if (craftMode == CraftMode::Default) return ingredientIndex;
  if (craftMode != CraftMode::CraftTable) return -1;
  // The table's grid is three wide, so the second row of a 2 by 2 recipe starts at cell 3:
  // ingredient 2 goes to 3 and ingredient 3 to 4.
  if (inputItemsAmount == 4) return ingredientIndex >= 0 && ingredientIndex < 4 ? CORNER[ingredientIndex] : -1;
  return inputItemsAmount == 9 ? ingredientIndex : -1;
}

ToolType GetToolType(IPlayerController* player) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  return held ? held->ItemProperties.Tool.ToolType : ToolType::None;
}
WeaponType GetWeaponType(IPlayerController* player) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  return held ? held->ItemProperties.Weapon.WeaponType : WeaponType::None;
}
ItemMaterial GetMaterialType(IPlayerController* player) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  return held ? held->ItemProperties.ItemMaterial() : ItemMaterial::None;
}

}  // namespace Qel::Quarvo::Helper

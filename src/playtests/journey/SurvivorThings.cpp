#include "playtests/journey/Survivor.h"

#include <algorithm>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "engine/ui/RectNode.h"
#include "entities/EntityRef.h"
#include "input/body/PlayerMob.h"
#include "items/Hotbar.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/journey/Places.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "simulation/DayNightTimeManager.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Key;
using Engine::Vec3;
using std::string;
using Utils = PlayTestUtils;

static constexpr int IN_SIGHT = 18;  // blocks from which somebody may shoot at him

void Survivor::Hold(ItemId item, int decor) {
  Hotbar& slots = *Body().Hotbar();
  const auto holds = [&] {
    const ItemPtr held = slots.SelectedItem();
    return item == ItemId::Air ? !held : held && held->ItemId == item && (decor < 0 || held->DecorId == decor);
  };
  for (int slot = 0; slot < slots.Size() && !holds(); ++slot) {
    const ItemPtr shown = slots.GetItemInSlot(slot);
    if (item == ItemId::Air ? !shown : shown && shown->ItemId == item && (decor < 0 || shown->DecorId == decor))
      SelectSlot(slot);
  }
  // Moves it from the bag into the last slot. A blow may close the bag under his hands.
  for (int i = 0; i < 3 && !holds() && item != ItemId::Air; ++i) {
    SelectSlot(slots.Size() - 1);
    WorkOn("InventoryPanel", [&] {
      OpenBackpack();
      ClickItem("InventoryPanel/BackpackPage", item, decor);
    });
    CloseScreens();
  }
  Assert::IsTrue(holds(), "He cannot take " + ToString(item) + " into his hand");
}

// Throws away what he will never need, or it would fill his bag.
void Survivor::ThrowAwayJunk() {
  using enum ItemId;
  constexpr ItemId USEFUL[] = {Apple,        Bone,          Bread,          Bucket,
                               Coal,         Cobblestone,   Cooked_Chicken, Cooked_Porkchop,
                               Diamond,      Emerald,       Flint,          Flint_and_Steel,
                               Iron_Ingot,   Lava_Bucket,   Obsidian,       Raw_Beef,
                               Raw_Porkchop, Redstone,      Seeds,          Steak,
                               Stick,        Torch,         Water_Bucket,   Wheat,
                               Wood,         Wooden_Planks, Wooden_Pickaxe};
  const auto isJunk = [&](const ItemPtr& item) {
    if (!item || std::ranges::find(USEFUL, item->ItemId) != std::end(USEFUL)) return false;
    const ItemProperties& of = item->ItemProperties;
    return item->ItemId == Bow || (of.Tool.ToolType == ToolType::None && of.Weapon.WeaponType == WeaponType::None);
  };
  bool hasThrown = false;
  for (int slot = 0; slot < Body().Backpack()->Size(); ++slot) {
    const ItemPtr item = Body().Backpack()->GetByIndex(slot);
    if (!isJunk(item)) continue;
    Note("throws away " + ToString(item->ItemId));
    Hold(item->ItemId, item->DecorId);
    for (int i = 0; i < 64 && Has(item->ItemId, item->DecorId) > 0; ++i) _hands.Press(Key::Q);
    hasThrown = true;
  }
  if (hasThrown) Wander();  // or he would pick it up again
}

// Makes room in the bag: emptying one of several buckets needs a free slot.
void Survivor::MakeRoom() {
  constexpr int FEW = 4;
  int free = 0;
  for (int slot = 0; slot < Body().Backpack()->Size(); ++slot) free += !Body().Backpack()->GetByIndex(slot);
  if (free < FEW) ThrowAwayJunk();
}

void Survivor::SelectSlot(int slot) {
  if (!_hands.UsesFingers()) return _hands.Press(Key(int(Key::Digit1) + slot));
  const Engine::ObjectRef cell = Utils::GetObjectByIndexInParent(Paths::HOTBAR_SLOTS, slot);
  _hands.Click(Engine::RectNode::Of(*cell).PixelRect().Center());
}

// Goes to the nearest of his workbenches, furnaces or the like, or sets up a new one. With a pickaxe he works in the
// rock, where nobody comes.
Vector3i Survivor::GoToStation(Ids blocks, ItemId item) {
  constexpr int FAR = 60;  // blocks
  const bool canDig = HasAny({ItemId::Wooden_Pickaxe, ItemId::Stone_Pickaxe, ItemId::Iron_Pickaxe}) > 0;
  for (Vector3i known : Find(blocks, 10))
    if (SquaredDistance(known, Feet()) < FAR * FAR && (!canDig || !IsFree(known + UP)) && StandBeside(known))
      return known;
  constexpr int PLANKS = 4, STONES = 8;  // needed for a workbench and for a furnace
  if (Has(item) == 0 && item == ItemId::Crafting_Table && Has(ItemId::Wood) > 0)
    Craft(ItemId::Wooden_Planks, PLANKS);  // four more, since his other planks are meant for another recipe
  if (Has(item) == 0 && item == ItemId::Furnace)
    Gather({ItemId::Stone, ItemId::Cobblestone}, {ItemId::Cobblestone}, STONES, "stones");
  if (Has(item) == 0) Craft(item, 1, item != ItemId::Crafting_Table);
  const auto put = [&](Vector3i place) -> std::optional<Vector3i> {
    if (TryPut(place - UP, UP, item)) return place;
    constexpr int NEAR = 6;
    const std::vector<Vector3i> there = Find(blocks, 1);  // a creature was in the way: the block stands nearby
    if (Has(item) > 0 || there.empty() || SquaredDistance(there.front(), place) > NEAR * NEAR) return {};
    return there.front();
  };
  int failures = 0;
  if (canDig)
    for (Vector3i rock : Find({ItemId::Stone}, 400)) {
      bool isDeep = true;
      for (int x = -2; x <= 2 && isDeep; ++x)
        for (int y = -1; y <= 3 && isDeep; ++y)
          for (int z = -2; z <= 2 && isDeep; ++z) isDeep = !IsFree(rock + Vector3i(x, y, z));
      if (!isDeep || !StandBeside(rock)) continue;
      if (Dig(rock))
        if (const std::optional<Vector3i> place = put(rock)) return *place;
      if (++failures == 4) break;  // gives up on rock, and looks for open ground
    }
  constexpr int TRIES = 5;
  for (int i = 0; i < TRIES && Has(item) > 0; ++i, Wander()) {
    const Vector3i corner = FindGround(3);
    GoTo(corner + Vector3i(0, 0, 1));
    if (const std::optional<Vector3i> place = put(corner + Vector3i(2, 0, 1))) return *place;
  }
  throw AssertionFailed("He finds no place for his " + ToString(item));
}

// Works on a screen. A blow closes it: then he begins anew when he is alone.
void Survivor::WorkOn(std::string_view screen, const std::function<void()>& work) {
  constexpr int TRIES = 6;
  for (int i = 0;; ++i) try {
      return work();
    } catch (const std::exception& failure) {  // the screen may have closed under his hands
      if (i == TRIES || Utils::IsActive(screen) || Body().PlayerStats()->IsDead()) throw;
      Note(string("is disturbed: ") + failure.what());
      Wait(0.5);  // keys open nothing so soon after a hit
      if (i == TRIES / 2) Wander();  // his pet may sit in the way, in a hole
      LookAfterHimself(IN_SIGHT);
    }
}

void Survivor::PutInto(Vector3i chest, ItemId item) {
  WorkOn("ChestPanel", [&] {
    Use(chest);
    WaitForScreen(PanelType::ChestPanel);
    ClickItem("ChestPanel/BackpackItems", item);
  });
  CloseScreens();
}

void Survivor::Craft(ItemId product, int count, bool atTable, int decor) {
  constexpr int KINDS = 6;  // of wood, say: an opened screen begins with what can be made of the rest
  if (count <= 0) return;
  LookAfterHimself(IN_SIGHT);
  const int goal = Has(product, decor) + count;
  Note("makes " + std::to_string(count) + " " + ToString(product));
  for (int i = 0; i < KINDS && Has(product, decor) < goal; ++i) {
    WorkOn("InventoryPanel", [&] {
      if (atTable) {
        Use(GoToStation({ItemId::Crafting_Table}, ItemId::Crafting_Table));
      } else {
        OpenBackpack();
        ClickPart("InventoryPanel/Tabs/Craft");
      }
      WaitForScreen(PanelType::InventoryPanel);
      for (int before = -1; Has(product, decor) > before && Has(product, decor) < goal;) {
        before = Has(product, decor);
        ClickItem("InventoryPanel/CraftPage/Items", product, decor);
        ClickPart("InventoryPanel/CraftPage/Craft");
        Wait(1);
      }
    });
    CloseScreens();
  }
  Assert::IsTrue(Has(product, decor) >= goal,
                 "He could not make " + std::to_string(count) + " " + ToString(product) + "\n" + Belongings());
}

void Survivor::Prepare(int planks, int stones) {
  constexpr int STICKS = 4, PLANKS_OF_A_LOG = 4;
  if (const int missing = planks + 4 - Has(ItemId::Wooden_Planks); missing > 0) {
    Gather({ItemId::Wood}, {ItemId::Wood}, (missing + PLANKS_OF_A_LOG - 1) / PLANKS_OF_A_LOG, "logs");
    Craft(ItemId::Wooden_Planks, missing);
  }
  if (Has(ItemId::Stick) < STICKS) Craft(ItemId::Stick, STICKS);
  Gather({ItemId::Stone, ItemId::Cobblestone}, {ItemId::Cobblestone}, stones, "stones");
}

void Survivor::HaveIron(int ingots) {
  const int missing = ingots - Has(ItemId::Iron_Ingot), coal = missing / 4 + 1;
  if (missing <= 0) return;
  Gather({ItemId::Iron_Ore}, {ItemId::Iron_Ore}, missing, "iron ore");
  Gather({ItemId::Coal_Ore}, {ItemId::Coal}, coal, "coal");
  Smelt(ItemId::Iron_Ore, ItemId::Coal, ItemId::Iron_Ingot, missing);
}

void Survivor::ReplacePickaxe(Ids blocks) {
  constexpr int HEAD = 3, PLANKS = 5;  // pieces in a pickaxe's head; planks for it and its sticks, at most
  constexpr std::pair<ItemMaterial, ItemId> PICKAXES[] = {{ItemMaterial::Wooden, ItemId::Wooden_Pickaxe},
                                                          {ItemMaterial::Stone, ItemId::Stone_Pickaxe},
                                                          {ItemMaterial::Iron, ItemId::Iron_Pickaxe}};
  const auto yields = [&](const auto&... tool) {
    return std::ranges::any_of(blocks, [&](ItemId id) { return BlockSet::GetBlock(id, 0).CanDrop(tool...); });
  };
  if (yields(static_cast<const Item*>(nullptr))) return;
  for (int slot = 0; slot < Body().Backpack()->Size(); ++slot)
    if (const ItemPtr item = Body().Backpack()->GetByIndex(slot); item && yields(item.get())) return;
  for (auto [material, pickaxe] : PICKAXES) {
    if (!yields(ToolType::Pickaxe, WeaponType::None, material)) continue;
    Note("has worn out his pickaxe");
    Prepare(PLANKS, material == ItemMaterial::Wooden ? 0 : HEAD);
    if (material == ItemMaterial::Iron) HaveIron(HEAD);
    return Craft(pickaxe, 1, true);
  }
}

void Survivor::Smelt(ItemId source, ItemId fuel, ItemId product, int count) {
  LookAfterHimself(IN_SIGHT);
  const int goal = Has(product) + count, otherSource = Has(source) - count, otherFuel = Has(fuel) - count / 4 - 1;
  WorkOn("FurnacePanel", [&] {
    Use(GoToStation({ItemId::Furnace, ItemId::Burning_Furnace}, ItemId::Furnace));
    WaitForScreen(PanelType::FurnacePanel);
    while (Has(source) > otherSource) ClickItem("FurnacePanel/BackpackItems", source);
    ClickPart("FurnacePanel/Fuel");
    while (Has(fuel) > otherFuel && Has(fuel) > 0) ClickItem("FurnacePanel/BackpackItems", fuel);
    ClickPart("FurnacePanel/Result");  // from now on a press takes out finished pieces
    for (int i = 0; i < 3 * count && Has(product) < goal; ++i) {
      Wait(8);
      WaitForScreen(PanelType::FurnacePanel);
      ClickPart("FurnacePanel/Result");
    }
    Wait(0.2);
  });
  Assert::IsTrue(Has(product) >= goal,
                 "The furnace has not made " + std::to_string(count) + " " + ToString(product) + "\n" + Belongings());
  CloseScreens();
}

void Survivor::Eat() {
  constexpr ItemId FOOD[] = {ItemId::Cooked_Porkchop, ItemId::Steak, ItemId::Cooked_Chicken, ItemId::Cooked_Rabbit,
                             ItemId::Bread,           ItemId::Apple, ItemId::Raw_Beef,       ItemId::Raw_Porkchop};
  for (ItemId food : FOOD)
    while (Has(food) > 0 && Body().PlayerStats()->Hunger() < 18) {
      Hold(food);
      const int before = Has(food);
      for (int i = 0; i < 6 && Has(food) == before; ++i) {
        LookAt(Body().Eyes() + Vec3(0, 3, 1));  // into the air, where no block or creature is in reach
        _hands.SetUsing(true);
        for (int j = 0; j < 150 && Has(food) == before; ++j) Wait(0.02);
        _hands.SetUsing(false);
      }
      Assert::IsTrue(Has(food) < before, "He cannot eat " + ToString(food));
    }
}

void Survivor::PutOnArmour(ItemId item) {
  WorkOn("InventoryPanel", [&] {
    OpenBackpack();
    ClickPart("InventoryPanel/Tabs/Armor");
    Wait(0.2);
    ClickItem("InventoryPanel/ArmorPage/Items", item);
  });
  CloseScreens();
  const auto& worn = Body().PlayerMob()->Armor()->ArmorItems();
  Assert::IsTrue(std::ranges::any_of(worn, [&](const ItemPtr& piece) { return piece && piece->ItemId == item; }),
                 "He does not wear his " + ToString(item));
}

void Survivor::Sleep() {
  const std::vector<Vector3i> beds = Find({ItemId::Bed}, 1);
  Assert::IsFalse(beds.empty(), "He has no bed");
  constexpr int TRIES = 40, NEAR = 11 * 11;
  const Vector3i beside = Feet();
  bool hasSlept = false;
  for (int i = 0; i < TRIES; ++i) {
    if (i % 3 == 0 || !Services().DayNightTime()->IsNight()) SetTime("night");  // he may have gone hunting by day
    Use(beds.front());
    if (UIManager::Instance().ActivePanel()->Type() == PanelType::TradePanel) {  // opened by a trader who has come in
      CloseScreens();
      if (Entity* trader = Body().EntitySelected()) Kill(*trader);
      continue;
    }
    const float health = Body().PlayerStats()->Health();
    for (int j = 0; j < 60 && Services().DayNightTime()->IsNight() && Body().PlayerStats()->Health() >= health; ++j)
      Wait(0.1);
    hasSlept = !Services().DayNightTime()->IsNight();
    if (hasSlept) break;
    // A foe close to the bed keeps him awake, and may have come in.
    for (const EntityRef<Entity> foe : FindFoes()) {
      if (!foe || SquaredDistance(foe.Get()->VoxelPosition(), beds.front()) > NEAR) continue;
      Note("is kept awake by " + ToString(foe.Get()->Id()) + " at " + Text(foe.Get()->VoxelPosition()));
      Kill(*foe.Get());
      break;
    }
    GoTo(beside);
  }
  CloseScreens();
  Assert::IsTrue(hasSlept, "He cannot sleep");
}

void Survivor::FallToDeath() {
  constexpr int HIGH = 60, FALLS = 4;  // vines and water may catch him
  const auto isDead = [&] { return Body().PlayerStats()->IsDead(); };
  for (int i = 0; i < FALLS && !isDead(); ++i) {
    Note("falls");
    Body().Teleportation()->TeleportTo(Feet() + (UP * HIGH) + SIDES[i] * i, true);
    for (int second = 0; second < 10 && !isDead(); ++second) Wait(1);
  }
  WaitForScreen(PanelType::DeathPanel);
  Wait(2);  // its buttons answer after a rest
  ClickPart("DeathPanel/Ok");
  Utils::WaitForConditionTrue(
      {}, [&] { return !Body().PlayerStats()->IsDead(); }, 20);
  Wait(3);
}

void Survivor::GetHungry() {
  constexpr int JUMPS = 2000;
  for (int i = 0; i < JUMPS && Body().PlayerStats()->Hunger() > 15; ++i) {
    LookAfterHimself();
    _hands.Press(Key::Space, 0.1);
    Wait(0.5);
  }
}

// Runs from creatures that nobody should fight.
bool Survivor::Flee() {
  constexpr int NEAR = 14 * 14, FUSE = 9 * 9;
  const auto isNear = [&](std::initializer_list<EntityId> kinds, int squared) {
    const std::vector<Entity*> all = FindCreatures(kinds);
    return !all.empty() && SquaredDistance(all.front()->VoxelPosition(), Feet()) < squared;
  };
  if (!isNear(TOO_STRONG, NEAR) && !isNear({EntityId::Creeper}, FUSE)) return false;
  Note("runs away");
  Wander();
  return true;
}

// Goes far away when he is badly hurt, and waits until he is well. That needs food.
void Survivor::Rest(float bad) {
  constexpr float WELL = 17;
  constexpr int NEAR = 8 * 8;
  if (_isCaring || Body().PlayerStats()->Health() > bad) return;
  constexpr int PLACES = 4;
  Note("needs a rest");
  Wander();
  for (int i = 1; i < PLACES && Services().World()->CurrentDimension() == DimensionType::Upper && IsDangerous(Feet());
       ++i)
    Wander();
  FindFood();
  for (int i = 0; i < 90 && Body().PlayerStats()->Health() < WELL; ++i) {
    const std::vector<Entity*> foes = FindFoes();
    if (!Flee() && !foes.empty() && SquaredDistance(foes.front()->VoxelPosition(), Feet()) < NEAR) Wander();
    Wait(2);
  }
}

void Survivor::FindFood() {
  constexpr int ENOUGH = 18, PIECES = 6;  // hunger below which he does not heal, and pieces of meat
  Eat();
  if (_isCaring || Body().PlayerStats()->Hunger() >= ENOUGH) return;
  if (Services().World()->CurrentDimension() != DimensionType::Upper) return;  // no pigs or cows live there
  _isCaring = true;
  try {
    Hunt({EntityId::Pig, EntityId::Cow}, {ItemId::Raw_Porkchop, ItemId::Raw_Beef}, PIECES, "food");
  } catch (const AssertionFailed& failure) {
    if (Body().PlayerStats()->IsDead()) throw;
    Note(failure.what());  // he goes on hungry
  }
  _isCaring = false;
  Eat();
}

bool Survivor::LookAfterHimself(int reach) {
  const Vector3i before = Feet();
  Flee();
  Rest();
  for (int i = 0; i < 5; ++i) {
    const std::vector<Entity*> foes = FindFoes();
    if (foes.empty() || SquaredDistance(foes.front()->VoxelPosition(), Feet()) > reach * reach) break;
    Note("is attacked by " + ToString(foes.front()->Id()));
    Kill(*foes.front());
  }
  if (Body().PlayerStats()->Hunger() < 12) FindFood();
  return Feet() != before;
}

void Survivor::HoldWeapon() {
  for (ItemId sword : {ItemId::Diamond_Sword, ItemId::Iron_Sword, ItemId::Stone_Sword, ItemId::Wooden_Sword})
    if (Has(sword) > 0) return Hold(sword);
}

}  // namespace Qel::Quarvo::PlayTests

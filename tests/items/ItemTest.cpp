/*
 * Tests the behaviour of a single item: what counts as the same item, what a clone takes along,
 * how use and hits wear it down, and which events it raises. Further tests cover its place in a
 * container, the loading of crossbows and the block it places. Most items are built by hand, so
 * their numbers do not depend on the catalogue. Whether anything wears out is decided by the item
 * together with the game data and settings around it.
 */
#include "items/Item.h"

#include <gtest/gtest.h>

#include "items/CrossbowHelper.h"
#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {
namespace {

// Starts with full durability, 250 of 250, and a maximum stack of 1. Later expectations of 250,
// and the need for a slot per pickaxe, rest on these values.
ItemPtr Pickaxe() {
  auto item = std::make_shared<Item>();
  item->ItemId = ItemId::Iron_Pickaxe;
  item->SetStackCount(1);
  item->SetMaxStackCount(1);
  item->ItemProperties.Tool = {
      .ToolType = ToolType::Pickaxe, .ItemMaterial = ItemMaterial::Iron, .Durability = 250, .MaxDurability = 250};
  return item;
}

TEST(Item, StacksOnlyWithItsLike) {
  struct Case {
    const char* Name;
    // A plain function pointer suffices because the lambdas in the table capture nothing.
    void (*Change)(Item&);
    bool IsSame;
  };
  const Case CASES[] = {
      {"another count and durability", [](Item& i) { i.SetStackCount(5), i.SetDurability(3); }, true},
      {"another variant", [](Item& i) { i.DecorId = 1; }, false},
      {"a name", [](Item& i) { i.ItemName = "Digger"; }, false},
      {"another potion level", [](Item& i) { i.ItemProperties.Potion.Lvl = 1; }, false},
      {"an enchantment more",
       [](Item& i) {
         i.ItemProperties.Enchantment.Enchantments.push_back({1, EnchantmentType::Mending});
       },
       false},
      {"enchantments in another order",
       [](Item& i) { std::ranges::reverse(i.ItemProperties.Enchantment.Enchantments); }, true},
  };
  ItemPtr item = Pickaxe();
  // Two enchantments are needed, as reversing a shorter list would change nothing and the last
  // case would prove nothing.
  item->ItemProperties.Enchantment.Enchantments = {{2, EnchantmentType::Efficiency}, {1, EnchantmentType::Unbreaking}};
  for (const Case& c : CASES) {
    // Each case changes its own clone, so the cases do not influence one another.
    ItemPtr other = item->Clone();
    c.Change(*other);
    EXPECT_EQ(item->IsSameItem(*other), c.IsSame) << c.Name;
  }
}

TEST(Item, ClonesKeepWhatTheyAreButNotWhoTheyAre) {
  ItemPtr item = Pickaxe();
  item->Guid = Guid::NewGuid();
  item->ItemName = "Digger";
  item->MetaData = std::make_shared<CrossbowItemMetaData>();
  item->ItemProperties.Tool.UnbreakingChance = 0.5f;
  // Subscribes to the original only. Changing the count of the clone below must not reach this
  // handler, so clones may not take listeners along.
  Engine::Subscription listener = item->OnStackCountChanged.Subscribe([](Item&) { FAIL() << "heard a clone"; });
  ItemPtr clone = item->Clone();
  clone->SetStackCount(3);
  EXPECT_EQ(clone->Guid, Guid::Empty);
  EXPECT_EQ(clone->ItemName, "Digger");
  // Compares pointers: the clone shares the metadata object with the original and has no copy of
  // its own.
  EXPECT_EQ(clone->MetaData, item->MetaData);
  EXPECT_EQ(clone->ItemProperties.Durability(), 250);
  // Unlike the other tool values, the chance of 0.5 set above is not carried over.
  EXPECT_EQ(clone->ItemProperties.Tool.UnbreakingChance, 0);
}

TEST(Item, WearsByUse) {
  struct Case {
    const char* Name;
    ToolType Tool;
    WeaponType Weapon;
    ItemAction Action;
    ItemId Block;
    float Wear;
  };
  // Use for the intended purpose costs 1, while a tool that hits or a sword that breaks stone
  // costs 2. Breaking a torch costs nothing, nor does a bucket used on stone.
  constexpr Case CASES[] = {
      {"pickaxe on stone", ToolType::Pickaxe, WeaponType::None, ItemAction::Breaking, ItemId::Stone, 1},
      {"pickaxe on a torch", ToolType::Pickaxe, WeaponType::None, ItemAction::Breaking, ItemId::Torch, 0},
      {"axe on a creature", ToolType::Axe, WeaponType::None, ItemAction::Hitting, ItemId::Air, 2},
      {"bucket on stone", ToolType::Bucket, WeaponType::None, ItemAction::Breaking, ItemId::Stone, 0},
      {"shears on a sheep", ToolType::Shears, WeaponType::None, ItemAction::Shearing, ItemId::Air, 1},
      {"hoe on dirt", ToolType::Hoe, WeaponType::None, ItemAction::Tilling, ItemId::Dirt, 1},
      {"sword on stone", ToolType::None, WeaponType::Sword, ItemAction::Breaking, ItemId::Stone, 2},
      {"sword on a creature", ToolType::None, WeaponType::Sword, ItemAction::Hitting, ItemId::Air, 1},
      {"bow", ToolType::None, WeaponType::Bow, ItemAction::Firing, ItemId::Air, 1},
      {"trident on a creature", ToolType::None, WeaponType::Trident, ItemAction::Hitting, ItemId::Air, 2},
  };
  const GameData survival;
  for (const Case& c : CASES) {
    Item item;
    item.ItemProperties.Tool.ToolType = c.Tool;
    item.ItemProperties.Weapon.WeaponType = c.Weapon;
    // A start of 10 leaves room for the largest wear in the table, so no item breaks here.
    item.SetDurability(10);
    item.Use(c.Action, BlockData(c.Block, 0), survival);
    EXPECT_EQ(item.ItemProperties.Durability(), 10 - c.Wear) << c.Name;
  }

  ItemPtr pickaxe = Pickaxe();
  // Two games in which nothing wears out: one is creative, the other a round of SkyWars. The same
  // pickaxe goes through both and must keep all of its 250.
  GameData creative, round;
  creative.WorldData.GameType = GameType::Creative;
  round.WorldData.MultiplayerType = MultiplayerType::SkyWars;
  for (const GameData* game : {&creative, &round})
    pickaxe->Use(ItemAction::Breaking, BlockData(ItemId::Stone, 0), *game);
  EXPECT_EQ(pickaxe->ItemProperties.Durability(), 250);
}

TEST(Item, ArmourWearsByHits) {
  Item boots;
  boots.ItemProperties.Armor = {.ArmorType = ArmorType::Boots, .Durability = 90, .MaxDurability = 90};
  // An ordinary hit takes 1, from 90 to 89, and an anvil takes 30, from 89 to 59. With FrostWalker
  // on the boots, magma takes nothing.
  boots.OnRecieveHit(DamageType::Zombie);
  EXPECT_EQ(boots.ItemProperties.Durability(), 89);
  boots.OnRecieveHit(DamageType::Anvil);
  EXPECT_EQ(boots.ItemProperties.Durability(), 59);
  boots.ItemProperties.Enchantment.Enchantments = {{1, EnchantmentType::FrostWalker}};
  boots.OnRecieveHit(DamageType::Magma);
  EXPECT_EQ(boots.ItemProperties.Durability(), 59);
}

TEST(Item, TellsWhenItBreaks) {
  ItemPtr item = Pickaxe();
  int changes = 0, breaks = 0;
  Engine::Subscription changed = item->OnDurabilityChange.Subscribe([&](Item&) { ++changes; });
  Engine::Subscription broken = item->OnItemBroken.Subscribe([&](Item& i) {
    EXPECT_EQ(&i, item.get());
    ++breaks;
  });
  // Leaves 1 of 250, which is a change but no break. The next step reaches 0 and raises both
  // events, hence two changes and one break.
  item->ChangeDurability(-249);
  item->ChangeDurability(-1);
  EXPECT_EQ(changes, 2);
  EXPECT_EQ(breaks, 1);

  Item stone;  // has nothing that could wear out
  Engine::Subscription cracked = stone.OnItemBroken.Subscribe([](Item&) { FAIL(); });
  stone.SetDurability(0);
}

TEST(Item, KeepsItsDurabilityWhereNothingWearsOut) {
  struct Settings : IGameSettings {
    bool ItemDurability() const override { return false; }
  } settings;
  // Puts the settings where the item can find them, through the static Instance. The destructor
  // resets it, so later tests do not see a pointer to an object that is gone. The settings are
  // declared first and so outlive the locator that points to them.
  struct Locator : IServiceLocator {
    explicit Locator(IGameSettings& settings) {
      _services.GameSettings = &settings;
      Instance = this;
    }
    ~Locator() override { Instance = nullptr; }
  } locator(settings);
  ItemPtr item = Pickaxe();
  // With durability switched off the call is ignored, and the pickaxe stays at 250 instead of
  // dropping to 10.
  item->SetDurability(10);
  EXPECT_EQ(item->ItemProperties.Durability(), 250);
}

TEST(Item, FillsSlotsOfContainers) {
  ItemsHolder<Item> backpack(2);
  // Add returns how many items found room. Pickaxes do not stack, so each takes a slot, and the
  // third gets 0 from a holder with two. BackpackId tells the slot an item was put into.
  EXPECT_EQ(backpack.Add(Pickaxe(), 1, false), 1);
  EXPECT_EQ(backpack.Add(Pickaxe(), 1, false), 1);
  EXPECT_EQ(backpack.GetByIndex(1)->BackpackId(), 1);
  EXPECT_EQ(backpack.Add(Pickaxe(), 1, false), 0);
}

TEST(Item, CrossbowsShowWhatTheyAreLoadedWith) {
  const ItemPtr crossbow = ItemSet::GetItemClone(ItemId::Crossbow, 0),
                arrow = ItemSet::GetItemClone(ItemId::Arrow, 0, 3);
  // Something that is no ammunition, or a missing crossbow, gives an empty pointer, not an
  // unloaded crossbow.
  EXPECT_FALSE(CrossbowHelper::GetArmedCrossbow(crossbow, ItemSet::GetItemClone(ItemId::Dirt, 0)));
  EXPECT_FALSE(CrossbowHelper::GetArmedCrossbow(nullptr, arrow));
  // Loading is visible in the variant, which goes from 0 to 1, and the projectile keeps its count
  // of 3. Disarming takes both back.
  const ItemPtr armed = CrossbowHelper::GetArmedCrossbow(crossbow, arrow);
  EXPECT_EQ(armed->DecorId, 1);
  EXPECT_EQ(CrossbowHelper::GetProjectile(armed)->ItemId, ItemId::Arrow);
  EXPECT_EQ(CrossbowHelper::GetProjectile(armed)->StackCount(), 3);
  const ItemPtr disarmed = CrossbowHelper::GetDisarmedCrossbow(armed);
  EXPECT_EQ(disarmed->DecorId, 0);
  EXPECT_FALSE(CrossbowHelper::GetProjectile(disarmed));
  EXPECT_EQ(GetItemMaterial(*armed), ItemMaterial::Crossbow);
}

TEST(Item, MakesTheBlockThatItPlaces) {
  Item item;
  item.ItemId = ItemId::Carpet;
  item.DecorId = 3;
  item.Height = 1;
  item.Width = 15;
  EXPECT_EQ(item.MakeBlockData(), BlockData(ItemId::Carpet, 3).WithHeight(1));
  // Only the id changes, so the id alone decides which further data the block gets: the carpet
  // takes over the height of the item, the pane an additional value.
  item.ItemId = ItemId::Glass_Pane;
  EXPECT_EQ(item.MakeBlockData(), BlockData(ItemId::Glass_Pane, 3).WithAdditional(5));
}

}  // namespace
}  // namespace Qel::Quarvo

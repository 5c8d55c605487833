/*
 * Builds samples of the inventory's pages and of the screens of blocks that hold or work on
 * things, from chests to beacons. Except for the beacon, the blocks are made on the spot and not
 * placed in the world; a static pointer in the sample's function owns each one, because the
 * function returns while the screen is still open. Contents are prepared first, then the player
 * and the block go into the options, and the screen is shown. Steps that need the open screen,
 * such as pressing a tab or searching, come after Show.
 */
#include "benchmarks/screens/Samples.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/CraftingTable.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IBeaconManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// The wanted count rises by seven for each thing found, 8, 15, 22 and so on up to 85 for the
// twelfth, and is then cut to what one stack may hold. A thing whose largest stack is 1 goes in as
// one piece, yet the count behind it still rises. Things that ItemSet does not find are skipped.
static void Fill(KitloCore::ItemsHolder<Item>& holder) {
  const ItemId items[] = {ItemId::Stone,         ItemId::Torch, ItemId::Iron_Pickaxe,    ItemId::Glass,
                          ItemId::Wooden_Planks, ItemId::Stick, ItemId::Iron_Chestplate, ItemId::Apple,
                          ItemId::Iron_Helmet,   ItemId::Wood,  ItemId::Iron_Sword,      ItemId::Coal};
  int count = 1;
  for (const ItemId id : items)
    if (const ItemPtr item = ItemSet::GetItemClone(id, 0))
      holder.Add(item, std::min(count += 7, item->MaxStackCount()), false);
}

// Clears the backpack first: things that do not fit any more would lie about in the world.
static void FillBackpack(IServiceLocator& services) {
  Player(services)->Backpack()->Clear(false);
  Fill(*Player(services)->Backpack());
}

// tab serves both as the sample's name and as the argument of PressTab, so it has to be a name the
// panel knows. The function keeps only the pointer, so the text must outlive the sample, as a
// literal does.
static Sample Page(const char* tab, bool hasCatalogue = false) {
  return {PanelType::InventoryPanel, tab, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            FillBackpack(services);
            // Set for every page, false as well as true, so that a page with the catalogue does
            // not leave it on for the next one.
            services.GameSettings()->SetCreativeInventoryInSurvival(hasCatalogue);
            InventoryPanelOptions options;
            options.Player = Player(services);
            screens.Show(PanelType::InventoryPanel, std::move(options));
            // The tab can be pressed only now, when Show has opened the inventory; the cast throws
            // if another kind of panel is active.
            dynamic_cast<InventoryPanel&>(*screens.ActivePanel()).PressTab(tab);
          }};
}

static Sample SearchingInVain() {
  Sample sample = Page("Craft");
  // Page has already stored "Craft" for PressTab, so this changes the label of the sample and not
  // the tab it opens.
  sample.Name = "Craft, nothing found";
  // The capture copies the old function before the assignment replaces it, so the new one can open
  // the page through it and then search.
  sample.Show = [open = sample.Show](UIManager& screens, IServiceLocator& services) {
    open(screens, services);
    dynamic_cast<InventoryPanel&>(*screens.ActivePanel()).CraftPanel().SearchForRecipie("xyz");
  };
  return sample;
}

// A crafting table with the recipe whose name does not fit below its picture, or with the last one when all do.
static Sample CraftingAtTable() {
  return {PanelType::InventoryPanel, "crafting table, all names", Sample::Place::World,
          [](UIManager& screens, IServiceLocator& services) {
            // Keeps the table alive after the function returns; the next run replaces it.
            static std::shared_ptr<CraftingTable> table;
            table = std::make_shared<CraftingTable>(services.World()->CurrentDimension(), Vector3i(0, 9, 0));
            InventoryPanelOptions options;
            options.Player = Player(services);
            options.CraftingTable = table;
            options.OpenForCraftTableForce = true;
            screens.Show(PanelType::InventoryPanel, std::move(options));
            auto& inventory = dynamic_cast<InventoryPanel&>(*screens.ActivePanel());
            const auto name = Engine::FindPart(Engine::FindByPath("InventoryPanel"), "ItemName")->Find<Engine::Label>();
            // Lays the label out at once, so that its box has its size before FitsIn is asked.
            Engine::Ui::RebuildNow(name->Node());
            for (const RecipeOutputInfo& recipe : inventory.CraftPage().GetRecipeOutputInfos()) {
              const Item& product = *recipe.Recipe->GetOutputItem();
              inventory.SelectItem(product.ItemId, product.DecorId);
              if (!name->FitsIn()) break;
            }
          }};
}

// The screen of a chest, furnace or the like that stands nowhere in the world, as full as it can be or empty.
template <class Block, class Options>
static Sample Container(PanelType screen, const char* name, std::weak_ptr<Block> Options::*member, bool isFull,
                        std::string given = {}) {
  return {screen, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            // The options hold the block only weakly, so without kept it would be gone when this
            // function returns. There is one kept for each pair of Block and Options: the dropper,
            // dispenser and hopper samples share it, and showing one of them lets go of the block
            // of the one before.
            static std::shared_ptr<Block> kept;
            const auto block = std::make_shared<Block>(services, services.World()->CurrentDimension(),
                                                       Vector3i(0, 9, 0), KitloCore::Direction::North, given);
            kept = block;
            if (isFull) Fill(*block);
            Options options;
            options.Player = Player(services);
            options.*member = block;
            screens.Show(screen, std::move(options));
          }};
}

static Sample Smelting(const char* name, bool isBurning) {
  return {PanelType::FurnacePanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            static std::shared_ptr<Furnace> furnace;
            furnace = std::make_shared<Furnace>(services, services.World()->CurrentDimension(), Vector3i(0, 9, 0),
                                                BlockData(ItemId::Furnace, 0), "");
            // The burning furnace starts with 12 ore, 5 coal and 3 finished ingots; the cold one
            // stays as its constructor made it.
            if (isBurning)
              furnace->Init(ItemSet::GetItemClone(ItemId::Iron_Ore, 0, 12), ItemSet::GetItemClone(ItemId::Coal, 0, 5),
                            nullptr, ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 3), 900, 1600, 180, 0);
            FillBackpack(services);
            FurnacePanelOptions options;
            options.Player = Player(services);
            options.Furnace = furnace;
            screens.Show(PanelType::FurnacePanel, std::move(options));
          }};
}

// The screen of a station that stands nowhere in the world, with something done in it. `made`: its constructor's
// arguments besides the name.
template <class Block, class Options, class... A>
static Sample Station(PanelType screen, const char* name, std::weak_ptr<Block> Options::*member, std::string given,
                      std::function<void(Block&, IClientPlayerController&)> fill, A... made) {
  return {screen, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            static std::shared_ptr<Block> block;
            // The arguments in made go between the position and the name. A BrewingStand thus gets
            // a BlockData before its name, while an Anvil, for which made is empty, gets the name
            // right after the position.
            block = std::make_shared<Block>(services, services.World()->CurrentDimension(), Vector3i(0, 9, 0), made...,
                                            given);
            FillBackpack(services);
            // Called after the backpack has been cleared and filled, so that what fill adds to it
            // stays.
            fill(*block, *Player(services));
            Options options;
            options.Player = Player(services);
            options.*member = block;
            screens.Show(screen, std::move(options));
          }};
}

static Sample Brewing(const char* name, bool isFull) {
  return Station<BrewingStand>(
      PanelType::BrewingStandPanel, name, &BrewingStandOptions::BrewingStand, "",
      [=](BrewingStand& stand, IClientPlayerController& player) {
        player.Backpack()->Add(ItemSet::GetItemClone(ItemId::Potion, 0), 1, false);
        // The second bottle is a clone, so that the two places do not share one item.
        const ItemPtr water = ItemSet::GetItemClone(ItemId::Potion, 0);
        if (isFull)
          stand.Init(ItemSet::GetItemClone(ItemId::Nether_Wart_Item, 0, 7), water, water->Clone(), nullptr, 240, 0);
      },
      BlockData());
}

static Sample Enchanting(const char* name, bool isFull) {
  return Station<EnchantmentTable>(
      PanelType::EnchantmentTablePanel, name, &EnchantmentTableOptions::EnchantmentTable, "",
      [=](EnchantmentTable& table, IClientPlayerController& player) {
        if (!isFull) return;
        table.AddSourceItem(player, ItemSet::GetItemClone(ItemId::Diamond_Sword, 0));
        table.AddSupply(ItemSet::GetItemClone(ItemId::Lapis_Lazuli, 0, 12), 12);
      },
      BlockData());
}

static Sample Mending(const char* name, bool isFull) {
  return Station<Anvil>(PanelType::AnvilPanel, name, &AnvilOptions::Anvil, isFull ? "" : LONG_NAME,
                        [=](Anvil& anvil, IClientPlayerController&) {
                          const ItemPtr worn = ItemSet::GetItemClone(ItemId::Iron_Pickaxe, 0);
                          // Worn down to a third of its full durability, so that the ingots have
                          // something to mend.
                          worn->SetDurability(worn->ItemProperties.MaxDurability() / 3);
                          if (!isFull) return;
                          anvil.AddTarget(worn, 1);
                          anvil.AddSacrifice(ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 5), 5);
                        });
}

// Two helmets become one with six enchantments.
static Sample Joining() {
  return Station<
      Anvil>(PanelType::AnvilPanel, "joining", &AnvilOptions::Anvil, "", [](Anvil& anvil, IClientPlayerController&) {
    using enum KitloCore::EnchantmentType;
    // Cloned before the enchantments are set, so each helmet gets its own list. The two lists have
    // no type in common, which is how 3 and 3 can add up to six.
    const ItemPtr helmet = ItemSet::GetItemClone(ItemId::Diamond_Helmet, 0), other = helmet->Clone();
    helmet->ItemProperties.Enchantment.Enchantments = {{4, ProjectileProtection}, {3, Respiration}, {1, AquaAffinity}};
    other->ItemProperties.Enchantment.Enchantments = {{3, Thorns}, {3, Unbreaking}, {1, Mending}};
    anvil.AddTarget(helmet, 1);
    anvil.AddSacrifice(other, 1);
  });
}

static Sample Writing() {
  return {PanelType::SignPanel, "empty", Sample::Place::World, [](UIManager& screens, IServiceLocator& services) {
            static std::shared_ptr<Sign> sign;
            sign = std::make_shared<Sign>(services, services.World()->CurrentDimension(), Vector3i(0, 9, 0),
                                          ItemId::Standing_Sign);
            SignPanelOptions options;
            options.Player = Player(services);
            options.Sign = sign;
            screens.Show(PanelType::SignPanel, std::move(options));
          }};
}

static Sample Shining(const char* name, int level) {
  return {PanelType::BeaconPanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            FillBackpack(services);
            // Four blocks above the player: from height 64 the beacon comes to stand at 68. Here a
            // block is really set in the world, at the same place that the options name as
            // WorldPos.
            const KitloCore::Vector3iD place(Player(services)->CurrentPosWorld() + Vector3i(0, 4, 0),
                                             services.World()->CurrentDimension());
            services.World()
                ->GetBlockDataPosition(place.Dim, place.Pos)
                .SetBlock(BlockData(ItemId::Beacon, 0), true, false);
            BeaconPanelOptions options;
            options.Player = Player(services);
            options.BeaconInfo = std::make_shared<BeaconInfo>();
            options.BeaconInfo->WorldPos = place;
            // The level is simply told to the panel, with no pyramid built for it. Level 4 also
            // gets a primary and a secondary effect; lower levels keep the defaults.
            options.BeaconInfo->Level = level;
            if (level == 4) {
              options.BeaconInfo->PrimaryEffect = BeaconStatusEffectType::JumpBoost;
              options.BeaconInfo->SecondaryEffect = BeaconStatusEffectType::Regeneration;
            }
            screens.Show(PanelType::BeaconPanel, std::move(options));
          }};
}

std::vector<Sample> InventorySamples() {
  // The dispenser and the hopper are shown with a Dropper as their block too; the panel type is
  // what sets their screens apart.
  return {Container(PanelType::ChestPanel, "full", &ChestPanelOptions::Chest, true),
          Container(PanelType::ChestPanel, "empty, long name", &ChestPanelOptions::Chest, false, LONG_NAME),
          Container(PanelType::DropperPanel, "full", &DropperPanelOptions::Dropper, true),
          Container(PanelType::DispenserPanel, "empty", &DropperPanelOptions::Dropper, false),
          Container(PanelType::HopperPanel, "full", &DropperPanelOptions::Dropper, true),
          Smelting("cold", false),
          Smelting("burning", true),
          Brewing("empty", false),
          Brewing("brewing", true),
          Enchanting("empty", false),
          Enchanting("offers", true),
          Mending("empty, long name", false),
          Mending("full", true),
          Joining(),
          Writing(),
          Shining("without a pyramid", 0),
          Shining("low", 1),
          Shining("whole", 4),
          Page("Backpack"),
          Page("Armor"),
          Page("Craft"),
          SearchingInVain(),
          CraftingAtTable(),
          Page("Equipment", true),
          Page("Search", true)};
}

}  // namespace Qel::Quarvo

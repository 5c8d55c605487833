/*
 * Lists doors, rails, carts, workplaces and redstone parts as constant rows behind one span. Rows
 * differ mainly in stack, burning time, group and height, and the rest comes from the defaults of
 * ItemKind.
 */
#include "items/catalogue/ItemKind.h"

namespace Qel::Quarvo {

namespace {

// Rails and Armor_Stand set IsBlock to false, which overrides the rule that goes by the id;
// dropping it would leave the answer to their ids again. Wooden_door covers six variants, 0 to 5,
// and Anvil three, 0 to 2; the others have variant 0 alone. Boat and the four carts set their
// stack to 1 by hand, because they are plain rows and do not go through Tool, Weapon or Armor.
constexpr ItemKind MECHANISMS[] = {
    {.Id = ItemId::Wooden_door, .LastDecor = 5, .Container = Group::Wooden_doors},
    {.Id = ItemId::Iron_Door},
    {.Id = ItemId::Wooden_Trapdoor, .BurningTime = 300, .Height = 2},
    {.Id = ItemId::Iron_Trapdoor, .Height = 2},
    {.Id = ItemId::Boat, .MaxStackCount = 1, .BurningTime = 1200},
    {.Id = ItemId::Rail, .IsBlock = false, .Container = Group::Rails},
    {.Id = ItemId::Activator_Rail, .IsBlock = false, .Container = Group::Rails},
    {.Id = ItemId::Detector_Rail, .IsBlock = false, .Container = Group::Rails},
    {.Id = ItemId::Powered_Rail, .IsBlock = false, .Container = Group::Rails},
    {.Id = ItemId::Minecart, .MaxStackCount = 1, .Container = Group::Carts},
    {.Id = ItemId::CartChest, .MaxStackCount = 1, .Container = Group::Carts},
    {.Id = ItemId::CartHopper, .MaxStackCount = 1, .Container = Group::Carts},
    {.Id = ItemId::CartTNT, .MaxStackCount = 1, .Container = Group::Carts},
    {.Id = ItemId::Crafting_Table, .BurningTime = 300},
    {.Id = ItemId::Furnace},
    {.Id = ItemId::Cauldron},
    {.Id = ItemId::Anvil, .LastDecor = 2},
    {.Id = ItemId::Brewing_stand},
    {.Id = ItemId::Bookshelf, .BurningTime = 300},
    {.Id = ItemId::Enchantment_Table},
    {.Id = ItemId::Beacon},
    {.Id = ItemId::Chest, .BurningTime = 300},
    {.Id = ItemId::Armor_Stand, .IsBlock = false},
    {.Id = ItemId::Hopper},
    {.Id = ItemId::Dropper},
    {.Id = ItemId::Dispenser},
    {.Id = ItemId::Observer},
    {.Id = ItemId::Piston},
    {.Id = ItemId::Sticky_Piston},
    {.Id = ItemId::Inactive_Redstone_Lamp},
    {.Id = ItemId::Daylight_Sensor, .BurningTime = 300, .Height = 9},
    {.Id = ItemId::Redstone_Repeater_inactive},
    {.Id = ItemId::Redstone_Comparator},
    {.Id = ItemId::Redstone_Torch_active},
    {.Id = ItemId::Redstone, .Height = 1},
    {.Id = ItemId::Block_of_Redstone},
    {.Id = ItemId::Lever},
    {.Id = ItemId::Tripwire_Hook},
    {.Id = ItemId::Wooden_Button, .BurningTime = 100},
    {.Id = ItemId::Stone_Button},
    {.Id = ItemId::Wooden_Pressure_Plate, .BurningTime = 300, .Container = Group::PressurePlates, .Height = 1},
    {.Id = ItemId::Stone_Pressure_Plate, .Container = Group::PressurePlates, .Height = 1},
    {.Id = ItemId::Weighted_Pressure_Plate_Light, .Container = Group::PressurePlates, .Height = 1},
    {.Id = ItemId::Weighted_Pressure_Plate_Heavy, .Container = Group::PressurePlates, .Height = 1},
};

}  // namespace

// The span covers the whole array, so a row added above is picked up without further change.
std::span<const ItemKind> ItemKinds::Mechanisms() { return MECHANISMS; }

}  // namespace Qel::Quarvo

/*
 * Lists materials, seeds, dyes, spawn eggs and other odds and ends as constant rows behind one
 * span. It needs ItemSet for the number of rockets.
 */
#include "items/ItemSet.h"
#include "items/catalogue/ItemKind.h"

namespace Qel::Quarvo {

namespace {

// Rocket names its weapon values itself instead of calling Weapon(), so it keeps a stack of 64 and
// the default weapon type and material; its last variant is one less than the count, as variants
// start at 0. Carrot_On_A_Stick goes through Tool() and gets a stack of 1 from it. Cocoa is kept
// from counting as a block whatever its id. Enchanted_Book here carries no enchantment; the books
// that do are made with the equipment.
constexpr ItemKind OTHERS[] = {
    {.Id = ItemId::Spawn_Egg, .LastDecor = 29, .Container = Group::SpawnEgg},
    {.Id = ItemId::Monster_Spawner},
    Tool({.Id = ItemId::Carrot_On_A_Stick}, ToolType::CarrotOnStick, ItemMaterial::None, 1, 26),
    {.Id = ItemId::Stick, .BurningTime = 100},
    {.Id = ItemId::String},
    {.Id = ItemId::Saddle, .MaxStackCount = 1},
    {.Id = ItemId::Lead},
    {.Id = ItemId::Wheat},
    {.Id = ItemId::Bowl, .BurningTime = 200},
    {.Id = ItemId::Egg, .MaxStackCount = 16},
    {.Id = ItemId::Leather},
    {.Id = ItemId::Rabbit_Hide},
    {.Id = ItemId::Rabbit_s_Foot},
    {.Id = ItemId::Feather},
    {.Id = ItemId::Bone},
    {.Id = ItemId::Ghast_Tear},
    {.Id = ItemId::Slimeball},
    {.Id = ItemId::Seeds, .Container = Group::Seeds},
    {.Id = ItemId::Pumpkin_Seeds, .Container = Group::Seeds},
    {.Id = ItemId::Melon_Seeds, .Container = Group::Seeds},
    {.Id = ItemId::Beetroot_Seeds, .Container = Group::Seeds},
    {.Id = ItemId::Dye, .LastDecor = 15, .Container = Group::Dyes},
    {.Id = ItemId::Cocoa, .IsBlock = false},
    {.Id = ItemId::Lapis_Lazuli},
    {.Id = ItemId::Brick},
    {.Id = ItemId::Nether_Brick_item},
    {.Id = ItemId::Iron_Ingot, .Container = Group::OreItems},
    {.Id = ItemId::Gold_Ingot, .Container = Group::OreItems},
    {.Id = ItemId::Diamond, .Container = Group::OreItems},
    {.Id = ItemId::Emerald, .Container = Group::OreItems},
    {.Id = ItemId::Iron_nugget, .Container = Group::OreItems},
    {.Id = ItemId::Gold_Nugget, .Container = Group::OreItems},
    {.Id = ItemId::Coal, .LastDecor = 1, .BurningTime = 1600},
    {.Id = ItemId::Flint},
    {.Id = ItemId::Clay},
    {.Id = ItemId::Gunpowder},
    {.Id = ItemId::Glowstone_Dust},
    {.Id = ItemId::Nether_Wart_Item},
    {.Id = ItemId::Nether_Quartz},
    {.Id = ItemId::Paper},
    {.Id = ItemId::Book},
    {.Id = ItemId::Enchanted_Book, .MaxStackCount = 1},
    {.Id = ItemId::Magma_Cream},
    {.Id = ItemId::Blaze_Powder},
    {.Id = ItemId::Ender_Pearl, .MaxStackCount = 16},
    {.Id = ItemId::NetherStar},
    {.Id = ItemId::Rocket,
     .LastDecor = ItemSet::RocketCount - 1,
     .Container = Group::Rockets,
     .Weapon = {.Damage = 3, .MaxDamage = 3, .Durability = 1, .MaxDurability = 1}},
    {.Id = ItemId::QuadCopter, .MaxStackCount = 1},
};

}  // namespace

// Static storage again: nothing is copied and the span does not expire.
std::span<const ItemKind> ItemKinds::Others() { return OTHERS; }

}  // namespace Qel::Quarvo

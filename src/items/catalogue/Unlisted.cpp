/*
 * Holds kinds that need a prototype though no list shows them, as constant rows behind one span.
 */
#include "items/catalogue/ItemKind.h"

namespace Qel::Quarvo {

namespace {

// The Stone_Slab and Crossbow rows fill in variants that the decorations and the equipment leave
// out; Crossbow repeats the numbers of its listed row, so change both together.
constexpr ItemKind UNLISTED[] = {
    {.Id = ItemId::Stone_Slab, .FirstDecor = 2, .LastDecor = 2, .Container = Group::Slabs, .Height = 9},
    {.Id = ItemId::Stone_Slab, .FirstDecor = 8, .LastDecor = 15, .Container = Group::Slabs, .Height = 9},
    Weapon({.Id = ItemId::Crossbow, .FirstDecor = 1, .LastDecor = 2, .BurningTime = 300}, WeaponType::Crossbow,
           ItemMaterial::Crossbow, 1, 385),
    {.Id = ItemId::Bobber},
    {.Id = ItemId::Bottle_o_Enchanting},
    {.Id = ItemId::XpOrb, .MaxStackCount = 1, .Experience = 1},
    {.Id = ItemId::Portal},
    {.Id = ItemId::GiftBox, .LastDecor = 15, .Container = Group::GiftBox},
    {.Id = ItemId::EventItem, .LastDecor = 5, .Container = Group::EventItems},
    {.Id = ItemId::Coin, .MaxStackCount = 1000},
    {.Id = ItemId::PumpkinProjectile},
};

}  // namespace

std::span<const ItemKind> ItemKinds::Unlisted() { return UNLISTED; }

}  // namespace Qel::Quarvo

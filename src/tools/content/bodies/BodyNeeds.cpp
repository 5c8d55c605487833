/*
 * Holds the fixed table of names that each kind of entity must find in its body. Each row is
 * filled in the order of the fields of BodyNeeds, and what is left off at its end stays empty.
 * AllBodyNeeds hands out a view of the table, which lives as long as the program.
 */
#include "tools/content/bodies/BodyNeeds.h"

namespace Qel::Quarvo {
namespace {

using enum KitloCore::EntityId;

// The two lists are shared by both spectators and the armour stand, so a change here asks the same
// of all three.
constexpr std::string_view WORN = "Body Helmet Chestplate Leggins Boots Shield";
constexpr std::string_view HANDS = "HandHolderR HandHolderL";

// An empty string keeps the place of a field that is not needed: Chicken skips pieces and nodes
// this way to reach its parameter "Wings". The family "thing" also frees a kind from the check of
// states and parameters.
constexpr BodyNeeds NEEDS[] = {
    {Zombie, "biped"},
    {Pig, "quadruped", "Sedlo", "SaddleBone"},
    {Chicken, "bird", "", "", "Wings"},
    {Cow, "quadruped"},
    {Rabbit, "quadruped"},
    {Sheep, "quadruped", "?Wool"},
    {Spider, "crawler"},
    {Skeleton, "biped", "bow arrow"},
    {Creeper, "biped"},
    {PrimedTNT, "thing"},
    {Lion, "quadruped"},
    {Scorpion, "crawler"},
    {PolarBear, "quadruped"},
    {GrizzlyBear, "quadruped"},
    {PeacefulFish, "swimmer", "", "", "Idle"},
    {AggressiveFish, "swimmer", "", "", "Idle"},
    {Blueprint, "thing"},
    {Mummy, "biped"},
    {BlackSkeleton, "biped"},
    {Mantis, "crawler"},
    {Horse, "quadruped", "?Horse Saddle Armor Bag", "SaddleBone", "Saddled"},
    {Boat, "thing", "PaddleL PaddleR", "PaddleL PaddleR"},
    {Cart, "thing"},
    {Wolf, "quadruped", "Collar", "", "Sit"},
    {Ocelot, "quadruped", "Collar", "", "Sit SitAction"},
    {Bird, "flier", "", "", "Fly Fall Dead_floor"},
    {Witch, "biped", "", "", "Drink"},
    {IronGolem, "biped"},
    {Enderman, "biped", "", "Item.R/Item", "ItemInHand PutTakeLevel Take Put"},
    {CartChest, "thing"},
    {CartHopper, "thing"},
    {CartTNT, "thing"},
    {Eagle, "flier", "", "", "Fly Fall Dead_floor"},
    {Ghast, "floater"},
    {Slime, "floater"},
    {Fireball, "thing"},
    {ZombieTrader, "biped", "", "", "Transmutation"},
    {Trader, "biped"},
    {SpectatorBoy, "player", WORN, HANDS},
    {SpectatorGirl, "player", WORN, HANDS},
    {TraderBaby, "biped"},
    {ZombieBaby, "biped"},
    {ZombieTraderBaby, "biped", "", "", "Transmutation"},
    {Rocket, "thing"},
    {Distributor, "biped"},
    {Shopkeeper, "biped"},
    {Elephant, "quadruped", "Elephant Saddle Armor Bag Chest", "SaddleBone", "Saddled"},
    {CursedFrank, "biped"},
    {Ghost, "floater"},
    {PumpkinJack, "biped", "Pumpkin"},
    {CookieGood, "biped"},
    {CookieAngry, "biped"},
    {Creebez, "biped"},
    {QuadCopter, "thing"},
    {ArmorStand, "thing", WORN, HANDS},
};

}  // namespace

std::span<const BodyNeeds> AllBodyNeeds() { return NEEDS; }

}  // namespace Qel::Quarvo

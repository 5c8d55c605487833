// Kinds of entities. Saves and messages carry the numbers: a member keeps its number for ever.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// The numbers have gaps, such as 50 to 59 and 83 to 100, so a loop that counts upwards meets
// values without a name; ValuesOf gives just the members, NotSet among them. Write the number of a
// new member out: without one it takes the previous number plus one, so after Pig it would be 3,
// the same as Chicken, and being declared first it would also be the name found for 3.
QEL_ENUM(EntityId, int32_t, NotSet = 0, Zombie = 1, Pig = 2, Chicken = 3, Cow = 4, Rabbit = 5, Sheep = 6, Spider = 7,
         Skeleton = 8, Creeper = 9, PrimedTNT = 10, Lion = 11, Scorpion = 12, PolarBear = 13, GrizzlyBear = 14,
         PeacefulFish = 15, AggressiveFish = 16, Blueprint = 17, Mummy = 18, BlackSkeleton = 19, Mantis = 20,
         Horse = 21, Farmer = 22, Fisherman = 23, Shepherd = 24, Fletcher = 25, Librarian = 26, Cartographer = 27,
         Cleric = 28, Armorer = 29, WeaponSmith = 30, ToolSmith = 31, Butcher = 32, Leatherworker = 33, Boat = 34,
         Cart = 35, Wolf = 36, Ocelot = 37, Bird = 38, Witch = 39, IronGolem = 40, Enderman = 41, CartChest = 42,
         CartHopper = 43, CartTNT = 44, Eagle = 45, Ghast = 46, Slime = 47, Fireball = 48, ZombieTrader = 49,
         Player = 60, Trader = 64, SpectatorBoy = 70, SpectatorGirl = 71, TraderBaby = 80, ZombieBaby = 81,
         ZombieTraderBaby = 82, Rocket = 101, Distributor = 110, DistributorIron = 111, DistributorGold = 112,
         DistributorDiamond = 113, Shopkeeper = 120, ShopkeeperEggWars = 121, SlimeTiny = 122, SlimeBig = 123,
         Camel = 124, Elephant = 125, Turtle = 126, EventTrader = 127, CursedFrank = 128, Ghost = 129,
         PumpkinJack = 130, CookieGood = 131, CookieAngry = 132, Creebez = 133, QuadCopter = 134, ArmorStand = 135)

}  // namespace Qel::KitloCore

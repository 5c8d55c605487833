// The rules of each sort of game: playing alone, with friends, on a server, in rounds. Whoever follows such a rule asks
// for its answer here, never for the sort of game, so that the rules of a new sort are one row of GameRules.cpp; what
// else a new sort of round needs is listed in docs/online.md. The answers for a running world change when it is shared
// and when that ends; EventManager::GameRulesChanged tells so. Any thread that may read GameData.
//
// "Shared" is a world that its player has opened to friends. "On a server" are visited worlds and rounds.
#pragma once

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

struct GameRules {  // the defaults are those of somebody who plays alone
  // --- What the player may do
  bool MayDig = true;
  bool MayPlace = true;
  bool MayPlaceHazards = true;      // buckets of water and lava, TNT
  bool MaySetOut = true;            // what is no block: creatures from eggs, boats, carts, armour stands
  bool MayFarm = true;              // hoes and bone meal
  bool MayBuildShapes = true;       // lines and boxes, in creative worlds
  bool MayUseBlueprints = true;     // building plans
  bool MayMakeFurniture = true;     // else there is only what the world brings
  bool MaySleep = true;             // in beds, where he also comes back after his death
  bool StationsOpen = true;         // tables to work at
  bool ContainersOpen = true;       // blocks that keep things, except chests and item frames
  bool FramesOpen = true;           // item frames take and turn things
  bool StartsAtWorldSpawn = false;  // players always start there, flying; where they left is not kept
  bool SurvivalForbidsFlying = true;
  bool SpawnIsProtected = false;        // nobody changes blocks around the world's spawn point
  bool TeamSpawnsAreProtected = false;  // nor around those of the teams
  bool MapIsKept = false;               // only what was built in this round can be dug
  bool PlayersStandInTheWay = false;    // no block is placed into somebody
  bool PlayersHarmEachOther = false;
  bool BlowsHurtPlayers = true;  // not only what is thrown
  bool OthersShowArmour = true;

  // --- Creatures, effects and tasks
  bool CreaturesServe = true;        // are fed, tamed, led, sheared and traded with; they and vehicles are boarded
  bool CreaturesHaveHabits = true;   // what they do of their own accord, besides roaming, fleeing and dying
  bool CreaturesLeaveThings = true;  // items and experience when they die
  bool FishAndBirdsCome = true;
  bool EffectsWork = true;  // of potions
  bool HasBeacons = true;
  bool TntCartsExplode = true;
  bool HungerGrows = true;
  bool ToolsWear = true;
  bool RoundsSpendItems = false;  // while a round lasts, items are counted and used up in creative worlds, too
  bool TasksCount = true;
  bool SeasonsCome = true;

  // --- Changes of the world by itself
  bool LiquidsFlow = true;
  bool CircuitsRun = true;
  bool HoppersMove = true;
  bool GrowthGoesOn = true;  // plants, ice, leaves, fire
  bool WeatherTurns = true;
  bool PortalsLead = true;       // through them one comes to other places, and obsidian can be lit
  bool PortalsOpen = true;       // a frame that is lit fills
  bool NeighboursFollow = true;  // fences join, cacti break: what a changed block does to those beside it
  bool MayPauseClock = true;     // else it goes on during adverts, because friends wait for this device

  // --- What this device or a server decides
  bool DecidesForCreatures = true;  // this device; else they are replicas, and none comes into being here
  bool DecidesForBlocks = true;     // that change by themselves, such as a furnace that goes out
  bool DecidesTimeAndDifficulty = true;
  bool ServerDecidesHealth = false;    // damage is sent to the server, which tells the health that is left
  bool ServerDecidesPickUps = false;   // picking up asks the server first, and lying items don't stack
  bool ServerDropsThings = false;      // dropped items are reported, and appear when the server says so
  bool CatchGoesIntoBackpack = false;  // fish do not lie on the ground first
  bool NeedsConnection = false;        // without one nobody builds and digs

  // --- What others hear of this device
  bool AnnouncesBlocks = false;
  bool AnnouncesTimeAndDifficulty = false;
  bool AnnouncesSpawns = false;     // peers hear of creatures that appear at this device
  bool AnnouncesCreatures = false;  // peers hear how all creatures move, are hurt and die

  // --- What is saved
  bool SavesPlayer = true;
  bool SavesWorld = true;  // the world file, without its columns
  bool SavesColumns = true;
  bool TakesPictures = true;          // of the world, for the lists
  bool KeepsWhatHostForgets = false;  // the player's ninth quick slot and marked places, on his own device

  // --- Looks
  bool HasBattleMusic = false;
  bool SparesParticles = false;  // slow devices show few
  bool TellsOfLeaving = true;    // a text over the bar while columns are unloaded
};

const GameRules& RulesOf(const GameData& game);
const GameRules& RulesOf(const IServiceLocator& container);  // of the world that is played; without one, as if alone

}  // namespace Qel::Quarvo

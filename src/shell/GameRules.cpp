/*
 * Builds one constant set of rules for each sort of game, and picks one by the state of the world.
 * The sets are layered: each function takes a broader set and changes the fields that differ, so a
 * change in Shared, OnServer or Round reaches everything built on it. RulesOf hands out references
 * to these constants, which stay valid as long as the program runs but do not follow a world that
 * is shared later.
 */
#include "shell/GameRules.h"

#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

constexpr GameRules ALONE;

// What host and guest have in common. Saving and deciding are left at their defaults here, which
// suits the host; Guest turns them off.
constexpr GameRules Shared() {
  GameRules rules;
  rules.MayUseBlueprints = rules.MayMakeFurniture = rules.MaySleep = false;
  rules.PlayersStandInTheWay = true;
  rules.CreaturesServe = rules.CreaturesHaveHabits = rules.CreaturesLeaveThings = rules.FishAndBirdsCome = false;
  rules.EffectsWork = false;
  rules.LiquidsFlow = rules.CircuitsRun = rules.HoppersMove = rules.GrowthGoesOn = rules.WeatherTurns = false;
  rules.PortalsLead = rules.PortalsOpen = rules.MayPauseClock = false;
  rules.AnnouncesBlocks = rules.AnnouncesSpawns = true;
  return rules;
}

// The host keeps the power to decide and to save, and in return tells the others of time,
// difficulty and creatures.
constexpr GameRules Host() {
  GameRules rules = Shared();
  rules.AnnouncesTimeAndDifficulty = rules.AnnouncesCreatures = true;
  return rules;
}

// The counterpart of Host: what the guest's device no longer decides or saves is left to the host,
// and it does not announce time, difficulty or creature movements either.
constexpr GameRules Guest() {
  GameRules rules = Shared();
  rules.SeasonsCome = false;  // the host's device places the seasonal items
  rules.DecidesForCreatures = rules.DecidesForBlocks = rules.DecidesTimeAndDifficulty = false;
  rules.SavesPlayer = rules.SavesWorld = rules.SavesColumns = rules.TakesPictures = false;
  rules.KeepsWhatHostForgets = true;
  return rules;
}

// The base for visited worlds and for rounds. The three rules that begin with Decides keep their
// defaults, so this device still decides for its own creatures, blocks and time.
constexpr GameRules OnServer() {
  GameRules rules;
  rules.MayBuildShapes = rules.MayUseBlueprints = rules.MayMakeFurniture = false;
  rules.ContainersOpen = rules.FramesOpen = false;  // nobody else would hear of what is in them
  rules.MaySetOut = false;                          // nor of creatures, of which the messages know nothing
  rules.SurvivalForbidsFlying = false;
  rules.SpawnIsProtected = true;
  rules.HasBeacons = rules.TntCartsExplode = rules.TasksCount = rules.SeasonsCome = false;
  rules.LiquidsFlow = rules.CircuitsRun = rules.GrowthGoesOn = rules.WeatherTurns = false;
  rules.HoppersMove = false;  // each device has its own, and the chests of all would get and lose things several times
  rules.ServerDropsThings = rules.NeedsConnection = true;
  rules.AnnouncesBlocks = true;
  rules.SavesColumns = rules.TakesPictures = false;
  return rules;
}

// Columns are not saved, as OnServer says, but the player and the world file still are.
constexpr GameRules Visitor() {
  GameRules rules = OnServer();
  rules.MayPlaceHazards = rules.MayFarm = rules.MaySleep = rules.StationsOpen = rules.PortalsOpen = false;
  rules.StartsAtWorldSpawn = true;
  rules.CatchGoesIntoBackpack = true;
  rules.OthersShowArmour = false;
  rules.SparesParticles = true;
  return rules;
}

// MapIsKept and RoundsSpendItems stay off here, so in sky wars the map itself can be dug; Eggs
// turns both on.
constexpr GameRules Round() {  // sky wars, and what the other rounds begin with
  GameRules rules = OnServer();
  rules.TeamSpawnsAreProtected = true;
  rules.PlayersHarmEachOther = true;
  rules.HungerGrows = rules.ToolsWear = rules.NeighboursFollow = false;
  rules.ServerDecidesHealth = rules.ServerDecidesPickUps = true;
  rules.SavesPlayer = rules.SavesWorld = false;
  rules.HasBattleMusic = true;
  rules.TellsOfLeaving = false;
  return rules;
}

constexpr GameRules Eggs() {  // egg wars and bed wars
  GameRules rules = Round();
  rules.MapIsKept = rules.RoundsSpendItems = true;
  return rules;
}

// Players still harm each other, as in Round, but with blows switched off only thrown things hurt.
constexpr GameRules Snowballs() {
  GameRules rules = Round();
  rules.MayDig = rules.MayPlace = rules.BlowsHurtPlayers = false;
  rules.RoundsSpendItems = true;
  return rules;
}

// Takes back what Round and OnServer say about saving. TakesPictures is not among it and stays
// off.
constexpr GameRules Weapons() {  // weapon fights: they have no rounds, and the world is kept
  GameRules rules = Round();
  rules.SavesPlayer = rules.SavesWorld = rules.SavesColumns = true;
  return rules;
}

constexpr GameRules HOST = Host(), GUEST = Guest(), VISITOR = Visitor(), ROUND = Round(), EGGS = Eggs(),
                    SNOWBALLS = Snowballs(), WEAPONS = Weapons();

}  // namespace

// The two flags of a shared game are asked before the world's own type, because a world that is
// played alone otherwise has the type None while it is shared. The guest's flag wins if both are
// set.
const GameRules& RulesOf(const GameData& game) {
  if (game.IsPeer2PeerClient) return GUEST;
  if (game.IsPeer2PeerServer) return HOST;
  switch (game.WorldData.MultiplayerType) {
    case MultiplayerType::None:
      return ALONE;
    case MultiplayerType::Spectator:
    case MultiplayerType::Peer2Peer:  // no saved world has this type
      return VISITOR;
    case MultiplayerType::SnowballFight:
      return SNOWBALLS;
    case MultiplayerType::EggWars:
    case MultiplayerType::BedWars:
      return EGGS;
    case MultiplayerType::SkyWars:
      return ROUND;
    case MultiplayerType::WeaponFight:
      return WEAPONS;
  }
  // Reached when the type is none of the values above; such a world is played by the rules for one
  // player.
  return ALONE;
}

const GameRules& RulesOf(const IServiceLocator& container) {
  return container.GameData() ? RulesOf(*container.GameData()) : ALONE;
}

}  // namespace Qel::Quarvo

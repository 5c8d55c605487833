/*
 * Writes down in words what RulesOf answers for each sort of game and compares the whole text with
 * a golden file. The table ANSWERS joins a phrase to each flag of GameRules, Describe sorts the
 * phrases into those that hold and those that do not, and the test gathers one line per sort of
 * game. A change to a rule thus shows up as a phrase that moves from one half of a line to the
 * other.
 */
#include "shell/GameRules.h"

#include "shell/GameData.h"
#include "tests/support/Golden.h"

namespace Qel::Quarvo {
namespace {

// The rows are printed in this order and with these words, so moving or rewording one changes the
// golden text even if no rule has changed.
constexpr struct {
  const char* Name;
  // A pointer to a member names the flag without an object; Describe applies it to the rules of
  // the game at hand.
  bool GameRules::*Answer;
} ANSWERS[] = {
    {"the player digs", &GameRules::MayDig},
    {"he places blocks", &GameRules::MayPlace},
    {"he places TNT and empties buckets of water and lava", &GameRules::MayPlaceHazards},
    {"he sets out creatures, boats, carts and armour stands", &GameRules::MaySetOut},
    {"he farms", &GameRules::MayFarm},
    {"he builds lines and boxes", &GameRules::MayBuildShapes},
    {"he uses building plans", &GameRules::MayUseBlueprints},
    {"he makes furniture", &GameRules::MayMakeFurniture},
    {"he sleeps", &GameRules::MaySleep},
    {"he opens stations", &GameRules::StationsOpen},
    {"he opens furnaces, hoppers and the like", &GameRules::ContainersOpen},
    {"he uses item frames", &GameRules::FramesOpen},
    {"he starts at the world's spawn", &GameRules::StartsAtWorldSpawn},
    {"he cannot fly in survival", &GameRules::SurvivalForbidsFlying},
    {"he leaves the spawn as it is", &GameRules::SpawnIsProtected},
    {"he leaves the spawns of teams as they are", &GameRules::TeamSpawnsAreProtected},
    {"he digs only what was built in this round", &GameRules::MapIsKept},
    {"he places no block into others", &GameRules::PlayersStandInTheWay},
    {"others harm him", &GameRules::PlayersHarmEachOther},
    {"blows hurt players", &GameRules::BlowsHurtPlayers},
    {"others show their armour", &GameRules::OthersShowArmour},
    {"creatures serve", &GameRules::CreaturesServe},
    {"creatures have habits", &GameRules::CreaturesHaveHabits},
    {"creatures leave things", &GameRules::CreaturesLeaveThings},
    {"fish and birds come", &GameRules::FishAndBirdsCome},
    {"potions work", &GameRules::EffectsWork},
    {"beacons work", &GameRules::HasBeacons},
    {"carts with TNT explode", &GameRules::TntCartsExplode},
    {"hunger grows", &GameRules::HungerGrows},
    {"tools wear", &GameRules::ToolsWear},
    {"rounds use up items in creative worlds, too", &GameRules::RoundsSpendItems},
    {"tasks count", &GameRules::TasksCount},
    {"seasons come", &GameRules::SeasonsCome},
    {"liquids flow", &GameRules::LiquidsFlow},
    {"circuits run", &GameRules::CircuitsRun},
    {"hoppers move things", &GameRules::HoppersMove},
    {"plants grow and fire spreads", &GameRules::GrowthGoesOn},
    {"weather turns", &GameRules::WeatherTurns},
    {"portals lead somewhere", &GameRules::PortalsLead},
    {"new portals open", &GameRules::PortalsOpen},
    {"a changed block changes its neighbours", &GameRules::NeighboursFollow},
    {"the clock can be paused", &GameRules::MayPauseClock},
    {"this device decides for creatures", &GameRules::DecidesForCreatures},
    {"this device decides for blocks that change by themselves", &GameRules::DecidesForBlocks},
    {"this device decides about time and difficulty", &GameRules::DecidesTimeAndDifficulty},
    {"the server decides about health", &GameRules::ServerDecidesHealth},
    {"the server decides who picks up what", &GameRules::ServerDecidesPickUps},
    {"the server drops things", &GameRules::ServerDropsThings},
    {"fish go into the backpack", &GameRules::CatchGoesIntoBackpack},
    {"nobody builds without a connection", &GameRules::NeedsConnection},
    {"others hear of blocks", &GameRules::AnnouncesBlocks},
    {"others hear of time and difficulty", &GameRules::AnnouncesTimeAndDifficulty},
    {"others hear of what he sets free", &GameRules::AnnouncesSpawns},
    {"others hear of all creatures", &GameRules::AnnouncesCreatures},
    {"the player is saved", &GameRules::SavesPlayer},
    {"the record of the world is saved", &GameRules::SavesWorld},
    {"columns are saved", &GameRules::SavesColumns},
    {"pictures of the world are taken", &GameRules::TakesPictures},
    {"what the host does not save of the player is kept here", &GameRules::KeepsWhatHostForgets},
    {"battle music plays", &GameRules::HasBattleMusic},
    {"slow devices show few particles", &GameRules::SparesParticles},
    {"leaving shows a text", &GameRules::TellsOfLeaving},
};
// Counts the flags by size, which works as long as GameRules holds nothing but bools of one byte
// each. A new flag without a row then stops the build. A flag listed twice while another is left
// out would pass, since only the number is compared.
static_assert(std::size(ANSWERS) == sizeof(GameRules), "an answer is missing here");

std::string Describe(const std::string& name, const GameData& game) {
  std::string yes, no;
  for (const auto& [what, answer] : ANSWERS) {
    // Both strings are lvalues of the same type, so this binds to the chosen one itself and the
    // phrase is added in place, not to a copy.
    std::string& list = RulesOf(game).*answer ? yes : no;
    // The separator goes before each phrase but the first, so a list has none at its start or end.
    list += list.empty() ? what : std::string("; ") + what;
  }
  return name + ": " + yes + ". Not: " + no + ".\n";
}

TEST(GameRules, EverySortOfGameHasItsAnswers) {
  GameData alone, host, guest;
  // Playing between devices is told by these two flags, not by the multiplayer type, which is left
  // at its default in all three games.
  host.IsPeer2PeerServer = guest.IsPeer2PeerClient = true;
  std::string all = Describe("Alone", alone) + Describe("Host", host) + Describe("Guest", guest);
  // Going over the values of the enum brings a new type into the text by itself, and the golden
  // comparison then asks for its answers.
  for (const MultiplayerType type : KitloCore::ValuesOf<MultiplayerType>()) {
    // None is already described as "Alone", and Peer2Peer has two sides with different answers,
    // which "Host" and "Guest" stand for.
    if (type == MultiplayerType::None || type == MultiplayerType::Peer2Peer) continue;
    GameData game;
    game.WorldData.MultiplayerType = type;
    all += Describe(std::string(NameOf(type)), game);
  }
  Testing::ExpectGolden(all, "shell/GameRules.txt");
}

}  // namespace
}  // namespace Qel::Quarvo

/*
 * Fills an analytics event with entries about a world, a building plan or the current scene. The
 * methods without an argument look the loaded game up through Game(); with no game they return the
 * event unchanged, so calls can be chained in the menu too. Ids arrive as text and go through
 * WholeNumber, which gives the caller's default where no number can be read.
 */
#include "services/analytics/AnalyticsEvent.h"

#include "engine/base/Numbers.h"
#include "items/ItemDescription.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

// The first match wins: peer-to-peer hides the multiplayer type, and a multiplayer type listed
// here hides that the world is shared. The game type counts only for an unshared world, where all
// but Creative is reported as Survival.
std::string_view GameTypeOf(const GameData& game) {
  if (game.IsPeer2Peer()) return "Peer_To_Peer";
  const WorldData& world = game.WorldData;
  switch (world.MultiplayerType) {
    case KitloCore::MultiplayerType::Spectator:
      return "Spectator";
    case KitloCore::MultiplayerType::SnowballFight:
      return "Snowball_Fight";
    case KitloCore::MultiplayerType::EggWars:
      return "Egg_Wars";
    case KitloCore::MultiplayerType::BedWars:
      return "Bed_Wars";
    default:
      if (world.SharedInfo.IsShared()) return "Shared_World";
      return world.GameType == KitloCore::GameType::Creative ? "Creative" : "Survival";
  }
}

}  // namespace

int64_t AnalyticsEvent::WholeNumber(std::string_view text, int32_t otherwise) {
  return Engine::ReadNumber<int32_t>(text).value_or(otherwise);
}

const GameData* AnalyticsEvent::Game() const { return _container->GameInjected() ? _container->GameData() : nullptr; }

AnalyticsEvent& AnalyticsEvent::GameType() { return Game() ? GameType(*Game()) : *this; }
AnalyticsEvent& AnalyticsEvent::WorldId() { return Game() ? WorldId(*Game()) : *this; }
AnalyticsEvent& AnalyticsEvent::WorldType() { return Game() ? WorldType(*Game()) : *this; }
AnalyticsEvent& AnalyticsEvent::WorldName() {
  if (!Game()) return *this;
  const WorldData& world = Game()->WorldData;
  // A world that is not shared goes out as CustomName, not under its own name.
  return (*this)("World_Name",
                 world.SharedInfo.IsShared() ? PureWorldNameHelper::GetPureWorldName(world) : "CustomName");
}

AnalyticsEvent& AnalyticsEvent::GameType(const GameData& game) { return (*this)("Game_Type", GameTypeOf(game)); }
AnalyticsEvent& AnalyticsEvent::WorldId(const GameData& game) {
  return (*this)("World_Id", WholeNumber(game.WorldData.SharedInfo.UniqeId, 0));
}
AnalyticsEvent& AnalyticsEvent::WorldType(const GameData& game) {
  return (*this)("World_Type", game.WorldData.WorldType);
}
AnalyticsEvent& AnalyticsEvent::Ratings(const GameData& game) {
  const ClientSharedWorldInfo& shared = game.WorldData.SharedInfo;
  return shared.IsShared() ? (*this)("Likes", shared.Likes)("Downloads", shared.Downloads) : *this;
}

AnalyticsEvent& AnalyticsEvent::SceneName() {
  // The game is asked first, so GameUI wins if both are injected; with neither, no entry is added.
  if (_container->GameInjected()) return (*this)("Scene_Name", "GameUI");
  return _container->MenuInjected() ? (*this)("Scene_Name", "MainMenu") : *this;
}

AnalyticsEvent& AnalyticsEvent::Plan(const Analytics::Blueprint& plan) {
  (*this)(BLUEPRINT_CATEGORY_PARAM, plan.Category.empty() ? NULL_VALUE : plan.Category);
  // An id without a readable number becomes -1 here, but 0 in WorldId.
  return (*this)(BLUEPRINT_ID_PARAM, WholeNumber(plan.Id, -1)).Place();
}

std::string AnalyticsEvent::Describe(const Item& item) const {
  return GetDescription(item, *_container->LocalizationController());
}

}  // namespace Qel::Quarvo

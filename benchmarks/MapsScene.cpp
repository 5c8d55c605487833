/*
 * Turns each chosen round map into a saved world in a temporary folder, starts the game on that
 * save and takes pictures from places worked out from the map's own records. Visit does this for
 * one map: it must finish the records before it writes them, and write them before PlayWorld loads
 * them. RunMaps goes through the maps and stops at the first that fails.
 */
#include "benchmarks/MapsScene.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/PlacesScene.h"
#include "benchmarks/TemporaryFolder.h"
#include "blocks/looks/GameMeshTables.h"
#include "content/rounds/MapPicture.h"
#include "content/rounds/RoundMaps.h"
#include "engine/base/Maths.h"
#include "engine/platform/Files.h"
#include "helpers/values/Constants.h"
#include "helpers/values/Conversions.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/records/WorldSerializer.h"
#include "player/ClientPlayerController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

using Engine::Vec3;

// Picks camera places from the size of the map and its team points. The distance is capped at 60
// blocks: a map 160 wide has half = 80 but near = 60, so "afar" stands 54 blocks out on both axes
// and 45 up.
std::vector<View> ViewsOf(const WorldData& world, float size) {
  const float half = size / 2, near = std::min(half, 60.0f);
  const Vec3 middle(half, 42, half);
  std::vector<View> views{
      {"afar", middle + Vec3(-0.9f * near, 0.75f * near, -0.9f * near), middle + Vec3(0, 0, 0.1f * near)},
      {"above", middle + Vec3(1, 1.4f * near, -1), middle}};
  // Only for maps that give the first team a sacred point; these must have a spawn point for that
  // team as well, since at() throws without one. Both views lie on the line between the two
  // points.
  if (const auto egg = world.TeamSacredObjectPoints.find(Team::Team_1); egg != world.TeamSacredObjectPoints.end()) {
    const Vec3 place = ToV3(egg->second), way = ToV3(world.TeamSpawnPoints.at(Team::Team_1) - egg->second);
    views.push_back({"sacred", place + Engine::Normalize(way) * 5.0f + Vec3(2, 2.5f, 0), place});
    views.push_back({"home", place - Engine::Normalize(way) * 12.0f + Vec3(14, 22, 0), place + way});
  }
  for (const auto& [team, place] : world.TeamSpawnPoints) {
    const Vec3 eye = ToV3(place) + Vec3(0, 1.6f, 0);
    views.push_back({"spawn" + std::to_string(int(team)), eye, Vec3(half, eye.y, half)});
    // Goes 55 percent of the way to the middle and looks back: from x = 20 with the middle at 80,
    // that is x = 53.
    views.push_back(
        {"back" + std::to_string(int(team)), eye + 0.55f * (Vec3(half, eye.y, half) - eye) + Vec3(0, 5, 0), eye});
    // Checked after a pair of views, so the list ends at eight at most: two teams with a sacred
    // point, three without.
    if (views.size() > 7) break;
  }
  return views;
}

int Visit(const CommandLine& line, const RoundMap& map) {
  const TemporaryFolder folder("maps");
  GameData game;
  game.WorldData = MakeMapRecords(map);
  // A reference into game, so the changes below reach the save that is serialized from it.
  WorldData& world = game.WorldData;
  world.MultiplayerType = MultiplayerType::None;  // without a server
  world.LoadWholeWorld = map.Draw;
  world.GameType = GameType::Creative;
  world.WorldId = 1;
  world.WorldName = std::string(map.Key) + "$1";
  const auto player = game.GetPlayerData("");
  player->SpawnPosition = player->RespawnPosition = world.WorldSpawnPosition;
  WriteMap(map, WorldSerializer::Serialize(game), folder.Path() / "$1");
  std::printf("%s: %s\n", std::string(map.Key).c_str(), world.SharedInfo.UniqeId.c_str());

  CommandLine tour = line;
  tour.Application.DataFolder = folder.Path().string();
  tour.World.SavedName = map.Key;
  tour.UntilBuilt = true;
  tour.FreeCamera = true;
  // A column is 16 blocks wide, so ten columns make 160 blocks.
  const float size = map.Columns * 16.0f;
  return PlayWorld(tour, [&](ClientPlayerController& visitor, FrameTimes&) -> Engine::Routine {
    GameMeshTables();
    const Engine::Bitmap listed =
        DrawMapPicture(map, Constants::WorldScreenshotWidth, Constants::WorldScreenshotHeight);
    Engine::Files::Write(std::string(map.Key) + ".png", listed.EncodePng());
    for (View& view : ViewsOf(world, size)) {
      co_await TakePicture(visitor, view, std::string(map.Key) + "-" + view.Name + ".png");
      if (!IServiceLocator::Instance->GameInjected()) co_return;
    }
  });
}

}  // namespace

// With no name given, plays the maps one after another. A result other than 0 ends the run and is
// passed on.
int RunMaps(const CommandLine& line) {
  for (const RoundMap& map : RoundMaps())
    if (line.World.SavedName.empty() || line.World.SavedName == map.Key)
      if (const int result = Visit(line, map)) return result;
  return 0;
}

}  // namespace Qel::Quarvo

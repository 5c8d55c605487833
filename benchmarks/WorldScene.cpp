/*
 * Runs the real game in a newly made world and watches it from the events step of each frame.
 * OnFrame enters the world once the menu is there, then either flies the camera until enough
 * frames are measured or, with UntilBuilt, quits as soon as the view is complete. IsBuilt is the
 * shared test for both ways. The application and the command line are held by reference and must
 * outlive the scene.
 */
#include "benchmarks/WorldScene.h"

#include <cstdio>

#include "app/CommandLine.h"
#include "engine/frame/Application.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/gfx/DrawScene.h"
#include "generation/IGenerator.h"
#include "helpers/values/VectorExtension.h"
#include "kitlo/records/PlayerData.h"
#include "network/INetworkContainer.h"
#include "network/IPlayerManager.h"
#include "player/CameraPlayer.h"
#include "render/IMeshBuilderUpdater.h"
#include "shell/Game.h"
#include "shell/GameData.h"
#include "shell/ServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Delegate;

namespace {

constexpr int FRAMES = 1800;  // of a measured flight

}  // namespace

WorldScene::WorldScene(Engine::Application& app, const CommandLine& line, float speed)
    : _app(app),
      _line(line),
      _game(std::make_unique<Game>(app, GameOptions{.Device = line.Device, .RenderDistance = line.RenderDistance})),
      _times(app.Frames()),
      _speed(speed) {
  _game->Start();
  _app.Frames().AddHook(Engine::Step::Events, Delegate<>::Bind<&WorldScene::OnFrame>(this));
}

WorldScene::~WorldScene() {
  // Binds the same method and object as the constructor did. A hook left behind would call into a
  // destroyed scene.
  _app.Frames().RemoveHook(Engine::Step::Events, Delegate<>::Bind<&WorldScene::OnFrame>(this));
}

void WorldScene::OnFrame() {
  if (!_hasEntered && _game->Locator().MenuInjected()) Enter();
  // With a speed, Fly alone decides when to quit, and UntilBuilt is not looked at.
  if (_speed > 0) return Fly();
  if (_line.UntilBuilt && IsBuilt()) _app.Quit();
}

void WorldScene::Fly() {
  // _isFlying stays true once set. New land on the way may make IsBuilt false again, and the
  // flight must not halt for it.
  if (!_isFlying && !(_isFlying = IsBuilt())) return;
  _times.Start();
  // The cast to a reference throws std::bad_cast if the local player is not a CameraPlayer.
  auto& player = dynamic_cast<CameraPlayer&>(*_game->Locator().Network()->PlayerManager().GetLocalPlayer());
  // The factor is one over the square root of two, so the diagonal move keeps the speed: 10 blocks
  // a second become about 7.07 along each axis.
  const float step = _speed * Engine::Time::Delta() * 0.7071f;
  player.MoveTo(player.TrPosition() + Engine::Vec3(step, 0, step));
  if (_times.Count() < FRAMES) return;
  const int columns = _game->Locator().World()->GetAllChunksCount();
  std::printf("%d columns, %d things in the scene\n", columns, Engine::DrawScene::Count());
  _times.Print(stdout);
  // Should another frame follow, OnFrame no longer flies or prints.
  _speed = 0;
  _app.Quit();
}

void WorldScene::Enter() {
  _hasEntered = true;
  const WorldChoice& choice = _line.World;
  auto game = std::make_shared<GameData>();
  WorldData& world = game->WorldData;
  world.WorldId = 1;
  world.WorldName = "Scene$1";
  world.RandomSeed = choice.Seed;
  world.WorldType = choice.IsFlat ? WorldType::Flat : WorldType::Endless;
  world.GameType = GameType::Creative;
  world.WorldSpawnPosition = {8, 126, 8};
  world.IsNew = true;
  world.Time = choice.Time.value_or(6000);
  if (choice.Start) {
    KitloCore::PlayerData& player = *game->GetPlayerData(_game->Locator().Network()->UserId());
    player.SpawnPosition = player.RespawnPosition = RoundToV3i(choice.Start->Position);
    player.PlayerRotation = {choice.Start->Yaw, choice.Start->Pitch, 0};
    player.DimensionType = choice.Dimension;
    player.IsFlying = 1;
  }
  // The data is complete before it is handed over, and it has to be in the locator before the game
  // is loaded.
  _game->Locator().SetGameData(game);
  _game->Locator().LoadGame();
}

bool WorldScene::IsBuilt() const {
  // GameInjected is asked first, and the chain stops at the first false, so the world, generator
  // and meshes are not queried earlier.
  const ServiceLocator& locator = _game->Locator();
  return locator.GameInjected() && locator.World()->IsWorldBuilded() && locator.World()->IsSettled() &&
         locator.Generator()->WaitingForCreateChunks() == 0 && locator.MeshUpdater()->IsSettled();
}

}  // namespace Qel::Quarvo

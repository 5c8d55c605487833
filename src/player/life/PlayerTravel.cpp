#include "player/life/PlayerTravel.h"

#include "engine/frame/Application.h"
#include "engine/frame/RoutineRunner.h"
#include "input/body/PlayerMob.h"
#include "kitlo/records/PlayerData.h"
#include "player/ClientPlayerController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/ISaveManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

struct PlayerTravel::Journey {
  IServiceLocator& Container;
  ClientPlayerController& Player;
  Chunk2i Target;
  bool IsTeleport = false;  // he is there already
  std::vector<std::function<void()>> Completions;
  Engine::RunRef Running;

  Engine::Routine Rebuild();
};

PlayerTravel::PlayerTravel(IServiceLocator& container, ClientPlayerController& player)
    : _journey(new Journey{container, player, {}, false, {}, {}}) {}
PlayerTravel::~PlayerTravel() { _journey->Running.Stop(); }

bool PlayerTravel::IsRebuilding() const {
  return _journey->Running.IsRunning() || !_journey->Container.World()->IsWorldBuilded();
}

void PlayerTravel::DestroyWorld(const Chunk2i& respawnPos, bool isTeleport, std::function<void()> onComplete) {
  _journey->Target = respawnPos;
  _journey->IsTeleport = isTeleport;
  if (onComplete) _journey->Completions.push_back(std::move(onComplete));
  if (!_journey->Running.IsRunning())
    _journey->Running = Engine::Application::Current().Routines().StartNextFrame(_journey->Rebuild());
}

Engine::Routine PlayerTravel::Journey::Rebuild() {
  const Vector3i place = IsTeleport ? Player.PlayerMob()->VoxelPosition() : Player.PlayerData().SpawnPosition;
  Player.SavePlayer();
  if (ISaveManager* saves = Container.SaveManager()) saves->SaveRound({});  // its snapshot is taken at once
  Player.SetDimension(Target.Dimension);
  Player.PlayerData().SpawnPosition = place;
  Player.Teleportation()->TeleportTo(place, true);
  Container.World()->DestroyAllChunk(Target);
  Container.Generator()->BuildWorld(Player);
  Player.Teleportation()->SetCanTeleport(true);
  for (const auto& complete : std::exchange(Completions, {})) complete();
  co_return;
}

}  // namespace Qel::Quarvo

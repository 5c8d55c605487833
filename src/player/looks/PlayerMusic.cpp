#include "player/looks/PlayerMusic.h"

#include <utility>

#include "engine/frame/Time.h"
#include "kitlo/records/PlayerData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void PlayerBiomeMusicController::CheckBiomeMusic() {
  constexpr double CHECK_BIOME_EVERY_SECS = 30;
  const double now = Engine::Time::Now();
  if (now < _nextCheck) return;
  _nextCheck = now + CHECK_BIOME_EVERY_SECS;
  ISoundManager* sounds = _container.SoundsManager();
  if (!sounds) return;
  sounds->LoadBiomeMusic([] {});
  const Vector3i place = _player.CurrentPosChunk();
  if (!sounds->BiomeMusicIsLoaded() || std::exchange(_chunkPos, place) == place) return;
  if (const Chunk* chunk = _container.World()->GetChunk(_player.PlayerData().DimensionType, place))
    sounds->PlayBiomeMusic(uint8_t(chunk->BiomeId()));
}

}  // namespace Qel::Quarvo

// Roofs for rain and snow: the topmost surface of the columns around the player, on which drops and flakes end. Main
// thread.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/fx/ParticleBlocker.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class INetworkPlayer;
class IServiceLocator;

class WeatherColliderController {
 public:
  static constexpr int SIDE = 2, COLUMNS = 2 * SIDE + 1, SIZE = COLUMNS * 16;  // columns around his own; blocks

  WeatherColliderController(IServiceLocator& container, INetworkPlayer& player);

  bool IsActive() const { return _isActive; }
  void SetActive(bool on);
  float HeightAt(Vector3i worldPos) const {
    return IsInside(worldPos.x, worldPos.z) ? _heights[Index(worldPos.x, worldPos.z)] : 0;
  }

 private:
  size_t Index(int x, int z) const { return size_t((x - _corner.x) * SIZE + z - _corner.z); }
  bool IsInside(int x, int z) const {
    return unsigned(x - _corner.x) < unsigned(SIZE) && unsigned(z - _corner.z) < unsigned(SIZE);
  }
  void MoveTo(Vector3i playerChunk);
  void Read(const Chunk& chunk);
  void Apply();
  void OnPlayerChunkPosChange(INetworkPlayer& player, Vector3i from, Vector3i to);
  void OnBlockChanged(const BlockChangedData& changes);
  void OnChunkRenderer(Chunk& chunk);

  IServiceLocator& _container;
  INetworkPlayer& _player;
  Engine::ParticleBlocker _blocker;
  Vector2i _corner;
  std::vector<float> _heights, _before;  // by x, then z
  bool _isActive = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

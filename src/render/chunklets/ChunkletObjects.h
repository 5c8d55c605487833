// The objects that show chunklets: keeps them for reuse, carries out the culler's verdicts tick by tick, lets new ones
// step out of the fog, and gives the leaves around the player their holes. Main thread.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/gfx/Fog.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class ChunkletGO;
class IPlayerController;
class IServiceLocator;

// The fog of something that steps out of it, `distance` blocks from the player: hidden at level 0, like the scene at 1.
Engine::Fog::Range FadeRange(float level, float distance, Engine::Fog::Range scene);

class ChunkletObjects {
 public:
  explicit ChunkletObjects(IServiceLocator& container);
  ~ChunkletObjects();
  ChunkletObjects(const ChunkletObjects&) = delete;

  ChunkletGO* Take();
  void Return(ChunkletGO& object);

  void OnFrame();                      // late in each frame
  bool IsNear(Vector3i corner) const;  // at most two columns from the player's, on both axes
  bool HasSmoothLight() const;         // this device can afford it
  bool IsFading() const { return !_fading.empty(); }
  int Count() const { return int(_all.size() - _free.size()); }

  // Called by the objects themselves.
  void AddSwitching(ChunkletGO& object) { _switching.push_back(&object); }
  void StartFade(ChunkletGO& object);

 private:
  static constexpr int NEAR = 2;  // columns

  struct Fading {
    ChunkletGO* Object;
    float Time;  // s since the fade began
  };

  void OnTick(int64_t tick);
  void FollowPlayer();
  void Fade();
  const IPlayerController* Player() const;

  IServiceLocator& _container;
  std::vector<std::unique_ptr<ChunkletGO>> _all;
  std::vector<ChunkletGO*> _free, _switching;
  std::vector<Fading> _fading;
  Vector3i _playerChunk;
  bool _hasPlayer = false, _wasCullingOn = true;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo

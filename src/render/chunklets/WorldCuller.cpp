/*
 * Turns camera positions into a verdict for each chunklet. UpdatePositions decides whether a pass
 * is due, Look runs once per camera and merges its result into _waves, and Judge then tells the
 * chunklet objects what has changed. Look and Judge both walk GetAllChunks in step with _waves, so
 * the list of columns must stay the same throughout a pass.
 */
#include "render/chunklets/WorldCuller.h"

#include "helpers/values/VectorExtension.h"
#include "native/Mesher.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IChunkletGo.h"
#include "shell/settings/IGameSettings.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

WorldCuller::WorldCuller(IServiceLocator& container)
    : CullingAlgorithm(Native::CullingAlgorithms::SphericalWaveCulling), _container(container) {
  _subscriptions.Add<&WorldCuller::LookAgain>(_container.World()->WorldBuilded, this);
}

void WorldCuller::UpdatePositions(std::span<const Engine::Vec3> cameras, bool force) {
  if (!_isOn) return;
  _chunklets.clear();
  for (const Engine::Vec3& camera : cameras) {
    // Cameras outside loaded columns are dropped; if none remains, the last verdicts stand.
    const Vector3i block = RoundToV3i(camera);
    if (_container.World()->GetChunk(block)) _chunklets.emplace_back(block.x >> 4, block.y >> 4, block.z >> 4);
  }
  if (_chunklets.empty()) return;

  const uint32_t version = MeshBuilder::VisibilityMaskVersion;
  const int64_t tick = _container.VantorEvents()->Time();
  const bool hasChanged = !_hasLooked || version != _lastVersion || _chunklets != _lastChunklets;
  // A change refused because this tick has had its pass is not lost: the stored values stay old,
  // so it still counts as a change on the next tick. LookAgain clears _hasLooked and so gets past
  // the tick limit.
  if (!force && (!hasChanged || (_hasLooked && tick == _lastTick))) return;

  _hasLooked = true;
  _lastTick = tick;
  _lastVersion = version;
  _lastChunklets = _chunklets;
  _waves.assign(_container.World()->GetAllChunks().size() * Chunk::CHUNKLET_COUNT, 0);
  for (const Vector3i& chunklet : _chunklets) Look(chunklet, _container.GameSettings()->RenderDistance());
  Judge();
}

void WorldCuller::Look(Vector3i from, int size) {
  const IWorld& world = *_container.World();
  const DimensionType dimension = world.CurrentDimension();
  const int half = size / 2;
  // The index of a column's lowest chunklet in the square around the camera's column; below 0 outside.
  auto indexOf = [&](const Chunk& chunk) {
    // With size 5 and the camera in column 10, columns 8 to 12 give 0 to 4. A column one further
    // in x and level in z has x = 3, z = 2, so its chunklets start at 17 * CHUNKLET_COUNT.
    const int x = (chunk.WorldPos().Pos.x >> 4) - from.x + half, z = (chunk.WorldPos().Pos.z >> 4) - from.z + half;
    const bool isInside = x >= 0 && z >= 0 && x < size && z < size && chunk.WorldPos().Dimension == dimension;
    return isInside ? (x * size + z) * Chunk::CHUNKLET_COUNT : -1;
  };

  // Places without a loaded column keep mask 0.
  _masks.assign(size_t(size * size * Chunk::CHUNKLET_COUNT), 0);
  for (Chunk* chunk : world.GetAllChunks())
    if (const int first = indexOf(*chunk); first >= 0)
      for (const Chunklet& chunklet : chunk->Chunklets())
        _masks[size_t(first + chunklet.Index())] = chunklet.VisibilityMask;

  Native::FilterVisible(CullingAlgorithm, _masks, size, from.y);

  uint8_t* wave = _waves.data();
  for (const Chunk* chunk : world.GetAllChunks()) {
    // The result is read from the top byte of each mask and OR-ed in, so what one camera sees
    // stays seen whatever the others find.
    if (const int first = indexOf(*chunk); first >= 0)
      for (int i = 0; i < Chunk::CHUNKLET_COUNT; ++i) wave[i] |= uint8_t(_masks[size_t(first + i)] >> 24);
    // Moves on for columns outside the square too, or later results would land on the wrong
    // chunklets.
    wave += Chunk::CHUNKLET_COUNT;
  }
}

void WorldCuller::Judge() {
  const uint8_t* wave = _waves.data();
  for (Chunk* chunk : _container.World()->GetAllChunks())
    for (Chunklet& chunklet : chunk->Chunklets()) {
      // Must compare before the next line overwrites WaveMask. Only a change of the seen bit is
      // news; the other bits are stored without a call to the object.
      const bool isNews = _areVerdictsVoid || (*wave ^ chunklet.WaveMask) & Chunklet::WAVE_SEEN;
      chunklet.WaveMask = *wave++;
      if (!isNews) continue;
      if (IChunkletGo* object = chunklet.ChunkletGo())
        object->Judge(chunklet.WaveMask & Chunklet::WAVE_SEEN, _lastTick);
    }
  _areVerdictsVoid = false;
}

}  // namespace Qel::Quarvo

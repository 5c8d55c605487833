// Decides which columns are wanted around the players, and brings them into the world. Main thread.
#pragma once

#include <memory>
#include <span>
#include <unordered_set>

#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Native {
class Terrain;
}

namespace Qel::Quarvo {

class IPlayerController;
class ISavedColumn;

class IGenerator {
 public:
  virtual ~IGenerator() = default;

  virtual bool GenerationIsOn() const = 0;  // requests are served only while it is
  virtual void SetGenerationIsOn(bool value) = 0;
  virtual int PlayerPositionPredictionStrength() const = 0;  // columns of look-ahead, 0..2
  virtual int RequiredChunksCountForStart() const = 0;       // drawn columns that make the start area
  virtual int WaitingForCreateChunks() const = 0;            // requests under way
  virtual int GetPotentiallyVisibleChunksCount() = 0;

  virtual void BuildWorld(IPlayerController& player) = 0;
  virtual void RebuildWorld(IPlayerController& player) = 0;  // and drops what is out of range
  virtual void BuildOval(IPlayerController& player, Vector3i chunkPos) = 0;
  virtual void Destroy(const Chunk2i& chunkPos) = 0;
  virtual void DestroyLeftovers(IPlayerController& player) = 0;
  virtual void OnChunkResponse(const Chunk2i& chunkPos, std::shared_ptr<const ISavedColumn> column) = 0;  // by the host
  virtual bool IsAwaited(const Chunk2i& /*place*/) const { return false; }  // asked for, or sent and not installed yet
  virtual void AbortBuild() = 0;                                            // drops all requests

  virtual std::unordered_set<Chunk2i> BuildOrKeepChunksInRadius(const Chunk2i& chunkPos, int radius) = 0;  // for a peer
  virtual bool IsHeld(const Chunk2i& /*place*/) const { return false; }   // by the above: it must not be unloaded
  virtual bool IsInView(const Chunk2i& /*place*/) const { return true; }  // else nobody here sees it: it is held only
  virtual void ClearDontDestroyChunks(std::span<const Chunk2i> chunks) = 0;
  virtual bool IsChunkInMinimalRange(const Chunk2i& centralPos, const Chunk2i& pos) const = 0;

  // The scan would ask for this column now, or a request for it is open. Three failures end that. Columns wait for
  // wanted neighbours before they are lit; tell IWorld::OnWantedChanged() when answers may have changed.
  virtual bool IsWanted(const Chunk2i& chunkPos) const = 0;

  // The land of the loaded world, for its temperatures and villages. Null in games that only load columns.
  virtual std::shared_ptr<const Native::Terrain> Land() const { return nullptr; }
};

}  // namespace Qel::Quarvo

// The generators of worlds that never grow: a column comes from the save, or there is none.
#pragma once

#include "generation/streaming/GeneratorBase.h"

namespace Qel::Quarvo {

// Streams the map of a round around the player.
class GeneratorMinigame final : public GeneratorBase {
 public:
  GeneratorMinigame(IServiceLocator& container, Core::IThreadProcessor& jobs, Limits limits)
      : GeneratorBase(container, jobs, limits) {
    Begin();
  }

  int RequiredChunksCountForStart() const override;  // around the player, of those that are there
  int GetPotentiallyVisibleChunksCount() override;
  bool IsChunkInMinimalRange(const Chunk2i& centralPos, const Chunk2i& pos) const override;
  bool IsWanted(const Chunk2i& place) const override;

 protected:
  void CreateChunkRequest(const Chunk2i& place) override;

 private:
  bool IsThere(const Chunk2i& place) const;
};

// Loads all columns of a small map at once, and keeps them.
class GeneratorWholeWorld final : public GeneratorBase {
 public:
  GeneratorWholeWorld(IServiceLocator& container, Core::IThreadProcessor& jobs, Limits limits)
      : GeneratorBase(container, jobs, limits) {
    Begin();
  }

  int PlayerPositionPredictionStrength() const override { return 0; }
  int RequiredChunksCountForStart() const override { return int(Columns().size()); }
  int GetPotentiallyVisibleChunksCount() override { return RequiredChunksCountForStart(); }
  void BuildWorld(IPlayerController& player) override;
  void RebuildWorld(IPlayerController&) override {}
  void BuildOval(IPlayerController&, Vector3i) override {}
  void Destroy(const Chunk2i&) override {}
  void DestroyLeftovers(IPlayerController&) override {}
  bool IsHeld(const Chunk2i&) const override { return true; }
  bool IsChunkInMinimalRange(const Chunk2i&, const Chunk2i&) const override { return true; }
  bool IsWanted(const Chunk2i& place) const override { return IsRequested(place); }

 protected:
  void CreateChunkRequest(const Chunk2i& place) override;  // requests a failed column again

 private:
  std::vector<Chunk2i> Columns() const;  // of the map
};

}  // namespace Qel::Quarvo

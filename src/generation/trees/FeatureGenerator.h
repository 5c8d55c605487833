// Grows trees and other plants in a world that stands already, above all from saplings. New land has its own way of
// planting (native/terrain/). Main thread.
#pragma once

#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
class EvolvedBlocks;

QEL_ENUM(SurfaceDecorativeItems, int32_t, StandardTree = 0, BirchTree = 1, DarkOakTree = 2, NormalSpruceTree = 3,
         SavannaTree = 4, JungleTree = 5)

class BaseFeatureGenerator {
 public:
  virtual ~BaseFeatureGenerator() = default;

  // Grows the feature with its foot at `position`, local to the column; false: there is no room, and nothing changed.
  // The blocks are written; `updated` has what the caller is to announce. Without `checkNeighbour` the feature must
  // fit into its own column, and only blocks beyond it are recorded.
  virtual bool GenerateFeature(Chunk& chunk, Vector3i position, bool checkNeighbour, EvolvedBlocks& updated) = 0;

  // Whether a block can be read and written at this place, one column further at most.
  static bool IsPointInChunk(int x, int y, int z, bool checkNeighbour, const Chunk* chunk);

 protected:
  BaseFeatureGenerator(ItemId mainBlockId, uint8_t mainDecorId) : MainBlockId(mainBlockId), MainDecorId(mainDecorId) {}

  const ItemId MainBlockId;
  const uint8_t MainDecorId;
};

class SingleBlockFeatureGenerator : public BaseFeatureGenerator {
 public:
  SingleBlockFeatureGenerator(ItemId mainBlockId, uint8_t mainDecorId, int height = 15)
      : BaseFeatureGenerator(mainBlockId, mainDecorId), Block(BlockData(mainBlockId, mainDecorId).WithHeight(height)) {}

  bool GenerateFeature(Chunk& chunk, Vector3i position, bool checkNeighbour, EvolvedBlocks& updated) override;
  virtual bool CheckGround(ItemId /*ground*/) const { return true; }

 protected:
  const BlockData Block;
};

}  // namespace Qel::Quarvo

#include "generation/population/NewLand.h"

#include "blocks/BlockTraitsTable.h"
#include "native/Terrain.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo {

NewColumn MakeNewLand(const Native::Terrain& land, const Chunk2i& corner) {
  Native::GeneratedColumn made = land.Provide(corner.Dimension, corner.Pos.x, corner.Pos.z);
  NewColumn column;
  column.Cells = std::move(made.Cells);
  Native::MakeMaps(column.Cells, Traits(), column.Maps);
  column.Biomes = made.Biomes;
  column.BiomeId = int(made.Biome);
  column.HasVillage = made.HasVillage;
  column.IsGenerated = true;
  return column;
}

}  // namespace Qel::Quarvo

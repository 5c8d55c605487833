// A torch, face by face: a thin upright box, or a slanted stick with its foot at a wall.
#pragma once

#include "attic/drawing/MeshData.h"

namespace Qel::Quarvo::TorchMeshData {

// Adds a torch that stands between the given edges of the cell, in blocks.
void AddTorchBlockMeshData(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData,
                           float startX, float finX, float startZ, float finZ, float height);
// Adds a torch that hangs on the wall that the block's overlay direction names; West for any but the horizontal ones.
// The stick is always as long; `height` is how much of the picture its sides show.
void AddTorchBlockMeshDataDecor(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData,
                                float width, float height);

}  // namespace Qel::Quarvo::TorchMeshData

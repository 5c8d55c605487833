// A fire, face by face: flames on the floor, up the burning walls around it, or under a ceiling.
#pragma once

#include "attic/drawing/MeshData.h"

namespace Qel::Quarvo::FireMeshData {

// Adds the faces of a fire. `forward` is the block to the North, `right` the one to the East.
void AddFireBlockMeshData(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData,
                          BlockData top, BlockData bottom, BlockData forward, BlockData backward, BlockData right,
                          BlockData left);
bool IsAirFire(ItemId id);  // true for air and fire itself

// The two slanted sheets of flame at one side of the cell.
void FaceDataNorthFire(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData, bool invNorm);
void FaceDataSouthFire(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData, bool invNorm);
void FaceDataEastFire(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData, bool invNorm);
void FaceDataWestFire(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData, bool invNorm);
void FaceDataUpFire(MeshData& meshData, int x, int y, int z, BlockData blockData, LightData lightData, bool invNorm);

}  // namespace Qel::Quarvo::FireMeshData

// Everything that meshes are made from, joined from the tables of this folder.
#pragma once

#include "blocks/looks/TileMap.h"
#include "native/MeshTables.h"

namespace Qel::Quarvo {

const Native::MeshTables& GameMeshTables();  // first asked for on the main thread, then read by any

// Without wide pictures the land looks like single blocks of it.
std::unique_ptr<Native::MeshTables> MakeMeshTables(const TileMap::Cells& cells, const TileMap::Wides& wides = {});

}  // namespace Qel::Quarvo

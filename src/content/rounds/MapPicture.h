// What a map looks like, for lists: drawn from its columns alone, with the pictures of the blocks but without the game.
// Any thread, after GameMeshTables has been asked for on the main thread.
#pragma once

#include "content/rounds/RoundMaps.h"
#include "engine/assets/Bitmap.h"
#include "native/MeshTables.h"

namespace Qel::Quarvo {

struct BlockLooks {
  const Native::MeshTables& Tables;
  const Engine::Bitmap& Atlas;
};
BlockLooks GameBlockLooks();

// A wider one shows more at its sides.
Engine::Bitmap DrawMapPicture(const RoundMap& map, int width, int height, const BlockLooks& looks = GameBlockLooks());

}  // namespace Qel::Quarvo

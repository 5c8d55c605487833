// What a map looks like, for lists: drawn from its columns alone, with the pictures of the blocks but without the game.
// Any thread, after GameMeshTables has been asked for on the main thread.
#pragma once

#include "content/rounds/RoundMaps.h"
#include "engine/assets/Bitmap.h"

namespace Qel::Quarvo {

Engine::Bitmap DrawMapPicture(const RoundMap& map, int width, int height);  // a wider one shows more at its sides

}  // namespace Qel::Quarvo

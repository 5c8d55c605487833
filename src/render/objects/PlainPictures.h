// Simple pictures of the blocks, made by rule: they stand in while the painted ones are missing. Any thread, after
// TileMap::cells() was first asked for.
#pragma once

#include "engine/assets/Bitmap.h"

namespace Qel::Quarvo::PlainPictures {

Engine::Bitmap Blocks();  // the atlas of 32 x 32 cells
Engine::Bitmap Water();
Engine::Bitmap Lava();
Engine::Bitmap Fire();
Engine::Bitmap Painting();

}  // namespace Qel::Quarvo::PlainPictures

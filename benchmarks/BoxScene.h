// A textured box that turns in front of the sky, brightened by vertex colour: the smallest thing that uses everything
// between a scene object and the screen. Shared with the picture test.
#pragma once

#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo {

void BuildBoxScene();
Engine::MeshPtr ShadedBox();  // one block, darker at the sides and below

}  // namespace Qel::Quarvo

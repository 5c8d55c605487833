// The vertices of a model as source text, for tables with the shapes of blocks.
#pragma once

#include <string>

#include "engine/gfx/Mesh.h"

namespace Qel::Quarvo {

// "new Vector3(0.50000f, 0.18750f, 0.50000f)," for each vertex. `position`: where the model stands in its cell.
std::string SimpleBlockVertices(const Engine::MeshView& model, Engine::Vec3 position = Engine::Vec3(0));

}  // namespace Qel::Quarvo

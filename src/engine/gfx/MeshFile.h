// Meshes as files (".mesh"): what contentc builds and Resources::Load<Mesh> reads. Their data is kept.
#pragma once
#include <cstddef>
#include <span>
#include <vector>

#include "engine/gfx/Mesh.h"

namespace Qel::Engine {

std::vector<std::byte> WriteMesh(const MeshView& view);
MeshPtr ReadMesh(std::span<const std::byte> content);  // std::runtime_error when it is damaged

}  // namespace Qel::Engine

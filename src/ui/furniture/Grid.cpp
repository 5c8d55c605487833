/*
 * Draws one side of the box as a flat unit square, whose material gets the number of cells.
 */
#include "ui/furniture/Grid.h"

#include <array>

#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

void Grid::OnCreate() {
  constexpr std::array<Engine::Vec3, 4> CORNERS{{{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}}};
  constexpr std::array<Engine::Vec2, 4> UVS{{{0, 0}, {0, 1}, {1, 1}, {1, 0}}};
  // Both triangles wind the same way, clockwise when looking along +z, so they face the same side.
  constexpr std::array<uint32_t, 6> INDICES{0, 1, 2, 0, 2, 3};
  Engine::MeshView sheet{.Positions = CORNERS, .Uvs = UVS, .Submeshes = {}};
  sheet.Submeshes[0] = INDICES;
  const auto lines = Object().Add<Engine::MeshRenderer>();
  lines->SetMesh(Engine::Mesh::Create(sheet));
  lines->SetMaterials({_material = Engine::Material::Create("Grid")});
}

void Grid::SetCellCount(int count) {
  // The count starts at 0, so the first positive one gets through.
  if (count == _cellCount) return;
  _cellCount = count;
  UpdateLines();
}

void Grid::UpdateLines() { _material->Set(Engine::Property("_Cells"), float(_cellCount)); }

}  // namespace Qel::Quarvo

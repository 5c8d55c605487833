#include "ui/furniture/Grid.h"

#include <iterator>
#include <vector>

#include "engine/gfx/Mesh.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

void Grid::OnCreate() { _lines = Object().Add<Engine::MeshRenderer>(); }

void Grid::SetCellCount(int count) {
  if (count == _cellCount) return;
  _cellCount = count;
  UpdateLines();
}

void Grid::UpdateLines() {
  constexpr float LINE_THICKNESS[] = {0.016f, 0.008f};  // thick and thin lines in turn
  constexpr Engine::Rgba8 PAPER{240, 230, 200, 255}, INK{176, 150, 116, 255};
  std::vector<Engine::Vec3> corners;
  std::vector<Engine::Rgba8> colors;
  std::vector<uint32_t> indices;
  const auto add = [&](float left, float bottom, float right, float top, float depth, Engine::Rgba8 color) {
    const auto first = uint32_t(corners.size());
    corners.insert(corners.end(),
                   {{left, bottom, depth}, {left, top, depth}, {right, top, depth}, {right, bottom, depth}});
    colors.insert(colors.end(), 4, color);
    for (const uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(first + corner);
  };
  const auto createLine = [&](float left, float bottom, float right, float top) {
    add(left, bottom, right, top, 0, INK);
  };
  add(0, 0, 1, 1, 0.004f, PAPER);
  for (int i = 0; i <= _cellCount; ++i) {
    const float at = float(i) / float(_cellCount), half = LINE_THICKNESS[size_t(i) % std::size(LINE_THICKNESS)] / 2;
    createLine(at - half, 0, at + half, 1);
    createLine(0, at - half, 1, at + half);
  }
  const std::vector<Engine::Vec2> uvs(corners.size(), Engine::Vec2(0));
  Engine::MeshView lines{.Positions = corners, .Colors = colors, .Uvs = uvs, .Submeshes = {}};
  lines.Submeshes[0] = indices;
  _lines->SetMesh(Engine::Mesh::Create(lines));
}

}  // namespace Qel::Quarvo

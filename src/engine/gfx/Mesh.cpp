/*
 * Checks the lists of a mesh, places them in graphics memory through Gl and, if asked to, keeps a
 * copy for View(). Each living mesh has a number in meshNumbers, where Changed() leaves a mark.
 * Upload does the real work: Create with a view, Clear, Box and Quad all end there. Nothing of the
 * old mesh survives an Upload, even when the new data is refused.
 */
#include "engine/gfx/Mesh.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/gfx/Internal.h"

namespace Qel::Engine {

// Never destroyed: a mesh held by some other global may die after this file's own.
MeshNumbers& meshNumbers = *new MeshNumbers;

// Holds the index lists without the empty ones, so they match the submeshes in _ranges one to one.
// Sides and Box are not kept.
struct Mesh::Data {
  std::vector<Vec3> Positions;
  std::vector<Rgba8> Colors;
  std::vector<Vec2> Uvs;
  std::vector<std::vector<uint32_t>> Submeshes;
};

namespace {

// Starts from the first point, not from zero, so the box of a mesh far from the origin does not
// reach back to it.
Bounds Measure(std::span<const Vec3> positions) {
  if (positions.empty()) return {};
  Vec3 low = positions[0], high = positions[0];
  for (const Vec3& p : positions) {
    low.x = std::min(low.x, p.x), low.y = std::min(low.y, p.y), low.z = std::min(low.z, p.z);
    high.x = std::max(high.x, p.x), high.y = std::max(high.y, p.y), high.z = std::max(high.z, p.z);
  }
  return {low, high};
}

}  // namespace

Mesh::Mesh(bool keepData) : _data(keepData ? std::make_unique<Data>() : nullptr) {
  if (meshNumbers.Free.empty()) {
    _number = static_cast<uint32_t>(meshNumbers.HasChanged.size());
    meshNumbers.HasChanged.push_back(0);
  } else {
    _number = meshNumbers.Free.back();
    meshNumbers.Free.pop_back();
  }
}

Mesh::~Mesh() {
  Gl::FreeMesh(_place);
  // Cleared so that the next mesh with this number does not inherit the mark.
  meshNumbers.HasChanged[_number] = 0;
  meshNumbers.Free.push_back(_number);
}

MeshPtr Mesh::Create(bool keepData) { return MeshPtr(new Mesh(keepData)); }

MeshPtr Mesh::Create(const MeshView& view, bool keepData) {
  MeshPtr mesh = Create(keepData);
  mesh->Upload(view);
  return mesh;
}

void Mesh::Changed() {
  meshNumbers.HasChanged[_number] = 1;
  meshNumbers.HasAnyChanged = true;
}

// The view must not come from this mesh's own View(), since the kept copy is emptied before the
// view is read.
void Mesh::Upload(const MeshView& view) {
  Gl::FreeMesh(_place);
  _place = {};
  _submeshCount = _indexCount = _vertexCount = 0;
  _bounds = {};
  if (_data) *_data = {};
  Changed();

  std::array<std::span<const uint32_t>, MAX_SUBMESHES> kept;
  uint32_t highest = 0;
  for (size_t i = 0; i < view.Submeshes.size(); ++i) {
    const std::span<const uint32_t> list = view.Submeshes[i];
    if (list.empty()) continue;
    // With a Box the indices are not looked at and `highest` stays 0, so the test below then
    // refuses them only if there are no vertices at all.
    if (!view.Box)
      for (uint32_t index : list) highest = std::max(highest, index);
    _ranges[_submeshCount] = {static_cast<uint32_t>(_indexCount), static_cast<int>(list.size()), {}};
    // Sides goes by the place in the view, the range by the place after empty lists are dropped:
    // with lists 0 and 2 filled, list 2 becomes submesh 1 but takes Sides[2].
    if (i < view.Sides.size()) _ranges[_submeshCount].Sides = view.Sides[i];
    kept[_submeshCount++] = list;
    _indexCount += static_cast<int>(list.size());
  }
  size_t count = view.Positions.size();
  // Four vertices allow indices up to 3, so an index of 4 is refused.
  if ((_submeshCount > 0 && highest >= count) || (!view.Colors.empty() && view.Colors.size() != count) ||
      (!view.Uvs.empty() && view.Uvs.size() != count)) {
    Log::Error("A mesh of " + std::to_string(count) + " vertices has " + std::to_string(view.Colors.size()) +
               " colours, " + std::to_string(view.Uvs.size()) + " texture places and the index " +
               std::to_string(highest));
    _submeshCount = _indexCount = 0;
    return;
  }
  _vertexCount = static_cast<int>(count);
  _bounds = view.Box ? *view.Box : Measure(view.Positions);
  _place = Gl::PlaceMesh(view.Positions, view.Colors, view.Uvs, std::span(kept).first(_submeshCount));
  if (_data) {
    _data->Positions.assign(view.Positions.begin(), view.Positions.end());
    _data->Colors.assign(view.Colors.begin(), view.Colors.end());
    _data->Uvs.assign(view.Uvs.begin(), view.Uvs.end());
    for (int i = 0; i < _submeshCount; ++i) _data->Submeshes.emplace_back(kept[i].begin(), kept[i].end());
  }
}

void Mesh::SetColors(std::span<const Rgba8> colors) {
  if (colors.size() != static_cast<size_t>(_vertexCount)) {
    Log::Error("A mesh of " + std::to_string(_vertexCount) + " vertices got " + std::to_string(colors.size()) +
               " colours");
    return;
  }
  Gl::SetMeshColors(_place, colors);
  if (_data) _data->Colors.assign(colors.begin(), colors.end());
}

void Mesh::Clear() { Upload({}); }

MeshView Mesh::View() const {
  MeshView view;
  if (!_data) return view;
  view.Positions = _data->Positions;
  view.Colors = _data->Colors;
  view.Uvs = _data->Uvs;
  for (size_t i = 0; i < _data->Submeshes.size(); ++i) view.Submeshes[i] = _data->Submeshes[i];
  return view;
}

// Every face has four vertices of its own, 24 in all, because a corner shared by three faces would
// need several texture places.
MeshPtr Mesh::Box(Vec3 size) {
  // The direction of each face, and right and up as seen by somebody who looks at it.
  static constexpr Vec3 FACES[6][3] = {{{0, 0, -1}, {1, 0, 0}, {0, 1, 0}}, {{0, 0, 1}, {-1, 0, 0}, {0, 1, 0}},
                                       {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},  {{-1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
                                       {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},  {{0, -1, 0}, {1, 0, 0}, {0, 0, -1}}};
  std::vector<Vec3> positions;
  std::vector<Vec2> uvs;
  std::vector<uint32_t> indices;
  for (const auto& [out, right, up] : FACES) {
    uint32_t first = static_cast<uint32_t>(positions.size());
    for (Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)}) {
      // Maps 0 and 1 to -1 and 1, then halves the sum: the first corner of the first face is (-1,
      // -1, -1) * 0.5, so (-0.5, -0.5, -0.5) for a size of 1.
      positions.push_back((out + right * (corner.x * 2 - 1) + up * (corner.y * 2 - 1)) * 0.5f * size);
      uvs.push_back(corner);
    }
    // Bottom left, top left, top right, then bottom left, top right, bottom right: both triangles
    // wind clockwise for the viewer. The second face starts at 4 and gives 4, 5, 6, 4, 6, 7.
    for (uint32_t i : {0, 1, 2, 0, 2, 3}) indices.push_back(first + i);
  }
  MeshView view{.Positions = positions, .Uvs = uvs};
  view.Submeshes[0] = indices;
  return Create(view, true);
}

MeshPtr Mesh::Quad(Vec2 size) {
  const Vec3 positions[] = {{-size.x / 2, -size.y / 2, 0},
                            {-size.x / 2, size.y / 2, 0},
                            {size.x / 2, size.y / 2, 0},
                            {size.x / 2, -size.y / 2, 0}};
  const Vec2 uvs[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
  MeshView view{.Positions = positions, .Uvs = uvs};
  view.Submeshes[0] = indices;
  return Create(view, true);
}

}  // namespace Qel::Engine

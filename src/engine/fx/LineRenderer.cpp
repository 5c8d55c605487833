/*
 * Builds a closed tube around a row of points. Each point gets a ring of corners across the
 * direction of the line, quads join neighbouring rings, and a cap closes either end. Positions are
 * written anew on every call; the indices depend only on the number of points and are kept while
 * it stays the same.
 */
#include "engine/fx/LineRenderer.h"

#include <algorithm>
#include <cmath>

#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

namespace {

constexpr int SIDES = 4;

}  // namespace

void LineRenderer::OnCreate() {
  _mesh = Mesh::Create();
  _renderer = Object().Add<MeshRenderer>(_mesh, std::vector<MaterialPtr>{Material::Create("Plain")});
}

void LineRenderer::SetMaterial(MaterialPtr material) { _renderer->SetMaterials({std::move(material)}); }
void LineRenderer::SetTint(Rgba8 tint) { _renderer->SetTint(tint); }
void LineRenderer::SetProperties(const PropertyBlock& block) { _renderer->SetProperties(block); }

void LineRenderer::SetPoints(std::span<const Vec3> points) {
  if (points.size() < 2) return _mesh->Clear();
  // The corners below are relative to the first point and in world directions, so the object must
  // stand there unturned.
  Pose().SetPosition(points.front());
  Pose().SetRotation(NO_ROTATION);
  const int count = int(points.size());
  _positions.clear();
  for (int i = 0; i < count; ++i) {
    // From the previous to the next point, so a ring at a bend lies between both directions. The
    // ends use their only neighbour.
    const Vec3 along = points[std::min(i + 1, count - 1)] - points[std::max(i - 1, 0)];
    // A vertical line runs along UP, which then cannot fix the turn, so NORTH takes its place.
    const Quat turn = LookRotation(along, std::abs(along.x) + std::abs(along.z) < 1e-4f ? NORTH : UP);
    // Widths 0.04 and 0.08 over three points give the middle one a radius of 0.03.
    const float radius = (StartWidth + (EndWidth - StartWidth) * float(i) / float(count - 1)) / 2;
    for (int side = 0; side < SIDES; ++side) {
      const float angle = 2 * PI * float(side) / SIDES;
      _positions.push_back(points[i] - points.front() + turn * (Vec3(std::cos(angle), std::sin(angle), 0) * radius));
    }
  }
  // Three points need 2 * 4 * 6 + 12 = 60 indices, the 12 being the two caps.
  if (const size_t wanted = size_t(count - 1) * SIDES * 6 + 12; _indices.size() != wanted) {
    _indices.clear();
    auto face = [this](uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
      for (uint32_t index : {a, b, c, a, c, d}) _indices.push_back(index);
    };
    for (uint32_t i = 0; i + 1 < uint32_t(count); ++i)
      for (uint32_t side = 0; side < SIDES; ++side) {
        // The remainder joins the last side to the first.
        const uint32_t a = i * SIDES + side, b = i * SIDES + (side + 1) % SIDES;
        face(a, a + SIDES, b + SIDES, b);
      }
    const uint32_t last = uint32_t(count - 1) * SIDES;
    face(0, 1, 2, 3);
    // Opposite order to the first cap, as this one faces the other way.
    face(last + 3, last + 2, last + 1, last);
  }
  MeshView view{.Positions = _positions, .Colors = {}, .Uvs = {}, .Submeshes = {}};
  view.Submeshes[0] = _indices;
  _mesh->Upload(view);
}

}  // namespace Qel::Engine

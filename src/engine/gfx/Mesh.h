// Triangles that can be drawn. Main thread, except that the data behind a MeshView may come from anywhere.
// Front faces wind clockwise.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"
#include "engine/gfx/gl/MeshPages.h"

namespace Qel::Engine {

inline constexpr int MAX_SUBMESHES = 17;

// What a mesh is made of. Colors and Uvs may be empty (white, zero), else they are as long as Positions.
struct MeshView {
  std::span<const Vec3> Positions;
  std::span<const Rgba8> Colors;
  std::span<const Vec2> Uvs;
  std::array<std::span<const uint32_t>, MAX_SUBMESHES> Submeshes;  // one index list each, three indices a triangle
  // How many indices at the beginning of each list belong to triangles that look along an axis: -z, +x, +z, -x, -y, +y,
  // one after the other. They are left out where they would be seen from behind. Empty: nothing is known.
  std::span<const std::array<uint32_t, 6>> Sides = {};
  std::optional<Bounds> Box = {};  // around Positions, when known; all indices are taken as sound then
};

class Mesh {
 public:
  static MeshPtr Create(bool keepData = false);  // keepData: View() can be read back
  static MeshPtr Create(const MeshView& view, bool keepData = false);
  static MeshPtr Box(Vec3 size = Vec3(1));   // around the origin; every face shows the whole texture
  static MeshPtr Quad(Vec2 size = Vec2(1));  // upright, seen when looking North
  ~Mesh();
  Mesh(const Mesh&) = delete;
  Mesh& operator=(const Mesh&) = delete;

  // Replaces everything. Empty index lists are dropped, the order of the others is kept. An index outside the
  // vertices is refused with an error line, and the mesh is then empty.
  void Upload(const MeshView& view);
  void SetColors(std::span<const Rgba8> colors);  // one for each vertex; uploads only the colours
  void Clear();

  const Bounds& LocalBounds() const { return _bounds; }
  int VertexCount() const { return _vertexCount; }
  int SubmeshCount() const { return _submeshCount; }
  int IndexCount(int submesh) const { return submesh < _submeshCount ? _ranges[submesh].Count : 0; }
  MeshView View() const;  // empty for meshes made without keepData; valid until the next change

 private:
  friend struct MeshAccess;
  struct Range {
    uint32_t First = 0;
    int Count = 0;
    std::array<uint32_t, 6> Sides{};
  };
  struct Data;  // the copy that keepData asks for

  explicit Mesh(bool keepData);
  void Changed();

  uint32_t _number;  // among living meshes
  Gl::MeshPlace _place;
  int _vertexCount = 0, _indexCount = 0, _submeshCount = 0;
  std::array<Range, MAX_SUBMESHES> _ranges;
  Bounds _bounds;
  std::unique_ptr<Data> _data;
};

}  // namespace Qel::Engine

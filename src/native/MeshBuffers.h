// A mesh on its way from the mesher to the screen.
#pragma once

#include <array>
#include <cstdint>
#include <memory_resource>
#include <utility>
#include <vector>

#include "native/BlockType.h"

namespace Qel::Native {

struct MeshPosition {
  float X, Y, Z;
};
struct MeshColor {
  uint8_t R, G, B, A;  // palette index, block light, sky light, 255
};
struct MeshUv {
  float U, V;
};

// An allocator for lists that grow without clearing what is written next anyway.
template <class T>
struct UnclearedMemory : std::pmr::polymorphic_allocator<T> {
  using std::pmr::polymorphic_allocator<T>::polymorphic_allocator;
  UnclearedMemory select_on_container_copy_construction() const { return {}; }  // a copy lies on the heap
  template <class U>
  void construct(U* place) {
    ::new (static_cast<void*>(place)) U;
  }
  template <class U, class... A>
  void construct(U* place, A&&... arguments) {
    ::new (static_cast<void*>(place)) U(std::forward<A>(arguments)...);
  }
};
template <class T>
using MeshList = std::vector<T, UnclearedMemory<T>>;

// Positions are local to the section (0..16) or box; triangles run clockwise as seen from their front.
//
// Texture coordinates of the lists GreedyOpaque to GreedyLeaves repeat a tile over a merged face. Column c and row r of
// the atlas and a point (s, t) of the section, 0..19 blocks from its corner, are written as (c * 32 + 8 + s, r * 32 + 8
// + t). A shader gets the cell as floor(uv / 32) and the place in the tile as fract(uv), and must hand the gradients of
// uv to the texture lookup itself, because fract jumps. Columns from 32 on mean a wide picture, of 4 x 4 cells, which
// repeats after four blocks. Both numbers are 8 or more, those of all other lists 1 or less: plain coordinates of the
// atlas, or of their own texture for liquids, fire and paintings.
struct MeshBuffers {
  MeshBuffers() = default;
  MeshBuffers(const MeshBuffers& mesh, std::pmr::memory_resource& memory);  // a copy with no room to spare

  MeshList<MeshPosition> Positions;
  MeshList<MeshColor> Colors;
  MeshList<MeshUv> Uvs;
  std::array<MeshList<uint32_t>, MAX_SUBMESH_COUNT> Indices;
  // How many indices at the beginning of each list are faces of cubes that look -z, then +x, +z, -x, -y and +y.
  std::array<std::array<uint32_t, 6>, MAX_SUBMESH_COUNT> Sides{};
  uint32_t VisibilityMask = 0;  // which faces of the section see each other through it, 21 bits; see FilterVisible

  // Set by Seal(), so that the main thread need not look at every vertex.
  MeshPosition Low{}, High{};  // bounds
  uint64_t Digest = 0;         // alike for meshes that look the same; 0: not sealed

  void Clear();  // keeps the capacity
  void Seal();   // when the mesh is complete; any thread
  bool IsEmpty() const { return Positions.empty(); }
  std::size_t DrawnBytes() const;  // what it takes on the graphics card
};

inline constexpr int GREEDY_CELL = 32, GREEDY_OFFSET = 8;

// The point of the atlas, 0..1 on both axes, that the lists GreedyOpaque to GreedyLeaves show there.
MeshUv RepeatedUv(MeshUv greedy);

}  // namespace Qel::Native

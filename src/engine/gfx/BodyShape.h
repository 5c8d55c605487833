// The body of a creature, a vehicle or a player: one mesh whose vertices each follow one rigid bone. An asset
// (".body"), shared by all who look alike. It stands on its origin and looks North; lengths are blocks.
//
// A bone that code looks up or moves is a node: it is also a scene object, which the body's template holds. What the
// game calls a renderer is a piece: a part of the mesh with a switch and colours of its own (BodyRenderer).
#pragma once
#include <cstddef>
#include <cstdint>
#include <glm/ext/matrix_float3x3.hpp>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {

inline constexpr int MAX_BONES = 32, MAX_PIECES = 16;

struct BonePose {  // added to the bone's rest pose
  Vec3 Shift{0};
  Quat Turn = NO_ROTATION;
  Vec3 Scale{1};
};

struct BonePlace {  // within the body
  glm::mat3 Basis{1};
  Vec3 Origin{0};
  Vec3 operator*(Vec3 point) const { return Origin + Basis * point; }
};

struct BodyBone {
  std::string Name;
  std::string Node;             // path of its scene object below the renderer's; empty: it has none
  bool IsTurnedByCode = false;  // that object's own rotation is added to the bone's; else it only follows
  int Parent = -1;              // index of the parent bone, which comes earlier in the list
  Vec3 Position{0};             // at rest, within the parent
  Quat Rotation = NO_ROTATION;
  float YoungScale = 1;  // of this bone on young bodies, beside the scale of the whole body
};

struct BodyPiece {
  std::string Name;
  bool IsShown = true;  // at first
  int Surface = 0;      // pieces of one surface share a material, and are drawn in one call
};

struct BodyVertex {
  Vec3 Position{0};  // in the space of its bone
  Vec2 Uv{0};
  uint8_t Bone = 0, Piece = 0;
  uint8_t Glow = 0;  // 255: shines by itself, whatever light falls on it
};

class BodyShape {
 public:
  struct Surface {
    std::string Material;  // asset; another one can be put on while the game runs
    std::vector<BodyVertex> Vertices;
    std::vector<uint32_t> Indices;
  };

  std::vector<BodyBone> Bones;
  std::vector<BodyPiece> Pieces;  // the first is the main one, whose colours the others follow
  std::vector<Surface> Surfaces;
  Bounds Box;  // around everything, in every pose

  int FindBone(std::string_view name) const;  // -1: there is none
  int FindPiece(std::string_view name) const;

  // Where all bones are; `places` has room for each. `poses` may be shorter: the others are at rest.
  void Place(std::span<const BonePose> poses, bool isYoung, std::span<BonePlace> places) const;

  std::vector<std::byte> Write() const;
  static std::shared_ptr<BodyShape> Read(std::span<const std::byte> content);  // std::runtime_error when damaged

  const MeshPtr& Mesh(int surface) const;  // made when first asked for. Main thread

 private:
  mutable std::vector<MeshPtr> _meshes;
};
using BodyShapePtr = std::shared_ptr<BodyShape>;

}  // namespace Qel::Engine

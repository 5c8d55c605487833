// The entries behind DrawScene, and the list of draws that one camera makes of them. No GL: it can be measured alone.
#pragma once
#include <cstdint>
#include <glm/ext/matrix_float3x3.hpp>
#include <glm/ext/vector_double3.hpp>
#include <span>
#include <vector>

#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/gl/MeshPages.h"

namespace Qel::Engine {

struct BodyValues;

struct alignas(64) DrawEntry {
  uint32_t Generation = 1;
  uint8_t Layer = 0;
  bool IsVisible = true, IsAlive = false, EndsInFog = false;
  bool IsTurned = false;  // or scaled: its Basis is not 1
  PropertyBlock Block;    // shares a cache line with the members above: hundreds of entries fade at a time
  MeshPtr Shape;
  std::vector<MaterialPtr> Materials;
  glm::mat3 Basis{1};
  glm::dvec3 Origin{0};
  BodyValues* Body = nullptr;  // of an entry whose corners follow bones
  std::vector<Gl::Instance> Instances;
  Bounds InstanceBounds;  // around all instances, as LocalBounds() is around the mesh
};

// What a camera sees, in places relative to it: inside where dot(plane.xyz, p) + plane.w >= 0 for all.
struct ViewVolume {
  Vec4 Planes[6];
  glm::dvec3 Eye{0};
  uint32_t LayerMask = 0xFFFFFFFF;
  float FogEnd = 1e9f, FogHeightShare = 1;  // entries with EndsInFog are culled beyond the fog
  bool IsParallel = false;                  // no perspective: there is no single eye

  static ViewVolume Of(const Mat4& viewProjection, const glm::dvec3& eye, uint32_t layerMask);
  bool Sees(const Bounds& bounds) const;
};

struct Draw {
  uint32_t Entry : 27, Submesh : 5;
};

class DrawQueue {
 public:
  DrawRef Add();
  void Remove(DrawRef ref);
  void Clear();
  DrawEntry* Find(DrawRef ref);
  void Refresh(DrawRef ref);       // after changes of mesh, materials, pose, instances, layer or visibility
  void RefreshPlace(DrawRef ref);  // after changes of the pose only

  Bounds Measure(DrawRef ref);  // the box of an entry in the world

  // What one camera draws, in drawing order. Valid until the next call.
  std::span<const Draw> List(const ViewVolume& view);

  DrawEntry& At(uint32_t index) { return _entries[index]; }
  uint16_t MaterialSlot(Draw draw) const { return _parts[draw.Entry].Slots[draw.Submesh]; }
  int Count() const { return static_cast<int>(_entries.size() - _free.size()); }

 private:
  struct alignas(64) Parts {
    uint32_t Count = 0;
    uint16_t Slots[MAX_SUBMESHES] = {};
    uint32_t Mesh = 0;
  };
  struct Seen {
    uint32_t Distance, Entry;
  };
  struct Group {
    uint32_t Next;  // index at which the group's next draw is written
    int Step;       // -1: transparent, the farthest first
  };
  void Place(uint32_t index);
  void TakeChangedMeshes();
  void OrderMaterials();
  uint32_t FindSeen(const ViewVolume& view);  // fills _seen with entry and distance, and returns their count
  void SortSeen(uint32_t count);              // the nearest first
  void FillDraws(uint32_t count);

  std::vector<DrawEntry> _entries;
  std::vector<uint32_t> _free;
  // Boxes by coordinate, so that four are tested at once; the lists are a multiple of four long.
  std::vector<float> _x, _y, _z, _halfX, _halfY, _halfZ;
  std::vector<uint32_t> _layers;  // the entry's layer as a bit; 0 when there is nothing to draw
  std::vector<float> _reach;      // how many times farther than the fog it is seen
  std::vector<Parts> _parts;

  std::vector<uint16_t> _groupOf;  // by material slot
  std::vector<Group> _groups;      // in drawing order
  std::vector<Seen> _seen, _sorted;
  std::vector<Draw> _draws;
};

extern DrawQueue& drawQueue;
extern std::vector<DrawRef>& drawnOnce;  // removed after the frame

}  // namespace Qel::Engine

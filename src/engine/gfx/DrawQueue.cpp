/*
 * Keeps drawn entries in reusable slots and copies what culling and sorting need into parallel
 * lists under the same index. List reads those copies, so a changed entry shows its new state only
 * after Refresh or RefreshPlace. For one camera it takes in changed meshes and a stale material
 * order, culls four boxes at a time, sorts the rest by distance and deals their parts into
 * material groups. The groups stand in drawing order, so filling them yields the final list
 * without sorting the parts themselves.
 */
#include "engine/gfx/DrawQueue.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "engine/gfx/Internal.h"

namespace Qel::Engine {
namespace {

constexpr int LAST_SOLID_QUEUE = 2500;
constexpr int DISTANCE_BITS = 8;  // bits in each of two radix sort passes: distances differ by one part in 500

using Float4 = float __attribute__((vector_size(16)));
using Int4 = int32_t __attribute__((vector_size(16)));

template <class T, class V>
T Load(const std::vector<V>& from, size_t at) {
  T value;
  // Copied, since the vector's memory need not be aligned for SIMD. It reads a whole T from `at`
  // on, so the list must reach that far.
  __builtin_memcpy(&value, &from[at], sizeof value);
  return value;
}

// Moves the centre by each instance's matrix and the half size by its absolute values, which gives
// the tightest upright box around the turned one. With a row (0, 0, 1) and half sizes (1, 2, 3),
// the reach along that axis is 3.
Bounds Around(const Bounds& shape, const std::vector<Gl::Instance>& instances) {
  Bounds all;
  Vec3 center = shape.Center(), half = shape.Extents();
  for (size_t i = 0; i < instances.size(); ++i) {
    Vec3 middle(0), reach(0);
    for (int row = 0; row < 3; ++row) {
      const Vec4& r = instances[i].Rows[row];
      middle[row] = r.x * center.x + r.y * center.y + r.z * center.z + r.w;
      reach[row] = std::fabs(r.x) * half.x + std::fabs(r.y) * half.y + std::fabs(r.z) * half.z;
    }
    Bounds one{middle - reach, middle + reach};
    // The first box replaces `all`, so that the box of a default Bounds does not count.
    i == 0 ? void(all = one) : all.Include(one);
  }
  return all;
}

}  // namespace

ViewVolume ViewVolume::Of(const Mat4& m, const glm::dvec3& eye, uint32_t layerMask) {
  ViewVolume view;
  view.Eye = eye;
  view.LayerMask = layerMask;
  // Without x, y and z in the last row, w is the same for every point, so nothing shrinks with
  // distance.
  view.IsParallel = m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0;
  Vec4 rows[4];
  // The matrix is stored by columns, while the planes are sums of its rows: -w <= x becomes (row 3
  // + row 0) * p >= 0. They are not normalized, as only the sign matters.
  for (int i = 0; i < 4; ++i) rows[i] = {m[0][i], m[1][i], m[2][i], m[3][i]};
  for (int i = 0; i < 3; ++i) {
    view.Planes[i * 2] = rows[3] + rows[i];
    view.Planes[i * 2 + 1] = rows[3] - rows[i];
  }
  return view;
}

// A box fails only when even its corner farthest inside lies behind one plane. Near the edges of
// the view a box may pass although it is outside; one that is partly inside does not fail.
bool ViewVolume::Sees(const Bounds& bounds) const {
  Vec3 center = Vec3(glm::dvec3(bounds.Center()) - Eye), half = bounds.Extents();
  for (const Vec4& p : Planes)
    if (center.x * p.x + center.y * p.y + center.z * p.z + p.w + half.x * std::fabs(p.x) + half.y * std::fabs(p.y) +
            half.z * std::fabs(p.z) <
        0)
      return false;
  return true;
}

DrawRef DrawQueue::Add() {
  uint32_t index;
  if (_free.empty()) {
    index = static_cast<uint32_t>(_entries.size());
    _entries.emplace_back();
    // Rounded up to full groups of four: 5 entries make room for 8. The spare places have layer 0,
    // so FindSeen drops them.
    size_t room = (_entries.size() + 3) / 4 * 4;
    for (auto* list : {&_x, &_y, &_z, &_halfX, &_halfY, &_halfZ, &_reach}) list->resize(room);
    _layers.resize(room);
    _parts.resize(room);
  } else {
    index = _free.back();
    _free.pop_back();
  }
  _entries[index].IsAlive = true;
  return {index, _entries[index].Generation};
}

void DrawQueue::Remove(DrawRef ref) {
  DrawEntry* entry = Find(ref);
  if (!entry) return;
  // Read before the entry is reset, and raised so that references to the old entry no longer
  // match. When the number wraps around, 0 is skipped.
  uint32_t generation = entry->Generation + 1;
  *entry = {};
  entry->Generation = generation ? generation : 1;
  // This is what hides a removed entry: FindSeen looks at the layer bits and not at IsAlive.
  _layers[ref.Index] = 0;
  _parts[ref.Index] = {};
  _free.push_back(ref.Index);
}

void DrawQueue::Clear() {  // keeps the generations: old references must stay dead
  // Remove ignores slots that are dead already, so none gets into the free list twice.
  for (uint32_t i = 0; i < _entries.size(); ++i) Remove({i, _entries[i].Generation});
}

DrawEntry* DrawQueue::Find(DrawRef ref) {
  if (ref.Index >= _entries.size()) return nullptr;
  DrawEntry& entry = _entries[ref.Index];
  return entry.IsAlive && entry.Generation == ref.Generation ? &entry : nullptr;
}

void DrawQueue::Refresh(DrawRef ref) {
  DrawEntry* entry = Find(ref);
  if (!entry) return;
  Parts& parts = _parts[ref.Index];
  parts = {};
  if (entry->Shape && !entry->Materials.empty()) {
    parts.Count = entry->Shape->SubmeshCount();
    parts.Mesh = MeshAccess::Number(*entry->Shape);
    for (uint32_t i = 0; i < parts.Count; ++i) {
      const MaterialPtr& material = entry->Materials[std::min<size_t>(i, entry->Materials.size() - 1)];
      parts.Slots[i] = MaterialAccess::Slot(*material);
    }
  } else if (entry->Shape) {
    // Nothing is drawn without materials, but the mesh number is kept, so that a change of the
    // mesh still updates the box.
    parts.Mesh = MeshAccess::Number(*entry->Shape);
  }
  if (entry->Shape && !entry->Instances.empty())
    entry->InstanceBounds = Around(entry->Shape->LocalBounds(), entry->Instances);
  // Layers wrap at 32: layer 35 sets the bit of layer 3.
  _layers[ref.Index] = entry->IsVisible && parts.Count > 0 ? 1u << (entry->Layer & 31) : 0;
  // A factor on the view's FogEnd. Even 1e9 times the default FogEnd of 1e9 has a square of 1e36,
  // which still fits a float.
  _reach[ref.Index] = entry->EndsInFog ? 1 : 1e9f;
  Place(ref.Index);
}

void DrawQueue::RefreshPlace(DrawRef ref) {
  if (Find(ref)) Place(ref.Index);
}

void DrawQueue::Place(uint32_t index) {
  const DrawEntry& entry = _entries[index];
  // The old box stays behind, which does no harm: Refresh has set the layer bits to 0.
  if (!entry.Shape) return;
  const Bounds& local = entry.Instances.empty() ? entry.Shape->LocalBounds() : entry.InstanceBounds;
  Vec3 middle = entry.Basis * local.Center(), half = local.Extents();
  _x[index] = static_cast<float>(entry.Origin.x + middle.x);
  _y[index] = static_cast<float>(entry.Origin.y + middle.y);
  _z[index] = static_cast<float>(entry.Origin.z + middle.z);
  auto reach = [&](int row) {
    return std::fabs(entry.Basis[0][row]) * half.x + std::fabs(entry.Basis[1][row]) * half.y +
           std::fabs(entry.Basis[2][row]) * half.z;
  };
  _halfX[index] = reach(0);
  _halfY[index] = reach(1);
  _halfZ[index] = reach(2);
}

Bounds DrawQueue::Measure(DrawRef ref) {
  DrawEntry* entry = Find(ref);
  if (!entry || !entry->Shape) return {};
  // The stored box may still be that of the mesh before its last change.
  TakeChangedMeshes();
  uint32_t i = ref.Index;
  return Bounds::Around({_x[i], _y[i], _z[i]}, Vec3(_halfX[i], _halfY[i], _halfZ[i]) * 2.0f);
}

void DrawQueue::TakeChangedMeshes() {
  if (!meshNumbers.HasAnyChanged) return;
  for (uint32_t i = 0; i < _entries.size(); ++i)
    if (meshNumbers.HasChanged[_parts[i].Mesh] && _entries[i].IsAlive && _entries[i].Shape)
      Refresh({i, _entries[i].Generation});
  // Cleared only after the walk over all entries, since several may share one mesh.
  std::fill(meshNumbers.HasChanged.begin(), meshNumbers.HasChanged.end(), uint8_t(0));
  meshNumbers.HasAnyChanged = false;
}

// Gives each solid material a group of its own, ordered by queue, shader and texture, while
// transparent materials of one queue share a group. Materials with the queues 2000, 2000, 3000 and
// 3000 get the groups 0, 1, 2 and 2.
void DrawQueue::OrderMaterials() {
  if (!materialSlots.IsOrderStale) return;
  materialSlots.IsOrderStale = false;
  struct Item {
    int Queue;
    const void *Shader, *Texture;
    uint16_t Slot;
  };
  std::vector<Item> items;
  for (size_t slot = 0; slot < materialSlots.All.size(); ++slot)
    if (const Material* m = materialSlots.All[slot])
      items.push_back({m->RenderQueue(), &MaterialAccess::ShaderOf(*m), m->MainTexture().get(), uint16_t(slot)});
  std::sort(items.begin(), items.end(), [](const Item& a, const Item& b) {
    return std::tie(a.Queue, a.Shader, a.Texture, a.Slot) < std::tie(b.Queue, b.Shader, b.Texture, b.Slot);
  });
  _groupOf.assign(materialSlots.All.size(), 0);
  _groups.clear();
  int queue = INT32_MIN;
  for (const Item& item : items) {
    // Transparent surfaces of one queue are mixed by distance, whatever they are made of.
    bool isSolid = item.Queue <= LAST_SOLID_QUEUE;
    if (isSolid || item.Queue != queue) _groups.push_back({0, isSolid ? 1 : -1});
    queue = item.Queue;
    _groupOf[item.Slot] = static_cast<uint16_t>(_groups.size() - 1);
  }
}

std::span<const Draw> DrawQueue::List(const ViewVolume& view) {
  TakeChangedMeshes();
  OrderMaterials();
  const uint32_t count = FindSeen(view);
  SortSeen(count);
  FillDraws(count);
  return _draws;
}

uint32_t DrawQueue::FindSeen(const ViewVolume& view) {
  // Room for every place, since the loop below writes an element for each lane it looks at, seen
  // or not.
  _seen.resize(_x.size());
  _sorted.resize(_x.size());
  uint32_t count = 0;
  const Vec3 eye = Vec3(view.Eye);
  const int32_t layers = static_cast<int32_t>(view.LayerMask);
  Float4 planes[6][7];  // each number four times for SIMD, and the absolute values of the normal
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 7; ++j)
      planes[i][j] = Float4{} + (j < 4 ? view.Planes[i][j] : std::fabs(view.Planes[i][j - 4]));
  for (size_t i = 0; i < _x.size(); i += 4) {
    Float4 x = Load<Float4>(_x, i) - eye.x, y = Load<Float4>(_y, i) - eye.y, z = Load<Float4>(_z, i) - eye.z;
    Float4 halfX = Load<Float4>(_halfX, i), halfY = Load<Float4>(_halfY, i), halfZ = Load<Float4>(_halfZ, i);
    // A comparison gives -1, all bits set, in each lane where it holds, so the tests can be joined
    // with &=.
    Int4 isSeen = (Load<Int4>(_layers, i) & layers) != 0;
    for (const auto& p : planes)  // tests the corner of the box that lies farthest inside the plane
      isSeen &= x * p[0] + y * p[1] + z * p[2] + p[3] + halfX * p[4] + halfY * p[5] + halfZ * p[6] >= 0.0f;
    int64_t any[2];
    __builtin_memcpy(any, &isSeen, sizeof any);
    if ((any[0] | any[1]) == 0) continue;
    // How far it is to the nearest side of the box, as the fog sees it.
    auto gap = [](Float4 middle, Float4 half) {
      // Along one axis: a middle at -10 with half size 3 leaves a gap of 7, and a box that spans
      // the eye's coordinate leaves 0.
      const Float4 away = (middle < 0.0f ? -middle : middle) - half;
      return away > 0.0f ? away : Float4{};
    };
    const Float4 gapX = gap(x, halfX), gapY = gap(y, halfY) * view.FogHeightShare, gapZ = gap(z, halfZ);
    const Float4 reach = Load<Float4>(_reach, i) * view.FogEnd;
    isSeen &= gapX * gapX + gapY * gapY + gapZ * gapZ < reach * reach;
    Float4 squared = x * x + y * y + z * z;  // as bits, floats from 0 on keep their order
    Int4 distance;
    __builtin_memcpy(&distance, &squared, sizeof distance);
    for (int lane = 0; lane < 4; ++lane) {
      // The shift by 15 keeps the exponent and the 8 highest bits of the fraction: 16 bits, one
      // half for each sorting pass. The element is written in any case, and the -1 of a seen lane
      // moves the count on; otherwise the next lane overwrites it.
      _seen[count] = {static_cast<uint32_t>(distance[lane]) >> (31 - 2 * DISTANCE_BITS), uint32_t(i + lane)};
      count -= isSeen[lane];
    }
  }
  return count;
}

void DrawQueue::SortSeen(uint32_t count) {
  uint32_t starts[2][1 << DISTANCE_BITS] = {};
  constexpr uint32_t MASK = (1 << DISTANCE_BITS) - 1;
  for (uint32_t i = 0; i < count; ++i) {
    ++starts[0][_seen[i].Distance & MASK];
    ++starts[1][_seen[i].Distance >> DISTANCE_BITS];
  }
  uint32_t low = 0, high = 0;
  for (uint32_t i = 0; i <= MASK; ++i) {
    // Turns counts into first positions: 2, 0, 3 become 0, 2, 2.
    low += std::exchange(starts[0][i], low);
    high += std::exchange(starts[1][i], high);
  }
  for (uint32_t i = 0; i < count; ++i) _sorted[starts[0][_seen[i].Distance & MASK]++] = _seen[i];
  // The second pass must keep the order of the first among equal high bits, so it too walks from
  // the front. The result ends up in _seen again.
  for (uint32_t i = 0; i < count; ++i) _seen[starts[1][_sorted[i].Distance >> DISTANCE_BITS]++] = _sorted[i];
}

// Puts each part into its group: solid ones from the front of the group on, transparent ones from its end. Parts of one
// entry go in backwards, so that transparent ones end up in their own order.
void DrawQueue::FillDraws(uint32_t count) {
  // Next serves first as a counter of the group's parts, then as its writing position.
  for (Group& group : _groups) group.Next = 0;
  uint32_t total = 0;
  for (uint32_t i = 0; i < count; ++i) {
    const Parts& parts = _parts[_seen[i].Entry];
    for (uint32_t j = 0; j < parts.Count; ++j) ++_groups[_groupOf[parts.Slots[j]]].Next;
    total += parts.Count;
  }
  uint32_t sum = 0;
  for (Group& group : _groups) {
    uint32_t size = group.Next;
    // With 3 solid parts before 2 transparent ones, the groups start at 0 and at 4, the latter
    // filling 4, then 3. An empty transparent group may wrap below 0 here, but nothing is written
    // through it.
    group.Next = group.Step > 0 ? sum : sum + size - 1;
    sum += size;
  }
  _draws.resize(total);
  Draw* draws = _draws.data();
  Group* groups = _groups.data();
  const uint16_t* groupOf = _groupOf.data();
  for (uint32_t i = 0; i < count; ++i) {
    uint32_t entry = _seen[i].Entry;
    const Parts& parts = _parts[entry];
    for (uint32_t j = parts.Count; j-- > 0;) {
      Group& group = groups[groupOf[parts.Slots[j]]];
      draws[group.Next] = {entry, j};
      group.Next += group.Step;
    }
  }
}

}  // namespace Qel::Engine

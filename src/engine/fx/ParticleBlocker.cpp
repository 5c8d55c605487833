/*
 * Keeps the places where particles end, as boxes or height fields, and answers whether a
 * particle's step runs into one. A change to a shape's extent or state marks one shared field
 * stale. HasAny then sorts the shapes into squares again, so it has to run before a round of Stops
 * calls, which read the squares as they are. Stops notes which blocker was hit by which system,
 * and Report raises the events later, apart from the movement of the particles.
 */
#include "engine/fx/ParticleBlocker.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "engine/fx/ParticlePool.h"

namespace Qel::Engine {

// Blockers are found by the square of 16 x 16 blocks that a particle flies over.
struct ParticleBlocker::Shape {
  ParticleBlocker* Owner = nullptr;
  uint8_t Layer = 0;
  bool IsOn = true, IsField = false;
  Bounds Box;
  int Size = 0;
  std::vector<float> Heights;

  bool Stops(Vec3 from, Vec3 to) const;
};

struct BlockerField::State {
  using Shape = ParticleBlocker::Shape;
  std::vector<Shape*> Shapes, Wide;
  std::array<std::vector<Shape*>, 256> Squares;
  std::vector<std::pair<Shape*, std::string>> Hits;
  bool IsStale = true;

  // The pattern repeats after 256 blocks, as only four bits of each square number count: x = 40, z
  // = -1 gives 2 * 16 + 15 = 47, and so does x = 296. Shapes far apart can share a square, so the
  // box still has to be tested.
  static size_t SquareOf(int x, int z) { return size_t(x >> 4 & 15) * 16 + size_t(z >> 4 & 15); }
  void Sort();
};
// All blockers. The list outlives each of them, also while the program ends.
BlockerField::State& BlockerField::All = *new BlockerField::State;

bool ParticleBlocker::Shape::Stops(Vec3 from, Vec3 to) const {
  if (to.x < Box.Min.x || to.z < Box.Min.z || to.x > Box.Max.x || to.z > Box.Max.z) return false;
  // The higher end of the step counts, so a fast fall through a thin roof is caught: from 11 to
  // 9.5 meets a box that reaches from 10 to 10.2.
  if (!IsField) return to.y <= Box.Max.y && std::max(from.y, to.y) >= Box.Min.y;
  // Rounding can push the index of the last cell up to Size, hence the limit.
  const int x = std::min(int(to.x - Box.Min.x), Size - 1), z = std::min(int(to.z - Box.Min.z), Size - 1);
  const float height = Heights[size_t(x) * size_t(Size) + size_t(z)];
  return to.y <= height && from.y >= height - 1;  // what comes from above, not what is in a cave below
}

void BlockerField::State::Sort() {
  IsStale = false;
  Wide.clear();
  for (auto& square : Squares) square.clear();
  for (Shape* shape : Shapes) {
    if (!shape->IsOn) continue;
    const int x0 = int(std::floor(shape->Box.Min.x)), x1 = int(std::floor(shape->Box.Max.x));
    const int z0 = int(std::floor(shape->Box.Min.z)), z1 = int(std::floor(shape->Box.Max.z));
    // A shape over more than four squares along an axis goes to the list that every query reads,
    // so a shape fills at most 16 squares.
    if ((x1 >> 4) - (x0 >> 4) > 3 || (z1 >> 4) - (z0 >> 4) > 3) {
      Wide.push_back(shape);
      continue;
    }
    for (int x = x0 >> 4; x <= x1 >> 4; ++x)
      for (int z = z0 >> 4; z <= z1 >> 4; ++z) Squares[SquareOf(x * 16, z * 16)].push_back(shape);
  }
}

ParticleBlocker::ParticleBlocker(uint8_t layer) : _shape(std::make_unique<Shape>()) {
  _shape->Owner = this;
  _shape->Layer = layer;
  BlockerField::All.Shapes.push_back(_shape.get());
}

ParticleBlocker::~ParticleBlocker() {
  std::erase(BlockerField::All.Shapes, _shape.get());
  // Entries are emptied, not removed, because Report may be going through the list by index.
  for (auto& [shape, name] : BlockerField::All.Hits)
    if (shape == _shape.get()) shape = nullptr;
  BlockerField::All.IsStale = true;
}

void ParticleBlocker::SetBox(const Bounds& box) {
  _shape->IsField = false;
  _shape->Box = box;
  BlockerField::All.IsStale = true;
}

void ParticleBlocker::SetHeights(Vec2 corner, int size, std::span<const float> heights) {
  _shape->IsField = true;
  _shape->Size = size;
  _shape->Heights.assign(heights.begin(), heights.end());
  _shape->Heights.resize(size_t(size) * size_t(size), -1e9f);
  // The box ends just before the first cell of the next blocker.
  const float reach = float(size) - 0.001f;
  _shape->Box = {{corner.x - 0.5f, -1e9f, corner.y - 0.5f}, {corner.x - 0.5f + reach, 1e9f, corner.y - 0.5f + reach}};
  BlockerField::All.IsStale = true;
}

// The box of a field spans 1e9 up and down whatever its heights are, so a new height needs no new
// sorting. Cells outside the field are ignored.
void ParticleBlocker::SetHeight(int x, int z, float height) {
  if (x >= 0 && z >= 0 && x < _shape->Size && z < _shape->Size)
    _shape->Heights[size_t(x) * size_t(_shape->Size) + size_t(z)] = height;
}

void ParticleBlocker::SetEnabled(bool on) {
  _shape->IsOn = on;
  BlockerField::All.IsStale = true;
}

bool BlockerField::HasAny(int layer) {
  State& field = All;
  if (field.IsStale) field.Sort();
  return std::ranges::any_of(field.Shapes, [&](const auto* shape) { return shape->Layer == layer; });
}

bool BlockerField::Stops(int layer, Vec3 from, Vec3 to, const std::string& system) {
  State& field = All;
  const size_t square = field.SquareOf(int(std::floor(to.x)), int(std::floor(to.z)));
  for (const auto* list : {&field.Squares[square], &field.Wide})
    for (ParticleBlocker::Shape* shape : *list)
      if (shape->Layer == layer && shape->Stops(from, to)) {
        const auto isSame = [&](const auto& hit) { return hit.first == shape && hit.second == system; };
        // One entry for a pair of blocker and system name is enough until Report, however many
        // particles land.
        if (std::ranges::none_of(field.Hits, isSame)) field.Hits.emplace_back(shape, system);
        return true;
      }
  return false;
}

void BlockerField::Report() {
  auto& hits = All.Hits;
  for (size_t i = 0; i < hits.size(); ++i)  // a handler may end any blocker
    if (hits[i].first) {
      const std::string name = hits[i].second;
      hits[i].first->Owner->Hit.Raise(name);
    }
  hits.clear();
}

}  // namespace Qel::Engine

// Where particles end: a box, or the ground under a square of cells. Rain stops on roofs, smoke under a ceiling. Only
// systems whose template names its layer heed it. Main thread.
#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "engine/base/Event.h"
#include "engine/base/Geometry.h"

namespace Qel::Engine {

class ParticleBlocker {
 public:
  explicit ParticleBlocker(uint8_t layer);
  ~ParticleBlocker();
  ParticleBlocker(const ParticleBlocker&) = delete;

  Event<std::string_view> Hit;  // the name of the system whose particle ended here; at most once a frame for each

  void SetBox(const Bounds& box);
  // Heights in the world, by x * size + z, of cells one block wide; `corner`: the middle of the first.
  void SetHeights(Vec2 corner, int size, std::span<const float> heights);
  void SetHeight(int x, int z, float height);  // of one cell
  void SetEnabled(bool on);

 private:
  friend struct BlockerField;
  struct Shape;
  std::unique_ptr<Shape> _shape;
};

}  // namespace Qel::Engine

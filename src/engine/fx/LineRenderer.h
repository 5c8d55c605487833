// A line through points in the world, such as a rope: a thin tube, so that it looks the same to every camera. Its
// object stands wherever the line begins. Main thread; a line of the same length is drawn anew without allocating.
#pragma once
#include <span>
#include <vector>

#include "engine/gfx/MeshRenderer.h"

namespace Qel::Engine {

class LineRenderer : public Component {
 public:
  float StartWidth = 0.04f, EndWidth = 0.04f;  // blocks; used by the next SetPoints

  void SetPoints(std::span<const Vec3> points);  // fewer than two: nothing is drawn
  void SetMaterial(MaterialPtr material);
  void SetTint(Rgba8 tint);
  void SetProperties(const PropertyBlock& block);

 protected:
  void OnCreate() override;

 private:
  Ref<MeshRenderer> _renderer;
  MeshPtr _mesh;
  std::vector<Vec3> _positions;
  std::vector<uint32_t> _indices;
};

}  // namespace Qel::Engine

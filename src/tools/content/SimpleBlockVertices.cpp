#include "tools/content/SimpleBlockVertices.h"

#include <cstdio>

namespace Qel::Quarvo {

std::string SimpleBlockVertices(const Engine::MeshView& model, Engine::Vec3 position) {
  constexpr Engine::Vec3 ORIGIN(0, -0.3125f, 0);  // shapes are drawn from 5/16 below the middle of their cell
  std::string text;
  for (const Engine::Vec3& vertex : model.Positions) {
    const Engine::Vec3 p = vertex + position + ORIGIN;
    char entry[192];
    std::snprintf(entry, sizeof entry, "new Vector3(%.5ff, %.5ff, %.5ff),", double(p.x), double(p.y), double(p.z));
    text += entry;
  }
  return text;
}

}  // namespace Qel::Quarvo

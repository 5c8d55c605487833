// What the shader of bodies takes beside its entry. For this folder.
#pragma once
#include <cstdint>
#include <vector>

#include "engine/base/Vec.h"

namespace Qel::Engine {

class BodyRenderer;

struct BodyValues {
  BodyRenderer* Owner = nullptr;
  std::vector<Vec4> Bones;   // three matrix rows for each bone, relative to the object
  std::vector<Vec4> Pieces;  // main colour, whose alpha is 0 for what is not shown, and second colour
  uint64_t PosedFrame = 0, SeenFrame = 0;
};

struct BodyAccess {
  static void Prepare(BodyValues& body);  // called before the body is drawn
};

}  // namespace Qel::Engine

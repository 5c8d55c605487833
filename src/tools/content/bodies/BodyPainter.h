// Makes a model what the game draws: lays the sides of its boxes out on one texture, a pixel for each sixteenth of a
// block, paints them, and gives the mesh and its bones.
#pragma once

#include <string>
#include <vector>

#include "engine/gfx/BodyShape.h"
#include "tools/content/Pixmap.h"
#include "tools/content/bodies/ModelBook.h"

namespace Qel::Quarvo {

class PictureBook;

struct PaintedBody {
  Engine::BodyShape Shape;
  std::vector<Pixmap> Textures;                       // of each surface; the first is the model's own
  std::vector<std::pair<std::string, Pixmap>> Looks;  // path and texture, for the first surface or the one of its boxes
};

// std::runtime_error names the box whose recipe makes no sense.
PaintedBody PaintBody(const Model& model, PictureBook& book);

}  // namespace Qel::Quarvo

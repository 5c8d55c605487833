// Pictures of bodies, drawn without a graphics card: for contact sheets, and for previews in the game.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/anim/AnimatorGraph.h"
#include "tools/content/bodies/BodyPainter.h"

namespace Qel::Quarvo {

struct BodyViewing {
  float Yaw = 0, Pitch = 0;  // degrees; 0, 0: from the front
  float Scale = 24;          // pixels for a block
  bool IsYoung = false, IsOutline = false;
  std::vector<Engine::BonePose> Pose;
  std::vector<std::pair<std::string, Engine::Rgba8>> Dyes;  // of pieces
  std::vector<std::string> Shown;                           // hidden pieces that are to be seen
  std::vector<std::pair<int, const Pixmap*>> Textures;      // by surface, instead of the body's own
};

// Draws a body onto `canvas`, with its origin at that place.
void DrawBody(const PaintedBody& body, const BodyViewing& how, Pixmap& canvas, int x, int y);

// The pose of a clip at a share of its length.
std::vector<Engine::BonePose> PoseOf(const Engine::AnimatorGraph::Clip& clip, float share,
                                     const Engine::BodyShape& shape);

}  // namespace Qel::Quarvo

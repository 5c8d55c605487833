// Sends draws to the graphics card. For this folder and for screens.
#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"
#include "engine/gfx/gl/Device.h"

namespace Qel::Engine {

class BlurredPicture;
struct ViewVolume;

struct SceneFog {
  Color Tint = WHITE;
  Vec4 Vector{0, 0, 0, 1};  // no fog at any distance
  float HeightShare = 1;
};
extern SceneFog sceneFog;

void StartPainter();
void StopPainter();

// Draws what a camera sees. The target, its part and the clearing are set already. `viewProjection` is for places
// relative to the camera.
void PaintScene(const ViewVolume& view, const Mat4& viewProjection, Vec2 pixels);

// Flat triangles over the finished picture, in pixels from the bottom left.
struct ScreenBatch {
  static constexpr int SHEETS = 4;

  MaterialPtr Look;
  std::array<TexturePtr, SHEETS> Pictures;  // "_MainTex", "_Sheet1" and so on, instead of the material's; may be null
  std::optional<Rect> Clip;                 // in pixels
  std::shared_ptr<BlurredPicture> Blurred;  // gets a blurred copy of all that is drawn so far; this batch draws nothing
  std::vector<Gl::ScreenVertex> Vertices;
  std::vector<uint16_t> Indices;
};
void PaintScreen(std::span<const ScreenBatch> batches, Vec2 pixels);
// A picture over the whole target; null: that of the material.
ScreenBatch WholePicture(Vec2 pixels, const MaterialPtr& look, const TexturePtr& picture);

}  // namespace Qel::Engine

/*
 * Draws a posed body into a Pixmap on the processor, without perspective. DrawBody lets the shape
 * place its bones, moves the corners of each triangle with them, turns them before the viewer and
 * fills the pixels inside, while a depth buffer keeps the nearest. PoseOf makes a pose that a
 * caller can put into BodyViewing beforehand. Nothing is kept from one call to the next.
 */
#include "tools/content/bodies/BodyView.h"

#include <algorithm>
#include <cmath>

#include "engine/anim/Animator.h"

namespace Qel::Quarvo {
namespace {

using Engine::Rgba8;
using Engine::Vec2;
using Engine::Vec3;

// The shade that the game gives a side (ShadeBySide in Shared.glsl).
float Shade(Vec3 normal) {
  // The squares of a unit normal add up to 1, so this is a weighted mean of three shades: (0.6,
  // 0.8, 0) gives 0.36 * 0.75 + 0.64 * 1 = 0.91.
  const Vec3 part = normal * normal;
  return part.x * 0.75f + part.y * (normal.y < 0 ? 0.37f : 1.0f) + part.z * 0.86f;
}

struct Corner {
  Vec3 At;  // pixels, and distance
  Vec2 Uv;
};

}  // namespace

std::vector<Engine::BonePose> PoseOf(const Engine::AnimatorGraph::Clip& clip, float share,
                                     const Engine::BodyShape& shape) {
  std::vector<Engine::BonePose> pose(shape.Bones.size());
  Engine::PoseByClip(clip, share, shape, pose);
  return pose;
}

void DrawBody(const PaintedBody& body, const BodyViewing& how, Pixmap& canvas, int x, int y) {
  // The depths are new for each call, so a second body on the same canvas covers the first,
  // whichever is nearer.
  std::vector<float> depths(canvas.Pixels.size(), 1e9f);
  Engine::BonePlace places[Engine::MAX_BONES];
  body.Shape.Place(how.Pose, how.IsYoung, places);
  const Engine::Quat turn = Engine::FromEuler({how.Pitch, 0, 0}) * Engine::FromEuler({0, how.Yaw, 0});
  const float scale = how.Scale * (how.IsYoung ? 0.5f : 1);
  for (size_t s = 0; s < body.Shape.Surfaces.size(); ++s) {
    const Engine::BodyShape::Surface& surface = body.Shape.Surfaces[s];
    const Pixmap* texture = &body.Textures[s];
    for (const auto& [which, other] : how.Textures)
      if (which == int(s)) texture = other;
    for (size_t i = 0; i + 2 < surface.Indices.size(); i += 3) {
      // The first corner speaks for the whole triangle: its piece decides on visibility and dye,
      // its glow on the shade.
      const Engine::BodyVertex& first = surface.Vertices[surface.Indices[i]];
      const Engine::BodyPiece& piece = body.Shape.Pieces[first.Piece];
      if (!piece.IsShown && std::ranges::find(how.Shown, piece.Name) == how.Shown.end()) continue;
      Rgba8 dye{255, 255, 255, 255};
      for (const auto& [name, color] : how.Dyes)
        if (name == piece.Name) dye = color;
      Corner corners[3];
      Vec3 world[3];
      for (int c = 0; c < 3; ++c) {
        const Engine::BodyVertex& vertex = surface.Vertices[surface.Indices[i + size_t(c)]];
        world[c] = places[vertex.Bone] * vertex.Position;
        const Vec3 seen = turn * world[c];  // the viewer stands in the North and looks South
        corners[c] = {{float(x) - seen.x * scale, float(y) - seen.y * scale, -seen.z}, vertex.Uv};
      }
      const Vec2 a(corners[1].At - corners[0].At), b(corners[2].At - corners[0].At);
      const float area = a.x * b.y - a.y * b.x;
      // This also drops triangles without any area, by which u and v are divided below.
      if (area <= 0.001f) continue;  // turned away
      // Taken before the turn towards the viewer, so a side keeps its shade from wherever it is
      // seen.
      const Vec3 normal = Engine::Normalize(Engine::Cross(world[1] - world[0], world[2] - world[0]));
      const float shade = first.Glow ? 1.0f : Shade(normal);
      auto low = [&](int axis) { return std::min({corners[0].At[axis], corners[1].At[axis], corners[2].At[axis]}); };
      auto high = [&](int axis) { return std::max({corners[0].At[axis], corners[1].At[axis], corners[2].At[axis]}); };
      for (int py = std::max(int(low(1)), 0); py <= std::min(int(high(1)), canvas.Height - 1); ++py)
        for (int px = std::max(int(low(0)), 0); px <= std::min(int(high(0)), canvas.Width - 1); ++px) {
          const Vec2 p = Vec2(float(px) + 0.5f, float(py) + 0.5f) - Vec2(corners[0].At);
          // Shares of the way along a and b: p = a gives u = 1, v = 0. The small tolerance in the
          // next test keeps seams between neighbouring triangles closed.
          const float u = (p.x * b.y - p.y * b.x) / area, v = (a.x * p.y - a.y * p.x) / area;
          if (u < -1e-4f || v < -1e-4f || u + v > 1.0001f) continue;
          const float depth =
              corners[0].At.z + u * (corners[1].At.z - corners[0].At.z) + v * (corners[2].At.z - corners[0].At.z);
          float& nearest = depths[size_t(py * canvas.Width + px)];
          if (depth >= nearest) continue;
          const Vec2 uv = corners[0].Uv + (corners[1].Uv - corners[0].Uv) * u + (corners[2].Uv - corners[0].Uv) * v;
          // A coordinate of exactly 1 would land one pixel past the edge, hence the clamp. Rows
          // count from the top, uv.y from the bottom.
          const Rgba8 color = texture->At(std::clamp(int(uv.x * float(texture->Width)), 0, texture->Width - 1),
                                          std::clamp(int((1 - uv.y) * float(texture->Height)), 0, texture->Height - 1));
          // Tested before the depth is stored, so that what lies behind shows through holes in the
          // texture.
          if (color.A < 128) continue;
          nearest = depth;
          auto lit = [&](uint8_t part, uint8_t by) {
            return uint8_t(std::lround(float(part) * float(by) / 255 * shade));
          };
          canvas.At(px, py) = how.IsOutline ? Rgba8{12, 12, 16, 255}
                                            : Rgba8{lit(color.R, dye.R), lit(color.G, dye.G), lit(color.B, dye.B), 255};
        }
    }
  }
}

}  // namespace Qel::Quarvo

/*
 * Turns block meshes into small pictures, in plain code on the processor. Paint and PaintModel let
 * MeshBox build the mesh, a Frame fits its projected corners into the picture, and Draw fills the
 * triangles pixel by pixel. Draw takes texture colours from Look, shades them by the slope of the
 * triangle, and gathers the fragments of each pixel until Blend lays them over each other.
 * Afterwards Paint adds a dark outline, while PaintModel averages a larger picture down.
 */
#include "tools/content/BlockPainter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

#include "blocks/looks/GameMeshTables.h"
#include "native/Mesher.h"
#include "tools/content/PictureBook.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo {
namespace {

using Engine::Rgba8;
using Native::MeshPosition;
using Native::MeshUv;
using Native::SubmeshID;

constexpr int SIDE = 2 * Pixmap::CELL;

struct Point {
  float X, Y, Depth;  // pixels from the top left; a higher depth is nearer
};

// A whole block fills the picture exactly: x + z runs from 0 to 2, giving 0 to 32 across, and the
// corner nearest to the eye, (1, 1, 0), lands in the middle at (16, 16).
Point Project(MeshPosition p) { return {(p.X + p.Z) * 16, 8 * (p.X - p.Z) + 8 + 16 * (1 - p.Y), p.X + p.Y - p.Z}; }

}  // namespace

// The frame of a picture: brings small shapes closer, and moves them into the middle.
class BlockPainter::Frame {
 public:
  explicit Frame(const Native::MeshBuffers& shape, int fill = 0) : Side(fill > 0 ? fill : SIDE) {
    float left = 1e9f, right = -1e9f, top = 1e9f, bottom = -1e9f;
    for (const MeshPosition& corner : shape.Positions) {
      const Point p = Project(corner);
      left = std::min(left, p.X), right = std::max(right, p.X);
      top = std::min(top, p.Y), bottom = std::max(bottom, p.Y);
    }
    const float largest = std::max({right - left, bottom - top, 1.0f});
    if (fill > 0) {
      _scale = float(fill) * 0.94f / largest;
      _x = (float(fill) - (left + right) * _scale) / 2, _y = (float(fill) - (top + bottom) * _scale) / 2;
      return;
    }
    // Shapes that are too large shrink to fit; others grow in half steps from 1 to 2. A shape 16
    // pixels large gets floor(60 / 16) / 2 = 1.5.
    _scale = largest > SIDE ? SIDE / largest : std::clamp(std::floor(2 * (SIDE - 2) / largest) / 2, 1.0f, 2.0f);
    const bool isInside = left >= 0 && right <= SIDE && top >= 0 && bottom <= SIDE;
    // A shape that keeps its size and lies inside stays where it is in its block, so a lower half
    // block still sits low.
    if (_scale != 1 || !isInside)
      _x = SIDE / 2 - (left + right) / 2 * _scale, _y = SIDE / 2 - (top + bottom) / 2 * _scale;
  }
  Point Place(MeshPosition corner) const {
    const Point p = Project(corner);
    return {p.X * _scale + _x, p.Y * _scale + _y, p.Depth};
  }

  const int Side;  // of the picture, in pixels

 private:
  float _scale, _x = 0, _y = 0;
};

namespace {

// A colour in that light. White stays short of white, or its pattern would drown.
uint8_t Lit(float value, float light) {
  // Brightening fades out toward 255, so the byte cannot overflow: under a light of 1.08, 200
  // becomes 206, while 255 stays. Darkening is a plain product.
  const float room = light > 1 ? 1.6f * (1 - value / 255) : 1;
  return uint8_t(value + value * (light - 1) * room + 0.5f);
}

float LightOf(MeshPosition a, MeshPosition b, MeshPosition c) {
  constexpr float TOP = 1.08f, LEFT = 0.82f, RIGHT = 0.62f;
  const MeshPosition u{b.X - a.X, b.Y - a.Y, b.Z - a.Z}, v{c.X - a.X, c.Y - a.Y, c.Z - a.Z};
  const float x = u.Y * v.Z - u.Z * v.Y, y = u.Z * v.X - u.X * v.Z, z = u.X * v.Y - u.Y * v.X;
  const float all = x * x + y * y + z * z;
  // The squared parts of the normal add up to 1 after the division, so a slope mixes the lights of
  // its sides: halfway between top and left gives (1.08 + 0.82) / 2 = 0.95. A triangle without
  // area keeps its colour.
  return all > 0 ? (x * x * RIGHT + y * y * TOP + z * z * LEFT) / all : 1;
}

struct Fragment {
  float Depth;
  Rgba8 Color;
};

Rgba8 Blend(std::vector<Fragment>& fragments) {  // farthest first
  std::ranges::stable_sort(fragments, {}, &Fragment::Depth);
  float red = 0, green = 0, blue = 0, alpha = 0;
  for (const Fragment& f : fragments) {
    const float a = float(f.Color.A) / 255, rest = alpha * (1 - a), sum = a + rest;
    if (sum <= 0) continue;
    auto mix = [&](float& under, uint8_t over) { under = (float(over) * a + under * rest) / sum; };
    mix(red, f.Color.R), mix(green, f.Color.G), mix(blue, f.Color.B);
    alpha = sum;
  }
  auto byte = [](float v) { return uint8_t(std::clamp(v + 0.5f, 0.0f, 255.0f)); };
  return {byte(red), byte(green), byte(blue), byte(alpha * 255)};
}

// Draws a dark line around a shape, in its own colours. Where the picture ends, its last pixels are the line.
Pixmap Outlined(const Pixmap& shape) {
  constexpr int SIDES[4][2] = {{0, -1}, {-1, 0}, {1, 0}, {0, 1}};
  auto dark = [](Rgba8 color) {
    auto part = [](uint8_t value) { return uint8_t(value * 3 / 10); };
    return Rgba8{part(color.R), part(color.G), part(color.B), 255};
  };
  // Neighbours are read from the untouched shape; reading the copy would let the line grow from
  // its own pixels.
  Pixmap outlined = shape;
  for (int y = 0; y < shape.Height; ++y)
    for (int x = 0; x < shape.Width; ++x) {
      if (shape.IsSeen(x, y)) {
        if (x == 0 || y == 0 || x + 1 == shape.Width || y + 1 == shape.Height) outlined.At(x, y) = dark(shape.At(x, y));
        continue;
      }
      for (auto [dx, dy] : SIDES)
        if (shape.IsSeen(x + dx, y + dy)) outlined.At(x, y) = dark(shape.At(x + dx, y + dy));
    }
  return outlined;
}

}  // namespace

BlockPainter::BlockPainter(PictureBook& book, const TileAtlas& tiles)
    : _book(book), _tiles(tiles), _tables(MakeMeshTables(tiles.Cells())) {}
// The destructor stands here because the header only declares MeshTables, which unique_ptr must
// know in full to delete.
BlockPainter::~BlockPainter() = default;

Rgba8 BlockPainter::Look(int submesh, float u, float v) const {
  const Pixmap* sheet = &_tiles.Sheet();
  switch (SubmeshID(submesh)) {
    case SubmeshID::Water:
      sheet = &_book.Find("water");
      break;
    case SubmeshID::Lava:
      sheet = &_book.Find("lava");
      break;
    case SubmeshID::Fire:
      sheet = &_book.Find("fire");
      break;
    case SubmeshID::GreedyOpaque:
    case SubmeshID::GreedyCutout:
    case SubmeshID::GreedyTransparent:
    case SubmeshID::GreedyLeaves: {
      const Native::MeshUv place = Native::RepeatedUv({u, v});
      u = place.U, v = place.V;
      break;
    }
    default:
      break;
  }
  // v counts from the bottom, rows from the top: on a sheet 256 high, v = 0 reads row 255.
  return sheet->At(int(std::floor(u * float(sheet->Width))),
                   sheet->Height - 1 - int(std::floor(v * float(sheet->Height))));
}

Pixmap BlockPainter::Paint(const std::vector<Native::BlockData>& row, float depth) const {
  Native::MeshBuffers mesh;
  MeshBox(row, int(row.size()), 1, 1, *_tables, mesh);
  // Squeezed before the Frame measures it, so that the fit is made for the slim shape.
  for (MeshPosition& corner : mesh.Positions) corner.Z *= depth;
  return Outlined(Draw(mesh, Frame(mesh)));
}

// Models are painted larger and then made smaller: their blocks have more pixels than the picture has room for.
Pixmap BlockPainter::PaintModel(const std::vector<Native::BlockData>& blocks, KitloCore::Vector3i size, int side,
                                int turns) const {
  constexpr int FINER = 3;
  Native::MeshBuffers mesh;
  MeshBox(blocks, size.x, size.y, size.z, *_tables, mesh);
  // Each turn maps (x, z) to (z, -x); the pair copies both before either is overwritten.
  // Coordinates may fall below 0, as the Frame centres the shape anyway.
  for (int i = 0; i < turns; ++i)
    for (MeshPosition& corner : mesh.Positions) std::tie(corner.X, corner.Z) = std::pair(corner.Z, -corner.X);
  const Pixmap fine = Draw(mesh, Frame(mesh, side * FINER));
  Pixmap picture(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      int sum[4] = {};
      for (int i = 0; i < FINER * FINER; ++i) {
        const Rgba8 part = fine.At(x * FINER + i % FINER, y * FINER + i / FINER);
        // Colours count by their alpha, so empty parts do not darken an edge: one solid pixel
        // among nine keeps its colour and gets alpha 255 / 9 = 28.
        sum[0] += part.R * part.A, sum[1] += part.G * part.A, sum[2] += part.B * part.A, sum[3] += part.A;
      }
      if (sum[3] == 0) continue;
      auto mean = [&](int all) { return uint8_t(all / sum[3]); };
      picture.At(x, y) = {mean(sum[0]), mean(sum[1]), mean(sum[2]), uint8_t(sum[3] / (FINER * FINER))};
    }
  return picture;
}

Pixmap BlockPainter::Draw(const Native::MeshBuffers& mesh, const Frame& frame) const {
  const int side = frame.Side;
  std::vector<std::vector<Fragment>> fragments(size_t(side * side));
  for (size_t submesh = 0; submesh < mesh.Indices.size(); ++submesh) {
    const auto& indices = mesh.Indices[submesh];
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
      std::array<Point, 3> p;
      for (size_t k = 0; k < 3; ++k) p[k] = frame.Place(mesh.Positions[indices[i + k]]);
      // Twice the area, positive only for triangles that face the viewer; it also divides the
      // weights below.
      const float area = (p[1].X - p[0].X) * (p[2].Y - p[0].Y) - (p[1].Y - p[0].Y) * (p[2].X - p[0].X);
      if (area <= 0.01f) continue;  // seen from behind, or from its edge
      const float light =
          LightOf(mesh.Positions[indices[i]], mesh.Positions[indices[i + 1]], mesh.Positions[indices[i + 2]]);
      // The first corner decides the dye for the whole triangle; 0 and numbers from 16 up mean
      // none.
      const int palette = mesh.Colors[indices[i]].R;
      const Rgba8 tint = palette > 0 && palette < 16 ? _book.Colors().Dye(palette) : Rgba8{255, 255, 255, 255};
      auto bounds = [&](float Point::*axis) {
        auto [low, high] = std::minmax({p[0].*axis, p[1].*axis, p[2].*axis});
        return std::pair(std::max(int(low), 0), std::min(int(std::ceil(high)), side));
      };
      const auto [left, right] = bounds(&Point::X);
      const auto [top, bottom] = bounds(&Point::Y);
      for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x) {
          // A little off the middle, so that no pixel lies on the edge of two triangles, and none of a texture's
          // either.
          const float px = float(x) + 0.4991f, py = float(y) + 0.4973f;
          auto weight = [&](const Point& a, const Point& b) {
            return ((b.X - a.X) * (py - a.Y) - (b.Y - a.Y) * (px - a.X)) / area;
          };
          // The weights tell how near the pixel is to each corner; they add up to 1, and a
          // negative one puts it outside.
          const float a = weight(p[1], p[2]), b = weight(p[2], p[0]), c = 1 - a - b;
          if (a < 0 || b < 0 || c < 0) continue;
          const MeshUv &ua = mesh.Uvs[indices[i]], &ub = mesh.Uvs[indices[i + 1]], &uc = mesh.Uvs[indices[i + 2]];
          // The projection is parallel, so mixing linearly is exact without a correction for
          // depth.
          Rgba8 color = Look(int(submesh), ua.U * a + ub.U * b + uc.U * c, ua.V * a + ub.V * b + uc.V * c);
          if (color.A == 0) continue;
          auto lit = [&](uint8_t value, uint8_t dye) { return Lit(float(value) * float(dye) / 255, light); };
          color = {lit(color.R, tint.R), lit(color.G, tint.G), lit(color.B, tint.B), color.A};
          // Hidden fragments are kept too, since triangles come in no order of depth; Blend sorts
          // them.
          fragments[size_t(y * side + x)].push_back({p[0].Depth * a + p[1].Depth * b + p[2].Depth * c, color});
        }
    }
  }
  Pixmap picture(side, side);
  for (size_t i = 0; i < fragments.size(); ++i)
    if (!fragments[i].empty()) picture.Pixels[i] = Blend(fragments[i]);
  return picture;
}

}  // namespace Qel::Quarvo

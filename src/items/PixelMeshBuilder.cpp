/*
 * Turns the visible pixels of a texture into a flat mesh one pixel thick. The constructor reduces
 * the texture to a mask; BuildMesh() then joins visible pixels into rectangular stripes and emits
 * a box for each, without the faces that neighbours hide above and below. View() and ToMesh() hand
 * out the buffers of the last BuildMesh(), so that call comes first. Scale, GenerateUV and
 * ReuseVertices shape the buffers and must be set before it.
 */
#include "items/PixelMeshBuilder.h"

#include <algorithm>
#include <stdexcept>

#include "kitlo/math/MathHelper.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

PixelMeshBuilder::PixelMeshBuilder(const Engine::Bitmap& texture, uint8_t alphaThreshold)
    : _width(texture.Width()), _height(texture.Height()) {
  if (texture.IsEmpty()) throw std::invalid_argument("texture");
  _mask.reserve(size_t(_width) * size_t(_height));
  for (int y = 0; y < _height; ++y) {
    // An alpha equal to the threshold counts as clear.
    for (int x = 0; x < _width; ++x) _mask.push_back(texture.At(x, y).A > alphaThreshold);
  }
}

bool PixelMeshBuilder::IsVisible(int x, int y) const {
  // Pixels outside the part count as clear, which closes the mesh along the border of the part.
  // Inside it the texture repeats: x = 17 in a texture 16 wide reads column 1.
  if (x < _part.X || x >= _part.X + _part.Width || y < _part.Y || y >= _part.Y + _part.Height) return false;
  return _mask[size_t(KitloCore::MathHelper::Mod(x, _width) + KitloCore::MathHelper::Mod(y, _height) * _width)];
}

void PixelMeshBuilder::BuildMesh(const PixelRect& part) {
  constexpr int FARTHEST = 1 << 29;  // larger pixel coordinates would overflow the index of a pixel
  _part = PixelRect(std::clamp(part.X, -FARTHEST, FARTHEST), std::clamp(part.Y, -FARTHEST, FARTHEST),
                    std::min(part.Width, FARTHEST), std::min(part.Height, FARTHEST));
  // AddVertex() subtracts this. With Scale 1, X 0 and Width 16 it is 7, and the vertices run from
  // -7.5 to 8.5.
  _offset = {Scale.x * (float(_part.X) + float(_part.Width) * 0.5f - 1),
             Scale.y * (float(_part.Y) + float(_part.Height) * 0.5f - 1), 0};
  _vertices.clear(), _uvs.clear(), _colors.clear(), _triangles.clear();
  CreateStripes();
  for (const MeshStripe& stripe : _stripes) Emit(stripe);
}

// Goes from the top row down and cuts each into runs of visible pixels. A run with the same ends
// as a stripe of the row above extends it; any other starts a stripe. Pixels 2 to 5 in rows 3 and
// 2 give one stripe with Top 3 and Bottom 2.
void PixelMeshBuilder::CreateStripes() {
  _stripes.clear();
  // Indexes rather than pointers, as _stripes may move its elements when it grows.
  std::vector<size_t> above, here;  // stripes that end in the row above, and in this one, from left to right
  for (int y = _part.Y + _part.Height - 1; y >= _part.Y; --y) {
    size_t next = 0;
    here.clear();
    for (int x = _part.X; x < _part.X + _part.Width; ++x) {
      if (!IsVisible(x, y)) continue;
      MeshStripe run = {x, x, y, y, false, false};
      for (; IsVisible(x, y); ++x) {
        run.Right = x;
        // One clear pixel above is enough to cover the whole width of the stripe.
        run.NeedToCoverTop |= !IsVisible(x, y + 1);
        run.NeedToCoverBottom |= !IsVisible(x, y - 1);
      }
      while (next < above.size() && _stripes[above[next]].Left < run.Left) ++next;
      if (next < above.size() && _stripes[above[next]].Left == run.Left && _stripes[above[next]].Right == run.Right) {
        _stripes[above[next]].Bottom = y;
        // The lowest row decides about the bottom; the top keeps the value of the first row.
        _stripes[above[next]].NeedToCoverBottom = run.NeedToCoverBottom;
        here.push_back(above[next]);
      } else {
        here.push_back(_stripes.size());
        _stripes.push_back(run);
      }
    }
    std::swap(above, here);
  }
}

void PixelMeshBuilder::AddVertex(const MeshStripe& stripe, FaceCorner corner) {
  bool isRight = corner.At == TopRight || corner.At == BottomRight;
  bool isTop = corner.At == TopLeft || corner.At == TopRight;
  int x = isRight ? stripe.Right + 1 : stripe.Left, y = isTop ? stripe.Top + 1 : stripe.Bottom;  // pixel edges
  _vertices.push_back(Vec3(float(x) - 0.5f, float(y) - 0.5f, corner.On == Front ? -0.5f : 0.5f) * Scale - _offset);
  if (!GenerateUV) return;
  // Texture coordinates lie just inside the pixels: on the very edge a side face would take the colour of the clear
  // pixel beside it.
  constexpr float INSET = 1 / 64.0f;
  _uvs.push_back({(float(x) + (isRight ? -INSET : INSET)) / float(_width),
                  (float(y) + (isTop ? -INSET : INSET)) / float(_height)});
}

// Splits a quad along a to c; the corners must follow its outline, so that both triangles turn the
// same way.
void PixelMeshBuilder::AddQuad(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  for (uint32_t index : {a, b, c, a, c, d}) _triangles.push_back(index);
}

void PixelMeshBuilder::Emit(const MeshStripe& stripe) {
  struct Face {
    FaceCorner Corners[4];  // clockwise, seen from outside
    float Shade;
  };
  constexpr Face FRONT = {{{BottomLeft, Front}, {TopLeft, Front}, {TopRight, Front}, {BottomRight, Front}}, 1};
  constexpr Face BACK = {{{BottomLeft, Back}, {TopLeft, Back}, {TopRight, Back}, {BottomRight, Back}}, 0.5f};
  constexpr Face LEFT = {{{BottomLeft, Front}, {BottomLeft, Back}, {TopLeft, Back}, {TopLeft, Front}}, 0.8f};
  constexpr Face TOP = {{{TopLeft, Front}, {TopLeft, Back}, {TopRight, Back}, {TopRight, Front}}, 0.6f};
  constexpr Face RIGHT = {{{TopRight, Front}, {TopRight, Back}, {BottomRight, Back}, {BottomRight, Front}}, 0.8f};
  constexpr Face BOTTOM = {{{BottomRight, Front}, {BottomRight, Back}, {BottomLeft, Back}, {BottomLeft, Front}}, 0.6f};

  auto first = uint32_t(_vertices.size());
  auto addCorners = [&](const Face& face) {
    auto at = uint32_t(_vertices.size());
    for (FaceCorner corner : face.Corners) AddVertex(stripe, corner);
    // Shared vertices get no colours, because faces of different shade meet in them.
    if (!ReuseVertices) {
      auto light = uint8_t(std::lround(255 * std::min(face.Shade + AMBIENT_BRIGHT, 1.0f)));
      _colors.insert(_colors.end(), 4, {light, light, light, 255});
    }
    return at;
  };
  uint32_t front = addCorners(FRONT);
  AddQuad(front, front + 1, front + 2, front + 3);
  uint32_t back = addCorners(BACK);
  // BACK lists its corners in the order of FRONT, so they are taken in reverse to make the face
  // look outwards.
  AddQuad(back + 3, back + 2, back + 1, back);

  auto addSide = [&](const Face& face) {
    if (ReuseVertices) {
      // Reuses the eight vertices of front and back, which must therefore be added first and in
      // the order of the corner numbers.
      auto index = [&](FaceCorner corner) { return first + uint32_t(corner.At) + (corner.On == Back ? 4u : 0u); };
      AddQuad(index(face.Corners[0]), index(face.Corners[1]), index(face.Corners[2]), index(face.Corners[3]));
    } else {
      uint32_t at = addCorners(face);
      AddQuad(at, at + 1, at + 2, at + 3);
    }
  };
  // Left and right are not optional: a run ends at a clear pixel or at the border in each row of
  // its stripe.
  addSide(LEFT);
  if (stripe.NeedToCoverTop) addSide(TOP);
  addSide(RIGHT);
  if (stripe.NeedToCoverBottom) addSide(BOTTOM);
}

Engine::MeshView PixelMeshBuilder::View() const {
  // Colors is empty with ReuseVertices, and Uvs without GenerateUV.
  return {.Positions = _vertices, .Colors = _colors, .Uvs = _uvs, .Submeshes = {_triangles}};
}

// Refills the caller's mesh if there is one, so others that share it see the new shape; otherwise
// stores a new one in `mesh`.
void PixelMeshBuilder::ToMesh(Engine::MeshPtr& mesh) {
  if (mesh) {
    mesh->Upload(View());
  } else {
    mesh = Engine::Mesh::Create(View());
  }
}

}  // namespace Qel::Quarvo

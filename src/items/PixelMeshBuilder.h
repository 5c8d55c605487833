// Turns a flat picture into a thin solid model: every pixel that is not clear becomes a box one pixel deep. Items lying
// about or held in a hand look so, and clouds.
//
// A builder belongs to one thread at a time. Build() needs no graphics and may run on a worker.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/assets/Bitmap.h"
#include "engine/gfx/Mesh.h"

namespace Qel::Quarvo {

class PixelMeshBuilder {
 public:
  static constexpr float AMBIENT_BRIGHT = 0.3f;  // added to the shade of every face

  struct PixelRect {
    int X = 0, Y = 0, Width = 0, Height = 0;

    PixelRect() = default;
    PixelRect(int x, int y, int width, int height) : X(x), Y(y), Width(width), Height(height) {}
    PixelRect(const Engine::Rect& rect)
        : PixelRect(Engine::FloorToInt(rect.X), Engine::FloorToInt(rect.Y), Engine::FloorToInt(rect.Width),
                    Engine::FloorToInt(rect.Height)) {}
  };

  // Pixels with more alpha than the threshold are solid.
  PixelMeshBuilder(const Engine::Bitmap& texture, uint8_t alphaThreshold);

  Engine::Vec3 Scale{1};      // one pixel's width and height, and the depth of the model
  bool ReuseVertices = true;  // side faces share the corners; without it every face has its own, and a shade
  bool GenerateUV = true;

  // Builds the model of a part of the picture; a part that reaches past an edge goes on at the opposite one. Replaces
  // the one before. It is centred half a pixel to the right of and above the origin.
  void BuildMesh(const PixelRect& part);

  Engine::MeshView View() const;       // valid until the next build
  void ToMesh(Engine::MeshPtr& mesh);  // main thread; a null one is made
  bool IsVisible(int x, int y) const;  // inside the part being built

 private:
  // A rectangle of solid pixels: equal runs in neighbouring rows. All bounds are inclusive.
  struct MeshStripe {
    int Left, Right, Bottom, Top;
    bool NeedToCoverTop, NeedToCoverBottom;
  };
  enum Corner { BottomLeft, TopLeft, TopRight, BottomRight };
  enum Side { Front, Back };
  struct FaceCorner {
    Corner At;
    Side On;
  };

  void CreateStripes();
  void Emit(const MeshStripe& stripe);
  void AddVertex(const MeshStripe& stripe, FaceCorner corner);
  void AddQuad(uint32_t a, uint32_t b, uint32_t c, uint32_t d);

  std::vector<bool> _mask;  // by x + y * width
  int _width, _height;
  PixelRect _part;
  Engine::Vec3 _offset{0};
  std::vector<MeshStripe> _stripes;
  std::vector<Engine::Vec3> _vertices;
  std::vector<Engine::Vec2> _uvs;
  std::vector<Engine::Rgba8> _colors;
  std::vector<uint32_t> _triangles;
};

}  // namespace Qel::Quarvo

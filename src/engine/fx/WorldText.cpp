#include "engine/fx/WorldText.h"

#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

namespace {

constexpr float PIXELS = 3.2f, BLOCK = 100;  // of a unit; units
constexpr float SMALLEST = 4;                // of a line

}  // namespace

void WorldText::OnCreate() {
  _mesh = Mesh::Create();
  _material = Material::Create("PlainTransparent");
  _renderer = Object().Add<MeshRenderer>(_mesh, std::vector<MaterialPtr>{_material});
}

void WorldText::SetTint(Rgba8 tint) { _renderer->SetTint(tint); }

void WorldText::SetText(std::string text, const TextStyle& style, Vec2 box) {
  _text = std::move(text);
  _style = style;
  _box = box;
  while (_style.Size > SMALLEST && MeasureText(*Font::Default(), _text, _style, box.x).y > box.y) --_style.Size;
  Write();
}

void WorldText::OnUpdate() {  // the letters may have moved within their picture
  if (_sheetVersion != Font::SheetVersion()) Write();
}

void WorldText::Write() {
  TextLayout layout;
  layout.Set(*Font::Default(), _text, _style, _box, PIXELS);
  _sheetVersion = Font::SheetVersion();
  _material->SetMainTexture(Font::Sheet());

  std::vector<Vec3> positions;
  std::vector<Rgba8> colors;
  std::vector<Vec2> uvs;
  std::vector<uint32_t> indices;
  for (const TextLayout::Quad& quad : layout.Quads) {
    const auto first = uint32_t(positions.size());
    for (const Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)}) {
      const Vec2 pixel(quad.Place.X + quad.Place.Width * corner.x + quad.Slant * corner.y,
                       quad.Place.Y + quad.Place.Height * corner.y);
      const Vec2 place = (pixel / PIXELS - _box / 2.0f) / BLOCK;
      positions.emplace_back(place.x, place.y, 0);
      colors.push_back(quad.Tint);
      uvs.emplace_back(quad.Uv.X + quad.Uv.Width * corner.x, quad.Uv.Y + quad.Uv.Height * corner.y);
    }
    for (uint32_t index : {0, 1, 2, 0, 2, 3}) indices.push_back(first + index);
  }
  MeshView view{.Positions = positions, .Colors = colors, .Uvs = uvs, .Submeshes = {}};
  view.Submeshes[0] = indices;
  _mesh->Upload(view);
}

}  // namespace Qel::Engine

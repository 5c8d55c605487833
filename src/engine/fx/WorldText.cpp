#include "engine/fx/WorldText.h"

#include <algorithm>
#include <memory>

#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

namespace {

constexpr float PIXELS = 3.2f, BLOCK = 100;  // texture pixels of a unit; units of a block
constexpr float SMALLEST = 4;                // units, height of a line
constexpr float PAGE = 64;                   // blocks on each side

}  // namespace

// All texts of a cube of the world, in one mesh.
class TextPage {
 public:
  explicit TextPage(Vec3 corner) : Corner(corner), _mesh(Mesh::Create()), _material(Material::Create("Lettering")) {
    _entry = DrawScene::Add({.Shape = _mesh, .Materials = {_material}, .World = Engine::Pose(corner, NO_ROTATION)});
  }
  ~TextPage() { DrawScene::Remove(_entry); }
  TextPage(const TextPage&) = delete;

  void Refresh() {
    IsStale = false;
    _positions.clear(), _colors.clear(), _uvs.clear(), _indices.clear();
    for (const WorldText* text : Texts) {
      const Transform& pose = text->Pose();
      for (const WorldText::Corner& corner : text->_corners) {
        _positions.push_back(pose.TransformPoint(corner.Place) - Corner);
        _uvs.push_back(corner.Uv);
        const auto mix = [](uint8_t a, uint8_t b) { return uint8_t(a * b / 255); };
        _colors.push_back({mix(corner.Tint.R, text->_tint.R), mix(corner.Tint.G, text->_tint.G),
                           mix(corner.Tint.B, text->_tint.B), text->_light});
      }
    }
    for (uint32_t first = 0; first < _positions.size(); first += 4)
      for (const uint32_t index : {0, 1, 2, 0, 2, 3}) _indices.push_back(first + index);
    MeshView view{.Positions = _positions, .Colors = _colors, .Uvs = _uvs, .Submeshes = {}};
    view.Submeshes[0] = _indices;
    _mesh->Upload(view);
    _material->SetMainTexture(Font::Sheet());
  }

  const Vec3 Corner;
  std::vector<WorldText*> Texts;
  bool IsStale = true;

 private:
  MeshPtr _mesh;
  MaterialPtr _material;
  DrawRef _entry;
  std::vector<Vec3> _positions;
  std::vector<Rgba8> _colors;
  std::vector<Vec2> _uvs;
  std::vector<uint32_t> _indices;
};

namespace {

std::vector<std::unique_ptr<TextPage>> pages;  // those that have texts

TextPage* PageAt(Vec3 place) {
  const Vec3 corner = glm::floor(place / PAGE) * PAGE;
  for (const auto& page : pages)
    if (page->Corner == corner) return page.get();
  return pages.emplace_back(std::make_unique<TextPage>(corner)).get();
}

}  // namespace

void WorldText::SetText(std::string text, const TextStyle& style, Vec2 box) {
  _text = std::move(text);
  _style = style;
  _box = box;
  while (_style.Size > SMALLEST && MeasureText(*Font::Default(), _text, _style, box.x).y > box.y) --_style.Size;
  Write();
}

void WorldText::SetTint(Rgba8 tint) {
  if (std::exchange(_tint, tint) != tint && _page) _page->IsStale = true;
}

void WorldText::SetLight(Vec2 light) {
  const Vec2 levels = glm::round(glm::clamp(light, 0.0f, 1.0f) * 15.0f);
  const auto packed = uint8_t(levels.x * 16 + levels.y);
  if (std::exchange(_light, packed) != packed && _page) _page->IsStale = true;
}

void WorldText::Write() {
  TextLayout layout;
  layout.Set(*Font::Default(), _text, _style, _box, PIXELS);
  _sheetVersion = Font::SheetVersion();
  _corners.clear();
  for (const TextLayout::Quad& quad : layout.Quads)
    for (const Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)}) {
      const Vec2 pixel(quad.Place.X + quad.Place.Width * corner.x + quad.Slant * corner.y,
                       quad.Place.Y + quad.Place.Height * corner.y);
      _corners.push_back({Vec3((pixel / PIXELS - _box / 2.0f) / BLOCK, 0),
                          quad.Tint,
                          {quad.Uv.X + quad.Uv.Width * corner.x, quad.Uv.Y + quad.Uv.Height * corner.y}});
    }
  if (_page) _page->IsStale = true;
}

void WorldText::OnLateUpdate() {
  if (_sheetVersion != Font::SheetVersion()) Write();  // the letters have moved within their picture
  if (!_page || _poseVersion != Pose().Version()) {
    _poseVersion = Pose().Version();
    if (TextPage* page = PageAt(Pose().Position()); page != _page) {
      Leave();
      _page = page;
      page->Texts.push_back(this);
    }
    _page->IsStale = true;
  }
  if (_page->IsStale) _page->Refresh();
}

void WorldText::OnDisable() { Leave(); }

void WorldText::Leave() {
  TextPage* page = std::exchange(_page, nullptr);
  if (!page) return;
  std::erase(page->Texts, this);
  page->IsStale = true;
  if (page->Texts.empty()) std::erase_if(pages, [&](const auto& other) { return other.get() == page; });
}

}  // namespace Qel::Engine

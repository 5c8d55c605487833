/*
 * Gathers texts that stand in the same cube of the world into pages, each of them one mesh and one
 * draw. In its late update a text lays out its letters when the words or the glyph sheet have
 * changed, and moves to another page when it has left its cube. Such changes only mark the page as
 * stale. Refresh, in the layout step, picks the pages to show and lets the stale ones among them
 * upload, so many changes in a frame cost one upload. A page lives as long as it has texts.
 */
#include "engine/fx/WorldText.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "engine/frame/FrameLoop.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

namespace {

constexpr float PIXELS = 3.2f, BLOCK = 100;  // texture pixels per unit; units per block
constexpr float SMALLEST = 4;                // units, height of a line
constexpr float PAGE = 64;                   // blocks on each side
constexpr size_t MOST_ON_PAGE = 32;          // texts; the whole mesh of a page is uploaded again when one changes
constexpr size_t MOST_PAGES = 64;            // the nearest are shown

}  // namespace

// Texts of a cube of the world, in one mesh.
class TextPage {
 public:
  explicit TextPage(Vec3 corner) : Corner(corner), _mesh(Mesh::Create()), _material(Material::Create("Lettering")) {
    _entry = DrawScene::Add({.Shape = _mesh, .Materials = {_material}, .World = Engine::Pose(corner, NO_ROTATION)});
  }
  ~TextPage() { DrawScene::Remove(_entry); }
  TextPage(const TextPage&) = delete;

  // Nothing of a page that is not shown lies in the device.
  void Show(bool isShown) {
    // Hiding throws the vertices away, so the page must be stale afterwards or it would come back
    // empty.
    if (!isShown) {
      if (_mesh->VertexCount() > 0) _mesh->Clear();
      IsStale = true;
    } else if (std::exchange(IsStale, false)) {
      Send();
    }
  }

  const Vec3 Corner;
  std::vector<WorldText*> Texts;
  bool IsStale = true;

 private:
  void Send() {
    _positions.clear(), _colors.clear(), _uvs.clear(), _indices.clear();
    for (const WorldText* text : Texts) {
      const Transform& pose = text->Pose();
      for (const TextLayout::Quad& quad : text->_letters)
        for (const Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)}) {
          const Vec2 pixel(quad.Place.X + quad.Place.Width * corner.x + quad.Slant * corner.y,
                           quad.Place.Y + quad.Place.Height * corner.y);
          const auto mix = [](uint8_t a, uint8_t b) { return uint8_t(a * b / 255); };
          // The fourth byte carries the packed light, not an alpha; that is why the tint's alpha
          // has no effect.
          _colors.push_back({mix(quad.Tint.R, text->_tint.R), mix(quad.Tint.G, text->_tint.G),
                             mix(quad.Tint.B, text->_tint.B), text->_light});
          // From pixels to units, then to blocks around the middle of the box: in a box 100 wide,
          // pixel 320 is unit 100 and lands 0.5 blocks beside the middle. The corner is taken off
          // because the draw entry already stands there.
          _positions.push_back(pose.TransformPoint(Vec3((pixel / PIXELS - text->_box / 2.0f) / BLOCK, 0)) - Corner);
          _uvs.push_back({quad.Uv.X + quad.Uv.Width * corner.x, quad.Uv.Y + quad.Uv.Height * corner.y});
        }
    }
    for (uint32_t first = 0; first < _positions.size(); first += 4)
      for (const uint32_t index : {0, 1, 2, 0, 2, 3}) _indices.push_back(first + index);
    MeshView view{.Positions = _positions, .Colors = _colors, .Uvs = _uvs, .Submeshes = {}};
    view.Submeshes[0] = _indices;
    _mesh->Upload(view);
    _material->SetMainTexture(Font::Sheet());
  }

  MeshPtr _mesh;
  MaterialPtr _material;
  DrawRef _entry;
  // What was sent last, whichever page it was: the room is used again.
  static inline std::vector<Vec3> _positions;
  static inline std::vector<Rgba8> _colors;
  static inline std::vector<Vec2> _uvs;
  static inline std::vector<uint32_t> _indices;
};

namespace {

// Held by pointer, so that a page keeps its address when Refresh reorders the list; texts point to
// their page.
std::vector<std::unique_ptr<TextPage>> pages;  // those that have texts

// Rounds down below zero too: x = -1 belongs to the cube that begins at -64, not to the one at 0.
Vec3 CornerOf(Vec3 place) { return glm::floor(place / PAGE) * PAGE; }

TextPage* PageWithRoom(Vec3 corner) {
  for (const auto& page : pages)
    if (page->Corner == corner && page->Texts.size() < MOST_ON_PAGE) return page.get();
  return pages.emplace_back(std::make_unique<TextPage>(corner)).get();
}

}  // namespace

void WorldText::SetText(std::string text, const TextStyle& style, Vec2 box) {
  _text = std::move(text);
  _style = style;
  _box = box;
  // Makes the next late update lay the text out again. The style was replaced as well, since Write
  // may have shrunk the old one.
  _sheetVersion = 0;
}

void WorldText::SetTint(Rgba8 tint) {
  if (std::exchange(_tint, tint) != tint && _page) _page->IsStale = true;
}

void WorldText::SetLight(Vec2 light) {
  const Vec2 levels = glm::round(glm::clamp(light, 0.0f, 1.0f) * 15.0f);
  // Light (1, 0.4) becomes levels 15 and 6, packed as 246. Changes too small to reach another
  // level cause no upload.
  const auto packed = uint8_t(levels.x * 16 + levels.y);
  if (std::exchange(_light, packed) != packed && _page) _page->IsStale = true;
}

void WorldText::Write() {
  const auto fits = [this] { return MeasureText(*Font::Default(), _text, _style, _box.x).y <= _box.y; };
  if (_style.Size > SMALLEST && !fits()) {
    float most = SMALLEST, tooLarge = _style.Size;
    while (tooLarge - most > 1) {
      _style.Size = std::floor((most + tooLarge) / 2);
      (fits() ? most : tooLarge) = _style.Size;
    }
    // The last size tried may have been too large. SMALLEST stays even if the text does not fit at
    // that size.
    _style.Size = most;
  }
  TextLayout layout;
  layout.Set(*Font::Default(), _text, _style, _box, PIXELS);
  _sheetVersion = Font::SheetVersion();
  _letters = layout.Quads;
  if (_page) _page->IsStale = true;
}

void WorldText::OnLateUpdate() {
  if (_sheetVersion != Font::SheetVersion()) Write();  // the text is new, or its glyphs have moved on the sheet
  if (!_page || _poseVersion != Pose().Version()) {
    _poseVersion = Pose().Version();
    if (const Vec3 corner = CornerOf(Pose().Position()); !_page || _page->Corner != corner) {
      Leave();
      _page = PageWithRoom(corner);
      _page->Texts.push_back(this);
    }
    _page->IsStale = true;
  }
}

void WorldText::OnDisable() { Leave(); }

void WorldText::Leave() {
  TextPage* page = std::exchange(_page, nullptr);
  if (!page) return;
  std::erase(page->Texts, this);
  page->IsStale = true;
  // This destroys the page and its draw entry. No empty page may stay, because Refresh looks at
  // the first text of each.
  if (page->Texts.empty()) std::erase_if(pages, [&](const auto& other) { return other.get() == page; });
}

// --- All of them

WorldTextStage::WorldTextStage(FrameLoop& frames)
    : _hook(frames.AddHook(Step::Layout, Delegate<>::Bind<&WorldTextStage::Refresh>())) {}

void WorldTextStage::Refresh() {
  const Ref<Camera> camera = Camera::Main();
  if (pages.size() > MOST_PAGES && camera) {
    const Vec3 eye = camera->Pose().Position();
    const auto distance = [eye](const auto& page) {
      return glm::distance(page->Texts.front()->Pose().Position(), eye);
    };
    // Brings the nearest 64 to the front in no particular order, which is cheaper than sorting.
    // Without a camera the list stays as it is and its first 64 are shown.
    std::ranges::nth_element(pages, pages.begin() + MOST_PAGES, {}, distance);
  }
  for (size_t i = 0; i < pages.size(); ++i) pages[i]->Show(i < MOST_PAGES);
}

}  // namespace Qel::Engine

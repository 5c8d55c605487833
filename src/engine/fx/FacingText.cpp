/*
 * Draws all enabled texts as one mesh of quads that face the camera. Enabled texts stand in a
 * shared list; once per frame the stage picks those before the camera, sorts them and writes their
 * corners into the mesh. Each text keeps its corners flat, in blocks around its own place, and
 * rebuilds them only after a change or when the glyph sheet has a new version. The setters
 * therefore just put the stored version to 0. The mesh and its material are made when the first
 * text is seen.
 */
#include "engine/fx/FacingText.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/frame/FrameLoop.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"

namespace Qel::Engine {

namespace {

constexpr float LINE = 12;      // height of a line in pixels of the game's font
constexpr float SHARPNESS = 4;  // texture pixels per pixel of that font: smooth letters need them
constexpr int AFTER_WATER = 3002;
constexpr float NEAREST = 0.1f;  // blocks before the camera
constexpr Vec2 MARGIN{4, 2};     // between text and board
constexpr float TIP = 3;         // height of the board's tip

std::vector<FacingText*> shownTexts;
FacingTextStage* stage = nullptr;

}  // namespace

void FacingText::SetText(std::string text, const TextStyle& style, float width) {
  _text = std::move(text);
  _style = style;
  // Size and alignment of the given style are overruled: the corners are worked out for lines of
  // this height, centred on the object.
  _style.Size = LINE;
  _style.Align = TextAlign::Center;
  _width = width;
  _sheetVersion = 0;
}

void FacingText::SetBoard(std::optional<Board> board) {
  _board = board;
  _sheetVersion = 0;
}

void FacingText::SetDot(float blocks) {
  _dot = blocks;
  _sheetVersion = 0;
}

void FacingText::OnEnable() { shownTexts.push_back(this); }
void FacingText::OnDisable() { std::erase(shownTexts, this); }

void FacingText::Write() {
  const Vec2 size = MeasureText(*Font::Default(), _text, _style, _width);
  TextLayout layout;
  // Laid out SHARPNESS times larger than the game's font, so the places of the quads are divided
  // by it again below.
  layout.Set(*Font::Default(), _text, _style, size, SHARPNESS);
  _sheetVersion = Font::SheetVersion();
  _corners.clear();
  // With a board, a text 40 wide begins at (-20, 5): 3 for the tip and 2 for the margin. The tip's
  // lowest row then stands at height 0, the object's place.
  const Vec2 begin(-size.x / 2, _board ? TIP + MARGIN.y : 0);  // pixels of the game's font
  // The slant moves only the two upper corners. Their order, round the quad from the lower left,
  // must fit the indices that the stage writes.
  const auto add = [&](Rect place, Rect uv, Rgba8 tint, float slant) {
    for (const Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)})
      _corners.push_back({(Vec2(place.X, place.Y) + corner * place.Size() + Vec2(slant * corner.y, 0)) * _dot,
                          Vec2(uv.X, uv.Y) + corner * uv.Size(), tint});
  };
  if (_board) {
    // Half a texel from the edge is the middle of the first texel. The plain quads have no extent
    // in the sheet, so all of their corners read this one spot.
    const float white = 0.5f / float(Font::Sheet()->Width());  // the corner of the sheet is white
    const Vec2 low = begin - MARGIN, board = size + 2.0f * MARGIN;
    const auto plain = [&](float x, float y, float width, float height, Rgba8 tint) {
      add({x, y, width, height}, {white, white, 0, 0}, tint, 0);
    };
    // Two crossed quads, one wider and one higher by a pixel on each side, give an edge without
    // corner pixels. Edge, fill and letters share one plane, so their order in the mesh decides
    // what covers what.
    plain(low.x - 1, low.y, board.x + 2, board.y, _board->Edge);
    plain(low.x, low.y - 1, board.x, board.y + 2, _board->Edge);
    plain(-3, low.y - 2, 5, 1, _board->Edge), plain(-2, low.y - 3, 3, 1, _board->Edge);
    plain(low.x, low.y, board.x, board.y, _board->Fill);
    plain(-2, low.y - 1, 3, 1, _board->Fill), plain(-1, low.y - 2, 1, 1, _board->Fill);
  }
  for (const TextLayout::Quad& quad : layout.Quads)
    add({begin.x + quad.Place.X / SHARPNESS, begin.y + quad.Place.Y / SHARPNESS, quad.Place.Width / SHARPNESS,
         quad.Place.Height / SHARPNESS},
        quad.Uv, quad.Tint, quad.Slant / SHARPNESS);
}

// --- All of them

struct FacingTextStage::State {
  MeshPtr Shape;
  MaterialPtr Surface;
  DrawRef Entry;
  std::vector<std::pair<float, FacingText*>> Seen;  // texts by distance
  std::vector<Vec3> Positions;
  std::vector<Rgba8> Colors;
  std::vector<Vec2> Uvs;
  std::vector<uint32_t> Indices;  // never shrinks: enough for the most letters drawn so far

  void Start() {
    Shape = Mesh::Create();
    Surface = Material::Create("PlainTransparent");
    Surface->SetRenderQueue(AFTER_WATER);
    Entry = DrawScene::Add({.Shape = Shape, .Materials = {Surface}});
  }

  void Look(const Camera& camera) {
    Seen.clear();
    const Vec3 eye = camera.Pose().Position(), ahead = camera.Pose().Forward();
    for (FacingText* text : shownTexts) {
      if (text->_text.empty() || !(camera.LayerMask >> text->Object().Layer & 1)) continue;
      const Vec3 way = text->Pose().Position() - eye;
      // Measured along the view, which also leaves out texts behind the camera. The sorting uses
      // the straight distance.
      if (glm::dot(way, ahead) > NEAREST) Seen.emplace_back(glm::length(way), text);
    }
    // Farthest first, because transparent letters must be blended over what lies behind them.
    std::ranges::sort(Seen, [](const auto& a, const auto& b) { return a.first > b.first; });
  }

  // Texts lie parallel to the picture: seen from the side they would be hard to read.
  void Write(const Quat& turn, const glm::dvec3& origin) {
    const Vec3 right = turn * EAST, up = turn * UP;
    Positions.clear(), Colors.clear(), Uvs.clear();
    Bounds box;
    for (const auto& [distance, text] : Seen) {
      if (text->_sheetVersion != Font::SheetVersion()) text->Write();
      // Subtracted in double and only then narrowed, so that letters far from the world's origin
      // keep their exact places.
      const Vec3 from(text->Pose().WorldOrigin() - origin);
      for (const FacingText::Corner& corner : text->_corners) {
        Positions.push_back(from + right * corner.Place.x + up * corner.Place.y);
        Uvs.push_back(corner.Uv);
        Colors.push_back(corner.Tint);
        // The first corner starts the box; including it in an empty one could stretch the box to
        // wherever that begins.
        Positions.size() == 1 ? void(box = {Positions.back(), Positions.back()}) : box.Include(Positions.back());
      }
    }
    // Continues after the quads that already have indices: 12 indices are 2 quads, so the next one
    // starts at corner 8.
    for (uint32_t first = uint32_t(Indices.size()) / 6 * 4; first < Positions.size(); first += 4)
      for (const uint32_t index : {0, 1, 2, 0, 2, 3}) Indices.push_back(first + index);
    MeshView view{.Positions = Positions, .Colors = Colors, .Uvs = Uvs, .Submeshes = {}, .Box = box};
    // Only the part for this frame's quads is drawn: 16 corners use the first 24 indices.
    view.Submeshes[0] = std::span(Indices).first(Positions.size() / 4 * 6);
    Shape->Upload(view);
  }
};

FacingTextStage::FacingTextStage(FrameLoop& frames)
    : _state(std::make_unique<State>()),
      _hook(frames.AddHook(Engine::Step::Layout, Delegate<>::Bind<&FacingTextStage::Step>(this))) {
  RegisterComponent<FacingText>("FacingText");
  stage = this;
}

FacingTextStage::~FacingTextStage() {
  Clear();
  stage = nullptr;
}

// Works on the one living stage, so one must exist.
void FacingTextStage::Prepare() { stage->Step(); }

// The emptied state has no mesh, so the next step that sees a text builds everything again.
void FacingTextStage::Clear() {
  DrawScene::Remove(_state->Entry);
  *_state = {};
}

void FacingTextStage::Step() {
  const Ref<Camera> camera = shownTexts.empty() ? Ref<Camera>() : Camera::Main();
  // Without a camera nothing counts as seen, and the entry is hidden below.
  camera ? _state->Look(*camera) : _state->Seen.clear();
  if (!_state->Seen.empty()) {
    if (!_state->Shape) _state->Start();
    // Whole blocks survive the narrowing to float up to 16'777'216; the fraction stays in the
    // corners.
    const glm::dvec3 origin = glm::round(camera->Pose().WorldOrigin());
    uint32_t version = 0;
    // If writing one text changes the sheet, those written before it hold outdated places in it,
    // so all are gone through again. The limit ends this when the letters never settle.
    for (int tries = 0; version != Font::SheetVersion() && tries < 3; ++tries) {  // a full sheet moves its letters
      version = Font::SheetVersion();
      _state->Write(camera->Pose().Rotation(), origin);
    }
    DrawScene::SetWorld(_state->Entry, Engine::Pose(Vec3(origin), NO_ROTATION));
    _state->Surface->SetMainTexture(Font::Sheet());
  }
  if (_state->Shape) DrawScene::SetVisible(_state->Entry, !_state->Seen.empty());
}

}  // namespace Qel::Engine

/*
 * Lays out the canvases, turns their visible objects into batches of triangles and paints these
 * over the picture. The constructor hooks State::LayOut to the layout step and State::Paint to the
 * overlay. LayOut sizes the outermost canvases to the screen and places the rectangles below them
 * from parent to child. Paint calls Prepare, which walks the layers with PaintTree; there the
 * visuals draw through a UiPainter, whose quads, nine-part pictures and text are appended to the
 * batches in State. All of this shares the one State behind `current`, and painting relies on the
 * positions and sizes that the last layout left.
 */
#include "engine/ui/UiSystem.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/frame/FrameLoop.h"
#include "engine/gfx/Graphics.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Device.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Internal.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/Mask.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Styles.h"

namespace Qel::Engine {
namespace {

// Parts come in fours or sixteens, so the fullest batch that is still added to holds 65516
// vertices. Sixteen more make 65532, whose highest index, 65531, still fits into uint16_t.
constexpr size_t MOST_VERTICES = 65520;  // of one batch: 16-bit indices, with room for one more picture in nine parts
// Added to the places on textures: which of a batch's pictures is meant, and after them the sheet of letters.
constexpr float NEXT_SHEET = 2, LETTERS = NEXT_SHEET * ScreenBatch::SHEETS;

const PropertyId LETTER_SHEET = Property("_Letters");

// Not an owner: it points at what UiSystem::_state holds, from the constructor until the
// destructor.
UiSystem::State* current = nullptr;

// Rectangles that don't meet give a width or height of 0 rather than a negative one. For 0 to 10
// and 20 to 30, low is 20 and high is 10, so the width is 0, and PaintTree skips what lies inside.
Rect Common(const Rect& a, const Rect& b) {
  Vec2 low(std::max(a.X, b.X), std::max(a.Y, b.Y));
  Vec2 high(std::min(a.Max().x, b.Max().x), std::min(a.Max().y, b.Max().y));
  return {low.x, low.y, std::max(high.x - low.x, 0.0f), std::max(high.y - low.y, 0.0f)};
}

}  // namespace

UiSystem::State& UiAccess::State() {
  if (!current) throw std::logic_error("There are no screens: nobody has made a UiSystem");
  return *current;
}

// `current` is set before the other steps, so UiAccess::State() answers from then on. A second
// system is refused before it can replace the first one's pointer.
UiSystem::UiSystem(FrameLoop& frames) : _state(std::make_unique<State>()) {
  if (current) throw std::logic_error("There is a UiSystem already");
  current = _state.get();
  StartFonts();
  RegisterWidgets();
  SetTemplateRewriter(Ui::Resolve);
  _state->Frames = frames.AddHook(Step::Layout, Delegate<>::Bind<&State::LayOut>(_state.get()));
  Graphics::Overlay.Add(Delegate<>::Bind<&State::Paint>(_state.get()));
  _state->Listen();
}

// The overlay holds a callback bound to the state, so it must be removed before the state is
// freed. With `current` cleared first, UiAccess::State() throws during the state's destruction
// instead of handing out a half-destroyed object. The fonts stop last, when the batches and
// materials of the state are gone.
UiSystem::~UiSystem() {
  Graphics::Overlay.Remove(Delegate<>::Bind<&State::Paint>(_state.get()));
  current = nullptr;
  _state.reset();
  StopFonts();
}

// Drops what belongs to the running game: presses, taps, the text source and the listeners of both
// events. Canvases and batches stay. Listen is called again because the input has forgotten the
// registration made in the constructor.
void UiSystem::Reset() {
  _state->Presses.clear();
  _state->LastTap = {};
  _state->Texts = nullptr;
  Ui::Clicked.Clear();
  Ui::Submitted.Clear();
  _state->Listen();
}

// --- Layout

Vec2 UiAccess::PreferredSize(RectNode& node, float width) {
  // The wish comes from the layout group if there is one, else from the largest visual in each
  // direction. A LayoutElement has the last word. Width 0 means that no width is given.
  Vec2 size(0);
  if (node._group) {
    size = node._group->PreferredSize(node, width);
  } else {
    for (Visual* visual : node._visuals) {
      Vec2 wanted = visual->PreferredSize(width);
      size = {std::max(size.x, wanted.x), std::max(size.y, wanted.y)};
    }
    // With no visuals, or with none that asks for anything, the node wishes to stay as large as it
    // was set.
    if (node._visuals.empty() || size == Vec2(0)) size = node._size;
    // Scroll views would like to show all of their content.
    const Ref<ScrollView> view = node._clips ? node.Object().Find<ScrollView>() : Ref<ScrollView>();
    const Ref<RectNode> content = view && view->IsVertical ? view->Content() : Ref<RectNode>();
    if (content) {
      const bool isStretched = content->_anchorMin.x != content->_anchorMax.x;
      // For stretched content _size.x is the difference from the view's width, not a width. With a
      // width of 300 and _size.x of -20 the height is asked for at 280.
      size.y = PreferredSize(*content, isStretched && width > 0 ? width + content->_size.x : content->_size.x).y;
    }
  }
  if (const LayoutElement* element = node._element) {
    // Index 0 is the width, 1 the height, and a negative value leaves that direction alone. The
    // minimum is applied after the preferred size and so wins over it: preferred 100 and minimum
    // 120 give 120.
    for (int i = 0; i < 2; ++i) {
      if (element->Preferred[i] >= 0) size[i] = element->Preferred[i];
      if (element->Minimum[i] >= 0) size[i] = std::max(size[i], element->Minimum[i]);
    }
  }
  return size;
}

// Sets _size.y so that the node gets the height it wishes for, up to MostHeight, and returns how
// far Place has to lower it. A group that keeps its height doesn't shrink again. The kept and the
// first height are recorded in the regular layout pass alone, so a RebuildNow in between leaves no
// trace in them.
float UiAccess::FitHeight(RectNode& node, const Rect& parent, Vec2 between) {
  LayoutGroup& group = *node._group;
  float height = std::min(PreferredSize(node, between.x + node._size.x).y, group.MostHeight);
  if (group.KeepsHeight) {
    height = std::max(height, group._keptHeight);
    if (State().IsLayingOut) {
      if (group._keptHeight <= 0) group._firstHeight = height;
      group._keptHeight = height;
    }
  }
  // _size.y is what comes on top of the distance between the anchors: a height of 300 with 200
  // between them gives 100.
  node._size.y = height - between.y;
  if (group._firstHeight <= 0) return 0;
  // Growth spreads around the pivot, so the part above it would push the top edge up. Sinking by
  // that part keeps the top where it was: with pivot 0.5, growing from 200 to 260 lifts the top by
  // 30, and the node sinks by 30. It sinks no further than the room left beneath it in the parent.
  // The inner max keeps the upper bound of clamp from falling below the lower one.
  const float below = parent.Height * node._anchorMin.y + node._position.y - height * node._pivot.y;
  return std::clamp((height - group._firstHeight) * (1 - node._pivot.y), 0.0f, std::max(below, 0.0f));
}

void UiAccess::Place(RectNode& node, const Rect& parent) {
  Vec2 between = (node._anchorMax - node._anchorMin) * parent.Size();
  float sunk = 0;
  if (const LayoutGroup* group = node._group; group && (group->FitsWidth || group->FitsHeight)) {
    // The width has to be settled before the height, because FitHeight asks for the height at the
    // width that _size.x gives.
    if (group->FitsWidth) node._size.x = PreferredSize(node, 0).x - between.x;
    if (group->FitsHeight) sunk = FitHeight(node, parent, between);
  }
  // A stretched node with _size.x of -40 in a parent 800 wide becomes 760 wide; with both anchors
  // in one point _size is the whole size.
  node._actualSize = between + node._size;
  Vec2 anchor = node._anchorMin + (node._anchorMax - node._anchorMin) * node._pivot;
  node.Pose().SetLocalPosition(Vec3(parent.Min() + anchor * parent.Size() + node._position - Vec2(0, sunk), 0));
  PlaceInside(node);
}

// The group arranges first, since what it sets on the children is read when they are placed
// afterwards. The shift moves the children and not the node itself. Inactive children and those
// without a RectNode are passed over with all that is below them.
void UiAccess::PlaceInside(RectNode& node) {
  if (node._group) node._group->Arrange(node);
  SceneObject& object = node.Object();
  Rect rect = node.LocalRect();
  rect.X += node._shift.x, rect.Y += node._shift.y;
  for (int i = 0; i < object.ChildCount(); ++i) {
    ObjectRef child = object.ChildAt(i);
    if (!child->IsActive()) continue;
    if (Ref<RectNode> inner = child->Find<RectNode>()) Place(*inner, rect);
  }
}

// A canvas inside another one with SortOrder 0 is painted as part of the outer tree. One with an
// order of its own is a separate layer, and PaintTree leaves it out when it meets it from outside.
bool UiAccess::IsLayer(const Canvas& canvas) {
  return canvas.SortOrder != 0 || !canvas.Object().Parent() || !canvas.Object().Parent()->FindAbove<Canvas>();
}

void UiAccess::LayOutCanvas(Canvas& canvas) {
  ObjectRef parent = canvas.Object().Parent();
  if (parent && parent->FindAbove<Canvas>()) return;  // laid out with the canvas above
  PixelSize size = Screen::Size();
  Vec2 pixels(size.Width, size.Height);
  RectNode& node = RectNode::Of(canvas.Object());
  node._actualSize = pixels / Ui::ScaleFactor();
  // Sizes inside are in units and the scale turns them into pixels. A screen of 2880 by 2160 has
  // the factor 2, so the canvas is 1440 by 1080 units. Moving it by its pivot puts its lower left
  // corner at 0, 0.
  node.Pose().SetLocal(Vec3(pixels * node._pivot, 0), NO_ROTATION, Vec3(Ui::ScaleFactor()));
  PlaceInside(node);
}

void UiSystem::State::LayOut() {
  // Missing parts were collected by ReportMissing since the last pass, so each screen gets one
  // line instead of one for each part.
  for (auto& [name, paths] : Missing) Log::Error("The screen " + name + " lacks " + paths);
  Missing.clear();
  IsLayingOut = true;
  // Counting by index goes on working if the list grows during the pass.
  for (size_t i = 0; i < Canvases.size(); ++i) UiAccess::LayOutCanvas(*Canvases[i]);
  IsLayingOut = false;
  Point();
}

// --- Drawing

const std::vector<Canvas*>& UiAccess::Layers() {
  // The list is kept in State to reuse its memory, so the reference holds its contents until the
  // next call.
  std::vector<Canvas*>& layers = State().Layers;
  layers.clear();
  for (Canvas* canvas : State().Canvases) {
    if (!IsLayer(*canvas)) continue;
    layers.push_back(canvas);
    // Sorts by insertion. The strict comparison leaves equal orders in the sequence of Canvases:
    // with orders 0, 5, 0 the third moves before the 5 but stays behind the first 0, and so is
    // painted over it.
    for (size_t i = layers.size() - 1; i > 0 && layers[i]->SortOrder < layers[i - 1]->SortOrder; --i)
      std::swap(layers[i], layers[i - 1]);
  }
  return layers;
}

// Paints a node's own visuals before its children, so children lie on top. Alpha is multiplied on
// the way down and the clip can only get smaller. `isTop` marks the canvas the walk began with;
// without it a layer with a SortOrder would skip itself.
void UiAccess::PaintTree(UiPainter& painter, const SceneObject& object, float alpha, std::optional<Rect> clip,
                         bool isTop) {
  if (!object.IsActiveInTree()) return;
  if (Ref<Canvas> canvas = object.Find<Canvas>(); canvas && canvas->IsEnabled()) {
    if (!isTop && canvas->SortOrder != 0) return;
    if (!canvas->Enabled) return;
    alpha *= canvas->Alpha;
  }
  if (alpha <= 0) return;
  if (Ref<RectNode> node = object.Find<RectNode>()) {
    painter.Begin(*node, alpha, clip);
    if (!node->_mask || node->_mask->ShowsPicture)
      for (Visual* visual : node->_visuals)
        if (visual->IsActive()) visual->Paint(painter);
    // The node's own clip is applied after its visuals were painted, so it cuts the children but
    // not the node's own picture.
    if (node->_clips) clip = clip ? Common(*clip, node->PixelRect()) : node->PixelRect();
    if (clip && (clip->Width <= 0 || clip->Height <= 0)) return;
    // A mask gives its children another material, which needs the letter sheet as well because
    // text is drawn with it. The former look must come back afterwards, or the siblings that
    // follow would be cut too.
    if (MaterialPtr cut = node->_mask ? node->_mask->Look(*node) : nullptr) {
      cut->Set(LETTER_SHEET, Font::Sheet());
      const MaterialPtr before = painter.SetLook(cut);
      for (int i = 0; i < object.ChildCount(); ++i) PaintTree(painter, *object.ChildAt(i), alpha, clip, false);
      painter.SetLook(before);
      return;
    }
  }
  for (int i = 0; i < object.ChildCount(); ++i) PaintTree(painter, *object.ChildAt(i), alpha, clip, false);
}

int UiSystem::State::Prepare() {
  if (!Look) Look = Material::Create("Ui");
  Look->Set(LETTER_SHEET, Font::Sheet());
  UiPainter painter(*this);
  for (Canvas* canvas : UiAccess::Layers()) {
    float alpha = 1;
    bool isShown = true;
    // The walk starts at the layer itself, so what the canvases above it say has to be gathered
    // here: two of alpha 0.5 leave 0.25, and one that is not Enabled hides the layer.
    for (ObjectRef above = canvas->Object().Parent(); above; above = above->Parent())
      if (Ref<Canvas> outer = above->Find<Canvas>()) {
        alpha *= outer->Alpha;
        isShown = isShown && outer->Enabled;
      }
    if (isShown) UiAccess::PaintTree(painter, canvas->Object(), alpha, {}, true);
  }
  return painter.Count();
}

void UiSystem::State::Paint() {
  const int count = Prepare();
  const PixelSize size = Screen::Size();
  // Batches beyond the count are leftovers of a fuller frame, kept for their memory, and must not
  // be painted.
  PaintScreen(std::span(Batches).first(static_cast<size_t>(count)), Vec2(size.Width, size.Height));
}

// Must come before a node's visuals draw, since ToPixels, Faded and the clip test in Batch work
// with what is set here. The first two columns of the basis are the node's directions to the right
// and up; without rotation each has one part that is 0.
void UiPainter::Begin(const RectNode& node, float alpha, const std::optional<Rect>& clip) {
  const glm::mat3& basis = node.Pose().WorldBasis();
  _origin = Vec2(node.Pose().Position());
  _right = Vec2(basis[0]);
  _up = Vec2(basis[1]);
  _isUpright = _right.y == 0 && _up.x == 0;
  _alpha = alpha;
  _clip = clip;
}

// Returns the former look, so that the caller can put it back.
MaterialPtr UiPainter::SetLook(MaterialPtr look) { return std::exchange(_look, std::move(look)); }

// Batch adds nothing to a blurred batch, so whatever is drawn next starts a new one and lies over
// the blur.
void UiPainter::Blur(const std::shared_ptr<BlurredPicture>& picture) { NewBatch().Blurred = picture; }

// Takes up a batch of an earlier frame if there is one, which is why each field is reset; clear()
// keeps the memory of the vectors. Growing Batches may move them, so a reference to a batch must
// not be used after the next call.
ScreenBatch& UiPainter::NewBatch() {
  if (_count == static_cast<int>(_state.Batches.size())) _state.Batches.emplace_back();
  ScreenBatch& batch = _state.Batches[_count++];
  batch.Look = nullptr;
  batch.Pictures = {};
  batch.Clip.reset();
  batch.Blurred = nullptr;
  batch.Vertices.clear();
  batch.Indices.clear();
  return batch;
}

// The usual material reads several pictures at once, and the letters with them; others only their own.
ScreenBatch& UiPainter::Batch(const TexturePtr& picture, const MaterialPtr& material, int& sheet) {
  const MaterialPtr& look = material ? material : _look;
  // Only the last batch may be extended: adding to an earlier one would put the new part beneath
  // things drawn since.
  if (_count > 0) {
    ScreenBatch& last = _state.Batches[_count - 1];
    if (!last.Blurred && last.Look == look && last.Clip == _clip && last.Vertices.size() < MOST_VERTICES) {
      // Parts without a picture use the letter sheet, which needs no slot, so a matching batch
      // will do whatever pictures it holds. `sheet` keeps the 0 that the callers set.
      if (!picture && !material) return last;
      // Takes the slot that holds the picture already, or else the first free one. If A is in slot
      // 0 and B in slot 1, asking for B gives sheet 1. With a material of its own there is one
      // slot, and it must hold the same picture.
      for (sheet = 0; sheet < (material ? 1 : ScreenBatch::SHEETS); ++sheet) {
        TexturePtr& taken = last.Pictures[size_t(sheet)];
        if (!taken && !material) taken = picture;
        if (taken == picture) return last;
      }
    }
  }
  sheet = 0;
  ScreenBatch& batch = NewBatch();
  batch.Look = look;
  batch.Pictures[0] = picture;
  batch.Clip = _clip;
  return batch;
}

// The four corners of a part and the two triangles between them. There is room for them.
static void Write(ScreenBatch& batch, size_t vertex, size_t index, const Vec2 (&corners)[4], const Rect& uv,
                  Rgba8 tint) {
  const Vec2 places[] = {uv.Min(), {uv.X, uv.Max().y}, uv.Max(), {uv.Max().x, uv.Y}};
  for (size_t i = 0; i < 4; ++i) batch.Vertices[vertex + i] = {corners[i], places[i], tint};
  // The corners run around the part, so 0, 1, 2 and 0, 2, 3 share the diagonal. At vertex 8 the
  // indices are 8, 9, 10, 8, 10, 11.
  for (size_t corner : {0, 1, 2, 0, 2, 3}) batch.Indices[index++] = uint16_t(vertex + corner);
}

void UiPainter::Add(ScreenBatch& batch, const Vec2 (&corners)[4], const Rect& uv, Rgba8 tint, int sheet) {
  const size_t vertex = batch.Vertices.size(), index = batch.Indices.size();
  batch.Vertices.resize(vertex + 4);
  batch.Indices.resize(index + 6);
  Write(batch, vertex, index, corners, {uv.X + NEXT_SHEET * float(sheet), uv.Y, uv.Width, uv.Height}, Faded(tint));
}

void UiPainter::Quad(const Rect& place, const Rect& uv, Rgba8 tint, const TexturePtr& texture,
                     const MaterialPtr& material) {
  const Vec2 corners[] = {ToPixels(place.Min()), ToPixels({place.X, place.Max().y}), ToPixels(place.Max()),
                          ToPixels({place.Max().x, place.Y})};
  int sheet = 0;
  ScreenBatch& batch = Batch(texture, material, sheet);
  if (texture || material) return Add(batch, corners, uv, tint, sheet);
  // All four corners read the same point inside the first texel of the letter sheet, so plain
  // areas can share a batch with text.
  const Rect white{LETTERS + 0.25f / Font::Sheet()->Width(), 0.25f / Font::Sheet()->Height(), 0, 0};
  Add(batch, corners, white, tint, sheet);
}

// The nine parts share a grid of 16 vertices instead of having 36 of their own. `x` and `y` are
// fractions of the place, `u` and `v` of the uv: with a width of 200, an x[1] of 0.1 puts the
// second column at 20.
void UiPainter::NineParts(const Rect& place, const float (&x)[4], const float (&y)[4], const Rect& uv,
                          const float (&u)[4], const float (&v)[4], Rgba8 tint, const TexturePtr& texture,
                          const MaterialPtr& material) {
  int sheet = 0;
  ScreenBatch& batch = Batch(texture, material, sheet);
  tint = Faded(tint);
  const size_t first = batch.Vertices.size(), begin = batch.Indices.size();
  const float left = uv.X + NEXT_SHEET * float(sheet);
  batch.Vertices.resize(first + 16);
  auto* vertex = &batch.Vertices[first];
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column) {
      const Vec2 corner = ToPixels({place.X + place.Width * x[column], place.Y + place.Height * y[row]});
      *vertex++ = {corner, {left + uv.Width * u[column], uv.Y + uv.Height * v[row]}, tint};
    }
  // A part begins at the vertex of its own row and column, and the next row is 4 further on. The
  // part in row 1, column 2 has the corners 6, 10, 11 and 7.
  batch.Indices.resize(begin + 9 * 6);
  auto* index = &batch.Indices[begin];
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
      for (int corner : {0, 4, 5, 0, 5, 1}) *index++ = uint16_t(first + size_t(row * 4 + column + corner));
}

void UiPainter::Text(const TextLayout& layout, const Rect& box) {
  const Vec2 corner = ToPixels(box.Min()), right = _right / _unit, up = _up / _unit;
  const auto at = [&](float x, float y) { return corner + right * x + up * y; };
  for (std::span<const TextLayout::Quad> left = layout.Quads; !left.empty();) {
    int sheet = 0;
    ScreenBatch& batch = Batch({}, {}, sheet);
    size_t vertex = batch.Vertices.size(), index = batch.Indices.size();
    // Rounded up, and Batch returns one with fewer than MOST_VERTICES, so at least one letter fits
    // and the loop moves on: at vertex 65516 the count is 7 / 4 = 1. Text that is too long for one
    // batch goes on in the next.
    const size_t count = std::min(left.size(), (MOST_VERTICES - vertex + 3) / 4);
    batch.Vertices.resize(vertex + count * 4);
    batch.Indices.resize(index + count * 6);
    for (const TextLayout::Quad& quad : left.first(count)) {
      const Rect& p = quad.Place;
      const Vec2 corners[] = {at(p.X, p.Y), at(p.X + quad.Slant, p.Max().y), at(p.Max().x + quad.Slant, p.Max().y),
                              at(p.Max().x, p.Y)};
      Write(batch, vertex, index, corners, {quad.Uv.X + LETTERS, quad.Uv.Y, quad.Uv.Width, quad.Uv.Height},
            Faded(quad.Tint));
      vertex += 4, index += 6;
    }
    left = left.subspan(count);
  }
}

namespace Ui {

// At least 1440 by 1080 units fit on the screen, whatever its shape: 1920 by 1080 gives 1, and
// 1080 by 1920 gives 0.75. The lower bound keeps divisions by the factor valid when the screen has
// no size.
float ScaleFactor() {
  PixelSize size = Screen::Size();
  return std::max(std::min(size.Height / 1080.0f, size.Width / 1440.0f), 1e-3f);
}

// In units, not pixels. A device that reports an empty area gets the whole screen.
Rect SafeArea() {
  float unit = ScaleFactor();
  Rect area = Device::Info().SafeArea;
  PixelSize size = Screen::Size();
  if (area.Width <= 0 || area.Height <= 0) area = {0, 0, float(size.Width), float(size.Height)};
  return {area.X / unit, area.Y / unit, area.Width / unit, area.Height / unit};
}

// Places the node and all below it at once, without waiting for the next pass. The parent's
// rectangle is taken as it stands, so the parent has to be laid out already.
void RebuildNow(RectNode& node) {
  ObjectRef parent = node.Object().Parent();
  Ref<RectNode> above = parent ? parent->Find<RectNode>() : Ref<RectNode>();
  if (above)
    UiAccess::Place(node, above->LocalRect());
  else if (Ref<Canvas> canvas = node.Object().Find<Canvas>())
    UiAccess::LayOutCanvas(*canvas);
}

void RebuildOpened(RectNode& node) {
  RebuildNow(node);
  for (const Ref<Control>& control : node.Object().FindAll<Control>(false))
    if (control) UiAccess::UpdateLate(*control);  // filling a list may remove others
}

int Prepare() {
  UiAccess::State().LayOut();
  return UiAccess::State().Prepare();
}

void RefreshTexts() { ++UiAccess::State().TextVersion; }
void SetTextSource(ITextSource* source) {
  UiAccess::State().Texts = source;
  RefreshTexts();
}
ITextSource* TextSource() { return UiAccess::State().Texts; }

}  // namespace Ui

// A direct path wins. Otherwise the first name is looked for at any depth, and the rest of the
// path below each match: for "Panel/Title" a Panel without a Title is passed over and the search
// goes on.
ObjectRef FindPart(const ObjectRef& root, std::string_view path) {
  if (!root) return {};
  if (ObjectRef exact = root->Child(path)) return exact;
  const size_t slash = std::min(path.find('/'), path.size());
  const std::string_view first = path.substr(0, slash);
  std::vector<ObjectRef> row{root};  // breadth-first search: the nearest match counts
  for (size_t i = 0; i < row.size(); ++i)
    for (int c = 0; c < row[i]->ChildCount(); ++c) {
      ObjectRef child = row[i]->ChildAt(c);
      // This may move the contents of `row`, which is why the loops go by index and `child` is
      // held separately.
      row.push_back(child);
      if (child->Name != first) continue;
      if (slash == path.size()) return child;
      if (ObjectRef found = FindPart(child, path.substr(slash + 1))) return found;
    }
  return {};
}

void ReportMissing(const ObjectRef& root, std::string_view path) {
  std::string& paths = UiAccess::State().Missing[root ? root->Name : "that was not made"];
  paths += (paths.empty() ? "" : ", ") + std::string(path);
}

}  // namespace Qel::Engine

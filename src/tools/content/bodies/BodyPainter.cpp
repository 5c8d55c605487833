/*
 * Turns a model of boxes into textures, a mesh and bones. Each box is unfolded into flat sides,
 * the boxes of one material are packed into one texture, and the recipes are painted into the
 * places found. Only then can the looks be painted, since they reuse the same layout, and the mesh
 * be built, since its texture coordinates need the final places and sizes. BodyPainter carries the
 * places and surfaces from step to step, and its Paint fixes the order.
 */
#include "tools/content/bodies/BodyPainter.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>
#include <set>
#include <stdexcept>

#include "tools/content/PictureBook.h"
#include "tools/content/Recipes.h"

namespace Qel::Quarvo {
namespace {

using Engine::BodyShape;
using Engine::Vec2;
using Engine::Vec3;

constexpr float BLOCKS = 1.0f / 16;
// The order is that of Unfolded::Sides and of the faces in AddBox; the index of a side means the
// same in all of them.
constexpr std::string_view SIDE_NAMES[] = {"front", "left", "back", "right", "top", "under"};

// In pixels. A width or height of 0 means that there is no such side, and painting and mesh both
// skip it.
struct Area {
  int X = 0, Y = 0, Width = 0, Height = 0;
};

// Whether a line of a look, "Trunk", "Leg*" or "Trunk.front", is for that box, or that side of it.
bool IsFor(std::string_view line, std::string_view box, std::string_view side = {}) {
  const size_t point = std::min(line.find('.'), line.size());
  // A line without a point gives an empty side here, so "Leg*" answers only to a question without
  // a side, and "Leg*.front" only to one for "front".
  if (line.substr(std::min(point + 1, line.size())) != side) return false;
  const std::string_view name = line.substr(0, point);
  return name.ends_with('*') ? box.starts_with(name.substr(0, name.size() - 1)) : name == box;
}

// Rounds up, but forgives a hundredth: 4.005 stays 4, while 4.2 becomes 5.
int Pixels(float length) { return std::max(int(std::ceil(length - 0.01f)), 0); }

struct Unfolded {  // a box laid out on its texture
  int Width = 0, Height = 0;
  Area Sides[6];  // empty for what a cut-out does not have
  int Surface = 0;
};

// Lays out the sides of a box: front, left, back and right stand in a row; the top lies above the front, the underside
// beside the top.
Unfolded Unfold(const ModelBox& box) {
  // A box that widens towards its top or front gets pixels for its widest edge: 4 wide with Top.x
  // of 1.5 takes 6. One that narrows keeps the pixels of its full size.
  const float wide = std::max(1.0f, std::max(box.Top.x, box.End.x));
  const int w = Pixels(box.Size.x * wide), h = Pixels(box.Size.y * std::max(1.0f, box.End.y)),
            d = Pixels(box.Size.z * std::max(1.0f, box.Top.y));
  Unfolded at;
  // A flat box has a single picture, stored under the side that AddBox will ask for: front, left
  // or top. The order of these tests must match the one there.
  if (box.Size.z == 0) {
    at = {w, h, {{0, 0, w, h}}};
  } else if (box.Size.x == 0) {
    at = {d, h, {{}, {0, 0, d, h}}};
  } else if (box.Size.y == 0) {
    at = {w, d, {{}, {}, {}, {}, {0, 0, w, d}}};
  } else {
    // With w 4, h 6 and d 2 the whole is 12 by 8: front at 0,2, left at 4,2, back at 6,2, right at
    // 10,2, top at 0,0 and underside at 4,0.
    at = {2 * (w + d),
          d + h,
          {{0, d, w, h}, {w, d, d, h}, {w + d, d, w, h}, {2 * w + d, d, d, h}, {0, 0, w, d}, {w, 0, w, d}}};
  }
  return at;
}

// Places the boxes of one surface in rows, the highest first.
Area Arrange(std::vector<Unfolded*> boxes) {
  // High boxes first waste less of each row. The sort is stable, so boxes of equal height keep the
  // order of the model and the layout does not change between runs.
  std::ranges::stable_sort(boxes, [](const Unfolded* a, const Unfolded* b) { return a->Height > b->Height; });
  // The width of 1 << 20 marks that nothing has been chosen yet; the first width that fits is then
  // taken whatever its area.
  Area best{0, 0, 1 << 20, 1 << 10};
  std::vector<std::pair<int, int>> places;
  for (int width : {16, 32, 64, 128, 256}) {
    int x = 0, y = 0, row = 0;
    bool fits = true;
    std::vector<std::pair<int, int>> tried;
    for (const Unfolded* box : boxes) {
      fits &= box->Width <= width;
      if (x + box->Width > width) x = 0, y += row, row = 0;
      tried.emplace_back(x, y);
      x += box->Width;
      row = std::max(row, box->Height);
    }
    // At least one pixel high, so that a surface without boxes of its own still gets a texture, of
    // 16 by 1.
    const int height = std::max(y + row, 1);
    // Only a smaller area replaces the best, so the narrower texture wins a tie: two boxes of 16
    // by 8 stay at 16 by 16 and do not go to 32 by 8.
    if (!fits || (long(width) * height >= long(best.Width) * best.Height && best.Width < 1 << 20)) continue;
    best = {0, 0, width, height};
    places = std::move(tried);
  }
  // The sides were laid out from 0,0 of their box and now move to their place in the texture. The
  // pointers lead to the caller's boxes, and their sorted order is that of the places.
  for (size_t i = 0; i < boxes.size(); ++i)
    for (Area& side : boxes[i]->Sides) side.X += places[i].first, side.Y += places[i].second;
  return best;
}

// Works for one model and one call of Paint, which moves the result out. It keeps references, so
// model and book must outlive it.
class BodyPainter {
 public:
  BodyPainter(const Model& model, PictureBook& book) : _model(model), _book(book) {}

  PaintedBody Paint() {
    ChooseSurfaces();
    for (const ModelBox& box : _model.Boxes) {
      Unfolded& at = _places.emplace_back(Unfold(box));
      at.Surface = _surfaceOf[size_t(box.Piece)];
    }
    // Surfaces of one material share the texture that the first of them lays out.
    for (size_t surface = 0; surface < _surfaces.size(); ++surface) {
      // A surface that repeats an earlier material gets an empty texture for now, which keeps the
      // indices of textures and surfaces equal.
      const int layout = LayoutOf(int(surface));
      std::vector<Unfolded*> boxes;
      // Copies take no room of their own. The pointers stay valid because _places has stopped
      // growing.
      for (size_t i = 0; i < _places.size(); ++i)
        if (LayoutOf(_places[i].Surface) == int(surface) && _model.Boxes[i].Original < 0) boxes.push_back(&_places[i]);
      const Area whole = layout == int(surface) ? Arrange(std::move(boxes)) : Area();
      _body.Textures.emplace_back(whole.Width, whole.Height);
      _body.Shape.Surfaces.push_back({_surfaces[surface], {}, {}});
    }
    // After the packing, so that the final place is taken over, together with the surface of the
    // original. Going upwards, a copy of an earlier copy finds that one already filled in.
    for (size_t i = 0; i < _places.size(); ++i)
      if (const int original = _model.Boxes[i].Original; original >= 0) _places[i] = _places[size_t(original)];
    for (size_t i = 0; i < _places.size(); ++i)
      PaintBox(i, _body.Textures[size_t(LayoutOf(_places[i].Surface))], nullptr);
    // Goes over the whole first texture, and before the next step, so that surfaces which share it
    // get the change too.
    if (!_model.Change.empty())
      _body.Textures[0] = Quarvo::Paint(_book, _model.Name, _model.Change, std::move(_body.Textures[0]));
    // Fills the empty textures with that of their material. AddBox divides by the size of the
    // texture of its own surface, which must not be 0.
    for (size_t surface = 0; surface < _surfaces.size(); ++surface)
      _body.Textures[surface] = _body.Textures[size_t(LayoutOf(int(surface)))];
    for (const ModelLook& look : _model.Looks) PaintLook(look);
    AddBones();
    for (size_t i = 0; i < _places.size(); ++i) AddBox(i);
    return std::move(_body);
  }

 private:
  void ChooseSurfaces() {
    _surfaces.push_back(std::string(_model.Option("surface", "Models/" + _model.Name)));
    for (const ModelPiece& piece : _model.Pieces) {
      // The index is taken before the name is added: the first piece with a surface of its own
      // gets 1, and pieces without one stay on 0.
      _surfaceOf.push_back(piece.Surface.empty() ? 0 : int(_surfaces.size()));
      if (!piece.Surface.empty()) _surfaces.push_back(piece.Surface);
      _body.Shape.Pieces.push_back({piece.Name, piece.IsShown, _surfaceOf.back()});
    }
  }
  // Gives the first surface of the same material, or the surface itself: for the materials A, B, B
  // surface 2 leads to 1.
  int LayoutOf(int surface) const {
    return int(std::ranges::find(_surfaces, _surfaces[size_t(surface)]) - _surfaces.begin());
  }

  Pixmap PaintSide(const Area& at, const std::string& name, const std::string& recipe) {
    // No recipe leaves the side as a new Pixmap is.
    if (recipe.find_first_not_of(' ') == recipe.npos) return Pixmap(at.Width, at.Height);
    try {
      return Quarvo::Paint(_book, name, recipe, Pixmap(at.Width, at.Height));
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(_model.File + ".box, " + name + ": " + error.what());
    }
  }

  // Paints one box. The paints of `look` go over those of the model.
  void PaintBox(size_t index, Pixmap& texture, const ModelLook* look) {
    const ModelBox& box = _model.Boxes[index];
    // Its pixels are those of the original, which paints them.
    if (box.Original >= 0) return;
    if (look && std::ranges::find(look->Hidden, box.Name) != look->Hidden.end()) return;
    for (int side = 0; side < 6; ++side) {
      const Area& at = _places[index].Sides[side];
      if (at.Width == 0 || at.Height == 0) continue;
      std::string recipe = box.Paint, own;
      for (const auto& [where, more] : box.Sides)
        if (int(where) == side) own += (own.empty() ? "" : " | ") + more;
      if (look)
        for (const auto& [name, paint] : look->Paints) {
          // A line for the whole box replaces the paint of the model and drops what was set for
          // single sides, so order counts: "Leg*.front" works after "Leg*" but is lost before it.
          // "sides" means the four upright ones.
          if (IsFor(name, box.Name)) recipe = paint, own.clear();
          if (IsFor(name, box.Name, SIDE_NAMES[side]) || (side < 4 && IsFor(name, box.Name, "sides"))) own = paint;
        }
      if (!own.empty()) recipe += (recipe.empty() ? "" : " | ") + own;
      const Pixmap painted = PaintSide(at, _model.Name + "." + box.Name + "." + std::string(SIDE_NAMES[side]), recipe);
      for (int y = 0; y < at.Height; ++y)
        for (int x = 0; x < at.Width; ++x) texture.At(at.X + x, at.Y + y) = painted.At(x, y);
    }
  }

  void PaintLook(const ModelLook& look) {
    const auto known = std::ranges::find(_surfaces, look.Surface);
    if (!look.Surface.empty() && known == _surfaces.end())
      throw std::runtime_error(_model.File + ".box, " + look.Path + ": there is no surface " + look.Surface);
    const int surface = look.Surface.empty() ? 0 : int(known - _surfaces.begin());
    // A line that matches no box at all is an error, so that a misspelt name does not go
    // unnoticed.
    for (const auto& [name, paint] : look.Paints)
      if (const std::string_view box = std::string_view(name).substr(0, name.find('.'));
          std::ranges::none_of(_model.Boxes, [&](const ModelBox& each) { return IsFor(box, each.Name); }))
        throw std::runtime_error(_model.File + ".box, " + look.Path + ": there is no box " + name);
    // Starts afresh at the size of the surface it replaces, so the mesh fits it unchanged. Nothing
    // is kept from the finished texture: the recipes are run again, and the Change of the model is
    // not applied.
    Pixmap texture(_body.Textures[size_t(surface)].Width, _body.Textures[size_t(surface)].Height);
    for (size_t i = 0; i < _places.size(); ++i)
      if (LayoutOf(_places[i].Surface) == LayoutOf(surface)) PaintBox(i, texture, &look);
    if (look.Change.find_first_not_of(' ') != look.Change.npos)
      texture = Quarvo::Paint(_book, look.Path, look.Change, std::move(texture));
    // One for each look of the model and in the same order; the sheets pair the two lists by
    // index.
    _body.Looks.emplace_back(look.Path, std::move(texture));
  }

  void AddBones() {
    for (const ModelBone& from : _model.Bones) {
      Engine::BodyBone& bone = _body.Shape.Bones.emplace_back();
      bone.Name = from.Name;
      bone.Node = from.Node;
      bone.IsTurnedByCode = from.IsTurned;
      bone.Parent = from.Parent;
      bone.Position = from.At * BLOCKS;
      bone.Rotation = Engine::FromEuler(from.Turn);
      bone.YoungScale = from.Young;
    }
    // Posing writes into arrays of MAX_BONES places, so a larger skeleton must not get through.
    if (_model.Bones.size() > Engine::MAX_BONES) throw std::runtime_error(_model.Name + " has too many bones");
    if (_model.Pieces.size() > Engine::MAX_PIECES) throw std::runtime_error(_model.Name + " has too many pieces");
  }

  void AddBox(size_t index) {
    const ModelBox& box = _model.Boxes[index];
    const Unfolded& place = _places[index];
    // Such a box has been painted and can lend its place to copies, but it adds nothing to the
    // mesh.
    if (box.IsLeftOut) return;
    const Engine::Quat turn = Engine::FromEuler(box.Turn);
    // The place of a corner; x, y and z are -1 or 1. The box stands on its underside, and turns about the middle of
    // that.
    auto corner = [&](Vec3 to) {
      const bool isTop = to.y > 0, isFront = to.z > 0;
      Vec3 at = to * box.Size * 0.5f;
      if (isFront) at.x *= box.End.x, at.y *= box.End.y;
      // Top.y scales the depth, not the height. A box of 4, 6, 2 with Top.x of 0.5 has its upper
      // corners 1 from the middle instead of 2.
      if (isTop) at.x = at.x * box.Top.x + box.Lean.x, at.z = at.z * box.Top.y + box.Lean.y;
      // Lifts the box from its middle onto its underside before the turn, which makes that the
      // pivot.
      at.y += box.Size.y / 2;
      return (box.At + turn * at) * BLOCKS;
    };
    // Of each side: outwards, right and up, as seen by somebody who looks at it.
    static constexpr Vec3 FACES[6][3] = {{{0, 0, 1}, {-1, 0, 0}, {0, 1, 0}}, {{-1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
                                         {{0, 0, -1}, {1, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
                                         {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},  {{0, -1, 0}, {-1, 0, 0}, {0, 0, 1}}};
    BodyShape::Surface& surface = _body.Shape.Surfaces[size_t(place.Surface)];
    const Pixmap& texture = _body.Textures[size_t(place.Surface)];
    // Adds one side of the box with the picture of a possibly different side, which is how flat
    // and mirrored boxes share pixels.
    auto add = [&](int side, int picture, bool isFlipped) {
      const Area& at = place.Sides[picture];
      if (at.Width == 0 || at.Height == 0) return;
      const auto& [out, right, up] = FACES[side];
      auto ends = [&](float x, float y) { return corner(out + right * (x * 2 - 1) + up * (y * 2 - 1)); };
      const Vec3 corners[2][2] = {{ends(0, 0), ends(0, 1)}, {ends(1, 0), ends(1, 1)}};
      // The picture of a side that narrows would have a kink between its two triangles: it is cut into stripes.
      auto stripes = [](float a, float b) {
        // Four stripes if one edge is under 0.8 of the other and the longer is over a quarter of a
        // block: 0.5 against 0.25 is cut, 0.5 against 0.45 is not.
        return std::min(a, b) < 0.8f * std::max(a, b) && std::max(a, b) > 4 * BLOCKS ? 4 : 1;
      };
      // Left and right edges that differ cut the side across; lower and upper edges that differ
      // cut it in height.
      const int across =
          stripes(glm::length(corners[0][1] - corners[0][0]), glm::length(corners[1][1] - corners[1][0]));
      const int high = stripes(glm::length(corners[1][0] - corners[0][0]), glm::length(corners[1][1] - corners[0][1]));
      for (int i = 0; i < across * high; ++i) {
        const uint32_t first = uint32_t(surface.Vertices.size());
        // Clockwise for somebody who looks at the side; the triangles below rely on this order.
        for (Vec2 end : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)}) {
          const Vec2 share = (end + Vec2(float(i % across), float(i / across))) / Vec2(float(across), float(high));
          constexpr float INSET = 0.02f;  // so that rounding never reads a neighbour
          const float u = isFlipped ? 1 - share.x : share.x;
          const float x = float(at.X) + INSET + u * (float(at.Width) - 2 * INSET);
          // Rows of pixels count downwards but shares upwards, so a share of 0 is the last row of
          // the area.
          const float y = float(at.Y + at.Height) - INSET - share.y * (float(at.Height) - 2 * INSET);
          // Blends between the four corners, so neighbouring stripes meet exactly.
          const Vec3 left = corners[0][0] + (corners[0][1] - corners[0][0]) * share.y;
          const Vec3 rightSide = corners[1][0] + (corners[1][1] - corners[1][0]) * share.y;
          surface.Vertices.push_back({.Position = left + (rightSide - left) * share.x,
                                      .Uv = {x / float(texture.Width), 1 - y / float(texture.Height)},
                                      .Bone = uint8_t(box.Bone),
                                      .Piece = uint8_t(box.Piece),
                                      .Glow = uint8_t(box.IsGlowing ? 255 : 0)});
        }
        for (uint32_t index : {0, 1, 2, 0, 2, 3}) surface.Indices.push_back(first + index);
      }
    };
    // One picture serves both faces. The one behind is flipped the other way, so that each pixel
    // lies at the same spot from both sides.
    if (box.IsFlat()) {
      const int side = box.Size.z == 0 ? 0 : box.Size.x == 0 ? 1 : 4;
      constexpr int BEHIND[] = {2, 3, 0, 1, 5, 4};
      add(side, side, box.IsMirrored);
      add(BEHIND[side], side, !box.IsMirrored);
      return;
    }
    // A mirrored box swaps the pictures of left and right and flips all six, so a copy can be the
    // mirror image of its original without pixels of its own.
    constexpr int TWINS[] = {0, 3, 2, 1, 4, 5};
    for (int side = 0; side < 6; ++side) add(side, box.IsMirrored ? TWINS[side] : side, box.IsMirrored);
  }

  const Model& _model;
  PictureBook& _book;
  PaintedBody _body;
  std::vector<std::string> _surfaces;  // materials
  std::vector<int> _surfaceOf;         // by piece
  std::vector<Unfolded> _places;       // by box
};

}  // namespace

PaintedBody PaintBody(const Model& model, PictureBook& book) { return BodyPainter(model, book).Paint(); }

}  // namespace Qel::Quarvo

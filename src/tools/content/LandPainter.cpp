/*
 * Paints a view of generated land into a picture without a graphics card. Painter makes the
 * columns of terrain around the eye, lights them, turns their sections into meshes and fills the
 * triangles pixel by pixel against a depth buffer. The sky comes first, then solid triangles as
 * they arise, then the translucent ones from far to near. Columns and their light are kept for the
 * whole painting, as neighbours need them again. PaintLand runs all this; PlaceInView does the
 * same projection for a single point, so the two must agree.
 */
#include "tools/content/LandPainter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <stdexcept>

#include <glm/geometric.hpp>

#include "blocks/BlockTraitsTable.h"
#include "blocks/looks/GameMeshTables.h"
#include "engine/base/Maths.h"
#include "native/Light.h"
#include "native/Mesher.h"
#include "native/Terrain.h"
#include "tools/content/PictureBook.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo {
namespace {

using Engine::Color;
using Engine::Rgba8;
using Engine::Vec2;
using Engine::Vec3;
using Native::SubmeshID;

constexpr Color HORIZON{0.98f, 0.88f, 0.78f}, ZENITH{0.38f, 0.62f, 0.95f}, WATER{0, 0.352f, 0.784f};
constexpr Color DARK_HORIZON{0.14f, 0.14f, 0.26f}, DARK_ZENITH{0.03f, 0.04f, 0.1f}, MOONSHINE{0.55f, 0.65f, 1};
constexpr float NEAR = 0.1f, HALF_VIEW = 0.62f;  // half of the picture's height at distance 1

// Rounds a sine or cosine: fine differences between machines must not show.
float Steady(double value) { return float(std::round(value * 4096) / 4096); }

struct Corner {
  Vec3 Place;  // right, up and ahead of the eye
  Vec2 Uv;
  float Light, Sky;  // of lamps, of the sky
};
// The palette number holds for the whole triangle and is taken from its first corner, unlike
// light, which is blended between corners.
struct Triangle {
  std::array<Corner, 3> Corners;
  SubmeshID Submesh;
  uint8_t Palette;
};

// Serves for one picture: Paint moves the result out, and TellCells has something to tell only
// after it.
class Painter {
 public:
  Painter(PictureBook& book, const TileAtlas& tiles, const LandView& view)
      : _book(book),
        _tiles(tiles),
        _view(view),
        _tables(MakeMeshTables(tiles.Cells(), tiles.Wides())),
        _land({.Seed = view.Seed}),
        _far(float(view.Distance * 16)),
        _picture(view.Width, view.Height),
        _depth(size_t(view.Width * view.Height), 1e9f) {
    // Yaw 0 looks along +z with +x to the right; yaw 90 looks along +x with -z to the right. A
    // positive pitch looks down. The three axes are perpendicular and of length 1 except for the
    // rounding, so Seen can use plain dot products.
    const double yaw = view.Yaw * 0.017453292519943295, pitch = view.Pitch * 0.017453292519943295;
    const float sine = Steady(std::sin(yaw)), cosine = Steady(std::cos(yaw));
    const float down = Steady(std::sin(pitch)), level = Steady(std::cos(pitch));
    _right = {cosine, 0, -sine};
    _ahead = {sine * level, -down, cosine * level};
    _up = {sine * down, level, cosine * down};
  }

  Pixmap Paint() {
    if (!IsEyeUnderSky()) throw std::runtime_error("The eye of this view is not under the open sky");
    PaintSky();
    // Rounding down rather than towards zero matters west and north of the origin: x -5 belongs to
    // column -1, not 0.
    const int x = int(std::floor(_view.X / 16)), z = int(std::floor(_view.Z / 16));
    for (int dx = -_view.Distance; dx <= _view.Distance; ++dx)
      for (int dz = -_view.Distance; dz <= _view.Distance; ++dz)
        if (IsInView(x + dx, z + dz)) PaintColumn(x + dx, z + dz);
    // Triangles that let light through come last, from the farthest on.
    std::ranges::stable_sort(_clear, std::greater(), [](const Triangle& t) {
      return t.Corners[0].Place.z + t.Corners[1].Place.z + t.Corners[2].Place.z;
    });
    // These triangles blend with what is already in the picture, so all solid ones must be drawn
    // by now. The sort is stable, so triangles at equal distance keep their order and the picture
    // comes out the same each time.
    for (const Triangle& triangle : _clear) Draw(triangle);
    return std::move(_picture);
  }

  void TellCells(std::set<int>& cells) const {
    for (size_t i = 0; i < _isSeen.size(); ++i)
      if (_isSeen[i]) cells.insert(int(i));
  }

 private:
  Vec3 Seen(Vec3 world) const {
    const Vec3 d = world - Vec3(_view.X, _view.Y, _view.Z);
    return {glm::dot(d, _right), glm::dot(d, _up), glm::dot(d, _ahead)};
  }

  // --- The sky

  Color SkyTowards(Vec3 direction) const {
    // Directions at or below the horizon give 0, and the zenith colour is reached at a y of about
    // 0.45. The last factor eases the change: half way up, 0.5 * 1.5 = 0.75 of the zenith colour
    // is in.
    const float height = std::clamp(direction.y * 2.2f, 0.0f, 1.0f);
    return Engine::Lerp(Engine::Lerp(DARK_HORIZON, HORIZON, _view.Daylight),
                        Engine::Lerp(DARK_ZENITH, ZENITH, _view.Daylight), height * (2 - height));
  }

  // Slabs of cloud, four blocks thick; the sky repeats after 128 of them.
  bool IsCloud(float x, float z) const {
    const Pixmap& map = _book.Find("clouds");
    return map.At(int(std::floor(x / 12)), int(std::floor(z / 12))).A > 0;
  }
  // Follows the ray from the lower to the upper plane of the clouds in 13 samples and stops at the
  // first hit. A hit at step 0 is the underside and gets a darker shade; later ones are sides.
  // Flat and falling rays are left out, which also keeps the division from growing without bound.
  // Clouds hold full strength up to a distance of 360 and are gone at 1260.
  void AddClouds(Vec3 direction, Color& color) const {
    constexpr float BOTTOM = 132, TOP = 137;
    if (direction.y < 0.02f) return;
    const float from = (BOTTOM - _view.Y) / direction.y, to = (TOP - _view.Y) / direction.y;
    for (int step = 0; step <= 12; ++step) {
      const float t = from + (to - from) * float(step) / 12;
      if (!IsCloud(_view.X + direction.x * t, _view.Z + direction.z * t)) continue;
      Color white = step == 0 ? Color{0.86f, 0.9f, 0.96f} : Color{0.98f, 0.98f, 1};
      white = Engine::Lerp(DARK_HORIZON, white, _view.Daylight);
      color = Engine::Lerp(color, white, 0.85f * std::clamp(1.4f - from / 900, 0.0f, 1.0f));
      return;
    }
  }
  void PaintSky() {
    for (int y = 0; y < _view.Height; ++y)
      for (int x = 0; x < _view.Width; ++x) {
        const Vec3 direction = glm::normalize(DirectionOf(x, y));
        Color color = SkyTowards(direction);
        AddClouds(direction, color);
        _picture.At(x, y) = color.ToRgba8();
      }
  }
  // Undoes the projection in Draw: a pixel's centre becomes a direction whose part along _ahead is
  // 1. Both use HALF_VIEW and the picture's height in the same way, or the fog would not match the
  // sky behind it. The result is not normalized.
  Vec3 DirectionOf(int x, int y) const {
    const float scale = 2 * HALF_VIEW / float(_view.Height);
    return _ahead + _right * ((float(x) + 0.5f - float(_view.Width) / 2) * scale) +
           _up * ((float(_view.Height) / 2 - float(y) - 0.5f) * scale);
  }

  // --- The land

  bool IsInView(int column, int row) const {
    // A rough test on the middle of the column at eye height. The margins allow for its extent, as
    // its corners lie about 11.3 blocks from the middle, and for ground that pitch brings into
    // view.
    const Vec3 middle = Seen({float(column * 16 + 8), _view.Y, float(row * 16 + 8)});
    const float half = HALF_VIEW * float(_view.Width) / float(_view.Height);
    return middle.z > -24 && std::abs(middle.x) < half * std::max(middle.z, 0.0f) + 40 &&
           glm::length(middle) < _far + 12;
  }

  // Makes a column on first use and puts the view's own blocks on top of the terrain, before any
  // light is worked out. The columns live behind pointers, so references and neighbourhoods stay
  // valid while the map grows.
  const Native::ColumnSections& CellsOf(int x, int z) {
    auto& column = _columns[{x, z}];
    if (!column) {
      column = std::make_unique<Native::ColumnSections>();
      column->Cells = _land.Provide(KitloCore::DimensionType::Upper, x * 16, z * 16).Cells;
      for (const LandBlocks& blocks : _view.Blocks) Build(blocks, x * 16, z * 16, *column);
    }
    return *column;
  }
  static void Build(const LandBlocks& blocks, int left, int low, Native::ColumnSections& column) {
    // Cuts the box down to the 16 by 16 blocks of this column, so a box may span several columns.
    // Later boxes overwrite earlier ones.
    for (int x = std::max(blocks.From.x, left); x <= std::min(blocks.To.x, left + 15); ++x)
      for (int z = std::max(blocks.From.z, low); z <= std::min(blocks.To.z, low + 15); ++z)
        for (int y = blocks.From.y; y <= blocks.To.y; ++y) {
          // The index runs through the whole column: bits from 12 up choose the section, the lower
          // 12 the cell within it. Index 4100 is cell 4 of section 1.
          const int cell = Native::CellIndex(x - left, y, z - low);
          column.Cells[size_t(cell >> 12)].Writable()[cell & 4095] = BlockData(blocks.Id, blocks.Variant);
        }
  }
  Native::ColumnNeighbourhood Around(int x, int z, bool isLit) {
    Native::ColumnNeighbourhood around;
    for (int dz = -1; dz <= 1; ++dz)
      for (int dx = -1; dx <= 1; ++dx) {
        if (isLit) LightUp(x + dx, z + dz);
        around.At(dx, dz) = &CellsOf(x + dx, z + dz);
      }
    return around;
  }
  // Light depends on the blocks of the eight neighbours but not on their light. Asking Around for
  // lit columns here would make each column wait for its neighbours and recurse without end.
  void LightUp(int x, int z) {
    if (CellsOf(x, z).HasLight()) return;
    const Native::ColumnNeighbourhood around = Around(x, z, false);
    FirstLight(around, Traits(), {}, _columns[{x, z}]->Light);
  }

  // When the land of a seed changes, a view that was chosen once may come to lie inside a mountain.
  bool IsEyeUnderSky() {
    const int x = int(std::lround(_view.X)), y = int(std::lround(_view.Y)), z = int(std::lround(_view.Z));
    // Above the world the sky is open, below it is not: y > 0 gives both answers here.
    if (y < 0 || y >= Native::COLUMN_HEIGHT) return y > 0;
    // Shift and mask also work for negative places: x -1 gives column -1 and cell 15.
    LightUp(x >> 4, z >> 4);
    return CellsOf(x >> 4, z >> 4).LightAt(Native::CellIndex(x & 15, y, z & 15)).SkyLight() == 15;
  }

  void PaintColumn(int x, int z) {
    const Native::ColumnNeighbourhood around = Around(x, z, true);
    for (int section = 0; section < Native::SECTIONS; ++section) {
      MeshSection({.Columns = around, .Section = section}, *_tables, nullptr, _mesh);
      // Blocks are centred on whole coordinates, so a section's mesh begins half a block lower on
      // each axis. In the mesh colours, red carries the palette number, green the light of lamps
      // and blue that of the sky.
      const Vec3 corner(float(x * 16) - 0.5f, float(section * 16) - 0.5f, float(z * 16) - 0.5f);
      for (size_t submesh = 0; submesh < _mesh.Indices.size(); ++submesh) {
        const auto& indices = _mesh.Indices[submesh];
        for (size_t i = 0; i + 2 < indices.size(); i += 3) {
          Triangle triangle{.Submesh = SubmeshID(submesh), .Palette = _mesh.Colors[indices[i]].R};
          for (size_t k = 0; k < 3; ++k) {
            const uint32_t at = indices[i + k];
            const Native::MeshPosition& p = _mesh.Positions[at];
            const Native::MeshColor& light = _mesh.Colors[at];
            triangle.Corners[k] = {Seen(corner + Vec3(p.X, p.Y, p.Z)), Vec2(_mesh.Uvs[at].U, _mesh.Uvs[at].V),
                                   float(light.G) / 255, float(light.B) / 255};
          }
          if (IsClear(triangle.Submesh))
            Cut(triangle, [this](const Triangle& part) { _clear.push_back(part); });
          else
            Cut(triangle, [this](const Triangle& part) { Draw(part); });
        }
      }
    }
  }

  static bool IsClear(SubmeshID submesh) {
    return submesh == SubmeshID::Transparent || submesh == SubmeshID::GreedyTransparent || submesh == SubmeshID::Water;
  }

  // Cuts off the part of a triangle that lies behind the eye.
  template <class F>
  static void Cut(const Triangle& whole, F use) {
    // One plane cuts a triangle to nothing, three or four corners, hence the room for four. Edges
    // that cross it get a new corner: from z -0.3 to 0.7, t is 0.4 / 1.0 = 0.4. Without the cut,
    // Draw would divide by zero or by negative distances and mirror what lies behind the eye.
    std::array<Corner, 4> kept;
    size_t count = 0;
    for (size_t i = 0; i < 3; ++i) {
      const Corner &a = whole.Corners[i], &b = whole.Corners[(i + 1) % 3];
      if (a.Place.z >= NEAR) kept[count++] = a;
      if ((a.Place.z >= NEAR) != (b.Place.z >= NEAR)) {
        const float t = (NEAR - a.Place.z) / (b.Place.z - a.Place.z);
        kept[count++] = {a.Place + (b.Place - a.Place) * t, a.Uv + (b.Uv - a.Uv) * t, a.Light + (b.Light - a.Light) * t,
                         a.Sky + (b.Sky - a.Sky) * t};
      }
    }
    // Splits the rest as a fan around the first corner: three corners give one triangle, four give
    // two, none gives none.
    for (size_t i = 2; i < count; ++i) {
      Triangle part = whole;
      part.Corners = {kept[0], kept[i - 1], kept[i]};
      use(part);
    }
  }

  void Draw(const Triangle& triangle) {
    const float scale = float(_view.Height) / (2 * HALF_VIEW);
    std::array<Vec2, 3> p;
    for (size_t i = 0; i < 3; ++i) {
      const Vec3& place = triangle.Corners[i].Place;
      p[i] = {float(_view.Width) / 2 + place.x / place.z * scale, float(_view.Height) / 2 - place.y / place.z * scale};
    }
    // Twice the signed area on the picture. Triangles seen from behind or edge-on are dropped
    // here, which also keeps sharesAt from dividing by zero.
    const float area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[1].y - p[0].y) * (p[2].x - p[0].x);
    if (area <= 0) return;
    auto bounds = [&](float a, float b, float c, int size) {
      auto [low, high] = std::minmax({a, b, c});
      return std::pair(int(std::clamp(low, 0.0f, float(size))), int(std::clamp(high + 1, 0.0f, float(size))));
    };
    const auto [left, right] = bounds(p[0].x, p[1].x, p[2].x, _view.Width);
    const auto [top, bottom] = bounds(p[0].y, p[1].y, p[2].y, _view.Height);
    std::array<float, 3> nearness;
    // Along a flat triangle, 1 / distance changes evenly across the picture, whereas texture
    // places and light do not. They are therefore weighted with it and divided by the sum again;
    // plain shares would bend textures on surfaces that run away from the eye.
    for (size_t i = 0; i < 3; ++i) nearness[i] = 1 / triangle.Corners[i].Place.z;
    // The shares that the three corners have in a pixel.
    auto sharesAt = [&](float x, float y) {
      std::array<float, 3> shares;
      for (size_t i = 0; i < 3; ++i) {
        const Vec2 &a = p[(i + 1) % 3], &b = p[(i + 2) % 3];
        shares[i] = ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x)) / area;
      }
      return shares;
    };
    auto uvAt = [&](const std::array<float, 3>& shares) {
      Vec2 uv(0);
      float sum = 0;
      for (size_t i = 0; i < 3; ++i)
        uv += triangle.Corners[i].Uv * (shares[i] * nearness[i]), sum += shares[i] * nearness[i];
      return uv / sum;
    };
    for (int y = top; y < bottom; ++y)
      for (int x = left; x < right; ++x) {
        const float px = float(x) + 0.5f, py = float(y) + 0.5f;
        const std::array<float, 3> shares = sharesAt(px, py);
        if (shares[0] < 0 || shares[1] < 0 || shares[2] < 0) continue;
        const float distance = 1 / (shares[0] * nearness[0] + shares[1] * nearness[1] + shares[2] * nearness[2]);
        float& depth = _depth[size_t(y * _view.Width + x)];
        if (distance >= depth) continue;
        // The texture places of the next pixel to the right and below show how much of the texture
        // one pixel covers, from which Look picks its level.
        const Vec2 uv = uvAt(shares), across = uvAt(sharesAt(px + 1, py)) - uv, along = uvAt(sharesAt(px, py + 1)) - uv;
        const Rgba8 texel = Look(triangle.Submesh, uv, std::max(glm::length(across), glm::length(along)));
        const bool isClear = IsClear(triangle.Submesh);
        // Solid surfaces have holes where the texel is less than half opaque; translucent ones
        // skip only empty texels, and leaves are drawn whole. Skipping before depth is written
        // lets things behind a hole show through.
        if (texel.A < (isClear ? 1 : 128) && !IsLeaves(triangle.Submesh)) continue;
        float lamps = 0, sky = 0;
        for (size_t i = 0; i < 3; ++i) {
          lamps += triangle.Corners[i].Light * shares[i] * nearness[i] * distance;
          sky += triangle.Corners[i].Sky * shares[i] * nearness[i] * distance;
        }
        Color color = Color(Rgba8{texel.R, texel.G, texel.B, 255}) * TintOf(triangle);
        const Color shine = Engine::Lerp(MOONSHINE, Engine::WHITE, _view.Daylight);
        // At night 18 percent of the sky's light remains, tinted as moonshine. Each channel then
        // takes the stronger of lamp and sky rather than their sum, so lit places do not grow too
        // bright.
        sky *= 0.18f + 0.82f * _view.Daylight;
        color = {color.R * std::max(lamps, sky * shine.R), color.G * std::max(lamps, sky * shine.G),
                 color.B * std::max(lamps, sky * shine.B)};
        const Vec3 direction = glm::normalize(DirectionOf(x, y));
        // The depth is measured straight ahead; dividing by the cosine gives the real distance, so
        // fog is equally thick in all directions. It begins at 35 percent of the range and is
        // complete at 95, which hides the edge of the land. At 65 percent it is half: 0.5 * 0.5 *
        // (3 - 1) = 0.5.
        const float far = distance / glm::dot(direction, _ahead) / _far;
        const float fog = std::clamp((far - 0.35f) / 0.6f, 0.0f, 1.0f);
        color = Engine::Lerp(color, SkyTowards(direction), fog * fog * (3 - 2 * fog));
        Rgba8& pixel = _picture.At(x, y);
        // Translucent surfaces leave the depth alone, so that others can still be blended over
        // them.
        if (isClear)
          color = Engine::Lerp(Color(pixel), color, float(texel.A) / 255);
        else
          depth = distance;
        color.A = 1;
        pixel = color.ToRgba8();
      }
  }

  static bool IsLeaves(SubmeshID submesh) { return submesh == SubmeshID::Leaves || submesh == SubmeshID::GreedyLeaves; }

  // Palette 0 means no dye; otherwise the lower four bits choose the colour, so 16 stands for dye
  // 0.
  Color TintOf(const Triangle& triangle) const {
    if (triangle.Submesh == SubmeshID::Water) return WATER;
    return triangle.Palette == 0 ? Engine::WHITE : Color(_book.Colors().Dye(triangle.Palette & 15));
  }

  // The colour of a triangle at `uv`. `step` says how far apart neighbouring pixels lie.
  Rgba8 Look(SubmeshID submesh, Vec2 uv, float step) {
    if (submesh == SubmeshID::Water || submesh == SubmeshID::Lava) {
      const Pixmap& sheet = _book.Find(submesh == SubmeshID::Water ? "water" : "lava");
      return sheet.At(int(uv.x * float(sheet.Width)), sheet.Height - 1 - int(uv.y * float(sheet.Height)));
    }
    // Depends on the greedy submeshes lying side by side in the enum. Their coordinates count
    // repeated tiles and are brought back into the atlas here; the step shrinks from tiles to
    // atlas widths accordingly.
    const bool isGreedy = submesh >= SubmeshID::GreedyOpaque && submesh <= SubmeshID::GreedyLeaves;
    if (isGreedy) {
      const Native::MeshUv place = Native::RepeatedUv({uv.x, uv.y});
      uv = {place.U, place.V};
      step /= float(TileAtlas::CELLS);
    }
    const std::vector<Pixmap>& levels = _tiles.Levels();
    size_t level = 0;
    // Goes one level down for each halving, until a pixel covers at most 1.5 texels: 6 becomes 3,
    // then 1.5, which is level 2. Texture places count from the bottom and rows of a Pixmap from
    // the top, hence the flipped y below.
    for (float texels = step * float(levels[0].Width); texels > 1.5f && level + 1 < levels.size(); texels /= 2) ++level;
    const Pixmap& sheet = levels[level];
    // Notes the cell by row and column from the bottom left. The remainder keeps a place on the
    // outermost edge within the array.
    _isSeen[size_t(int(uv.y * TileAtlas::CELLS) * TileAtlas::CELLS + int(uv.x * TileAtlas::CELLS)) % _isSeen.size()] =
        true;
    return sheet.At(int(uv.x * float(sheet.Width)), sheet.Height - 1 - int(uv.y * float(sheet.Height)));
  }

  PictureBook& _book;
  const TileAtlas& _tiles;
  const LandView _view;
  const std::unique_ptr<Native::MeshTables> _tables;
  const Native::Terrain _land;
  const float _far;
  Vec3 _right, _up, _ahead;
  std::map<std::pair<int, int>, std::unique_ptr<Native::ColumnSections>> _columns;
  Native::MeshBuffers _mesh;
  Pixmap _picture;
  std::vector<float> _depth;
  std::array<bool, TileAtlas::CELLS * TileAtlas::CELLS> _isSeen{};
  std::vector<Triangle> _clear;
};

}  // namespace

// Follows the projection of Painter, with angles that are not rounded. The distance is held at
// NEAR or more, so a point behind the eye gives finite numbers but no meaningful place. The last
// value is the number of pixels per block at that distance.
SeenPlace PlaceInView(const LandView& view, Vec3 world) {
  const float yaw = view.Yaw * Engine::DEGREES_TO_RADIANS, pitch = view.Pitch * Engine::DEGREES_TO_RADIANS;
  const Vec3 d = world - Vec3(view.X, view.Y, view.Z);
  const float ahead = d.x * std::sin(yaw) + d.z * std::cos(yaw), right = d.x * std::cos(yaw) - d.z * std::sin(yaw);
  const float away = ahead * std::cos(pitch) - d.y * std::sin(pitch),
              up = ahead * std::sin(pitch) + d.y * std::cos(pitch);
  const float scale = float(view.Height) / (2 * HALF_VIEW) / std::max(away, NEAR);
  return {float(view.Width) / 2 + right * scale, float(view.Height) / 2 - up * scale, scale};
}

// `cells` may be null. Found cells are added to what the set already holds, so several views can
// share one set.
Pixmap PaintLand(PictureBook& book, const TileAtlas& tiles, const LandView& view, std::set<int>* cells) {
  Painter painter(book, tiles, view);
  Pixmap land = painter.Paint();
  if (cells) painter.TellCells(*cells);
  return land;
}

}  // namespace Qel::Quarvo

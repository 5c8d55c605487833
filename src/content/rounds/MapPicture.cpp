/*
 * Paints a map by following rays from an eye to the blocks. DrawMapPicture builds the columns,
 * places the eye and sends four rays through each point. The Tracer walks a ray through the cells,
 * asks the faces of the blocks it meets for a colour, and sends a second ray towards the sun to
 * find shade. Far things fade into the sky. The Tracer keeps pointers into the columns and looks
 * it is given, so both must outlive it.
 */
#include "content/rounds/MapPicture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "blocks/looks/GameMeshTables.h"
#include "engine/assets/Resources.h"
#include "engine/base/Maths.h"
#include "helpers/values/ColorExtra.h"
#include "native/mesh/Shapes.h"

namespace Qel::Quarvo {

namespace {

using Engine::Rgba8;
using Engine::Vec3;

const Vec3 SUN = Engine::Normalize({-0.5f, 0.8f, 0.3f});
constexpr Vec3 SKY_HIGH{0.36f, 0.58f, 0.95f}, SKY_LOW{0.74f, 0.85f, 1}, WATER{0.16f, 0.42f, 0.78f};
constexpr float FARTHEST = 230, FOG = 110;  // blocks

// Made once, at the first call. If the file cannot be decoded, each of the 32 by 32 tiles is a
// single grey texel, so pictures still come out.
const Engine::Bitmap& Atlas() {
  static const Engine::Bitmap atlas = [] {
    const auto file = Engine::Resources::ReadFile("Art/Ulbran/MaterialTextures/Blocks.png");
    return Engine::Bitmap::Decode(file).value_or(Engine::Bitmap(32, 32, {128, 128, 128, 255}));
  }();
  return atlas;
}

class Tracer {
 public:
  Tracer(const MapColumns& columns, const BlockLooks& looks) : _tables(looks.Tables), _atlas(looks.Atlas) {
    for (const auto& [place, column] : columns) _low = {std::min(_low.x, place.Pos.x), std::min(_low.z, place.Pos.z)};
    for (const auto& [place, column] : columns)
      _width = std::max(_width, ((place.Pos.x - _low.x) >> 4) + 1),
      _depth = std::max(_depth, ((place.Pos.z - _low.z) >> 4) + 1);
    _columns.resize(size_t(_width * _depth));
    for (const auto& [place, column] : columns)
      _columns[size_t(((place.Pos.z - _low.z) >> 4) * _width + ((place.Pos.x - _low.x) >> 4))] = &column.Cells;
  }

  Vec3 ColourOf(Vec3 from, Vec3 way) {
    // The sky is 35 per cent on its way to SKY_HIGH at the horizon and all the way there from
    // about way.y = 0.41 up.
    const Vec3 sky = SKY_LOW + (SKY_HIGH - SKY_LOW) * std::clamp(way.y * 1.6f + 0.35f, 0.0f, 1.0f);
    Hit hit;
    if (!Walk(from, way, FARTHEST, hit)) return sky;
    // Fog starts at 110 blocks, is half at 170 and full at 230, so the last blocks in sight take
    // the colour of the sky.
    const float fog = std::clamp((hit.Way - FOG) / (FARTHEST - FOG), 0.0f, 1.0f);
    return hit.Colour * (Brightness(from + way * (hit.Way - 0.01f), hit.Side) * (1 - fog)) + sky * fog;
  }

 private:
  struct Hit {
    float Way = 0;
    Vec3 Colour;
    KitloCore::Direction Side = KitloCore::Direction::Up;
  };
  using Faces = std::vector<Native::ShapeFace>;

  BlockData At(int x, int y, int z) const {
    const int column = (x - _low.x) >> 4, row = (z - _low.z) >> 4;
    if (unsigned(column) >= unsigned(_width) || unsigned(row) >= unsigned(_depth) || unsigned(y) >= 128) return {};
    const ColumnCells* cells = _columns[size_t(row * _width + column)];
    return cells ? (*cells)[size_t(y >> 4)][Native::CellIndex(x & 15, y, z & 15) & 4095] : BlockData();
  }

  // Keeps shapes in 1024 slots, chosen by the top ten bits of the product. A block that lands on a
  // taken slot replaces what was there, so the result holds only until the next call.
  const Faces& FacesOf(BlockData block) {
    const uint64_t key = block.Bits();
    auto& [known, faces] = _faces[size_t(key * 0x9E3779B97F4A7C15u >> 54)];
    if (known != key) known = key, faces.clear(), Native::BuildShape(block, nullptr, _tables, faces);
    return faces;
  }

  // Follows a ray from cell to cell, to the first face of a block that is not clear there.
  bool Walk(Vec3 from, Vec3 way, float farthest, Hit& hit) {
    int cell[3] = {int(std::floor(from.x)), int(std::floor(from.y)), int(std::floor(from.z))}, step[3];
    float next[3], each[3];
    const float start[3] = {from.x, from.y, from.z}, along[3] = {way.x, way.y, way.z};
    // next[i] is the way along the ray to the next border on this axis, each[i] the way from
    // border to border. From 2.25 with way.x = 0.5 that is 0.75 * 2 = 1.5, then 2 more each time.
    // `way` must have length 1 for these to be blocks.
    for (int i = 0; i < 3; ++i) {
      step[i] = along[i] < 0 ? -1 : 1;
      each[i] = along[i] == 0 ? std::numeric_limits<float>::max() : std::abs(1 / along[i]);
      const float rest = along[i] < 0 ? start[i] - float(cell[i]) : float(cell[i] + 1) - start[i];
      next[i] = along[i] == 0 ? std::numeric_limits<float>::max() : rest * each[i];
    }
    for (float gone = 0; gone < farthest;) {
      const BlockData block = At(cell[0], cell[1], cell[2]);
      if (block.ItemId() != ItemId::Air) {
        const Vec3 inside = from - Vec3(float(cell[0]), float(cell[1]), float(cell[2]));
        if (Strikes(block, inside, way, hit)) return true;
      }
      const int axis = next[0] < next[1] ? (next[0] < next[2] ? 0 : 2) : (next[1] < next[2] ? 1 : 2);
      gone = next[axis], next[axis] += each[axis], cell[axis] += step[axis];
      // A ray above or below the map goes on only while it heads back towards it, so an eye may
      // stand higher than the world.
      if (cell[1] < 0 ? way.y <= 0 : cell[1] > 127 && way.y >= 0) return false;
    }
    return false;
  }

  bool Strikes(BlockData block, Vec3 from, Vec3 way, Hit& hit) {
    float nearest = std::numeric_limits<float>::max();
    for (const Native::ShapeFace& face : FacesOf(block)) {
      const auto point = [&](int i) {
        return Vec3(face.Corners[size_t(i)].X, face.Corners[size_t(i)].Y, face.Corners[size_t(i)].Z);
      };
      const Vec3 corner = point(0), first = point(1) - corner, last = point(3) - corner;
      const Vec3 normal = Engine::Cross(first, last);
      const float slope = Engine::Dot(normal, way);
      if (slope == 0) continue;
      const float far = Engine::Dot(normal, corner - from) / slope;
      // Drops faces behind the start or all but touching it, and those no nearer than a hit
      // already found.
      if (far <= 0.0005f || far >= nearest) continue;
      const Vec3 place = from + way * far - corner;
      // s and t tell how far the place lies along the two edges from corner 0, which holds for
      // edges at right angles. Outside 0 to 1 the ray misses the face.
      const float s = Engine::Dot(place, first) / Engine::Dot(first, first),
                  t = Engine::Dot(place, last) / Engine::Dot(last, last);
      if (s < 0 || s > 1 || t < 0 || t > 1) continue;
      Vec3 colour = WATER;
      if (face.Submesh != SubmeshID::Water) {
        const auto uv = [&](float Native::MeshUv::*part) {
          return face.Uvs[0].*part + s * (face.Uvs[1].*part - face.Uvs[0].*part) +
                 t * (face.Uvs[3].*part - face.Uvs[0].*part);
        };
        const Native::TileCell tile = _tables.Tiles[face.Tile][size_t(face.TileSide) % 6];
        const int size = _atlas.Width() / 32;
        const auto at = [&](float part) { return std::clamp(int(part * float(size)), 0, size - 1); };
        const Rgba8 texel =
            _atlas.At(tile.Column * size + at(uv(&Native::MeshUv::U)), tile.Row * size + at(uv(&Native::MeshUv::V)));
        // Clear texels count as no hit, so the ray goes on to what lies behind.
        if (texel.A < 100) continue;
        colour = Vec3(texel.R, texel.G, texel.B) / 255.0f;
        if (face.Palette > 0 && face.Palette < ColorExtra::ColorMap.size()) {
          const Rgba8 dye = ColorExtra::ColorMap[face.Palette];
          colour = colour * Vec3(dye.R, dye.G, dye.B) / 255.0f;
        }
      }
      nearest = far, hit = {far, colour, face.Side};
    }
    return nearest < std::numeric_limits<float>::max();
  }

  float Brightness(Vec3 place, KitloCore::Direction side) {
    using enum KitloCore::Direction;
    const float open = side == Up ? 1 : side == Down ? 0.5f : side == East || side == West ? 0.8f : 0.68f;
    constexpr float REACH = 40, SHADE = 0.62f;
    Hit ignored;
    // Something within 40 blocks towards the sun darkens a face: an east side in shade gets 0.8 *
    // 0.62, about 0.5.
    return Walk(place, SUN, REACH, ignored) ? open * SHADE : open;
  }

  const Native::MeshTables& _tables;
  const Engine::Bitmap& _atlas;
  Vector2i _low{std::numeric_limits<int>::max(), std::numeric_limits<int>::max()};
  int _width = 0, _depth = 0;
  std::vector<const ColumnCells*> _columns;
  std::vector<std::pair<uint64_t, Faces>> _faces{1024};
};

}  // namespace

BlockLooks GameBlockLooks() { return {GameMeshTables(), Atlas()}; }

Engine::Bitmap DrawMapPicture(const RoundMap& map, int width, int height, const BlockLooks& looks) {
  constexpr int FINE = 2;  // samples along each side of a point
  const MapColumns columns = MakeMapColumns(map);
  Vec3 middle(float(map.Columns * 8), 0, float(map.Columns * 8));
  if (!map.Draw) {
    // A map without Draw is looked at around its spawn point, at the height of the ground there.
    const Chunk2i place(map.Spawn.x & ~15, map.Spawn.z & ~15, DimensionType::Upper);
    const int ground = columns.at(place).Maps.Height[size_t(Native::PlaneIndex(map.Spawn.x & 15, map.Spawn.z & 15))];
    middle = {float(map.Spawn.x), float(ground), float(map.Spawn.z)};
  }
  const Vec3 eye = middle + map.Eye, aim = middle + map.Aim;
  Tracer tracer(columns, looks);
  // The eye must not look straight up or down, where this product has no length.
  const Vec3 ahead = Engine::Normalize(aim - eye), right = Engine::Normalize(Engine::Cross({0, 1, 0}, ahead)),
             up = Engine::Cross(ahead, right);
  // Only the height sets the zoom: it spans 0.825 at a distance of 1, about 45 degrees. Row 0 gets
  // the lowest rays.
  const float zoom = 0.825f / float(height * FINE);
  Engine::Bitmap picture(width, height, {0, 0, 0, 255});
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      Vec3 sum{0, 0, 0};
      for (int i = 0; i < FINE * FINE; ++i) {
        const float across = (float(x * FINE + i % FINE) - float(width * FINE) / 2 + 0.5f) * zoom,
                    high = (float(y * FINE + i / FINE) - float(height * FINE) / 2 + 0.5f) * zoom;
        sum = sum + tracer.ColourOf(eye, Engine::Normalize(ahead + right * across + up * high));
      }
      const auto value = [](float part) { return uint8_t(std::clamp(part * 255 / (FINE * FINE), 0.0f, 255.0f)); };
      picture.Set(x, y, {value(sum.x), value(sum.y), value(sum.z), 255});
    }
  return picture;
}

}  // namespace Qel::Quarvo

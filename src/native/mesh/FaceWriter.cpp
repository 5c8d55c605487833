// Faces become triangles.
#include <bit>
#include <cmath>
#include <cstring>

#include "native/Wide.h"
#include "native/mesh/SectionMesher.h"

namespace Qel::Native {
namespace {

// Compares the two kinds of light separately: 0xA3 and 0x47 give 0xA7.
uint8_t Brighter(uint8_t a, uint8_t b) { return uint8_t(std::max(a & 0xF0, b & 0xF0) | std::max(a & 15, b & 15)); }

using I4 = int32_t __attribute__((vector_size(16)));
using F4 = float __attribute__((vector_size(16)));

// The four corners of a face that is about to be written.
struct Corners {
  // Point into the buffers, so they are good only until those grow again. Space for further faces
  // must be asked for in advance or with a new Corners.
  MeshPosition* Positions;
  MeshColor* Colors;
  MeshUv* Uvs;
  uint32_t First;

  // Four corners per face are added to the three lists at once, which keeps them equally long.
  // First is the number that indices use for the first new corner.
  Corners(MeshBuffers& out, size_t faces) : First(uint32_t(out.Positions.size())) {
    const size_t count = First + faces * 4;
    out.Positions.resize(count);
    out.Colors.resize(count);
    out.Uvs.resize(count);
    Positions = out.Positions.data() + First;
    Colors = out.Colors.data() + First;
    Uvs = out.Uvs.data() + First;
  }
  void Next() { Positions += 4, Colors += 4, Uvs += 4, First += 4; }
};

QEL_INLINE I4 ColorsOf(const MeshColor (&colors)[256], int a, int b, int c, int d) {
  auto color = [&](int light) { return std::bit_cast<int32_t>(colors[light]); };
  return I4{color(a), color(b), color(c), color(d)};
}

// The pointer to the new part is valid until the list grows again.
uint32_t* Extend(MeshList<uint32_t>& list, size_t count) {
  const size_t end = list.size();
  list.resize(end + count);
  return list.data() + end;
}

// The diagonal runs between the two corners that differ less, so that shadows look the same on every side.
QEL_INLINE void PutIndices(uint32_t* to, uint32_t first, I4 colors) {
  static constexpr uint32_t ORDERS[2][6] = {{0, 1, 2, 0, 2, 3}, {1, 2, 3, 1, 3, 0}};  // a table is faster than a branch
  // Brightness is the sum of the second and third byte. The lowest byte holds the palette and must
  // not influence the diagonal.
  const I4 light = (colors >> 8 & 255) + (colors >> 16 & 255);
  const I4 differ = light - __builtin_shufflevector(light, light, 2, 3, 0, 1);
  // With brightness 100, 50, 20, 50 the corners 0 and 2 differ by 80 and 1 and 3 by nothing, so
  // the diagonal runs from 1 to 3. A tie is turned as well.
  const bool turned = std::abs(differ[0]) >= std::abs(differ[1]);
#pragma GCC unroll 6
  for (int i = 0; i < 6; ++i) to[i] = first + ORDERS[turned][i];
}

// The indices of the same triangles, seen from behind.
QEL_INLINE void PutBack(uint32_t* to, const uint32_t* front) {
  // Swapping the last two corners of a triangle reverses its winding.
  for (int i = 0; i < 6; i += 3) to[i] = front[i], to[i + 1] = front[i + 2], to[i + 2] = front[i + 1];
}

// How the picture lies on each side of a cube, by Direction.
struct CubeSide {
  F4 Right, Above;
  F4 Start;                // lower left corner of the picture, relative to the lowest cell
  F4 StartRight, StartUp;  // how far that corner moves with the width and height of the face
};
constexpr CubeSide CUBE_SIDES[] = {
    {{1, 0, 0}, {0, 1, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}},  {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}, {0, 0, 0}, {0, 0, 0}},
    {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {0, 0, 0}}, {{0, 0, -1}, {0, 1, 0}, {0, 0, 0}, {0, 0, 1}, {0, 0, 0}},
    {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {0, 0, 0}, {0, 0, 0}},  {{1, 0, 0}, {0, 0, -1}, {0, 0, 0}, {0, 0, 0}, {0, 0, 1}}};

// Where a long edge meets the corners of several short ones, single pixels between them may stay open. So each face
// reaches a little under its neighbours.
constexpr float OVERLAP = 1.0f / 1024;

}  // namespace

// Goes over the faces twice: first to count indices for each list, then to write. So each list is
// extended once, and the pointers into the lists stay good during the second pass.
void SectionMesher::WriteCubes(const Shades& shades, MeshBuffers& out) {
  std::array<uint32_t, MAX_SUBMESH_COUNT> counts{};
  // Swaps the last two sides, so Down is counted before Up.
  constexpr size_t ORDER[] = {0, 1, 2, 3, 5, 4};  // order of the sides in the index lists
  std::array<std::array<uint32_t, 6>, MAX_SUBMESH_COUNT> sides{};
  for (const CubeFace& face : _faces) {
    const auto list = size_t(_looks.Cube(face.Look).Submesh);
    counts[list] += 6;
    sides[list][ORDER[face.Side]] += 6;
  }
  std::array<uint32_t*, MAX_SUBMESH_COUNT> indices;
  for (size_t i = 0; i < counts.size(); ++i) {
    if (!counts[i]) continue;
    // The counts per side are stored only if the list was empty, as they do not include indices
    // that were there before.
    if (out.Indices[i].empty()) out.Sides[i] = sides[i];
    indices[i] = Extend(out.Indices[i], counts[i]);
  }
  Corners at(out, _faces.size());
  for (const CubeFace& face : _faces) {
    const CubeLook& look = _looks.Cube(face.Look);
    const CubeSide& side = CUBE_SIDES[face.Side];
    const float w = face.Width, h = face.Height;
    // Enlarged by the overlap at both ends; `start` is moved back by one overlap to match.
    const F4 across = side.Right * (w + 2 * OVERLAP), up = side.Above * (h + 2 * OVERLAP);
    const F4 cell = __builtin_convertvector(I4{face.X, face.Y, face.Z}, F4) + side.Start;
    // A north face of width 3 at x = 4 has its picture running towards lower x, so it starts at x
    // = 7 and ends at 4, apart from the overlap.
    const F4 start = cell + side.StartRight * w + side.StartUp * h - (side.Right + side.Above) * OVERLAP;
    const F4 positions[] = {start, start + up, start + up + across, start + across};
#pragma GCC unroll 4
    // Copies just the size of a position; the spare fourth lane is left behind.
    for (int i = 0; i < 4; ++i) std::memcpy(&at.Positions[i], &positions[i], sizeof(MeshPosition));

    const uint32_t light = face.Light;
    // Light holds one byte for each corner, the first in the lowest bits, in the order of
    // `positions`.
    const I4 colors = look.Palette | ColorsOf(shades.Colors[face.Side], light & 255, light >> 8 & 255,
                                              light >> 16 & 255, int(light >> 24));
    std::memcpy(at.Colors, &colors, sizeof colors);

    const TileCell tile = look.Cells[face.Side];
    const float column = float(tile.Column * GREEDY_CELL + GREEDY_OFFSET + face.Place.Right);
    const float row = float(tile.Row * GREEDY_CELL + GREEDY_OFFSET + face.Place.Up);
    const int quarters = look.Quarters[face.Side];
    // After an odd number of quarter turns the picture's width lies along the height of the face,
    // so the two extents change places.
    const float right = column + (quarters & 1 ? h : w), top = row + (quarters & 1 ? w : h);
    const MeshUv seen[] = {{column, row}, {column, top}, {right, top}, {right, row}};
#pragma GCC unroll 4
    // Turns the picture by moving its corners on. With one quarter, the picture's lower left lands
    // on corner 1, the upper left of the face.
    for (int i = 0; i < 4; ++i) at.Uvs[(i + quarters) & 3] = seen[i];

    // A reference, so that the next face of the same list continues behind this one.
    uint32_t*& end = indices[size_t(look.Submesh)];
    PutIndices(end, at.First, colors);
    end += 6;
    at.Next();
  }
}

// Seas are large and flat: cells whose surface is even with that of all others around them are written at once.
void SectionMesher::WriteStill(const Neighbourhood& cells, const uint32_t* liquid, const MeshTables& tables,
                               const Shades& shades, bool smooth, MeshBuffers& out) {
  // Compares pointers, not contents: `liquid` has to be the array in _rows itself, and anything
  // but Lava is treated as water.
  const bool isLava = liquid == _rows.Lava;
  const SubmeshID list = isLava ? SubmeshID::Lava : SubmeshID::Water;
  // Lava uses the picture's range from 0 to 0.5, water that from 0.5 to 1. `wall` ends the picture
  // at the height of the surface, so that it is cut off instead of squeezed.
  const float low = isLava ? 0 : 0.5f, high = low + 0.5f, top = 1 - LIQUID_SURFACE, wall = low + 0.5f * top;
  struct Template {
    Direction Side;
    // Rows have a border cell at each end, so cell z is bit z + 1. A shift of 0 therefore compares
    // with z - 1, 1 with the same z, and 2 with z + 1.
    int Ahead, Shift;  // offset of the row of cells in front of the face; shift along z, plus 1
    F4 Corners[3];     // four positions
    F4 Uvs[2];
  };
  const F4 above[] = {{low, low, high, low}, {high, high, low, high}};  // as Shaper::Liquid has them
  const F4 below[] = {{low, low, low, high}, {high, high, high, low}};
  const F4 upright[] = {{low, low, wall, low}, {wall, high, low, high}};
  const Template faces[] = {
      {Direction::Up, WIDE, 1, {{0, top, 0, 0}, {top, 1, 1, top}, {1, 1, top, 0}}, {above[0], above[1]}},
      {Direction::Down, -WIDE, 1, {{0, 0, 1, 0}, {0, 0, 1, 0}, {0, 1, 0, 1}}, {below[0], below[1]}},
      {Direction::South, 0, 0, {{0, 0, 0, 0}, {top, 0, 1, top}, {0, 1, 0, 0}}, {upright[0], upright[1]}},
      {Direction::East, 1, 1, {{1, 0, 0, 1}, {top, 0, 1, top}, {1, 1, 0, 1}}, {upright[0], upright[1]}},
      {Direction::North, 0, 2, {{1, 0, 1, 1}, {top, 1, 0, top}, {1, 0, 0, 1}}, {upright[0], upright[1]}},
      {Direction::West, -1, 1, {{0, 0, 1, 0}, {top, 1, 0, top}, {0, 0, 0, 0}}, {upright[0], upright[1]}}};
  for (int inner = 0; inner < 256; ++inner) {
    const int x = inner & 15, y = inner >> 4, row = RowOf(x, y);
    if (!(_rows.Shapes[inner] & liquid[row] >> 1)) continue;
    uint32_t uneven = 0;
    for (int beside = row - 1; beside <= row + 1; ++beside) {
      // A cell is uneven if its liquid is low or if there is liquid above it.
      uneven |= (liquid[beside] & _rows.LowLiquid[beside]) | liquid[beside + WIDE];
    }
    // The two shifts gather z - 1, z and z + 1. Together with the three rows above, a single
    // uneven cell among the nine in the layer rules out this one.
    const uint32_t still = _rows.Shapes[inner] & liquid[row] >> 1 & ~(uneven | uneven >> 1 | uneven >> 2);
    // Taken out of Shapes, or WriteShapes() would write the same cells again. So this method has
    // to run first.
    _rows.Shapes[inner] = uint16_t(_rows.Shapes[inner] & ~still);
    for (const Template& face : faces) {
      const int ahead = row + face.Ahead;
      // No face is written towards the same liquid or a cell that hides it.
      uint32_t bits = still & ~((liquid[ahead] | _rows.Occludes[ahead]) >> face.Shift);
      if (!bits) continue;
      const bool isTop = face.Side == Direction::Up;
      // The surface gets indices for both sides, so that it is also seen from below.
      const size_t count = size_t(std::popcount(bits)), each = isTop ? 12 : 6;
      uint32_t* indices = Extend(out.Indices[size_t(list)], count * each);
      const float fx = float(x), fy = float(y);
      for (Corners at(out, count); bits; bits &= bits - 1, at.Next(), indices += each) {
        const int z = std::countr_zero(bits), place = CellOf(x, y, z);
        // The same offset as for the rows, counted in cells: a row is WIDE cells, and the border
        // shift becomes -1, 0 or 1 along z.
        const int front = place + face.Ahead * WIDE + face.Shift - 1;
        const float fz = float(z);
        // Twelve floats in a row make four positions, so x, y and z begin at another lane in each
        // vector.
        const F4 positions[] = {face.Corners[0] + F4{fx, fy, fz, fx}, face.Corners[1] + F4{fy, fz, fx, fy},
                                face.Corners[2] + F4{fz, fx, fy, fz}};
        std::memcpy(at.Positions, positions, sizeof positions);
        std::memcpy(at.Uvs, face.Uvs, sizeof face.Uvs);
        const uint8_t* corners = _corners[Y] + front;
        const int light = Brighter(cells.Light[place], cells.Light[front]);
        const BlockData cell = cells.Middle[row][z];
        const int palette = cell.DecorId() ? tables.Kind(cell).Palette : 0;
        const I4 colors =
            palette |
            (isTop && smooth ? ColorsOf(shades.Colors[4], corners[0], corners[1], corners[WIDE + 1], corners[WIDE])
                             : ColorsOf(shades.Colors[int(face.Side)], light, light, light, light));
        std::memcpy(at.Colors, &colors, sizeof colors);
        PutIndices(indices, at.First, colors);
        if (isTop) PutBack(indices + 6, indices);
      }
    }
  }
}

// Writes what is still in Shapes, cell by cell, after leaving out those that cannot be seen.
void SectionMesher::WriteShapes(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
                                const CustomMeshes* custom, MeshBuffers& out) {
  for (int inner = 0; inner < 256; ++inner) {
    if (!_rows.Shapes[inner]) continue;
    const int x = inner & 15, y = inner >> 4, row = RowOf(x, y);
    // Faces of buried cells are not seen, nor those inside a liquid.
    auto buried = [&](const uint32_t* kind) {
      auto closed = [&](int at) { return _rows.Occludes[at] | (kind ? kind[at] : 0); };
      uint32_t own = closed(row);
      // Needs all six neighbours. Those in x and y are shifted by the border cell; in the own row,
      // bits z and z + 2 are the neighbours along z.
      return (closed(row - 1) & closed(row + 1) & closed(row - WIDE) & closed(row + WIDE)) >> 1 & own & own >> 2;
    };
    uint32_t bits = _rows.Shapes[inner] & ~buried(nullptr);
    // For a cell in water, water counts as closed too. So it is left out if each neighbour is
    // either water or hides it.
    if (uint32_t water = _rows.Water[row] >> 1 & bits) bits &= ~(water & buried(_rows.Water));
    if (uint32_t lava = _rows.Lava[row] >> 1 & bits) bits &= ~(lava & buried(_rows.Lava));
    for (; bits; bits &= bits - 1) {
      const int z = std::countr_zero(bits);
      const BlockData cell = cells.At(x, y, z);
      if (tables.Kind(cell).Type == BlockType::Furniture) {
        // Without custom meshes, furniture is left out.
        if (custom) WriteCustom(cells, x, y, z, *custom, shades, out);
      } else {
        WriteShape(cells, x, y, z, tables, shades, smooth, out);
      }
    }
  }
}

// Whether a blueprint's block hides the sides of others that touch it: one looks through blueprints, but not at what
// lies between their blocks.
static bool HidesGhosts(BlockData block, const MeshTables& tables) {
  const MeshKind& kind = tables.Kind(block);
  return block.IsVisibleBlueprint() && kind.Type == BlockType::Regular && kind.Has(MeshKind::Occludes) &&
         block.HeightRaw() == 16;
}

void SectionMesher::WriteShape(const Neighbourhood& cells, int x, int y, int z, const MeshTables& tables,
                               const Shades& shades, bool smooth, MeshBuffers& out) {
  const BlockData cell = cells.At(x, y, z);
  _shape.clear();
  // The 27 cells are collected only for kinds whose shape depends on them. They are ordered by x,
  // then z, then y, so the cell itself is number 13.
  if (ReadsAround(tables.Kind(cell).Type)) {
    Around around;
    for (int i = 0; i < 27; ++i) around[size_t(i)] = cells.At(x + i % 3 - 1, y + i / 9 - 1, z + i / 3 % 3 - 1);
    BuildShape(cell, &around, tables, _shape);
  } else {
    BuildShape(cell, nullptr, tables, _shape);
  }
  const int place = CellOf(x, y, z);
  for (const ShapeFace& face : _shape) {
    // The range checks here depend on the order of the values in SubmeshID.
    const bool isSubmeshGreedy = face.Submesh >= SubmeshID::GreedyOpaque && face.Submesh <= SubmeshID::GreedyLeaves;
    const TileCell tile = (isSubmeshGreedy ? tables.GreedyTiles : tables.Tiles)[face.Tile][size_t(face.TileSide) % 6];
    const bool isOwnTexture = face.Submesh >= SubmeshID::Water && face.Submesh <= SubmeshID::Fire;
    const bool isOwnBlueprint = face.Submesh >= SubmeshID::BlueprintWater && face.Submesh <= SubmeshID::BlueprintFire;
    // An empty tile means there is no picture to show, except for submeshes that do not take
    // theirs from the tiles.
    if (tile.IsEmpty() && !isOwnTexture && !isOwnBlueprint) continue;

    uint8_t light = cells.Light[place];
    const int side = int(face.Side);
    // Faces with no direction along an axis have no cell in front. They are not hidden by
    // neighbours and keep the light of their own cell.
    if (side < 6) {
      const Axis axis = AXIS_OF[side];
      const int step = SIGN_OF[side];
      const int dx = axis == X ? step : 0, dy = axis == Y ? step : 0, dz = axis == Z ? step : 0;
      // Only a face on the border of its cell can be covered by the neighbour; one further inside
      // stays visible past it.
      if (face.OnBorder) {
        if (_rows.Occludes[RowOf(x + dx, y + dy)] >> (z + dz + 1) & 1) continue;
        if (cell.IsBlueprint() && HidesGhosts(cells.At(x + dx, y + dy, z + dz), tables)) continue;
        if (axis != Y) {  // neighbouring slabs and other low blocks hide each other's sides
          Filled filled = FilledBy(cells.At(x + dx, y, z + dz), tables);
          auto [low, high] = std::minmax({face.Corners[0].Y, face.Corners[1].Y, face.Corners[2].Y, face.Corners[3].Y});
          // The neighbour must cover the full height of the face: one filled from 0 to 0.5 hides a
          // side from 0 to 0.5, but not one from 0 to 1.
          if (filled.High > 0 && filled.Low <= low && filled.High >= high) continue;
        }
      }
      light = Brighter(light, cells.Light[place + step * STRIDES[axis]]);
    }
    const Corners at(out, 1);
    const PicturePlace shown = PlaceOn(face.Side, x, y, z, 1, 1);
    const float span = face.Submesh == SubmeshID::Painting || face.Submesh == SubmeshID::BlueprintPainting ? 2 : 1;
    for (size_t i = 0; i < 4; ++i) {
      const MeshPosition& p = face.Corners[i];
      uint8_t here = light;
      if (smooth && face.Side == Direction::Up) {  // light as on the cubes beside it
        // Picks the nearest corner of the cell. The layer above gives its light, and for a point
        // below the top the cell's own layer counts as well.
        const int corner = place + (p.X > 0.5f ? WIDE : 0) + (p.Z > 0.5f ? 1 : 0);
        here = Brighter(_corners[Y][corner + ROWS], p.Y < 1 ? _corners[Y][corner] : 0);
      }
      at.Colors[i] = shades.Colors[side][here];
      at.Colors[i].R = face.Palette;
      at.Positions[i] = {p.X + float(x), p.Y + float(y), p.Z + float(z)};
      MeshUv uv = face.Uvs[i];
      if (!isOwnTexture && !isOwnBlueprint) {
        uv = {std::clamp(uv.U, 0.0f, 1.0f), std::clamp(uv.V, 0.0f, 1.0f)};
        if (isSubmeshGreedy) {
          // Adds the place of the cell within the repeated picture, so that it continues from one
          // cell to the next.
          uv = {uv.U + float(tile.Column * GREEDY_CELL + GREEDY_OFFSET + shown.Right),
                uv.V + float(tile.Row * GREEDY_CELL + GREEDY_OFFSET + shown.Up)};
        } else {
          constexpr float EDGE = 0.0032f;  // keeps the neighbouring tiles out
          // Moves the ends inwards: 0 becomes 0.0032 and 1 becomes 0.9968, then times `span`,
          // which is 2 for paintings that cover two tiles each way.
          auto inside = [&](float t) { return (EDGE + t * (1 - 2 * EDGE)) * span; };
          uv = {(float(tile.Column) + inside(uv.U)) / 32, (float(tile.Row) + inside(uv.V)) / 32};
        }
      }
      at.Uvs[i] = uv;
    }
    I4 colors;
    std::memcpy(&colors, at.Colors, sizeof colors);
    // Where IsLand is set, Cutout and Fire get front indices only, even if the face asks for both
    // sides.
    const bool hasBack =
        face.Both && !(IsLand && (face.Submesh == SubmeshID::Cutout || face.Submesh == SubmeshID::Fire));
    uint32_t* indices = Extend(out.Indices[size_t(face.Submesh)], hasBack ? 12 : 6);
    PutIndices(indices, at.First, colors);
    if (hasBack) PutBack(indices + 6, indices);
  }
}

void SectionMesher::WriteCustom(const Neighbourhood& cells, int x, int y, int z, const CustomMeshes& custom,
                                const Shades& shades, MeshBuffers& out) {
  const BlockData cell = cells.At(x, y, z);
  const size_t id = cell.DecorId();
  // A number beyond the table or without a mesh writes nothing, which leaves the buffers as they
  // were.
  if (id >= custom.size() || !custom[id]) return;
  const MeshBuffers& mesh = custom[id]->Mesh;
  // Must be taken before positions are added: the mesh counts its corners from 0, and its indices
  // are moved by this much.
  const uint32_t first = uint32_t(out.Positions.size());
  const MeshColor light = shades.Colors[int(Direction::Up)][cells.Light[CellOf(x, y, z)]];
  for (size_t i = 0; i < mesh.Positions.size(); ++i) {
    MeshPosition p = mesh.Positions[i];
    // Quarter turns about the vertical middle of the cell; other directions leave the mesh as it
    // is. For East, a point with x = 0.25 and z = 0 goes to x = 1 and z = 0.25.
    switch (cell.FaceDirection()) {
      case Direction::East:
        p = {1 - p.Z, p.Y, p.X};
        break;
      case Direction::North:
        p = {1 - p.X, p.Y, 1 - p.Z};
        break;
      case Direction::West:
        p = {p.Z, p.Y, 1 - p.X};
        break;
      default:
        break;
    }
    out.Positions.push_back({p.X + float(x), p.Y + float(y), p.Z + float(z)});
    const MeshColor& color = mesh.Colors[i];  // its B holds the shade of the face
    // Scales the light by the shade, where 255 leaves it unchanged: 200 with a shade of 128
    // becomes 100. R is passed on as it is.
    out.Colors.push_back({color.R, uint8_t(light.G * color.B / 255), uint8_t(light.B * color.B / 255), 255});
  }
  // Copied as a whole, so the mesh must have one entry for each position, or later faces would be
  // matched with the wrong ones.
  out.Uvs.insert(out.Uvs.end(), mesh.Uvs.begin(), mesh.Uvs.end());
  for (size_t list = 0; list < mesh.Indices.size(); ++list) {
    // In a blueprint, the mesh's lists are merged into one.
    size_t to = cell.IsBlueprint() ? size_t(SubmeshID::Blueprint) : list;
    for (uint32_t index : mesh.Indices[list]) out.Indices[to].push_back(first + index);
  }
}

}  // namespace Qel::Native

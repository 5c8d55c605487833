/*
 * Turns the cells of a section, or of a box that stands alone, into a mesh, and gives finished
 * meshes their bounds and digest. Both ways gather cells and light, with a rim of one cell around
 * them, in the SectionMesher of the thread, whose Run() then adds to the lists. Most cells are not
 * copied but pointed to, so they must stay where they are until Run() is done. When Wide() returns
 * a build, MeshSection(), MeshBox() and Seal() leave the whole job to it before they touch
 * anything.
 */
#include "native/Mesher.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <tuple>

#include "native/MeshTables.h"
#include "native/WideBuild.h"
#include "native/mesh/SectionMesher.h"

namespace Qel::Native {
namespace {

const Shades UPPER({56, 255, 0.5f}, {40, 255, 0.5f}), NETHER({80, 255}, {100, 255, 0.5f}, false),
    BOX({10, 255}, {0, 0});

// One per thread, kept between calls with whatever the last one left in it: set IsLand and the
// cells again before each Run().
SectionMesher& Scratch() {
  static thread_local auto mesher = std::make_unique<SectionMesher>();
  return *mesher;
}

// --- What surrounds a section

struct Row {
  std::array<BlockData, 16> Cells;
  explicit Row(BlockData block) { Cells.fill(block); }
};
// Rows of the neighbourhood may point into these two, so they have to outlast every mesher.
const Row AIR{BlockData()}, SOLID{BlockData(KitloCore::ItemId::Bedrock, 0)};

// False when the mesh of a section can be told without looking at single cells.
bool NeedsCells(const SectionMeshInput& input, const MeshTables& tables, MeshBuffers& out) {
  const SectionCells& cells = input.Columns.Centre().Cells[size_t(input.Section)];
  // A uniform section of a visible block still needs its cells, since the neighbours decide which
  // of its outer faces show.
  if (!cells.IsUniform()) return true;
  const BlockData block = cells[0];
  const MeshKind& kind = tables.Kind(block);
  if (block.IsInvisibleBlueprint() || (!block.IsBlueprint() && !kind.Has(MeshKind::Shown))) {
    out.VisibilityMask = ALL_VISIBLE;
    return false;
  }
  return true;
}

// Fills in the cells around a section in the usual case: all of them are loaded.
void FillWhole(const SectionMeshInput& input, int section, int y, Neighbourhood& to) {
  for (int dx = -1; dx <= 1; ++dx) {
    const BlockData* cells[3];
    const LightData* light[3];
    for (int dz = 0; dz < 3; ++dz) {
      const ColumnSections& column = *input.Columns.At(dx, dz - 1);
      cells[dz] = column.Cells[size_t(section)].Data() + ((y & 15) << 8);
      light[dz] = column.Light[size_t(section)].Data() + ((y & 15) << 8);
    }
    // Of the columns to the sides only the row that touches ours is wanted: x = 15 of the one
    // before becomes -1, x = 0 of the one behind becomes 16.
    const int first = dx < 0 ? 15 : 0, last = dx > 0 ? 0 : 15;
    for (int x = first; x <= last; ++x) {
      const int row = RowOf(dx * 16 + x, y), place = x << 4;
      to.Middle[row] = cells[1] + place;
      __builtin_prefetch(cells[1] + place);  // so that memory fetches the middle along with the ends
      __builtin_prefetch(cells[1] + place + 8);
      // The row itself is 16 cells in one piece, but its two ends lie in other columns and are
      // copied: z = 15 of the one before, z = 0 of the one behind.
      to.Ends[row][0] = cells[0][place + 15];
      to.Ends[row][1] = cells[2][place];
      uint8_t* lights = to.Light + row * WIDE;
      lights[0] = light[0][place + 15].AllLight();
      std::memcpy(lights + 1, light[1] + place, 16);
      lights[17] = light[2][place].AllLight();
    }
  }
}

void FillCells(const SectionMeshInput& input, Neighbourhood& to) {
  const int section = input.Section;
  const uint8_t open = input.HasSky ? LightData::ResetLight.AllLight() : 0;
  const ColumnSections& centre = input.Columns.Centre();
  const bool isWhole = std::ranges::all_of(input.Columns.Columns, [](const ColumnSections* column) {
    return column && column->HasCells() && column->HasLight();
  });
  for (int y = -1; y <= 16; ++y) {
    // The rim above and below belongs to other sections: for section 3, y = -1 is layer 15 of
    // section 2, and y = 16 is layer 0 of section 4.
    const int at = section + (y < 0 ? -1 : y > 15 ? 1 : 0), layer = (y & 15) << 8;
    // Layers outside the world have no section to read from, so they take the slow way even if all
    // nine columns are there.
    if (isWhole && at >= 0 && at < SECTIONS) {
      FillWhole(input, at, y, to);
      continue;
    }
    for (int x = -1; x <= 16; ++x) {
      const int row = RowOf(x, y), dx = x < 0 ? -1 : x > 15 ? 1 : 0, inRow = layer | (x & 15) << 4;
      uint8_t* light = to.Light + row * WIDE;
      if (at < 0 || at >= SECTIONS) {  // solid below the world, open above it
        to.Middle[row] = (at < 0 ? SOLID : AIR).Cells.data();
        to.Ends[row][0] = to.Ends[row][1] = to.Middle[row][0];
        std::memset(light, at < 0 ? 0 : open, WIDE);
        continue;
      }
      const size_t s = size_t(at);
      auto cellsOf = [&](int dz) -> const BlockData* {
        const ColumnSections* column = input.Columns.At(dx, dz);
        // A column that is not loaded counts as solid rock.
        return column && column->HasCells() ? column->Cells[s].Data() + inRow : SOLID.Cells.data();
      };
      // Where no light is known, that of the nearest cell of our own column goes on.
      auto lightOf = [&](int dz, int z) -> const LightData* {
        const ColumnSections* column = input.Columns.At(dx, dz);
        if (column && column->HasLight()) return column->Light[s].Data() + inRow + z;
        if (!centre.HasLight()) return &LightData::ResetLight;
        // For example, with dx = -1 and z = 5 this takes the light at x = 0, z = 5 of our own
        // column. Without light there either, ResetLight stands in.
        const int nearX = dx < 0 ? 0 : dx > 0 ? 15 : x, nearZ = dz < 0 ? 0 : dz > 0 ? 15 : z;
        return centre.Light[s].Data() + (layer | nearX << 4 | nearZ);
      };
      to.Middle[row] = cellsOf(0);
      to.Ends[row][0] = cellsOf(-1)[15];
      to.Ends[row][1] = cellsOf(1)[0];
      const ColumnSections* middle = input.Columns.At(dx, 0);
      if (middle && middle->HasLight()) {
        std::memcpy(light + 1, middle->Light[s].Data() + inRow, 16);
      } else {
        for (int z = 0; z < 16; ++z) light[z + 1] = lightOf(0, z)->AllLight();
      }
      light[0] = lightOf(-1, 15)->AllLight();
      light[17] = lightOf(1, 0)->AllLight();
    }
  }
}

// Sums up a mesh in four numbers side by side, because each waits for its own last one.
class Digester {
 public:
  template <class T>
  void Add(const MeshList<T>& list) {
    const auto* at = reinterpret_cast<const std::byte*>(list.data());
    size_t left = list.size() * sizeof(T);
    for (; left >= sizeof _lanes; left -= sizeof _lanes, at += sizeof _lanes) Mix(at, sizeof _lanes);
    // The rest is filled up with zeros: three colours are 12 bytes and go in as 32. Without the
    // length added below, a list ending in zeros could then look like a shorter one.
    if (left) Mix(at, left);
    _lanes[0] += list.size();  // the digest also depends on the length of each list
  }
  uint64_t Result() {
    uint64_t result = 0;
    for (uint64_t lane : _lanes) result = std::rotl((result ^ lane) * FACTOR, 29);
    // Zero is kept for meshes that are not sealed.
    return result ? result : 1;
  }

 private:
  static constexpr uint64_t FACTOR = 0x9E3779B97F4A7C15;

  void Mix(const std::byte* from, size_t bytes) {
    uint64_t words[4] = {};
    std::memcpy(words, from, bytes);
    for (int i = 0; i < 4; ++i) _lanes[i] = std::rotl((_lanes[i] ^ words[i]) * FACTOR, 29);
  }

  uint64_t _lanes[4] = {1, 2, 3, 4};
};

template <class T>
MeshList<T> Copy(const MeshList<T>& list, std::pmr::memory_resource& memory) {
  // The list gets its full size at once, and UnclearedMemory leaves the elements unset, so that
  // they are written only once, by the copy.
  MeshList<T> copy(list.size(), &memory);
  std::ranges::copy(list, copy.begin());
  return copy;
}

template <class T, size_t COUNT>
std::array<MeshList<T>, COUNT> Copy(const std::array<MeshList<T>, COUNT>& lists, std::pmr::memory_resource& memory) {
  // Each list is built with its memory from the start: one that was assigned later would keep the
  // allocator it already had.
  return std::apply([&](const auto&... list) { return std::array{Copy(list, memory)...}; }, lists);
}

}  // namespace

// Takes the cell from the whole part of at / 32 and the place in the picture from the remainder by
// its size; the offset of 8 drops out, being a multiple of both 1 and 4. Column 3 with s = 2.25 is
// U = 106.25 and gives 3.25 / 32. The first wide column with s = 5 is U = 1037: cell 32, one block
// into the picture after a repeat, so 33 / 32, less 1 for the wide columns.
MeshUv RepeatedUv(MeshUv greedy) {
  const bool isWide = greedy.U >= ATLAS_CELLS * GREEDY_CELL;
  auto place = [&](float at) {
    const float size = isWide ? WIDE_CELLS : 1;
    return (std::floor(at / GREEDY_CELL) + (at / size - std::floor(at / size)) * size) / ATLAS_CELLS;
  };
  return {place(greedy.U) - float(isWide), place(greedy.V)};
}

MeshBuffers::MeshBuffers(const MeshBuffers& mesh, std::pmr::memory_resource& memory)
    : Positions(Copy(mesh.Positions, memory)),
      Colors(Copy(mesh.Colors, memory)),
      Uvs(Copy(mesh.Uvs, memory)),
      Indices(Copy(mesh.Indices, memory)),
      Sides(mesh.Sides),
      VisibilityMask(mesh.VisibilityMask),
      Low(mesh.Low),
      High(mesh.High),
      Digest(mesh.Digest) {}

// Low and High keep their old values until the next Seal(); a Digest of 0 tells that they are out
// of date.
void MeshBuffers::Clear() {
  Positions.clear();
  Colors.clear();
  Uvs.clear();
  for (MeshList<uint32_t>& list : Indices) list.clear();
  Sides = {};
  VisibilityMask = 0;
  Digest = 0;
}

size_t MeshBuffers::DrawnBytes() const {
  size_t indices = 0;
  for (const MeshList<uint32_t>& list : Indices) indices += list.size();
  // Indices count two bytes each here, although the lists hold four: a face of 4 corners and 6
  // indices comes to 4 * 24 + 12 = 108.
  return Positions.size() * (sizeof(MeshPosition) + sizeof(MeshColor) + sizeof(MeshUv)) + indices * sizeof(uint16_t);
}

void MeshBuffers::Seal() {
  if (const WideBuild* wide = Wide()) return (this->*wide->SealMesh)();
  // Starting from a real corner keeps the origin out of the bounds; an empty mesh gets zeros.
  Low = High = Positions.empty() ? MeshPosition{} : Positions[0];
  for (const MeshPosition& p : Positions) {
    Low = {std::min(Low.X, p.X), std::min(Low.Y, p.Y), std::min(Low.Z, p.Z)};
    High = {std::max(High.X, p.X), std::max(High.Y, p.Y), std::max(High.Z, p.Z)};
  }
  Digester digest;
  digest.Add(Positions);
  digest.Add(Colors);
  digest.Add(Uvs);
  for (const MeshList<uint32_t>& list : Indices) digest.Add(list);
  Digest = digest.Result();
}

void MeshSection(const SectionMeshInput& input, const MeshTables& tables, const CustomMeshes* custom,
                 MeshBuffers& out) {
  if (const WideBuild* wide = Wide()) return wide->MeshSection(input, tables, custom, out);
  // Must come before NeedsCells(), which sets nothing but the visibility mask when it ends the
  // work early.
  out.Clear();
  if (!NeedsCells(input, tables, out)) return;
  SectionMesher& mesher = Scratch();
  mesher.IsLand = true;
  FillCells(input, mesher.Cells);
  const Shades& shades = input.HasSky ? UPPER : NETHER;
  mesher.Run(mesher.Cells, tables, shades, input.SmoothLight, custom, out);
}

void MeshBox(std::span<const BlockData> blocks, int sizeX, int sizeY, int sizeZ, const MeshTables& tables,
             MeshBuffers& out, const CustomMeshes* custom) {
  if (const WideBuild* wide = Wide()) return wide->MeshBox(blocks, sizeX, sizeY, sizeZ, tables, out, custom);
  out.Clear();
  // Dividing avoids a product of three sizes that might overflow; the remainder catches what the
  // division drops. For 2 x 3 x 4, 25 blocks also divide to 4, but leave 1. A box that does not
  // fit its blocks gives an empty mesh.
  if (sizeX <= 0 || sizeY <= 0 || sizeZ <= 0 || blocks.size() / size_t(sizeX) / size_t(sizeY) != size_t(sizeZ) ||
      blocks.size() % (size_t(sizeX) * size_t(sizeY))) {
    return;
  }
  SectionMesher& mesher = Scratch();
  mesher.IsLand = false;
  Neighbourhood& to = mesher.Cells;
  std::vector<std::array<BlockData, 16>> rows(ROWS);
  // A box has no light of its own, so every cell gets the same, once for all pieces.
  std::memset(to.LightRoom, LightData::ResetLight.AllLight(), sizeof to.LightRoom);
  auto at = [&](int x, int y, int z) {
    bool isInside = x >= 0 && y >= 0 && z >= 0 && x < sizeX && y < sizeY && z < sizeZ;
    // Blocks run along z first, then x, then y. Everything outside is air, so the outer faces of
    // the box are open.
    return isInside ? blocks[(size_t(y) * size_t(sizeX) + size_t(x)) * size_t(sizeZ) + size_t(z)] : BlockData();
  };
  // The box is meshed in pieces, each as large as a section.
  for (int y0 = 0; y0 < sizeY; y0 += 16) {
    for (int x0 = 0; x0 < sizeX; x0 += 16) {
      for (int z0 = 0; z0 < sizeZ; z0 += 16) {
        for (int row = 0; row < ROWS; ++row) {
          // Row 0 is the corner at -1, -1 of the piece; row WIDE + 1 is its first own row.
          const int x = x0 + row % WIDE - 1, y = y0 + row / WIDE - 1;
          for (int z = 0; z < 16; ++z) rows[size_t(row)][size_t(z)] = at(x, y, z0 + z);
          // The cells are copied because a row of the box may be shorter than 16; `rows` is filled
          // anew for the next piece, after Run() has used it.
          to.Middle[row] = rows[size_t(row)].data();
          to.Ends[row][0] = at(x, y, z0 - 1);
          to.Ends[row][1] = at(x, y, z0 + 16);
        }
        // Run() adds behind the earlier pieces, so only the corners from here on are still local
        // to their piece and need moving.
        const size_t first = out.Positions.size();
        mesher.Run(to, tables, BOX, false, custom, out);
        for (MeshPosition& p : std::span(out.Positions).subspan(first)) {
          p = {p.X + float(x0), p.Y + float(y0), p.Z + float(z0)};
        }
      }
    }
  }
}

// Meshes the blocks as a box, shrinks it so that BoxSize blocks become one, then mirrors, turns
// and shifts it. The order matters: mirroring and turning go around the middle of the unit block,
// so they must come before the shift, while the last quarter turn takes the shift along.
std::shared_ptr<const CustomMesh> MakeCustomMesh(std::span<const BlockData> blocks, int sizeX, int sizeY, int sizeZ,
                                                 const CustomPlace& place, const MeshTables& tables) {
  MeshBuffers mesh;
  MeshBox(blocks, sizeX, sizeY, sizeZ, tables, mesh);
  const float scale = 1 / float(std::max(place.BoxSize, 1));
  for (MeshPosition& p : mesh.Positions) {
    p = {p.X * scale, p.Y * scale, p.Z * scale};
    if (place.Flip) p.X = 1 - p.X;
    // A quarter turn around the middle of the block: x = 0.25, z = 0 becomes x = 0, z = 0.75. Only
    // the two lowest bits of Angle count, so 5 turns once.
    for (int turn = place.Angle & 3; turn > 0; --turn) p = {p.Z, p.Y, 1 - p.X};
    // Offsets are in blocks of the model: with a BoxSize of 16, an offset of 8 moves it by half a
    // block.
    p = {p.X + float(place.OffsetX) * scale, p.Y, p.Z + float(place.OffsetZ) * scale};
    p = {p.Z, p.Y, 1 - p.X};  // the editor's box stands a quarter turn away from a block that faces South
  }
  mesh.Sides = {};   // the turned faces are no longer sorted by direction
  if (place.Flip) {  // a mirrored triangle turns the other way round
    for (MeshList<uint32_t>& list : mesh.Indices) {
      for (size_t i = 0; i + 2 < list.size(); i += 3) std::swap(list[i + 1], list[i + 2]);
    }
  }
  // The model stays, so that its mesh takes no more room than it needs.
  return std::make_shared<CustomMesh>(MeshBuffers(mesh, *std::pmr::new_delete_resource()));
}

}  // namespace Qel::Native

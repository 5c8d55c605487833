// Worlds must not depend on the processor: what src/native computes is the same in its plain and in its wide build.
#include <gtest/gtest.h>

#include <map>
#include <string>

#include "blocks/BlockTraitsTable.h"
#include "blocks/looks/GameMeshTables.h"
#include "native/WideBuild.h"

namespace Qel::Quarvo {
namespace {

using namespace Native;

// Each stage needs a ring of neighbours around its result: cells fill all 6 x 6 columns, first
// light the inner 4 x 4, later light and meshes are taken from the middle 2 x 2.
constexpr int ACROSS = 6;  // columns

struct Square final : ILightColumns {
  std::array<ColumnSections, ACROSS * ACROSS> Columns;

  ColumnSections& At(int x, int z) { return Columns[size_t(x * ACROSS + z)]; }
  // Hides the outer ring from the flood, as those columns get no first light.
  ColumnSections* Find(int x, int z) override {
    return x > 0 && z > 0 && x < ACROSS - 1 && z < ACROSS - 1 ? &At(x, z) : nullptr;
  }
  void Changed(int, int, int) override {}
  // The index runs along x first: 0 is (x - 1, z - 1), 4 the column itself, 8 (x + 1, z + 1). Both
  // x and z have to be from 1 to 4, or At would leave the array. The pointers lead into this
  // Square, which must outlive the result.
  ColumnNeighbourhood Around(int x, int z) {
    ColumnNeighbourhood around;
    for (int i = 0; i < 9; ++i) around.Columns[size_t(i)] = &At(x + i % 3 - 1, z + i / 3 - 1);
    return around;
  }
};

class Digests {
 public:
  // Folds the raw bytes into the digest of that name, which starts at 0 and carries on over later
  // calls, so order counts as much as content. Floats count by their bits: 0 and -0 differ.
  template <class Range>
  void Add(const std::string& name, const Range& range) {
    uint64_t& digest = Values[name];
    auto* bytes = reinterpret_cast<const unsigned char*>(std::data(range));
    for (size_t i = 0; i < std::size(range) * sizeof *std::data(range); ++i)
      digest = (digest ^ bytes[i]) * 0x100000001B3;
  }
  void AddLight(const std::string& name, const ColumnSections& column) {
    for (const SectionLight& light : column.Light) Add(name, std::span(light.Data(), SECTION_CELLS));
  }
  std::map<std::string, uint64_t> Values;
};

// Runs the whole chain from terrain to sealed meshes in whichever build is switched on at the
// call. Terrain, columns and digests are made anew here, so no result of one run reaches the next.
std::map<std::string, uint64_t> MakeWorld(DimensionType dimension, int64_t seed) {
  const BlockTraitsView traits = Traits();
  const LightRules rules{.HasSky = dimension == DimensionType::Upper};
  Digests digests;
  Square square;
  Terrain terrain({.Seed = seed});
  const Vector3i spawn = terrain.SpawnPosition({0, 64, 0});
  digests.Add("spawn", std::array{spawn.x, spawn.z});
  for (int x = 0; x < ACROSS; ++x) {
    for (int z = 0; z < ACROSS; ++z) {
      // Masking with ~15 rounds down to the edge of a column, below zero too: 37 gives 32 and -5
      // gives -16.
      GeneratedColumn made = terrain.Provide(dimension, (spawn.x & ~15) + x * 16, (spawn.z & ~15) + z * 16);
      for (const SectionCells& cells : made.Cells) digests.Add("cells", std::span(cells.Data(), SECTION_CELLS));
      digests.Add("biomes", made.Biomes);
      square.At(x, z).Cells = made.Cells;
      ColumnMaps maps;
      MakeMaps(made.Cells, traits, maps);
      digests.Add("maps", maps.Height);
      digests.Add("maps", maps.LiquidHeight);
      std::vector<std::byte> packed;
      PackCells(made.Cells, packed);
      digests.Add("packed", packed);
      std::array<SectionCells, SECTIONS> back;
      EXPECT_TRUE(UnpackCells(packed, back));
      for (const SectionCells& cells : back) digests.Add("unpacked", std::span(cells.Data(), SECTION_CELLS));
    }
  }
  for (int x = 1; x < ACROSS - 1; ++x) {
    for (int z = 1; z < ACROSS - 1; ++z) {
      FirstLight(square.Around(x, z), traits, rules, square.At(x, z).Light);
      digests.AddLight("first light", square.At(x, z));
    }
  }
  // The old cell is read before the torch replaces it. Places count from the corner of the square:
  // 40 = 2 * 16 + 8, hence column 2, section 2 and cell 8 on each axis.
  const LightChange torch{40, 40, 40, square.At(2, 2).Cell(CellIndex(8, 40, 8))};
  square.At(2, 2).Cells[2].Writable()[CellIndex(8, 8, 8)] = BlockData(ItemId::Torch, 0);
  LightFlood().Run({&torch, 1}, square, traits, rules);
  for (int x = 2; x < ACROSS - 2; ++x) {
    for (int z = 2; z < ACROSS - 2; ++z) {
      digests.AddLight("later light", square.At(x, z));
      for (int section = 0; section < SECTIONS; ++section) {
        MeshBuffers mesh;
        MeshSection({.Columns = square.Around(x, z), .Section = section, .HasSky = rules.HasSky}, GameMeshTables(),
                    nullptr, mesh);
        digests.Add("meshes", mesh.Positions);
        digests.Add("meshes", mesh.Colors);
        digests.Add("meshes", mesh.Uvs);
        for (const auto& list : mesh.Indices) digests.Add("meshes", list);
        digests.Add("meshes", std::array{mesh.VisibilityMask});
        mesh.Seal();
        // Low, High and Digest are read only after Seal, the lists before it.
        digests.Add("sealed meshes", std::array{mesh.Low, mesh.High});
        digests.Add("sealed meshes", std::array{mesh.Digest});
      }
    }
  }
  return digests.Values;
}

TEST(BothBuilds, GiveTheSameWorld) {
  if (!UseWideBuild(true)) GTEST_SKIP() << "there is no wide build here";
  for (DimensionType dimension : {DimensionType::Upper, DimensionType::Nether}) {
    for (int64_t seed : {1, 2}) {
      auto wide = MakeWorld(dimension, seed);
      UseWideBuild(false);
      auto plain = MakeWorld(dimension, seed);
      // Every round starts with the wide build, so it has to be switched on again after the plain
      // one.
      UseWideBuild(true);
      EXPECT_EQ(wide, plain) << "dimension " << int(dimension) << ", seed " << seed;
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo

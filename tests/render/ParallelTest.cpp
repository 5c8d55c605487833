// Land, light and meshes are made on all cores while the player digs. Built with the thread sanitizer, this shows
// whether workers and the main thread ever meet.
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "blocks/BlockTraitsTable.h"
#include "blocks/looks/GameMeshTables.h"
#include "native/Light.h"
#include "native/Mesher.h"
#include "native/Packer.h"
#include "native/Terrain.h"
#include "tests/core/JobLoop.h"

namespace Qel::Quarvo {
namespace {

using namespace Native;
using Core::WorkClass;

constexpr int COLUMNS_ACROSS = 9;  // columns; the outermost are never lit, so nobody digs where their light may come in

struct LitSquare final : ILightColumns {
  std::array<ColumnSections, COLUMNS_ACROSS * COLUMNS_ACROSS> Columns;
  // Wanted goes up with each change and Seen keeps the number for which a mesh was last ordered,
  // so a section is out of date when the two differ.
  std::array<std::array<int, SECTIONS>, COLUMNS_ACROSS * COLUMNS_ACROSS> Wanted{}, Seen{};  // numbers of meshes
  std::array<std::array<size_t, SECTIONS>, COLUMNS_ACROSS * COLUMNS_ACROSS> Corners{};

  static bool IsInner(int x, int z) { return x > 0 && z > 0 && x < COLUMNS_ACROSS - 1 && z < COLUMNS_ACROSS - 1; }
  ColumnSections& At(int x, int z) { return Columns[size_t(x * COLUMNS_ACROSS + z)]; }
  // The light flood gets null for the outermost columns and has to stop there.
  ColumnSections* Find(int x, int z) override { return IsInner(x, z) ? &At(x, z) : nullptr; }
  void Changed(int x, int z, int section) override { ++Wanted[size_t(x * COLUMNS_ACROSS + z)][size_t(section)]; }
};

// A copy of nine columns costs a few counted pointers.
struct Snapshot {
  std::array<ColumnSections, 9> Columns;

  Snapshot(LitSquare& square, int x, int z) {
    // Here x runs fastest, unlike in LitSquare: i = 5 is one column to higher x, at the same z. At
    // checks no bounds, so x and z must be those of an inner column.
    for (int i = 0; i < 9; ++i) Columns[size_t(i)] = square.At(x + i % 3 - 1, z + i / 3 - 1);
  }
  // The pointers are made anew on each call, so a Snapshot may be moved into a job first. They
  // hold as long as that Snapshot lives.
  ColumnNeighbourhood Around() const {
    ColumnNeighbourhood around;
    for (size_t i = 0; i < 9; ++i) around.Columns[i] = &Columns[i];
    return around;
  }
  size_t CornersOfMesh(int section) const {
    MeshBuffers mesh;
    MeshSection({.Columns = Around(), .Section = section}, GameMeshTables(), nullptr, mesh);
    return mesh.Positions.size();
  }
};

template <class Visit>
void ForEachInner(Visit visit) {
  for (int x = 1; x < COLUMNS_ACROSS - 1; ++x) {
    for (int z = 1; z < COLUMNS_ACROSS - 1; ++z) visit(x, z);
  }
}

TEST(Workers, SeeWholeEditsWhileThePlayerDigs) {
  Core::JobLoop loop;
  LitSquare square;
  GameMeshTables();  // builds the tables before worker threads read them
  const BlockTraitsView traits = Traits();
  const Terrain terrain({.Seed = 3});
  for (int x = 0; x < COLUMNS_ACROSS; ++x) {
    for (int z = 0; z < COLUMNS_ACROSS; ++z) {
      loop.Jobs.Compute(
          {WorkClass::Terrain, x * 16, z * 16},
          [&terrain, x, z] { return terrain.Provide(DimensionType::Upper, x * 16, z * 16).Cells; },
          [&square, x, z](auto cells) { square.At(x, z).Cells = std::move(cells); });
    }
  }
  // The light of a column needs the blocks of all its neighbours, so the land has to be complete
  // before the first Snapshot is taken.
  ASSERT_TRUE(loop.Finish());
  // Light made from nothing but blocks. It gives the start values here and the expected ones at
  // the end.
  auto light = [traits](const Snapshot& around) {
    std::array<SectionLight, SECTIONS> made;
    FirstLight(around.Around(), traits, {}, made);
    return made;
  };
  ForEachInner([&](int x, int z) {
    loop.Jobs.Compute(
        {WorkClass::Near, x * 16, z * 16}, [=, around = Snapshot(square, x, z)] { return light(around); },
        [&square, x, z](auto made) { square.At(x, z).Light = std::move(made); });
  });
  // The flood goes on from the light that is there, so digging waits for all of it.
  ASSERT_TRUE(loop.Finish());

  std::mt19937 random(1);
  LightFlood flood;
  constexpr ItemId BLOCKS[] = {ItemId::Air, ItemId::Torch, ItemId::Stone, ItemId::Leaves, ItemId::Flowing_Water};
  for (int frame = 0; frame < 30; ++frame) {
    std::vector<LightChange> changes;
    for (int i = 0; i < 8; ++i) {
      // Columns 3 to 5. Even 15 cells further out one is still in columns 2 to 6, all of them
      // inner ones.
      const int x = int(48 + random() % 48), y = int(30 + random() % 60), z = int(48 + random() % 48);
      ColumnSections& column = square.At(x >> 4, z >> 4);
      // The old block must be noted before the next statement overwrites it. Cell takes the full
      // height, while Cells is split into sections, hence y >> 4 and y & 15 below.
      changes.push_back({x, y, z, column.Cell(CellIndex(x & 15, y, z & 15))});
      column.Cells[size_t(y >> 4)].Writable()[CellIndex(x & 15, y & 15, z & 15)] =
          BlockData(BLOCKS[random() % std::size(BLOCKS)], 0);
      for (int i = 0; i < 27; ++i) {  // the cells around it may look different now
        // The three offsets run from -1 to 1, so an edit at x = 48 also marks column 2, because 47
        // >> 4 is 2.
        square.Changed((x + i % 3 - 1) >> 4, (z + i / 3 % 3 - 1) >> 4, (y + i / 9 - 1) >> 4);
      }
    }
    // Runs before meshes are ordered, so that their snapshots hold the new light along with the
    // new blocks. It reports changed sections through Changed, which raises Wanted too.
    flood.Run(changes, square, traits, {});
    ForEachInner([&](int x, int z) {
      const size_t column = size_t(x * COLUMNS_ACROSS + z);
      for (int section = 0; section < SECTIONS; ++section) {
        const int wanted = square.Wanted[column][size_t(section)];
        if (wanted == square.Seen[column][size_t(section)]) continue;
        square.Seen[column][size_t(section)] = wanted;
        loop.Jobs.Compute(
            WorkClass::Mesh, [section, around = Snapshot(square, x, z)] { return around.CornersOfMesh(section); },
            [&square, column, section, wanted](size_t corners) {
              // A result counts if nothing changed since it was ordered; one that comes late is
              // dropped, and the newer order fills the place.
              if (wanted == square.Wanted[column][size_t(section)]) square.Corners[column][size_t(section)] = corners;
            });
      }
      if (frame % 10 == 0) {
        // Packing reads its own copy of the cells while digging goes on, and the size it returns
        // is not used.
        loop.Jobs.Compute(
            WorkClass::Packing,
            [cells = square.At(x, z).Cells] {
              std::vector<std::byte> packed;
              return PackCells(cells, packed);
            },
            [](size_t) {});
      }
    });
    loop.Run();
  }
  ASSERT_TRUE(loop.Finish());
  ForEachInner([&](int x, int z) {
    const Snapshot around(square, x, z);
    const size_t column = size_t(x * COLUMNS_ACROSS + z);
    // Light carried along through 30 frames of edits must equal, byte for byte, light made afresh
    // from the final blocks.
    const std::array<SectionLight, SECTIONS> expected = light(around);
    for (int section = 0; section < SECTIONS; ++section) {
      const SectionLight& is = square.At(x, z).Light[size_t(section)];
      EXPECT_EQ(std::memcmp(is.Data(), expected[size_t(section)].Data(), SectionLight::BYTES), 0)
          << "light of " << x << " " << z << " " << section;
      // No mesh was ordered for a section without changes, so its Corners are still 0 and say
      // nothing.
      if (!square.Wanted[column][size_t(section)]) continue;
      EXPECT_EQ(square.Corners[column][size_t(section)], around.CornersOfMesh(section))
          << "mesh of " << x << " " << z << " " << section;
    }
  });
}

}  // namespace
}  // namespace Qel::Quarvo

/*
 * Times the meshing of sections and the filtering of a whole view by visibility. Both benchmarks
 * first walk the shared land untimed to gather their input, then repeat the measured call on it.
 * The land must already be lit, which getting it ensures.
 */
#include <benchmark/benchmark.h>

#include "benchmarks/native/Ground.h"
#include "blocks/looks/GameMeshTables.h"
#include "native/Mesher.h"

namespace Qel::Native {
namespace {

enum Which { Surface, Caves, All };

// Sections of the land in turn: those with open sky and ground, those below them, or every one.
void MeshSections(benchmark::State& state, Which which) {
  Ground& ground = Ground::Get();
  const MeshTables& tables = Quarvo::GameMeshTables();
  MeshBuffers out;
  std::vector<SectionMeshInput> inputs;
  size_t quads = 0;
  // Meshing is given the neighbours as well, and the outermost columns have no light. Starting at
  // 2 and ending at 31 keeps the neighbours within the lit columns 1 to 32.
  for (int x = 2; x < Ground::SIZE - 2; ++x) {
    for (int z = 2; z < Ground::SIZE - 2; ++z) {
      for (int section = 0; section < SECTIONS; ++section) {
        SectionMeshInput input{.Columns = ground.Around(x, z), .Section = section};
        MeshSection(input, tables, nullptr, out);
        const SectionLight& light = ground.At(x, z).Light[size_t(section)];
        bool isOpen = false;
        for (int i = 0; i < SECTION_CELLS; ++i) isOpen = isOpen || light[i].SkyLight() == 15;
        // One cell with sky light 15 makes a section open. Surface keeps the open ones and Caves
        // the others, both without empty meshes; All keeps even those.
        if (which != All && (out.IsEmpty() || isOpen != (which == Surface))) continue;
        inputs.push_back(input);
        // A quad has four corners, so 24 positions count as 6 quads.
        quads += out.Positions.size() / 4;
      }
    }
  }
  size_t at = 0;
  for (auto _ : state) {
    MeshSection(inputs[at], tables, nullptr, out);
    benchmark::DoNotOptimize(out);
    if (++at == inputs.size()) at = 0;
  }
  state.counters["quads"] = double(quads) / double(inputs.size());
}
BENCHMARK_CAPTURE(MeshSections, , Surface)->Name("mesh.surface");
BENCHMARK_CAPTURE(MeshSections, , Caves)->Name("mesh.cave");
BENCHMARK_CAPTURE(MeshSections, , All)->Name("mesh.every_section");

// A view of 17 columns across, all of it open at first sight.
void Filter(benchmark::State& state) {
  Ground& ground = Ground::Get();
  constexpr int SIZE = 17;
  std::vector<uint32_t> masks, work;
  MeshBuffers out;
  for (int x = 2; x < 2 + SIZE; ++x) {
    for (int z = 2; z < 2 + SIZE; ++z) {
      for (int section = 0; section < SECTIONS; ++section) {
        MeshSection({.Columns = ground.Around(x, z), .Section = section}, Quarvo::GameMeshTables(), nullptr, out);
        masks.push_back(out.VisibilityMask);
      }
    }
  }
  for (auto _ : state) {
    // Each round starts from the same masks again. The copy is part of the measured time, but
    // reuses the storage after the first round.
    work = masks;
    FilterVisible(CullingAlgorithms::SphericalWaveAndFiltering, work, SIZE, 5);
    benchmark::DoNotOptimize(work.data());
  }
}
BENCHMARK(Filter)->Name("mesh.filter_visible");

}  // namespace
}  // namespace Qel::Native

// The land: a pure function of the seed. One Terrain serves all threads at once; what it returns never depends on the
// order of the questions, on the number of threads or on the machine.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"
#include "native/BiomeId.h"
#include "native/Section.h"

namespace Qel::Native {

struct TerrainOptions {
  int64_t Seed = 0;
  KitloCore::WorldType WorldType{};
  bool UseDecorations = true, UseDungeons = true, UseWaterLakes = true, UseLavaLakes = true, UseVillages = true;
};

// An interactive block or a creature that the land comes with; the game registers it when the column is installed.
enum class SpawnCollectorType : uint8_t { Block = 0, CartTNT = 1, Witch = 2 };
struct SpawnCollectorElem {
  KitloCore::Vector3i Pos;  // world
  SpawnCollectorType Type = SpawnCollectorType::Block;
  uint8_t Data = 0;  // loot table, spawner table or ammunition, by the block's kind
};

struct GeneratedColumn {
  std::array<SectionCells, SECTIONS> Cells;
  std::array<uint8_t, COLUMN_AREA> Biomes{};  // BiomeId by PlaneIndex
  BiomeId Biome = BiomeId::Default;           // the one found most often
  bool HasVillage = false;
  std::vector<SpawnCollectorElem> Reports;
};

class Terrain {
 public:
  explicit Terrain(const TerrainOptions& options);
  ~Terrain();

  // `x` and `z` are the column's corner in blocks, multiples of 16. Any thread.
  GeneratedColumn Provide(KitloCore::DimensionType dimension, int x, int z) const;

  KitloCore::Vector3i SpawnPosition(KitloCore::Vector3i wanted) const;  // dry land near `wanted`; y is left alone
  // Degrees times 100: it rains from 16 on; below that everything under the sky is covered by snow or ice.
  float Temperature(int x, int y, int z) const;
  std::optional<KitloCore::Vector3i> FindNearestVillage(KitloCore::Vector3i from, int radius) const;  // bounded search

  bool IsAtSwampHut(int x, int z) const;  // or close to one

  const TerrainOptions& Options() const;

 private:
  struct Impl;
  std::unique_ptr<Impl> _impl;
};

}  // namespace Qel::Native

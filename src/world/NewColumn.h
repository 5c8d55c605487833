// Everything that a column brings into the world, made on a worker from the land or from a save.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "native/Heights.h"
#include "native/Section.h"

namespace Qel::Quarvo {

class Chunk;

// The records of what a column holds beyond its cells: contents of chests, dropped items, creatures, circuits. Workers
// parse it, the main thread registers it.
class IColumnRecords {
 public:
  virtual ~IColumnRecords() = default;
  // Called when the column stands in the world with its blocks and links. A failing record must not keep others out.
  virtual void Register(Chunk& chunk) = 0;
};

using ColumnCells = std::array<Native::SectionCells, Native::SECTIONS>;

struct NewColumn {
  ColumnCells Cells;
  Native::ColumnMaps Maps;  // Native::MakeMaps() of these cells
  std::array<uint8_t, Native::COLUMN_AREA> Biomes{};
  int BiomeId = -1;  // the most frequent one; below 0 it is counted
  bool HasVillage = false;
  bool IsGenerated = false;  // fresh land: not saved yet
  int WaterHeight = 0;
  std::unique_ptr<IColumnRecords> Records;  // may be null
};

}  // namespace Qel::Quarvo

// Tells what people have built from the land around it, so that no building plan takes the place of a house unasked.
// Main thread; good until the end of the frame.
#pragma once

#include <deque>
#include <optional>

#include "native/Terrain.h"

namespace Qel::Quarvo {

class Chunk;
class IServiceLocator;
class VoxelPtr;

class WildLand {
 public:
  explicit WildLand(const IServiceLocator& container) : _container(container) {}

  // Whether the block was made or placed by people. Earth, plants, snow and water never count: they also come by
  // themselves. Trees, rock and ice count where the seed has none. `index`: of the cell in its column.
  bool IsBuilt(const Chunk& column, int index);

  struct Heights {
    int Ground, Roof;  // of the lowest free cell above the land, and of the free one above all blocks
  };
  // The building above which a place lies, as wide as `reach` blocks to each side. None: there is only land or a floor.
  std::optional<Heights> FindBuilding(const VoxelPtr& above, int reach);

 private:
  struct Column {
    const Chunk* Place;
    Native::GeneratedColumn Land;  // as the seed makes it
    bool IsFromSeed;
  };
  const Column& ColumnOf(const Chunk& column);
  Heights Measure(VoxelPtr below);

  const IServiceLocator& _container;
  std::deque<Column> _columns;
};

}  // namespace Qel::Quarvo

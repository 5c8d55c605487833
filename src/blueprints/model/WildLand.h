// Tells what people have built from the land around it, so that no building plan takes the place of a house unasked.
// Main thread; good until the end of the frame.
#pragma once

#include <deque>
#include <optional>

#include "native/Terrain.h"

namespace Qel::Quarvo {

class Chunk;
class IServiceLocator;
class IWorld;
class VoxelPtr;

class WildLand {
 public:
  explicit WildLand(const IServiceLocator& container) : _container(container) {}

  // Whether something that only people make, as in a pen or a house, stands two blocks or less beside that place. On a
  // block so near to a fence, herds get over it: long animals reach across the gap. Land that is not loaded counts as
  // built: the fence may stand there.
  static bool IsNearBuildings(const IWorld& world, DimensionType dimension, Vector3i place);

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

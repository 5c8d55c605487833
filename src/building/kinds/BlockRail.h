// Rails: how they join each other and climb, and which way a cart takes. The shape lies in the additional byte of the
// block. Nothing joins where no column is loaded. Main thread.
#pragma once

#include <functional>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class EvolvedBlocks;
class IServiceLocator;
class IWorld;

namespace BlockRail {

// Where it has ends. A climbing one leads up to the side that it names, and lies in the lower cell.
enum Dirs : uint8_t { West = 1, North = 2, East = 4, South = 8, Asc = 16 };
enum RailDir : uint8_t {
  NONE = 0,
  EAST_WEST = East | West,
  NORTH_SOUTH = North | South,
  NORTH_WEST = North | West,
  NORTH_EAST = North | East,
  SOUTH_WEST = South | West,
  SOUTH_EAST = South | East,
  ASCENDING_WEST = Asc | West,
  ASCENDING_NORTH = Asc | North,
  ASCENDING_EAST = Asc | East,
  ASCENDING_SOUTH = Asc | South,
};
enum class Turn { Degree0, Degree90, Degree180, Degree270 };

constexpr bool IsExtRail(ItemId id) {  // these do something, and never curve
  return id == ItemId::Powered_Rail || id == ItemId::Detector_Rail || id == ItemId::Activator_Rail;
}
constexpr bool IsRail(ItemId id) { return id == ItemId::Rail || IsExtRail(id); }

using BlockReader = std::function<BlockData(Vector3i place)>;  // for rails of no loaded world, too

// `step`: to a side, and perhaps one up or down.
bool IsConnect(const BlockReader& at, Vector3i place, Vector3i step);
int ConnectNums(const BlockReader& at, Vector3i place);
bool CanConnect(const BlockReader& at, Vector3i place, Vector3i step);  // or could, if it turned
BlockData Construct(const BlockReader& at, ItemId id, uint8_t decor, Vector3i place);

BlockReader In(const IWorld& world, DimensionType dimension);
inline bool IsConnect(const IWorld& world, DimensionType dimension, Vector3i place, Vector3i step) {
  return IsConnect(In(world, dimension), place, step);
}
inline int ConnectNums(const IWorld& world, DimensionType dimension, Vector3i place) {
  return ConnectNums(In(world, dimension), place);
}
inline BlockData Construct(const IWorld& world, DimensionType dimension, ItemId id, uint8_t decor, Vector3i place) {
  return Construct(In(world, dimension), id, decor, place);
}
Vector3i LookAngle2Dir(float lookAngle);  // degrees; zero unless nearly along an axis
Vector3i GetDir(IWorld& world, DimensionType dimension, Vector3i place, Vector3i lookDir);  // a cart's next step
BlockData Rotate(BlockData rail, Turn turn);

// --- Each writes at once and adds to the batch, which its owner announces.
// `force` sets one where there is none; else what is joined at both ends stays. `check`: neighbours turn to it.
void BuildRails(IWorld& world, DimensionType dimension, Vector3i place, EvolvedBlocks& updated, ItemId id,
                uint8_t decor, bool check, bool force);
void CheckAndBuildNeighbors(IWorld& world, DimensionType dimension, Vector3i place, EvolvedBlocks& updated,
                            bool alsoClimbing);
bool Switch(IWorld& world, DimensionType dimension, Vector3i place);  // a curve swings to its other way
bool CheckAndRemoveRailAt(IServiceLocator& container, DimensionType dimension, Vector3i place, EvolvedBlocks& updated,
                          bool drop, bool buildNeighbors, bool alsoClimbing);
// Those that lie on a block which has gone, or climb onto it.
void CheckAndRemoveRailsNear(IServiceLocator& container, DimensionType dimension, Vector3i place,
                             EvolvedBlocks& updated, bool drop);

}  // namespace BlockRail
}  // namespace Qel::Quarvo

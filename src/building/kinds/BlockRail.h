// Rails: how they join each other and climb, and which way a cart takes. The shape is stored in the additional byte of
// the block. A new rail is not joined to columns that are not loaded, but one that leads there already is not turned
// away. Main thread.
#pragma once

#include <functional>

#include "kitlo/Utils.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class EvolvedBlocks;
class IServiceLocator;
class IWorld;

namespace BlockRail {

// The ends of a rail. With Asc it climbs towards the named side, from the lower cell.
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

constexpr bool IsExtRail(ItemId id) { return IsRail(id) && id != ItemId::Rail; }  // special rails, which never curve

using BlockReader = std::function<BlockData(Vector3i place)>;  // for rails of no loaded world, too

// Whether two rails are joined. `step`: from the first to the second, at most one block up or down.
bool IsConnect(const BlockReader& at, Vector3i place, Vector3i step);
int ConnectNums(const BlockReader& at, Vector3i place);
bool CanConnect(const BlockReader& at, Vector3i place, Vector3i step);  // also if the other rail could turn to it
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
Vector3i LookAngle2Dir(float lookAngle);  // from degrees; zero unless nearly along an axis
Vector3i GetDir(IWorld& world, DimensionType dimension, Vector3i place, Vector3i lookDir);  // the next step of a cart
BlockData Rotate(BlockData rail, Turn turn);

// --- Changing rails. Each function writes at once and adds its changes to `updated`, which the caller announces.
// `force`: places a rail in any cell. Else only an existing rail is turned, if it is not joined at both ends. `check`:
// its neighbours are turned, too.
void BuildRails(IWorld& world, DimensionType dimension, Vector3i place, EvolvedBlocks& updated, ItemId id,
                uint8_t decor, bool check, bool force);
void CheckAndBuildNeighbors(IWorld& world, DimensionType dimension, Vector3i place, EvolvedBlocks& updated,
                            bool alsoClimbing);
bool Switch(IWorld& world, DimensionType dimension, Vector3i place);  // turns a curve to another side; false: no curve
bool CheckAndRemoveRailAt(IServiceLocator& container, DimensionType dimension, Vector3i place, EvolvedBlocks& updated,
                          bool drop, bool buildNeighbors, bool alsoClimbing);
// Removes a rail only if it climbs towards that side. Its neighbours stay as they are.
bool CheckAndRemoveAscRailAt(IServiceLocator& container, DimensionType dimension, Vector3i place, Dirs side,
                             EvolvedBlocks& updated, bool drop);
// Removes rails that lay on a block that was removed, or climbed onto it.
void CheckAndRemoveRailsNear(IServiceLocator& container, DimensionType dimension, Vector3i place,
                             EvolvedBlocks& updated, bool drop);

}  // namespace BlockRail
}  // namespace Qel::Quarvo

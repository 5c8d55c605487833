// Questions about places and blocks that many rules share. No state. Main thread, except the pure arithmetic.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3iD.h"
#include "native/BlockData.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IServiceLocator;
class IWorld;
class VoxelPtr;

QEL_ENUM(ExtendedDirection, uint8_t, None = 0, Default = 1, South = 2, East = 3, North = 4, West = 5, Up = 6, Down = 7,
         NE = 8, NW = 9, SE = 10, SW = 11)

namespace BlockHelper {

// --- Places. A column is named by its corner: x and z rounded down to multiples of 16.
constexpr Vector2i WorldToChunkPosition(Vector3i p) { return {p.x & ~15, p.z & ~15}; }
constexpr Vector2i WorldToChunkPosition(Vector2i p) { return {p.x & ~15, p.z & ~15}; }
constexpr Chunk2i WorldToChunk2iPosition(Vector3i p, DimensionType dimension) {
  return {WorldToChunkPosition(p), dimension};
}
constexpr Chunk2i WorldToChunkPosition(const Vector3iD& p) { return {WorldToChunkPosition(p.Pos), p.Dim}; }
constexpr Vector3i WorldToBlockArrayPos(Vector3i p) { return {p.x & 15, p.y, p.z & 15}; }  // inside the column
constexpr Vector3i WorldToChunkletArrayPosition(Vector3i p) { return {p.x & 15, p.y % 16, p.z & 15}; }
constexpr Vector3i WorldToChunkletPosition(Vector3i p) { return {p.x & ~15, p.y & ~15, p.z & ~15}; }
constexpr Vector3i BlockArrayToWorldPos(Vector2i chunkPos, int x, int y, int z) { return Vector3i(x, y, z) + chunkPos; }
constexpr WorldPositionInfo GetWorldPositionInfo(Vector3i p) {
  return {.WorldPos = p, .ChunkPos = WorldToChunkPosition(p), .InChunkPos = WorldToBlockArrayPos(p)};
}
BlockDataPosition ToBlockDataPosition(const IServiceLocator& container, DimensionType dimension, Vector3i worldPos);
// Biomes are chosen for squares of 128, centred on multiples of 128.
constexpr Vector2i WorldToBiomePosition(int x, int z) {
  return {MathHelper::WrapAdd(x, 64) & ~127, MathHelper::WrapAdd(z, 64) & ~127};
}
constexpr Vector2i WorldToBiomePosition(Vector2i p) { return WorldToBiomePosition(p.x, p.z); }

// --- The sides to which fences, walls, panes and gates connect: West 1, North 2, East 4, South 8.
int AddDirectionToByte(int currentData, Vector3i from, Vector3i to);
int RemoveDirectionFromByte(int currentData, Vector3i from, Vector3i to);
int AddDirectionToByte(int currentData, Direction direction);  // up and down connect nothing
int RemoveDirectionFromByte(int currentData, Direction direction);
int AddDirectionToByte(int currentData, ExtendedDirection direction);
int RemoveDirectionFromByte(int currentData, ExtendedDirection direction);

// --- Directions
// The direction in which a block lies: x counts before z, z before y. South when both places are the same.
Direction GetDirectionToBlock(Vector3i from, Vector3i to, bool withY);
Vector3i GetVectorFromDirection(Direction dir);                       // a step; zero for no direction
Direction GetDirectionFromVector(Engine::Vec3 vector);                // one of the four; South for the zero vector
Direction GetDirectionFromNormal(Engine::Vec3 normal, bool inverse);  // South for what is no axis
Direction Inverse(Direction direction);                               // no direction stays none
Direction GetOppositeDirection(Direction dir);                        // no direction gives South
Direction GetPlus90Direction(Direction from);                         // South, West, North, East
Direction GetMinus90Direction(Direction from);

// --- Kinds of blocks, by their state. Blueprints are none of these.
bool IsDoor(BlockData block);
bool IsOpenDoor(BlockData block);
bool IsFence(BlockData block);  // gates and walls too
bool IsStairs(BlockData block);
bool IsSlope(BlockData block);
bool IsTrapdoor(BlockData block);
bool IsUpperTrapDoor(BlockData block);  // closed, in the upper half
bool IsFenceGate(BlockData block);
bool IsDrySponge(BlockData block);
bool IsIce(BlockData block);

// --- The kind of the block at a place; Void where nothing is loaded.
ItemId GetBlock(const Chunk* chunk, int x, int y, int z);  // local, at most one block outside on one axis
inline ItemId GetBlock(const BlockDataPosition& place) {
  return GetBlock(place.Chunk, place.InChunkPos.x, place.InChunkPos.y, place.InChunkPos.z);
}
ItemId GetBlock(IWorld& world, Vector3i worldPos);
// Reads a value at a place relative to a column, up to 16 blocks outside it. Where no column is loaded `otherwise` is
// asked with the starting column and the place in the world.
BlockDataPosition GetNear(Chunk& chunk, int x, int z);
template <class Read, class Otherwise>
auto GetBlockValue(Chunk& chunk, int x, int y, int z, Read read, Otherwise otherwise) {
  const BlockDataPosition place = GetNear(chunk, x, z);
  return place.Chunk ? read(*place.Chunk, place.InChunkPos.x, y, place.InChunkPos.z)
                     : otherwise(chunk, place.WorldPos.x, y, place.WorldPos.z);
}

bool IsWater(const Chunk& chunk, int x, int z, int waterHeight);  // at that height of a place in the column
bool IsLava(const Chunk& chunk, int x, int z, int waterHeight);
void LogBlocksInChunklet(const BlockDataPosition& place);  // logs which kinds of blocks there are

// --- Light. `skyLightLevel`: what the sky gives now, 0..15.
int GetBlockLight(const Chunk& chunk, Vector3i inChunkPos, float skyLightLevel);  // the sky counts only at full day
int GetBlockLight(IWorld& world, Vector3i worldPos, float skyLightLevel);         // 15 where nothing is loaded
int GetSkyLight(IWorld& world, Vector3i worldPos, float skyLightLevel, int defaultSkyLight);

// --- Neighbourhoods; only loaded places.
std::vector<BlockDataPosition> GetNeighborsBlocksCustom(IWorld& world, Vector3i worldPos,
                                                        std::span<const Vector3i> shifts);
std::vector<BlockDataPosition> GetAdjacentBlocks(IWorld& world, Vector3i worldPos);  // the six neighbours
// The block at the start, whatever it is, and the fitting blocks that connect to it: up to five more than asked for.
std::vector<BlockDataPosition> GetBlocksArea(IWorld& world, Vector3i worldPos,
                                             const std::function<bool(BlockData)>& isBlockCorrect, int maxBlocks);

// --- Searches
// The nearest place of air, or two cells of it above one another for a player; the place itself when there is none.
Vector3i GetNearestEmptyBlock(IWorld& world, Vector3i pos, bool excludeInitialUpCheck, bool checkForPlayer);
struct BlockUnderData {
  bool IsOk = false;  // the column is loaded
  Engine::Vec3 Position{0};
};
BlockUnderData CheckBlockUnder(IWorld& world, Vector3i blockPos);  // where a falling item comes to rest
Vector3i FindNearestFloor(IWorld& world, Vector3i pos);            // the free cell on the floor at or under a place

// --- Blocks whose state tells whether they stop bodies: doors, trapdoors, gates; also the cell above a fence. False:
// ask the kind of the block. `data` is judged as if it stood at `ptr`; kinds on the list never stop anybody.
bool IsCustomCollider(IWorld& world, Vector3i pos, bool& treatAsCollider);
bool IsCustomCollider(const VoxelPtr& ptr, BlockData data, bool& treatAsCollider,
                      std::span<const ItemId> excludeList = {});
// IsCustomCollider for blocks without a world, on any thread. `below`: the block below it.
bool IsCustomCollider(BlockData data, BlockData below, bool& treatAsCollider, std::span<const ItemId> excludeList);

// --- The functions above with a dimension. Without one they look where the local player is.
ItemId GetBlock(IWorld& world, DimensionType dimension, Vector3i worldPos);
int GetBlockLight(IWorld& world, DimensionType dimension, Vector3i worldPos, float skyLightLevel);
int GetSkyLight(IWorld& world, DimensionType dimension, Vector3i worldPos, float skyLightLevel, int defaultSkyLight);
std::vector<BlockDataPosition> GetNeighborsBlocksCustom(IWorld& world, DimensionType dimension, Vector3i worldPos,
                                                        std::span<const Vector3i> shifts);
std::vector<BlockDataPosition> GetAdjacentBlocks(IWorld& world, DimensionType dimension, Vector3i worldPos);
std::vector<BlockDataPosition> GetBlocksArea(IWorld& world, DimensionType dimension, Vector3i worldPos,
                                             const std::function<bool(BlockData)>& isBlockCorrect, int maxBlocks);
Vector3i GetNearestEmptyBlock(IWorld& world, DimensionType dimension, Vector3i pos, bool excludeInitialUpCheck,
                              bool checkForPlayer);
BlockUnderData CheckBlockUnder(IWorld& world, DimensionType dimension, Vector3i blockPos);
Vector3i FindNearestFloor(IWorld& world, DimensionType dimension, Vector3i pos);
bool IsCustomCollider(IWorld& world, DimensionType dimension, Vector3i pos, bool& treatAsCollider);

}  // namespace BlockHelper
}  // namespace Qel::Quarvo

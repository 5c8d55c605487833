/*
 * Works out facts about blocks and places from block states and loaded columns: connection bits,
 * directions, kinds, light, neighbours, free cells and collision. The overloads that take a
 * dimension do the work, and those at the end fill in the current one. Place queries mostly get a
 * position or a block from the world and then treat a missing column in their own way: they skip
 * it, report Void or return a default. The collision test narrows in steps, from a place to a pair
 * of blocks, so that its rules can also run without a world.
 */
#include "world/BlockHelper.h"

#include <algorithm>
#include <string>
#include <unordered_set>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "helpers/game/BlockIds.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "shell/IServiceLocator.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo::BlockHelper {

using enum ItemId;

BlockDataPosition ToBlockDataPosition(const IServiceLocator& container, DimensionType dimension, Vector3i worldPos) {
  return container.World()->GetBlockDataPosition(dimension, worldPos);
}

// --- Connections

namespace {

// The table follows the order South, East, North, West; the zeros leave a byte as it is when the
// direction is not to a side.
int SideBit(Direction direction) {
  constexpr int BITS[] = {8, 4, 2, 1, 0, 0, 0, 0};
  return BITS[int(direction) & 7];
}

// South is 2, so 8 >> 0 gives 8, and West is 5, so 8 >> 3 gives 1. The diagonals, up, down and no
// direction give 0.
int SideBit(ExtendedDirection direction) {
  return direction >= ExtendedDirection::South && direction <= ExtendedDirection::West ? 8 >> (int(direction) - 2) : 0;
}

// The places should differ in x or z. Height is ignored here, so a place straight above or below
// counts as South, bit 8.
int SideBit(Vector3i from, Vector3i to) { return SideBit(GetDirectionToBlock(from, to, false)); }

}  // namespace

// Adding twice or removing what is not set changes nothing, and other bits stay. With data 5 (West
// and East), adding North gives 7; removing East from that gives 3.
int AddDirectionToByte(int data, Vector3i from, Vector3i to) { return data | SideBit(from, to); }
int RemoveDirectionFromByte(int data, Vector3i from, Vector3i to) { return data & ~SideBit(from, to); }
int AddDirectionToByte(int data, Direction direction) { return data | SideBit(direction); }
int RemoveDirectionFromByte(int data, Direction direction) { return data & ~SideBit(direction); }
int AddDirectionToByte(int data, ExtendedDirection direction) { return data | SideBit(direction); }
int RemoveDirectionFromByte(int data, ExtendedDirection direction) { return data & ~SideBit(direction); }

// --- Directions

Direction GetDirectionToBlock(Vector3i from, Vector3i to, bool withY) {
  // The first axis that differs decides, not the longest: from (0, 0, 0) to (1, 0, -5) is East.
  if (to.x != from.x) return to.x < from.x ? Direction::West : Direction::East;
  if (to.z != from.z) return to.z < from.z ? Direction::South : Direction::North;
  if (!withY || to.y == from.y) return Direction::South;
  return to.y < from.y ? Direction::Down : Direction::Up;
}

Vector3i GetVectorFromDirection(Direction dir) { return ToV3i(dir); }
Direction GetDirectionFromVector(Engine::Vec3 v) { return ToDirection4(v); }

Direction GetDirectionFromNormal(Engine::Vec3 normal, bool inverse) {
  for (int i = 0; i < 6; ++i)
    if (Engine::Same(normal, ToV3(Direction(i)))) return inverse ? Inverse(Direction(i)) : Direction(i);
  // This fallback is South even when `inverse` is set.
  return Direction::South;
}

Direction Inverse(Direction direction) { return direction < Direction::Default ? Anti(direction) : direction; }
Direction GetOppositeDirection(Direction dir) { return ToOpposite(dir); }
// Adding 3 modulo 4 is one step back in the order of the enum: South 0 becomes 3, West. Values
// beyond West come back unchanged.
Direction GetPlus90Direction(Direction from) { return from <= Direction::West ? Direction((int(from) + 3) & 3) : from; }
Direction GetMinus90Direction(Direction from) {
  return from <= Direction::West ? Direction((int(from) + 1) & 3) : from;
}

// --- Kinds

bool IsDoor(BlockData block) { return Is::DoorType(block.ItemId()); }
// Only bit 4 of DecorId tells whether the door is open; the other bits may have any value.
bool IsOpenDoor(BlockData block) { return IsDoor(block) && block.DecorId() & 4; }

bool IsFenceGate(BlockData block) { return Is::FenceGate(block.ItemId()); }
bool IsFence(BlockData block) { return Is::FenceWall(block.ItemId()) || IsFenceGate(block); }

bool IsStairs(BlockData block) {
  return Traits()[block].DrawnType == BlockType::Stairs || block.ItemId() == EndStone_Stairs;  // missing in Traits()
}
bool IsSlope(BlockData block) {
  // Looked up with the decor as well, since the kind may differ between blocks of the same item.
  return BlockSet::GetBlock(block.ItemId(), block.DecorId()).BlockType() == BlockType::Slope;
}
bool IsTrapdoor(BlockData block) { return block.ItemId() == Wooden_Trapdoor || block.ItemId() == Iron_Trapdoor; }
bool IsUpperTrapDoor(BlockData block) { return IsTrapdoor(block) && block.AdditionalData() == 0; }
bool IsDrySponge(BlockData block) { return block.ItemId() == Sponge && block.DecorId() == 0; }
bool IsIce(BlockData block) {
  return block.ItemId() == Ice || (block.ItemId() == SlopeSpecial && block.DecorId() == 17);
}

// --- Single blocks

ItemId GetBlock(const Chunk* chunk, int x, int y, int z) {
  if (!chunk) return Void;
  // The coordinate is set, not wrapped, so x = -1 becomes 15 in the left column, but -2 would,
  // too. Only one branch runs: if x is outside, z must be inside. The height is passed on
  // unchecked.
  if (x < 0) {
    chunk = chunk->LeftNeighbor();
    x = 15;
  } else if (x >= 16) {
    chunk = chunk->RightNeighbor();
    x = 0;
  } else if (z < 0) {
    chunk = chunk->BackNeighbor();
    z = 15;
  } else if (z >= 16) {
    chunk = chunk->ForwardNeighbor();
    z = 0;
  }
  return chunk ? chunk->GetBlock(x, y, z).ItemId() : Void;
}

ItemId GetBlock(IWorld& world, DimensionType dimension, Vector3i worldPos) {
  return world.GetBlock(dimension, worldPos).ItemId();
}

BlockDataPosition GetNear(Chunk& chunk, int x, int z) {
  const Vector3i place = Vector3i(x, z) + chunk.WorldPos().Pos;
  // Joining x and z with | tests both at once, negative values included; only a place outside the
  // column costs a look-up. `at` may be null, and WorldPos is still filled in then, because
  // GetBlockValue hands it to `otherwise`.
  Chunk* at = (x | z) & ~15 ? chunk.World().GetChunk(chunk.WorldPos().Dimension, place) : &chunk;
  // The local place can be taken from the world place because corners are multiples of 16: x = -1
  // from a column at 32 is 31 in the world and 15 in its own column.
  return {.WorldPos = place, .Chunk = at, .InChunkPos = WorldToBlockArrayPos(place)};
}

bool IsWater(const Chunk& chunk, int x, int z, int waterHeight) {
  // x and z must lie inside this column; unlike GetBlock above, this does not step to a neighbour.
  return IsWaterId(chunk.GetBlock(x, waterHeight, z).ItemId());
}
bool IsLava(const Chunk& chunk, int x, int z, int waterHeight) {
  return IsLavaId(chunk.GetBlock(x, waterHeight, z).ItemId());
}

void LogBlocksInChunklet(const BlockDataPosition& place) {
  if (!place.Chunk) return;
  std::vector<ItemId> kinds;
  // The section of 16 layers around the place: height 37 gives the layers 32 to 47.
  const int bottom = place.WorldPos.y & ~15;
  for (int x = 0; x < 16; ++x)
    for (int z = 0; z < 16; ++z)
      for (int y = bottom; y < bottom + 16; ++y)
        if (const ItemId id = place.Chunk->GetBlock(x, y, z).ItemId(); std::ranges::find(kinds, id) == kinds.end())
          kinds.push_back(id);
  std::string text = "Blocks in chunklet: ";
  for (ItemId id : kinds) (text += KitloCore::ToString(id)) += " ";
  Core::DebugQel::Log(text);
}

// --- Light

int GetBlockLight(const Chunk& chunk, Vector3i inChunkPos, float skyLightLevel) {
  const LightData light = Chunk::IsInRange(inChunkPos) ? chunk.GetLightData(inChunkPos) : LightData::Undefined;
  // The division is between integers: it gives 1 at level 15 and 0 below. With sky light 12 and
  // block light 7 the result is 12 at level 15, but 7 at level 14.9.
  return std::max(light.SkyLight() * (int(skyLightLevel) / 15), light.BlockLight());
}

int GetBlockLight(IWorld& world, DimensionType dimension, Vector3i worldPos, float skyLightLevel) {
  const BlockDataPosition place = world.GetBlockDataPosition(dimension, worldPos);
  return place.Chunk ? GetBlockLight(*place.Chunk, place.InChunkPos, skyLightLevel) : 15;
}

int GetSkyLight(IWorld& world, DimensionType dimension, Vector3i worldPos, float skyLightLevel, int defaultSkyLight) {
  const BlockDataPosition place = world.GetBlockDataPosition(dimension, worldPos);
  // The order matters: the column must be there before its light is asked for, and its values are
  // used only once the light processor is ready.
  if (!place.Chunk || !place.Chunk->LightProcessor().IsReady() || !Chunk::IsInRange(place.InChunkPos))
    return defaultSkyLight;
  // Scales smoothly, unlike GetBlockLight: a stored 12 at level 7.5 gives 6.
  return MathHelper::RoundToInt(skyLightLevel / 15 * float(place.Chunk->GetLightData(place.InChunkPos).SkyLight()));
}

// --- Neighbourhoods

std::vector<BlockDataPosition> GetNeighborsBlocksCustom(IWorld& world, DimensionType dimension, Vector3i worldPos,
                                                        std::span<const Vector3i> shifts) {
  std::vector<BlockDataPosition> blocks;
  for (Vector3i shift : shifts) {
    // A table of shifts may contain the centre; the place never counts as its own neighbour.
    if (shift == Vector3i::Zero) continue;
    const BlockDataPosition place = world.GetBlockDataPosition(dimension, worldPos + shift);
    // Places without a column leave no gap, so an index in the result need not match the index in
    // `shifts`.
    if (place.Chunk) blocks.push_back(place);
  }
  return blocks;
}

std::vector<BlockDataPosition> GetAdjacentBlocks(IWorld& world, DimensionType dimension, Vector3i worldPos) {
  static constexpr Vector3i SIDES[] = {Vector3i::Left, Vector3i::Right, Vector3i::Forward,
                                       Vector3i::Back, Vector3i::Down,  Vector3i::Up};
  return GetNeighborsBlocksCustom(world, dimension, worldPos, SIDES);
}

std::vector<BlockDataPosition> GetBlocksArea(IWorld& world, DimensionType dimension, Vector3i worldPos,
                                             const std::function<bool(BlockData)>& isBlockCorrect, int maxBlocks) {
  static constexpr Vector3i SIDES[] = {Vector3i::Left,    Vector3i::Down, Vector3i::Back,
                                       Vector3i::Forward, Vector3i::Up,   Vector3i::Right};
  // `found` is both the result and the queue: the loop walks over it while it grows, so blocks
  // come out in order of their steps from the start.
  std::vector<BlockDataPosition> found = {world.GetBlockDataPosition(dimension, worldPos)};
  std::unordered_set<Vector3i> seen = {found[0].WorldPos};
  // The limit is tested before each block, not before each side. With a limit of 10 and 9 blocks
  // found, one more round may add six and end at 15. A limit of 1 or less returns just the start.
  for (size_t i = 0; i < found.size() && int(found.size()) < maxBlocks; ++i)
    for (Vector3i side : SIDES) {
      // `found` is indexed anew for each side because push_back may move its contents; a reference
      // kept across the loop would dangle.
      const BlockDataPosition next = world.GetBlockDataPosition(dimension, found[i].WorldPos + side);
      // Only accepted blocks are remembered, so a refused one can be tested again from another
      // side. The predicate should give the same answer each time.
      if (!next.Chunk || seen.contains(next.WorldPos) || !isBlockCorrect(next.BlockData())) continue;
      // Marked when found, not when its turn comes; otherwise a block reached from two sides would
      // be listed twice.
      seen.insert(next.WorldPos);
      found.push_back(next);
    }
  return found;
}

// --- Searches

Vector3i GetNearestEmptyBlock(IWorld& world, DimensionType dimension, Vector3i pos, bool excludeInitialUpCheck,
                              bool checkForPlayer) {
  if (pos.y & ~127) return pos;
  auto isAir = [&](Vector3i p) { return GetBlock(world, dimension, p) == Air; };
  // The cell above is preferred to the rest of the first ring. For a player it gets no such
  // preference, as one free cell is not enough.
  if (!excludeInitialUpCheck && !checkForPlayer && isAir(pos + Vector3i::Up)) return pos + Vector3i::Up;

  // Each r is the shell of a cube around the place. The bound keeps the shell at height 125 or
  // below, so the second cell for a player is at most 126: from height 64, r ends at 61. From 125
  // upwards nothing is searched.
  for (int r = 1; r < 126 - pos.y; ++r) {
    bool isAnythingLoaded = false;
    for (int x = -r; x <= r; ++x)
      for (int y = std::max(-r, -pos.y); y <= r; ++y) {
        // Off the faces in x and y only the two ends z = -r and z = r belong to the shell, hence
        // the stride of 2 * r. Smaller shells are not visited again.
        const bool isInside = std::abs(x) < r && std::abs(y) < r;
        for (int z = -r; z <= r; z += isInside ? 2 * r : 1) {
          const Vector3i p = pos + Vector3i(x, y, z);
          const ItemId id = GetBlock(world, dimension, p);
          isAnythingLoaded |= id != Void;
          // Nearest means the smallest shell, not the shortest line. Within a shell low x, then
          // low y, then low z win, so the corner (-1, -1, -1) comes before the direct neighbour
          // (-1, 0, 0).
          if (id == Air && (!checkForPlayer || isAir(p + Vector3i::Up))) return p;
        }
      }
    if (!isAnythingLoaded) break;  // nothing farther out is loaded, either
  }
  return pos;
}

BlockUnderData CheckBlockUnder(IWorld& world, DimensionType dimension, Vector3i p) {
  const Chunk* chunk = world.GetChunk(dimension, p);
  if (!chunk) return {};
  // The test begins with the block beneath p; the cell of p itself is not examined. With the
  // topmost collider at 60 the result is 61. The column stays the same, as only the height
  // changes.
  int y = p.y;
  while (!IsCollider(chunk->GetBlock(p.x & 15, y - 1, p.z & 15))) --y;
  return {.IsOk = true, .Position = {p.x, y, p.z}};
}

Vector3i FindNearestFloor(IWorld& world, DimensionType dimension, Vector3i pos) {
  // First down to a collider, then up out of it: from air at 70 over ground at 64 the pointer goes
  // to 64 and ends at 65. Inside rock the first loop does nothing and the second climbs to the
  // first free cell. The limits stop the descent at local height 0 and the climb at 124.
  VoxelPtr ptr(world, dimension, pos);
  while (!ptr.IsCollider() && ptr.LocalY() >= 1) ptr.GoDown();
  while (ptr.IsCollider() && ptr.LocalY() <= 123) ptr.GoUp();
  return ptr.WorldPos();
}

// --- Collision

bool IsCustomCollider(IWorld& world, DimensionType dimension, Vector3i pos, bool& treatAsCollider) {
  const VoxelPtr ptr(world, dimension, pos);
  return IsCustomCollider(ptr, ptr.BlockData(), treatAsCollider);
}

bool IsCustomCollider(const VoxelPtr& ptr, BlockData data, bool& treatAsCollider, std::span<const ItemId> excludeList) {
  return IsCustomCollider(data, ptr.GetDown().BlockData(), treatAsCollider, excludeList);
}

bool IsCustomCollider(BlockData data, BlockData below, bool& treatAsCollider, std::span<const ItemId> excludeList) {
  // Set first, so that the caller's variable is defined on every return, even when the answer is
  // left to the kind of the block.
  treatAsCollider = false;
  const ItemId id = data.ItemId();
  // True with `treatAsCollider` still false means decided, and passable. This comes before the
  // other rules, so even a closed door on the list stops nobody.
  if (std::ranges::find(excludeList, id) != excludeList.end()) return true;
  if (IsDoor(data)) {
    treatAsCollider = !IsOpenDoor(data);
    return true;
  }
  if (IsTrapdoor(data)) {
    // Masking out bit 2 accepts 0 and 2 as closed, so the half in which the trapdoor lies does not
    // matter; any other bit lets bodies through.
    treatAsCollider = (data.AdditionalData() & ~2) == 0;
    return true;
  }
  if (IsFenceGate(data)) {
    treatAsCollider = data.AdditionalData() == 0;
    return true;
  }
  switch (id) {
    case Cocoa:
      // Decided as passable, as `treatAsCollider` is still false.
      return true;
    case Portal:
      treatAsCollider = true;
      return true;
    case Air:
    case Flowing_Water:
    case Flowing_Lava:
    case Torch: {  // above a fence, which is 1.5 blocks high
      // Only the four kinds above get this far. Any other block over a fence is judged by its own
      // kind.
      const bool isGate = IsFenceGate(below);
      if (!isGate && below.ItemId() != Oak_Fence && below.ItemId() != Nether_Brick_Fence &&
          below.ItemId() != Cobblestone_Wall)
        return false;
      // A fence or wall always reaches into this cell, a gate only while closed. Air over an open
      // gate therefore returns true with `treatAsCollider` false, while air over stone has already
      // returned false.
      treatAsCollider = !isGate || below.AdditionalData() == 0;
      return true;
    }
    default:
      return false;
  }
}

// --- Where the local player is

ItemId GetBlock(IWorld& world, Vector3i worldPos) { return GetBlock(world, world.CurrentDimension(), worldPos); }
int GetBlockLight(IWorld& world, Vector3i worldPos, float skyLightLevel) {
  // The current dimension is read at each call. Work that must stay in one dimension should keep
  // it and use the overloads that take it.
  return GetBlockLight(world, world.CurrentDimension(), worldPos, skyLightLevel);
}
int GetSkyLight(IWorld& world, Vector3i worldPos, float skyLightLevel, int defaultSkyLight) {
  return GetSkyLight(world, world.CurrentDimension(), worldPos, skyLightLevel, defaultSkyLight);
}
std::vector<BlockDataPosition> GetNeighborsBlocksCustom(IWorld& world, Vector3i worldPos,
                                                        std::span<const Vector3i> shifts) {
  return GetNeighborsBlocksCustom(world, world.CurrentDimension(), worldPos, shifts);
}
std::vector<BlockDataPosition> GetAdjacentBlocks(IWorld& world, Vector3i worldPos) {
  return GetAdjacentBlocks(world, world.CurrentDimension(), worldPos);
}
std::vector<BlockDataPosition> GetBlocksArea(IWorld& world, Vector3i worldPos,
                                             const std::function<bool(BlockData)>& isBlockCorrect, int maxBlocks) {
  return GetBlocksArea(world, world.CurrentDimension(), worldPos, isBlockCorrect, maxBlocks);
}
Vector3i GetNearestEmptyBlock(IWorld& world, Vector3i pos, bool excludeInitialUpCheck, bool checkForPlayer) {
  return GetNearestEmptyBlock(world, world.CurrentDimension(), pos, excludeInitialUpCheck, checkForPlayer);
}
BlockUnderData CheckBlockUnder(IWorld& world, Vector3i blockPos) {
  return CheckBlockUnder(world, world.CurrentDimension(), blockPos);
}
Vector3i FindNearestFloor(IWorld& world, Vector3i pos) {
  return FindNearestFloor(world, world.CurrentDimension(), pos);
}
bool IsCustomCollider(IWorld& world, Vector3i pos, bool& treatAsCollider) {
  return IsCustomCollider(world, world.CurrentDimension(), pos, treatAsCollider);
}

}  // namespace Qel::Quarvo::BlockHelper

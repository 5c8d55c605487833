/*
 * Plants one tree from a template in a chunk, with parts of it reaching into neighbouring chunks
 * where that is allowed. GenerateFeature picks and turns the template, and nothing is written
 * until the whole of it has passed the placement check. Wood and leaves come first, then dirt
 * under the trunk where firm ground is asked for, and for jungle trees vines and perhaps a cocoa
 * pod, which take only air that the earlier steps left. Writes go through SetBlockData, which also
 * notes changed blocks in `updated`.
 */
#include "generation/trees/TreeGenerator.h"

#include "core/RandomManager.h"
#include "native/BlockDatas.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

namespace {

constexpr int GROUND_DEPTH = 3;
constexpr float COCOA_CHANCE = 0.15f;
constexpr int LOWEST_COCOA = 3;

Vector3i At(Vector3i position, const TreeTemplate::Part& part) { return position + Vector3i(part.X, part.Y, part.Z); }

// Moves to the neighbouring column that a position lies in, x first; null when it is not loaded.
Chunk* Hop(Chunk* chunk, Vector3i& position) {
  // One hop per axis, so a position may lie at most 16 cells outside. (17, 70, -2) goes to the
  // right neighbour with x = 1, then to that one's back neighbour with z = 14. If the first hop
  // finds no chunk, the second is skipped.
  if (position.x < 0)
    chunk = chunk->LeftNeighbor(), position.x += 16;
  else if (position.x > 15)
    chunk = chunk->RightNeighbor(), position.x -= 16;
  if (chunk && position.z < 0)
    chunk = chunk->BackNeighbor(), position.z += 16;
  else if (chunk && position.z > 15)
    chunk = chunk->ForwardNeighbor(), position.z -= 16;
  return chunk;
}

}  // namespace

bool TreeGenerator::GenerateFeature(Chunk& chunk, Vector3i position, bool checkNeighbour, EvolvedBlocks& updated) {
  updated = {};
  // SetBlockData reads this flag while the tree is planted, so it must be set before PlaceTree.
  // With it, changes in `chunk` itself are noted too; without it, only those in its neighbours.
  updated.Success = checkNeighbour;
  int index = Core::RandomManager::Next(0, int(TreeTemplates(_kind).size()));
  int turns = TreeTemplates(_kind)[size_t(index)].Turns ? Core::RandomManager::Next(0, 3) : 0;
  const TreeTemplate& tree = TurnedTree(_kind, index, turns);
  if (!CheckIfTreeCanBePlacedHere(chunk, position, tree, checkNeighbour)) return false;
  PlaceTree(chunk, position, tree, updated);
  return true;
}

bool TreeGenerator::CheckIfTreeCanBePlacedHere(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                               bool checkNeighbour) const {
  if (!CanGrowInto(chunk.GetBlock(position).ItemId())) return false;
  ItemId ground = chunk.GetBlock(position + Vector3i::Down).ItemId();
  if (ground != ItemId::Grass_Block && ground != ItemId::Dirt) return false;
  // Vine cells are tested like wood and leaves, so one blocked vine cell refuses the tree as well.
  for (const TreeTemplate::Part& part : tree.Parts) {
    Vector3i place = At(position, part);
    if (!IsPointInChunk(place.x, place.y, place.z, checkNeighbour, &chunk)) return false;
    if (!CanGrowInto(GetBlockData(chunk, place, checkNeighbour).ItemId())) return false;
  }
  return true;
}

void TreeGenerator::PlaceTree(Chunk& chunk, Vector3i position, const TreeTemplate& tree, EvolvedBlocks& updated) {
  GenerateTree(chunk, position, tree, updated);
  if (_hasFirmGround) FillGroundUnderTheTrunk(chunk, position, tree, updated);
}

void TreeGenerator::GenerateTree(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                 EvolvedBlocks& updated) const {
  for (const TreeTemplate::Part& part : tree.Parts)
    if (part.Cell != TreeCell::Vine)
      SetBlockData(chunk, At(position, part),
                   BlockData(part.Cell == TreeCell::Wood ? MainBlockId : ItemId::Leaves, MainDecorId), updated);
}

void TreeGenerator::FillGroundUnderTheTrunk(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                            EvolvedBlocks& updated) {
  for (const TreeTemplate::Part& part : tree.Parts) {
    if (part.Y > 0 || part.Cell != TreeCell::Wood) continue;
    // All three cells are looked at, even below a solid one. A foot at y = 64 gets dirt at 63, 62
    // and 61 where there is air or water.
    for (int depth = 1; depth <= GROUND_DEPTH; ++depth) {
      Vector3i place = At(position, part) - Vector3i(0, depth, 0);
      ItemId there = GetBlockData(chunk, place, true).ItemId();
      if (there == ItemId::Air || there == ItemId::Flowing_Water)
        SetBlockData(chunk, place, BlockDatas::DirtBlock, updated);
    }
  }
}

BlockData TreeGenerator::GetBlockData(Chunk& chunk, Vector3i position, bool checkNeighbour) {
  if (!checkNeighbour || IsPointInChunk(position.x, position.y, position.z, false, &chunk))
    return chunk.GetBlock(position);
  // `position` is a copy, so Hop may change it to the owner's coordinates. A column that is not
  // loaded reads as air.
  const Chunk* owner = Hop(&chunk, position);
  return owner ? owner->GetBlock(position) : BlockDatas::AirBlock;
}

void TreeGenerator::SetBlockData(Chunk& chunk, Vector3i position, BlockData block, EvolvedBlocks& updated) {
  Chunk* owner = Hop(&chunk, position);
  if (!owner) return;
  owner->SetBlock(position, block, false);
  // Hop left `position` local to the owner, so the owner's world corner is added and not that of
  // `chunk`.
  if (owner != &chunk || updated.Success)
    updated.AddUpdatedBlock(*owner, position + owner->WorldPos().Pos, BlockDatas::AirBlock, block);
}

bool JungleTreeGenerator::CheckIfTreeCanBePlacedHere(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                                     bool checkNeighbour) const {
  auto isWater = [&](Vector3i place) { return chunk.GetBlock(place).ItemId() == ItemId::Flowing_Water; };
  // Water one block deep passes here, and CanGrowInto then accepts it; two blocks of it are too
  // deep.
  if (isWater(position) && isWater(position + Vector3i::Up)) return false;
  return TreeGenerator::CheckIfTreeCanBePlacedHere(chunk, position, tree, checkNeighbour);
}

void JungleTreeGenerator::PlaceTree(Chunk& chunk, Vector3i position, const TreeTemplate& tree, EvolvedBlocks& updated) {
  TreeGenerator::PlaceTree(chunk, position, tree, updated);
  DecorateWithVines(chunk, position, tree, updated);
  if (Core::RandomManager::NextFloat() < COCOA_CHANCE) DecorateWithCocoa(chunk, position, tree, updated);
}

void JungleTreeGenerator::DecorateWithVines(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                            EvolvedBlocks& updated) {
  for (const TreeTemplate::Part& part : tree.Parts) {
    if (part.Cell != TreeCell::Vine) continue;
    int i = part.X + tree.TrunkX, j = part.Y, k = part.Z + tree.TrunkZ;
    auto holds = [&](int x, int z) {
      return tree.At(x, j, z) == TreeCell::Leaves || tree.At(x, j, z) == TreeCell::Wood;
    };
    // The first neighbour with wood or leaves wins, in the order x - 1, x + 1, z - 1. North is
    // what remains and is not tested.
    BlockData vine = holds(i - 1, k)   ? BlockDatas::VinesWest
                     : holds(i + 1, k) ? BlockDatas::VinesEast
                     : holds(i, k - 1) ? BlockDatas::VinesSouth
                                       : BlockDatas::VinesNorth;
    Vector3i place = At(position, part);
    auto isFree = [&](int below) { return chunk.GetBlock(place - Vector3i(0, below, 0)).ItemId() == ItemId::Air; };
    // Counts the vine's own cell and the free ones below it. With j = 4 and only air beneath, it
    // ends at 5, for levels 4 to 0. A cell that the template fills stops it, so a vine does not
    // run over the start of another.
    int room = 1;
    while (room <= j && tree.At(i, j - room, k) == TreeCell::Air && isFree(room)) ++room;
    for (int length = Core::RandomManager::Next(1, room), below = 0; below < length; ++below) {
      Vector3i cell = place - Vector3i(0, below, 0);
      // Unlike wood and leaves, vines stay inside this chunk.
      if (IsPointInChunk(cell.x, cell.y, cell.z, false, &chunk) && isFree(below))
        SetBlockData(chunk, cell, vine, updated);
    }
  }
}

void JungleTreeGenerator::DecorateWithCocoa(Chunk& chunk, Vector3i position, const TreeTemplate& tree,
                                            EvolvedBlocks& updated) {
  // At most one pod for a tree: the first wood cell in the template's order that is high enough
  // and has a free side ends the search.
  for (const TreeTemplate::Part& part : tree.Parts)
    if (part.Cell == TreeCell::Wood && part.Y >= LOWEST_COCOA && AddCocoa(chunk, At(position, part), updated)) return;
}

bool JungleTreeGenerator::AddCocoa(Chunk& chunk, Vector3i wood, EvolvedBlocks& updated) {
  struct Side {
    int X, Z;
    Direction Face, Back;
  };
  constexpr Side SIDES[] = {{1, 0, Direction::East, Direction::West},
                            {-1, 0, Direction::West, Direction::East},
                            {0, 1, Direction::North, Direction::South},
                            {0, -1, Direction::South, Direction::North}};
  for (const Side& side : SIDES) {
    Vector3i place = wood + Vector3i(side.X, 0, side.Z);
    if (!Chunk::IsInRange(place) || chunk.GetBlock(place).ItemId() != ItemId::Air) continue;
    // The remainder depends on the place alone: wood at (5, 70, 9) gives 84 % 3 = 0, and one block
    // higher gives 1.
    BlockData pod(ItemId::Cocoa, uint8_t((wood.x + wood.y + wood.z) % 3));
    SetBlockData(chunk, place, pod.WithWidth(7).WithFace(side.Face).WithOverlay(side.Back), updated);
    return true;
  }
  return false;
}

}  // namespace Qel::Quarvo

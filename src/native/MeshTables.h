// The tables of the game's look, in the form that meshes are made from. Built once at start-up, read-only afterwards.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "native/BlockData.h"
#include "native/BlockType.h"
#include "native/FaceType.h"

namespace Qel::Native {

struct MeshKind {
  enum Flag : uint8_t {
    Shown = 1,      // has a picture at all; what has none is drawn as air
    Occludes = 2,   // a full cube of it hides the neighbours' faces
    HidesSame = 4,  // no face between two of it: glass, ice
    Burns = 8,      // fire is drawn on its sides
  };
  BlockType Type = BlockType::Regular;
  SubmeshID Submesh = SubmeshID::Cutout;
  uint8_t Flags = 0;
  uint8_t Palette = 0;  // colour of a white picture
  uint16_t Tile = 0;

  constexpr bool Has(int flag) const { return Flags & flag; }
};

inline constexpr int ATLAS_CELLS = 32, WIDE_CELLS = 4;  // on each side of the atlas and of a wide picture

struct TileCell {
  uint8_t Column = 0, Row = 0;  // of 32 x 32, rows from the bottom; (0, 0) shows nothing
  constexpr bool IsWide() const { return Column >= ATLAS_CELLS; }  // among the greedy tiles; see MeshBuffers
  constexpr bool IsEmpty() const { return Column == 0 && Row == 0; }
};

struct MeshTables {
  MeshTables();
  const uint64_t Number;  // no two tables of a run have the same

  std::vector<MeshKind> Kinds;                         // by id << 8 | variant
  std::vector<std::array<TileCell, 6>> Tiles;          // by Direction, of a block that faces South
  std::vector<std::array<TileCell, 6>> GreedyTiles;    // the same, or the wide pictures that the land shows instead
  std::vector<FaceConfiguration> Boxes;                // by FaceType
  std::array<std::array<uint8_t, 2>, 16> Paintings{};  // width and height in blocks, by variant

  const MeshKind& Kind(int id, int decorId) const { return Kinds[std::size_t(id << 8 | decorId)]; }
  const MeshKind& Kind(BlockData b) const { return Kind(int(b.InnerItemId()), b.DecorId()); }
  const FaceConfiguration& Box(FaceType face) const { return Boxes[std::size_t(face)]; }
};

}  // namespace Qel::Native

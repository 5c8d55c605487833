// The hot properties of every block kind, packed once at start-up: one load answers what light, meshes, movement and
// terrain ask millions of times a second. Filled by the block registry before the workers start, read-only afterwards.
#pragma once

#include <cstdint>
#include <span>

#include "native/BlockData.h"
#include "native/BlockType.h"

namespace Qel::Native {

struct BlockTraits {
  enum Flag : uint16_t {
    Cube = 1,              // drawn and bounded as a whole cube
    Collider = 2,          // bodies and rays stop here
    Transparent = 4,       // seen through: rain, beacons, visibility rays
    LightTransparent = 8,  // sky and block light pass without loss
    PassesLight = 16,      // light-transparent, or it absorbs only a part
    Occludes = 32,         // a full, solid, opaque cube: neighbours need no face towards it
    Liquid = 64,
    Destroyable = 128,
    CanLevitate = 256,  // stays with nothing below it
    LikeVines = 512,
    DestroyAfterFall = 1024,
    CanEvolve = 2048,  // random ticks may change it
  };

  uint16_t Flags = 0;
  BlockType DrawnType = BlockType::Regular;  // what it looks like; Block::BlockType() tells what it is
  SubmeshID Submesh = SubmeshID::Cutout;
  uint8_t LightLevel = 0;         // emitted, 0..15
  uint8_t SkyLightReduction = 0;  // absorbed when passing through: leaves and ice 1, water 2
  uint8_t BlockLightReduction = 0;
  uint8_t SolidSides = 0;  // bit per Direction: other blocks may hang on or stand on this side
  float Hardness = 0;
  uint8_t MaxDecorId = 0;
  uint8_t Reserved[3] = {};

  constexpr bool Has(int flags) const { return (Flags & flags) == flags; }
};
static_assert(sizeof(BlockTraits) == 16);

// One row for each pair of id and variant, so that a lookup never branches. Variants that a kind does not have repeat
// its first one; ids that do not exist hold the row of Void.
class BlockTraitsView {
 public:
  static constexpr int ROWS = 65536;
  static constexpr int Row(int id, int decorId) { return id << 8 | decorId; }

  constexpr explicit BlockTraitsView(const BlockTraits* rows) : _rows(rows) {}
  constexpr const BlockTraits* Rows() const { return _rows; }
  constexpr const BlockTraits& Get(int id, int decorId) const { return _rows[Row(id, decorId)]; }
  // Blueprint cells read as air.
  constexpr const BlockTraits& operator[](BlockData b) const {
    return _rows[b.IsBlueprint() ? 0 : Row(int(b.InnerItemId()), b.DecorId())];
  }

 private:
  const BlockTraits* _rows;
};

}  // namespace Qel::Native

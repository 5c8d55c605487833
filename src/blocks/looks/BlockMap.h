// What meshes and light know of each kind of block, as one record for each kind and one for its variants. Built when it
// is first asked for, read-only afterwards; any thread.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "native/BlockTraits.h"
#include "native/FaceType.h"

namespace Qel::Quarvo {

class Block;

namespace BlockMap {

using Native::FaceConfiguration;

struct Configuration {
  int32_t burning_ticks;
  float hardness;
  float blast_resistance;
  int32_t fire_enc, flammability;  // 65536 = 1
  uint8_t block_type;              // a BlockType
  uint8_t solid;                   // this and all other flags are 0 or 255
  uint8_t transparency;
  uint8_t light_transparency;
  uint8_t levitation;
  uint8_t max_decor_id;
  uint8_t inventory_type;
  uint8_t sub_mesh_id;  // a SubmeshID
  uint8_t explosion_power;
  uint8_t light_level;
  uint8_t sky_light_reduction, block_light_reduction;
  uint8_t is_cube;
  uint8_t is_collider;
  uint8_t is_destroyable;
  uint8_t destroy_after;
  uint8_t is_vines;
  uint8_t slab_type;
  uint8_t sound_type;
  uint8_t is_falling;

  void Clear();
  friend bool operator==(const Configuration&, const Configuration&) = default;
};
static_assert(sizeof(Configuration) == 40);

inline constexpr int ROWS = 4096, DECOR_ROW = 0x800, FACE_ROWS = 238;

// The row of a variant in the table: the id, and DECOR_ROW with it where the variant is not 0. Only four plants have
// variants that look different in a way that matters here; for every other kind the first row counts.
constexpr int RowOf(int id, int decorId) {
  return decorId != 0 && (id == 31 || id == 86 || id == 104 || id == 105) ? id | DECOR_ROW : id;
}

const std::array<Configuration, ROWS>& config();
const std::array<FaceConfiguration, FACE_ROWS>& face_config();  // by FaceType, then empty ones

// Makes the table. Without greedy merging, plain cubes go to the lists of all other blocks.
std::array<Configuration, ROWS> BlockConfigGenerate(bool greedy);

// Writes what the table knows better than the registry: shape, list, light, and whether neighbours are hidden.
void FillRenderTraits(std::span<Native::BlockTraits> rows);

}  // namespace BlockMap
}  // namespace Qel::Quarvo

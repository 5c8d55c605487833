// The settings of single kinds, on top of what the block registry says. An ordinary block needs no row. Light stands in
// the registry, blocks/kinds; only two kinds shine otherwise here. Shared inside this folder.
#pragma once

#include <initializer_list>
#include <span>

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo::BlockMap {

enum class Field : uint8_t {
  burning_ticks,
  hardness,
  blast_resistance,
  fire_enc,
  flammability,
  block_type,
  solid,
  transparency,
  light_transparency,
  levitation,
  max_decor_id,
  inventory_type,
  sub_mesh_id,
  explosion_power,
  light_level,
  sky_light_reduction,
  block_light_reduction,
  is_cube,
  is_collider,
  is_destroyable,
  destroy_after,
  is_vines,
  slab_type,
  sound_type
};

struct Setting {
  Field Name;
  double Value;
  double Greedy = -1;  // value for cubes that greedy meshing merges; below 0: the same
};

struct Literal {
  ItemId Id;
  std::initializer_list<Setting> Set{};
  std::initializer_list<Setting> Unread{};  // changes nothing: the game takes these values from blocks/kinds
  ItemId As = ItemId::Void;                 // starts as a copy of that kind
  bool HasDecorRow = true;                  // the variants get a copy of this row
  std::initializer_list<Setting> Decor{};   // the variants get these instead of a copy
};

std::span<const Literal> Literals();

}  // namespace Qel::Quarvo::BlockMap

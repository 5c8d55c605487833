/*
 * Builds one table of block properties for meshing and light, then copies the parts that drawing
 * needs into the native traits. Each row starts from defaults, takes values from the block
 * registry, and is then changed by the literals; a last pass picks the submesh, since it depends
 * on the final values. config() keeps the result for the whole run, and FillRenderTraits reads it
 * from there.
 */
#include "blocks/looks/BlockMap.h"

#include <memory>

#include "blocks/BlockSet.h"
#include "blocks/looks/BlockMapRows.h"
#include "native/Mesher.h"

namespace Qel::Quarvo::BlockMap {
namespace {

constexpr uint8_t Flag(bool value) { return value ? 255 : 0; }

// Copies the registry's values into the row of a kind, or into its variant row when decorId is not
// 0: id 31 with variant 1 goes to row 31 + 2048 = 2079. Ids above 255 are left with the defaults,
// which only literals can change.
void setConf(std::array<Configuration, ROWS>& table, ItemId id, uint8_t decorId) {
  if (int(id) > 255) return;
  const Block& block = BlockSet::GetBlock(id, decorId);
  Configuration& row = table[size_t(decorId ? int(id) | DECOR_ROW : int(id))];
  row.is_collider = Flag(block.IsCollider());
  row.transparency = Flag(block.IsTransparent());
  row.light_transparency = Flag(block.IsTransparentForLight());
  row.light_level = uint8_t(block.LightLevel());
  row.sky_light_reduction = uint8_t(block.SkyLightReduction());
  row.block_light_reduction = uint8_t(block.BlockLightReduction());
  // Fixed point, where 65536 stands for 1: a flammability of 0.2 gives 13107.
  row.flammability = int32_t(block.Flammability() * 65536);
}

// Later settings win over earlier ones for the same field. Values are cast to the type of the
// field, so they have to fit it.
void Apply(Configuration& row, std::initializer_list<Setting> settings, bool greedy) {
  for (const Setting& setting : settings) {
    double value = greedy && setting.Greedy >= 0 ? setting.Greedy : setting.Value;
    switch (setting.Name) {
// The switch has no default, so a new Field needs its line here or its settings are dropped
// without a word.
#define QEL_FIELD(field)                    \
  case Field::field:                        \
    row.field = decltype(row.field)(value); \
    break;
      QEL_FIELD(burning_ticks)
      QEL_FIELD(hardness)
      QEL_FIELD(blast_resistance)
      QEL_FIELD(fire_enc)
      QEL_FIELD(flammability)
      QEL_FIELD(block_type)
      QEL_FIELD(solid)
      QEL_FIELD(transparency)
      QEL_FIELD(light_transparency)
      QEL_FIELD(levitation)
      QEL_FIELD(max_decor_id)
      QEL_FIELD(inventory_type)
      QEL_FIELD(sub_mesh_id)
      QEL_FIELD(explosion_power)
      QEL_FIELD(light_level)
      QEL_FIELD(sky_light_reduction)
      QEL_FIELD(block_light_reduction)
      QEL_FIELD(is_cube)
      QEL_FIELD(is_collider)
      QEL_FIELD(is_destroyable)
      QEL_FIELD(destroy_after)
      QEL_FIELD(is_vines)
      QEL_FIELD(slab_type)
      QEL_FIELD(sound_type)
#undef QEL_FIELD
    }
  }
}

}  // namespace

// Fields that are not named become 0, so this wipes the whole row.
void Configuration::Clear() {
  *this = {.hardness = 2,
           .fire_enc = 65536,
           .solid = 255,
           .levitation = 255,
           .inventory_type = 2,
           .sub_mesh_id = uint8_t(SubmeshID::Cutout),
           .is_cube = 255,
           .is_collider = 255,
           .is_destroyable = 255};
}

std::array<Configuration, ROWS> BlockConfigGenerate(bool greedy) {
  // The array starts out with indeterminate values, so the rows must be cleared before anything
  // reads them.
  std::array<Configuration, ROWS> table;
  for (Configuration& row : table) row.Clear();
  for (ItemId id : KitloCore::ValuesOf<ItemId>()) {
    if (int(id) < 0) continue;
    setConf(table, id, 0);
    if (id == ItemId::Shrub || id == ItemId::Pumpkin) setConf(table, id, 1);
    if (id == ItemId::Pumpkin_Stem || id == ItemId::Melon_Stem) setConf(table, id, 8);
  }
  for (const Literal& literal : Literals()) {
    Configuration &row = table[size_t(literal.Id)], &decor = table[size_t(literal.Id) | DECOR_ROW];
    // Copies the source row as it stands at this moment. A literal for the source kind must
    // therefore come earlier in Literals() if its settings are to be included.
    if (literal.As != ItemId::Void) row = table[size_t(literal.As)];
    Apply(row, literal.Set, greedy);
    Apply(row, literal.Unread, greedy);
    // Decor settings are laid over what the variant row already holds, whereas the copy below
    // replaces that row completely, registry values included.
    if (literal.Decor.size()) {
      Apply(decor, literal.Decor, greedy);
    } else if (literal.HasDecorRow) {
      decor = row;
    }
  }
  for (Configuration& row : table) {
    if (row.block_type != uint8_t(BlockType::Regular)) continue;
    if (row.sub_mesh_id == uint8_t(SubmeshID::Cutout) && row.solid && !row.transparency && !row.light_transparency) {
      row.sub_mesh_id = uint8_t(SubmeshID::Opaque);
    }
    // Relies on the order of SubmeshID: the values up to Cutout must have their greedy
    // counterparts in the same order from GreedyOpaque on.
    if (greedy && row.sub_mesh_id <= uint8_t(SubmeshID::Cutout)) {
      row.sub_mesh_id = uint8_t(row.sub_mesh_id + int(SubmeshID::GreedyOpaque));
    }
  }
  return table;
}

const std::array<Configuration, ROWS>& config() {
  // Built once, even if several threads ask at the same time. The greedy switch is read only then.
  static const auto table =
      std::make_unique<const std::array<Configuration, ROWS>>(BlockConfigGenerate(Native::IsGreedyMeshingSupported));
  return *table;
}

// Needs rows that the registry has already filled, because some light levels and all other flags
// are kept as they are.
void FillRenderTraits(std::span<Native::BlockTraits> rows) {
  using Native::BlockTraits;
  for (int id = 0; id < 256; ++id) {
    for (int decorId = 0; decorId < 256; ++decorId) {
      const Configuration& from = config()[size_t(RowOf(id, decorId))];
      BlockTraits& to = rows[size_t(Native::BlockTraitsView::Row(id, decorId))];
      to.DrawnType = BlockType(from.block_type);
      to.Submesh = SubmeshID(from.sub_mesh_id);
      // A row that serves several kinds knows only the light of the first. The others keep that of blocks/kinds.
      const bool isOfKind = &BlockSet::GetBlock(ItemId(id), decorId) == &BlockSet::GetBlock(ItemId(id), 0);
      if (isOfKind || RowOf(id, decorId) != id) to.LightLevel = from.light_level;
      to.SkyLightReduction = from.sky_light_reduction;
      to.BlockLightReduction = from.block_light_reduction;
      // A block that merely weakens light still lets it through.
      bool passes = from.light_transparency || from.sky_light_reduction || from.block_light_reduction;
      bool occludes = to.DrawnType == BlockType::Regular && from.solid && !from.transparency;
      // Both bits are cleared first, so filling the same rows again leaves no stale ones.
      to.Flags = uint16_t((to.Flags & ~(BlockTraits::PassesLight | BlockTraits::Occludes)) |
                          (passes ? BlockTraits::PassesLight : 0) | (occludes ? BlockTraits::Occludes : 0));
    }
  }
}

}  // namespace Qel::Quarvo::BlockMap

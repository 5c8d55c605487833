/*
 * Supplies the registry row for rails: four ids share one BlockKind, so they differ in nothing
 * that this table sets.
 */
#include "blocks/kinds/Actions.h"
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

// An edit here changes all four rails at once. The array has static storage, so the span made from
// it stays valid.
constexpr BlockKind RAILS[] = {
    {.Ids = {ItemId::Powered_Rail, ItemId::Detector_Rail, ItemId::Rail, ItemId::Activator_Rail},
     .IsCube = false,
     .IsCollider = false,
     .IsTransparent = true,
     .IsTransparentForLight = true,
     .Hardness = 0.7,
     .Harvest = PICKAXE_OR_HAND,
     .SlabType = SlabType::Down,
     .SolidFaces = Solid::Nowhere,
     .CanLevitate = false,
     .DestroyAfterFall = true,
     .SoundWhenBlockIsBuilt = Place::Anvil,
     .BlastResistance = 3.5,
     .CanBeIgnitedWithFlintAndSteel = false,
     .Construct = Actions::ConstructRail,
     .Build = Actions::BuildRail},
};

}  // namespace

std::span<const BlockKind> Kinds::Rails() { return RAILS; }

}  // namespace Qel::Quarvo

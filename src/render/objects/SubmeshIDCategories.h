// Submeshes that are treated alike.
#pragma once

#include <array>

#include "native/BlockType.h"

namespace Qel::Quarvo::SubmeshIDCategories {

inline constexpr std::array Water = {SubmeshID::Water, SubmeshID::BlueprintWater};
inline constexpr std::array Lava = {SubmeshID::Lava, SubmeshID::BlueprintLava};
// The members of Water and Lava together, written out: a new liquid has to be entered in both
// places.
inline constexpr std::array Liquid = {SubmeshID::Water, SubmeshID::BlueprintWater, SubmeshID::Lava,
                                      SubmeshID::BlueprintLava};
inline constexpr std::array Fire = {SubmeshID::Fire, SubmeshID::BlueprintFire};
// WorldObjects tints the chunklet materials of these, so the blueprint forms of water, lava and
// fire stand here as well as in their own groups.
inline constexpr std::array Blueprint = {SubmeshID::Blueprint, SubmeshID::BlueprintWater, SubmeshID::BlueprintLava,
                                         SubmeshID::BlueprintPainting, SubmeshID::BlueprintFire};
inline constexpr std::array GreedyMeshing = {SubmeshID::GreedyOpaque, SubmeshID::GreedyCutout,
                                             SubmeshID::GreedyTransparent, SubmeshID::GreedyLeaves};

// Names the ids of Water again instead of searching it, so both must agree.
constexpr bool IsWater(SubmeshID submesh) {
  return submesh == SubmeshID::Water || submesh == SubmeshID::BlueprintWater;
}

}  // namespace Qel::Quarvo::SubmeshIDCategories

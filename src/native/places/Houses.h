// What villages are built of: one set of drawings in three styles, which differ in material and roof.
#pragma once

#include <memory>

#include "native/places/Sketch.h"

namespace Qel::Native {

enum class VillageStyle : uint8_t {
  Timber,  // frames and tiled roofs
  Clay,    // flat roofs and awnings
  Log,     // steep roofs
  Snowy,   // steep roofs under snow
};

// The front, with its door, looks south. Around the walls there are RIM cells for eaves, the lowest layer is the floor.
struct HouseDesign {
  int SizeX, SizeZ;  // of the walls
  int DoorX;
  bool HasChest;
};

inline constexpr int VILLAGE_STYLES = 4, HOUSE_DESIGNS = 12, HOUSE_RIM = 1, HOUSE_COLOURS = 3;

const HouseDesign& HouseDesignOf(int design);

// The model of a house, built when it is first asked for, and kept. Without `hasChest` something else stands in the
// chest's place.
std::shared_ptr<const Model> HouseModel(int design, VillageStyle style, int colour, bool hasChest, int turns);

}  // namespace Qel::Native

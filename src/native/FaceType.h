// The boxes that shapes other than plain cubes are put together from.
#pragma once

#include <cstdint>

namespace Qel::Native {

// One box and the part of the tile that its faces show, in blocks and tiles. A box without thickness is a flat face.
struct FaceConfiguration {
  float min_x, max_x, min_y, max_y, min_z, max_z;
  float min_u, max_u, min_v, max_v, mid_u, mid_v;
};
static_assert(sizeof(FaceConfiguration) == 48);

// Panes are named after the side that they do not reach: GlassPlaneS fills the northern half.
// clang-format off
enum class FaceType : uint8_t {
  Default, BedUp, BedDown, Stairs0, Stairs1, Stairs2, DoorSouth, DoorEast, DoorNorth, DoorWest, FenceStone0,
  FenceStoneWest, FenceStoneNorth, FenceStoneEast, FenceStoneSouth, Fence0, FenceWest0, FenceWest1, FenceNorth0,
  FenceNorth1, FenceEast0, FenceEast1, FenceSouth0, FenceSouth1, FenceGate00, FenceGate01, FenceGate02, FenceGate03,
  FenceGate04, FenceGate10, FenceGate11, FenceGate12, FenceGate13, FenceGate14, FenceGate15, FenceGate16,
  FenceGate17, WallSignSouth, WallSignEast, WallSignNorth, WallSignWest, Sign0, SignSouth, SignEast, SignNorth,
  SignWest, TrapDoor0, TrapDoor1, TrapDoor2, TrapDoor3, Slab, VerticalSlab, MiddleSlab, Torch0, BackFace, Cocoa0,
  Cocoa1, Cocoa2, Water0, Water1, Lava0, Lava1, Cake, FPot00, FPot01, FPot02, FPot03, FPot04, FPot10, GlassPlaneH,
  GlassPlaneV, GlassPlaneS, GlassPlaneN, GlassPlaneE, GlassPlaneW, Painting, ItemFrame00, ItemFrame01, ItemFrame02,
  ItemFrame03, ItemFrame04, ItemFrame10, ItemFrame11, ItemFrame12, ItemFrame13, ItemFrame14, ItemFrame20,
  ItemFrame21, ItemFrame22, ItemFrame23, ItemFrame24, ItemFrame30, ItemFrame31, ItemFrame32, ItemFrame33,
  ItemFrame34, Anvil00, Anvil01, Anvil02, Anvil03, Anvil04, Anvil05, Anvil06, Anvil07, Anvil08, Anvil09, Anvil10,
  Lever00, Lever01, Lever02, Lever03, Redstone_Repeater0, Redstone_Repeater1, Redstone_Repeater1a,
  Redstone_Repeater2, Redstone_Repeater2a, Button, Tripwire_Hook0, Tripwire_Hook1, Tripwire_Hook2, Tripwire_Hook3,
  Piston_Head0, Piston_Head0a, Piston_Head1, Piston_Extension0, Piston_Extension1, Piston_Extension1a, Cauldron0,
  Cauldron1, Cauldron2, Cauldron3, Cauldron4, Cauldron5, Cauldron6, Cauldron7, Cauldron8, CauldronL, BrewingStand0,
  BrewingStand1, BrewingStand2, BrewingStand3, BrewingStand4, BrewingStandP, RedstoneComparator0,
  RedstoneComparator1, RedstoneComparator1a, RedstoneComparator2, RedstoneComparator2a, RedstoneComparator3,
  RedstoneComparator3a, Hopper0, Hopper1, Hopper2, Hopper3, Hopper4, Hopper5, Hopper6, Hopper7, Lantern0, Lantern1,
  Lantern2, Slope, Campfire0, Campfire1, Campfire2, Campfire3, Campfire4, Campfire5, ArmorStand0, ArmorStand1,
  ArmorStand2, ArmorStand3, ArmorStand4, ArmorStand5,
  COUNT
};
// clang-format on

}  // namespace Qel::Native

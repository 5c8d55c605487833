/*
 * Turns the shape of a block into its name by using the enum value as an index into a fixed table.
 */
#include "blocks/BlockTypeNames.h"

namespace Qel::Native {

std::string_view NameOf(BlockType type) {
  // The order must be that of BlockType, whose values serve as indexes: two entries swapped would
  // give wrong names without any error. The views point to string literals, so a returned name
  // stays valid after the array is gone.
  constexpr std::string_view NAMES[] = {"Regular",      "Liquid",
                                        "Cross",        "Flat",
                                        "Bed",          "Door",
                                        "Stairs",       "FlatInMiddle",
                                        "Slab",         "VerticalSlab",
                                        "SlabInMiddle", "Torch",
                                        "Fire",         "Fence",
                                        "FenceGate",    "BackFace",
                                        "TrapDoor",     "Cocoa",
                                        "LilyPad",      "Sign",
                                        "WallSign",     "FlowerPot",
                                        "Cake",         "Painting",
                                        "GlassPlane",   "ItemFrame",
                                        "Anvil",        "Lever",
                                        "Redstone",     "Redstone_Repeater",
                                        "Button",       "Tripwire_Hook",
                                        "Tripwire",     "Piston",
                                        "PistonHead",   "Cauldron",
                                        "BrewingStand", "RedstoneComparator",
                                        "Rail",         "Hopper",
                                        "Furniture",    "Slope",
                                        "Lantern",      "Campfire"};
  // Stops the build when a shape is added without a name, or the reverse; it compares only the
  // lengths, not the order.
  static_assert(std::size(NAMES) == size_t(BlockType::Count));
  // Count and anything above it give an empty view.
  return type < BlockType::Count ? NAMES[size_t(type)] : std::string_view();
}

}  // namespace Qel::Native

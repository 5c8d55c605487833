// What a drawing puts into one cell of the world. The blocks carry the bytes that they have when a player places them.
#pragma once

#include <cstdint>

#include "kitlo/enums/LootTableList.h"
#include "native/BlockData.h"
#include "native/Terrain.h"

namespace Qel::Native {

struct Mark {
  enum class Use : uint8_t {
    Leave,   // the land stays
    Dry,     // the land stays, but no liquid and nothing that falls
    Line,    // a wall that stays open where a cave comes in
    Bridge,  // a floor only where the land has none
    Place,
  };

  BlockData Block;
  Use What = Use::Leave;
  uint8_t Data = 0;                                      // loot table, spawner table or ammunition
  SpawnCollectorType Guest = SpawnCollectorType::Block;  // who stands here when the land is new
  uint8_t Role = 0;                                      // above 0: the style tells what it is made of
  bool HasFront = false;                                 // its face turns with the piece
  bool IsRooted = false;                                 // goes on below, down to firm ground

  constexpr Mark() = default;
  constexpr Mark(BlockData block, bool hasFront = false) : Block(block), What(Use::Place), HasFront(hasFront) {}

  // Before its callers: clang makes no constants of templates that come later.
  template <class Change>
  constexpr Mark With(Change change) const requires requires(Change c, Mark m) {
    c(m);
  }
  {
    Mark changed = *this;
    change(changed);
    return changed;
  }

  constexpr Mark As(uint8_t role) const {
    return With([&](Mark& m) { m.Role = role; });
  }
  constexpr Mark Rooted() const {
    return With([](Mark& m) { m.IsRooted = true; });
  }
  constexpr Mark AsLining() const {
    return With([](Mark& m) { m.What = Use::Line; });
  }
  constexpr Mark AsBridge() const {
    return With([](Mark& m) { m.What = Use::Bridge; });
  }
  constexpr Mark With(SpawnCollectorType guest) const {
    return With([&](Mark& m) { m.Guest = guest; });
  }

  bool operator==(const Mark& other) const {
    return Block.SameBytes(other.Block) && What == other.What && Data == other.Data && Guest == other.Guest &&
           Role == other.Role && HasFront == other.HasFront && IsRooted == other.IsRooted;
  }
  bool Holds(KitloCore::ItemId id) const { return What >= Use::Line && Block.ItemId() == id; }
};

// The wood, stone or clay that a role is made of.
struct Material {
  KitloCore::ItemId Id;
  uint8_t Decor = 0;
};

namespace Marks {

using KitloCore::ItemId;
using enum KitloCore::Direction;

constexpr Direction Behind(Direction side) { return side <= West ? Direction((int(side) + 2) & 3) : side; }

inline constexpr Mark LEAVE{}, AIR{BlockData()};

constexpr Mark Plain(ItemId id, int decor = 0) { return BlockData(id, uint8_t(decor)); }

// Stairs and ramps are named after the side that one climbs towards.
constexpr Mark Stairs(ItemId id, Direction climbs, bool upsideDown = false) {
  return {BlockData(id, 0).WithFace(Behind(climbs)).WithAdditional(upsideDown ? 0x93 : 0x83), true};
}
constexpr Mark Ramp(ItemId id, Direction climbs, int decor = 0) {
  return {BlockData(id, uint8_t(decor)).WithFace(Behind(climbs)).WithAdditional(uint8_t(climbs)), true};
}
// Where two ramps meet: around an outer corner only the edge between `climbs` and the side clockwise of it is high, in
// an inner corner only the edge opposite to that is low.
constexpr Mark RampCorner(ItemId id, Direction climbs, bool isInner = false, int decor = 0) {
  return {BlockData(id, uint8_t(decor)).WithFace(Up).WithAdditional(uint8_t((isInner ? 12 : 8) + int(climbs))), true};
}
constexpr Mark Slab(ItemId id, int decor = 0, bool isUpper = false) {
  return BlockData(id, uint8_t(decor)).WithHeight(7).WithAdditional(isUpper);
}

// Anything with a front: furnaces, chests, pumpkins, dispensers, pistons.
constexpr Mark Facing(ItemId id, Direction front, int decor = 0) {
  return {BlockData(id, uint8_t(decor)).WithFace(front), true};
}

// The letter marks the lower half; the upper one and the hinge come by themselves.
constexpr Mark Door(Direction inwards, ItemId id = ItemId::Wooden_door) {
  return {BlockData(id, 0).WithHeight(15).WithWidth(6).WithFace(inwards).WithOverlay(Behind(inwards)), true};
}
// The letter marks the foot; the head comes by itself on that side.
constexpr Mark Bed(Direction head, int decor = 0) {
  return {BlockData(ItemId::Bed, uint8_t(decor << 1)).WithHeight(11).WithFace(Behind(head)), true};
}
constexpr Mark Trapdoor(Direction wall, bool isUpper = false, ItemId id = ItemId::Wooden_Trapdoor) {
  return {BlockData(id, 0).WithHeight(2).WithFace(Behind(wall)).WithOverlay(wall).WithAdditional(isUpper ? 0 : 2),
          true};
}
constexpr Mark Shutter(Direction wall) {  // an open trapdoor, flat on that wall
  return {BlockData(ItemId::Wooden_Trapdoor, 1).WithWidth(2).WithFace(Behind(wall)).WithOverlay(wall).WithAdditional(3),
          true};
}
constexpr Mark Gate(Direction front, ItemId id = ItemId::Oak_fence_gate) {
  return {BlockData(id, 0).WithWidth(1).WithFace(front), true};
}

// Torches and other things on a wall are named after the wall that holds them.
constexpr Mark Torch() { return BlockData(ItemId::Torch, 0).WithWidth(1); }
constexpr Mark Torch(Direction wall) { return BlockData(ItemId::Torch, 1).WithWidth(1).WithOverlay(wall); }
constexpr Mark Ladder(Direction wall) { return BlockData(ItemId::Ladder, 0).WithWidth(1).WithOverlay(wall); }
constexpr Mark Vines(Direction wall) { return BlockData(ItemId::Vines, 0).WithWidth(1).WithOverlay(wall); }
constexpr Mark Lantern(bool hangs = false) {
  return hangs ? BlockData(ItemId::Lantern, 0).WithOverlay(Up) : BlockData(ItemId::Lantern, 0);
}
constexpr Mark Lever(Direction wall, bool isOn = false) {
  Direction face = wall == East || wall == North ? Behind(wall) : wall;
  BlockData lever = BlockData(ItemId::Lever, 0).WithFace(face).WithOverlay(wall).WithAdditional(isOn);
  lever.SetExtraData(isOn ? 0xFF : 0);
  return {lever, true};
}

constexpr Mark Plate(ItemId id) { return BlockData(id, 0).WithHeight(2).WithFace(Down).WithOverlay(Down); }
constexpr Mark Carpet(int colour) { return BlockData(ItemId::Carpet, uint8_t(colour)).WithHeight(1); }
constexpr Mark Hedge(int decor = 0) { return BlockData(ItemId::Leaves, uint8_t(decor)).WithAdditional(1); }
constexpr Mark Campfire() { return {BlockData(ItemId::Campfire, 0).WithHeight(11), true}; }
constexpr Mark Pot(int plant = 0) {  // as BlockFlowerPot counts them; 0: empty
  return BlockData(ItemId::Flower_Pot_Block, 0).WithHeight(6).WithWidth(6).WithAdditional(uint8_t(plant));
}

enum Ends : uint8_t { ToWest = 1, ToNorth = 2, ToEast = 4, ToSouth = 8, Climbs = 16 };
constexpr Mark Rail(int ends, ItemId id = ItemId::Rail) {  // both its ends, or Climbs and the upper one
  return BlockData(id, 0).WithHeight(ends & Climbs ? 15 : 1).WithAdditional(uint8_t(ends));
}

// Redstone on the floor, with the sides to which it is connected.
constexpr Mark Wire(int ends, bool isOn = false) {
  BlockData wire = BlockData(ItemId::Redstone, 0).WithHeight(1).WithAdditional(uint8_t(ends));
  wire.SetContentData(128), wire.SetExtraData(isOn ? 0x0F : 0);
  return wire;
}
// A sticky piston that is pushing, and its head in the cell before it.
constexpr Mark PushedPiston(Direction front) {
  BlockData base = BlockData(ItemId::Piston_Extension, 1).WithFace(front);
  base.SetExtraData(0xF0);
  return {base, true};
}
constexpr Mark PistonHead(Direction front) { return {BlockData(ItemId::Piston_Head, 1).WithFace(front), true}; }

constexpr Mark Chest(Direction front, KitloCore::LootTableList loot) {
  return Facing(ItemId::Chest, front).With([&](Mark& m) { m.Data = uint8_t(loot); });
}
constexpr Mark Spawner(KitloCore::SpawnTableList list) {
  return Plain(ItemId::Monster_Spawner).With([&](Mark& m) { m.Data = uint8_t(list); });
}
constexpr Mark Dispenser(Direction front, int ammunition) {  // 0 none, 1 arrows, 2 lava
  return Facing(ItemId::Dispenser, front).With([&](Mark& m) { m.Data = uint8_t(ammunition); });
}

}  // namespace Marks
}  // namespace Qel::Native

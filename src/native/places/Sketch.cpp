/*
 * Builds small models out of marks and turns them into the compact form that plans share. A Sketch
 * keeps each distinct mark once and a number for it in every cell, so drawing, turning and sealing
 * treat the marks first and then only translate numbers. Finish works on a copy: it adds the
 * second halves of doors and beds, then joins stairs, fences and panes, and last renumbers the
 * marks that are still in use to fit a byte. The block rules at the top, such as IsWhole and
 * Joined, also serve the building of columns.
 */
#include "native/places/Sketch.h"

#include <algorithm>
#include <array>
#include <cassert>

#include "kitlo/Utils.h"

namespace Qel::Native {

using KitloCore::ItemId;
using enum KitloCore::Direction;

namespace {

struct Side {
  Direction To;
  int X, Z, Bit;
};
// Z grows to the north. The sides go round clockwise and each has twice the bit of the one before,
// which lets Turned rotate a set of ends by shifting.
constexpr Side SIDES[] = {{West, -1, 0, 1}, {North, 0, 1, 2}, {East, 1, 0, 4}, {South, 0, -1, 8}};

// Only for the four level directions; another one would not be found, and the result is read
// unchecked.
const Side& SideOf(Direction to) { return *std::ranges::find(SIDES, to, &Side::To); }

constexpr Direction Turn(Direction side, int turns) {
  // A clockwise quarter takes one off the number, written as adding 3 modulo 4: 2 becomes 1, and 0
  // becomes 3. Values past West stay as they are.
  return side <= West ? Direction((int(side) + 3 * turns) & 3) : side;
}

template <ItemId... IDS>
constexpr bool IsOneOf(ItemId id) {
  return ((id == IDS) || ...);
}

using enum ItemId;

bool IsStairs(ItemId id) {
  return IsOneOf<Stone_Stairs, Oak_Wood_Stairs, Cobblestone_Stairs, Brick_Stairs, Stone_Brick_Stairs,
                 Nether_Brick_Stairs, MossStone_Stairs, Sandstone_Stairs, Spruce_Wood_Stairs, Birch_Wood_Stairs,
                 Jungle_Wood_Stairs, Quartz_Stairs, Acacia_Wood_Stairs, Dark_Oak_Wood_Stairs, Red_Sandstone_Stairs,
                 Snow_Stairs, EndStone_Stairs>(id);
}
bool IsSlope(ItemId id) { return id >= SlopeWood && id <= SlopeSpecial; }
bool IsDoor(ItemId id) { return IsOneOf<Wooden_door, Iron_Door>(id); }
bool IsPane(ItemId id) { return IsOneOf<Glass_Pane, Iron_Bars>(id); }
bool IsGate(ItemId id) { return id == Oak_fence_gate || (id >= Spruce_fence_gate && id <= Acacia_fence_gate); }

int FenceKind(ItemId id) {  // only fences of the same kind join
  return IsOneOf<Oak_Fence, EndStone_Fence>(id) ? 1 : id == Cobblestone_Wall ? 2 : id == Nether_Brick_Fence ? 3 : 0;
}

}  // namespace

// Whatever is not named here counts as whole. That decides what carries snow, ends a root and
// joins fences, so a new block that does not fill its cell has to be added to the list.
bool IsWhole(ItemId id) {
  if (IsStairs(id) || IsRail(id) || IsDoor(id) || IsPane(id) || IsGate(id) || FenceKind(id)) return false;
  return !IsOneOf<Air, Sapling, Flowing_Water, Flowing_Lava, Glass, Bed, Cobweb, Shrub, Dead_Bush, Piston_Head,
                  Dandelion, Flower, Brown_Mushroom, Red_Mushroom, Stone_Slab, Torch, Fire, Monster_Spawner, Chest,
                  Redstone, Crops, Standing_Sign, Ladder, Wall_Sign, Lever, Stone_Pressure_Plate, Wooden_Pressure_Plate,
                  Redstone_Torch_inactive, Redstone_Torch_active, Stone_Button, Snow, Cactus, Sugar_Canes, Portal,
                  Cake_Block, Redstone_Repeater_inactive, Redstone_Repeater_active, Wooden_Trapdoor, Pumpkin_Stem,
                  Melon_Stem, Vines, Lily_Pad, Nether_Wart, Enchantment_Table, Brewing_stand, Cauldron, Cocoa,
                  Armor_Stand, Tripwire_Hook, Tripwire, Campfire, Beacon, Flower_Pot_Block, Carrot_Block, Potato_Block,
                  Wooden_Button, Anvil, Weighted_Pressure_Plate_Light, Weighted_Pressure_Plate_Heavy,
                  Redstone_Comparator, Daylight_Sensor, Hopper, Wood_Slab, Garland, Iron_Trapdoor, Lantern, Carpet,
                  Sunflower, Red_Sandstone_Slab, EndStone_Slab, Item_Frame, Furniture, SlopeGlass, Beetroot_Block,
                  Painting>(id);
}

namespace {

bool JoinsFence(BlockData other, const Side& side, int kind) {
  const ItemId id = other.ItemId();
  if (kind == FenceKind(id)) return true;
  // Opposite directions share their lowest bit. A gate that faces north or south therefore joins
  // fences to its east and west, where the bits differ.
  if (IsGate(id)) return (int(other.FaceDirection()) & 1) != (int(side.To) & 1);  // a gate joins only in its own line
  if (IsOneOf<Enchantment_Table, Brewing_stand>(id)) return true;
  return IsWhole(id) &&
         !IsOneOf<Leaves, Sticky_Piston, TNT, Crafting_Table, Furnace, Burning_Furnace, Pumpkin, Melon_block, Observer>(
             id);
}
bool JoinsPane(BlockData other) {
  const ItemId id = other.ItemId();
  // Unlike fences, glass panes and iron bars join each other.
  if (IsPane(id) || IsOneOf<Glass, Brewing_stand>(id)) return true;
  return IsWhole(id) && !IsOneOf<Leaves, Ice, Piston, Sticky_Piston>(id);
}

constexpr uint8_t UPSIDE_DOWN = 0x10;

}  // namespace

BlockData Turned(BlockData block, int turns, bool hasFront) {
  // Also brings negative turns into 0 to 3, which the shifts below need.
  turns &= 3;
  block.SetOverlayDirection(Turn(block.OverlayDirection(), turns));
  if (hasFront) block.SetFaceDirection(Turn(block.FaceDirection(), turns));
  const int more = block.AdditionalData();
  if (IsSlope(block.ItemId())) {
    block.SetAdditionalData(uint8_t((more & ~3) | int(Turn(Direction(more & 3), turns))));
  } else if (IsRail(block.ItemId()) || IsOneOf<Standing_Sign, Tripwire, Redstone>(block.ItemId())) {
    const int ends = more & 15;
    // Rotates four bits: ends 9, west and south, become 18 | 1 = 19 after one turn, and the mask
    // leaves 3, west and north.
    block.SetAdditionalData(uint8_t((more & ~15) | ((ends << turns | ends >> (4 - turns)) & 15)));
  } else if (block.ItemId() == Lever && (block.FaceDirection() == East || block.FaceDirection() == North)) {
    block.SetFaceDirection(Marks::Behind(block.FaceDirection()));  // levers know only two directions
  }
  return block;
}

bool TakesShape(ItemId id) { return IsStairs(id) || FenceKind(id) || IsPane(id); }

// Expects a block that TakesShape accepts; with any other, the fence kind would be 0 and match
// every neighbour that is no fence. The result does not depend on how the neighbours are joined
// already, so blocks can be joined in any order and more than once.
BlockData Joined(BlockData block, const std::array<BlockData, 4>& next) {
  const ItemId id = block.ItemId();
  if (IsStairs(id)) {
    const Direction face = block.FaceDirection();
    const int upsideDown = block.AdditionalData() & UPSIDE_DOWN;
    auto corner = [&](Direction side, int none) {
      const BlockData other = next[std::size_t(side)];
      if (!IsStairs(other.ItemId()) || (other.AdditionalData() & UPSIDE_DOWN) != upsideDown) return none;
      // Only stairs at a right angle make a corner. The same or the opposite direction gives 0 or
      // 2 and leaves the stair straight.
      const int turned = (int(other.FaceDirection()) - int(face)) & 3;
      return turned == 1 ? 1 : turned == 3 ? 2 : none;
    };
    // The neighbour in front counts four times, with 0 for none, and the one behind once, with 3
    // for none. An upright stair without corners gets 0x83; a difference of 1 in front makes it
    // 0x87.
    return block.WithAdditional(uint8_t(0x80 | upsideDown | (4 * corner(face, 0) + corner(Marks::Behind(face), 3))));
  }
  int ends = 0;
  for (const Side& side : SIDES) {
    const BlockData other = next[std::size_t(side.To)];
    if (IsPane(id) ? JoinsPane(other) : JoinsFence(other, side, FenceKind(id))) ends |= side.Bit;
  }
  return block.WithAdditional(uint8_t(ends));
}

// --- Putting it together

Sketch::Sketch(int sizeX, int sizeY, int sizeZ)
    : _sizeX(sizeX),
      _sizeY(sizeY),
      _sizeZ(sizeZ),
      _marks{Marks::LEAVE},
      _cells(std::size_t(sizeX * sizeY * sizeZ)),
      _places(2 * MOST) {}

Sketch::Sketch(const Drawing& drawing, std::span<const Material> style)
    : Sketch(drawing.SizeX(), drawing.SizeY(), drawing.SizeZ()) {
  drawing.ForEach([&](int x, int y, int z, Mark mark) {
    // Roles count from 1. Role 0, or one beyond the style, keeps the block as drawn; otherwise
    // only the id and the decor change, so directions stay.
    if (mark.Role && mark.Role <= style.size()) {
      const Material& material = style[std::size_t(mark.Role - 1)];
      mark.Block.SetItemId(material.Id), mark.Block.SetDecorId(material.Decor);
    }
    Put(x, y, z, mark);
  });
}

uint16_t Sketch::NumberOf(const Mark& mark) {
  // Runs of the same mark, as in Fill, are answered here without a search.
  if (_marks[_last] == mark) return _last;
  // Number 0 is kept for LEAVE and must not enter the table, where 0 means an empty place.
  if (mark == Marks::LEAVE) return 0;
  const uint64_t key = mark.Block.Bits() ^ uint64_t(mark.Data) << 52 ^ uint64_t(mark.What) << 44;
  // The shift leaves 11 bits, so the search starts at 0 to 2047 and the table must be at least
  // that large. It holds twice MOST places, so with fewer marks than that there is always an empty
  // one to end the search.
  for (std::size_t at = std::size_t(key * 0x9E3779B97F4A7C15u >> 53); true; at = (at + 1) % _places.size()) {
    uint16_t& place = _places[at];
    if (place && !(_marks[place] == mark)) continue;
    if (!place) {
      assert(_marks.size() < MOST);
      place = uint16_t(_marks.size()), _marks.push_back(mark);
    }
    return _last = place;
  }
}

void Sketch::Put(int x, int y, int z, const Mark& mark) {
  // Cells outside are dropped silently, so a piece may hang over the edge.
  if (Contains(x, y, z)) _cells[Index(x, y, z)] = NumberOf(mark);
}

void Sketch::Fill(int x, int y, int z, int toX, int toY, int toZ, const Mark& mark) {
  // Both corners are included and must be in rising order, or nothing is filled.
  for (int cy = y; cy <= toY; ++cy)
    for (int cx = x; cx <= toX; ++cx)
      for (int cz = z; cz <= toZ; ++cz) Put(cx, cy, cz, mark);
}

void Sketch::Draw(const Sketch& piece, int x, int y, int z, int turns) {
  if (turns & 3) return Draw(piece.Turned(turns), x, y, z);
  std::vector<uint16_t> numbers;
  // Numbers are private to each sketch, so the piece's are translated once per mark and not once
  // per cell.
  for (const Mark& mark : piece._marks) numbers.push_back(NumberOf(mark));
  const uint16_t* from = piece._cells.data();
  for (int cy = 0; cy < piece._sizeY; ++cy)
    for (int cx = 0; cx < piece._sizeX; ++cx)
      for (int cz = 0; cz < piece._sizeZ; ++cz, ++from)
        if (piece._marks[*from].What != Mark::Use::Leave && Contains(x + cx, y + cy, z + cz))
          _cells[Index(x + cx, y + cy, z + cz)] = numbers[*from];
}

void Sketch::Draw(const Drawing& piece, int x, int y, int z, int turns, std::span<const Material> style) {
  Draw(Sketch(piece, style), x, y, z, turns);
}

Sketch Sketch::Turned(int turns) const {
  turns &= 3;
  if (!turns) return *this;
  // A quarter turn swaps width and depth.
  Sketch out = turns == 2 ? Sketch(_sizeX, _sizeY, _sizeZ) : Sketch(_sizeZ, _sizeY, _sizeX);
  std::vector<uint16_t> numbers;
  for (Mark mark : _marks) {
    mark.Block = Native::Turned(mark.Block, turns, mark.HasFront);
    numbers.push_back(out.NumberOf(mark));
  }
  const uint16_t* from = _cells.data();
  for (int y = 0; y < _sizeY; ++y)
    for (int x = 0; x < _sizeX; ++x)
      for (int z = 0; z < _sizeZ; ++z, ++from) {
        // One turn sends north to east: in a sketch 5 wide and 3 deep, the cell at x 0, z 2 goes
        // to x 2, z 4.
        const int back = _sizeX - 1 - x, far = _sizeZ - 1 - z;
        const std::size_t to = turns == 1   ? out.Index(z, y, back)
                               : turns == 2 ? out.Index(back, y, far)
                                            : out.Index(far, y, x);
        out._cells[to] = numbers[*from];
      }
  return out;
}

Sketch Sketch::Sealed() const {
  // The margin of one cell gives every open cell six neighbours inside the new sketch, so the loop
  // below needs no bounds check. Plan::AddSealed moves the corner back by one to make up for it.
  Sketch out(_sizeX + 2, _sizeY + 2, _sizeZ + 2);
  out.Draw(*this, 1, 1, 1);
  Mark dry;
  dry.What = Mark::Use::Dry;
  const uint16_t number = out.NumberOf(dry);
  std::vector<bool> isOpen;
  for (const Mark& mark : _marks) isOpen.push_back(mark.What >= Mark::Use::Line && !IsWhole(mark.Block.ItemId()));
  // Steps between neighbours in the flat array: for a new sketch 5 wide and 6 deep, one cell east
  // is 6 further and one cell up is 30.
  const auto up = std::ptrdiff_t(out.Index(0, 1, 0)),
             east = std::ptrdiff_t(out.Index(0, 0, 0) + std::size_t(out._sizeZ));
  const uint16_t* from = _cells.data();
  for (int y = 0; y < _sizeY; ++y)
    for (int x = 0; x < _sizeX; ++x)
      for (int z = 0; z < _sizeZ; ++z, ++from) {
        if (!isOpen[*from]) continue;
        uint16_t* cell = &out._cells[out.Index(x + 1, y + 1, z + 1)];
        for (std::ptrdiff_t side : {-up, up, -east, east, std::ptrdiff_t(-1), std::ptrdiff_t(1)})
          if (out._marks[cell[side]].What == Mark::Use::Leave) cell[side] = number;
      }
  return out;
}

// --- Finishing

void Sketch::Complete(int x, int y, int z) {
  Mark mark = At(x, y, z);
  if (mark.Block.DecorId() & 1) return;  // the other half is there already
  Mark other = mark;
  if (mark.Holds(ItemId::Bed)) {
    // The given cell is the foot, and the head goes behind its facing.
    const Side& head = SideOf(Marks::Behind(mark.Block.FaceDirection()));
    other.Block.SetDecorId(mark.Block.DecorId() | 1);
    return Put(x + head.X, y, z + head.Z, other);
  }
  const Side &first = SideOf(Direction((int(mark.Block.FaceDirection()) + 3) & 3)),
             &second = SideOf(Marks::Behind(first.To));
  const ItemId left = At(x + first.X, y, z + first.Z).Block.ItemId(),
               right = At(x + second.X, y, z + second.Z).Block.ItemId();
  // In a pair, the door with the other on its right gets the left hinge and its partner the right
  // one, so both open from the middle. A single door hangs on a whole block to its left, or else
  // on the right.
  const bool isLeftHinge = !IsDoor(left) && (IsDoor(right) || IsWhole(left));
  mark.Block.SetDecorId(isLeftHinge ? 0 : 2), other.Block.SetDecorId(isLeftHinge ? 1 : 3);
  Put(x, y, z, mark), Put(x, y + 1, z, other);
}

void Sketch::Join(int x, int y, int z) {
  Mark mark = At(x, y, z);
  std::array<BlockData, 4> next;
  for (const Side& side : SIDES) next[std::size_t(side.To)] = At(x + side.X, y, z + side.Z).Block;
  mark.Block = Joined(mark.Block, next);
  Put(x, y, z, mark);
}

template <class Change>
void Sketch::ForEach(bool (*isWanted)(const Mark&), Change change) {
  // The test runs once per mark. Marks that a change adds get numbers past the end of this list,
  // so the scan does not take up its own results.
  std::vector<bool> wanted;
  for (const Mark& mark : _marks) wanted.push_back(mark.What == Mark::Use::Place && isWanted(mark));
  if (std::ranges::find(wanted, true) == wanted.end()) return;
  std::size_t at = 0;
  for (int y = 0; y < _sizeY; ++y)
    for (int x = 0; x < _sizeX; ++x)
      for (int z = 0; z < _sizeZ; ++z, ++at)
        if (_cells[at] < wanted.size() && wanted[_cells[at]]) change(x, y, z);
}

std::shared_ptr<const Model> Sketch::Finish() const {
  Sketch done = *this;
  // Halves come first, as the head of a bed may replace a block that a fence would have joined.
  done.ForEach([](const Mark& mark) { return IsDoor(mark.Block.ItemId()) || mark.Holds(ItemId::Bed); },
               [&](int x, int y, int z) { done.Complete(x, y, z); });
  done.ForEach([](const Mark& mark) { return TakesShape(mark.Block.ItemId()); },
               [&](int x, int y, int z) { done.Join(x, y, z); });

  auto model = std::make_shared<Model>();
  model->SizeX = _sizeX, model->SizeY = _sizeY, model->SizeZ = _sizeZ;
  model->Marks.push_back(Marks::LEAVE);
  model->Cells.resize(_cells.size());
  std::vector<uint8_t> numbers(done._marks.size());  // new numbers of the marks that are still in use
  for (std::size_t i = 0; i < _cells.size(); ++i) {
    const uint16_t mark = done._cells[i];
    // Marks are numbered as they first turn up, and those that finishing replaced everywhere drop
    // out. Number 0 stays with LEAVE and also means not numbered yet.
    if (mark && !numbers[mark]) numbers[mark] = uint8_t(model->Marks.size()), model->Marks.push_back(done._marks[mark]);
    model->Cells[i] = numbers[mark];
  }
  // A cell holds one byte, so 256 marks with LEAVE are the limit; the next would wrap round to 0
  // and read as Leave.
  assert(model->Marks.size() <= 256);
  return model;
}

}  // namespace Qel::Native

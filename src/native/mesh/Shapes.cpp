#include "native/mesh/Shapes.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "native/BlockDatas.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;
using enum KitloCore::Direction;

constexpr float INSET = 0.01f;   // keeps thin things off the face behind them
constexpr float TORCH = 0.625f;  // how tall it is, and how much of the tile its picture takes

constexpr Direction Opposite(Direction side) {
  constexpr Direction OPPOSITE[] = {North, West, South, East, Down, Up, Default, None};
  return OPPOSITE[int(side) & 7];
}
constexpr bool IsHorizontal(Direction side) { return int(side) < 4; }

struct Step {
  int X, Y, Z;
  constexpr bool operator==(const Step&) const = default;
  constexpr Step operator-() const { return {-X, -Y, -Z}; }
};
constexpr Step STEPS[] = {{0, 0, -1}, {1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
// Where the right and the upper edge of a picture point, seen from outside.
constexpr Step RIGHT[] = {{1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 0, -1}, {1, 0, 0}, {1, 0, 0}};
constexpr Step ABOVE[] = {{0, 1, 0}, {0, 1, 0}, {0, 1, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -1}};

// Turns the front, which looks South, to `facing`. T is a Step or a point relative to the cell's centre.
template <class T>
constexpr T Turned(T p, Direction facing) {
  switch (facing) {
    case East:
      return {-p.Z, p.Y, p.X};
    case North:
      return {-p.X, p.Y, -p.Z};
    case West:
      return {p.Z, p.Y, -p.X};
    case Up:
      return {p.X, -p.Z, p.Y};
    case Down:
      return {p.X, p.Z, -p.Y};
    default:
      return p;
  }
}

constexpr Direction SideTowards(Step step) {
  for (int side = 0; side < 6; ++side) {
    if (STEPS[side] == step) return Direction(side);
  }
  return None;
}

constexpr Direction TurnedSideOf(Direction side, Direction facing) {
  return int(side) < 6 ? SideTowards(Turned(STEPS[int(side)], facing)) : side;
}

constexpr auto TURNED_SIDES = [] {
  std::array<std::array<TurnedSide, 6>, 8> table{};
  for (int facing = 0; facing < 8; ++facing) {
    for (int own = 0; own < 6; ++own) {
      int side = int(TurnedSideOf(Direction(own), Direction(facing)));
      Step right = Turned(RIGHT[own], Direction(facing));
      int quarters = right == RIGHT[side] ? 0 : right == -ABOVE[side] ? 1 : right == -RIGHT[side] ? 2 : 3;
      table[size_t(facing)][size_t(side)] = {uint8_t(own), uint8_t(quarters)};
    }
  }
  return table;
}();

// Which part of its tile a point of a face shows.
constexpr MeshUv Behind(Direction side, MeshPosition p) {
  switch (side) {
    case North:
      return {1 - p.X, p.Y};
    case East:
      return {p.Z, p.Y};
    case West:
      return {1 - p.Z, p.Y};
    case Up:
      return {p.X, p.Z};
    case Down:
      return {p.X, 1 - p.Z};
    default:
      return {p.X, p.Y};
  }
}

using Box = ShapeBox;
constexpr Box CELL{0, 1, 0, 1, 0, 1};

enum Sides : uint8_t { AllSides = 63, NoTop = 63 & ~16, NoBottom = 63 & ~32, Walls = 15 };

constexpr bool IsOnBorder(const Box& b, Direction side) {
  const float at[] = {b.MinZ, 1 - b.MaxX, 1 - b.MaxZ, b.MinX, 1 - b.MaxY, b.MinY};
  return at[int(side)] <= 0;
}

// Picture of the whole tile, corner by corner in the order of the side faces.
constexpr std::array<MeshUv, 4> WHOLE = {{{0, 0}, {0, 1}, {1, 1}, {1, 0}}};

class Shaper {
 public:
  Shaper(BlockData block, const Around* around, const MeshTables& tables, std::vector<ShapeFace>& out)
      : _block(block), _around(around), _tables(tables), _out(out), _first(out.size()) {
    Use(tables.Kind(block));
    if (block.IsBlueprint()) {
      switch (block.InnerItemId()) {
        case ItemId::Flowing_Water:
          _submesh = SubmeshID::BlueprintWater;
          break;
        case ItemId::Flowing_Lava:
          _submesh = SubmeshID::BlueprintLava;
          break;
        case ItemId::Painting:
          _submesh = SubmeshID::BlueprintPainting;
          break;
        case ItemId::Fire:
          _submesh = SubmeshID::BlueprintFire;
          break;
        default:
          _submesh = SubmeshID::Blueprint;
      }
    }
  }

  void Build(BlockType type);

 private:
  void Use(const MeshKind& kind) {
    _tile = kind.Tile;
    _palette = kind.Palette;
    if (!_block.IsBlueprint()) _submesh = kind.Submesh;
  }
  void Use(ItemId id, int decorId) { Use(_tables.Kind(int(id), decorId)); }

  Direction Face() const { return _block.FaceDirection(); }
  Direction Overlay() const { return _block.OverlayDirection(); }
  int Data() const { return _block.AdditionalData(); }

  void Quad(const std::array<MeshPosition, 4>& corners, const std::array<MeshUv, 4>& uvs, Direction side,
            Direction tileSide, bool both) {
    _out.push_back({corners, uvs, _tile, _palette, _submesh, side, tileSide, both, false});
  }
  void AddBox(const Box& box, int sides = AllSides, bool both = false) {
    for (int i = 0; i < 6; ++i) {
      if (!(sides >> i & 1)) continue;
      auto side = Direction(i);
      std::array<MeshPosition, 4> corners = CornersOf(box, side);
      std::array<MeshUv, 4> uvs;
      for (size_t k = 0; k < 4; ++k) uvs[k] = Behind(side, corners[k]);
      Quad(corners, uvs, side, side, both);
      _out.back().OnBorder = !both && IsOnBorder(box, side);
    }
  }
  void AddBox(FaceType face, int sides = AllSides) {
    const FaceConfiguration& f = _tables.Box(face);
    AddBox({f.min_x, f.max_x, f.min_y, f.max_y, f.min_z, f.max_z}, sides);
  }
  // An upright sheet seen from both sides, with the whole picture on it.
  void AddSheet(MeshPosition from, MeshPosition to, Direction tileSide = South, std::array<MeshUv, 4> uvs = WHOLE) {
    Quad({{from, {from.X, to.Y, from.Z}, to, {to.X, from.Y, to.Z}}}, uvs, None, tileSide, true);
  }
  void AddCross(float floor, float height) {
    AddSheet({0, floor, 0}, {1, floor + height, 1});
    AddSheet({0, floor, 1}, {1, floor + height, 0});
  }
  // A stick like a torch: its picture stands in the middle of the tile.
  void AddStick(float x, float z, float low, float high, float width = 0.125f) {
    size_t first = _out.size();
    float half = width / 2;
    AddBox({0.5f - half, 0.5f + half, 0, high - low, 0.5f - half, 0.5f + half});
    for (size_t i = first; i < _out.size(); ++i) {
      if (_out[i].Side == Up) {  // the top of the stick shows the top of the picture
        for (MeshUv& uv : _out[i].Uvs) uv.V += high - low - 0.5f - half;
      }
      _out[i].OnBorder = false;
      for (MeshPosition& p : _out[i].Corners) p = {p.X + x - 0.5f, p.Y + low, p.Z + z - 0.5f};
    }
  }
  // The head of a torch that stands deep in a plate.
  void AddTorchHead(float x, float z, float high) {
    constexpr float PLATE = 0.125f;
    const size_t first = _out.size();
    AddStick(x, z, PLATE, high);
    for (ShapeFace& face : std::span(_out).subspan(first))
      for (MeshUv& uv : face.Uvs) uv.V += TORCH - (high - PLATE);
  }

  // A taut string from above the middle of the cell down to the floor at that side.
  void AddString(Direction side, float high = 0) {
    const size_t first = _out.size();
    AddBox({0.46875f, 0.53125f, 0, 0.0625f, 0, 0.5f}, 16, true);
    for (MeshPosition& p : _out.back().Corners)
      if (p.Z > 0) p.Y += high;
    Turn(side, first);
  }

  void Turn(Direction facing) { Turn(facing, _first); }
  void Turn(Direction facing, size_t first) {
    if (facing == South || int(facing) > 5) return;
    for (size_t i = first; i < _out.size(); ++i) {
      _out[i].Side = TurnedSideOf(_out[i].Side, facing);
      for (MeshPosition& p : _out[i].Corners) {
        p = Turned(MeshPosition{p.X - 0.5f, p.Y - 0.5f, p.Z - 0.5f}, facing);
        p = {p.X + 0.5f, p.Y + 0.5f, p.Z + 0.5f};
      }
    }
  }
  // Leans what stands on the floor about its foot, by radians; on a wall that is up or down.
  void Lean(float angle, size_t first) {
    const float cosine = std::cos(angle), sine = std::sin(angle);
    for (size_t i = first; i < _out.size(); ++i)
      for (MeshPosition& p : _out[i].Corners) {
        const float y = p.Y - 0.0625f, z = p.Z - 0.5f;
        p = {p.X, 0.0625f + y * cosine - z * sine, 0.5f + y * sine + z * cosine};
      }
  }
  // Turns a model from the floor to the side that it is fixed to; on a wall its far end points up.
  void Fix(Direction support) {
    if (IsHorizontal(support)) {
      Turn(Down);
      Turn(Opposite(support));
    } else if (IsHorizontal(Face())) {
      Turn(Face());
    }
    if (support == Up) {
      Turn(Up);
      Turn(Up);
    }
  }

  void Liquid();
  void Fire();
  void Flames(Direction wall);
  void FlowerPot();
  void Bed();
  void Door();
  void TrapDoor();
  void Stairs();
  void Torch(float width);
  void Fence(ItemId id);
  void Panes();
  void FenceGate(float half);
  void Sign(bool isOnWall);
  void Painting();
  void ItemFrame();
  void Cocoa();
  void Lever();
  void Hook();
  void Wire();
  void Tripwire();
  void Piston(ItemId id);
  void Cauldron();
  void BrewingStand();
  void Rail();
  void Hopper();
  void Campfire();
  void Lantern();
  void Slope();

  const BlockData _block;
  const Around* _around;
  const MeshTables& _tables;
  std::vector<ShapeFace>& _out;
  const size_t _first;
  uint16_t _tile = 0;
  uint8_t _palette = 0;
  SubmeshID _submesh = SubmeshID::Cutout;
};

// --- Liquids and fire

constexpr float BELOW_BLOCKS = 0.01f;  // between the surface of a liquid and the block above it

void Shaper::Liquid() {
  const ItemId id = _block.InnerItemId();
  auto isSame = [&](int dx, int dy, int dz) {
    if (dx == 0 && dy == 0 && dz == 0) return true;
    if (!_around) return false;
    BlockData other = (*_around)[size_t(AroundIndex(dx, dy, dz))];
    return other.InnerItemId() == id && other.IsBlueprint() == _block.IsBlueprint();
  };
  auto isFull = [&](int dx, int dy, int dz) {
    if (!_around) return false;
    BlockData other = (*_around)[size_t(AroundIndex(dx, dy, dz))];
    return !other.IsBlueprint() && _tables.Kind(other).Has(MeshKind::Occludes) && other.HeightRaw() == 16;
  };
  // A corner is as high as the highest of the four cells that meet there.
  auto corner = [&](int x, int z) {
    float height = 0;
    for (int dx = x - 1; dx <= x; ++dx) {
      for (int dz = z - 1; dz <= z; ++dz) {
        if (!isSame(dx, 0, dz)) continue;
        if (isSame(dx, 1, dz)) return 1.0f;
        BlockData cell = dx == 0 && dz == 0 ? _block : (*_around)[size_t(AroundIndex(dx, 0, dz))];
        height = std::max(height, cell.Height() - LIQUID_SURFACE);
      }
    }
    return height;
  };
  const float nw = corner(0, 1), ne = corner(1, 1), se = corner(1, 0), sw = corner(0, 0);
  const bool isLava = id == ItemId::Flowing_Lava;
  auto region = [isLava](float u, float v) {
    return isLava ? MeshUv{u / 2, v / 2} : MeshUv{0.5f + u / 2, 0.5f + v / 2};
  };

  if (!isSame(0, 1, 0) && !(isFull(0, 1, 0) && std::min({nw, ne, se, sw}) >= 1 - LIQUID_SURFACE)) {
    // Liquid pictures move towards lower U (see TextureAnimator): that way lies away from the higher edges, and down on
    // walls. Aslant the surface shows the square inside.
    const float top = std::max({nw, ne, se, sw});
    auto reaches = [top](float a, float b) { return (a >= top) + (b >= top); };
    const int north = reaches(nw, ne) - reaches(sw, se), east = reaches(ne, se) - reaches(nw, sw);
    auto sign = [](int v) { return float((v > 0) - (v < 0)); };
    float flowX = -sign(east), flowZ = -sign(north);
    if (flowX == 0 && flowZ == 0) flowZ = -1;
    const float size = flowX != 0 && flowZ != 0 ? 0.5f : 1.0f;
    std::array<MeshPosition, 4> corners = {{{0, nw, 1}, {1, ne, 1}, {1, se, 0}, {0, sw, 0}}};
    // In one plane with the underside of a block, the two would show in stripes.
    if (_around && (*_around)[size_t(AroundIndex(0, 1, 0))].ItemId() != ItemId::Air) {
      for (MeshPosition& p : corners) p.Y = std::min(p.Y, 1 - BELOW_BLOCKS);
    }
    std::array<MeshUv, 4> uvs;
    for (size_t i = 0; i < 4; ++i) {
      float x = corners[i].X - 0.5f, z = corners[i].Z - 0.5f;
      uvs[i] = region(0.5f - (x * flowX + z * flowZ) * size, 0.5f + (z * flowX - x * flowZ) * size);
    }
    Quad(corners, uvs, Up, Up, true);
  }
  if (!isSame(0, -1, 0) && !isFull(0, -1, 0)) {
    Quad(CornersOf(CELL, Down), {{region(0, 0), region(0, 1), region(1, 1), region(1, 0)}}, Down, Down, false);
  }
  struct Wall {
    Direction Side;
    float First, Second;  // height at its first and last corner
  };
  for (Wall wall : {Wall{South, sw, se}, Wall{East, se, ne}, Wall{North, ne, nw}, Wall{West, nw, sw}}) {
    Step step = STEPS[int(wall.Side)];
    if (isSame(step.X, 0, step.Z) || isFull(step.X, 0, step.Z)) continue;
    std::array<MeshPosition, 4> corners = CornersOf(CELL, wall.Side);
    corners[1].Y = wall.First;
    corners[2].Y = wall.Second;
    Quad(corners, {{region(0, 0), region(wall.First, 0), region(wall.Second, 1), region(0, 1)}}, wall.Side, wall.Side,
         false);
  }
}

// One of the 4 x 4 pictures of fire; the texture is moved to show the others.
constexpr std::array<MeshUv, 4> FLAME = {{{0, 0}, {0, 0.25f}, {0.25f, 0.25f}, {0.25f, 0}}};

// Two sheets that lean from near a wall towards the middle of the cell.
void Shaper::Flames(Direction wall) {
  const size_t first = _out.size();
  for (auto [low, high] : {std::pair(0.05f, 0.4f), {0.15f, 0.25f}}) {
    Quad({{{0, 0, low}, {0, 1, high}, {1, 1, high}, {1, 0, low}}}, FLAME, None, South, true);
  }
  Turn(wall, first);
}

void Shaper::Fire() {
  auto at = [&](Direction side) {
    Step step = STEPS[int(side)];
    return _around ? (*_around)[size_t(AroundIndex(step.X, step.Y, step.Z))] : BlockData();
  };
  auto isOpen = [&](Direction side) {
    ItemId id = at(side).ItemId();
    return id == ItemId::Air || id == ItemId::Fire;
  };
  constexpr Direction WALLS[] = {North, South, East, West};
  if (!_around || !isOpen(Down)) {
    for (Direction wall : WALLS) Flames(wall);
    return;
  }
  for (Direction wall : WALLS) {
    if (!isOpen(wall) && _tables.Kind(at(wall)).Has(MeshKind::Burns)) Flames(wall);
  }
  if (!isOpen(Up) && std::ranges::all_of(WALLS, isOpen)) {
    Quad({{{0, 0.95f, 1}, {1, 0.65f, 1}, {1, 0.65f, 0}, {0, 0.95f, 0}}}, FLAME, None, South, true);
    Quad({{{0, 0.65f, 1}, {1, 0.95f, 1}, {1, 0.95f, 0}, {0, 0.65f, 0}}}, FLAME, None, South, true);
  }
}

// --- Plants

void Shaper::FlowerPot() {
  for (int part = 0; part < 5; ++part) AddBox(FaceType(int(FaceType::FPot00) + part));
  const int variant = Data() >> 4;
  ItemId id;
  switch (Data() & 15) {
    case 1:
      if (variant > 8) return;
      id = ItemId::Flower;
      break;
    case 2:
      id = ItemId::Dandelion;
      break;
    case 3:
      if (variant > 5) return;
      id = ItemId::Sapling;
      break;
    case 7:
      id = ItemId::Red_Mushroom;
      break;
    case 8:
      id = ItemId::Brown_Mushroom;
      break;
    case 9:
      Use(ItemId::Cactus, 0);
      AddBox(FaceType::FPot10, NoBottom);
      return;
    case 10:
      id = ItemId::Dead_Bush;
      break;
    case 11:
      Use(ItemId::Shrub, 2);
      AddCross(0.3125f, 1);
      return;
    default:
      return;
  }
  Use(id, id == ItemId::Flower || id == ItemId::Sapling ? variant : 0);
  AddCross(0.3125f, 1);
}

void Shaper::Cocoa() {
  constexpr Box PODS[] = {{0.375f, 0.625f, 0.375f, 0.75f, 0.6875f, 0.9375f},
                          {0.34375f, 0.65625f, 0.1875f, 0.75f, 0.625f, 0.9375f},
                          {0.3125f, 0.6875f, 0.0625f, 0.75f, 0.5625f, 0.9375f}};
  const Box& pod = PODS[std::min<int>(_block.DecorId(), 2)];
  AddBox(pod);
  for (ShapeFace& face : std::span(_out).subspan(_first)) {  // all sides show the same part of the picture
    for (size_t i = 0; i < 4; ++i) {
      const MeshPosition& p = face.Corners[i];
      float across = face.Side == East || face.Side == West ? p.Z - pod.MinZ : p.X - pod.MinX;
      face.Uvs[i] = {across, face.Side == Up || face.Side == Down ? 0.75f - (p.Z - pod.MinZ) : p.Y};
    }
  }
  // The stem lies in the upper right corner of the picture, at its own size.
  const float low = _block.DecorId() == 0 ? 0.75f : 0.6875f;
  AddSheet({0.5f, 0.75f, low}, {0.5f, 1, 1}, South, {{{low, 0.75f}, {low, 1}, {1, 1}, {1, 0.75f}}});
  Turn(Face());
}

// --- Furnishings

void Shaper::Bed() {
  constexpr float TOP = 0.6875f;
  AddBox({0, 1, 0.375f, TOP, 0, 1}, 16 | 32);
  AddBox({0, 1, 0, TOP, 0, 1}, Walls, true);
  Turn(Face());
}

void Shaper::Door() {
  const bool isOpen = _block.DecorId() & 4, isHingeRight = _block.DecorId() & 2;
  // An open door has swung a quarter turn around its hinge.
  Direction facing = IsHorizontal(Face()) ? Face() : South;
  if (isOpen) facing = Direction((int(facing) + (isHingeRight ? 3 : 1)) & 3);
  const bool isMirrored = isOpen != isHingeRight, isUpper = _block.DecorId() & 1;
  // One sees into doors through their panes, and two faces in one plane would flicker there: those between the halves,
  // and the edges of two doors side by side.
  AddBox({0, 1, 0, 1, 0.8125f, 1}, isUpper ? AllSides : NoTop);
  constexpr float GAP = 0.002f;
  for (ShapeFace& face : std::span(_out).subspan(_first)) {
    const bool isPanel = face.Side == South || face.Side == North;
    for (size_t i = 0; i < 4; ++i) {
      float& x = face.Corners[i].X;
      if (isPanel)
        face.Uvs[i].U = isMirrored ? 1 - x : x;
      else
        x = std::clamp(x, GAP, 1 - GAP);
    }
  }
  Turn(facing);
}

void Shaper::TrapDoor() {
  const float thick = std::min(_block.Height(), _block.Width());
  switch (Data()) {
    case 0:
      AddBox({0, 1, 1 - thick, 1, 0, 1});
      break;
    case 2:
      AddBox({0, 1, 0, thick, 0, 1});
      break;
    default:
      AddBox({0, 1, 0, 1, 1 - thick, 1});
  }
  Turn(Face());
}

void Shaper::Stairs() {
  const bool isShaped = Data() & 0x80, isUpsideDown = isShaped ? Data() & 0x10 : Data() > 4;
  const int front = isShaped ? (Data() & 15) / 4 : 0, back = isShaped ? Data() & 3 : 3;
  // The upper half: a step along the north, less a quarter at an outer corner, and a quarter more at an inner one.
  constexpr float HALF = 0.5f;
  AddBox({0, 1, 0, HALF, 0, 1});
  if (back == 1 || back == 2) {
    AddBox({back == 1 ? 0 : HALF, back == 1 ? HALF : 1, HALF, 1, HALF, 1}, NoBottom);
  } else {
    AddBox({0, 1, HALF, 1, HALF, 1}, NoBottom);
    if (front == 1 || front == 2) {
      AddBox({front == 1 ? 0 : HALF, front == 1 ? HALF : 1, HALF, 1, 0, HALF}, NoBottom);
    }
  }
  if (isUpsideDown) {
    for (ShapeFace& face : std::span(_out).subspan(_first)) {
      if (!IsHorizontal(face.Side)) face.Side = face.TileSide = Opposite(face.Side);
      std::swap(face.Corners[0], face.Corners[3]);  // a mirrored face turns the other way round
      std::swap(face.Corners[1], face.Corners[2]);
      for (size_t i = 0; i < 4; ++i) {
        face.Corners[i].Y = 1 - face.Corners[i].Y;
        face.Uvs[i] = Behind(face.Side, face.Corners[i]);
      }
    }
  }
  Turn(IsHorizontal(Face()) ? Face() : South);
}

void Shaper::Torch(float width) {
  if (_block.DecorId() == 0 || !IsHorizontal(Overlay())) {
    AddStick(0.5f, 0.5f, 0, TORCH, width);
    return;
  }
  // A slanted stick: its foot in the wall, its head towards the middle.
  AddStick(0.5f, 0.5f, 0, 0.4375f, width);
  for (ShapeFace& face : std::span(_out).subspan(_first)) {
    for (size_t i = 0; i < 4; ++i) {
      bool isHead = face.Corners[i].Y > 0.2f;
      if (IsHorizontal(face.Side) && isHead) face.Uvs[i].V = TORCH;
      if (face.Side == Up) face.Uvs[i].V += 0.1875f;
      face.Corners[i].Y = isHead ? 0.6875f : 0.2475f;
      face.Corners[i].Z += isHead ? 0.06f : 0.4375f;
    }
  }
  Turn(Opposite(Overlay()));
}

void Shaper::FenceGate(float half) {
  if (Data() & 1) {
    for (float x : {0.0f, 1 - 2 * half}) {
      const float to = x + 2 * half;
      AddBox({x, to, 0.25f, 0.9375f, 0.5f, 0.625f});
      AddBox({x, to, 0.3125f, 0.875f, 0.875f, 1});
      AddBox({x, to, 0.3125f, 0.5f, 0.625f, 0.875f});
      AddBox({x, to, 0.6875f, 0.875f, 0.625f, 0.875f});
    }
  } else {
    const float low = 0.5f - half, high = 0.5f + half;
    AddBox({0, 0.125f, 0.25f, 0.9375f, low, high});
    AddBox({0.875f, 1, 0.25f, 0.9375f, low, high});
    AddBox({0.125f, 0.875f, 0.3125f, 0.5f, low, high});
    AddBox({0.125f, 0.875f, 0.6875f, 0.875f, low, high});
    AddBox({0.375f, 0.625f, 0.5f, 0.6875f, low, high});
  }
  Turn(Face());
}

// Bits of the connection mask, by Direction.
constexpr uint8_t LINKS[] = {8, 4, 2, 1};

void Shaper::Fence(ItemId id) {
  const bool isWall = id == ItemId::Cobblestone_Wall;
  AddBox(isWall ? FaceType::FenceStone0 : FaceType::Fence0);
  for (int side = 0; side < 4; ++side) {
    if (!(Data() & LINKS[side])) continue;
    const size_t first = _out.size();
    if (isWall) {
      AddBox(FaceType::FenceStoneSouth);
    } else {
      AddBox(FaceType::FenceSouth0);
      AddBox(FaceType::FenceSouth1);
    }
    Turn(Direction(side), first);
  }
}

void Shaper::Panes() {
  auto has = [&](Direction side) { return bool(Data() & LINKS[int(side)]); };
  const bool isCross = (Data() & 15) == 0 || (Data() & 15) == 15;
  auto line = [&](Direction one, Direction other, bool isAcross) {
    bool first = isCross || has(one), second = isCross || has(other);
    if (!first && !second) return;
    const size_t from = _out.size();
    AddBox({0.45f, 0.55f, 0, 1, first ? 0 : 0.5f, second ? 1 : 0.5f});
    if (isAcross) Turn(East, from);
  };
  line(South, North, false);
  line(East, West, true);  // built from South to North, then turned
}

void Shaper::Sign(bool isOnWall) {
  constexpr Direction ORDER[] = {East, North, South, West};
  Direction side = South;
  for (Direction one : ORDER) {
    if (Data() & LINKS[int(one)]) {
      side = one;
      break;
    }
  }
  // A dark frame sets the board off from walls of the same wood.
  constexpr float FRAME = 0.0625f, DEPTH = 0.02f;
  const FaceConfiguration& f = _tables.Box(isOnWall ? FaceType::WallSignSouth : FaceType::SignSouth);
  const float left = f.min_x + FRAME, right = f.max_x - FRAME, low = f.min_y + FRAME, high = f.max_y - FRAME;
  AddBox({left, right, low, high, f.min_z + DEPTH, f.max_z - DEPTH}, 1 | 4);
  if (!isOnWall) AddBox(FaceType::Sign0);
  Use(ItemId::Wooden_Planks, 5);
  AddBox({f.min_x, f.max_x, high, f.max_y, f.min_z, f.max_z});
  AddBox({f.min_x, f.max_x, f.min_y, low, f.min_z, f.max_z});
  AddBox({f.min_x, left, low, high, f.min_z, f.max_z}, Walls);
  AddBox({right, f.max_x, low, high, f.min_z, f.max_z}, Walls);
  Turn(side);
}

void Shaper::Painting() {
  if (!IsHorizontal(Face())) return;
  const auto [width, height] = _tables.Paintings[_block.DecorId() & 15];
  const int part = Data() < width * height ? Data() : 0;
  // Parts are counted upwards, then from left to right; the pictures of a column from right to left.
  if (height) _tile = uint16_t(_tile + (width - 1 - part / height) * height + part % height);
  AddBox({0, 1, 0, 1, 0.9f, 1});
  Turn(Face());
}

void Shaper::ItemFrame() {
  if (!IsHorizontal(Face())) return;
  for (int part = 0; part < 5; ++part) AddBox(FaceType(int(FaceType::ItemFrame00) + part));
  Turn(Face());
}

void Shaper::Cauldron() {
  constexpr float WALL = 0.125f, FLOOR = 0.25f;
  AddBox({0, 1, 0.1875f, 1, 0, 1}, Walls);
  for (Box leg : {Box{0, 0.25f, 0, 0.1875f, 0, 0.25f}, Box{0.75f, 1, 0, 0.1875f, 0, 0.25f},
                  Box{0, 0.25f, 0, 0.1875f, 0.75f, 1}, Box{0.75f, 1, 0, 0.1875f, 0.75f, 1}}) {
    AddBox(leg, Walls | 32);
  }
  AddBox({0, 1, 0.1875f, 1, 0, 1}, 32);
  for (int side = 0; side < 4; ++side) {  // the rim and the inside of one wall
    const size_t first = _out.size();
    AddBox({side % 2 ? WALL : 0, side % 2 ? 1 - WALL : 1, FLOOR, 1, 0, WALL}, 16 | 4);
    Turn(Direction(side), first);
  }
  AddBox({WALL, 1 - WALL, 0, FLOOR, WALL, 1 - WALL}, 16);
  _out.back().TileSide = Down;
  if (int level = std::min(Data(), 3)) {
    const bool isLava = _block.ContentData() == 64;
    Use(isLava ? ItemId::Flowing_Lava : ItemId::Flowing_Water, 0);
    for (int half : {0, 1}) {  // each has one of the two dyes
      if (!isLava) _palette = uint8_t(half ? _block.ContentData() >> 4 : _block.ContentData() & 15);
      AddBox({half ? 0.5f : WALL, half ? 1 - WALL : 0.5f, 0, FLOOR + 0.2f * float(level), WALL, 1 - WALL}, 16);
      for (MeshUv& uv : _out.back().Uvs) {
        uv = isLava ? MeshUv{uv.U / 2, uv.V / 2} : MeshUv{0.5f + uv.U / 2, 0.5f + uv.V / 2};
      }
    }
  }
}

// Three arms around a rod, each with a bottle or without: the right half of the picture has one, the left half none.
void Shaper::BrewingStand() {
  AddBox({0.0625f, 0.9375f, 0, 0.125f, 0.0625f, 0.9375f});
  AddStick(0.5f, 0.5f, 0.125f, 0.875f);
  for (int arm = 0; arm < 3; ++arm) {
    const float angle = float(arm) * 2.0943951f, x = std::sin(angle), z = -std::cos(angle);
    const bool hasBottle = Data() >> arm & 1;
    const float end = hasBottle ? 1 : 0;
    AddSheet({0.5f, 0, 0.5f}, {0.5f + x * 0.5f, 1, 0.5f + z * 0.5f}, North,
             {{{0.5f, 0}, {0.5f, 1}, {end, 1}, {end, 0}}});
  }
}

void Shaper::Hopper() {
  AddBox({0, 1, 0.625f, 1, 0, 1}, Walls | 32);
  for (int side = 0; side < 4; ++side) {
    const size_t first = _out.size();
    AddBox({side % 2 ? 0.125f : 0, side % 2 ? 0.875f : 1, 0.625f, 1, 0, 0.125f}, 16 | 4);
    Turn(Direction(side), first);
  }
  AddBox({0.125f, 0.875f, 0, 0.6875f, 0.125f, 0.875f}, 16);
  AddBox({0.25f, 0.75f, 0.25f, 0.625f, 0.25f, 0.75f}, NoTop);
  const size_t first = _out.size();
  if (IsHorizontal(Face())) {
    AddBox({0.375f, 0.625f, 0.25f, 0.5f, 0, 0.25f});
    Turn(Face(), first);
  } else {
    AddBox({0.375f, 0.625f, 0, 0.25f, 0.375f, 0.625f}, NoTop);
  }
}

void Shaper::Lantern() {
  const size_t first = _out.size();
  for (FaceType part : {FaceType::Lantern0, FaceType::Lantern1, FaceType::Lantern2}) AddBox(part);
  if (Overlay() != Up) return;
  // A hanging lantern is smaller, and its knob has become a chain.
  constexpr float SIZE = 0.8f, LOW = 0.125f;
  for (ShapeFace& face : std::span(_out).subspan(first)) {
    face.OnBorder &= face.Side == Up;
    for (MeshPosition& p : face.Corners)
      p = {0.5f + (p.X - 0.5f) * SIZE, p.Y == 1 ? 1 : LOW + p.Y * SIZE, 0.5f + (p.Z - 0.5f) * SIZE};
  }
}

void Shaper::Campfire() {
  const bool isOut = Data() & 1;
  _tile = uint16_t(_tile + isOut);
  for (int part = 0; part < 5; ++part) AddBox(FaceType(int(FaceType::Campfire0) + part));
  Turn(IsHorizontal(Face()) ? Face() : South);
  if (isOut) return;
  Use(ItemId::Fire, 0);
  AddSheet({0.15f, 0.0625f, 0.15f}, {0.85f, 0.9375f, 0.85f}, South, FLAME);
  AddSheet({0.15f, 0.0625f, 0.85f}, {0.85f, 0.9375f, 0.15f}, South, FLAME);
}

// --- Mechanisms

void Shaper::Lever() {
  AddBox({0.3125f, 0.6875f, 0, 0.1875f, 0.25f, 0.75f});
  for (ShapeFace& face : std::span(_out).subspan(_first)) face.TileSide = Up;  // the base; the stick has side pictures
  const size_t handle = _out.size();
  AddStick(0.5f, 0.5f, 0.0625f, 0.6875f);
  Lean(Data() & 1 ? -0.6f : 0.6f, handle);
  Fix(Overlay());
}

// The hook of a tripwire points up while it has no wire, straight towards the wire, and is pulled down while something
// touches that.
void Shaper::Hook() {
  AddBox(FaceType::Tripwire_Hook0);
  const size_t hook = _out.size();
  AddBox(FaceType::Tripwire_Hook1);
  AddBox(FaceType::Tripwire_Hook2);
  Lean(Data() == 0 ? 0.8f : Data() == 1 ? 0.0f : -0.6f, hook);
  Fix(Overlay());
  if (Data() == 0 || !IsHorizontal(Overlay())) return;
  Use(ItemId::Tripwire, 0);
  AddString(Opposite(Overlay()), 0.4375f);
}

// The picture of redstone wire is a cross; each arm is shown where there is something to reach.
void Shaper::Wire() {
  constexpr float LOW = 0.3125f, HIGH = 0.6875f;
  if (_block.RedstonePower() == 0) _palette = 7;
  auto flat = [&](Box box, int sides) {
    AddBox(box, sides, true);
    _out.back().TileSide = Up;
    _out.back().Side = Up;
  };
  flat({LOW, HIGH, 0, INSET, LOW, HIGH}, 16);
  for (int side = 0; side < 4; ++side) {
    const bool isUp = Data() >> 4 & LINKS[side];
    if (!isUp && !(Data() & LINKS[side])) continue;
    const size_t first = _out.size();
    flat({LOW, HIGH, 0, INSET, 0, LOW}, 16);
    if (isUp) flat({LOW, HIGH, 0, 1, INSET, 1}, 1);
    Turn(Direction(side), first);
  }
}

void Shaper::Tripwire() {
  const int links = Data() & 15 ? Data() & 15 : IsHorizontal(Face()) && int(Face()) % 2 ? 5 : 10;
  for (int side = 0; side < 4; ++side)
    if (links & LINKS[side]) AddString(Direction(side));
}

void Shaper::Piston(ItemId id) {
  if (id == ItemId::Piston_Extension) {
    AddBox(FaceType::Piston_Extension0);
    Use(ItemId::Wooden_Planks, 5);
    AddBox(FaceType::Piston_Extension1, AllSides & ~(1 | 4));
    AddBox(FaceType::Piston_Extension1a, AllSides & ~(1 | 4));
  } else if (id == ItemId::Piston_Head) {
    AddBox(FaceType::Piston_Head1);
    Use(ItemId::Wooden_Planks, 5);
    AddBox(FaceType::Piston_Head0, AllSides & ~1);
    AddBox(FaceType::Piston_Head0a, AllSides & ~1);
  } else {
    AddBox(CELL);
  }
  Turn(Face());
}

// Flat rails show the upper picture, curves the lower one; powered ones have the front one when they are on.
void Shaper::Rail() {
  constexpr float HEIGHT = 0.0625f;
  struct Shape {
    uint8_t Data;
    Direction Turn;
    bool IsCurve, Climbs;
  };
  // As drawn, a straight rail runs from south to north, a curve from south to east, a slope up to the north.
  constexpr Shape SHAPES[] = {{5, East, false, false}, {3, North, true, false},  {6, East, true, false},
                              {9, West, true, false},  {12, South, true, false}, {18, South, false, true},
                              {17, East, false, true}, {24, North, false, true}, {20, West, false, true}};
  Shape shape{10, South, false, false};
  for (const Shape& one : SHAPES) {
    if (one.Data == Data()) shape = one;
  }
  std::array<MeshPosition, 4> corners = CornersOf({0, 1, 0, HEIGHT, 0, 1}, Up);
  if (shape.Climbs) corners[0].Y = corners[1].Y = 1 + HEIGHT;
  const Direction picture = shape.IsCurve ? Down : _block.RedstoneActive() || _block.RedstonePower() ? South : Up;
  Quad(corners, {{{0, 1}, {1, 1}, {1, 0}, {0, 0}}}, Up, picture, true);
  Turn(shape.Turn);
}

// --- Slopes

void Shaper::Slope() {
  // Corners of the cell, as bits x, y << 1, z << 2.
  const int shape = Data() % 20, form = shape / 4;
  auto point = [](int corner) {
    return MeshPosition{float(corner & 1), float(corner >> 1 & 1), float(corner >> 2 & 1)};
  };
  auto face = [&](std::array<int, 4> corners, Direction side, bool isSlanted = false) {
    std::array<MeshPosition, 4> points;
    std::array<MeshUv, 4> uvs;
    for (size_t i = 0; i < 4; ++i) {
      points[i] = point(corners[i]);
      uvs[i] = Behind(side, points[i]);
    }
    Quad(points, uvs, side, side, false);
    _out.back().OnBorder = !isSlanted;
  };
  // The high side lies in the north, of corners in the north-east; then everything is turned.
  constexpr int SWD = 0, SED = 1, SWU = 2, SEU = 3, NWD = 4, NED = 5, NWU = 6, NEU = 7;
  switch (form) {
    case 0:  // a ramp
      face({SWD, SED, NED, NWD}, Down);
      face({NED, NEU, NWU, NWD}, North);
      face({SED, SED, NEU, NED}, East);
      face({NWD, NWU, SWD, SWD}, West);
      face({NWU, NEU, SED, SWD}, Up, true);
      break;
    case 1:  // a ramp upside down, under a ceiling
      face({NWU, NEU, SEU, SWU}, Up);
      face({NED, NEU, NWU, NWD}, North);
      face({SEU, SEU, NEU, NED}, East);
      face({NWD, NWU, SWU, SWU}, West);
      face({SWU, SEU, NED, NWD}, Down, true);
      break;
    case 2:  // an outer corner: only one edge is high
      face({SWD, SED, NED, NWD}, Down);
      face({NED, NEU, NWD, NWD}, North);
      face({SED, SED, NEU, NED}, East);
      face({SWD, NEU, SED, SED}, South, true);
      face({NWD, NEU, SWD, SWD}, West, true);
      break;
    case 3:  // an inner corner: only one edge is low
      face({SWD, SED, NED, NWD}, Down);
      face({NED, NEU, NWU, NWD}, North);
      face({SED, SEU, NEU, NED}, East);
      face({SWD, SWD, SEU, SED}, South);
      face({NWD, NWU, SWD, SWD}, West);
      face({NEU, SEU, SWD, SWD}, Up, true);
      face({NWU, NEU, SWD, SWD}, Up, true);
      break;
    default:  // a standing wedge
      face({SWD, SED, NED, NED}, Down);
      face({NEU, SEU, SWU, SWU}, Up);
      face({SWD, SWU, SEU, SED}, South);
      face({SED, SEU, NEU, NED}, East);
      face({NED, NEU, SWU, SWD}, North, true);
  }
  Turn(Opposite(Direction(shape % 4)));
}

void Shaper::Build(BlockType type) {
  const ItemId id = _block.InnerItemId();
  const float height = _block.Height(), width = _block.Width();
  const float thin = width < 1 ? width : 0.125f;  // blocks from the terrain and the catalogue have the full width here
  switch (type) {
    case BlockType::Liquid:
      return Liquid();
    case BlockType::Cross:
      return AddCross(0, height);
    case BlockType::Flat:
      if (!IsHorizontal(Overlay())) return;
      AddSheet({0, 0, 1 - INSET}, {1, 1, 1 - INSET});
      return Turn(Opposite(Overlay()));
    case BlockType::FlatInMiddle:
      // The stem of a fruit is drawn a quarter turn off it: the right edge of the picture touches the fruit.
      AddSheet({0.5f, 0, 0}, {0.5f, 1, 1});
      return Turn(Direction((int(Face()) + 1) & 3));
    case BlockType::Bed:
      return Bed();
    case BlockType::Door:
      return Door();
    case BlockType::TrapDoor:
      return TrapDoor();
    case BlockType::Stairs:
      return Stairs();
    case BlockType::Slab:
      return AddBox(Data() ? Box{0, 1, 1 - height, 1, 0, 1} : Box{0, 1, 0, height, 0, 1});
    case BlockType::VerticalSlab:
      AddBox({0, 1, 0, 1, 1 - width, 1});
      return Turn(IsHorizontal(Face()) ? Face() : South);
    case BlockType::SlabInMiddle:
      return AddBox({0, 1, 0.5f - width / 2, 0.5f + width / 2, 0, 1});
    case BlockType::Torch:
      return Torch(thin);
    case BlockType::Fire:
      return Fire();
    case BlockType::Fence:
      return Fence(id);
    case BlockType::FenceGate:
      return FenceGate(thin / 2);
    case BlockType::BackFace:
      AddBox(FaceType::BackFace);
      for (ShapeFace& face : std::span(_out).subspan(_first)) face.Both = true;
      return;
    case BlockType::Cocoa:
      return Cocoa();
    case BlockType::LilyPad:
      AddBox({0.07f, 0.93f, 0, INSET, 0.07f, 0.93f}, 16, true);
      return Turn(IsHorizontal(Face()) ? Face() : South);
    case BlockType::Sign:
    case BlockType::WallSign:
      return Sign(type == BlockType::WallSign);
    case BlockType::FlowerPot:
      return FlowerPot();
    case BlockType::Cake:  // eaten from the east
      return AddBox(
          {0.0625f, 0.9375f - 0.125f * float(std::min<int>(_block.DecorId(), 6)), 0, 0.625f, 0.0625f, 0.9375f});
    case BlockType::Painting:
      return Painting();
    case BlockType::GlassPlane:
      return Panes();
    case BlockType::ItemFrame:
      return ItemFrame();
    case BlockType::Anvil:
      for (int part = 0; part < 11; ++part) AddBox(FaceType(int(FaceType::Anvil00) + part));
      return Turn(IsHorizontal(Face()) ? Face() : South);
    case BlockType::Lever:
      return Lever();
    case BlockType::Redstone:
      return Wire();
    case BlockType::Redstone_Repeater: {
      AddBox(FaceType::Redstone_Repeater0);
      Use(id == ItemId::Redstone_Repeater_active ? ItemId::Redstone_Torch_active : ItemId::Redstone_Torch_inactive, 0);
      AddTorchHead(0.5f, 0.1875f, 0.4375f);
      AddTorchHead(0.5f, 0.4375f + 0.125f * float(std::min(Data(), 3)), 0.4375f);
      return Turn(Face());
    }
    case BlockType::RedstoneComparator:
      if (Data() & 2) ++_tile;
      AddBox(FaceType::RedstoneComparator0);
      Use(Data() & 2 ? ItemId::Redstone_Torch_active : ItemId::Redstone_Torch_inactive, 0);
      AddTorchHead(0.28125f, 0.234375f, 0.5f);
      AddTorchHead(0.71875f, 0.234375f, 0.5f);
      Use(Data() & 1 ? ItemId::Redstone_Torch_active : ItemId::Redstone_Torch_inactive, 0);
      AddTorchHead(0.5f, 0.828125f, 0.375f);
      return Turn(Face());
    case BlockType::Button:
      // A pressed button is lower. Buttons of the land's own buildings name no height.
      AddBox({0.3125f, 0.6875f, 0, _block.GetHeight() == 1 ? 0.0625f : 0.1875f, 0.375f, 0.625f});
      return Fix(Overlay());
    case BlockType::Tripwire_Hook:
      return Hook();
    case BlockType::Tripwire:
      return Tripwire();
    case BlockType::Piston:
    case BlockType::PistonHead:
      return Piston(id);
    case BlockType::Cauldron:
      return Cauldron();
    case BlockType::BrewingStand:
      return BrewingStand();
    case BlockType::Rail:
      return Rail();
    case BlockType::Hopper:
      return Hopper();
    case BlockType::Lantern:
      return Lantern();
    case BlockType::Campfire:
      return Campfire();
    case BlockType::Slope:
      return Slope();
    case BlockType::Furniture:  // a model of its own, see CustomMesh
    case BlockType::Count:
      return;
    case BlockType::Regular: {
      const bool isPlate = height < 1 && !IsHorizontal(Face());  // pressure plates face the ground, and lie on it
      AddBox({0, 1, 0, isPlate && _block.RedstoneActive() ? 0.0625f : height, 0, 1});
      if (!isPlate) Turn(Face());
      return;
    }
  }
}

}  // namespace

std::array<MeshPosition, 4> CornersOf(const ShapeBox& b, Direction side) {
  switch (side) {
    case Up:
      return {{{b.MinX, b.MaxY, b.MaxZ}, {b.MaxX, b.MaxY, b.MaxZ}, {b.MaxX, b.MaxY, b.MinZ}, {b.MinX, b.MaxY, b.MinZ}}};
    case Down:
      return {{{b.MinX, b.MinY, b.MinZ}, {b.MaxX, b.MinY, b.MinZ}, {b.MaxX, b.MinY, b.MaxZ}, {b.MinX, b.MinY, b.MaxZ}}};
    case North:
      return {{{b.MaxX, b.MinY, b.MaxZ}, {b.MaxX, b.MaxY, b.MaxZ}, {b.MinX, b.MaxY, b.MaxZ}, {b.MinX, b.MinY, b.MaxZ}}};
    case East:
      return {{{b.MaxX, b.MinY, b.MinZ}, {b.MaxX, b.MaxY, b.MinZ}, {b.MaxX, b.MaxY, b.MaxZ}, {b.MaxX, b.MinY, b.MaxZ}}};
    case West:
      return {{{b.MinX, b.MinY, b.MaxZ}, {b.MinX, b.MaxY, b.MaxZ}, {b.MinX, b.MaxY, b.MinZ}, {b.MinX, b.MinY, b.MinZ}}};
    default:
      return {{{b.MinX, b.MinY, b.MinZ}, {b.MinX, b.MaxY, b.MinZ}, {b.MaxX, b.MaxY, b.MinZ}, {b.MaxX, b.MinY, b.MinZ}}};
  }
}

void BuildShape(BlockData block, const Around* around, const MeshTables& tables, std::vector<ShapeFace>& out) {
  const MeshKind& kind = tables.Kind(block);
  if (kind.Has(MeshKind::Shown)) Shaper(block, around, tables, out).Build(kind.Type);
}

TurnedSide SideOf(Direction facing, Direction side) { return TURNED_SIDES[size_t(facing) & 7][size_t(side)]; }

Filled FilledBy(BlockData block, const MeshTables& tables) {
  const MeshKind& kind = tables.Kind(block);
  if (block.IsBlueprint() || !kind.Has(MeshKind::Shown)) return {};
  if (kind.Type == BlockType::Regular && IsHorizontal(block.FaceDirection())) {
    const bool isLow = block.HeightRaw() < 16;  // snow, carpets, plates: nothing is seen through them
    return isLow || kind.Has(MeshKind::Occludes) ? Filled{0, block.Height()} : Filled{};
  }
  if (kind.Type == BlockType::Slab) {
    return block.AdditionalData() ? Filled{1 - block.Height(), 1} : Filled{0, block.Height()};
  }
  return {};
}

}  // namespace Qel::Native

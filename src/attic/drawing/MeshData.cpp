/*
 * Turns single block faces into colours, vertices, indices and texture coordinates, all appended
 * to one set of buffers until Clear. A face settles how its picture is turned, adds four colours,
 * stops there if only light is wanted, and then adds four corners, two triangles and four texture
 * points. That order matters: the triangles take the four vertices added last, and colours,
 * vertices and texture points belong together by position. Liquids go their own way, since their
 * corners follow the heights of the cells around them.
 */
#include "attic/drawing/MeshData.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "blocks/Tile.h"
#include "native/mesh/Shapes.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

namespace {

using Native::MeshPosition;
using Native::MeshUv;

[[noreturn]] void Refuse(const char* name, int value) {
  throw std::invalid_argument(std::string(name) + " = " + std::to_string(value));
}

// The number of corners by which a picture is turned.
int TurnOf(ExtendedDirection direction) {
  // Each step moves the picture on by one corner, so 2 is half a turn. A diagonal shares the
  // number of a straight direction, SE that of South. Up, Down, Default and None end in the
  // refusal, which is why Face and FaceData ask for the turn before they add anything.
  switch (direction) {
    case ExtendedDirection::South:
    case ExtendedDirection::SE:
      return 0;
    case ExtendedDirection::East:
    case ExtendedDirection::NE:
      return 1;
    case ExtendedDirection::North:
    case ExtendedDirection::NW:
      return 2;
    case ExtendedDirection::West:
    case ExtendedDirection::SW:
      return 3;
    default:
      Refuse("tileDirection", int(direction));
  }
}

// Which way a liquid runs, as its additional data say it.
ExtendedDirection WaterDirectionToDirection(int waterDirection) {
  // The value is a sum of bits: 1 South, 2 East, 4 North, 8 West. Two neighbouring bits make a
  // diagonal, so 6 = 2 + 4 is NE, and 0 is drawn like South. Opposite pairs such as 5 = 1 + 4 and
  // sums of three or more bits are refused.
  switch (waterDirection) {
    case 0:
    case 1:
      return ExtendedDirection::South;
    case 2:
      return ExtendedDirection::East;
    case 3:
      return ExtendedDirection::SE;
    case 4:
      return ExtendedDirection::North;
    case 6:
      return ExtendedDirection::NE;
    case 8:
      return ExtendedDirection::West;
    case 9:
      return ExtendedDirection::SW;
    case 12:
      return ExtendedDirection::NW;
    default:
      Refuse("waterDirection", waterDirection);
  }
}

ExtendedDirection DirectionToDirection(Direction direction) {
  constexpr ExtendedDirection TABLE[] = {ExtendedDirection::South,   ExtendedDirection::East, ExtendedDirection::North,
                                         ExtendedDirection::West,    ExtendedDirection::Up,   ExtendedDirection::Down,
                                         ExtendedDirection::Default, ExtendedDirection::None};
  // The table is indexed by the direction's number, so its order has to stay that of Direction.
  // The last four entries pass here, but TurnOf turns them down.
  if (int(direction) > 7) Refuse("direction", int(direction));
  return TABLE[int(direction)];
}

ExtendedDirection GetTileDirection(Direction side, BlockData block, Direction tileDirection) {
  // For a liquid the caller's direction counts only underneath. The top follows the additional
  // data, which can be refused, and the standing sides take West, a turn of three corners.
  if (Is::Liquid(block.InnerItemId())) {
    if (side == Direction::Up) return WaterDirectionToDirection(block.AdditionalData());
    if (side != Direction::Down) return ExtendedDirection::West;
  }
  return DirectionToDirection(tileDirection);
}

std::array<MeshPosition, 4> CornersOf(const MeshBorders& box, Direction side) {
  // Others count on the order of these corners. On a standing side 0 and 3 are the lower ones, 1
  // and 2 the upper; on top they run forward-left, forward-right, back-right, back-left.
  return Native::CornersOf({box.MinX, box.MaxX, box.MinY, box.MaxY, box.MinZ, box.MaxZ}, side);
}

}  // namespace

void MeshData::Clear() {
  _buffers.Clear();
  // Whoever reuses the object has to set this again before adding faces. OnlyLight, in contrast,
  // keeps its value.
  Chunk = nullptr;
}

SubmeshID MeshData::GetSubmeshId(BlockData block, Direction direction) {
  const ItemId id = block.InnerItemId();
  if (block.IsBlueprint()) {
    return id == ItemId::Flowing_Water  ? SubmeshID::BlueprintWater
           : id == ItemId::Flowing_Lava ? SubmeshID::BlueprintLava
           : id == ItemId::Painting     ? SubmeshID::BlueprintPainting
           : id == ItemId::Fire         ? SubmeshID::BlueprintFire
                                        : BlueprintSubmeshDefaultId;
  }
  SubmeshID submesh = block.InnerBlock().SubMeshId();
  // Liquids go into the next submesh, except the surface of a still one. The checks of the overlay expect it so.
  bool isStill = direction == Direction::Up && block.AdditionalData() == 0;
  // The sum leans on the order of SubmeshID: the entry right after a liquid's own has to be the
  // one for its moving part. With Direction::None a liquid never counts as still.
  return Is::Liquid(id) && !isStill ? SubmeshID(int(submesh) + 1) : submesh;
}

bool MeshData::AddLight(Direction side, LightData light, Vector3i at) {
  constexpr Vector3i LEFT{-1, 0, 0}, FORWARD{0, 0, 1}, RIGHT{1, 0, 0}, BACK{0, 0, -1};
  constexpr Vector3i BESIDE[] = {LEFT, FORWARD, RIGHT, BACK, LEFT};
  LightController::RR levels[4];
  for (int i = 0; i < 4; ++i) {
    bool isFlat = side != Direction::Up;
    // Only the top is lit corner by corner: corner 0 looks left and forward, corner 3 back and
    // left, which is why LEFT closes the ring a second time. The other sides repeat one lookup,
    // yet still give a colour for each vertex to come.
    levels[i] = isFlat && i > 0
                    ? levels[0]
                    : LightController::GetLightIntensity(light, side, at, Chunk, isFlat ? Vector3i() : BESIDE[i],
                                                         isFlat ? Vector3i() : BESIDE[i + 1]);
    _buffers.Colors.push_back({0, levels[i].Block, levels[i].Sky, 255});
  }
  // The split should join the two corners whose light differs less. With sums 10, 4, 2, 4 the
  // differences are 8 and 0, so the answer is true and the split joins corners 1 and 3. A tie, as
  // in even light, is true as well.
  return side == Direction::Up &&
         std::abs(levels[0].Sum() - levels[2].Sum()) >= std::abs(levels[1].Sum() - levels[3].Sum());
}

void MeshData::AddVertex(Vector3i at, MeshPosition corner) {
  // The mask keeps y within a section of 16, also below zero: a cell at y = 35 has its low edge at
  // 3 - 0.5 = 2.5, and y = -1 counts as 15.
  _buffers.Positions.push_back(
      {float(at.x) - 0.5f + corner.X, float(at.y & 15) - 0.5f + corner.Y, float(at.z) - 0.5f + corner.Z});
}

void MeshData::AddQuadTriangles(bool invNormal, bool swapped, SubmeshID submesh) {
  const uint32_t first = uint32_t(_buffers.Positions.size()) - 4, shift = swapped ? 1 : 0;
  constexpr uint32_t FRONT[] = {0, 1, 2, 0, 2, 3}, BACK[] = {0, 2, 1, 0, 3, 2};
  for (uint32_t corner : invNormal ? BACK : FRONT) {
    // The shift moves the shared edge from 0-2 to 1-3 without changing the winding: 0, 1, 2, 0, 2,
    // 3 becomes 1, 2, 3, 1, 3, 0.
    _buffers.Indices[size_t(submesh)].push_back(first + ((corner + shift) & 3));
  }
}

void MeshData::AddFaceUVs(Direction side, ExtendedDirection tileDirection, BlockData block, const UvBorders& uv,
                          bool invTile, Direction faceDirection) {
  constexpr float EDGE = 0.0001f;
  const int turn = TurnOf(tileDirection);
  if (faceDirection == Direction::None) faceDirection = block.FaceDirection();
  const Tile tile = block.TexturePosition(side, faceDirection, block.AdditionalData());
  UvBorders window = uv;
  const bool isLevel = side == Direction::Up || side == Direction::Down;
  // On top, a turn of 0 or 2 makes u follow z and v follow x, the reverse of what Window gives, so
  // the two are exchanged. With East and West the turn itself brings them in line.
  if (isLevel && (tileDirection == ExtendedDirection::North || tileDirection == ExtendedDirection::South)) {
    window.SwitchXY();
  }
  // The atlas is 32 tiles wide. Tile 3 spans 3 / 32 to 4 / 32, less EDGE at both ends, so that
  // rounding does not fetch a neighbouring tile.
  float uMin = (window.MinX + tile.X) / 32 + EDGE, uMax = (window.MaxX + tile.X) / 32 - EDGE;
  float vMin = (window.MinY + tile.Y) / 32 + EDGE, vMax = (window.MaxY + tile.Y) / 32 - EDGE;
  bool isDiamond = false;
  const ItemId id = block.InnerItemId();
  switch (GetSubmeshId(block, side)) {
    case SubmeshID::Water:
    case SubmeshID::Lava:
      uMin = id == ItemId::Flowing_Water ? 0.5f : 0;
      uMax = id == ItemId::Flowing_Lava ? 0.5f : 1;
      vMin = uMin;
      vMax = uMax;
      // This leans on the order of ExtendedDirection: whatever TurnOf accepts from NE onwards gets
      // the slanted picture.
      isDiamond = tileDirection >= ExtendedDirection::NE;
      break;
    case SubmeshID::Fire:
      uMin = float(block.DecorId() % 5) * 0.2f;
      uMax = uMin + 0.2f;
      vMin = 0;
      vMax = 1;
      break;
    case SubmeshID::Painting:
      uMin = float(tile.X) / 16;
      uMax = uMin + 1.0f / 16;
      vMin = float(tile.Y) / 16;
      vMax = vMin + 1.0f / 16;
      break;
    default:
      break;
  }
  const float u = (uMin + uMax) / 2, v = (vMin + vMax) / 2;
  const MeshUv square[] = {{uMax, vMin}, {uMax, vMax}, {uMin, vMax}, {uMin, vMin}};
  const MeshUv diamond[] = {{uMax, v}, {u, vMax}, {uMin, v}, {u, vMin}};
  for (int i = 0; i < 4; ++i) {
    // A turn starts at a later point; mirroring walks backwards. Without a turn, mirrored corners
    // 0 to 3 take points 3, 2, 1, 0, which exchanges uMin and uMax in the square and leaves v
    // alone.
    _buffers.Uvs.push_back((isDiamond ? diamond : square)[(invTile ? turn + 3 - i : turn + i) & 3]);
  }
}

void MeshData::Face(Direction side, Vector3i at, BlockData block, LightData light, MeshBorders borders, UvBorders uv,
                    bool invNorm, bool invTile, Direction tileDirection, Direction faceDirection) {
  const ExtendedDirection turned = OnlyLight ? ExtendedDirection::South : GetTileDirection(side, block, tileDirection);
  TurnOf(turned);  // throws before anything is added
  const bool swapped = AddLight(side, light, at);
  if (OnlyLight) return;
  MeshBorders box = MeshBorders::InitMeshBorders(borders, block);
  const bool isLevel = side == Direction::Up || side == Direction::Down;
  const bool isAcross = side == Direction::East || side == Direction::West;
  // The size has to be set before InitUvBorders gets the window. It is measured along the face: z
  // by y for East and West, x by z for level sides, x by y for the rest.
  uv.SetSize(
      {isAcross ? box.MaxZ - box.MinZ : box.MaxX - box.MinX, isLevel ? box.MaxZ - box.MinZ : box.MaxY - box.MinY});
  if (isLevel && block.InnerItemId() == ItemId::Fire) {
    box.MaxY -= 0.05f;
    box.MinY += 0.05f;
  }
  for (MeshPosition corner : CornersOf(box, side)) {
    AddVertex(at, corner);
  }
  AddQuadTriangles(invNorm, swapped, GetSubmeshId(block, isLevel ? side : Direction::None));
  AddFaceUVs(side, turned, block, UvBorders::InitUvBorders(uv), invTile, faceDirection);
}

void MeshData::FaceData(int x, int y, int z, BlockData block, LightData light, Direction direction,
                        const std::array<Engine::Vec3, 4>& points, UvBorders uv, bool invNorm,
                        Direction tileDirection) {
  const ExtendedDirection turned =
      OnlyLight ? ExtendedDirection::South : GetTileDirection(direction, block, tileDirection);
  TurnOf(turned);
  const LightController::RR level = LightController::GetLightIntensity(light, direction, {x, y, z}, Chunk, {}, {});
  _buffers.Colors.insert(_buffers.Colors.end(), 4, {0, level.Block, level.Sky, 255});
  if (OnlyLight) return;
  for (Engine::Vec3 point : points) AddVertex({x, y, z}, {point.x + 0.5f, point.y + 0.5f, point.z + 0.5f});
  AddQuadTriangles(invNorm, false, GetSubmeshId(block, direction));
  AddFaceUVs(direction, turned, block, uv, false, Direction::None);
}

MeshBorders MeshData::RotateMeshBorders(const MeshBorders& box, Direction facing) {
  const float minX = box.MinX, maxX = box.MaxX, minZ = box.MinZ, maxZ = box.MaxZ;
  // A box with z from 0.5 to 1 gets x from 0 to 0.5 for East, z from 0 to 0.5 for North and x from
  // 0.5 to 1 for West. Where a coordinate is mirrored, the new minimum comes from the old maximum,
  // or the box would be inside out. Other facings keep the height and fill the cell sideways.
  switch (facing) {
    case Direction::South:
      return {minX, maxX, box.MinY, box.MaxY, minZ, maxZ};
    case Direction::East:
      return {1 - maxZ, 1 - minZ, box.MinY, box.MaxY, minX, maxX};
    case Direction::North:
      return {1 - maxX, 1 - minX, box.MinY, box.MaxY, 1 - maxZ, 1 - minZ};
    case Direction::West:
      return {minZ, maxZ, box.MinY, box.MaxY, 1 - maxX, 1 - minX};
    default:
      return {0, 1, box.MinY, box.MaxY, 0, 1};
  }
}

UvBorders MeshData::Window(const MeshBorders& box, Direction side) {
  if (side == Direction::Up || side == Direction::Down)
    return UvBorders(ScaleType::UserScale, {box.MinX, box.MinZ}, {box.MaxX, box.MaxZ});
  if (side == Direction::East || side == Direction::West)
    return UvBorders(ScaleType::UserScale, {box.MinZ, box.MinY}, {box.MaxZ, box.MaxY});
  return UvBorders(ScaleType::UserScale, {box.MinX, box.MinY}, {box.MaxX, box.MaxY});
}

void MeshData::AddSimpleCubeMeshData(int x, int y, int z, BlockData block, LightData light, const MeshBorders& borders,
                                     bool fixedFaceRotation, bool cut) {
  using enum Direction;
  // The facing also turns the picture of the level sides. A turning block that looks up or down is
  // therefore refused at the first side, before anything is added, unless only light is wanted.
  const Direction facing = fixedFaceRotation ? South : block.FaceDirection();
  const MeshBorders box = RotateMeshBorders(borders, facing);
  for (const Direction side : {Up, Down, North, South, East, West})
    Face(side, {x, y, z}, block, light, box, cut ? Window(box, side) : UvBorders::Default, false, false,
         side == Up || side == Down ? facing : South, None);
}

void MeshData::FaceDataLiquid(Direction side, int x, int y, int z, BlockData block, LightData light,
                              MeshBorders borders, bool invNorm, const LiquidNeighbors& n) {
  const Vector3i at{x, y, z};
  AddLight(side, light, at);
  if (OnlyLight) return;
  const MeshBorders box = MeshBorders::InitMeshBorders(borders, block);
  std::array<MeshPosition, 4> corners = CornersOf(box, side);
  const float own = box.MaxY;
  if (side == Direction::Up) {
    // A corner takes the highest of the four cells that meet there. Neighbouring cells that are
    // given the same heights thus agree on a shared corner, and the surface has no gaps.
    const float heights[] = {std::max({n.ForwardUp, n.LeftUp, n.ForwardLeftUp, own}),
                             std::max({n.ForwardUp, n.RightUp, n.ForwardRightUp, own}),
                             std::max({n.BackwardUp, n.RightUp, n.BackwardRightUp, own}),
                             std::max({n.BackwardUp, n.LeftUp, n.BackwardLeftUp, own})};
    for (size_t i = 0; i < 4; ++i) {
      corners[i].Y = heights[i] - W;
      AddVertex(at, corners[i]);
    }
    // The liquid runs away from the edges that reach the highest corner.
    const float top = *std::max_element(heights, heights + 4);
    auto high = [&](int i) { return int(heights[i] >= top); };
    // Both count the high corners on one edge less those on the opposite one. If only corner 0 is
    // high, both are 1 and the flow is SE; if 0 and 1 are, they are 2 and 0, and it is South.
    // Equal corners give None.
    const int north = high(0) + high(1) - high(2) - high(3), west = high(3) + high(0) - high(1) - high(2);
    using enum ExtendedDirection;
    constexpr ExtendedDirection FLOWS[3][3] = {{NW, North, NE}, {West, None, East}, {SW, South, SE}};
    const ExtendedDirection flow = FLOWS[(north > 0) - (north < 0) + 1][(west > 0) - (west < 0) + 1];
    const SubmeshID submesh = block.IsVisibleBlueprint()
                                  ? GetSubmeshId(block, Direction::None)
                                  : SubmeshID(int(block.InnerBlock().SubMeshId()) + (flow != None));
    AddQuadTriangles(invNorm, false, submesh);
    AddFaceUVs(side, flow == None ? South : flow, block, UvBorders::Default, false, Direction::None);
    return;
  }
  if (side != Direction::Down) {
    struct Neighbor {
      float Up, Down;
      bool IsAir;
    };
    const Neighbor forward{n.ForwardUp, n.ForwardDown, n.IsForwardAir},
        back{n.BackwardUp, n.BackwardDown, n.IsBackwardAir}, right{n.RightUp, n.RightDown, n.IsRightAir},
        left{n.LeftUp, n.LeftDown, n.IsLeftAir};
    const Neighbor forwardRight{n.ForwardRightUp, n.ForwardRightDown, false},
        forwardLeft{n.ForwardLeftUp, n.ForwardLeftDown, false},
        backRight{n.BackwardRightUp, n.BackwardRightDown, false}, backLeft{n.BackwardLeftUp, n.BackwardLeftDown, false};
    const bool isAlongX = side == Direction::North || side == Direction::South;
    const Neighbor& beyond = side == Direction::North   ? forward
                             : side == Direction::South ? back
                             : side == Direction::East  ? right
                                                        : left;
    for (size_t pair = 0; pair < 2; ++pair) {  // the corners in front of and behind the upper edge
      MeshPosition &low = corners[pair ? 3 : 0], &high = corners[pair ? 2 : 1];
      const bool isNorth = isAlongX ? side == Direction::North : low.Z == box.MaxZ;
      const bool isEast = isAlongX ? low.X == box.MaxX : side == Direction::East;
      const Neighbor& beside = isAlongX ? (isEast ? right : left) : (isNorth ? forward : back);
      const Neighbor& diagonal = isNorth ? (isEast ? forwardRight : forwardLeft) : (isEast ? backRight : backLeft);
      const float top = std::max({beyond.Up, beside.Up, diagonal.Up, own}) - W;
      // Towards air the side ends at the cell's floor, or W below it with IsDown, where the
      // surface of a full cell underneath lies: 1 - 0.075 there is -0.075 here. Otherwise it ends
      // at the highest of the lower levels around the corner.
      const float bottom =
          beyond.IsAir ? (n.IsDown ? -W : 0) : std::max({beyond.Down, beside.Down, diagonal.Down, block.Height()}) - W;
      high.Y = top;
      low.Y = std::min(bottom, top) + (side == Direction::North ? box.MinY : 0);
    }
  }
  for (MeshPosition corner : corners) AddVertex(at, corner);
  AddQuadTriangles(invNorm, false, GetSubmeshId(block, side == Direction::Down ? side : Direction::None));
  AddFaceUVs(side, GetTileDirection(side, block, Direction::South), block, UvBorders::Default, false, Direction::None);
}

}  // namespace Qel::Quarvo

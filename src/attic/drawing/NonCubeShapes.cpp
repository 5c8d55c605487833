// What MeshData::NonCubeData adds for each shape of block. Meshes of the land, of items and of previews do not come
// from here but from the mesher (native/mesh/Shapes.h), whose shapes know more: upper halves, corners of stairs,
// frames.
#include <algorithm>
#include <utility>

#include "attic/drawing/FireMeshData.h"
#include "attic/drawing/MeshData.h"
#include "attic/drawing/TorchMeshData.h"
#include "blocks/Block.h"
#include "blocks/FlowerPot.h"
#include "blocks/looks/GameMeshTables.h"
#include "native/BlockDatas.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

using enum KitloCore::Direction;
using Native::BlockType;
using Native::FaceType;
using Native::MeshPosition;

namespace {

constexpr Direction HORIZONTAL[] = {South, East, North, West};
constexpr int LINKS[] = {8, 4, 2, 1};  // bits of the connection mask, by Direction

// The horizontal directions are numbered 0 to 3. Builders test this before they use a direction as
// an index, so that Up, Down and None do not read past tables with four entries.
bool IsHorizontal(Direction side) { return int(side) < 4; }

// Part `index` of a shape that the face table describes.
MeshBorders PartOf(FaceType first, int index = 0) {
  // The parts of a shape follow one another in FaceType, so an offset picks one. Callers keep the
  // index within the run of their shape.
  const Native::FaceConfiguration& box = GameMeshTables().Box(FaceType(int(first) + index));
  return {box.min_x, box.max_x, box.min_y, box.max_y, box.min_z, box.max_z};
}

// The plant in a flower pot; Air: none, or a variant that does not exist.
BlockData PlantOf(int additionalData) {
  const auto plant = BlockFlowerPot::GetPlant(additionalData);
  if (!plant) return BlockDatas::AirBlock;
  if (plant->Id == ItemId::Shrub) return BlockDatas::FernBlock;
  // Only these two kinds come in variants. A Flower with DecorId 8 is the last that exists and 9
  // gives Air, while other plants lose their DecorId and always use 0.
  const int variants = plant->Id == ItemId::Flower ? 9 : plant->Id == ItemId::Sapling ? 6 : 0;
  if (variants == 0) return {plant->Id, 0};
  return plant->DecorId < variants ? BlockData(plant->Id, uint8_t(plant->DecorId)) : BlockDatas::AirBlock;
}

// The side of the cell that the panel of a door covers.
Direction GetDoorOverlayDirection(Direction facing, int decorId) {
  // Bit 4 means open, and bit 2 picks the hinge. A closed door covers the side opposite its
  // facing, for South that is North, number 2. Open, it swings by one step to (2 + 1) & 3 = 3,
  // West, or with bit 2 to (2 + 3) & 3 = 1, East.
  const Direction closed = BlockData::GetInverseDirection(facing);
  if (!(decorId & 4)) return closed;
  return Direction((int(closed) + (decorId & 2 ? 3 : 1)) & 3);
}

bool IsInverseDoorTile(Direction side, int decorId) {  // as if the door faced South
  // Two of the four sides are mirrored in either case: West, and the one of North and South that
  // the hinge bit picks.
  return side == West || side == (decorId & 2 ? North : South);
}

Direction GetDirectionFromData(int data) {  // of a sign
  // The order decides when several bits are set: 12 = 8 + 4 holds South and East and gives East.
  // No bit at all gives South.
  for (const Direction side : {East, North, South, West})
    if (data & LINKS[int(side)]) return side;
  return South;
}

}  // namespace

// --- Boxes and sheets

void MeshData::AddBox(const Cell& cell, const MeshBorders& box, bool isFixed, bool isCut) {
  AddSimpleCubeMeshData(cell.At.x, cell.At.y, cell.At.z, cell.Block, cell.Light, box, isFixed, isCut);
}

// The block's own light for whatever looks in no direction. False: nothing else is wanted.
bool MeshData::AddOwnLight(const Cell& cell, size_t corners) {
  // The number of corners has to match the vertices the caller adds afterwards, or the colours
  // slip against them. They are added with OnlyLight too, so that a pass for light alone yields as
  // many colours as the full mesh has vertices.
  const LightController::RR level = LightController::GetLightIntensity(cell.Light, None, cell.At, Chunk, {}, {});
  _buffers.Colors.insert(_buffers.Colors.end(), corners, {0, level.Block, level.Sky, 255});
  return !OnlyLight;
}

// A sheet that is seen from both sides. Its light is there already.
void MeshData::AddSheet(const Cell& cell, const std::array<MeshPosition, 4>& corners, const UvBorders& uv,
                        bool isMirrored) {
  for (const MeshPosition corner : corners) AddVertex(cell.At, corner);
  const SubmeshID submesh = GetSubmeshId(cell.Block, None);
  // Both windings share the same four vertices, so a sheet needs four colours and four texture
  // points, not eight. Both calls have to come before any further vertex, since each takes the
  // last four.
  AddQuadTriangles(false, false, submesh);
  AddQuadTriangles(true, false, submesh);
  AddFaceUVs(South, ExtendedDirection::South, cell.Block, uv, isMirrored, None);
}

// --- Plants

void MeshData::BuildCrossBlock(const Cell& cell, float floor) {
  // Eight colours serve both sheets, which cross along the diagonals of the cell.
  if (!AddOwnLight(cell, 8)) return;
  const float top = floor + cell.Block.Height();
  AddSheet(cell, {{{0, floor, 0}, {0, top, 0}, {1, top, 1}, {1, floor, 1}}});
  AddSheet(cell, {{{0, floor, 1}, {0, top, 1}, {1, top, 0}, {1, floor, 0}}});
}

void MeshData::BuildFlowerPot(const Cell& cell) {
  for (int part = 0; part < 5; ++part) AddBox(cell, PartOf(FaceType::FPot00, part));
}

void MeshData::BuildFlowerOnFlowerPot(int x, int y, int z, LightData light, uint8_t additionalData) {
  const Cell plant{{x, y, z}, PlantOf(additionalData), light};
  // A cactus is a box from the face table, other plants are crossed sheets that start 5 / 16 up,
  // at the pot's rim. Air, which also stands for an unknown variant, adds neither shape nor light.
  if (plant.Block.ItemId() == ItemId::Cactus)
    AddBox(plant, PartOf(FaceType::FPot10));
  else if (plant.Block.ItemId() != ItemId::Air)
    BuildCrossBlock(plant, 0.3125f);
}

void MeshData::BuildFlatBlock(const Cell& cell) {
  const Direction side = cell.Block.OverlayDirection();
  // The side is tested first because AddOwnLight already adds colours. A block that is not drawn
  // must leave none behind.
  if (!IsHorizontal(side) || !AddOwnLight(cell, 4)) return;
  // The sheet stays 0.01 off the border of the cell, so that it does not flicker against the face
  // of the block it lies on.
  const float at = side == East || side == North ? 0.99f : 0.01f;
  if (side == East || side == West)
    AddSheet(cell, {{{at, 0, 0}, {at, 1, 0}, {at, 1, 1}, {at, 0, 1}}});
  else
    AddSheet(cell, {{{0, 0, at}, {0, 1, at}, {1, 1, at}, {1, 0, at}}});
}

void MeshData::BuildLilyPadBlock(const Cell& cell) {
  constexpr float LOW = 0.07f, HIGH = 0.93f, Y = 0.01f;
  constexpr MeshPosition SW{LOW, Y, LOW}, SE{HIGH, Y, LOW}, NW{LOW, Y, HIGH}, NE{HIGH, Y, HIGH};
  // The same four corners start at a different one for each facing, which turns the picture. Some
  // rows run the other way round, which works because AddSheet draws both windings.
  constexpr std::array<MeshPosition, 4> CORNERS[] = {
      {NW, SW, SE, NE}, {SW, SE, NE, NW}, {SW, NW, NE, SE}, {SE, SW, NW, NE}};  // by facing
  const Direction facing = cell.Block.FaceDirection();
  if (IsHorizontal(facing) && AddOwnLight(cell, 4)) AddSheet(cell, CORNERS[int(facing)]);
}

void MeshData::BuildFlatInMiddleBlock(const Cell& cell) {
  const Direction facing = cell.Block.FaceDirection();
  if (!IsHorizontal(facing) || !AddOwnLight(cell, 4)) return;
  constexpr float MIDDLE = 0.5f;
  const float top = cell.Block.Height();
  // Opposite facings share one sheet through the middle of the cell. Only the mirrored picture
  // tells East from West and South from North.
  if (facing == East || facing == West)
    AddSheet(cell, {{{MIDDLE, 0, 0}, {MIDDLE, 1, 0}, {MIDDLE, 1, 1}, {MIDDLE, 0, 1}}}, UvBorders::Default,
             facing == East);
  else
    AddSheet(cell, {{{0, 0, MIDDLE}, {0, top, MIDDLE}, {1, top, MIDDLE}, {1, 0, MIDDLE}}}, UvBorders::Default,
             facing == South);
}

void MeshData::BuildCocoa(const Cell& cell) {
  const struct {
    MeshBorders Pod;
    float StemU, StemV;  // the stem fills the tile from here to its corner, and as much of the cell
  } stages[] = {{{0.375f, 0.625f, 0.375f, 0.75f, 0.6875f, 0.9375f}, 0.75f, 0.75f},
                {{0.34375f, 0.65625f, 0.1875f, 0.75f, 0.625f, 0.9375f}, 0.6875f, 0.75f},
                {{0.3125f, 0.6875f, 0.0625f, 0.75f, 0.5625f, 0.9375f}, 0.6875f, 0.75f},
                {MeshBorders::Default, 0, 0}};
  // A DecorId above 2 ends in the last row, whose stem starts at 0 and so spans the whole tile.
  const auto& [pod, stemU, stemV] = stages[std::min<int>(cell.Block.DecorId(), 3)];
  const Direction facing = cell.Block.FaceDirection();
  const MeshBorders box = RotateMeshBorders(pod, facing);
  // One window of z by y serves all four standing sides, because the pod is as wide as it is deep
  // in each of the first three stages, for instance 0.25 by 0.25 in the first. It is taken from
  // the pod before turning, so the facing does not change it.
  const UvBorders side(ScaleType::UserScale, {pod.MinZ, pod.MinY}, {pod.MaxZ, pod.MaxY});
  UvBorders level = side;
  // AddFaceUVs exchanges the two axes of a level side whose tile direction is South. Exchanging
  // them here beforehand cancels that.
  level.SwitchXY();
  for (const Direction one : {Up, Down, North, South, East, West})
    Face(one, cell.At, cell.Block, cell.Light, box, one == Up || one == Down ? level : side, false, false, South, None);

  // The stem is a sheet beside the six faces and needs four colours of its own. For a facing that
  // is not horizontal the pod is still drawn, but no stem.
  if (!IsHorizontal(facing) || !AddOwnLight(cell, 4)) return;
  const bool isLow = facing == East || facing == North;  // the log that bears the pod is on the side of coordinate 0
  // The stem keeps its size on either side: with stemU 0.75 it reaches from 0 to 0.25 or from 0.75
  // to 1.
  const float from = isLow ? 0 : stemU, to = isLow ? 1 - stemU : 1;
  const UvBorders stem(ScaleType::UserScale, {stemU, stemV}, {1, 1});
  if (facing == East || facing == West)
    AddSheet(cell, {{{from, stemV, 0.5f}, {from, 1, 0.5f}, {to, 1, 0.5f}, {to, stemV, 0.5f}}}, stem, facing == West);
  else
    AddSheet(cell, {{{0.5f, stemV, from}, {0.5f, 1, from}, {0.5f, 1, to}, {0.5f, stemV, to}}}, stem);
}

// --- Doors, beds and the like

void MeshData::BuildDoor(const Cell& cell) {
  const Direction facing = cell.Block.FaceDirection();
  const int decorId = cell.Block.DecorId();
  // The panel is stored under the direction opposite the covered side. A closed door that faces
  // South covers North, so front is South and the first entry is used. If front is not horizontal,
  // Face refuses it for the top before anything is added, unless only light is wanted.
  const Direction front = BlockData::GetInverseDirection(GetDoorOverlayDirection(facing, decorId));
  const MeshBorders panel = IsHorizontal(front) ? PartOf(FaceType::DoorSouth, int(front)) : MeshBorders::Default;
  for (const Direction side : {Up, Down})
    Face(side, cell.At, cell.Block, cell.Light, panel, Window(panel, side), false, false, front, None);
  // The side is first taken relative to the facing, since the rule for mirroring is written for a
  // door that faces South. Passing front as the face direction lets the choice of tile follow an
  // opened door.
  for (const Direction side : {North, South, East, West})
    Face(side, cell.At, cell.Block, cell.Light, panel, Window(panel, side), false,
         IsInverseDoorTile(BlockData::GetDirection(side, facing), decorId), South, front);
}

void MeshData::BuildBed(const Cell& cell) {
  constexpr float TOP = 0.6875f;
  const Direction facing = cell.Block.FaceDirection();
  // The top comes first on purpose: a bed that looks up or down is refused here, with nothing
  // added. The underside lies at 0.375, while the standing sides span the whole cell and are drawn
  // from inside as well.
  Face(Up, cell.At, cell.Block, cell.Light, {0, 1, 0, TOP, 0, 1}, {}, false, false, facing, None);
  Face(Down, cell.At, cell.Block, cell.Light, {0, 1, 0.375f, TOP, 0, 1}, {}, false, false, facing, None);
  for (const Direction side : {North, South, East, West})
    for (const bool isInside : {false, true})
      Face(side, cell.At, cell.Block, cell.Light, {}, {}, isInside, BlockData::GetDirection(side, facing) == East,
           South, None);
}

void MeshData::BuildTrapdoor(const Cell& cell) {
  const float height = cell.Block.Height(), width = cell.Block.Width();
  const int state = cell.Block.AdditionalData();
  // Nothing is added for higher states, not even light. State 0 hangs under the ceiling, with a
  // height of 0.25 from 0.75 to 1; state 2 lies on the floor; 1 and 3 stand upright at the high z
  // side, before the box turns with the block.
  if (state > 3) return;
  AddBox(cell,
         state == 0   ? MeshBorders(0, 1, 1 - height, 1, 0, 1)
         : state == 2 ? MeshBorders(height)
                      : MeshBorders(0, 1, 0, 1, 1 - width, 1),
         false, false);
}

void MeshData::BuildBackfaceBlock(const Cell& cell) {
  // Each side is added twice, once for either winding, so the box can be seen from inside too. The
  // two copies have vertices of their own and thus their own light.
  for (const Direction side : {Up, Down, North, South, East, West})
    for (const bool isInside : {false, true})
      Face(side, cell.At, cell.Block, cell.Light, PartOf(FaceType::BackFace), {}, isInside, false, South, None);
}

// --- What joins its neighbours

void MeshData::BuildStoneFence(const Cell& cell) {
  constexpr FaceType ARMS[] = {FaceType::FenceStoneSouth, FaceType::FenceStoneEast, FaceType::FenceStoneNorth,
                               FaceType::FenceStoneWest};
  // The post is there in any case, and each bit of the mask adds an arm. Data 5 = 4 + 1 gives the
  // post with arms to East and West.
  AddBox(cell, PartOf(FaceType::FenceStone0));
  for (const Direction side : HORIZONTAL)
    if (cell.Block.AdditionalData() & LINKS[int(side)]) AddBox(cell, PartOf(ARMS[int(side)]));
}

void MeshData::BuildOakFence(const Cell& cell) {
  // The two rails of a side follow one another in FaceType, so only the first is listed and the
  // loop adds 0 or 1.
  constexpr FaceType RAILS[] = {FaceType::FenceSouth0, FaceType::FenceEast0, FaceType::FenceNorth0,
                                FaceType::FenceWest0};
  AddBox(cell, PartOf(FaceType::Fence0));
  for (const Direction side : HORIZONTAL)
    for (const int rail : {0, 1})
      if (cell.Block.AdditionalData() & LINKS[int(side)]) AddBox(cell, PartOf(RAILS[int(side)], rail));
}

void MeshData::BuildGlassPaneOrIronBars(const Cell& cell) {
  constexpr float LOW = 0.45f, HIGH = 0.55f;
  const auto has = [&](Direction side) { return (cell.Block.AdditionalData() & LINKS[int(side)]) != 0; };
  const int joined = cell.Block.AdditionalData() & 15;
  // A pane with no neighbour looks like one with four: two full panes that cross. Data 13 = 8 + 4
  // + 1 gives a full pane along x and a half to South; 12 = 8 + 4 gives two halves that meet in
  // the middle.
  const bool isCross = joined == 0 || joined == 15;
  const bool isAlongX = isCross || (has(East) && has(West));
  const bool isAlongZ = isCross || (!isAlongX && has(North) && has(South));
  if (isAlongX) AddBox(cell, {0, 1, 0, 1, LOW, HIGH});
  if (isAlongZ) AddBox(cell, {LOW, HIGH, 0, 1, 0, 1});
  const auto addHalf = [&](Direction side, const MeshBorders& half) {
    // Halves show the whole tile instead of the part behind them, unlike the full panes.
    if (has(side) && !isCross) AddBox(cell, half, true, false);
  };
  if (!isAlongX) {
    addHalf(West, {0, 0.5f, 0, 1, LOW, HIGH});
    addHalf(East, {0.5f, 1, 0, 1, LOW, HIGH});
  }
  if (!isAlongZ) {
    addHalf(North, {LOW, HIGH, 0, 1, 0.5f, 1});
    addHalf(South, {LOW, HIGH, 0, 1, 0, 0.5f});
  }
}

void MeshData::BuildFenceGate(const Cell& cell) {
  const float width = cell.Block.Width();
  const float low = 0.5f - width / 2, high = 0.5f + width / 2;
  const auto add = [&](const MeshBorders& box) { AddBox(cell, box, false); };
  // Closed, the gate is two posts, two rails and a piece between the rails, centred on z = 0.5; a
  // width of 0.125 gives 0.4375 to 0.5625. Open, each wing reaches from there to z = 1. Other
  // states add nothing. All boxes turn with the block.
  if (cell.Block.AdditionalData() == 0) {
    add({0, 0.125f, 0.25f, 0.9375f, low, high});
    add({0.875f, 1, 0.25f, 0.9375f, low, high});
    add({0.125f, 0.875f, 0.3125f, 0.5f, low, high});
    add({0.125f, 0.875f, 0.6875f, 0.875f, low, high});
    add({0.375f, 0.625f, 0.5f, 0.6875f, low, high});
  } else if (cell.Block.AdditionalData() == 1) {
    for (const float x : {0.0f, 1 - width}) {
      add({x, x + width, 0.25f, 0.9375f, 0.5f, 0.625f});
      add({x, x + width, 0.3125f, 0.875f, 0.875f, 1});
      add({x, x + width, 0.3125f, 0.5f, 0.625f, 0.875f});
      add({x, x + width, 0.6875f, 0.875f, 0.625f, 0.875f});
    }
  }
}

// --- Boards

void MeshData::BuildSign(const Cell& cell, bool isWall) {
  // Both kinds of sign have four boards in a row in FaceType, starting with South, so the
  // direction's number is the offset. Only the standing sign gets a post.
  const int side = int(GetDirectionFromData(cell.Block.AdditionalData()));
  AddBox(cell, PartOf(isWall ? FaceType::WallSignSouth : FaceType::SignSouth, side));
  if (!isWall) AddBox(cell, PartOf(FaceType::Sign0));
}

void MeshData::BuildPaining(const Cell& cell) {
  const Direction facing = cell.Block.FaceDirection();
  // The box is turned here and handed on as fixed, or AddSimpleCubeMeshData would turn it a second
  // time. For East the board of 0.9 to 1 along z becomes 0 to 0.1 along x.
  if (IsHorizontal(facing)) AddBox(cell, RotateMeshBorders({0, 1, 0, 1, 0.9f, 1}, facing));
}

void MeshData::BuildItemFrame(const Cell& cell) {
  constexpr int PARTS = 5;
  const Direction facing = cell.Block.FaceDirection();
  if (!IsHorizontal(facing)) return;
  // The table holds five parts for each facing, one facing after another: North is 2, so its part
  // 3 is entry 2 * 5 + 3 = 13.
  for (int part = 0; part < PARTS; ++part) AddBox(cell, PartOf(FaceType::ItemFrame00, int(facing) * PARTS + part));
}

// --- Pistons

void MeshData::BuildPistonHead(const Cell& cell) {
  const Direction facing = cell.Block.FaceDirection();
  const bool isHigh = facing == East || facing == North || facing == Up;
  const bool isUpright = facing == Up || facing == Down;
  const auto add = [&](BlockData block, MeshBorders box) {  // `box` is given for a head that faces along X
    // Exchanging two axes lays the same boxes along y or z. It does not mirror them, so the high
    // and low ends are chosen beforehand with isHigh.
    if (isUpright) {
      std::swap(box.MinX, box.MinY);
      std::swap(box.MaxX, box.MaxY);
    } else if (facing == North || facing == South) {
      std::swap(box.MinX, box.MinZ);
      std::swap(box.MaxX, box.MaxZ);
    }
    AddBox({cell.At, block, cell.Light}, box, !isUpright);
  };
  // The rod begins exactly where the plate ends, at 0.90625 or 0.09375, and stops 1 / 128 short of
  // the opposite border of the cell.
  const float from = isHigh ? 0.0078125f : 0.09375f, to = isHigh ? 0.90625f : 0.9921875f;
  const BlockData rod(ItemId::Piston_Head, 2);
  // An upright head is not passed as fixed, and a facing of Up or Down would then be refused, so
  // the plate is given East. Turning does not move it, because it fills the cell along x and z.
  add(isUpright ? cell.Block.WithFace(East) : cell.Block,
      isHigh ? MeshBorders(0.90625f, 1, 0, 1, 0, 1) : MeshBorders(0, 0.09375f, 0, 1, 0, 1));
  // Two flat boxes, 0.125 by 0.5 and the other way round, make a rod whose cross-section is a
  // plus.
  add(rod, {from, to, 0.4375f, 0.5625f, 0.25f, 0.75f});
  add(rod, {from, to, 0.25f, 0.75f, 0.4375f, 0.5625f});
}

// --- Kinds with a mesh of their own

void MeshData::BuildCustomMesh(const Cell& cell) {
  const Quarvo::Block& kind = cell.Block.InnerBlock();
  // The light comes first, so that a pass for light alone gives one colour per vertex. A kind
  // without vertices adds no colours and ends here.
  if (!AddOwnLight(cell, kind.Vertices.size()) || kind.Vertices.empty()) return;
  // The triangles of the kind count from its own first vertex, so the number of vertices already
  // present has to be read before new ones are added.
  const auto first = uint32_t(_buffers.Positions.size());
  for (const Engine::Vec3 corner : kind.Vertices)  // from the middle of the cell, unlike those of the other shapes
    AddVertex(cell.At, {corner.x + 0.5f, corner.y + 0.5f, corner.z + 0.5f});
  for (const int32_t corner : kind.Triangles)
    _buffers.Indices[size_t(GetSubmeshId(cell.Block, None))].push_back(first + uint32_t(corner));
  for (const Engine::Vec2 uv : kind.Uv) _buffers.Uvs.push_back({uv.x, uv.y});
}

// --- Which shape a block has

void MeshData::NonCubeData(int x, int y, int z, BlockData block, LightData light, BlockData top, BlockData bottom,
                           BlockData forward, BlockData backward, BlockData right, BlockData left) {
  const Quarvo::Block& kind = block.InnerBlock();
  if (kind.IsCube()) return;
  constexpr float TORCH = 0.625f;
  const Cell cell{{x, y, z}, block, light};
  const ItemId id = block.InnerItemId();
  const float height = block.Height(), width = block.Width();
  switch (kind.BlockType()) {
    case BlockType::Cross:
      return BuildCrossBlock(cell);
    case BlockType::FlowerPot:
      BuildFlowerPot(cell);
      return BuildFlowerOnFlowerPot(x, y, z, light, block.AdditionalData());
    case BlockType::Flat:
      return BuildFlatBlock(cell);
    case BlockType::LilyPad:
      return BuildLilyPadBlock(cell);
    case BlockType::Bed:
      return BuildBed(cell);
    case BlockType::Stairs:
      // Stairs are a full-height back half and a low step in front, given for South and turned
      // with the block. Facing East, the back half lies at x from 0 to 0.5.
      AddBox(cell, {0, 1, 0, 1, 0.5f, 1}, false);
      return AddBox(cell, {0, 1, 0, 0.5f, 0, 0.5f}, false);
    case BlockType::Door:
      return BuildDoor(cell);
    case BlockType::FlatInMiddle:
      return BuildFlatInMiddleBlock(cell);
    case BlockType::Fence:
    case BlockType::GlassPlane:
      // Both types arrive here, so the item decides between panes, walls and wooden fences;
      // anything unlisted is built as the last.
      if (id == ItemId::Iron_Bars || id == ItemId::Glass_Pane) return BuildGlassPaneOrIronBars(cell);
      if (id == ItemId::Cobblestone_Wall) return BuildStoneFence(cell);
      return BuildOakFence(cell);
    case BlockType::FenceGate:
      return BuildFenceGate(cell);
    case BlockType::Sign:
    case BlockType::WallSign:
      return BuildSign(cell, kind.BlockType() == BlockType::WallSign);
    case BlockType::Painting:
      return BuildPaining(cell);
    case BlockType::ItemFrame:
      if (!block.IsBlueprint()) BuildItemFrame(cell);
      return;
    case BlockType::TrapDoor:
      return BuildTrapdoor(cell);
    case BlockType::Slab:
      return AddBox(cell, MeshBorders(height));
    case BlockType::Cake:  // eaten from the east
      // Each bite takes 2 / 16 off the high x side: DecorId 0 ends at 15 / 16, 3 at 9 / 16. At 7
      // the end meets the start at 1 / 16 and nothing is left, so the value has to stay below
      // that.
      return AddBox(cell, {0.0625f, float(15 - 2 * block.DecorId()) / 16, 0, 0.625f, 0.0625f, 0.9375f});
    case BlockType::VerticalSlab:
      return AddBox(cell, {0, 1, 0, 1, 1 - width, 1});
    case BlockType::SlabInMiddle:
      return AddBox(cell, {0, 1, 0.5f - width / 2, 0.5f + width / 2, 0, 1});
    case BlockType::Torch:
      if (block.DecorId()) return TorchMeshData::AddTorchBlockMeshDataDecor(*this, x, y, z, block, light, width, TORCH);
      return TorchMeshData::AddTorchBlockMeshData(*this, x, y, z, block, light, 0.5f - width / 2, 0.5f + width / 2,
                                                  0.5f - width / 2, 0.5f + width / 2, TORCH);
    case BlockType::Fire:
      // Fire is the one shape here that looks at the six neighbouring blocks; the others take
      // their joins from the additional data.
      return FireMeshData::AddFireBlockMeshData(*this, x, y, z, block, light, top, bottom, forward, backward, right,
                                                left);
    case BlockType::BackFace:
      return BuildBackfaceBlock(cell);
    case BlockType::Cocoa:
      return BuildCocoa(cell);
    case BlockType::Anvil:
      for (int part = 0; part < 11; ++part) AddBox(cell, PartOf(FaceType::Anvil00, part), false);
      return;
    case BlockType::PistonHead:
      return BuildPistonHead(cell);
    case BlockType::Cauldron:
      return AddBox(cell, MeshBorders(0.7f));
    default:
      return BuildCustomMesh(cell);
  }
}

}  // namespace Qel::Quarvo

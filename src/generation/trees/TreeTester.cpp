/*
 * Works on small trees held as grids of blocks: turns them, centres them on the trunk, joins and
 * prints them, and shows them in the scene. The offset, the way from the trunk to a part's first
 * cell, ties the parts together: with their trunks at one origin, two parts can be laid into one
 * grid. Making a tree rotatable pads it to a square with the trunk in the middle, so a quarter
 * turn changes neither its size nor the trunk's place. Drawing puts cells relative to this
 * component's object.
 */
#include "generation/trees/TreeTester.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/gfx/DebugDraw.h"
#include "engine/gfx/MeshRenderer.h"
#include "helpers/values/Conversions.h"

namespace Qel::Quarvo {

using enum KitloCore::ItemId;
using TreeBlocks = TreeTester::TreeBlocks;
using TreePart = TreeTester::TreePart;

namespace {

template <class F>
void ForEach(const TreeBlocks& blocks, F&& action) {
  const Vector3i size = blocks.Size();
  for (int x = 0; x < size.x; ++x)
    for (int y = 0; y < size.y; ++y)
      for (int z = 0; z < size.z; ++z) action(Vector3i(x, y, z), blocks.At(x, y, z));
}

// Puts a part into a tree. Its air takes nothing away; what does not fit is cut off.
void UpdateBlocks(const TreeBlocks& part, Vector3i offset, TreeBlocks& blocks) {
  ForEach(part, [&](Vector3i cell, KitloCore::ItemId id) {
    const Vector3i to = cell + offset;
    if (id != Air && blocks.IsInside(to)) blocks.At(to.x, to.y, to.z) = id;
  });
}

}  // namespace

// Negative sizes become zero before they are multiplied. `_size` is declared ahead of `_cells`, so
// it is ready by then.
TreeBlocks::TreeBlocks(int sizeX, int sizeY, int sizeZ)
    : _size(std::max(sizeX, 0), std::max(sizeY, 0), std::max(sizeZ, 0)),
      _cells(size_t(_size.x) * size_t(_size.y) * size_t(_size.z), Air) {}

bool TreeBlocks::IsInside(Vector3i cell) const {
  return cell.x >= 0 && cell.y >= 0 && cell.z >= 0 && cell.x < _size.x && cell.y < _size.y && cell.z < _size.z;
}

// --- Trees for trying the functions below

TreeBlocks TreeTester::TestTree() {
  TreeBlocks tree(5, 8, 5);
  // Leaves reach a distance of 3 from the trunk up to y = 5, then 2 and 1. The trunk is set
  // afterwards and replaces the leaves in its column up to y = 5.
  for (int y = 3; y < 8; ++y)
    for (int x = 0; x < 5; ++x)
      for (int z = 0; z < 5; ++z)
        if (std::abs(x - 2) + std::abs(z - 2) <= (y < 6 ? 3 : 8 - y)) tree.At(x, y, z) = Leaves;
  for (int y = 0; y < 6; ++y) tree.At(2, y, 2) = Wood;
  return tree;
}

TreePart TreeTester::Footer() {
  TreePart footer{.Blocks = TreeBlocks(1, 1, 1), .Offset = {}};
  footer.Blocks.At(0, 0, 0) = Wood;
  return footer;
}

TreePart TreeTester::Body() {
  TreePart body{.Blocks = TreeBlocks(1, 7, 1), .Offset = {}};
  for (int y = 0; y < 7; ++y) body.Blocks.At(0, y, 0) = Wood;
  return body;
}

TreePart TreeTester::Header() {
  // The offset puts the column (3, 3) over the trunk, and its 7 sets the crown on top of Body,
  // whose wood ends at y = 6.
  TreePart crown{.Blocks = TreeBlocks(7, 7, 7), .Offset = {-3, 7, -3}};
  for (int y = 0; y < 7; ++y)
    for (int x = 0; x < 7; ++x)
      for (int z = 0; z < 7; ++z)
        if (std::abs(x - 3) + std::abs(z - 3) <= std::min(7 - y, 4)) crown.Blocks.At(x, y, z) = Leaves;
  for (int y = 0; y < 6; ++y) crown.Blocks.At(3, y, 3) = Wood;
  return crown;
}

// --- Functions on trees

TreeBlocks TreeTester::RotateBlocks(const TreeBlocks& blocks, int times) {
  // Keeps the count within 0 to 3: 5 becomes 1, and -1 becomes 3.
  times &= 3;
  if (times == 0) return blocks;
  const Vector3i size = blocks.Size();
  TreeBlocks turned = times == 2 ? TreeBlocks(size.x, size.y, size.z) : TreeBlocks(size.z, size.y, size.x);
  // In a grid of 3 by 2, the cell (2, 0) goes to (1, 2) after one turn, (0, 1) after two and (0,
  // 0) after three. Odd turns swap the side lengths.
  ForEach(blocks, [&](Vector3i cell, KitloCore::ItemId id) {
    const int backX = size.x - 1 - cell.x, backZ = size.z - 1 - cell.z;
    if (times == 1) turned.At(backZ, cell.y, cell.x) = id;
    if (times == 2) turned.At(backX, cell.y, backZ) = id;
    if (times == 3) turned.At(cell.z, cell.y, backX) = id;
  });
  return turned;
}

// Scans the lowest layer by x, then z, so the first cell found stands for a thick trunk. Wood at
// (2, 0, 2) gives (-2, 0, -2).
Vector3i TreeTester::GetTrunkOffset(const TreeBlocks& part) {
  const Vector3i size = part.Size();
  for (int x = 0; x < size.x && size.y > 0; ++x)
    for (int z = 0; z < size.z; ++z)
      if (part.At(x, 0, z) == Wood) return {-x, 0, -z};
  throw std::invalid_argument("No trunk wooden found");
}

int TreeTester::CalculateSize(int length, int offset) {
  // The result is odd, which leaves a middle cell for the trunk. A row of 3 that starts at the
  // trunk reaches 2 cells beyond it and needs 2 * 3 - 1 = 5.
  if (offset >= 0) return 2 * (length + offset) - 1;
  const int trunk = -offset;
  return 2 * trunk - 1 < length ? 2 * (length - trunk) + 1 : 2 * trunk + 1;
}

Vector3i TreeTester::GetDimensions(const TreePart& part) {
  const Vector3i size = part.Blocks.Size();
  return {CalculateSize(size.x, part.Offset.x), size.y + part.Offset.y, CalculateSize(size.z, part.Offset.z)};
}

TreeBlocks TreeTester::GetExpandedBlocks(const TreePart& part, int side) {
  const int middle = (side - 1) / 2;
  TreeBlocks square = CreateAirBlocksMatrix(side, side, part.Blocks.Size().y);
  // Offset.y is left out: the square is only as high as the part, and ConvertToRotatableTree
  // carries the height on in the new offset.
  UpdateBlocks(part.Blocks, {middle + part.Offset.x, 0, middle + part.Offset.z}, square);
  return square;
}

void TreeTester::ConvertToRotatableTree(TreePart& tree) {
  const Vector3i size = GetDimensions(tree);
  // A part without height gets side 0, and (0 - 1) / 2 is 0 too, since integer division drops the
  // fraction.
  const int side = tree.Blocks.Size().y ? std::max(size.x, size.z) : 0, middle = (side - 1) / 2;
  tree = {.Blocks = GetExpandedBlocks(tree, side), .Offset = {-middle, tree.Offset.y, -middle}};
}

Vector3i TreeTester::UpdateDimensions(Vector3i dimensions, Vector3i partDimensions) {
  return {std::max(dimensions.x, partDimensions.x), std::max(dimensions.y, partDimensions.y),
          std::max(dimensions.z, partDimensions.z)};
}

TreeBlocks TreeTester::MergeTree(const TreePart& body, const TreePart& header) {
  const Vector3i size = UpdateDimensions(GetDimensions(body), GetDimensions(header));
  TreeBlocks tree = CreateAirBlocksMatrix(size.x, size.z, size.y);
  const Vector3i middle((size.x - 1) / 2, 0, (size.z - 1) / 2);
  // The header goes in last, so its blocks replace the body's. Adding `middle` turns offsets from
  // the trunk into grid indices.
  for (const TreePart* part : {&body, &header}) UpdateBlocks(part->Blocks, part->Offset + middle, tree);
  return tree;
}

std::string TreeTester::PrintBlocksMatrix(const TreeBlocks& blocks) { return PrintBlocksCutMatrix(blocks, {}, {}); }

std::string TreeTester::PrintBlocksCutMatrix(const TreeBlocks& blocks, Vector3i cut1, Vector3i cut2) {
  // With a height of 8, cuts of 3 and 2 leave the layers 3 to 5. When the cuts in x meet, the text
  // is "{}".
  const Vector3i end = blocks.Size() - cut2;
  std::string text = "{";
  for (int x = std::max(cut1.x, 0); x < end.x; ++x) {
    text += '{';
    for (int y = std::max(cut1.y, 0); y < end.y; ++y) {
      text += '{';
      for (int z = std::max(cut1.z, 0); z < end.z; ++z)
        text.append("ItemId.").append(ToString(blocks.At(x, y, z))).append(",");
      text += "},";
    }
    text += "},";
  }
  return text + '}';
}

// --- In the scene

void TreeTester::DrawBlocks(const TreeBlocks& blocks, int times) {
  // The offset is taken from the turned grid, because turning can move the trunk's cell.
  DrawBlocks(blocks, GetTrunkOffset(RotateBlocks(blocks, times)), times);
}

void TreeTester::DrawBlocks(const TreeBlocks& blocks, Vector3i offset, int times) {
  ForEach(RotateBlocks(blocks, times), [&](Vector3i cell, KitloCore::ItemId id) { DrawBlock(cell + offset, id); });
}

void TreeTester::DrawBlock(Vector3i position, KitloCore::ItemId id) {
  constexpr Engine::Rgba8 WOOD{130, 95, 60, 255}, LEAVES{90, 160, 70, 255};
  const Engine::Vec3 place = Pose().Position() + ToV3(position);
  if (id == Air) return DrawAirBlock(place);
  const Engine::ObjectRef block = Engine::Instantiate(*_cube, Engine::ObjectRef(&Object()));
  block->Pose.SetPosition(place);
  block->Pose.SetRotation(Engine::NO_ROTATION);
  if (const auto shape = block->Find<Engine::MeshRenderer>()) shape->SetTint(id == Wood ? WOOD : LEAVES);
}

void TreeTester::DrawAirBlock(Engine::Vec3 position, Engine::Color color) {
  constexpr float SECONDS = 60;
  Engine::DebugDraw::Box(Engine::Bounds::Around(position, Engine::Vec3(1)), color, SECONDS);
}

TreePart TreeTester::CreateRotatableTree(const TreeBlocks& blocks) {
  TreePart tree{.Blocks = blocks, .Offset = GetTrunkOffset(blocks)};
  ConvertToRotatableTree(tree);
  Core::DebugQel::Log(PrintBlocksMatrix(tree.Blocks));
  DrawBlocks(tree.Blocks, tree.Offset);
  return tree;
}

void TreeTester::MergeAndPrintTreeArrays(const TreePart& body, const TreePart& header) {
  const TreeBlocks tree = MergeTree(body, header);
  // Throws when the lowest layer has no wood, before anything is logged or drawn.
  const Vector3i trunk = GetTrunkOffset(tree);
  const int middle = (tree.Size().x - 1) / 2;
  Core::DebugQel::Log(PrintBlocksMatrix(tree));
  DrawBlocks(tree, _rotationTimes);
  DrawAirBlock(Pose().Position() + ToV3(trunk), {1, 0, 0});
  DrawAirBlock(Pose().Position() + ToV3(Vector3i(middle, trunk.y, middle)), {1, 1, 0});
}

}  // namespace Qel::Quarvo

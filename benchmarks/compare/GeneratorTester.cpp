/*
 * Writes blocks and liquids of the world to XML and later compares the world with those files.
 * Chunks are stored cell by cell without coordinates, so saving and checking must walk the cells
 * in the same order, which ForEachCell provides. Liquids are stored as a list of world positions,
 * one file for each kind. Missing files and chunks throw, while differences are printed and
 * counted.
 */
#include "benchmarks/compare/GeneratorTester.h"

#include <cstdio>
#include <pugixml.hpp>
#include <stdexcept>

#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Saving and checking both read this table, so they cover the same bytes. The printf in CheckChunk
// relies on the order: entry 0 is the item, entry 4 the additional data.
constexpr std::pair<const char*, uint8_t (*)(BlockData)> BYTES[] = {
    {"ItemId", [](BlockData b) { return uint8_t(b.ItemId()); }},
    {"DecorId", [](BlockData b) { return b.DecorId(); }},
    {"HeightWidth", [](BlockData b) { return b.HeightWidth(); }},
    {"DirectionsFalling", [](BlockData b) { return b.DirectionsFalling(); }},
    {"AdditionalData", [](BlockData b) { return b.AdditionalData(); }},
};

// Creates the folder first, so the first save for a new seed works; a failed write throws instead
// of passing unnoticed.
void SaveXmlData(const std::filesystem::path& file, const pugi::xml_document& document) {
  std::filesystem::create_directories(file.parent_path());
  if (!document.save_file(file.c_str(), " ")) throw std::runtime_error("Cannot write " + file.string());
}
pugi::xml_document LoadXmlData(const std::filesystem::path& file) {
  pugi::xml_document document;
  if (!document.load_file(file.c_str())) throw std::runtime_error("No file " + file.string() + " at this address!");
  return document;
}

// The corner (-16, 0) gives chunk.-16.0.xml.
std::filesystem::path FileOf(const std::filesystem::path& folder, Vector2i corner) {
  return folder / ("chunk." + std::to_string(corner.x) + "." + std::to_string(corner.z) + ".xml");
}

template <class F>
void ForEachCell(F visit) {
  // z runs fastest, then y, then x. Saved chunks depend on this order: with another one, old files
  // would be compared with the wrong cells.
  for (int x = 0; x < Chunk::SIZE_X; ++x)
    for (int y = 0; y < Chunk::SIZE_Y; ++y)
      for (int z = 0; z < Chunk::SIZE_Z; ++z) visit(x, y, z);
}

}  // namespace

void GeneratorTester::SaveChunk(Vector2i corner) const {
  const Chunk* column = World.GetChunk(corner);
  if (!column) throw std::runtime_error("Failed to save chunk!");
  pugi::xml_document document;
  pugi::xml_node datas = document.append_child("BlockDataXml").append_child("Datas");
  ForEachCell([&](int x, int y, int z) {
    pugi::xml_node node = datas.append_child("BlockData");
    for (const auto& [name, read] : BYTES) node.append_attribute(name) = unsigned(read(column->GetBlock(x, y, z)));
  });
  SaveXmlData(FileOf(Folder, corner), document);
}

int GeneratorTester::CheckChunk(Vector2i corner) const {
  const pugi::xml_document document = LoadXmlData(FileOf(Folder, corner));
  // `known` moves through the saved nodes in step with ForEachCell, one node for each cell.
  pugi::xml_node known = document.child("BlockDataXml").child("Datas").child("BlockData");
  const Chunk* column = World.GetChunk(corner);
  if (!column) throw std::runtime_error("Failed to find chunk!");
  int differences = 0;
  ForEachCell([&](int x, int y, int z) {
    // The file holds fewer cells than the chunk, so the rest cannot be compared.
    if (!known) throw std::runtime_error("Failed to load chunk!");
    unsigned then[std::size(BYTES)], now[std::size(BYTES)];
    bool isSame = true;
    for (size_t i = 0; i < std::size(BYTES); ++i) {
      // An attribute that is missing reads as 0, so it shows up as a difference unless the byte is
      // 0 now as well.
      then[i] = known.attribute(BYTES[i].first).as_uint();
      now[i] = BYTES[i].second(column->GetBlock(x, y, z));
      isSame &= then[i] == now[i];
    }
    // Has to come before the return for equal cells; otherwise the saved nodes would fall behind
    // the world.
    known = known.next_sibling("BlockData");
    if (isSame) return;
    // The headline appears only before the first difference.
    if (differences++ == 0) std::printf("Generators don't match!\n");
    // In each pair the value of now stands first and the saved one second. The position is in the
    // world: cell (3, 40, 5) of the corner (-16, 0) is printed as (-13, 40, 5).
    std::printf("%s: Item: %s - %s, Decor: %u - %u, _hw: %u - %u, _df: %u - %u, AD: %u - %u\n",
                (Vector3i(corner.x, 0, corner.z) + Vector3i(x, y, z)).ToString().c_str(),
                KitloCore::ToString(ItemId(now[0])).c_str(), KitloCore::ToString(ItemId(then[0])).c_str(), now[1],
                then[1], now[2], then[2], now[3], then[3], now[4], then[4]);
  });
  if (differences == 0) std::printf("Generators are match!\n");
  return differences;
}

// --- Liquids

const char* LiquidChecker::GetLiquidXmlPath(ItemId liquid) {
  // The name serves as the file name too, so water lands in water.xml. Any other id throws.
  if (liquid == ItemId::Flowing_Water) return "water";
  if (liquid == ItemId::Flowing_Lava) return "lava";
  throw std::out_of_range(KitloCore::ToString(liquid));
}

void LiquidChecker::SaveLiquidBlocks(ItemId liquid) const {
  const std::string name = GetLiquidXmlPath(liquid);
  pugi::xml_document document;
  pugi::xml_node liquids = document.append_child("LiquidXml").append_child("Liquids");
  // The same four chunks around the origin go into one document, which is why positions are stored
  // in world coordinates: x 3 in the chunk at -16 becomes -13.
  for (const int cornerX : {-16, 0})
    for (const int cornerZ : {-16, 0}) {
      const Chunk* column = World.GetChunk(Vector2i(cornerX, cornerZ));
      if (!column) throw std::runtime_error("Failed to save chunk!");
      ForEachCell([&](int x, int y, int z) {
        const BlockData block = column->GetBlock(x, y, z);
        // Leaves only the lambda, so the walk goes on with the next cell; just the cells of this
        // liquid are stored.
        if (block.ItemId() != liquid) return;
        pugi::xml_node node = liquids.append_child("Liquid");
        pugi::xml_node place = node.append_child("Position");
        place.append_child("x").text() = cornerX + x;
        place.append_child("y").text() = y;
        place.append_child("z").text() = cornerZ + z;
        node.append_child("Height").text() = block.GetHeight();
        node.append_child("Depth").text() = block.Depth();
        node.append_child("Additional").text() = unsigned(block.AdditionalData());
      });
    }
  SaveXmlData(Folder / (name + ".xml"), document);
}

int LiquidChecker::CheckLiquid(ItemId liquid) const {
  const pugi::xml_document document = LoadXmlData(Folder / (std::string(GetLiquidXmlPath(liquid)) + ".xml"));
  int differences = 0;
  // The saved list leads: each recorded cell is looked up in the world by its position.
  for (const pugi::xml_node node : document.child("LiquidXml").child("Liquids").children("Liquid")) {
    const pugi::xml_node at = node.child("Position");
    const Vector3i place(at.child("x").text().as_int(), at.child("y").text().as_int(), at.child("z").text().as_int());
    // Counts each mismatch, not each cell: a cell with another height, depth and additional data
    // adds 3.
    const auto tell = [&](const char* what) {
      std::printf("%s%s\n", what, place.ToString().c_str());
      ++differences;
    };
    const BlockData block = World.GetBlockData(place);
    if (block.ItemId() != liquid) {
      tell("No liquid in position ");
      // Where the liquid is gone, its other values mean nothing, so the cell adds only 1.
      continue;
    }
    if (block.GetHeight() != node.child("Height").text().as_int()) tell("Height doesn't match in position ");
    if (block.Depth() != node.child("Depth").text().as_int()) tell("Depth doesn't match in position ");
    if (block.AdditionalData() != node.child("Additional").text().as_int())
      tell("AdditionalData doesn't match in position ");
  }
  std::printf("Check liquid finished!\n");
  return differences;
}

}  // namespace Qel::Quarvo

/*
 * Writes blocks of the world to XML and later compares the world with it. For a column the notes
 * hold bare block bits, so a block's place is its index, and saving and checking have to share
 * CellAt. For liquids each note carries its own position, and the four public functions only
 * choose the liquid for SaveLiquidBlocks and CheckLiquid. Differences are logged and turned into
 * false, whereas an absent file throws.
 */
#include "ui/developer/WorldReferences.h"

#include <array>
#include <pugixml.hpp>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "core/DebugQel.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "native/BlockData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Core::DebugQel::Log;
using Core::DebugQel::LogError;
using Native::BlockData;
using Native::COLUMN_CELLS;

std::filesystem::path FileOf(const std::filesystem::path& folder, const std::string& name) {
  return (folder.empty() ? Engine::Paths::Data() / "Tests" : folder) / (name + ".xml");
}

void SaveNotes(const std::filesystem::path& file, const pugi::xml_document& notes) {
  std::ostringstream text;
  notes.save(text, "");
  if (!Engine::Files::CreateFolder(file.parent_path()) || !Engine::Files::WriteText(file, text.str()))
    throw std::runtime_error("The notes cannot be written.");
}

pugi::xml_document LoadNotes(const std::filesystem::path& file) {
  const auto text = Engine::Files::ReadText(file);
  if (!text) throw std::runtime_error("No file " + file.stem().string() + " at this address!");
  pugi::xml_document notes;
  notes.load_string(text->c_str());
  return notes;
}

std::string NameOf(Vector2i column) { return "chunk." + std::to_string(column.x) + "." + std::to_string(column.z); }

// The notes of a column go through it by x, then y, then z.
Vector3i CellAt(int index) { return {index >> 11, index >> 4 & 127, index & 15}; }
// The cell is local to the chunk, not a place in the world. CellAt gives such cells: index 2065 is
// 1 * 2048 + 1 * 16 + 1, hence x 1, y 1, z 1.
BlockData BlockAt(const Chunk& chunk, Vector3i cell) {
  return chunk.GetBlockUnsafe(Native::CellIndex(cell.x, cell.y, cell.z));
}

// The parts stand in the order of the names in CheckChunk, which pairs the two by index; a part
// added here needs its name there at the same position.
std::array<std::string, 5> Compared(BlockData block) {
  return {KitloCore::ToString(block.ItemId()), std::to_string(block.DecorId()), std::to_string(block.HeightWidth()),
          std::to_string(block.DirectionsFalling()), std::to_string(block.AdditionalData())};
}

}  // namespace

// --- The generator

void GeneratorTester::SaveChunk(IWorld& world, Vector2i chunkPos, const std::filesystem::path& folder) {
  const Chunk* chunk = world.GetChunk(chunkPos);
  // Tested before the file is touched, so that notes made earlier survive when the land is not
  // there.
  if (!chunk) {
    LogError("Failed to save chunk!");
    throw std::runtime_error("This land is not there.");
  }
  pugi::xml_document notes;
  pugi::xml_node blocks = notes.append_child("BlockDataXml").append_child("Datas");
  for (int i = 0; i < COLUMN_CELLS; ++i)
    blocks.append_child("BlockData").text().set(static_cast<unsigned long long>(BlockAt(*chunk, CellAt(i)).Bits()));
  SaveNotes(FileOf(folder, NameOf(chunkPos)), notes);
}

bool GeneratorTester::CheckChunk(IWorld& world, Vector2i chunkPos, const std::filesystem::path& folder) {
  const pugi::xml_document notes = LoadNotes(FileOf(folder, NameOf(chunkPos)));
  std::vector<BlockData> noted;
  for (const pugi::xml_node block : notes.child("BlockDataXml").child("Datas").children("BlockData"))
    noted.push_back(BlockData::FromBits(block.text().as_ullong()));
  const Chunk* chunk = world.GetChunk(chunkPos);
  // The count has to match exactly, since the loop below reads noted[i] for each cell of the
  // column.
  if (noted.size() != COLUMN_CELLS || !chunk) {
    LogError(noted.size() != COLUMN_CELLS ? "Failed to load chunk!" : "Failed to find chunk!");
    return false;
  }
  std::string report;
  for (int i = 0; i < COLUMN_CELLS; ++i) {
    const BlockData now = BlockAt(*chunk, CellAt(i)), then = noted[size_t(i)];
    // Equal bytes are the quick way out, without building strings. Blocks whose bytes differ but
    // whose five parts read the same count as alike too.
    if (now.SameBytes(then)) continue;
    const auto is = Compared(now), was = Compared(then);
    if (is == was) continue;
    // Adding the corner makes a place in the world: cell 3, 40, 5 of the column at -16, 0 is
    // reported as -13, 40, 5.
    report += (CellAt(i) + chunkPos).ToString();
    const char* before = ": ";
    for (size_t part = 0; const char* name : {"Item", "Decor", "_hw", "_df", "AD"}) {
      report += before + std::string(name) + ": " + is[part] + " - " + was[part];
      before = ", ";
      ++part;
    }
    report += "\n";
  }
  report.empty() ? Log("Generators are match!") : LogError("Generators don't match!\n" + report);
  return report.empty();
}

// --- The liquids

namespace {

// Saving and checking both take the name from here, so they meet at the same file. Whatever is not
// flowing water gets the name for lava.
const char* GetLiquidXmlPath(ItemId liquid) { return liquid == ItemId::Flowing_Water ? "water" : "lava"; }

void SaveLiquidBlocks(IWorld& world, ItemId liquid, const std::filesystem::path& folder) {
  pugi::xml_document notes;
  pugi::xml_node liquids = notes.append_child("LiquidXml").append_child("Liquids");
  for (const Vector2i corner : {Vector2i(-16, -16), Vector2i(-16, 0), Vector2i(0, -16), Vector2i(0, 0)}) {
    const Chunk* chunk = world.GetChunk(corner);
    for (int i = 0; chunk && i < COLUMN_CELLS; ++i) {
      // Here y runs fastest, unlike in CellAt: index 129 is x 0, y 1, z 1. The order is free, as
      // each note carries its position.
      const Vector3i cell(i >> 11, i & 127, i >> 7 & 15);  // column by column, each from below
      const BlockData block = BlockAt(*chunk, cell);
      if (block.ItemId() != liquid) continue;
      const Vector3i place = cell + corner;
      pugi::xml_node note = liquids.append_child("Liquid"), position = note.append_child("Position");
      position.append_child("x").text().set(place.x);
      position.append_child("y").text().set(place.y);
      position.append_child("z").text().set(place.z);
      note.append_child("Height").text().set(block.GetHeight());
      note.append_child("Depth").text().set(block.Depth());
      note.append_child("Additional").text().set(int(block.AdditionalData()));
    }
  }
  SaveNotes(FileOf(folder, GetLiquidXmlPath(liquid)), notes);
}

bool CheckLiquid(IWorld& world, ItemId liquid, const std::filesystem::path& folder) {
  bool isAlike = true;
  const pugi::xml_document notes = LoadNotes(FileOf(folder, GetLiquidXmlPath(liquid)));
  // The notes lead: each recorded place is looked up in the world, so the answer tells of these
  // places only.
  for (const pugi::xml_node note : notes.child("LiquidXml").child("Liquids").children("Liquid")) {
    const auto number = [](pugi::xml_node node, const char* name) { return node.child(name).text().as_int(); };
    const pugi::xml_node position = note.child("Position");
    const Vector3i place(number(position, "x"), number(position, "y"), number(position, "z"));
    const BlockData block = world.GetBlockData(place);
    // A failed comparison lowers isAlike for good but does not end the loop, so one run goes
    // through all the notes. The result returned is that of this comparison alone, which lets a
    // missing liquid skip the other three.
    const auto expect = [&](bool isSame, const char* fault) {
      if (!isSame) LogError(fault + (" in position " + place.ToString()));
      isAlike &= isSame;
      return isSame;
    };
    if (!expect(block.ItemId() == liquid, "No liquid")) continue;
    expect(block.GetHeight() == number(note, "Height"), "Height doesn't match");
    expect(block.Depth() == number(note, "Depth"), "Depth doesn't match");
    expect(block.AdditionalData() == number(note, "Additional"), "AdditionalData doesn't match");
  }
  Log("Check liquid finished!");
  return isAlike;
}

}  // namespace

void LiquidChecker::SaveWaterBlocks(IWorld& world, const std::filesystem::path& folder) {
  SaveLiquidBlocks(world, ItemId::Flowing_Water, folder);
}
void LiquidChecker::SaveLavaBlocks(IWorld& world, const std::filesystem::path& folder) {
  SaveLiquidBlocks(world, ItemId::Flowing_Lava, folder);
}
bool LiquidChecker::CheckWater(IWorld& world, const std::filesystem::path& folder) {
  return CheckLiquid(world, ItemId::Flowing_Water, folder);
}
bool LiquidChecker::CheckLava(IWorld& world, const std::filesystem::path& folder) {
  return CheckLiquid(world, ItemId::Flowing_Lava, folder);
}

}  // namespace Qel::Quarvo

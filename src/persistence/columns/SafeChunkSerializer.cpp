/*
 * Turns a column into the bytes of its file and back. A ColumnSave is filled from a live chunk or
 * a NewColumn, after which Serialize and Restore need nothing but what it holds. Deserialize
 * insists on a matching head and readable blocks, but keeps a column whose later sections break
 * off and reports the damage. Light and heights are written yet skipped on reading, and Complete
 * works out maps and block lists from the cells. The order of writes in Serialize must stay in
 * step with ReadMetaData and ReadRest.
 */
#include "persistence/columns/SafeChunkSerializer.h"

#include <algorithm>
#include <stdexcept>

#include "blocks/BlockTraitsTable.h"
#include "core/DebugQel.h"
#include "native/BlockDatas.h"
#include "persistence/Exceptions.h"
#include "persistence/columns/BlocksSerializerExtensions.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/records/Lists.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IRedstoneManager.h"

namespace Qel::Quarvo {

using Native::COLUMN_AREA;
using namespace BlocksSerializerExtensions;

namespace {

// The manager is asked for the pivots as they are now. Without one, those that came with the
// column are passed on, so that saving does not lose them.
std::vector<Vector3i> PartsOfCircuits(const Chunk& chunk) {
  const IRedstoneManager* circuits = chunk.Container().RedstoneManager();
  return circuits ? circuits->Pivots(chunk) : chunk.RedstoneComponentPivots;
}

}  // namespace

// Belongs on the main thread, as CollectRecords asks the living managers. Without a clock, Time
// keeps its default.
ColumnSave::ColumnSave(const Chunk& chunk)
    : Column(chunk.Snapshot()),
      BiomeInitedCounter(chunk.BiomeInitedCounter),
      WaterHeight(chunk.WaterHeight),
      IsLightReady(chunk.LightProcessor().IsReady()),
      Records(CollectRecords(chunk)),
      RedstoneComponentPivots(PartsOfCircuits(chunk)) {
  if (const IVantorEvents* clock = chunk.Container().VantorEvents()) Time = clock->Time();
}

ColumnSave::ColumnSave(const NewColumn& column, const Chunk2i& place) : WaterHeight(column.WaterHeight) {
  Column.WorldPos = place;
  Column.Sections.Cells = column.Cells;
  Column.Sections.Light.fill(Native::SectionLight::Uniform(LightData::ResetLight));  // it is made anew when it is read
  Column.Maps = column.Maps;
  Column.Biomes = column.Biomes;
  Column.BiomeId = column.BiomeId;
  Column.HasVillage = column.HasVillage;
  // Null or another kind of IColumnRecords gives null here, and the save then has no records or
  // pivots.
  if (const auto* living = dynamic_cast<const LivingRecords*>(column.Records.get())) {
    Records = living->Records;
    RedstoneComponentPivots = living->RedstoneComponentPivots;
  }
}

namespace {

constexpr size_t HEAD = 39;  // bytes

// --- Thin ice stands for a sheet that has frozen since: it becomes the surface of the water below it.

void FreezeThinIce(ColumnCells& cells, const std::vector<uint16_t>& places) {
  // The bits from 12 up give the section, the lower twelve the cell. One layer down is index -
  // COLUMN_AREA, which may lie in the section before.
  auto at = [&](int index) { return cells[size_t(index >> 12)][index & 4095]; };
  auto set = [&](int index, BlockData block) { cells[size_t(index >> 12)].Writable()[index & 4095] = block; };
  for (int index : places) {
    const BlockData ice = at(index);
    // The lowest layer has nothing below it to look at. Ice that does not lie on water simply
    // becomes air.
    if (index >= COLUMN_AREA && at(index - COLUMN_AREA).InnerItemId() == ItemId::Flowing_Water) {
      // Starts as a copy of the water, so whatever is not set here stays the water's.
      BlockData below = at(index - COLUMN_AREA);
      below.SetItemId(ItemId::Ice);
      below.SetDecorId(ice.DecorId());
      // Sets the upper four bits and keeps the lower four of the ice: 0x0F becomes 0xFF.
      below.SetHeightWidth(uint8_t(ice.HeightWidth() | 0xF0));
      below.SetDirectionsFalling(ice.DirectionsFalling());
      below.SetAdditionalData(ice.AdditionalData());
      set(index - COLUMN_AREA, below);
    }
    BlockData air = ice;
    air.SetItemId(ItemId::Air);
    air.SetDecorId(0);
    air.SetHeightWidth(0xFF);
    air.SetDirectionsFalling(0);
    air.SetAdditionalData(0);
    set(index, air);
  }
}

}  // namespace

NewColumn ColumnSave::Restore() const {
  NewColumn column;
  column.Cells = Column.Sections.Cells;
  column.Maps = Column.Maps;
  column.Biomes = Column.Biomes;
  column.BiomeId = Column.BiomeId;
  column.HasVillage = Column.HasVillage;
  column.WaterHeight = WaterHeight;
  auto living = std::make_unique<LivingRecords>();
  living->Records = Records;
  // The block lists are not part of a save, so they are found anew from the cells.
  living->Blocks = FindSpecialBlocks(column.Cells);
  living->RedstoneComponentPivots = RedstoneComponentPivots;
  column.Records = std::move(living);
  return column;
}

std::vector<uint8_t> SafeChunkSerializer::Serialize(const ColumnSave& save) {
  const ChunkSnapshot& column = save.Column;
  ByteWriter out(16384);
  out(int32_t(DATA_VERSION), int32_t(save.BiomeInitedCounter), int32_t(column.HasVillage), int32_t(column.BiomeId));
  out(save.Time, column.WorldPos.Pos, column.WorldPos.Dimension, int32_t(save.WaterHeight), save.IsLightReady);

  SerializeBlocks(out, column.Sections.Cells);
  SerializeLights(out, column.Sections.Light);
  SerializeHeightMap(out, column.Maps.Height);
  SerializeBiomes(out, column.Biomes);
  // Null records still need their empty sections, since ReadRecords expects all three.
  static const ColumnRecords NOTHING;
  WriteRecords(out, save.Records ? *save.Records : NOTHING, column.Sections.Cells);
  // Stands behind the records, where ReadRest looks for this map from version 10 on and for the
  // pivots from version 11 on.
  SerializeHeightMap(out, column.Maps.LiquidHeight);
  out.Write(int32_t(save.RedstoneComponentPivots.size()));
  for (const Vector3i& pivot : save.RedstoneComponentPivots) out.Write(pivot);
  return out.Take();
}

namespace {

void ReadMetaData(ByteReader& in, const Chunk2i& place, int32_t& version, NewColumn& column) {
  int32_t counter = 0, hasVillage = 0;
  int64_t time = 0;
  Chunk2i stored;
  in(version, counter, hasVillage, column.BiomeId, time, stored.Pos, stored.Dimension);
  if (stored != place) {
    // Zeros in all these fields mark an empty column, which gets an exception of its own. Any
    // other mismatch is a file of another place.
    const bool isEmpty = stored == Chunk2i() && time == 0 && counter == 0 && hasVillage == 0 && column.BiomeId == 0;
    if (isEmpty) throw EmptyChunkException();
    throw RecordError("SCS: ChunkPos is not equal");
  }
  in(column.WaterHeight);
  in.Skip(1);  // light is made anew: that at the borders may be old
  column.HasVillage = hasVillage > 0;
}

// Reads the rest of a column's file, behind the blocks. Where it breaks off, all that came before has been read.
void ReadRest(ByteReader& in, const Chunk2i& place, int version, NewColumn& column, ColumnRecords& records,
              std::vector<Vector3i>& pivots) {
  SkipLights(in);
  SkipHeightMap(in);  // heights are made from the cells
  DeserializeBiomes(in, column.Biomes);
  ReadRecords(in, place, version, records);
  if (version >= 10) SkipHeightMap(in, "LiquidHeightMap");
  if (version >= 11)
    for (size_t i = ReadSectionCount(in, sizeof(Vector3i), "redstone pivots"); i > 0; --i)
      pivots.push_back(in.Read<Vector3i>());
  // Bytes left over mean that the layout did not fit. By now everything has been stored, so
  // Deserialize keeps it and only marks the damage.
  if (in.Left() > 0) throw RecordError("Deserialized bytes != length");
}

}  // namespace

NewColumn SafeChunkSerializer::Deserialize(std::span<const uint8_t> bytes, const Chunk2i& place, bool* isDamaged) {
  if (bytes.size() <= HEAD) throw RecordError("File is corrupted. It contains only metadata");
  ByteReader in(bytes);
  NewColumn column;
  int32_t version = 0;
  ReadMetaData(in, place, version, column);
  // Stays outside the try: without cells there is no column, so an error here reaches the caller.
  DeserializeBlocks(in, column.Cells);
  // A negative BiomeId counts as 0.
  column.Biomes.fill(uint8_t(std::max(column.BiomeId, 0)));  // until they are read

  auto living = std::make_unique<LivingRecords>();
  auto records = std::make_shared<ColumnRecords>();
  try {
    ReadRest(in, place, version, column, *records, living->RedstoneComponentPivots);
  } catch (const RecordError& error) {
    Core::DebugQel::LogError("SCS: Possible problems with deserialization. " + place.ToString() + ": " + error.what());
    // Only ever set to true, so the caller must clear it before the call.
    if (isDamaged) *isDamaged = true;
  }
  if (!records->IsEmpty()) living->Records = std::move(records);
  Complete(column, std::move(living));
  return column;
}

// Thin ice must be listed before it can be frozen, and the maps are made last because freezing
// changes cells.
void SafeChunkSerializer::Complete(NewColumn& column, std::unique_ptr<LivingRecords> living) {
  living->Blocks = FindSpecialBlocks(column.Cells);
  FreezeThinIce(column.Cells, living->Blocks.ThinIce);
  Native::MakeMaps(column.Cells, Traits(), column.Maps);
  column.Records = std::move(living);
}

// --- Members of the store of older builds

namespace {

// [[noreturn]] lets the members below that have a result do without a return statement.
[[noreturn]] void RefuseMember(const char* name) {
  throw std::logic_error(std::string(name) + " is not implemented for columns of today");
}

}  // namespace

bool SafeChunkSerializer::IsSaved(const std::string&, const Chunk2i&) { RefuseMember("IsSaved"); }
bool SafeChunkSerializer::PortalEntitiesLoad() { RefuseMember("PortalEntitiesLoad"); }
void SafeChunkSerializer::PortalEntitiesSave() { RefuseMember("PortalEntitiesSave"); }
int SafeChunkSerializer::DeserializeMobEntityData(std::span<const uint8_t>, int, EntityData&) {
  RefuseMember("DeserializeMobEntityData");
}
void SafeChunkSerializer::DeserializeTileEntity(ByteReader, Vector3i, Chunk&, IServiceLocator&) {
  RefuseMember("DeserializeTileEntity");
}

}  // namespace Qel::Quarvo

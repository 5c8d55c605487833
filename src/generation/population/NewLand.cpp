/*
 * Turns generated land into a column and later puts into the world what the land reports.
 * MakeNewLand fills the column and gives it a Population, which merely keeps the reports until the
 * column has its chunk. Register then goes through them: blocks are looked up in the chunk,
 * creatures are spawned, and containers, with any creature that could not be spawned, are written
 * as bytes into ColumnRecords, which the base class takes over. Services of the game are thus
 * asked for only on registering.
 */
#include "generation/population/NewLand.h"

#include "blocks/BlockTraitsTable.h"
#include "core/DebugQel.h"
#include "generation/population/ChestLootGenerator.h"
#include "generation/population/MonsterSpawnerGenerator.h"
#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "native/Terrain.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using Native::SpawnCollectorElem;
using Native::SpawnCollectorType;

namespace {

constexpr int CHEST_SLOTS = 27, DISPENSER_SLOTS = 9;

class Population : public LivingRecords {
 public:
  explicit Population(std::vector<SpawnCollectorElem> reports) : _reports(std::move(reports)) {}

  void Register(Chunk& chunk) override {
    auto records = std::make_shared<ColumnRecords>();
    for (const SpawnCollectorElem& report : _reports) {
      // Each report has its own try, so one that fails is logged and the others still come into
      // the world.
      try {
        Add(chunk, report, *records);
      } catch (...) {
        Core::DebugQel::LogCaught("What the land holds at " + report.Pos.ToString());
      }
    }
    // Has to be set before the call of the base class, so that what was just written is registered
    // with the chunk.
    Records = std::move(records);
    LivingRecords::Register(chunk);
  }

 private:
  static void Add(Chunk& chunk, const SpawnCollectorElem& report, ColumnRecords& records) {
    switch (report.Type) {
      case SpawnCollectorType::Block:
        return AddBlock(chunk, report, records);
      case SpawnCollectorType::CartTNT:
        return AddEntity(EntityId::CartTNT, report.Pos, chunk, records);
      case SpawnCollectorType::Witch:
        return AddEntity(EntityId::Witch, report.Pos, chunk, records);
    }
  }

  static void AddEntity(EntityId kind, Vector3i place, Chunk& chunk, ColumnRecords& records) {
    EntityData entity;
    entity.Id = kind;
    entity.Pos = place;
    entity.Dimension = chunk.WorldPos().Dimension;
    entity.Guid = Guid::NewGuid();
    if (kind == EntityId::CartTNT) entity.AdditionalData = {-1};  // not lit
    // Entities of new land come whatever the light, caps and difficulty. One whose kind is not loaded yet waits.
    IEntityLifeCycleSystem* lifeCycle = chunk.Container().EntityLifeCycleSystem();
    // A creature that was spawned must not be written to the records as well, or it would be there
    // twice.
    if (lifeCycle && lifeCycle->SpawnEntity(chunk, entity, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                            EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer))
      return;
    ByteWriter frame;
    // The count grows by what was really written, so that it stays in step with the bytes appended
    // below.
    records.EntityCount += EntitySerializerExtensions::SerializeEntities(frame, chunk.WorldPos(), {entity});
    records.Entities.insert(records.Entities.end(), frame.Bytes().begin(), frame.Bytes().end());
  }

  static void AddBlock(Chunk& chunk, const SpawnCollectorElem& report, ColumnRecords& records) {
    // Reports have places in the world, the chunk wants them from its corner: x 37 in a chunk at
    // 32 is 5. The kind of block comes from the chunk, not from the report.
    const ItemId block = chunk.GetBlock(report.Pos - chunk.WorldPos().Pos).ItemId();
    // The block decides what the data of the report means: a loot table for a chest, the
    // ammunition for a dispenser, a spawn table for a spawner.
    switch (block) {
      case ItemId::Chest: {
        ItemsHolder<Item> chest(CHEST_SLOTS);
        for (const ItemPtr& item : ChestLootGenerator::GetItems(LootTableList(report.Data)))
          chest.Add(item, item->StackCount(), false);
        return AddContainer(block, report.Pos, chest, chunk, records);
      }
      case ItemId::Dispenser: {
        ItemsHolder<Item> dispenser(DISPENSER_SLOTS);
        // Any value but 1 and 2 leaves the dispenser empty, but it is still recorded as a
        // container.
        const ItemPtr ammunition = report.Data == 1   ? ItemSet::GetItemClone(ItemId::Arrow, 8, 64)
                                   : report.Data == 2 ? ItemSet::GetItemClone(ItemId::Lava_Bucket, 0)
                                                      : nullptr;
        if (ammunition) dispenser.Add(ammunition, ammunition->StackCount(), false);
        return AddContainer(block, report.Pos, dispenser, chunk, records);
      }
      case ItemId::Monster_Spawner: {  // the kind of creature is stored in the block's data
        const Vector3i place = report.Pos - chunk.WorldPos().Pos;
        const EntityId inside = MonsterSpawnerGenerator::GetEntity(SpawnTableList(report.Data), chunk.Container());
        // Only the low byte of the id is kept, so a kind has to be below 256 to survive this. The
        // block is changed before it is registered as a tile entity below.
        chunk.SetBlock(place, chunk.GetBlock(place).WithAdditional(uint8_t(inside)), false);
        [[fallthrough]];
      }
      default:
        if (ITileEntityManager* hub = chunk.Container().TileEntityManager())
          hub->RegisterTileEntity(chunk.WorldPos().Dimension, block, report.Pos, "");
    }
  }

  static void AddContainer(ItemId block, Vector3i place, const ItemsHolder<Item>& items, const Chunk& chunk,
                           ColumnRecords& records) {
    const ILocalizationController* texts = chunk.Container().LocalizationController();
    ByteWriter payload;
    // The order is part of the format: a byte, the place, the name, then the items. Without texts
    // the name is empty.
    payload(uint8_t(1), place, texts ? texts->GetDescription(block, 0) : std::string());
    BackpackSerializerExtensions::Serialize(payload, items);
    records.TileEntities.push_back({.Block = block, .Payload = payload.Take()});
  }

  const std::vector<SpawnCollectorElem> _reports;
};

}  // namespace

std::unique_ptr<IColumnRecords> MakePopulation(const Native::GeneratedColumn& land) {
  auto population = std::make_unique<Population>(land.Reports);
  // Found now, while the cells are at hand: the population copies the reports but keeps no link to
  // the land.
  population->Blocks = FindSpecialBlocks(land.Cells);
  return population;
}

NewColumn MakeNewLand(const Native::Terrain& land, const Chunk2i& corner) {
  const Native::GeneratedColumn made = land.Provide(corner.Dimension, corner.Pos.x, corner.Pos.z);
  NewColumn column;
  column.Cells = made.Cells;
  // The maps are derived from the cells, so these must be in the column first.
  Native::MakeMaps(column.Cells, Traits(), column.Maps);
  column.Biomes = made.Biomes;
  column.BiomeId = int(made.Biome);
  column.HasVillage = made.HasVillage;
  column.IsGenerated = true;
  column.Records = MakePopulation(made);
  return column;
}

}  // namespace Qel::Quarvo

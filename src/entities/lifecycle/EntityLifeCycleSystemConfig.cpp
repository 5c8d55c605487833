/*
 * Packs the spawn tables of the editions into one byte array and unpacks them again. The file is a
 * count and then, for each edition, its id, caps, search settings, pauses and kinds, with the
 * biomes nested inside each kind. Writer and reader go through the same field lists, so the two
 * sides agree on order and width, while the counts and version bytes between them are matched by
 * hand. Input that breaks a rule ends in a RecordError, so a caller gets a whole config or none.
 */
#include "entities/lifecycle/EntityLifeCycleSystemConfig.h"

#include <algorithm>
#include <limits>

namespace Qel::Quarvo {

namespace {

constexpr uint8_t VERSION = 1;           // before every record; readers do not look at it
constexpr size_t BIOME = 10, KIND = 37;  // bytes of a record, without what it lists
// In file order: the id (8), VERSION (1), the four fields of Caps (4 * 4), VERSION with the seven
// fields of Search (1 + 7 * 4 = 29), and the counts of pauses and kinds (2 * 4). A field added to
// one of these lists must be added here as well.
constexpr size_t EDITION = 8 + 1 + 16 + 29 + 8;

// Each of these lists of fields both reads and writes a record.
void OfBiome(auto& io, auto& biome) { io(biome.Id, biome.SpawnWeight, biome.SpawnCap); }
// Kept apart from Flags because the biome list lies between the two in the file. Reordering the
// fields would still round-trip, but would misread files written before.
void Head(auto& io, auto& kind) {
  io(kind.Id, kind.Category, kind.Dimension, kind.SpawnWeight, kind.SpawnCap, kind.ChunkSpawnCap);
}
void Flags(auto& io, auto& kind) {
  io(kind.IsPassiveAnimal, kind.IsAggressiveAnimal, kind.IsAggressiveAtNight, kind.IsAllowedForSpawner, kind.IsTrader,
     kind.IsAllowedForSpawnInCaves, kind.IsAllowed, kind.IsAllowedForWorldPopulation, kind.IsFlying,
     kind.IsAllowedInPeacefulDifficulty, kind.IsFish, kind.IsFearOfSun, kind.EventRequirement);
}
void Search(auto& io, auto& pack) {
  io(pack.MinSpawnDistance, pack.MaxSpawnDistance, pack.ChunksPercentToSpawn, pack.FindRandomPointAttempts,
     pack.FindVerticalPointAttempts, pack.MiddlePointBorderOffset, pack.EntityPointBorderOffset);
}
void Caps(auto& io, auto& edition) {
  io(edition.SoloEntity, edition.TotalSpawnCap, edition.TotalPassiveAnimalsCap, edition.TotalHostileAnimalsCap);
}

void Write(ByteWriter& out, const EntityConfigDTO& kind) {
  out.Write(VERSION);
  Head(out, kind);
  out.Write(int32_t(kind.BiomeSpecificConfig.size()));
  for (const EntityBiomeConfigDTO& biome : kind.BiomeSpecificConfig) {
    out.Write(VERSION);
    OfBiome(out, biome);
  }
  Flags(out, kind);
}

EntityConfigDTO ReadKind(ByteReader& in) {
  EntityConfigDTO kind;
  in.Skip(1);
  Head(in, kind);
  kind.BiomeSpecificConfig.resize(in.ReadCount(BIOME));
  for (EntityBiomeConfigDTO& biome : kind.BiomeSpecificConfig) {
    in.Skip(1);
    OfBiome(in, biome);
  }
  Flags(in, kind);
  return kind;
}

void Write(ByteWriter& out, const EntityLifeCycleSystemCloneConfigDTO& edition) {
  out.Write(VERSION);
  Caps(out, edition);
  out.Write(VERSION);
  Search(out, edition.SpawnPackCommon);
  out.Write(int32_t(edition.CategoriesSpawnTimeouts.size()));
  for (const auto& [category, ticks] : edition.CategoriesSpawnTimeouts) out(category, ticks);
  out.Write(int32_t(edition.Entities.size()));
  for (const EntityConfigDTO& kind : edition.Entities) Write(out, kind);
}

EntityLifeCycleSystemCloneConfigDTO ReadEdition(ByteReader& in) {
  EntityLifeCycleSystemCloneConfigDTO edition;
  in.Skip(1);
  Caps(in, edition);
  in.Skip(1);
  Search(in, edition.SpawnPackCommon);
  // A pause takes 5 bytes: 1 for the category and 4 for the float.
  for (size_t left = in.ReadCount(5); left > 0; --left) {
    // Read in a statement of its own, as C++ leaves the order in which arguments are evaluated
    // open, and the category comes first in the file.
    const auto category = in.Read<MobCategory>();
    if (!edition.CategoriesSpawnTimeouts.emplace(category, in.Read<float>()).second)
      throw KitloCore::RecordError("two pauses for " + KitloCore::ToString(category));
  }
  for (size_t left = in.ReadCount(KIND); left > 0; --left) edition.Entities.push_back(ReadKind(in));
  return edition;
}

}  // namespace

std::vector<uint8_t> EntityLifeCycleBinaryConfigSerializer::Serialize(const EntityLifeCycleSystemConfigDTO& config) {
  ByteWriter out;
  out.Write(VERSION);
  out.Write(int32_t(config.CloneConfigs.size()));
  for (const auto& [id, edition] : config.CloneConfigs) {
    out.Write(int64_t(id));
    Write(out, edition);
  }
  // The same limit as in Deserialize, so nothing is written that could not be read back.
  if (out.Bytes().size() > FileSizeInBytes) throw KitloCore::RecordError("it is too long");
  return out.Take();
}

EntityLifeCycleSystemConfigDTO EntityLifeCycleBinaryConfigSerializer::Deserialize(std::span<const uint8_t> file) {
  if (file.size() > FileSizeInBytes) throw KitloCore::RecordError("it is too long");
  ByteReader in(file);
  in.Skip(1);
  EntityLifeCycleSystemConfigDTO config;
  for (size_t left = in.ReadCount(EDITION); left > 0; --left) {
    const auto id = in.Read<int64_t>();
    // Checked while still 64 bits wide, before the cast to CloneId: 4294967295 passes, 4294967296
    // and -1 do not.
    if (id < 0 || id > std::numeric_limits<uint32_t>::max()) throw KitloCore::RecordError("there is no such edition");
    if (!config.CloneConfigs.emplace(KitloCore::CloneId(id), ReadEdition(in)).second)
      throw KitloCore::RecordError("an edition comes twice");
  }
  return config;
}

}  // namespace Qel::Quarvo

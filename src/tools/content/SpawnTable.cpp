/*
 * Turns the tab-separated spawn table into the binary configuration of the life cycle system.
 * ReadSpawnTable walks the text line by line; a line with an equals sign changes a setting, and
 * other lines give one set of rules to one or more kinds of entity. Order matters for the cap per
 * chunk, which is carried from line to line and copied into the rules that follow it. Reading ends
 * with a check that no kind was forgotten, and WriteSpawnTable then serializes the result.
 */
#include "tools/content/SpawnTable.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "entities/lifecycle/EntityIds.h"
#include "tools/content/AssetTarget.h"

namespace Qel::Quarvo {
namespace {

using Table = EntityLifeCycleSystemCloneConfigDTO;

float Number(std::string_view text) {
  const std::optional<float> number = Engine::ReadNumber<float>(text);
  if (!number) throw std::runtime_error("No number: " + std::string(text));
  return *number;
}

// Groups of biomes, with their hills and mutations.
const std::map<std::string_view, std::vector<BiomeId>> BIOMES = [] {
  using enum BiomeId;
  return std::map<std::string_view, std::vector<BiomeId>>{
      {"plains", {plains, mutated_plains}},
      {"savannas", {Savanna, savanna_rock, mutated_savanna, mutated_savanna_rock}},
      {"hot-grass-desert", {HotGrassDesert}},
      {"forests",
       {Forest, forest_hills, mutated_forest, birch_forest, birch_forest_hills, mutated_birch_forest,
        mutated_birch_forest_hills, roofed_forest, mutated_roofed_forest}},
      {"taigas",
       {Taiga, taiga_hills, mutated_taiga, taiga_cold, taiga_cold_hills, mutated_taiga_cold, redwood_taiga,
        redwood_taiga_hills, mutated_redwood_taiga, mutated_redwood_taiga_hills}},
      {"jungles", {jungle, jungle_hills, jungle_edge, mutated_jungle, mutated_jungle_edge}},
      {"ice", {Tundra, ice_flats, ice_mountains, mutated_ice_flats}},
      {"deserts", {Desert, desert_hills, mutated_desert}},
      {"mesas", {mesa, mesa_rock, mesa_clear_rock, mutated_mesa, mutated_mesa_rock, mutated_mesa_clear_rock}},
      {"extreme-hills",
       {extreme_hills, smaller_extreme_hills, extreme_hills_with_trees, mutated_extreme_hills,
        mutated_extreme_hills_with_trees}},
  };
}();

void ReadSetting(Table& table, int& chunkCap, std::string_view name, float value) {
  SpawnPackCommonConfigDTO& search = table.SpawnPackCommon;
  // Pairs names with addresses inside this very table, so the list has to be built anew for each
  // call and cannot be static.
  const std::pair<std::string_view, int32_t*> settings[] = {
      {"TotalSpawnCap", &table.TotalSpawnCap},
      {"TotalPassiveAnimalsCap", &table.TotalPassiveAnimalsCap},
      {"TotalHostileAnimalsCap", &table.TotalHostileAnimalsCap},
      {"MinSpawnDistance", &search.MinSpawnDistance},
      {"MaxSpawnDistance", &search.MaxSpawnDistance},
      {"ChunksPercentToSpawn", &search.ChunksPercentToSpawn},
      {"FindRandomPointAttempts", &search.FindRandomPointAttempts},
      {"FindVerticalPointAttempts", &search.FindVerticalPointAttempts},
      {"MiddlePointBorderOffset", &search.MiddlePointBorderOffset},
      {"EntityPointBorderOffset", &search.EntityPointBorderOffset},
      {"ChunkSpawnCap", &chunkCap},
  };
  if (const auto category = KitloCore::FromName<MobCategory>(name)) {
    table.CategoriesSpawnTimeouts[*category] = value;
    return;
  }
  const auto setting = std::ranges::find(settings, name, &std::pair<std::string_view, int32_t*>::first);
  if (setting == std::end(settings)) throw std::runtime_error("What is " + std::string(name) + "?");
  *setting->second = int32_t(value);
}

// Builds the rules that all kinds of a line share; the caller fills in what depends on the id.
// Needs six columns: kinds, category, places, weight, cap and flags. An empty weight means that
// the kinds do not take part in populating the world, and their weight and cap per chunk become 0.
EntityConfigDTO ReadRules(const std::vector<std::string_view>& columns, int chunkCap) {
  EntityConfigDTO kind;
  const auto category = KitloCore::FromName<MobCategory>(columns[1]);
  if (!category) throw std::runtime_error("No category: " + std::string(columns[1]));
  kind.Category = *category;
  kind.IsAllowed = true;
  kind.IsAllowedForWorldPopulation = !columns[3].empty();
  kind.ChunkSpawnCap = kind.IsAllowedForWorldPopulation ? chunkCap : 0;
  kind.SpawnWeight = kind.IsAllowedForWorldPopulation ? Number(columns[3]) : 0;
  kind.SpawnCap = int32_t(Number(columns[4]));
  for (std::string_view word : Engine::Words(columns[2])) {
    // The nether is a dimension and adds no biome, so a line that names nothing else keeps its
    // general weight.
    if (word == "nether") {
      kind.Dimension = DimensionType::Nether;
      continue;
    }
    const auto biomes = BIOMES.find(word);
    if (biomes == BIOMES.end()) throw std::runtime_error("Where is " + std::string(word) + "?");
    for (BiomeId biome : biomes->second) kind.BiomeSpecificConfig.push_back({biome, kind.SpawnWeight, kind.SpawnCap});
  }
  // With biomes named, the weight stands in their entries alone. "plains" with weight 10 gives two
  // entries of 10, for plains and mutated_plains, and a general weight of 0. This must come after
  // the loop, which copies the weight.
  if (!kind.BiomeSpecificConfig.empty()) kind.SpawnWeight = 0;
  // Flags add up, except the event requirements: of several, the last one counts. They are tried
  // after the fixed words.
  for (std::string_view flag : Engine::Words(columns[5])) {
    if (flag == "passive")
      kind.IsPassiveAnimal = true;
    else if (flag == "foe")
      kind.IsAggressiveAnimal = kind.IsAggressiveAtNight = kind.IsAllowedForSpawnInCaves = true;
    else if (flag == "spawner")
      kind.IsAllowedForSpawner = true;
    else if (flag == "trader")
      kind.IsTrader = true;
    else if (flag == "flying")
      kind.IsFlying = true;
    else if (flag == "fish")
      kind.IsFish = true;
    else if (const auto season = KitloCore::FromName<MobEventRequirement>(flag))
      kind.EventRequirement = *season;
    else
      throw std::runtime_error("What is " + std::string(flag) + "?");
  }
  return kind;
}

// Handles one line that is neither empty nor a remark. An equals sign anywhere makes it a setting,
// so the columns of a line with kinds must not contain one.
void ReadLine(Table& table, int& chunkCap, std::string_view line) {
  if (const size_t equals = line.find('='); equals != line.npos)
    return ReadSetting(table, chunkCap, line.substr(0, equals), Number(line.substr(equals + 1)));
  std::vector<std::string_view> columns;
  // Splits at tabs and keeps empty columns: a line that ends in a tab gets an empty last column,
  // because the loop runs once more on the empty remainder before it breaks.
  for (size_t tab = 0; tab != line.npos; line.remove_prefix(std::min(tab, line.size() - 1) + 1)) {
    tab = line.find('\t');
    columns.push_back(line.substr(0, tab));
    if (tab == line.npos) break;
  }
  if (columns[0] == "Kinds") return;
  // Missing columns at the end become empty and surplus ones are dropped, so that ReadRules can
  // index up to 5.
  columns.resize(6);
  // Uses the cap per chunk as it stands now; a ChunkSpawnCap further down does not reach back to
  // this line.
  const EntityConfigDTO rules = ReadRules(columns, chunkCap);
  for (std::string_view name : Engine::Words(columns[0])) {
    const auto id = KitloCore::FromName<EntityId>(name);
    if (!id) throw std::runtime_error("No kind of entity: " + std::string(name));
    // Entities grows within this loop, so a name repeated on the same line is caught as well.
    if (std::ranges::find(table.Entities, *id, &EntityConfigDTO::Id) != table.Entities.end())
      throw std::runtime_error("There are two lines for " + std::string(name));
    EntityConfigDTO& kind = table.Entities.emplace_back(rules);
    kind.Id = *id;
    kind.IsFearOfSun = SpawnManagerExtentions::IsFearOfSun(*id);
    // Peaceful worlds keep creatures that the player has made or bought.
    kind.IsAllowedInPeacefulDifficulty = SpawnManagerExtentions::IsInPeacefulDifficulty(*id) ||
                                         *id == EntityId::IronGolem || *id == EntityId::QuadCopter;
  }
}

}  // namespace

EntityLifeCycleSystemCloneConfigDTO ReadSpawnTable(const std::filesystem::path& content) {
  const std::string text = Engine::Files::ReadText(content / "data/spawns.tsv").value_or("");
  Table table;
  int chunkCap = 0, number = 0;
  for (std::string_view rest = text; !rest.empty();) {
    // Without a final line break, find gives npos and the minimum takes the rest of the text as
    // the last line.
    const size_t end = std::min(rest.find('\n'), rest.size());
    const std::string_view line = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    // Counted before empty lines and remarks are skipped, so that the number in a message matches
    // the one in an editor.
    ++number;
    if (line.empty() || line.starts_with('#')) continue;
    try {
      ReadLine(table, chunkCap, line);
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("spawns.tsv:" + std::to_string(number) + ": " + error.what());
    }
  }
  // Collects all forgotten kinds before throwing, so that one run names them all. A missing file
  // reads as empty text and ends here too.
  std::string missing;
  for (EntityId id : KitloCore::ValuesOf<EntityId>())
    if (id != EntityId::NotSet && id != EntityId::Player &&
        std::ranges::find(table.Entities, id, &EntityConfigDTO::Id) == table.Entities.end())
      missing += " " + KitloCore::ToString(id);
  if (!missing.empty()) throw std::runtime_error("spawns.tsv: these kinds have no line:" + missing);
  return table;
}

// Wraps the table in a configuration with a single clone entry, the form that the serializer
// takes.
void WriteSpawnTable(const EntityLifeCycleSystemCloneConfigDTO& table, AssetTarget& assets) {
  EntityLifeCycleSystemConfigDTO config;
  config.CloneConfigs[KitloCore::CloneId::Ulbran] = table;
  const std::vector<uint8_t> file = EntityLifeCycleBinaryConfigSerializer::Serialize(config);
  assets.Write(EntityLifeCycleSystemConfigDTO::ConfigRuntimeBinaryPath, std::as_bytes(std::span(file)));
}

}  // namespace Qel::Quarvo

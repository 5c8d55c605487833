#include "attic/world/SpawnText.h"

#include <nlohmann/json.hpp>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {

namespace {

using Json = nlohmann::ordered_json;
namespace Files = Engine::Files;

// --- The fields of each record

template <class F>
void Fields(EntityBiomeConfigDTO& r, F& f) {
  f("Id", r.Id), f("SpawnWeight", r.SpawnWeight), f("SpawnCap", r.SpawnCap);
}

template <class F>
void Fields(EntityConfigDTO& r, F& f) {
  f("Id", r.Id), f("Category", r.Category), f("Dimension", r.Dimension);
  f("SpawnWeight", r.SpawnWeight), f("SpawnCap", r.SpawnCap), f("ChunkSpawnCap", r.ChunkSpawnCap);
  f("BiomeSpecificConfig", r.BiomeSpecificConfig);
  f("IsPassiveAnimal", r.IsPassiveAnimal), f("IsAggressiveAnimal", r.IsAggressiveAnimal);
  f("IsAggressiveAtNight", r.IsAggressiveAtNight), f("IsAllowedForSpawner", r.IsAllowedForSpawner);
  f("IsTrader", r.IsTrader), f("IsAllowedForSpawnInCaves", r.IsAllowedForSpawnInCaves);
  f("IsAllowed", r.IsAllowed), f("IsAllowedForWorldPopulation", r.IsAllowedForWorldPopulation);
  f("IsFlying", r.IsFlying), f("IsAllowedInPeacefulDifficulty", r.IsAllowedInPeacefulDifficulty);
  f("IsFish", r.IsFish), f("IsFearOfSun", r.IsFearOfSun), f("EventRequirement", r.EventRequirement);
}

template <class F>
void Fields(SpawnPackCommonConfigDTO& r, F& f) {
  f("MinSpawnDistance", r.MinSpawnDistance), f("MaxSpawnDistance", r.MaxSpawnDistance);
  f("ChunksPercentToSpawn", r.ChunksPercentToSpawn), f("FindRandomPointAttempts", r.FindRandomPointAttempts);
  f("FindVerticalPointAttempts", r.FindVerticalPointAttempts);
  f("MiddlePointBorderOffset", r.MiddlePointBorderOffset), f("EntityPointBorderOffset", r.EntityPointBorderOffset);
}

template <class F>
void Fields(EntityLifeCycleSystemCloneConfigDTO& r, F& f) {
  f("SoloEntity", r.SoloEntity), f("TotalSpawnCap", r.TotalSpawnCap);
  f("TotalPassiveAnimalsCap", r.TotalPassiveAnimalsCap), f("TotalHostileAnimalsCap", r.TotalHostileAnimalsCap);
  f("SpawnPackCommon", r.SpawnPackCommon), f("CategoriesSpawnTimeouts", r.CategoriesSpawnTimeouts);
  f("Entities", r.Entities);
}

template <class F>
void Fields(EntityLifeCycleSystemConfigDTO& r, F& f) {
  f("CloneConfigs", r.CloneConfigs);
}

// --- From records to JSON, and back

template <class E>
E Named(const std::string& name) {
  if (const std::optional<E> value = KitloCore::FromName<E>(name)) return *value;
  throw std::invalid_argument("There is no \"" + name + "\"");
}

struct Writer {
  Json& Out;

  template <class T>
  void operator()(const char* name, T& value) {
    Write(Out[name], value);
  }
  template <class T>
  static void Write(Json& out, T& value) {
    if constexpr (std::is_enum_v<T>) {
      out = KitloCore::ToString(value);
    } else if constexpr (std::is_arithmetic_v<T>) {
      out = value;
    } else {
      out = Json::object();
      Writer fields{out};
      Fields(value, fields);
    }
  }
  template <class T>
  static void Write(Json& out, std::vector<T>& list) {
    out = Json::array();
    for (T& value : list) Write(out.emplace_back(), value);
  }
  template <class K, class T>
  static void Write(Json& out, std::map<K, T>& map) {
    out = Json::object();
    for (auto& [key, value] : map) Write(out[KitloCore::ToString(key)], value);
  }
};

struct Reader {
  const Json& In;

  template <class T>
  void operator()(const char* name, T& value) {
    Read(In.at(name), value);
  }
  template <class T>
  static void Read(const Json& in, T& value) {
    if constexpr (std::is_enum_v<T>) {
      value = Named<T>(in.get<std::string>());
    } else if constexpr (std::is_arithmetic_v<T>) {
      value = in.get<T>();
    } else {
      Reader fields{in};
      Fields(value, fields);
    }
  }
  template <class T>
  static void Read(const Json& in, std::vector<T>& list) {
    for (const Json& value : in) Read(value, list.emplace_back());
  }
  template <class K, class T>
  static void Read(const Json& in, std::map<K, T>& map) {
    for (const auto& [key, value] : in.items()) Read(value, map[Named<K>(key)]);
  }
};

}  // namespace

namespace EntityLifeCycleTextConfigEditorSerializer {

void Serialize(const std::filesystem::path& path, const EntityLifeCycleSystemConfigDTO& config) try {
  EntityLifeCycleSystemConfigDTO copy = config;
  Json text;
  Writer::Write(text, copy);
  if (!Files::WriteText(path, text.dump(2) + "\n")) throw std::runtime_error("Cannot write " + path.string());
} catch (const std::exception& e) {
  Core::DebugQel::LogException(e);
}

std::optional<EntityLifeCycleSystemConfigDTO> Deserialize(const std::filesystem::path& path) try {
  const std::optional<std::string> text = Files::ReadText(path);
  if (!text) throw std::runtime_error("Cannot read " + path.string());
  EntityLifeCycleSystemConfigDTO config;
  Reader::Read(Json::parse(*text), config);
  return config;
} catch (const std::exception& e) {
  Core::DebugQel::LogException(e);
  return {};
}

}  // namespace EntityLifeCycleTextConfigEditorSerializer
}  // namespace Qel::Quarvo

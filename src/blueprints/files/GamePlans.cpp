/*
 * Loads the building plans that lie in the asset folder, keeps them in one shared list and finds
 * them by id. All and Find both go through Take, which holds a lock while it decides whether the
 * kept list will do and returns a copy of it. Plan names come from a separate table, matched to
 * the files by position.
 */
#include "blueprints/files/GamePlans.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <optional>

#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "shell/localization/BinaryLocalizationSerialization.h"

namespace Qel::Quarvo::GamePlans {

namespace {

namespace Texts = BinaryLocalizationSerialization;
using KitloCore::SystemLanguage;

struct Shelf {
  std::mutex Lock;
  std::vector<BlueprintPtr> Plans;
  SystemLanguage Language = SystemLanguage::Unknown;
};

std::vector<BlueprintPtr> Read(SystemLanguage language) try {
  std::vector<BlueprintPtr> plans;
  const std::vector<RandomNames> names = Texts::DeserializeBlueprintNames();
  for (const std::string& asset : Engine::Resources::List(FOLDER)) {
    const std::vector<std::byte> file = Engine::Resources::ReadFile(std::string(FOLDER) + "/" + asset);
    const auto plan = std::make_shared<Blueprint>();
    BlueprintSerializationExtentions::FromBytes({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, *plan);
    // The third file listed gets names[2]. A plan past the end of the table keeps the name it has
    // after FromBytes.
    if (plans.size() < names.size()) {
      const auto& texts = names[plans.size()].Names;
      auto own = std::ranges::find(texts, language, &LanguageDescription::Language);
      if (own == texts.end()) own = std::ranges::find(texts, SystemLanguage::English, &LanguageDescription::Language);
      if (own != texts.end()) plan->SetName(own->Text);
    }
    plans.push_back(plan);
  }
  return plans;
} catch (const std::exception& failure) {
  Core::DebugQel::LogError(std::string("The building plans of the game cannot be read: ") + failure.what());
  return {};
}

std::vector<BlueprintPtr> Take(std::optional<SystemLanguage> language) {
  static Shelf shelf;
  const std::lock_guard guard(shelf.Lock);
  // A failed read leaves the list empty, so the next call tries again. Without a wanted language,
  // names in whichever language is loaded will do.
  if (shelf.Plans.empty() || (language && shelf.Language != *language)) {
    shelf.Language = language.value_or(SystemLanguage::English);
    shelf.Plans = Read(shelf.Language);
  }
  return shelf.Plans;
}

}  // namespace

std::string AssetOf(int index) {
  char name[16];
  // Index 3 gives "Blueprints/03.bp2".
  std::snprintf(name, sizeof name, "/%02d.bp2", index);
  return std::string(FOLDER) + name;
}

std::vector<BlueprintPtr> All(SystemLanguage language) { return Take(language); }

BlueprintPtr Find(std::string_view id) {
  const std::vector<BlueprintPtr> plans = Take({});
  const auto plan = std::ranges::find(plans, id, &Blueprint::LocalId);
  return plan == plans.end() ? nullptr : *plan;
}

}  // namespace Qel::Quarvo::GamePlans

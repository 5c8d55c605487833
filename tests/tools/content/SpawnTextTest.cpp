/*
 * Writes a spawn configuration to a JSON file and expects an equal one back, then swaps a
 * creature's name for an unknown one and expects the reader to log it and return nothing.
 */
#include "attic/world/SpawnText.h"

#include "engine/platform/Files.h"
#include "tests/support/ExpectedLog.h"
#include "tests/tools/content/ContentFolder.h"

namespace Qel::Quarvo {
namespace {

using SpawnTextTest = ContentFolder;

TEST_F(SpawnTextTest, ComesBackAsItWas) {
  EntityLifeCycleSystemConfigDTO config;
  auto& rules = config.CloneConfigs[KitloCore::CloneId(512)];
  rules.TotalSpawnCap = 90;
  rules.CategoriesSpawnTimeouts = {{MobCategory::Hostile, 20.5f}};
  rules.Entities = {{.Id = EntityId::Cow,
                     .SpawnWeight = 0.25f,
                     .BiomeSpecificConfig = {{.Id = BiomeId::Default, .SpawnCap = 3}},
                     .IsAllowed = true}};
  namespace Text = EntityLifeCycleTextConfigEditorSerializer;
  const std::filesystem::path file = Folder / "spawns.json";
  Text::Serialize(file, config);
  EXPECT_EQ(Text::Deserialize(file), config);

  std::string text = *Engine::Files::ReadText(file);
  // The quotes are part of the search, so 5 is the length of "Cow" with them. The edited text
  // stays well-formed, and only the name can be refused.
  text.replace(text.find("\"Cow\""), 5, "\"Unicorn\"");
  Engine::Files::WriteText(file, text);
  const Testing::ExpectedLog expected("Unicorn");
  EXPECT_EQ(Text::Deserialize(file), std::nullopt);
}

}  // namespace
}  // namespace Qel::Quarvo

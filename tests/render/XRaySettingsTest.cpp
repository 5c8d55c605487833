/*
 * Feeds XRaySettings a small asset and checks that doubled, unknown and already listed blocks
 * leave one entry each or none.
 */
#include "attic/drawing/XRaySettings.h"

#include <gtest/gtest.h>

#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {
namespace {

TEST(XRaySettings, EachBlockIsListedOnce) {
  constexpr std::string_view ASSET = R"(<XRaySettings enabled="true"><Item id="Iron_Ore"/><Item id="Iron_Ore"/>
      <Item id="Unheard_Of"/><Item id="Chest"/></XRaySettings>)";
  const auto* bytes = reinterpret_cast<const std::byte*>(ASSET.data());
  // Has to come before the first call of Instance, which reads the asset.
  Engine::Resources::Provide("XRaySettings", std::make_shared<Engine::Bytes>(bytes, bytes + ASSET.size()));
  XRaySettings& settings = XRaySettings::Instance();
  EXPECT_TRUE(settings.Enabled);
  settings.AddItem(ItemId::Chest);
  EXPECT_EQ(settings.ItemsToShow, (std::vector{ItemId::Iron_Ore, ItemId::Chest}));
  // Stone is not in the list; removing it must change nothing.
  settings.RemoveItem(ItemId::Stone);
  settings.RemoveItem(ItemId::Iron_Ore);
  EXPECT_EQ(settings.ItemsToShow, std::vector{ItemId::Chest});
}

}  // namespace
}  // namespace Qel::Quarvo

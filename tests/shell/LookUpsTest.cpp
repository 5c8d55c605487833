/*
 * Checks three kinds of look-up against fixed answers: item icons by number and variant, the
 * version text made from build settings, and server arguments read from a list of words. The icon
 * test puts its own atlases into the shared resource table before it makes the manager, and
 * replaces them with null at the end. The other two tests need no preparation.
 */
#include <gtest/gtest.h>

#include "attic/tools/CommandLineArguments.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "shell/ResourceManager.h"
#include "shell/settings/BuildSettings.h"

namespace Qel::Quarvo {
namespace {

TEST(ResourceManager, FindsIconsByKindAndVariant) {
  auto provide = [](const char* atlas, std::initializer_list<const char*> names) {
    std::vector<Engine::SpritePtr> sprites;
    for (const char* name : names)
      sprites.push_back(std::make_shared<Engine::Sprite>(name, nullptr, Engine::Rect{0, 0, 16, 16}));
    Engine::Resources::Provide(atlas, std::make_shared<Engine::SpriteAtlas>(nullptr, std::move(sprites)));
  };
  provide("Art/Atlases/ItemsAtlas", {"57", "57_2", "35_0", "1003_2", "frame", "12_x"});
  provide("Art/Atlases/ItemsAtlas2", {"57"});
  provide("Art/Atlases/ItemsAtlas3", {"36_0"});
  const ResourceManager resources;
  struct Case {
    int Id, Decor;
    const char* Icon;  // null: none
  };
  // 36 has a sprite in the third atlas and still yields none. 57 with variant 3 does not fall back
  // to the plain "57", while 35 with variant 0 is found under "35_0". The ending of "12_x" is no
  // number, so 12 has no icon.
  for (Case c : {Case{57, 0, "57"},
                 {57, 2, "57_2"},
                 {57, 3, nullptr},
                 {35, 0, "35_0"},
                 {36, 0, nullptr},
                 {1003, 19, "1003_2"},
                 {12, 0, nullptr}}) {
    const Engine::SpritePtr icon = resources.GetItemIcon(ItemId(c.Id), uint8_t(c.Decor));
    // A missing icon is compared as an empty name, so that null is never dereferenced.
    EXPECT_EQ(icon ? icon->Name() : "", std::string(c.Icon ? c.Icon : "")) << c.Id << " " << c.Decor;
  }
  // Provide is static: without this the made-up atlases would stay for later tests in the same
  // process.
  for (const char* atlas : {"Art/Atlases/ItemsAtlas", "Art/Atlases/ItemsAtlas2", "Art/Atlases/ItemsAtlas3"})
    Engine::Resources::Provide<Engine::SpriteAtlas>(atlas, nullptr);
}

TEST(BuildSettings, TellTheVersion) {
  // Without version and build number the round brackets remain, empty.
  EXPECT_EQ(BuildSettings().FormattedVersion(), "[()]; [5.1.3]; [Google]; [RELEASE]");
  BuildSettings settings;
  settings.BuildVersion = "2.7";
  settings.BuildNamber = "31";
  EXPECT_EQ(settings.FormattedVersion(), "[2.7(31)]; [5.1.3]; [Google]; [RELEASE]");
}

TEST(CommandLineArguments, AreAllThereOrNot) {
  using std::string_view;
  const std::vector<string_view> all = {"server", "-Server_Port", "7777_ 7778_0_x", "-server_ip", "127.0.0.1", "-uuid",
                                        "AB",     "-io",          "Console"};
  CommandLineArguments found = CommandLineArgumentsExtractor::ExtractArguments(all);
  EXPECT_TRUE(found.IsArgumentsExists && found.IsConsoleIO);
  // The port list is split at underscores. The space before 7778 does no harm, and the pieces "0"
  // and "x" give no port.
  EXPECT_EQ(found.VantorServerPorts, (std::vector{7777, 7778}));
  EXPECT_EQ(found.UUID, "ab");
  found = CommandLineArgumentsExtractor::ExtractArguments(std::span(all).first(4));  // a name without its value
  EXPECT_FALSE(found.IsArgumentsExists);
  // The ports were read before the list broke off, and they stay in the result although it counts
  // as incomplete.
  EXPECT_EQ(found.VantorServerPorts.size(), 2u);
  EXPECT_EQ(found.VantorServerHost, "");
}

}  // namespace
}  // namespace Qel::Quarvo

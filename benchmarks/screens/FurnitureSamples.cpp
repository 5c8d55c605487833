/*
 * Builds samples of the furniture editor, the furniture pages of the inventory, the packing screen
 * and the question before a replacement. One small chair, built block by block, is the raw
 * material: the editor gets it alone, while the pages and the packing screen get a world refilled
 * with copies of it. Within a sample the order is fixed: the world and the settings are prepared
 * first, the options are filled next, and the panel is shown last.
 */
#include "benchmarks/screens/Samples.h"
#include "engine/assets/Bitmap.h"
#include "furniture/FurnitureInfo.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/CreateFurnitureBundlePanel.h"
#include "ui/furniture/SharedFurnitureReplacementPanel.h"

namespace Qel::Quarvo {

namespace {

// A chair whose back stands in the North, so that its front looks South.
FurnitureInfo Chair(const std::string& name = "Chair") {
  FurnitureInfo chair;
  chair.Name = name;
  chair.Dimensions = {3, 5, 3};
  chair.BoxSize = 6;
  chair.BlockDatas.resize(45);
  // Blocks are stored with y slowest and z fastest. The middle of the back, x 1, y 3, z 2, lands
  // at (3 * 3 + 1) * 3 + 2 = 32, and the last corner, 2, 4, 2, at 44, the end of the 3 * 5 * 3 =
  // 45 entries.
  const auto put = [&](int x, int y, int z, ItemId id, uint8_t decor = 0) {
    chair.BlockDatas[size_t((y * 3 + x) * 3 + z)] = BlockData(id, decor);
  };
  for (int x = 0; x < 3; ++x)
    for (int z = 0; z < 3; ++z) {
      // Only the four corners pass this test and become legs; entries that no call fills keep the
      // default BlockData from resize.
      if (x != 1 && z != 1) put(x, 0, z, ItemId::Wood);
      // The seat has nine blocks: wool with decor 14 at x 1 for z 0 and 1, planks for the other
      // seven. The back above z 2 has nine more, with wool in its centre only.
      put(x, 1, z, x == 1 && z < 2 ? ItemId::Wool : ItemId::Wooden_Planks, x == 1 && z < 2 ? 14 : 0);
      if (z == 2)
        for (int y = 2; y < 5; ++y)
          put(x, y, z, x == 1 && y == 3 ? ItemId::Wool : ItemId::Wooden_Planks, x == 1 && y == 3 ? 14 : 0);
    }
  return chair;
}

Sample Editor(const char* name, bool isFinished, const std::string& given) {
  return {PanelType::FurniturePanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            FurniturePanelOptions options;
            options.Player = Player(services);
            // given matters for a finished piece only: that one is created as an item, while an
            // unfinished one is passed as plain info under the default name.
            if (isFinished)
              options.Item = services.FurnitureManager()->CreateFurniture(Engine::Bitmap(8, 8), Chair(given));
            else
              options.Info = std::make_shared<FurnitureInfo>(Chair());
            screens.Show(PanelType::FurniturePanel, std::move(options));
          }};
}

// Gives the world furniture: some of the player's own, and two packs.
void FillWorld(IServiceLocator& services, int count) {
  IFurnitureManager& furniture = *services.FurnitureManager();
  // Emptied first, so that pieces from an earlier sample are not added to the count asked for.
  furniture.RemoveAllFurniture();
  for (int i = 0; i < count; ++i) {
    FurnitureInfo chair = Chair();
    // Every third piece gets no token and stays the player's own. With a count of 5, pieces 0 and
    // 3 are loose, 1 and 4 belong to the first pack and 2 to the second.
    if (i % 3 > 0) chair.BundleToken = i % 3 == 1 ? "first" : "second";
    furniture.CreateFurniture(Engine::Bitmap(8, 8, {200, 150, 90, 255}), chair);
  }
}

Sample Pages(const char* name, int count, std::function<void(InventoryPanelOptions::FurnitureOptions&)> wish) {
  return {PanelType::InventoryPanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            FillWorld(services, count);
            services.GameSettings()->SetCreativeInventoryInSurvival(true);
            InventoryPanelOptions options;
            options.Player = Player(services);
            wish(options.Furniture);
            screens.Show(PanelType::InventoryPanel, std::move(options));
          }};
}

Sample Packing() {
  return {PanelType::CreateFurnitureBundlePanel, "five", Sample::Place::World,
          [](UIManager& screens, IServiceLocator& services) {
            FillWorld(services, 5);
            CreateFurnitureBundlePanelOptions options;
            options.FurnitueOptions = std::make_shared<InventoryPanelOptions::FurnitureOptions>();
            // Five ids for the five pieces made above; the two numbers go together.
            options.FurnitueOptions->SelectedIds = {0, 1, 2, 3, 4};
            screens.Show(PanelType::CreateFurnitureBundlePanel, std::move(options));
          }};
}

Sample Asking() {
  return {PanelType::SharedFurnitureReplacementPanel, "long name", Sample::Place::World,
          [](UIManager& screens, IServiceLocator& services) {
            SharedFurnitureReplacementPanelOptions options;
            options.Icon = services.ResourceManager()->GetItemIcon(ItemId::Bed);
            options.ItemName = LONG_NAME;
            options.MessageText = FillText(services.LocalizationController()->GetDescription(UIElement::FurnitureReplace), {1});
            options.OkButtonText = services.LocalizationController()->GetDescription(UIElement::YesButton);
            options.CancelButtonText = services.LocalizationController()->GetDescription(UIElement::CancelButton);
            screens.Show(PanelType::SharedFurnitureReplacementPanel, std::move(options));
          }};
}

}  // namespace

std::vector<Sample> FurnitureSamples() {
  return {Editor("new", false, {}),
          Editor("finished, long name", true, LONG_NAME),
          Pages("Furniture", 40, [](auto& wish) { wish.OpenFurniturePanel = true; }),
          Pages("Packing", 40,
                [](auto& wish) {
                  wish.OpenSharedFurniturePanel = wish.ForCreatingBundle = true;
                  wish.SelectedIds = {0, 1, 2};
                }),
          Pages("Deleting", 256,
                [](auto& wish) {
                  wish.OpenSharedFurniturePanel = wish.ForDeletingFurniture = true;
                  wish.MinimumToDelete = 4;
                }),
          Packing(),
          Asking()};
}

}  // namespace Qel::Quarvo

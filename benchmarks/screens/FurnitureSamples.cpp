#include "benchmarks/screens/Samples.h"
#include "engine/assets/Bitmap.h"
#include "furniture/FurnitureInfo.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

// Its back stands in the North, so that its front looks South.
FurnitureInfo Chair(const std::string& name = "Chair") {
  FurnitureInfo chair;
  chair.Name = name;
  chair.Dimensions = {3, 5, 3};
  chair.BoxSize = 6;
  chair.BlockDatas.resize(45);
  const auto put = [&](int x, int y, int z, ItemId id, uint8_t decor = 0) {
    chair.BlockDatas[size_t((y * 3 + x) * 3 + z)] = BlockData(id, decor);
  };
  for (int x = 0; x < 3; ++x)
    for (int z = 0; z < 3; ++z) {
      if (x != 1 && z != 1) put(x, 0, z, ItemId::Wood);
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
            if (isFinished)
              options.Item = services.FurnitureManager()->CreateFurniture(Engine::Bitmap(8, 8), Chair(given));
            else
              options.Info = std::make_shared<FurnitureInfo>(Chair());
            screens.Show(PanelType::FurniturePanel, std::move(options));
          }};
}

}  // namespace

std::vector<Sample> FurnitureSamples() {
  return {Editor("new", false, {}), Editor("finished, long name", true, LONG_NAME)};
}

}  // namespace Qel::Quarvo

#include <gtest/gtest.h>

#include <random>

#include "building/BuildManager.h"
#include "items/ItemSet.h"
#include "mechanics/tiles/ITileEntity.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/IUIManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using enum KitloCore::ItemId;

// Sets, uses and digs everything there is, over and over, in one small yard.
class Yard {
 public:
  static constexpr int WIDTH = 7, HEIGHT = 4, GROUND = TestPlay::GROUND;
  static constexpr Vector3i CORNER{5, GROUND + 1, 10};

  explicit Yard(int seed) : _random(unsigned(seed)) {
    for (const auto& tab : {ItemSet::GetDecorationItems(), ItemSet::GetBlocksItems(), ItemSet::GetMechanismsItems(),
                            ItemSet::GetOtherItems(), ItemSet::GetEquipmentItems()})
      _items.insert(_items.end(), tab.begin(), tab.end());
    Play.Stand({8, GROUND + 1, 8});
  }

  void Act() {
    const Vec3 point(CORNER.x + Draw(WIDTH * 10) * 0.1f, CORNER.y - 0.6f + Draw(HEIGHT * 10) * 0.1f,
                     CORNER.z + Draw(WIDTH * 10) * 0.1f);
    const int what = Draw(10);
    Last = std::to_string(what);
    if (what < 6) {
      const Item* item = _items[size_t(Draw(int(_items.size())))];
      Last += " with " + std::to_string(int(item->ItemId)) + ":" + std::to_string(item->DecorId);
      Play.Player().Backpack()->Clear(false);
      const ItemPtr held = Play.Give(item->ItemId, 1, item->DecorId);
      Ask(*item, held, point);
      Play.Tap(point);
    } else if (what < 8) {
      Play.Tap(point);
    } else {
      Play.Hold(point, 8);
    }
    if (!Play.Screens.empty()) Play.Services().UIManager()->ReturnToMainPanel();
    Play.Screens.clear();
  }

  // Whether it could be set there. Nothing may come of the question, but that snow and wire put a fire out.
  void Ask(const Item& item, const ItemPtr& held, Vec3 point) {
    Play.Aim(point);
    ClientPlayerController& player = dynamic_cast<ClientPlayerController&>(Play.Player());
    const AABBRaycastResult hit =
        player.BuildManager()->GetNearestNonLiquid(player.InputController()->PointerPosition(), true);
    const std::vector<uint64_t> before = Cells();
    if (hit == AABBRaycastResult::None ||
        std::ranges::find(before, uint64_t(Fire), [](uint64_t cell) { return cell & 255; }) != before.end())
      return;
    Play.Services().GeneralBuildManager()->Build(hit, &player, point - player.Eyes(), item.ItemId, item.DecorId,
                                                 item.IsBlock, held, true);
    EXPECT_EQ(Cells(), before) << "asked for " << int(item.ItemId);
    EXPECT_EQ(Play.Carries(item.ItemId), 1);
  }
  std::vector<uint64_t> Cells() {
    std::vector<uint64_t> cells;
    for (int x = -1; x <= WIDTH; ++x)
      for (int y = -1; y <= HEIGHT + 2; ++y)
        for (int z = -1; z <= WIDTH; ++z) cells.push_back(Play.At(CORNER + Vector3i(x, y, z)).Bits());
    return cells;
  }

  void ExpectWhole() {
    ITileEntityManager& tiles = *Play.Services().TileEntityManager();
    for (int x = -1; x <= WIDTH; ++x)
      for (int y = 0; y <= HEIGHT + 2; ++y)
        for (int z = -1; z <= WIDTH; ++z) {
          const Vector3i at = CORNER + Vector3i(x, y, z);
          const BlockData block = Play.At(at);
          const ItemId id = block.ItemId();
          if (id == Wooden_door || id == Iron_Door) {
            const Vector3i other = at + Vector3i(0, block.DecorId() & 1 ? -1 : 1, 0);
            EXPECT_EQ(Play.Id(other), id) << "half a door after " << Last;
          }
          BaseTileEntityManager* own = tiles.GetTileEntityManager(id);
          EXPECT_TRUE(!own || own->GetEntity(DimensionType::Upper, at)) << int(id) << " is empty after " << Last;
          for (ItemId kind : {Chest, Furnace, Hopper, Dropper, Dispenser, Bed, Wooden_door, Torch, Item_Frame, Anvil,
                              Standing_Sign, Campfire, Cauldron, Crafting_Table, Monster_Spawner}) {
            BaseTileEntityManager* other = tiles.GetTileEntityManager(kind);
            EXPECT_TRUE(!other || other == own || !other->GetEntity(DimensionType::Upper, at))
                << "what " << int(kind) << " held outlives it after " << Last;
          }
        }
  }

  int Draw(int max) { return int(_random() % unsigned(max)); }

  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};
  std::string Last;

 private:
  std::minstd_rand _random;
  std::vector<const Item*> _items;
};

TEST(RandomRun, NothingIsLeftHalf) {
  for (int seed : {1, 2, 3}) {
    Yard yard(seed);
    for (int i = 0; i < 1000 && !testing::Test::HasFailure(); ++i) {
      yard.Act();
      if (i % 10 == 0) yard.ExpectWhole();
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo

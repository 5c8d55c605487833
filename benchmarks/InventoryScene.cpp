/*
 * Measures the screens that deal with items, in two separate runs. RunInventory opens one screen
 * after the other through TimeOpening, times the searches in TimeLists and, if it got to its end,
 * goes on to take pictures. RunRummage scrolls the creative catalogue, watches a chest that
 * hoppers fill and empty, and opens screens thousands of times to see whether memory grows. Both
 * fill the backpack first, and both leave the game through Quit. The stations of the first run
 * exist only for their screens, while the chests and hoppers of the second really stand in the
 * world.
 */
#include "benchmarks/InventoryScene.h"

#include <malloc.h>

#include <memory>
#include <stdexcept>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/ScreenCost.h"
#include "benchmarks/screens/ScreensScene.h"
#include "engine/frame/Application.h"
#include "engine/frame/Routine.h"
#include "engine/platform/Device.h"
#include "engine/ui/InputField.h"
#include "engine/ui/RecyclingGrid.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "player/ClientPlayerController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "world/BlockChangedData.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int FRAMES_OPEN = 200, OPENINGS = 1000;

IServiceLocator& Services() { return *IServiceLocator::Instance; }

// One of each piece of equipment until only 20 slots are free, then 30 of each block until the
// backpack is full. The lists may hold null entries, which are skipped.
void FillBackpack(ClientPlayerController& player) {
  for (const Item* item : ItemSet::GetEquipmentItems())
    if (item && player.Backpack()->FreeSlots() > 20) player.Backpack()->Add(item->Clone(), 1, false);
  for (const Item* item : ItemSet::GetBlocksItems())
    if (item && player.Backpack()->FreeSlots() > 0) player.Backpack()->Add(item->Clone(), 30, false);
}

// A workbench, furnace or the like that stands nowhere in the world, and the options that open its screen.
template <class Block, class Options, class... A>
std::pair<std::shared_ptr<Block>, PanelParams> Station(ClientPlayerController& player,
                                                       std::weak_ptr<Block> Options::*member, A... arguments) {
  // The options hold the block only weakly. The caller must therefore keep the returned pointer
  // for as long as the screen is open, or the screen would lose its station.
  auto block = std::make_shared<Block>(Services(), Services().World()->CurrentDimension(), player.CurrentPosWorld(),
                                       arguments..., "");
  const auto options = std::make_shared<Options>();
  options->Player = &player;
  // shared_ptr has no ->* of its own, hence the plain pointer. Which member it is decides Block
  // and Options: &ChestPanelOptions::Chest is enough to make a chest with its options.
  options.get()->*member = block;
  return {std::move(block), options};
}

PanelParams InventoryOf(ClientPlayerController& player) {
  const auto options = std::make_shared<InventoryPanelOptions>();
  options->Player = &player;
  return options;
}

InventoryPanel& Inventory() {
  // Throws if the panel is of another type; it does not return null.
  return dynamic_cast<InventoryPanel&>(*UIManager::Instance().GetPanel(PanelType::InventoryPanel));
}

// How long a screen takes to open for the first time and again, and what it costs while `work` runs in each frame.
Engine::Routine TimeOpening(const char* name, PanelType type, PanelParams options, std::function<void()> work = {}) {
  // Options and work come by value, because the routine goes on after the call that made it has
  // returned.
  UIManager& screens = UIManager::Instance();
  double first = 0, again = 0;
  // The second round closes the screen and opens it again. It then stays open, since the frames
  // below are measured on it.
  for (double* time : {&first, &again}) {
    if (time == &again) screens.ReturnToMainPanel();
    co_await Engine::Seconds(0.3f);
    *time = MillisecondsOf([&] { screens.Show(type, options); });
  }
  // What the opening itself sets off should be over before frames are counted.
  co_await Engine::Seconds(1);
  ScreenCost cost;
  for (int frame = 0; frame < FRAMES_OPEN; ++frame) {
    // Done before the frame, so that whatever it changes on the screen is part of that frame's
    // cost.
    if (work) work();
    co_await Engine::NextFrame();
    cost.Add();
  }
  std::printf("%-24s opens in %.2f ms, the first time in %.2f\n", name, again, first);
  cost.Print("");
  screens.ReturnToMainPanel();
}

// No frame passes in here: the figures are the bare time of the calls, without the drawing that
// follows from them.
void TimeLists(ClientPlayerController& player) {
  UIManager& screens = UIManager::Instance();
  const auto time = [](const char* name, const auto& run) {
    run();  // not timed: upper-case names are made when they are first needed
    constexpr int ROUNDS = 20;
    // The mean of 20 calls; the first one above makes it 21 in all.
    const double all = MillisecondsOf([&] {
      for (int i = 0; i < ROUNDS; ++i) run();
    });
    std::printf("%-24s %.3f ms\n", name, all / ROUNDS);
  };
  int letter = 0;
  // Gives another letter than the time before, so no search repeats the last one: "e" first, then
  // "i", and after "t" again "a".
  const auto typed = [&letter] { return std::string(1, "aeiorst"[++letter % 7]); };
  screens.Show(PanelType::InventoryPanel, InventoryOf(player));
  // The tab comes before its page is asked for, and likewise with "Search" below.
  Inventory().PressTab("Craft");
  CraftBackpackPanel& crafting = Inventory().CraftPage();
  time("all recipes", [&] { crafting.GetRecipeOutputInfos(); });
  time("a letter for recipes", [&] { crafting.SearchForRecipie(typed()); });
  Inventory().PressTab("Search");
  time("a letter for items", [&] { Inventory().SearchPage().SearchForItem(typed()); });
  screens.ReturnToMainPanel();
  screens.Show(PanelType::WikiPanel);
  const auto field =
      Engine::FindPart(screens.GetPanel(PanelType::WikiPanel)->Root(), "Search")->Find<Engine::InputField>();
  time("a letter for the wiki", [&] { field->SetText(typed()); });
  screens.ReturnToMainPanel();
}

// `isOver` belongs to RunInventory and becomes true only at the very end, which tells a complete
// run from one that was broken off.
Engine::Routine PlayInventory(ClientPlayerController& player, bool& isOver) {
  Services().GameSettings()->SetCreativeInventoryInSurvival(true);
  FillBackpack(player);
  co_await Engine::Seconds(2);
  Engine::Routine backpack = TimeOpening("backpack", PanelType::InventoryPanel, InventoryOf(player));
  co_await backpack;
  // `chest` looks unused but keeps the block alive behind the weak pointer in `inChest`; the same
  // holds for the stations below.
  const auto [chest, inChest] = Station(player, &ChestPanelOptions::Chest, KitloCore::Direction::North);
  Engine::Routine storing = TimeOpening("chest", PanelType::ChestPanel, inChest);
  co_await storing;
  const auto [furnace, inFurnace] = Station(player, &FurnacePanelOptions::Furnace, BlockData(ItemId::Furnace, 0));
  // Full stacks of ore and coal, and a fire that is already burning, so the screen has something
  // to show from the first frame.
  furnace->Init(ItemSet::GetItemClone(ItemId::Iron_Ore, 0, 64), ItemSet::GetItemClone(ItemId::Coal, 0, 64), nullptr,
                nullptr, 900, 1600, 0, 0);
  int64_t tick = 0;
  // The furnace stands nowhere in the world, so this calls its tick, once per frame. `tick` is
  // captured by reference and lives in this routine, which waits for the other to end.
  Engine::Routine smelting = TimeOpening("burning furnace", PanelType::FurnacePanel, inFurnace,
                                         [&, oven = furnace] { oven->TickCallback(++tick); });
  co_await smelting;
  const auto [stand, inStand] = Station(player, &BrewingStandOptions::BrewingStand, BlockData());
  Engine::Routine brewing = TimeOpening("brewing stand", PanelType::BrewingStandPanel, inStand);
  co_await brewing;
  const auto [table, inTable] = Station(player, &EnchantmentTableOptions::EnchantmentTable, BlockData());
  Engine::Routine enchanting = TimeOpening("enchantment table", PanelType::EnchantmentTablePanel, inTable);
  co_await enchanting;
  const auto [anvil, inAnvil] = Station(player, &AnvilOptions::Anvil);
  Engine::Routine mending = TimeOpening("anvil", PanelType::AnvilPanel, inAnvil);
  co_await mending;
  Engine::Routine reading = TimeOpening("wiki", PanelType::WikiPanel, nullptr);
  co_await reading;
  // Must follow the openings: it shows the inventory and the wiki itself, and their first opening
  // would otherwise no longer be the first.
  TimeLists(player);
  isOver = true;
  Engine::Application::Current().Quit();
}

// --- Rummaging

double UsedMb() {
  // Without this, memory that closed screens have freed could still be counted and look like
  // growth.
  malloc_trim(0);
  return double(Engine::Device::ProcessMemoryBytes()) / (1 << 20);
}

// Two chests side by side; the hoppers above fill them, and those below empty them.
std::vector<std::shared_ptr<Hopper>> Build(Vector3i corner) {
  // Layers 0 and 2 are hoppers that face down, layer 1 is the pair of chests. The result holds the
  // hoppers in the order of building, the two lower ones first; KeepBusy and PlayRummage rely on
  // front() being the lower one at the corner.
  IWorld& world = *Services().World();
  std::vector<std::shared_ptr<Hopper>> hoppers;
  for (int y = 0; y < 3; ++y)
    for (int x = 0; x < 2; ++x) {
      const Vector3i place = corner + Vector3i(x, y, 0);
      const ItemId id = y == 1 ? ItemId::Chest : ItemId::Hopper;
      const auto face = y == 1 ? KitloCore::Direction::South : KitloCore::Direction::Down;
      // The block comes first, then its tile entity, which is what GetHopper looks up.
      world.Apply(BlockChangedDataItem(world.GetBlockDataPosition(place), BlockData(id, 0).WithFace(face)));
      Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, id, place, "");
      if (y == 1) continue;
      auto* hopper = Services().TileEntityManager()->GetHopper<Hopper>(DimensionType::Upper, place);
      // Takes a share in the hopper, so it stays valid while the caller holds the list.
      hoppers.push_back(std::static_pointer_cast<Hopper>(hopper->shared_from_this()));
    }
  return hoppers;
}

// Called before each frame so that items never stop moving: an upper hopper that has run empty
// gets 64 stones, and a lower one is emptied when fewer than 3 slots are free, before it could
// block the chest.
void KeepBusy(const std::vector<std::shared_ptr<Hopper>>& hoppers) {
  for (const auto& hopper : hoppers) {
    const bool isAbove = hopper->WorldPos().y > hoppers.front()->WorldPos().y;
    if (isAbove && hopper->OccupiedSlots() == 0) hopper->Add(ItemSet::GetItemClone(ItemId::Stone, 0, 64), 64, false);
    if (!isAbove && hopper->FreeSlots() < 3) hopper->Clear(false);
  }
}

Engine::Routine PlayRummage(ClientPlayerController& player) {
  UIManager& screens = UIManager::Instance();
  Services().GameSettings()->SetCreativeInventoryInSurvival(true);
  FillBackpack(player);
  co_await Engine::Seconds(2);

  screens.Show(PanelType::InventoryPanel, InventoryOf(player));
  ScreenCost scrolling;
  for (const char* tab : {"Blocks", "Decor", "Equipment", "Food", "Mechanisms", "Others"}) {
    Inventory().PressTab(tab);
    Inventory().CreativePage().UnfoldAll();
    // Looked up again for each tab, after the page has been unfolded.
    const auto grid = Engine::FindPart(Inventory().Root(), "CreativePage/Items")->Find<Engine::RecyclingGrid>();
    constexpr int PICTURES = 60;
    // Includes both ends, so the position goes from exactly 1 to exactly 0 in 61 frames, 366 for
    // the six tabs.
    for (int i = 0; i <= PICTURES; ++i) {
      grid->SetPosition({0, 1 - float(i) / PICTURES});
      co_await Engine::NextFrame();
      scrolling.Add();
    }
  }
  scrolling.Print("scrolling catalogue");
  screens.ReturnToMainPanel();

  const auto hoppers = Build(player.CurrentPosWorld() + Vector3i(2, 0, 2));
  ChestPanelOptions storing;
  storing.Player = &player;
  // front() is the lower hopper at the corner, and the block above it is the first chest.
  auto* chest =
      Services().TileEntityManager()->GetChest<Chest>(DimensionType::Upper, hoppers.front()->WorldPos() + Vector3i::Up);
  // The two chests must have joined into one; otherwise the figures would be those of a single
  // chest, so the run stops here.
  if (!chest->InChain()) throw std::runtime_error("The chests stand apart.");
  storing.Chest = std::static_pointer_cast<Chest>(chest->shared_from_this());
  // Hands over a copy, because `storing` is needed again for the openings below.
  screens.Show(PanelType::ChestPanel, ChestPanelOptions(storing));
  ScreenCost open;
  for (int frame = 0; frame < FRAMES_OPEN * 5; ++frame) {
    KeepBusy(hoppers);
    co_await Engine::NextFrame();
    open.Add();
  }
  open.Print("chest between hoppers");
  screens.ReturnToMainPanel();

  double before = 0;
  // The first thousand is for warming up: what is created once and then kept exists by i = 1000,
  // where `before` is taken. The printed difference is what the second thousand has added, which
  // should be close to nothing if closed screens give their memory back.
  for (int i = 0; i < 2 * OPENINGS; ++i) {
    if (i == OPENINGS) before = UsedMb();
    // Chest and inventory take turns, so each is opened 500 times per thousand.
    if (i % 2 == 0)
      screens.Show(PanelType::ChestPanel, ChestPanelOptions(storing));
    else
      screens.Show(PanelType::InventoryPanel, InventoryOf(player));
    screens.ReturnToMainPanel();
    // Lets a frame pass after every tenth opening, so the game's own work between frames gets its
    // turn too.
    if (i % 10 == 0) co_await Engine::NextFrame();
  }
  std::printf("%-24s %.1f MB more after another thousand\n", "a thousand openings", UsedMb() - before);
  Engine::Application::Current().Quit();
}

}  // namespace

int RunInventory(const CommandLine& line) {
  bool isOver = false;
  const int result =
      PlayWorld(line, [&](ClientPlayerController& player, FrameTimes&) { return PlayInventory(player, isOver); });
  if (!isOver)
    return result;  // somebody has ended it, and wants no pictures, which take minutes without a graphics card
  const char* const pictures[] = {"Belongings", "--shapes", "--out", "build/inventory"};
  // A failed run keeps its own result and takes no pictures; otherwise the result is that of the
  // pictures.
  return result != 0 ? result : RunScreens(pictures);
}

// Flat land is forced on a copy of the command line, since Build sets chests and hoppers at a
// fixed distance from the player without looking at the ground.
int RunRummage(const CommandLine& line) {
  CommandLine flat = line;
  flat.World.IsFlat = true;
  return PlayWorld(flat, [](ClientPlayerController& player, FrameTimes&) { return PlayRummage(player); });
}

}  // namespace Qel::Quarvo

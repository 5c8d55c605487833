/*
 * Plays two scenes on flat land: one photographs the catalogue's items on four grounds, the other
 * measures what many items cost. Both are routines that PlayWorld drives; they give way to the
 * game at co_await, and the long waiting loops end the routine once the game is no longer
 * injected. The measurements share one field and must keep their order: MeasureLying leaves its
 * last load of items on the ground, MeasureChanges needs them there and then removes them, and
 * MeasureStacks starts on the emptied field. Costs are taken as differences from a run without
 * items, so what the rest of the game takes cancels out.
 */
#include "benchmarks/ItemsScene.h"

#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "app/ViewCheck.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "benchmarks/memory/Allocations.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Graphics.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "helpers/values/Conversions.h"
#include "input/hands/HandsController.h"
#include "items/DropType.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "simulation/DayNightTimeManager.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;
using Engine::Vec3;

constexpr int ITEMS_GROUND = 5;  // the top layer of flat land

// --- Pictures of all items

constexpr int IN_LINE = 14, LINES = 2, STRIPS = 4, STRIP = 2;  // items, rows in a picture, kinds of ground, blocks
// How deep the ground of one picture is along z: 2 rows of 4 strips, 2 blocks each, makes 16.
constexpr int FIELD = LINES * STRIPS * STRIP;

// Joins the groups in this order, which decides the picture and the place an item gets. The
// pointers go to the catalogue's own items, so whoever wants to drop one must clone it.
std::vector<const Item*> AllItems() {
  std::vector<const Item*> all;
  for (std::span<const Item* const> group :
       {ItemSet::GetBlocksItems(), ItemSet::GetDecorationItems(), ItemSet::GetMechanismsItems(),
        ItemSet::GetEquipmentItems(), ItemSet::GetFoodItems(), ItemSet::GetOtherItems()})
    all.insert(all.end(), group.begin(), group.end());
  return all;
}

// Lays strips along x, one behind the other along z: stone, slab, stone under carpet, water, then
// the same four again for the second row of items.
void LayGrounds(Vector3i corner, bool isDark) {
  Site site;
  BlockData slab(ItemId::Stone_Slab, 0);
  slab.CodeHeight(7);
  BlockData carpet(ItemId::Carpet, 0);
  carpet.CodeHeight(0);
  for (int strip = 0; strip < LINES * STRIPS; ++strip) {
    // Both ends count. The strip reaches from one block before the first column to one block past
    // the last, 16 blocks for 14 items.
    const Vector3i from = corner + Vector3i(-1, 0, strip * STRIP), to = from + Vector3i(IN_LINE + 1, 0, STRIP - 1);
    const BlockData grounds[STRIPS] = {BlockData(ItemId::Stone, 0), slab, BlockData(ItemId::Stone, 0),
                                       BlockData(ItemId::Flowing_Water, 0)};
    site.Fill(from, to, grounds[strip % STRIPS]);
    if (strip % STRIPS == 2) site.Fill(from + Vector3i::Up, to + Vector3i::Up, carpet);
    // Torches stand on the plain stone strips at x = 3 and 10, in the strip's second line of
    // blocks, while the items are dropped along its first.
    if (isDark && strip % STRIPS == 0)
      for (int x = 3; x < IN_LINE; x += 7) site.Set(from + Vector3i(x, 1, 1), ItemId::Torch);
  }
  site.Done();
}

// Photographs 28 items at a time. For each picture it waits for the land, lays the grounds, drops
// the items, gives them two seconds and then captures the screen. Hand, HUD and new creatures are
// switched off first, as they would get into the pictures.
Routine ShowItems(ClientPlayerController& player) {
  const IServiceLocator& game = Locator();
  game.EntityLifeCycleSystem()->DisablePopulateWorld();
  UIManager::Instance().SetHudVisible(false);
  player.HandsController()->SetIsShown(false);
  const std::vector<const Item*> items = AllItems();
  constexpr int IN_PICTURE = IN_LINE * LINES;
  for (size_t first = 0, picture = 0; first < items.size(); first += IN_PICTURE, ++picture) {
    // Grounds are not taken away again, so each picture gets land of its own, 24 blocks behind the
    // one before: z = 4, 28, 52. The 8 blocks between them leave room for the eyes, which are 4
    // blocks in front of the corner.
    const Vector3i corner(-IN_LINE / 2, ITEMS_GROUND, 4 + int(picture) * (FIELD + 8));
    const Vec3 eyes(-0.5f, ITEMS_GROUND + 10.5f, float(corner.z) - 4);
    const auto look = [&] {
      player.CarryEyesTo(eyes);
      player.PutLook(0, 48);
    };
    // Waits half a second even if nothing is missing, and then for as long as something in view
    // is. There is no upper limit; apart from that, only the end of the game leaves this loop.
    for (const double start = Engine::Time::Now(); Engine::Time::Now() < start + 0.5 || !MissingInView(game).empty();) {
      look();
      co_await Engine::NextFrame();
      if (!game.GameInjected()) co_return;
    }
    LayGrounds(corner, game.DayNightTime()->IsNight());
    std::string names;
    for (size_t i = first; i < std::min(first + IN_PICTURE, items.size()); ++i) {
      // The 18th item of a picture has i - first = 17, which gives column 3 in row 1.
      const int column = int(i - first) % IN_LINE, row = int(i - first) / IN_LINE;
      // One clone for each ground. In row 1, ground 2 is strip 1 * 4 + 2 = 6, 12 blocks behind the
      // corner, where LayGrounds has put carpet. Both must count strips in the same way.
      for (int ground = 0; ground < STRIPS; ++ground)
        game.DropManager()->Drop(DimensionType::Upper,
                                 Vec3(corner.x + column, ITEMS_GROUND + 3, corner.z + (row * STRIPS + ground) * STRIP),
                                 items[i]->Clone(), DropType::InstantPlace);
      // A new line starts at column 0, so the printed names stand in the same rows as the items in
      // the picture.
      names += (column ? ", " : "\n  ") + ToString(items[i]->ItemId) + " " + std::to_string(items[i]->DecorId);
    }
    for (const double start = Engine::Time::Now(); Engine::Time::Now() < start + 2;) {
      look();
      co_await Engine::NextFrame();
      if (!game.GameInjected()) co_return;
    }
    const std::string file = "items-" + std::to_string(picture) + ".png";
    Engine::Files::Write(file, Engine::Screen::Capture().EncodePng());
    std::printf("%s, from the front:%s\n", file.c_str(), names.c_str());
    std::fflush(stdout);
    // Without this the items would still lie in view of the next picture.
    game.DropManager()->RemoveAllItems();
  }
}

// --- What many items take

constexpr int SORTS = 20, LYING = 1800, DRIFTING = 200, ARROWS = 100;
constexpr int RING = 26;  // blocks along a side of the stream

// Kinds repeat after 20, so indices that differ by less than that give different kinds. The index
// must not be negative, and the catalogue must hold each of these ids, as the result is
// dereferenced at once.
const Item& KindOf(int index) {
  constexpr ItemId IDS[SORTS] = {ItemId::Stone,    ItemId::Cobblestone, ItemId::Dirt,      ItemId::Sand,
                                 ItemId::Gravel,   ItemId::Glass,       ItemId::Wood,      ItemId::Wooden_Planks,
                                 ItemId::Obsidian, ItemId::Ice,         ItemId::Apple,     ItemId::Stick,
                                 ItemId::Coal,     ItemId::Bread,       ItemId::Bone,      ItemId::String,
                                 ItemId::Feather,  ItemId::Wheat,       ItemId::Gunpowder, ItemId::Leather};
  return *ItemSet::GetItem(IDS[index % SORTS], 0);
}

// Drops a whole stack: smaller ones would join one another.
void Litter(int index, Vec3 place) {
  // The catalogue's item is shared and const; the stack count is set on a copy.
  const ItemPtr stack = KindOf(index).Clone();
  stack->SetStackCount(stack->MaxStackCount());
  Locator().DropManager()->Drop(DimensionType::Upper, place, stack, DropType::InstantPlace);
}

// Water that runs round a square, between walls.
void LayStream(Vector3i corner) {
  constexpr uint8_t EAST = 2, NORTH = 4, WEST = 8, SOUTH = 1;
  Site site;
  // A full square of 29 by 29 stone blocks. The water replaces a ring within it at the same
  // height, and the stone left inside and outside forms the walls.
  site.Fill(corner - Vector3i(1, 0, 1), corner + Vector3i(RING + 1, 0, RING + 1), ItemId::Stone);
  // Each side stops one block short of its far corner, which is the first block of the next side.
  // So the four sides set 4 * 26 = 104 blocks and none of them twice.
  for (int i = 0; i < RING; ++i) {
    const BlockData water(ItemId::Flowing_Water, 0);
    site.Set(corner + Vector3i(i, 0, 0), water.WithAdditional(EAST));
    site.Set(corner + Vector3i(RING, 0, i), water.WithAdditional(NORTH));
    site.Set(corner + Vector3i(RING - i, 0, RING), water.WithAdditional(WEST));
    site.Set(corner + Vector3i(0, 0, RING - i), water.WithAdditional(SOUTH));
  }
  site.Done(false);  // without block events, which would make the water flow on
}

// Shoots arrows straight up, so that they stay in the air for some seconds; those that come down are shot again.
void KeepFlying(Vec3 middle) {
  static const ItemPtr arrow = ItemSet::GetItemClone(ItemId::Arrow, 0, 1);
  // Only the missing arrows are shot: with 97 in flight, i runs from 97 to 99. The index also
  // spreads the starting points; 97 starts 14 blocks along x, 6 up and 18 along z.
  for (int i = int(BaseProjectile::InFlight.size()); i < ARROWS; ++i)
    ProjectileHelper::GetProjectile(*arrow, DimensionType::Upper, middle + Vec3(i % 10 * 2, i % 7, i / 10 * 2),
                                    Locator())
        ->Shoot(40, {275, 0, 0}, {0.05f, 0, 0.05f}, false, nullptr, nullptr, false, false, 0, false);
}

double Milliseconds(std::chrono::steady_clock::time_point since) {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - since).count();
}

// How long a tick takes for the items alone, in ms.
double TickOfItems() {
  // An odd number, so that the sorted times have a true middle, the 26th. A single slow round does
  // not move it.
  constexpr int TIMES = 51;
  // A copy of the list, which keeps the items alive and the loop valid even if a tick takes one
  // out of the manager. The rounds are real ticks on top of the game's own, so the items are 51
  // ticks further on afterwards.
  const std::vector<std::shared_ptr<DropableItem>> items = Locator().DropManager()->Items();
  std::vector<double> took;
  for (int i = 0; i < TIMES; ++i) {
    const auto begin = std::chrono::steady_clock::now();
    for (const std::shared_ptr<DropableItem>& item : items) item->OnTick(0);
    took.push_back(Milliseconds(begin));
  }
  std::ranges::sort(took);
  return took[TIMES / 2];
}

// A single reading includes whatever the game holds already; the callers use only the difference
// between two.
double HeapInUse() { return double(mallinfo2().uordblks) / (1 << 20); }  // MB

// How much longer ticks and frames take with ever more items and arrows about.
Routine MeasureLying(FrameTimes& times, Vec3 field, Vector3i stream, Vec3 sky) {
  constexpr double SPAN = 10;  // s
  IDropManager& drops = *Locator().DropManager();
  float frame = 0;
  int draws = 0;
  std::printf("items  arrows  added: tick ms  frame ms  draw calls  memory MB  requests for memory a frame\n");
  // The pass without items must come first, as it fills the two values that later rows subtract.
  // The last pass adds the stream and the arrows to the resting items.
  for (int lying : {0, 100, LYING}) {
    const bool isStress = lying == LYING;
    drops.RemoveAllItems();
    co_await Engine::NextFrame();
    const double before = HeapInUse();
    // Lies 45 to a row, and each row starts five kinds further on, so that neighbours in both
    // directions differ and cannot join. Item 46 is kind 6 at (1, 1); the one in front of it, item
    // 1, is kind 1.
    for (int i = 0; i < lying; ++i) Litter(i % 45 + 5 * (i / 45), field + Vec3(i % 45, 0, i / 45));
    for (int i = 0; isStress && i < DRIFTING; ++i) {
      // Spreads 100 stacks over the 26 blocks of one side, about four to a block. The second
      // hundred goes along the next side, one block further on: i = 150 gives 13 + 1 = 14.
      const int along = i % 100 * RING / 100 + i / 100;
      Litter(i, ToV3(stream + (i < DRIFTING / 2 ? Vector3i(along, 0, 0) : Vector3i(RING, 0, along))));
    }
    if (isStress) KeepFlying(sky);
    const double taken = HeapInUse() - before;  // measured at once, before the game takes memory to save
    double begin = 0;
    uint64_t requests = 0;
    int frames = 0;
    for (const double now = Engine::Time::Now(); Engine::Time::Now() < now + SPAN + 2;) {
      if (isStress) KeepFlying(sky);
      // The first two seconds do not count. Then the counters start afresh, once, because begin is
      // no longer 0, and about ten seconds are measured.
      if (begin == 0 && Engine::Time::Now() > now + 2) {
        begin = Engine::Time::Now();
        requests = Allocations();
        times.Clear();
        frames = 0;
      }
      co_await Engine::NextFrame();
      ++frames;
      if (!Locator().GameInjected()) co_return;
    }
    // Includes what KeepFlying requests when it replaces arrows that came down.
    const double asked = double(Allocations() - requests) / frames;
    if (lying == 0) frame = times.WholeFrame(0.5f), draws = Engine::Graphics::LastFrame().Draws;
    std::printf("%5d  %6d  %14.3f  %8.3f  %10d  %9.2f  %27.2f\n", int(drops.Items().size()),
                int(BaseProjectile::InFlight.size()), TickOfItems(), double(times.WholeFrame(0.5f) - frame),
                Engine::Graphics::LastFrame().Draws - draws, taken, asked);
    std::fflush(stdout);
  }
}

// How long items take to hear of a thousand changed blocks below them. Nothing changes in truth, and the items go.
void MeasureChanges(Vec3 field) {
  IWorld& world = *Locator().World();
  BlockChangedData changes;
  for (int i = 0; i < 1000; ++i) {
    const BlockDataPosition below =
        world.GetBlockDataPosition(Vector3i(int(field.x) + i % 45, ITEMS_GROUND, int(field.z) + i / 45));
    // Pairs dirt with the block that really lies there. Listeners get a change to work on, while
    // the world itself is left alone.
    changes.Add(BlockChangedDataItem(below, BlockData(ItemId::Dirt, 0), below.BlockData()));
  }
  const auto announce = [&] {
    std::vector<double> took;
    for (int i = 0; i < 9; ++i) {
      const auto begin = std::chrono::steady_clock::now();
      world.BlockChanged.Fire(changes);
      took.push_back(Milliseconds(begin));
    }
    std::ranges::sort(took);
    return took[4];
  };
  // The order matters: first with the items lying there, then without. What other listeners of the
  // event take is in both times and drops out of the difference.
  const double with = announce();
  Locator().DropManager()->RemoveAllItems();
  std::printf("a batch of 1000 changes: %.3f ms for the items\n", with - announce());
}

// Drops 500 stacks and removes them again, twenty times over, to see what a drop takes and whether
// memory keeps growing.
Routine MeasureStacks(Vec3 field) {
  IDropManager& drops = *Locator().DropManager();
  double settled = 0;
  std::vector<double> took;
  for (int round = 0; round < 20; ++round) {
    std::vector<ItemPtr> stacks(500);
    // Cloned before the clock starts, so that the time covers the drops alone.
    for (int i = 0; i < 500; ++i) stacks[size_t(i)] = KindOf(i).Clone();
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < 500; ++i)
      drops.DropItem(DimensionType::Upper, Vector3i(int(field.x) + i % 25, ITEMS_GROUND + 1, int(field.z) + i / 25),
                     stacks[size_t(i)]);
    took.push_back(Milliseconds(begin));
    co_await Engine::Seconds(0.5f);
    drops.RemoveAllItems();
    co_await Engine::NextFrame();
    // After the tenth round, 5000 stacks have come and gone. What the game sets up once and keeps
    // is likely there by now, so growth from here on comes from the repetition.
    if (round == 9) settled = HeapInUse();
  }
  std::ranges::sort(took);
  std::printf("500 stacks at once: %.2f ms; after 10000 the memory has grown by %.3f MB since 5000\n", took[10],
              HeapInUse() - settled);
}

Routine MeasureLitter(ClientPlayerController& player, FrameTimes& times) {
  Locator().EntityLifeCycleSystem()->DisablePopulateWorld();
  Locator().EntityLifeCycleSystem()->DisposeAllEntities();
  const Vector3i start = player.CurrentPosWorld(), stream(start.x + 4, ITEMS_GROUND, start.z + 4);
  // The field reaches 45 blocks along x, from 50 to 6 before the start, and the walls of the
  // stream begin 3 blocks past it, so resting items stay clear of the water.
  const Vec3 field(start.x - 50, ITEMS_GROUND + 2, start.z + 4), sky(start.x - 10, ITEMS_GROUND + 4, start.z + 40);
  LayStream(stream);
  Routine lying = MeasureLying(times, field, stream, sky);
  co_await lying;
  if (!Locator().GameInjected()) co_return;
  MeasureChanges(field);
  Routine stacks = MeasureStacks(field);
  co_await stacks;
}

// Works on a copy. A time that is already set stays, which is how the pictures can be taken at
// night.
CommandLine OnLawn(const CommandLine& line) {
  CommandLine scene = line;
  scene.World.IsFlat = true;
  scene.FreeCamera = true;
  if (!scene.World.Time) scene.World.Time = 5000;
  return scene;
}

}  // namespace

// A render distance of 0 counts as not chosen and becomes 9.
int RunItems(const CommandLine& line) {
  CommandLine scene = OnLawn(line);
  if (scene.RenderDistance == 0) scene.RenderDistance = 9;
  return PlayWorld(scene, [](ClientPlayerController& player, FrameTimes&) { return ShowItems(player); });
}

// A start that is already set wins over this one. Field, stream and arrows are laid out from
// wherever the player then is, so another start moves them all along x and z.
int RunLitter(const CommandLine& line) {
  CommandLine scene = OnLawn(line);
  if (!scene.World.Start) scene.World.Start = WorldChoice::Pose{{8, ITEMS_GROUND + 12, 8}, -20, 20};
  return PlayWorld(scene, MeasureLitter);
}

}  // namespace Qel::Quarvo

// One player does all sixty tasks, one after the other, through the game's own operations and screens. He is given what
// the land and its creatures leave, and put where he has to stand; nothing tells his journal but what he does.
#include <gtest/gtest.h>

#include "engine/platform/Screen.h"
#include "engine/ui/Button.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "entities/LivingCreature.h"
#include "entities/trade/Trader.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/quests/QuestCondition.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/items/BaseItemViewer.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::QuestRun {  // a namespace of its own for short names
namespace {

using Engine::Vec3;
using enum KitloCore::ItemId;

// The four spots are at least two blocks apart along x or z, so that the workbench, the furnace
// and the block at PLACE never share a cell, and he can work on each of them while he stands at
// START.
constexpr Vector3i START = TestPlay::START, TABLE = START + Vector3i(2, 0, 0), HEARTH = START + Vector3i(2, 0, 2),
                   PLACE = START + Vector3i(0, 0, 2);  // where he digs and builds

// Plays the game through TestPlay. Most deeds in the land begin with Collect, so that no screen
// catches the pointer, then put him at START and let ticks pass for the game to take in what he
// did. The ASSERT checks in here leave only the helper they stand in; the test itself looks for
// them after each deed.
class Adventurer {
 public:
  // --- Tasks
  QuestsJournal& Journal() { return *Play.Player().QuestsJournal(); }
  // Only the first active task counts. -1 means that none is active, which is what the end of the
  // chain looks like.
  int Task() { return Journal().ActiveQuests().empty() ? -1 : Journal().ActiveQuests().front()->Id; }
  void Collect() {  // closes the notice of a finished task, and any screen below it
    // The bound of 20 keeps a screen that will not close from hanging the run; the next check then
    // fails instead.
    for (int i = 0; i < 20 && Screen().Type() != PanelType::PlayerHUDPanel; ++i) {
      UIManager::Instance().RaiseBackClicked(false);
      // A second is 20 ticks, so 25 ticks are 1.25 s: a notice that was waiting for the closed
      // screen is up before the loop looks again.
      Play.Tick(25);  // notices come a second later
    }
  }

  // --- Screens
  static Panel& Screen() { return *UIManager::Instance().ActivePanel(); }
  // Finds a part of the open screen by its name and presses it as a player would. If the part is
  // missing, the failure names it.
  void Press(std::string_view part) {
    const Engine::ObjectRef object = Engine::FindPart(Screen().Root(), part);
    ASSERT_TRUE(object) << part;
    // The toggle is tried first; only a part that has none is pressed as a button.
    if (const auto toggle = object->Find<Engine::Toggle>())
      toggle->Press();
    else
      object->Find<Engine::Button>()->Press();
    Play.Tick();
  }
  // Takes the first cell that matches both id and variant. With all it completes the long press in
  // place of a click, as Smelt needs to put in everything at once.
  void Choose(ItemId id, uint8_t variant = 0, bool all = false) {  // an item in the list of what he carries
    Play.Tick(2);
    const Engine::ObjectRef list = Engine::FindPart(Screen().Root(), "BackpackItems");
    for (const auto& cell : list->FindAll<BaseItemViewer>(false)) {
      if (!cell->Item() || cell->Item()->ItemId != id || cell->Item()->DecorId != variant) continue;
      if (all)
        cell->Object().Find<Engine::PressHold>()->Complete();
      else
        cell->Object().Find<Engine::Button>()->Press();
      // Leaves at once, because the press may change the very list that the loop walks through.
      // The failure below is reached only if no cell matched.
      return Play.Tick();
    }
    FAIL() << "The screen does not list " << KitloCore::ToString(id);
  }
  // Uses the block as a player does: the view is turned to its centre, so that the middle of the
  // screen points at it. Checking the screen type here catches a blocked view or a wrong block
  // before any button is looked for.
  void Open(Vector3i block, PanelType screen) {
    Collect();
    Play.Stand(START);
    Play.Aim(Vec3(block.x, block.y, block.z));
    Play.Player().UseBlock(Middle());
    // Ends the press, so that it does not run on into the next operation.
    Play.Player().PointerUp();
    Play.Tick(2);
    ASSERT_EQ(Screen().Type(), screen);
  }
  // Looks at the block at TABLE rather than at the task number, so the same call works before and
  // after deed 3 has put the workbench there.
  void Craft(ItemId id, int times = 1) {  // at his workbench, or by hand before he has one
    if (Play.Id(TABLE) == Crafting_Table)
      Open(TABLE, PanelType::InventoryPanel);
    else
      OpenBag();
    // The cast to a reference throws if another screen is open, and the test reports that as a
    // failure of the deed.
    auto& inventory = dynamic_cast<InventoryPanel&>(Screen());
    inventory.PressTab("Craft");
    Play.Tick();
    ASSERT_TRUE(inventory.CraftPage().SelectItem(id, 0)) << KitloCore::ToString(id);
    // Each click crafts once, so times counts clicks and not the items that come out of them.
    for (int i = 0; i < times; ++i) inventory.CraftPage().ClickCraft();
    Play.Tick();
    Collect();
  }
  void OpenBag() {
    Collect();
    dynamic_cast<PlayerHUDPanel&>(Screen()).Click("Backpack");
    Play.Tick();
  }
  // Puts all he carries of the raw item into the furnace, waits, and expects just as many finished
  // ones. The furnace must already stand at HEARTH.
  void Smelt(ItemId raw, ItemId made, int given) {
    Play.Give(raw, given);
    // Counted after the gift, since PutAway keeps Raw_Beef: beef he still has from the cow is
    // smelted along with the 2 given, and must be in the sum.
    const int count = Play.Carries(raw);  // all that he has
    // One coal for every five items and one more for the rest: 2 items get 1 coal, 36 get 8, 60
    // get 13.
    Play.Give(Coal, count / 5 + 1);
    const int before = Play.Carries(made);
    Open(HEARTH, PanelType::FurnacePanel);
    Choose(raw, 0, true);
    // Pressed before the coal is chosen, so that the coal goes to the fuel and not to where the
    // raw items went.
    Press("Fuel");
    Choose(Coal, 0, true);
    Collect();
    // The time grows with the load: 3 items get 950 ticks, 60 get 18050. The screen is closed
    // meanwhile, so the furnace has to work on its own.
    Play.Tick(count * 300 + 50);
    Open(HEARTH, PanelType::FurnacePanel);
    Press("Result");
    if (Play.Carries(made) == before) Press("Result");  // the first press only chooses the result
    EXPECT_EQ(Play.Carries(made), before + count) << KitloCore::ToString(made);
    Collect();
  }

  void PutAway() {  // items that he needs no longer, so that his backpack never fills
    // What later deeds still draw on. Of the 4 buckets of deed 21, for example, one goes to the
    // lava in deed 22 and three to the cows in deed 51. A deed that needs something outside this
    // list has to give it itself; an item removed here breaks the later deed that counts on it.
    constexpr ItemId KEPT[] = {Wood,
                               Wooden_Planks,
                               Stick,
                               Cobblestone,
                               Iron_Ingot,
                               Leather,
                               Bucket,
                               Wooden_Pickaxe,
                               Stone_Sword,
                               Stone_Pickaxe,
                               Iron_Pickaxe,
                               Iron_Shovel,
                               Iron_Helmet,
                               Shears,
                               Bow,
                               Diamond,
                               Diamon_Pickaxe,
                               Flint,
                               Flint_and_Steel,
                               Obsidian,
                               Glowstone_Dust,
                               Book,
                               String,
                               Iron_Hoe,
                               Crafting_Table,
                               Furnace,
                               Brewing_stand,
                               Enchantment_Table,
                               Raw_Beef,
                               Steak};
    ItemsHolder<Item>& backpack = *Play.Player().Backpack();
    for (int slot = 0; slot < backpack.Size(); ++slot)
      if (const ItemPtr item = backpack.GetByIndex(slot); item && !std::ranges::count(KEPT, item->ItemId))
        backpack.RemoveByIndex(slot, item->StackCount(), false);
  }

  // --- The land
  static Engine::Vec2 Middle() {
    // The centre in pixels, where the view points after Aim. The pointer calls take this position.
    const Engine::PixelSize size = Engine::Screen::Size();
    return {float(size.Width) / 2, float(size.Height) / 2};
  }
  // Sets the block at PLACE, digs it with the given tool and gathers what falls. PLACE is
  // overwritten, so whatever an earlier deed left there is gone.
  void Dig(ItemId block, ItemId tool) {
    Collect();
    Play.Stand(START);
    Play.Set(PLACE, block);
    Take(tool);
    Play.Aim(Vec3(PLACE.x, PLACE.y, PLACE.z));
    for (int i = 1; Play.Id(PLACE) == block; ++i) {
      // The limit ends the loop for a block that the tool cannot break.
      ASSERT_LT(i, 1000) << "It does not break";
      // The call wants the whole time that the pointer has been down, not the step: the first one
      // passes one tick interval, the third passes three.
      Play.Player().Controls()->OnDigBlock(Middle(), float(i) * IVantorEvents::TickInterval);
      Play.Tick();
    }
    Play.Player().Controls()->OnPointerUp();
    // He stands where the block was and waits a second, so that he picks up what it dropped.
    Play.Stand(PLACE);
    Play.Tick(20);
  }
  void Take(ItemId id) {  // an item into his hand; Air: whatever he holds
    if (id == Air) return;
    ItemsHolder<Item>& backpack = *Play.Player().Backpack();
    const int slot = backpack.GetFirstIndexWithSameItem([&](const Item& item) { return item.ItemId == id; });
    // Checked before the slot is used, because a missing item gives a negative index.
    ASSERT_GE(slot, 0) << "He has no " << KitloCore::ToString(id);
    Hotbar& hotbar = *Play.Player().Hotbar();
    // An item that is not on the hotbar yet is put into the selected slot. The line below
    // therefore asks for its hotbar slot anew instead of keeping the earlier answer.
    if (hotbar.GetSlotById(slot) < 0) hotbar.SetInSelectedSlot(backpack.GetByIndex(slot));
    hotbar.Select(hotbar.GetSlotById(slot));
    Play.Tick();
  }
  void Put(ItemId id, Vector3i place) {  // places an item on the ground there
    Collect();
    Play.Stand(START);
    Take(id);
    // Whole coordinates are block centres, so half a block down is the top face of the block
    // beneath: for y = 10 the tap lands at 9.5, on top of the block at 9.
    Play.Tap(Vec3(place.x, float(place.y) - 0.5f, place.z));
    Play.Tick(2);
  }
  // Places a block from a place beside it, against a face of another block.
  void Build(ItemId id, Vec3 face, Vector3i from) {
    // The count in his backpack tells whether a block was placed: it must fall by exactly one. He
    // is put back at from before each of the at most five taps, as he may be standing there in
    // mid-air.
    Take(id);
    const int before = Play.Carries(id);
    for (int i = 0; i < 5 && Play.Carries(id) == before; ++i) {  // he falls, and may miss
      Play.Stand(from);
      Play.Tap(face);
    }
    EXPECT_EQ(Play.Carries(id), before - 1) << KitloCore::ToString(id);
  }
  void GoThrough(Vector3i portal) {
    const DimensionType from = Play.World().CurrentDimension();
    Play.Stand(portal);
    // Both conditions are needed: the dimension has changed, and he is no longer in the act of
    // entering. The next operation would otherwise begin in the middle of the passage.
    Play.TickUntil([&] { return Play.World().CurrentDimension() != from && !Play.Player().IsEnteringPortal(); });
    Play.Tick(5);
  }
  void UseOn(Vector3i block, ItemId tool) {
    Collect();
    Play.Stand(START);
    Take(tool);
    // 0.45 above the centre is still inside the block, just under its top face at 0.5, so the tap
    // means this block and not the cell above it.
    Play.Tap(Vec3(block.x, float(block.y) + 0.45f, block.z));
    Play.Tick(2);
  }
  void Eat(ItemId food) {
    Collect();
    Take(food);
    // The test fills his hunger to 20 before each deed; lowered to 5, there is room for the meal.
    Play.Player().PlayerStats()->SetHunger(5);
    // He looks at a point 20 blocks up, so that the long press meets neither a block nor a
    // creature and goes to the food. 45 ticks are 2.25 s.
    Play.Hold(START + Vector3i(0, 20, 1), 45);
  }
  void SetTime(int ticks) {
    IVantorEvents& clock = *Play.Services().VantorEvents();
    // The clock only goes forward, to the next moment with this time of day. At 30000, which is
    // 6000 into its day, a call with 1000 adds 19000 and arrives at 49000. If the time already
    // fits, nothing is added.
    clock.AddTime((ticks - clock.Time() % 24000 + 24000) % 24000);
  }

  // --- Creatures
  LivingCreature& Meet(EntityId id, Vector3i place = START + Vector3i(-1, 0, -2), std::vector<int32_t> words = {}) {
    Collect();
    Play.Stand(START);
    auto* creature = dynamic_cast<LivingCreature*>(Play.Spawn(id, place, std::move(words)));
    // Thrown instead of asserted, since a fatal assertion can only stand in a function that
    // returns nothing, and this one returns a reference.
    if (!creature) throw std::runtime_error("It was refused");
    return *creature;
  }
  int Count(EntityId id) {
    return int(std::ranges::count(Play.Services().EntityLifeCycleSystem()->GetEntities(), id, &Entity::Id));
  }
  // Strikes until no creature of this kind is left, so there must be no other one about: Count
  // takes in all of them, while the blows go to the one met here.
  void Slay(EntityId id, ItemId weapon) {
    constexpr float REACH = 3;  // some creatures keep away, and their arrows push him back
    const Entity& victim = Meet(id);
    Take(weapon);
    Vec3 place(0);
    for (int i = 0; i < 100 && Count(id) > 0; ++i) {
      Play.Player().PlayerStats()->SetHealth(20);
      // Copied while the creature is still there. After the last blow only this copy is used, to
      // find the spot where it fell.
      place = victim.Position();
      if (Engine::Distance(place, Play.Player().TrPosition()) > REACH)
        Play.Stand(RoundToV3i(place) + Vector3i(0, 0, 1));
      Play.Tap(place + Vec3(0, 0.5f, 0));
      // 12 ticks, 0.6 s, pass between two blows, so 100 of them give up after about a minute of
      // game time.
      Play.Tick(12);
    }
    EXPECT_EQ(Count(id), 0);
    // Standing there for two seconds picks up what it dropped, such as the beef that deed 13
    // smelts.
    Play.Stand(RoundToV3i(place));
    Play.Tick(40);
  }
  // Calls the creature's action directly with what he holds, without aiming, so it does not matter
  // where the creature has walked. Shears and buckets go the same way as food.
  void Feed(LivingCreature& creature, ItemId food) {
    Take(food);
    creature.DoUsableAction(Play.Player().ItemInHand(), &Play.Player());
    Play.Tick();
  }
  // Taming may take several tries, so he offers the food up to 60 times, or his bare hand if food
  // is Air, until the task is done.
  void Tame(EntityId id, ItemId food) {
    LivingCreature& creature = Meet(id);
    if (food != Air) Play.Give(food, 60);
    const int before = Task();
    // Two signs of success are needed: the next task can take the place of the finished one during
    // a tick, and then the first in the list is active again and only its id has changed.
    for (int i = 0; i < 60 && Journal().ActiveQuests().front()->Status() != Status::Complete && Task() == before; ++i) {
      if (food != Air) Take(food);
      creature.DoUsableAction(food == Air ? nullptr : Play.Player().ItemInHand(), &Play.Player());
      Play.Tick();
    }
    // If the creature now carries him, he uses it once more with an empty hand to get off, so that
    // the next deed does not find him riding.
    if (IVehicle* carried = Play.Player().PlayerMob()->Vehicle(); carried)
      creature.DoUsableAction(nullptr, &Play.Player());
  }

  // One game for the whole run. Blocks, creatures and items stay from deed to deed, and the later
  // deeds rely on it.
  TestPlay Play;
};

// The id must be that of the active task when its turn comes. Do is a plain function pointer, so
// the lambdas below can capture nothing and reach everything through he.
struct Deed {
  int Task;
  void (*Do)(Adventurer& he);
};

// The order is that of the chain and cannot be changed: the workbench stands from deed 3 on, the
// furnace from deed 13, and tools made in one deed are used in later ones.
const Deed DEEDS[] = {
    {0, [](Adventurer& he) { he.OpenBag(); }},
    {1, [](Adventurer& he) { he.Dig(Wood, Air); }},
    {2,
     [](Adventurer& he) {
       // More than this deed needs: PutAway keeps Wood, and the planks of deeds 4 and 41 are made
       // from the rest.
       he.Play.Give(Wood, 60);
       he.Craft(Wooden_Planks, 30);
       he.Craft(Crafting_Table);
     }},
    {3, [](Adventurer& he) { he.Put(Crafting_Table, TABLE), he.Craft(Chest); }},
    {4, [](Adventurer& he) { he.Craft(Stick, 10), he.Craft(Wooden_Planks); }},
    {5, [](Adventurer& he) { he.Craft(Wooden_Axe); }},
    {6, [](Adventurer& he) { he.Craft(Wooden_Pickaxe), he.Craft(Wooden_Shovel); }},
    {7, [](Adventurer& he) { he.Craft(Wooden_Hoe); }},
    {8, [](Adventurer& he) { he.Dig(Stone, Wooden_Pickaxe); }},
    {9, [](Adventurer& he) { he.Dig(Coal_Ore, Wooden_Pickaxe), he.Craft(Torch); }},
    {10, [](Adventurer& he) { he.Play.Give(Cobblestone, 40), he.Craft(Stone_Sword); }},
    {11, [](Adventurer& he) { he.Craft(Furnace); }},
    {12, [](Adventurer& he) { he.Slay(EntityId::Cow, Stone_Sword); }},
    {13, [](Adventurer& he) { he.Put(Furnace, HEARTH), he.Smelt(Raw_Beef, Steak, 2); }},
    {14, [](Adventurer& he) { he.Eat(Steak); }},
    {15, [](Adventurer& he) { he.Play.Give(Leather, 14); }},
    {16, [](Adventurer& he) { he.Craft(Leather_Tunic); }},
    {17,
     [](Adventurer& he) { he.Craft(Stone_Pickaxe), he.Craft(Stone_Shovel), he.Craft(Stone_Axe), he.Craft(Stone_Hoe); }},
    {18, [](Adventurer& he) { he.Dig(Iron_Ore, Stone_Pickaxe); }},
    {19, [](Adventurer& he) { he.Smelt(Iron_Ore, Iron_Ingot, 60); }},
    {20, [](Adventurer& he) { he.Craft(Iron_Pickaxe), he.Craft(Iron_Shovel), he.Craft(Iron_Axe); }},
    {21, [](Adventurer& he) { he.Craft(Bucket, 4); }},
    {22,
     [](Adventurer& he) {
       he.Play.Set(PLACE + Vector3i::Down, Flowing_Lava);
       he.UseOn(PLACE + Vector3i::Down, Bucket);
       // Closes the hole again, since later deeds stand on this spot and put things on it.
       he.Play.Set(PLACE + Vector3i::Down, Dirt);
     }},
    {23,
     [](Adventurer& he) {
       he.Craft(Iron_Helmet), he.Craft(Iron_Chestplate), he.Craft(Iron_Leggings), he.Craft(Iron_Boots);
     }},
    {24, [](Adventurer& he) { he.SetTime(18000), he.Slay(EntityId::Zombie, Stone_Sword); }},
    {25, [](Adventurer& he) { he.Craft(Shears); }},
    {26, [](Adventurer& he) { he.Feed(he.Meet(EntityId::Sheep), Shears); }},
    {27,
     [](Adventurer& he) {
       he.Play.Give(Wool, 4);
       he.Craft(Bed);
       he.SetTime(14000);
       he.Put(Bed, PLACE);
       he.Play.Aim(Vec3(PLACE.x, PLACE.y, PLACE.z));
       // Not through Open, which expects a screen to appear; a bed shows none.
       he.Play.Player().UseBlock(Adventurer::Middle());
       he.Play.Player().PointerUp();
       he.Play.TickUntil([&] { return !he.Play.Player().InBed(); });
     }},
    {28, [](Adventurer& he) { he.Play.Give(String, 5), he.Craft(Bow); }},
    {29,
     [](Adventurer& he) {
       he.SetTime(18000);
       he.Slay(EntityId::Skeleton, Stone_Sword);
       he.Play.Give(Arrow, 3);
       he.Take(Bow);
       for (int i = 0; i < 30; ++i) {
         he.Play.Player().HoldItem(Adventurer::Middle(), float(i) * IVantorEvents::TickInterval);
         he.Play.Tick();
       }
       // 1.5 s is the time of the 30 ticks for which the loop has just held the bow.
       he.Play.Player().ReleaseItem(Adventurer::Middle(), 1.5f);
     }},
    {30, [](Adventurer& he) { he.SetTime(1000), he.Craft(Iron_Hoe), he.Craft(Iron_Sword); }},
    {31, [](Adventurer& he) { he.Dig(Diamond_Ore, Iron_Pickaxe); }},
    {32, [](Adventurer& he) { he.Play.Give(Diamond, 6), he.Craft(Diamon_Pickaxe); }},
    {33, [](Adventurer& he) { he.Dig(Obsidian, Diamon_Pickaxe); }},
    {34,
     [](Adventurer& he) {
       // Gravel gives flint only now and then, so he digs until he has one, at most 200 times.
       for (int i = 0; i < 200 && he.Play.Carries(Flint) == 0; ++i) he.Dig(Gravel, Iron_Shovel);
     }},
    {35, [](Adventurer& he) { he.Craft(Flint_and_Steel); }},
    {36,
     [](Adventurer& he) {
       he.Collect();
       he.Play.Give(Obsidian, 20);
       // The lower left block of a frame four wide and five high, which stands upright along x
       // with an opening of two by three. It takes 4 + 8 + 2 = 14 blocks of the 20 given.
       const Vector3i corner = START + Vector3i(-2, 0, -5);
       const auto at = [&](int x, int y) { return corner + Vector3i(x, y, 0); };
       // A point on a face of a frame block, counted from its centre: right 0.5 is its right side,
       // up 0.5 its top. Row -1 is the ground.
       const auto face = [&](int x, int y, float right, float up) {
         const Vector3i block = at(x, y);
         return Vec3(float(block.x) + right, float(block.y) + up, block.z);
       };
       // First the bottom row, on the ground, then the two pillars. Each block goes on top of the
       // one before, and he is put two cells above the new one, so that his body does not fill the
       // cell.
       for (int x = 0; x < 4; ++x) he.Build(Obsidian, face(x, -1, 0, 0.5f), at(x, 2));
       for (int y = 1; y < 5; ++y)
         for (int x : {0, 3}) he.Build(Obsidian, face(x, y - 1, 0, 0.5f), at(x, y + 2));
       // Nothing lies under these two, so they are set against the right side of their neighbour:
       // the block at x = 1 against the pillar at 0, the one at 2 against that. He taps from two
       // blocks in front.
       for (int x : {1, 2}) he.Build(Obsidian, face(x - 1, 4, 0.5f, 0), at(x + 1, 4) + Vector3i(0, 0, 2));
       he.Take(Flint_and_Steel);
       he.Play.Stand(at(1, 0) + Vector3i(0, 0, 2));
       // The top of a bottom block, inside the frame, is where the fire has to be struck.
       he.Play.Tap(face(1, 0, 0, 0.5f));
       he.Play.Tick(2);
       he.GoThrough(at(1, 1));
     }},
    {37,
     [](Adventurer& he) {
       he.Collect();
       const Vector3i here = he.Play.Player().CurrentPosWorld(), lamp = here + Vector3i(0, 0, 2);
       // Frees two cells, one above his own height, ahead of him and over the lamp, so that the
       // land there does not block his view of it.
       he.Play.Fill(here + Vector3i(0, 1, 1), lamp + Vector3i(0, 1, 0), BlockData());
       he.Play.Set(lamp, Glowstone);
       he.Play.Hold(lamp, 40);
       he.Play.Stand(lamp);
       he.Play.Tick(20);
       he.Collect();
       // He has to come back, because the workbench and all else he built are in the first world.
       // The last portal in the list is used, one block above its recorded position.
       he.GoThrough(he.Play.Services().PortalManager()->Portals().back().Position + Vector3i::Up);
     }},
    {38, [](Adventurer& he) { he.Craft(Brewing_stand); }},
    {39,
     [](Adventurer& he) {
       he.Put(Brewing_stand, PLACE);
       he.Play.Give(Potion);
       he.Open(PLACE, PanelType::BrewingStandPanel);
       he.Choose(Potion);
       he.Press("Ingredient");
       he.Choose(Glowstone_Dust);
       he.Collect();
       he.Play.Tick(500);
       he.Open(PLACE, PanelType::BrewingStandPanel);
       // Each bottle is pressed twice, as the first press may only choose it. When the task is
       // done its notice can cover this screen, and the check then stops the presses, which would
       // look for bottles in the wrong screen.
       for (const char* bottle : {"Left", "Left", "Middle", "Middle", "Right", "Right"})
         if (Adventurer::Screen().Type() == PanelType::BrewingStandPanel) he.Press(bottle);
     }},
    {40,
     [](Adventurer& he) {
       he.Play.Give(Sugar_Canes, 12), he.Craft(Paper, 4), he.Craft(Book, 4), he.Craft(Enchantment_Table);
     }},
    {41, [](Adventurer& he) { he.Craft(Wooden_Planks, 5), he.Craft(Bookshelf); }},
    {42,
     [](Adventurer& he) {
       // The brewing stand of deed 39 is still here and has to make room.
       he.Play.Set(PLACE, Air);
       he.Put(Enchantment_Table, PLACE);
       he.Play.Give(Lapis_Lazuli, 10);
       he.Play.Player().PlayerStats()->ChangeExperience(3000);
       he.Open(PLACE, PanelType::EnchantmentTablePanel);
       he.Choose(Iron_Helmet);
       // Directs the next choice to the second place, as the helmet already lies in the first.
       he.Press("Sacrifice");
       he.Choose(Lapis_Lazuli, 0, true);
       he.Press("Offer1");
       he.Press("Result");
     }},
    {43,
     [](Adventurer& he) {
       he.Collect();
       const Vector2i village = he.Journal().ActiveQuests().front()->QuestConditions.front()->FinishChunkPosition();
       // The task names the village's place. As the log expected by the test says, none is found,
       // so this comes out as 3, 3 beside the origin, at the height of START.
       const Vector3i place(village.x + 3, START.y, village.z + 3);
       he.Play.Player().Teleportation()->TeleportTo(place, false);
       // He may stand there only when the ground has been loaded and has come to rest.
       he.Play.TickUntil([&] { return he.Play.World().GetChunk(place) && he.Play.World().IsSettled(); });
       he.Play.Stand(place + Vector3i(1, 0, 0));
       he.Collect();
       // Back to START, since the workbench and the furnace are placed relative to it.
       he.Play.Player().Teleportation()->TeleportTo(START, false);
       he.Play.TickUntil([&] { return he.Play.World().GetChunk(START) && he.Play.World().IsSettled(); });
     }},
    {44, [](Adventurer& he) { he.Craft(Fishing_Rod); }},
    {45, [](Adventurer& he) { he.Play.Give(Wheat, 12), he.Craft(Bread, 2), he.Eat(Bread); }},
    {46,
     [](Adventurer& he) {
       LivingCreature &cow = he.Meet(EntityId::Cow), &bull = he.Meet(EntityId::Cow, START + Vector3i(1, 0, -2));
       he.Play.Give(Wheat, 2);
       he.Feed(cow, Wheat), he.Feed(bull, Wheat);
       // Counted with both parents there, along with cows from earlier deeds, so that only a calf
       // can raise the number.
       const int parents = he.Count(EntityId::Cow);
       he.Play.TickUntil([&] { return he.Count(EntityId::Cow) > parents; });
     }},
    {47, [](Adventurer& he) { he.Tame(EntityId::Wolf, Bone); }},
    {48,
     [](Adventurer& he) {
       const Vector3i field = START + Vector3i(-2, -1, 0), crop = field + Vector3i::Up;
       he.Play.Give(Seeds);
       for (int i = 0; i < 30 && he.Play.Id(crop) == Air; ++i) {  // one of his animals may stand in the way
         // Each round looks at the field anew: the hoe until it is farmland, then the seeds. A
         // round that was blocked is simply repeated, up to 30 times.
         he.UseOn(field, he.Play.Id(field) == Farmland ? Seeds : Iron_Hoe);
         he.Play.Tick(10);
       }
       EXPECT_EQ(he.Play.Id(field), Farmland);
     }},
    {49, [](Adventurer& he) { he.Tame(EntityId::Ocelot, Raw_Fish); }},
    {50, [](Adventurer& he) { he.Play.Give(Rotten_Flesh), he.Eat(Rotten_Flesh); }},
    {51,
     [](Adventurer& he) {
       for (int i = 0; i < 3; ++i) he.Feed(he.Meet(EntityId::Cow), Bucket);
       he.Play.Give(Egg, 3), he.Play.Give(Sugar, 2), he.Play.Give(Wheat);
       he.Craft(Cake_Block);
     }},
    {52, [](Adventurer& he) { he.Smelt(Raw_Fish, Cooked_Fish, 1); }},
    {53,
     [](Adventurer& he) {
       LivingCreature& farmer = he.Meet(EntityId::Farmer);
       farmer.DoUsableAction(nullptr, &he.Play.Player());
       he.Play.Tick(2);
       // The price is generated for each trader, so it is read from the first bargain, and he is
       // given exactly that.
       const ItemPtr price = dynamic_cast<Trader&>(*farmer.Controller()).GetBargain(0)->GeneratedContribute()[0];
       he.Play.Give(price->ItemId, price->StackCount(), price->DecorId);
       he.Press("Trade");
     }},
    {54, [](Adventurer& he) { he.Smelt(Clay, Brick, 3), he.Craft(Flower_Pot_Block); }},
    {55,
     [](Adventurer& he) {
       const Vector3i place = START + Vector3i(-2, 0, 2);
       he.Craft(Sign_item);
       for (int i = 0; i < 30 && he.Play.Id(place) == Air; ++i) {  // one of his animals may stand in the way
         he.Put(Sign_item, place);
         he.Play.Tick(10);
       }
     }},
    {56,
     [](Adventurer& he) {
       // Four blocks of nine ingots each take 36.
       he.Smelt(Iron_Ore, Iron_Ingot, 36);
       he.Craft(Block_of_Iron, 4);
       he.Play.Give(Pumpkin);
       const Vector3i feet = START + Vector3i(-3, 0, 3);
       const Vec3 middle(feet.x, feet.y, feet.z);
       he.Collect();
       // Feet, body on top of them, an arm on either side of the body, and the head on top. The
       // pumpkin must come last, because placing it on the finished body is what brings the golem
       // to life. He always stands two blocks off in z, out of the cells to be filled.
       he.Build(Block_of_Iron, middle - Vec3(0, 0.5f, 0), feet - Vector3i(0, 0, 2));
       he.Build(Block_of_Iron, middle + Vec3(0, 0.5f, 0), feet + Vector3i(0, 2, -2));
       he.Build(Block_of_Iron, middle + Vec3(0.5f, 1, 0), feet + Vector3i(2, 1, -2));
       he.Build(Block_of_Iron, middle + Vec3(-0.5f, 1, 0), feet + Vector3i(-2, 1, -2));
       he.Build(Pumpkin, middle + Vec3(0, 1.5f, 0), feet + Vector3i(0, 3, -2));
       he.Play.Tick(5);
     }},
    {57, [](Adventurer& he) { he.Tame(EntityId::Horse, Air); }},
    {58, [](Adventurer& he) { he.Craft(Wooden_door); }},
    {59, [](Adventurer& he) { he.Play.Give(Wool), he.Craft(Stick, 2), he.Craft(Painting); }},
};

// Before each deed the chain must be at its task, and after it exactly one more task must be
// recorded as done, so a deed that finishes two tasks or none fails right there.
TEST(QuestRun, AllSixtyCanBeDoneInOrder) {
  const Testing::ExpectedLog expected("Cant find village");  // a plain has none: its place is the origin
  Adventurer he;
  for (const Deed& deed : DEEDS) {
    SCOPED_TRACE(deed.Task);
    he.Play.Tick(5);
    ASSERT_EQ(he.Task(), deed.Task);
    he.Play.Player().PlayerStats()->SetHealth(20);
    he.Play.Player().PlayerStats()->SetHunger(20);
    he.PutAway();
    ASSERT_NO_THROW(deed.Do(he));
    // A fatal assertion inside a helper ends only that helper and the deed runs on, so the run has
    // to be stopped here.
    if (testing::Test::HasFatalFailure()) return;
    he.Play.Tick(25);  // the notice comes a second after he has let go of everything
    he.Collect();
    he.Play.Tick(5);
    // Ids begin at 0: after task 0 there is one record, after task 59 there are sixty.
    ASSERT_EQ(he.Play.Player().PlayerData().CompletedQuests.size(), size_t(deed.Task) + 1);
  }
  EXPECT_TRUE(he.Journal().ActiveQuests().empty());
}

}  // namespace
}  // namespace Qel::Quarvo::QuestRun

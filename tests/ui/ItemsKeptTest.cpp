// Nothing is lost or doubled, whatever fingers, mouse, keys and pad do on the real screens, and whatever happens in the
// world meanwhile.
#include <gtest/gtest.h>

#include "engine/platform/Window.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"
#include "entities/drops/DropableItem.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/trade/Trader.h"
#include "entities/vehicles/CartsWithLoad.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/ItemRun.h"
#include "tests/support/game/TestPlay.h"
#include "ui/dialogs/DeathPanel.h"
#include "ui/framework/ScreenKeys.h"
#include "ui/framework/UIManager.h"
#include "ui/items/ItemsScreen.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {
namespace {

using Engine::Key;
using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;

// Throws random touch, mouse, key and pad input at the item screens of a windowed test game, mixed
// with blasts, pushed blocks, deaths, unloading and saves. The fixture lays a floor, sets the
// stations of one table on it, fills the bag and tells the run under which names items are
// counted. The test then registers its actions with the run and starts it. Device actions pass
// through a common step that opens a screen when none is open, while world actions change the same
// stations, entities and bag behind that screen. Random choices here are drawn from the dice of
// the run.
struct Station {
  Vector3i Place;
  ItemId Id;
  // A station that names no face, such as the furnace, is set facing south. PutBack applies this
  // whenever it sets the block.
  KitloCore::Direction Face = KitloCore::Direction::South;
};
// Blocks within reach of the player, across a border of columns. The hoppers fill and empty the double chest.
constexpr Station STATIONS[] = {{{15, 7, 11}, ItemId::Chest},
                                {{16, 7, 11}, ItemId::Chest},
                                {{15, 8, 11}, ItemId::Hopper, KitloCore::Direction::Down},
                                {{16, 6, 11}, ItemId::Hopper, KitloCore::Direction::West},
                                {{15, 6, 11}, ItemId::Dropper, KitloCore::Direction::West},
                                {{12, 6, 11}, ItemId::Furnace},
                                {{13, 6, 5}, ItemId::Dispenser},
                                {{15, 6, 5}, ItemId::Brewing_stand},
                                {{17, 6, 5}, ItemId::Enchantment_Table},
                                {{17, 6, 8}, ItemId::Anvil}};
// Both lie at height 6, on the floor laid at height 5. HOME is between the stations at z 5 and
// those at z 11, so both rows are near the player.
constexpr Vector3i HOME{14, 6, 8}, RAILS{11, 6, 14};

struct ItemsKept : testing::Test {
  ItemsKept() {
    Play.Fill({6, 5, 2}, {22, 5, 16}, BlockData(ItemId::Obsidian, 0));  // no blast digs through
    // Eight rails along x from 11 to 18. OpenAny puts its carts at offsets 0 and 3, so both start
    // on the track.
    for (int x = 0; x < 8; ++x) Play.Set(RAILS + Vector3i(x, 0, 0), BlockData(ItemId::Rail, 0).WithAdditional(1));
    // Also does the first building: where another block stands in a station's place, the id
    // differs and the station is set.
    PutBack();
    Play.Stand(HOME);
    Play.EndTasks();
    // Emptied only once the world is ready, so what is added below is the whole starting stock.
    Run.Bag().Clear(false);
    struct Goods {
      ItemId Id;
      int Count;
    };
    // Items from which one can only make dye by hand, and which no trader wants.
    for (const auto [id, count] :
         {Goods{ItemId::Raw_Beef, 64}, Goods{ItemId::Coal, 50}, Goods{ItemId::Bucket, 1}, Goods{ItemId::Bucket, 1},
          Goods{ItemId::Lapis_Lazuli, 20}, Goods{ItemId::Golden_Sword, 1}, Goods{ItemId::Iron_Sword, 1},
          Goods{ItemId::Iron_Helmet, 1}, Goods{ItemId::Golden_Helmet, 1}, Goods{ItemId::Iron_Boots, 1},
          Goods{ItemId::Shield, 1}, Goods{ItemId::Potion, 1}, Goods{ItemId::Potion, 1},
          Goods{ItemId::Nether_Wart_Item, 9}, Goods{ItemId::Enchanted_Book, 1}, Goods{ItemId::Saddle, 1}})
      Run.Bag().Add(ItemSet::GetItemClone(id, 0, count), count, false);
    // Ends only because an axe takes a slot of its own; something that stacked would never bring
    // the free slots down. The two slots left over matter to Gather, which gives items back only
    // while more than one is free.
    while (Run.Bag().FreeSlots() > 2)  // nearly full, with what no furnace burns
      Run.Bag().Add(ItemSet::GetItemClone(ItemId::Stone_Axe, 0), 1, false);
    // Things that turn into one another share a name. When 10 of 64 raw beef are cooked, 54 raw
    // and 10 steaks still make 64 under "beef". The two helmets have names of their own, so one
    // cannot stand in for the other.
    for (const auto& [id, name] : {std::pair{ItemId::Raw_Beef, "beef"},
                                   {ItemId::Steak, "beef"},
                                   {ItemId::Potion, "potion"},
                                   {ItemId::Lapis_Lazuli, "lapis"},
                                   {ItemId::Dye, "lapis"},
                                   {ItemId::Iron_Helmet, "iron helmet"},
                                   {ItemId::Golden_Helmet, "golden helmet"},
                                   {ItemId::Iron_Boots, "boots"},
                                   {ItemId::Shield, "shield"},
                                   {ItemId::Coal, ""},
                                   {ItemId::Nether_Wart_Item, ""}})
      Run.CountAs(id, name);
    for (const Station& station : STATIONS) Run.CountAs(station.Id, "");  // stations are broken and set again
    // Come spawns a new cart when none is left and takes nothing from the bag for it, so the
    // number of carts is not fixed.
    for (const ItemId id : {ItemId::Rail, ItemId::Minecart, ItemId::CartChest, ItemId::CartHopper}) Run.CountAs(id, "");
  }

  // May return null, for which both OpenAny and LeaveScreens check before they use the block.
  ITileEntity* At(const Station& station) {
    return Play.Services().TileEntityManager()->FindOrRepair(station.Id, DimensionType::Upper, station.Place);
  }
  // Picks one of ten entries evenly. The double chest fills two of them, so either half can be hit
  // alone.
  const Station& Any() { return STATIONS[size_t(Run.Dice.Next(int(std::size(STATIONS))))]; }
  void PutBack() {  // sets stations that were broken again
    // Only the id is compared. A station that still stands is not set again, whatever way it
    // faces, while air or another block in its place is overwritten.
    for (const Station& station : STATIONS)
      if (Play.Id(station.Place) != station.Id)
        Play.Set(station.Place, BlockData(station.Id, 0).WithFace(station.Face));
  }
  // Finds the first entity of this kind wherever it is now; the place counts only when a new one
  // must be spawned. A cart that has rolled away is therefore used again instead of being joined
  // by a second one.
  Entity& Come(EntityId id, Vector3i place) {
    for (Entity* entity : Play.Services().EntityLifeCycleSystem()->GetEntities())
      if (entity->Id() == id) return *entity;
    Entity* entity = Play.Spawn(id, place);
    // Stops the test here with the name of the entity, as the reference returned below could not
    // be formed from null.
    if (!entity) throw std::runtime_error("It was refused: " + ToString(id));
    return *entity;
  }

  // --- Screens, opened as their blocks do
  template <class Options, class Block>
  void Show(PanelType screen, std::weak_ptr<Block> Options::*member, ITileEntity& block) {
    // Locks the block to the player before the screen opens, for all screens but the chest's.
    // LeaveScreens later checks that no station is still held.
    if (screen != PanelType::ChestPanel) block.Lock(Play.Player());
    Options options;
    options.Player = &Play.Player();
    // The member pointer names both the field to fill and the type to cast to, so one template
    // serves all stations. A block of another type would leave the field empty. The field is a
    // weak pointer, so the options alone do not keep a destroyed block alive.
    options.*member = std::dynamic_pointer_cast<Block>(block.shared_from_this());
    UIManager::Instance().Show(screen, std::move(options));
  }
  void OpenAny() {
    // Numbers 0 to 9 are the stations, 10 and 11 the two carts, 12 the trader and 13 the player's
    // own inventory.
    const int kind = Run.Dice.Next(int(std::size(STATIONS)) + 4);
    if (kind < int(std::size(STATIONS))) {
      ITileEntity* block = At(STATIONS[kind]);
      // Opens nothing when the block is gone or somebody already uses it, so callers cannot count
      // on a screen afterwards.
      if (!block || block->InteractPlayerController()) return;
      switch (STATIONS[kind].Id) {
        case ItemId::Chest:
          return Show(PanelType::ChestPanel, &ChestPanelOptions::Chest, *block);
        case ItemId::Hopper:
          return Show(PanelType::HopperPanel, &DropperPanelOptions::Dropper, *block);
        case ItemId::Dropper:
          return Show(PanelType::DropperPanel, &DropperPanelOptions::Dropper, *block);
        case ItemId::Dispenser:
          return Show(PanelType::DispenserPanel, &DropperPanelOptions::Dropper, *block);
        case ItemId::Furnace:
          return Show(PanelType::FurnacePanel, &FurnacePanelOptions::Furnace, *block);
        case ItemId::Brewing_stand:
          return Show(PanelType::BrewingStandPanel, &BrewingStandOptions::BrewingStand, *block);
        case ItemId::Enchantment_Table:
          return Show(PanelType::EnchantmentTablePanel, &EnchantmentTableOptions::EnchantmentTable, *block);
        // Only the anvil is left for this branch. A new kind of station in the table needs its own
        // case, or it would be shown as an anvil.
        default:
          return Show(PanelType::AnvilPanel, &AnvilOptions::Anvil, *block);
      }
    }
    constexpr EntityId OTHERS[] = {EntityId::CartChest, EntityId::CartHopper, EntityId::Farmer};
    const size_t other = size_t(kind) - std::size(STATIONS);
    // With ten stations, kind 12 gives 2, the farmer, who comes to stand beside HOME. Kind 13
    // gives 3, which is past the end and falls through to the inventory.
    if (other < std::size(OTHERS)) {
      Entity& entity =
          Come(OTHERS[other], other < 2 ? RAILS + Vector3i(int(other) * 3, 0, 0) : HOME + Vector3i(-1, 0, 1));
      // Carts and trader open their screen through their own action, not through Show.
      entity.DoUsableAction(nullptr, &Play.Player());
      return;
    }
    InventoryPanelOptions options;
    options.Player = &Play.Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  }

  // --- Input from all devices
  void Send(Engine::RawEvent event) { Play.Game().App().Window()->Received.Raise(event); }
  // Runs at least one frame and at most the given number: Wait(1) is exactly one frame, Wait(30)
  // anything from 1 to 30.
  void Wait(int mostFrames) { Play.Game().Run(Run.Dice.Next(mostFrames) + 1); }
  // Needs an active panel, which Use makes sure of before it calls a device.
  Vec2 AnyPlace() {  // the middle of any control of the open screen, or of the quick slots below it
    auto controls = ScreenKeys::MarkableIn(UIManager::Instance().ActivePanel()->Root());
    for (const auto& control : ScreenKeys::MarkableIn(UIManager::Instance().GetPanel(PanelType::HotbarPanel)->Root()))
      controls.push_back(control);
    // Without controls there is no index to draw, so the corner of the window is used.
    if (controls.empty()) return Vec2(0);
    return Engine::RectNode::Of(controls[size_t(Run.Dice.Next(int(controls.size())))]->Object()).PixelRect().Center();
  }
  void UseFingers() {
    // Both places are chosen before the first event, since that event may already close or change
    // the screen.
    const Vec2 first = AnyPlace(), second = AnyPlace();
    const bool hasSecond = Run.Dice.Next(3) == 0;
    Send({.What = Kind::TouchDown, .Id = 1, .Position = first});
    // The random length gives short taps as well as long holds.
    Wait(30);
    if (hasSecond) Send({.What = Kind::TouchDown, .Id = 2, .Position = second});
    Wait(3);
    // One time in five the finger moves 40 pixels before it lifts. The lift is still reported at
    // the first place.
    if (Run.Dice.Next(5) == 0)
      Send({.What = Kind::TouchMove, .Id = 1, .Position = first + Vec2(0, 40), .Delta = {0, 40}});
    Send({.What = Kind::TouchUp, .Id = 1, .Position = first});
    if (hasSecond) Send({.What = Kind::TouchUp, .Id = 2, .Position = second});
  }
  void UseMouse() {
    const Vec2 place = AnyPlace();
    const auto button = uint16_t(Run.Dice.Next(3));
    // The pointer is moved there first, so that the press comes where the pointer already is.
    Send({.What = Kind::PointerMove, .Position = place, .Delta = {1, 1}});
    Send({.What = Kind::PointerDown, .Code = button, .Position = place});
    Wait(30);
    Send({.What = Kind::PointerUp, .Code = button, .Position = place});
    if (Run.Dice.Next(5) == 0)
      Send({.What = Kind::Wheel, .Position = place, .Delta = {0, Run.Dice.Next(2) ? 1.0f : -1.0f}});
  }
  void UseKeys() {
    // Return fills three of twelve entries, so about a quarter of the presses are Return and the
    // others mostly move about.
    constexpr Key KEYS[] = {Key::Left,   Key::Right, Key::Up,     Key::Down,     Key::Return, Key::Return,
                            Key::Return, Key::Tab,   Key::PageUp, Key::PageDown, Key::Digit4, Key::E};
    const bool hasShift = Run.Dice.Next(3) == 0;
    if (hasShift) Send({.What = Kind::KeyDown, .Code = uint16_t(Key::LeftShift)});
    for (int i = 0; i < 6; ++i) {
      const auto key = uint16_t(KEYS[Run.Dice.Next(int(std::size(KEYS)))]);
      Send({.What = Kind::KeyDown, .Code = key});
      Wait(2);
      Send({.What = Kind::KeyUp, .Code = key});
    }
    // Shift is held through all six presses and released here, so that it does not stay down for
    // the next action.
    if (hasShift) Send({.What = Kind::KeyUp, .Code = uint16_t(Key::LeftShift)});
  }
  void UsePad() {
    using enum Engine::PadButton;
    // A and X stand twice among eleven entries and B once, which makes pressing a marked control
    // likelier than B.
    constexpr Engine::PadButton BUTTONS[] = {Left, Right, Up, Down, A, A, X, X, LeftShoulder, RightShoulder, B};
    for (int i = 0; i < 6; ++i) {
      const auto button = uint16_t(BUTTONS[Run.Dice.Next(int(std::size(BUTTONS)))]);
      Send({.What = Kind::PadDown, .Code = button});
      // The fourth press may last up to 30 frames, the others two at most, so long holds occur on
      // the pad too.
      Wait(i == 3 ? 30 : 2);
      Send({.What = Kind::PadUp, .Code = button});
    }
  }
  void Use(void (ItemsKept::*device)()) {
    const auto isThere = [] { return dynamic_cast<ItemsScreen*>(UIManager::Instance().ActivePanel()) != nullptr; };
    if (!isThere()) OpenAny();
    // Asked again because OpenAny may have opened nothing; the device is then left out for this
    // step.
    if (isThere()) (this->*device)();
    Wait(1);
    Play.Player().PlayerStats()->SetTotalExperience(0);  // with levels he could enchant and rename
  }

  // --- Things that happen in the world meanwhile
  void Push(const Station& station) {  // as a piston does, and back again
    BaseTileEntityManager& manager = *Play.Services().TileEntityManager()->GetTileEntityManager(station.Id);
    // The entity leaves its manager before the block changes and returns after the block stands
    // again. Meanwhile this pointer keeps it and its contents alive, and an open screen has to
    // cope with a block that has moved.
    const TileEntityPtr entity = manager.UnregisterEntity(DimensionType::Upper, station.Place);
    if (!entity) return;
    // Read before the piston block replaces it, so that the same block data, with its facing, can
    // be put back.
    const BlockData block = Play.At(station.Place);
    Play.Set(station.Place, ItemId::Piston_Extension);
    Wait(3);
    Play.Set(station.Place, block);
    manager.RegisterEntity(entity, DimensionType::Upper, station.Place);
  }
  void Blast(Vector3i at) {
    Play.Services().ExplosionManager()->ActivateController().Explosion(
        DimensionType::Upper, {float(at.x), float(at.y), float(at.z)}, 2, false, nullptr, nullptr);
  }
  void RiseAgain() {
    auto* death = dynamic_cast<DeathPanel*>(UIManager::Instance().GetPanel(PanelType::DeathPanel));
    // The panel may be made or opened only some ticks after the death, so it is looked up anew
    // each time, for 200 ticks at most.
    for (int i = 0; i < 200 && !(death && death->IsOpen()); ++i) {
      Play.Tick();
      death = dynamic_cast<DeathPanel*>(UIManager::Instance().GetPanel(PanelType::DeathPanel));
    }
    if (!death || !death->IsOpen()) return;
    death->ClickOk();
    Play.Tick(40);
    // Brings the player back to the stations, wherever he has risen.
    Play.Stand(HOME);
  }
  void Gather() {  // what lies about would be gone after some minutes
    while (!Play.Services().DropManager()->Items().empty()) {
      // The front is read afresh each time, as removing an item changes the list.
      const auto item = Play.Services().DropManager()->Items().front();
      // The qualified call skips any override in the dropped item's class and makes the copy with
      // Item's own method.
      Run.Loose.push_back(item->Item::Clone());
      Play.Services().DropManager()->RemoveItem(item->Guid);
    }
    // What finds no room stays in Run.Loose for a later gathering. An item leaves that list before
    // it is given, so it is not in two places.
    while (!Run.Loose.empty() && Run.Bag().FreeSlots() > 1) {
      const ItemPtr item = Run.Loose.back();
      Run.Loose.pop_back();
      Run.Give(item);
    }
  }
  void LeaveScreens() {
    UIManager::Instance().ReturnToMainPanel();
    Wait(3);
    for (const Station& station : STATIONS) {
      const ITileEntity* block = At(station);
      // A station that was blown up counts as free.
      EXPECT_TRUE(!block || !block->InteractPlayerController()) << ToString(station.Id) << " is still locked";
    }
    EXPECT_FALSE(Play.Player().IsTrading());
    EXPECT_TRUE(UIManager::Instance().PlayerCanMove());
  }

  // The window is needed because Send raises its events there. Play must stay declared before Run,
  // which is built from it.
  TestPlay Play{{.HasWindow = true}};
  ItemRun Run{Play};
};

TEST_F(ItemsKept, WhateverIsPressedAndHappens) {
  // Sent once, before any button of the pad is pressed.
  Send({.What = Kind::PadConnected});
  Run.Add(60, "fingers", [this] { Use(&ItemsKept::UseFingers); });
  Run.Add(40, "the mouse", [this] { Use(&ItemsKept::UseMouse); });
  Run.Add(40, "keys", [this] { Use(&ItemsKept::UseKeys); });
  Run.Add(40, "a pad", [this] { Use(&ItemsKept::UsePad); });
  // Unlike Use, this does not ask whether a screen is open, so one screen may replace another.
  Run.Add(40, "another screen", [this] { OpenAny(); });
  Run.Add(15, "leaving the screens", [this] { LeaveScreens(); });
  Run.Add(10, "going back", [] { UIManager::Instance().RaiseBackClicked(); });
  Run.Add(10, "waiting", [this] { Wait(60); });
  Run.Add(6, "pushing", [this] { Push(Any()); });
  Run.Add(6, "a blast", [this] { Blast(Any().Place); });
  Run.Add(10, "setting the blocks again", [this] { PutBack(); });
  Run.Add(4, "a blow", [this] { Play.Player().PlayerStats()->ReceiveDamage(2, DamageType::Hunger, EntityId::NotSet); });
  Run.Add(2, "a death", [this] {
    Play.Player().PlayerStats()->ReceiveDamage(1000, DamageType::Hunger, EntityId::NotSet);
    RiseAgain();
  });
  Run.Add(4, "walking away and back", [this] {
    // Moves him from x 14 to x 2, at least ten blocks from all stations, without closing a screen
    // first.
    Play.Stand(HOME + Vector3i(-12, 0, 0));
    Wait(5);
    Play.Stand(HOME);
  });
  Run.Add(6, "a cart that rolls off", [this] {
    // The cast is valid because a chest cart is a Cart. It is pushed one way or the other along
    // the rails.
    static_cast<Cart&>(Come(EntityId::CartChest, RAILS)).Move({Run.Dice.Next(2) ? 1 : -1, 0});
  });
  Run.Add(3, "a trader's death", [this] {
    Come(EntityId::Farmer, HOME + Vector3i(-1, 0, 1))
        .ProduceImpact(1000, {1, 0, 0}, nullptr, DamageType::Zombie, nullptr);
  });
  Run.Add(6, "gathering", [this] { Gather(); });
  Run.Add(3, "saving", [this] { Play.Save(); });
  Run.Add(2, "leaving columns behind", [this] {
    // Draws one of the first two entries, the chest halves at x 15 and 16. The border of columns
    // runs between them, so one half goes while the other stays.
    Play.Unload(STATIONS[size_t(Run.Dice.Next(2))].Place);
    Play.Load();
  });
  Run.Add(1, "leaving the world", [this] { Play.ComeBack(); });
  Run.Add(1, "closing the window", [this] { Play.Close(); });
  Run.Add(1, "an end without a save", [this] {
    // Saved just before, so that the crash has nothing newer to take back and the counts must
    // still agree.
    Play.Save();
    Play.Crash();
  });
  Run.Go(600);
}

}  // namespace
}  // namespace Qel::Quarvo

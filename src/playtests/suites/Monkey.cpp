// Plays without any sense: random keys, mouse, fingers and pad, whatever the open screen shows, nonsense and commands.
// It is handed random things and company, so that it meets the whole game. What it does is drawn from one seed.
#include <cmath>
#include <cstdio>
#include <optional>
#include <random>
#include <set>

#include "blocks/BlockSet.h"
#include "engine/base/Log.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/platform/Key.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"
#include "entities/Entity.h"
#include "items/ItemSet.h"
#include "kitlo/records/NetRecords.h"
#include "mechanics/portals/PortalManager.h"
#include "network/session/Peer2PeerManager.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTest.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Monkey.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "services/console/ConsoleController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/EntityData.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::RawEvent;
using Engine::Vec2;
using Engine::Vec3;
using Kind = Engine::RawEvent::Kind;
using Utils = PlayTestUtils;

// Feeds the running game random input, commands, things and creatures, and looks after each action
// whether the game still holds together. Play alternates between DoSomething, which draws one
// action, and Watch, which notes what was met, checks positions and leads out of screens where the
// monkey is stuck. The draws come from a single generator, so one Draw more or less changes what
// follows it. Frames pass through Run, and since a frame may end the game or the world, IsPlaying
// has to be asked again afterwards. Wake creates the monkey, and MonkeyTests lets it loose in two
// types of world.
class RealMonkey final : public Monkey {
 public:
  // The generator takes the low 32 bits of the seed, so 1 and 4294967297 give the same draws.
  // findWorld may be empty; then the monkey uses its own way back into a world.
  RealMonkey(int64_t seed, std::function<void()> findWorld)
      : _random(uint32_t(seed)), _begin(Engine::Time::Now()), _findWorld(std::move(findWorld)) {}

  void Play(double seconds) override {
    PlaySession& session = PlaySession::Current();
    // The field starts at 0. Without this line the first look at the screen would count the whole
    // time since then as being stuck.
    _sameScreenSince = Engine::Time::Now();
    for (const double end = Engine::Time::Now() + seconds; Engine::Time::Now() < end;) {
      constexpr double TEN_MINUTES = 600;
      // A sample is due when the time passes the next multiple of ten minutes: the first after 600
      // seconds, the second after 1200. The shift by 20 turns bytes into megabytes.
      if (Engine::Time::Now() > _begin + TEN_MINUTES * double(_memory.size() + 1))
        _memory.emplace_back(int(Engine::Device::ProcessMemoryBytes() >> 20),
                             int(Engine::Device::GivenOutBytes() >> 20));
      // An action may have closed the game, and the next one needs a running session.
      if (session.HasEnded()) StartAgain();
      DoSomething();
      // About one pass in twenty also has the session draw. The first Draw is the monkey's dice,
      // the second belongs to the session.
      if (!session.HasEnded() && Draw(20) == 0) session.Draw(2);
      Watch();
    }
    // Whoever called Play gets back a session that runs, even if the last action has closed the
    // game.
    if (session.HasEnded()) StartAgain();
  }
  // Gives 0 to count - 1, so Draw(3) gives 0, 1 or 2. The count must be above zero, as it is a
  // divisor.
  int Draw(int count) override { return int(_random() % uint32_t(count)); }

  void Report() const override {
    const auto list = [](const char* what, const auto& met) {
      std::string text = std::string(what) + " (" + std::to_string(met.size()) + "):";
      for (const auto& each : met) text += " " + ToString(each);
      std::printf("  %s\n", text.c_str());
    };
    list("Screens", _screens);
    list("Creatures", _creatures);
    list("Blocks", _blocks);
    list("Put beside it", _working);
    // _starts counts restarts, so one is added for the start that came before the monkey.
    std::printf(
        "  Things: %d. It started the game %d times, left a world %d times and went %d times through a portal.\n",
        int(_items.size()), _starts + 1, _returns, _journeys);
    std::printf("  Memory, MB, and how much of it is in use, every ten minutes:");
    for (const auto& [all, used] : _memory) std::printf(" %d/%d", all, used);
    std::printf("\n");
  }

 private:
  // Steps of 0.0001 from 0 to 1, with both ends included, because Draw(10'001) can give 10000.
  float Share() { return float(Draw(10'001)) / 10'000; }
  Vec2 Pixel() {
    const Engine::PixelSize size = Engine::Screen::Size();
    // Braces evaluate from left to right, so the width takes its draw before the height. A share
    // of 1 gives a point at the very edge, such as 1280 for a width of 1280.
    return {Share() * float(size.Width), Share() * float(size.Height)};
  }
  static void Raise(const RawEvent& event) { PlaySession::Current().App().Window()->Received.Raise(event); }
  // Stops early when the session ends, so fewer frames may have passed than were asked for.
  static void Run(int frames) {
    for (int i = 0; i < frames && !PlaySession::Current().HasEnded(); ++i) PlaySession::Current().RunFrame();
  }

  void DoSomething() {
    // Leaving the world is drawn apart from the rest, at one in 400, so that a world lasts for a
    // while.
    if (Draw(400) == 0) return Leave();
    // The width of a range is its weight: keys have 6 chances in 24, controls 5, the mouse 4 and
    // fingers 2. The default is the one number left, 23.
    switch (Draw(24)) {
      case 0 ... 5:
        return PressKey();
      case 6 ... 9:
        return MoveMouse();
      case 10 ... 11:
        return TouchScreen();
      case 12:
        return UsePad();
      case 13 ... 17:
        return PressControl();
      case 18:
        return Type();
      case 19:
        return Resize();
      case 20:
        return Command();
      case 21:
        return TakeSomething();
      case 22:
        return PutBeside();
      default:
        return Invite();
    }
  }

  // --- Random keys, buttons and gestures

  void PressKey() {
    // Relies on the order of the Key values: the run from A to Up, then eight from LeftCtrl on. A
    // draw equal to COUNT gives LeftCtrl itself.
    constexpr int FIRST = int(Engine::Key::A), COUNT = int(Engine::Key::Up) - FIRST + 1, MODIFIERS = 8;
    const int drawn = Draw(COUNT + MODIFIERS);
    const uint16_t key = uint16_t(drawn < COUNT ? FIRST + drawn : int(Engine::Key::LeftCtrl) + drawn - COUNT);
    Raise({.What = Kind::KeyDown, .Code = key});
    Run(1 + Draw(30));
    Raise({.What = Kind::KeyUp, .Code = key});
    Run(1);
  }

  void MoveMouse() {
    const Vec2 pixel = Pixel();
    // The movement is half the way to a second random pixel and need not agree with the position.
    Raise({.What = Kind::PointerMove, .Position = pixel, .Delta = (Pixel() - pixel) * 0.5f});
    const uint16_t button = uint16_t(Draw(3));
    Raise({.What = Kind::PointerDown, .Code = button, .Position = pixel});
    Run(1 + Draw(40));
    Raise({.What = Kind::PointerUp, .Code = button, .Position = pixel});
    // The wheel turns by -2 to 2, and 0 is among the draws.
    Raise({.What = Kind::Wheel, .Delta = {0, float(Draw(5) - 2)}});
    Run(1);
  }

  void TouchScreen() {
    const int fingers = 1 + Draw(3);
    std::vector<Vec2> places;
    for (int i = 0; i < fingers; ++i) {
      places.push_back(Pixel());
      Raise({.What = Kind::TouchDown, .Id = i + 1, .Position = places.back()});
    }
    Run(1 + Draw(20));
    for (int i = 0; i < fingers; ++i) {
      const Vec2 way = (Pixel() - places[size_t(i)]) * 0.3f;
      // Moves each finger 30 percent of the way to a new pixel. The place is updated in the list,
      // so the finger is later lifted where it has arrived.
      Raise({.What = Kind::TouchMove, .Id = i + 1, .Position = places[size_t(i)] += way, .Delta = way});
    }
    Run(1 + Draw(20));
    for (int i = 0; i < fingers; ++i) Raise({.What = Kind::TouchUp, .Id = i + 1, .Position = places[size_t(i)]});
    Run(1);
  }

  void UsePad() {
    const uint16_t button = uint16_t(Draw(15)), axis = uint16_t(Draw(6));
    Raise({.What = Kind::PadDown, .Code = button, .Id = 1});
    Raise({.What = Kind::PadMove, .Code = axis, .Id = 1, .Value = Share() * 2 - 1});
    Run(1 + Draw(20));
    Raise({.What = Kind::PadUp, .Code = button, .Id = 1});
    // The axis goes back to the middle; otherwise the stick would stay tilted during the actions
    // that follow.
    Raise({.What = Kind::PadMove, .Code = axis, .Id = 1, .Value = 0});
    Run(1);
  }

  void PressControl() {
    const Panel* screen =
        IServiceLocator::Instance && Services().UIManager() ? UIManager::Instance().ActivePanel() : nullptr;
    // Between games there may be no screen at all. A few frames pass instead, so that time still
    // goes on.
    if (!screen || !screen->Root()) return Run(5);
    const std::vector<Engine::Ref<Engine::Control>> controls = screen->Root()->FindAll<Engine::Control>(false);
    if (controls.empty()) return Run(5);
    const Engine::Rect box = Engine::RectNode::Of(controls[size_t(Draw(int(controls.size())))]->Object()).PixelRect();
    // The tap goes in at the window like a finger, at the middle of the control, and does not call
    // the control directly.
    Raise({.What = Kind::TouchDown, .Id = 1, .Position = box.Center()});
    Run(2);
    Raise({.What = Kind::TouchUp, .Id = 1, .Position = box.Center()});
    Run(1 + Draw(20));
  }

  std::string Nonsense() {
    constexpr const char* WORDS[] = {
        "a", "0", "-1", "/", "{0}", "<color=red>", "\xc3\xa4\xc3\xb6", "\xf0\x9f\x98\x80", " ", "99999999999"};
    std::string text;
    // The loop includes 0, so there are 1 to 12 words. Among them are markup, a placeholder, text
    // outside ASCII and a number too big for 32 bits.
    for (int i = Draw(12); i >= 0; --i) text += WORDS[Draw(int(std::size(WORDS)))];
    return text;
  }

  void Type() {
    Raise({.What = Kind::Text, .Text = Nonsense()});
    Run(2);
  }

  void Resize() {
    Raise({.What = Kind::Minimized});
    Run(3 + Draw(10));
    Raise({.What = Kind::Restored});
    // The window comes back with another size, from 640 by 360 up to 1279 by 719, so the layout
    // has to be made anew.
    PlaySession::Current().App().Window()->SetSize({640 + Draw(640), 360 + Draw(360)});
    Run(3);
  }

  // --- Random company, things and journeys

  void Command() {
    if (!IsPlaying()) return Run(2);
    constexpr const char* LINES[] = {"/time add 4000",           "/weather rain 20",      "/weather clear",
                                     "/weather lightning",       "/difficulty normal",    "/help",
                                     "/fill ! ! ! !3 !3 !3 air", "/setblock !2 ! ! sand", "/enchant sharpness"};
    std::string line = LINES[Draw(int(std::size(LINES)))];
    // Half of the time the command word is kept and its arguments are replaced: "/weather rain 20"
    // becomes "/weather " and nonsense. "/help" has no space, so npos + 1 wraps to 0 and nonsense
    // alone is left.
    if (Draw(2) == 0) line = line.substr(0, line.find(' ') + 1) + Nonsense();
    Services().ConsoleController()->CommandExecute(line);
    Run(3);
  }

  void TakeSomething() {
    if (!IsPlaying()) return Run(2);
    const std::vector<ItemId> ids = KitloCore::ValuesOf<ItemId>();
    const ItemId id = ids[size_t(Draw(int(ids.size())))];
    const int variants = ItemSet::GetVariantCount(id);
    // An id without variants is passed over, which also keeps Draw from being called with 0. The
    // stack has 1 to 64 pieces.
    if (const ItemPtr item = variants > 0 ? ItemSet::GetItemClone(id, Draw(variants), 1 + Draw(64)) : nullptr) {
      // One time in four the backpack is emptied first, so that there is room for new things.
      if (Draw(4) == 0) Utils::Player().Backpack()->Clear(false);
      Utils::Player().Backpack()->Add(item, item->StackCount(), false);
      _items.insert(item->ItemId);
    }
    Run(2);
  }

  // Places a block with a function beside the player, and now and then a way to the other dimension.
  void PutBeside() {
    if (!IsPlaying()) return Run(2);
    using enum KitloCore::ItemId;
    constexpr ItemId WORKING[] = {
        Chest,     Furnace,  Crafting_Table, Anvil,      Enchantment_Table, Brewing_stand, Hopper,
        Dispenser, Dropper,  Cauldron,       Beacon,     Campfire,          Bed,           Lever,
        Piston,    Observer, Lantern,        Item_Frame, Sign_item,         TNT,           Rail,
        Minecart,  Boat,     Wooden_door};
    ClientPlayerController& player = Utils::Player();
    // Up to three blocks to either side and two to four along z, so the place is not the player's
    // own.
    const Vector3i place = player.CurrentPosWorld() + Vector3i(Draw(7) - 3, 0, 2 + Draw(3));
    // Five times in six a single block is placed and tried out; otherwise a portal is built below.
    if (Draw(6) > 0) {
      if (const ItemPtr item = ItemSet::GetItemClone(WORKING[Draw(int(std::size(WORKING)))], 0))
        if (Utils::BuildBlock(player, place, item).Success) _working.insert(item->ItemId);
      return Try(place);
    }
    const auto fill = [&](Vector3i from, Vector3i to, const char* block) {
      std::string line = "/fill";
      for (int value : {from.x, from.y, from.z, to.x, to.y, to.z}) line += " " + std::to_string(value);
      Services().ConsoleController()->CommandExecute(line + " " + block);
      Run(3);
    };
    // The frame is 4 wide and 5 high. The air then clears a hollow of 2 by 3, whose lower corner
    // is the place where the portal is lit.
    fill(place, place + Vector3i(3, 4, 0), "obsidian");
    fill(place + Vector3i(1, 1, 0), place + Vector3i(2, 3, 0), "air");
    const Vector3i inside = place + Vector3i(1, 1, 0);
    // The fills have run frames, so the world may be gone by now.
    if (IsPlaying() &&
        Services().PortalManager()->ActivatePortal(&player, Services().World()->CurrentDimension(), inside)) {
      Run(5);
      if (IsPlaying()) player.Teleportation()->TryTeleportTo(inside, true, false);
      Run(300);  // a journey takes a while
    }
  }

  void Invite() {
    if (!IsPlaying() || Services().Network()->Peer2PeerManager()->IsGuest())
      return Run(2);  // only the host spawns creatures
    const std::vector<EntityId> kinds = KitloCore::ValuesOf<EntityId>();
    EntityData data;
    data.Id = kinds[size_t(Draw(int(kinds.size())))];
    data.Pos = Utils::Player().CurrentPosWorld() + Vector3i(Draw(9) - 4, Draw(3), Draw(9) - 4);
    data.Dimension = Services().World()->CurrentDimension();
    Chunk* chunk = Services().World()->GetChunk(data.Pos);
    // No creature is spawned where the chunk is missing or the kind is not allowed. The place is
    // looked at and struck all the same.
    if (chunk && Services().EntityLifeCycleSystem()->IsEntityAllowed(data.Id))
      Services().EntityLifeCycleSystem()->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                      EntitySpawnRules::CheckEntityCap);
    Try(data.Pos);
  }

  // Looks at a block, and uses or strikes it.
  void Try(Vector3i place) {
    Run(5);
    if (!IsPlaying()) return;
    const Vec3 way = Vec3(place.x, place.y, place.z) - Utils::Player().Eyes();
    // The first angle is 0 along z and 90 along x. The second is negated, so looking down is
    // positive: a block one ahead and one below the eyes gives 45.
    Utils::Player().PutLook(std::atan2(way.x, way.z) * Engine::RADIANS_TO_DEGREES,
                            -std::atan2(way.y, std::hypot(way.x, way.z)) * Engine::RADIANS_TO_DEGREES);
    Run(2);
    // One time in three the key is used, otherwise one of three mouse buttons. Press and release
    // share the code, so the same button is let go.
    const bool isKey = Draw(3) == 0;
    const uint16_t code = isKey ? uint16_t(Engine::Key::F) : uint16_t(Draw(3));
    Raise({.What = isKey ? Kind::KeyDown : Kind::PointerDown, .Code = code});
    Run(3);
    Raise({.What = isKey ? Kind::KeyUp : Kind::PointerUp, .Code = code});
    Run(5);
  }

  void Leave() {
    if (!IsPlaying()) return;
    try {
      LeaveWorld({});
      // Reached when the world was really left; a failed attempt throws before it and is not
      // counted.
      ++_returns;
    } catch (const AssertionFailed&) {  // a dialog or a death has come between
    }
  }

  void StartAgain() {
    ++_starts;
    PlaySession::Current().Reset();
    PlaySession::Current().StartGame();
    // The menu must be ready before the next action, as the services are asked for right after a
    // restart.
    Utils::WaitForConditionTrue(
        {}, [] { return IServiceLocator::Instance->MenuInjected(); }, 60);
  }

  // --- Faults to watch for

  void Watch() {
    if (!IServiceLocator::Instance || !Services().UIManager()) return;
    if (const Panel* screen = UIManager::Instance().ActivePanel()) {
      _screens.insert(screen->Type());
      // exchange stores the new type and hands back the old one, so the clock restarts when the
      // screen changes and at no other time.
      if (std::exchange(_screen, screen->Type()) != screen->Type()) _sameScreenSince = Engine::Time::Now();
    }
    if (!IsPlaying()) {
      // Outside a world the monkey may play with a screen for 20 seconds before it is led back.
      if (Engine::Time::Now() - _sameScreenSince > 20) GoBackToTheWorld();
      return;
    }
    _lastPlayed = Engine::Time::Now();
    // Catches NaN and infinity, which a fault in movement could spread through later sums.
    const auto isSomewhere = [](Vec3 place) {
      return std::isfinite(place.x) && std::isfinite(place.y) && std::isfinite(place.z);
    };
    const Vec3 place = Utils::Player().TrPosition();
    Assert::IsTrue(isSomewhere(place), "The player is nowhere");
    for (const Entity* entity : Services().EntityLifeCycleSystem()->GetEntities()) {
      Assert::IsTrue(isSomewhere(entity->Position()), "A creature is nowhere: " + ToString(entity->Id()));
      _creatures.insert(entity->Id());
    }
    constexpr float FAR = 200;
    if (const DimensionType dimension = Services().World()->CurrentDimension(); dimension != _dimension) {
      _dimension = dimension;  // the player has gone through a portal
      // The start moves to where the player has come out, so the distance below is measured within
      // the new dimension.
      _start = place;
      ++_journeys;
    }
    // Beyond 200 blocks from the start the player is brought back. Height does not count.
    if (std::hypot(place.x - _start.x, place.z - _start.z) > FAR)
      Utils::Player().Teleportation()->TeleportTo(_start, false);
    // Notes one random block per pass, up to 4 to the sides, 3 below and 1 above the player's
    // position.
    _blocks.insert(
        BlockAt(Utils::Player().CurrentPosWorld() + Vector3i(Draw(9), Draw(5), Draw(9)) - Vector3i(4, 3, 4)).ItemId());
    if (_screen != PanelType::PlayerHUDPanel && Engine::Time::Now() - _sameScreenSince > 30) LeaveScreen();
  }

  void LeaveScreen() {
    const PanelType stuck = _screen;
    Run(100);  // what has come by itself answers after a rest
    // Up to 30 tries, each with the back button and a tap on a random control, for screens that do
    // not answer to back alone. It ends as soon as another screen is open.
    for (int i = 0; i < 30 && IsPlaying(); ++i) {
      const Panel* screen = UIManager::Instance().ActivePanel();
      if (!screen || screen->Type() != stuck) break;
      UIManager::Instance().RaiseBackClicked();
      Run(20);
      PressControl();
    }
    const Panel* screen = UIManager::Instance().ActivePanel();
    // Having left the world altogether counts as a way out too.
    Assert::IsTrue(!IsPlaying() || !screen || screen->Type() != stuck, "Nothing leads out of " + ToString(stuck));
    _sameScreenSince = Engine::Time::Now();
  }

  void GoBackToTheWorld() {
    // Set before the attempt, so that a failed one is not repeated at once but after another 20
    // seconds.
    _sameScreenSince = Engine::Time::Now();
    if (PlaySession::Current().HasEnded() || !Services().MenuInjected()) return;
    try {
      if (_findWorld) return _findWorld();
      WaitForPlayScreen({});
      QuickStart({}, Draw(2) == 0);
    } catch (const AssertionFailed&) {  // the monkey has closed the game, or pressed something else meanwhile
      // A single failure is forgiven, since random input may have caused it. Ten minutes without a
      // world are not.
      Assert::IsTrue(Engine::Time::Now() - _lastPlayed < 600, "No way leads back into a world");
    }
  }

  std::mt19937 _random;
  const double _begin;
  const std::function<void()> _findWorld;
  // Read while the monkey is being made, so the player must already be in a world by then.
  Vec3 _start = Utils::Player().TrPosition();
  PanelType _screen = PanelType::PlayerHUDPanel;
  // _lastPlayed takes its value from _begin, which therefore has to be declared above it.
  double _sameScreenSince = 0, _lastPlayed = _begin;
  std::set<PanelType> _screens;
  std::set<EntityId> _creatures;
  std::set<ItemId> _items, _blocks, _working;
  DimensionType _dimension = DimensionType::Upper;
  std::vector<std::pair<int, int>> _memory;  // MB, every ten minutes: all, and what is in use
  int _starts = 0, _returns = 0, _journeys = 0;
};

class MonkeyTests final : public PlayTest {
 public:
  void Survival() { Play(1); }
  void Creative() { Play(2); }

 private:
  void Play(int worldType) {
    const PlaySession::Options& wishes = PlaySession::Current().Wishes();
    _online.reset();
    // With seed 666 the sum is 667 for survival and 668 for creative, so creative is played
    // online. An odd seed turns this round.
    if ((wishes.Seed + worldType) % 2 == 0) _online.emplace();  // in one of the two types of game
    EnterNewWorld(worldType, wishes.Seed);
    // Woken after the world has been entered, because it remembers the player's position as its
    // start.
    const std::unique_ptr<Monkey> monkey = Monkey::Wake(wishes.Seed);
    monkey->Play(wishes.Minutes * 60);
    // Printed when the run comes to its end; a failed assertion skips it.
    monkey->Report();
  }

  std::optional<OnlineWorld> _online;
};

}  // namespace

std::unique_ptr<Monkey> Monkey::Wake(int64_t seed, std::function<void()> findWorld) {
  return std::make_unique<RealMonkey>(seed, std::move(findWorld));
}

bool Monkey::IsPlaying() {
  // The order matters: without a locator there are no services to ask, and the world is looked at
  // after the game has been injected.
  return IServiceLocator::Instance && Services().GameInjected() && Services().World()->IsWorldBuilded();
}

Suite MonkeySuite() {
  // The length of a run comes from the wished minutes, so the limit is set far higher than for
  // other tests.
  constexpr TestTraits ENDLESS{.Limit = 100'000};
  return MakeSuite<MonkeyTests>(
      "Monkey", {{"Survival", &MonkeyTests::Survival, ENDLESS}, {"Creative", &MonkeyTests::Creative, ENDLESS}});
}

}  // namespace Qel::Quarvo::PlayTests
